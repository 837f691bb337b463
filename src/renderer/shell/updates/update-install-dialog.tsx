/*
 * Shows the release notes and the steps of an installation, and starts it on confirmation. The
 * caller passes the update state in and controls whether the dialog is mounted. Once the main
 * process reports the installing phase, the dialog locks itself and shows a status line.
 */
import type { UpdateState } from '../../../shared/records/updates';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { Modal } from '../../ui/modal';
import { ReleaseNotesList } from './release-notes-list';
import './update-dialogs.css';

interface UpdateInstallDialogProps {
  state: UpdateState;
  onClose(): void;
}

/** Says what an installation will do before it starts. */
export function UpdateInstallDialog({ state, onClose }: UpdateInstallDialogProps) {
  // The hook is called before the early return below, since React needs the same hooks on every
  // render.
  const run = useAction();
  const isInstalling = state.phase === 'installing';
  if (!state.update) return null;
  const { version, notes } = state.update;

  // A close request from the modal is ignored during the installation, in step with the disabled
  // buttons, so the user cannot lose sight of a running one.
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
