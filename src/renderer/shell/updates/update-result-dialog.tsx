/*
 * Reports after a restart whether the last installation worked. It reads the shared update state
 * and renders one of two dialogs, or nothing when there is no result to tell. Closing either one
 * asks the main process to forget the result, and the changed state then removes the dialog.
 */
import type { UpdateState } from '../../../shared/records/updates';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Modal } from '../../ui/modal';
import { ReleaseNotesList } from './release-notes-list';
import './update-dialogs.css';
import { useUpdateState } from './use-update-state';

/** After a restart: how the last installation went. It goes when the main process has heard that it was read. */
export function UpdateResultDialog() {
  const state = useUpdateState();
  const run = useAction();
  // Used for every way of closing, so a result that was closed is also reported as read.
  const dismiss = () => run(() => ipcClient.update.dismiss());

  // A success hides a failure if the state carries both.
  if (state?.updated) return <UpdatedDialog updated={state.updated} onClose={dismiss} />;
  if (!state?.failed) return null;

  // Dismissing comes first and is awaited; if it fails, no check follows and the old failure
  // remains to be seen.
  const retry = () =>
    run(async () => {
      await ipcClient.update.dismiss();
      await ipcClient.update.check();
    });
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
 * Without a known earlier version, only the new one is named, in the title.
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
