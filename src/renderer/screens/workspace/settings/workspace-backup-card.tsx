/*
 * Lets the user back up a workspace to a file, with an optional passphrase. The card's button
 * opens a dialog; submitting it closes the dialog and hands the passphrase to backUp, which runs
 * the export and reports the outcome in a toast. The passphrase isn't kept in React state: it goes
 * from the form straight into the call.
 */
import { MAX_SECRET_LENGTH, MIN_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { TextInput } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';
import { Section } from '../../../ui/section';
import '../../../ui/overlays.css';

interface WorkspaceBackupDialogProps {
  /** Runs after `onClose`; without a passphrase with an empty text. */
  onBackUp(passphrase: string): void;
  onClose(): void;
}

function WorkspaceBackupDialog({ onBackUp, onClose }: WorkspaceBackupDialogProps) {
  function submit(event: FormEvent<HTMLFormElement>): void {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    // The field is uncontrolled, so its text is read here. The key must match the name of the
    // input, or get would give null.
    const passphrase = new FormData(event.currentTarget).get('passphrase') as string;
    onClose();
    onBackUp(passphrase);
  }

  // The browser checks minLength against entered text and lets an empty field pass, so the same
  // button also continues without a passphrase.
  return (
    <Modal title={uiTexts.workspace.backup} onClose={onClose}>
      <form onSubmit={submit}>
        <Field label={uiTexts.backup.passphrase} hint={uiTexts.workspace.backupPassphraseHint}>
          <TextInput
            type="password"
            name="passphrase"
            autoFocus
            autoComplete="new-password"
            minLength={MIN_SECRET_LENGTH}
            maxLength={MAX_SECRET_LENGTH}
          />
        </Field>
        <div className="confirm-dialog__buttons">
          <Button type="submit">{uiTexts.common.continue}</Button>
        </div>
      </form>
    </Modal>
  );
}

export function WorkspaceBackupCard({ workspaceId }: { workspaceId: string }) {
  const run = useAction();
  const [isAsking, setIsAsking] = useState(false);

  async function backUp(passphrase: string): Promise<void> {
    // An empty passphrase spreads to nothing, so the call then has no passphrase key at all.
    const result = await run(() =>
      ipcClient.backup.exportWorkspace({ workspaceId, ...(passphrase && { passphrase }) }),
    );
    // Stays silent both when run gave no result and when the export was cancelled.
    if (!result || result.canceled) return;
    const { missingFiles } = result;
    // Read through getState because a hook can't be called in here, after an await.
    const { showToast } = useUiStore.getState();
    // With 0 missing files the toast just confirms; with 2 the backup still counts as done, but
    // the text adds the number and the tone changes.
    if (missingFiles === 0) showToast({ text: uiTexts.workspace.backedUp });
    else
      showToast({
        text: `${uiTexts.workspace.backedUp}. ${uiTexts.backup.missing(missingFiles)}`,
        tone: 'danger',
      });
  }

  return (
    <Section title={uiTexts.workspace.backup} className="form-card">
      <p className="muted small">{uiTexts.workspace.backupHint}</p>
      <Button variant="secondary" onClick={() => setIsAsking(true)}>
        {uiTexts.workspace.backupNow}
      </Button>
      {isAsking && <WorkspaceBackupDialog onClose={() => setIsAsking(false)} onBackUp={backUp} />}
    </Section>
  );
}
