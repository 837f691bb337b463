/*
 * Holds the dialogs around an update: one before the installation, and one after the restart that
 * tells whether it worked. The install dialog gets its state from its caller, while the result
 * dialog reads the shared state itself and shows nothing unless that state carries a result.
 * Buttons only send requests to the main process; what is on screen follows the state that comes
 * back. Both the install dialog and the success dialog list the release notes.
 */
import type { UpdateState } from '../../../shared/records/updates';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { Modal } from '../../ui/modal';
import { useUpdateState } from './use-update-state';
import './updates.css';

/**
 * A release without notes gets a sentence in place of an empty list.
 */
function ReleaseNotesList({ notes }: { notes: readonly string[] }) {
  if (notes.length === 0) return <p>{uiTexts.update.noNotes}</p>;
  return (
    <ul className="release-notes">
      {notes.map((note, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of one release never change
        <li key={index}>{note}</li>
      ))}
    </ul>
  );
}

/**
 * The caller decides whether the dialog is mounted, so onClose has to make it stop rendering this.
 */
interface UpdateInstallDialogProps {
  state: UpdateState;
  onClose(): void;
}

/** Says what an installation will do before it starts. */
export function UpdateInstallDialog({ state, onClose }: UpdateInstallDialogProps) {
  const run = useAction();
  // Read from the phase and not from the pending call, so the lock holds for as long as the state
  // reports an installation.
  const isInstalling = state.phase === 'installing';
  if (!state.update) return null;
  const { version, notes } = state.update;

  // While installing, the short circuit swallows the close request of the modal, just as both
  // buttons are disabled. Without it the dialog could be closed in the middle of an installation.
  return (
    <Modal title={uiTexts.update.dialogTitle(version)} onClose={() => isInstalling || onClose()}>
      <div className="update-dialog">
        <section>
          <h3>{uiTexts.update.whatsNew}</h3>
          <ReleaseNotesList notes={notes} />
        </section>
        <section className="update-dialog__steps">
          <h3>{uiTexts.update.stepsTitle}</h3>
          <ol className="update-dialog__step-list">
            {uiTexts.update.steps.map((step) => (
              <li key={step}>{step}</li>
            ))}
          </ol>
          <p className="update-dialog__keeps">
            <Icon name="shield" />
            {uiTexts.update.keeps}
          </p>
        </section>
        <p className="muted">{uiTexts.update.saveFirst}</p>
        <p role="status" className="update-dialog__progress">
          {isInstalling && uiTexts.update.installing}
        </p>
        <div className="update-dialog__buttons">
          <Button variant="secondary" disabled={isInstalling} onClick={() => onClose()}>
            {uiTexts.update.later}
          </Button>
          <Button autoFocus disabled={isInstalling} onClick={() => run(() => ipcClient.update.install())}>
            {uiTexts.update.installNow}
          </Button>
        </div>
      </div>
    </Modal>
  );
}

/** After a restart: how the last installation went. It goes when the main process has heard that it was read. */
export function UpdateResultDialog() {
  const state = useUpdateState();
  const run = useAction();
  // Nothing is hidden locally. The dialog leaves once the state no longer carries the result, so a
  // failed request keeps it on screen.
  const dismiss = () => run(() => ipcClient.update.dismiss());

  // Success is looked at first and wins if both results are set.
  if (state?.updated) return <UpdatedDialog updated={state.updated} onClose={dismiss} />;
  if (!state?.failed) return null;

  // The steps run in order within one action: the old failure is dismissed before a new check
  // starts, and if the dismissal is rejected, the check is not sent.
  const retry = () =>
    run(async () => {
      await ipcClient.update.dismiss();
      await ipcClient.update.check();
    });
  // Retry is offered only where updates are configured; elsewhere the failure can only be
  // acknowledged.
  return (
    <Modal title={uiTexts.update.failedTitle} onClose={dismiss}>
      <div className="update-dialog">
        <p>{uiTexts.update.failedBody(state.failed, state.version)}</p>
        <div className="update-dialog__buttons">
          <Button variant="secondary" onClick={dismiss}>
            {uiTexts.update.understood}
          </Button>
          {state.isConfigured && (
            <Button autoFocus onClick={retry}>
              {uiTexts.update.retry}
            </Button>
          )}
        </div>
      </div>
    </Modal>
  );
}

interface UpdatedDialogProps {
  updated: NonNullable<UpdateState['updated']>;
  onClose(): void;
}

/**
 * The line about the previous version is left out when that version is not known. The button and
 * the modal's own close both run the caller's dismissal.
 */
function UpdatedDialog({ updated: { from, to, notes }, onClose }: UpdatedDialogProps) {
  return (
    <Modal title={uiTexts.update.updatedTitle(to)} onClose={onClose}>
      <div className="update-dialog">
        {from && <p className="muted">{uiTexts.update.updatedFrom(from)}</p>}
        <section>
          <h3>{uiTexts.update.whatsNew}</h3>
          <ReleaseNotesList notes={notes} />
        </section>
        <div className="update-dialog__buttons">
          <Button autoFocus onClick={onClose}>
            {uiTexts.update.understood}
          </Button>
        </div>
      </div>
    </Modal>
  );
}
