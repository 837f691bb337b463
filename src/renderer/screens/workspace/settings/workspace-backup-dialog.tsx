/*
 * Asks for an optional passphrase before a backup and passes it on without storing it. Submitting
 * reads the field, closes the dialog and then calls onBackUp, so the caller works with the dialog
 * already dismissed.
 */
import { MAX_SECRET_LENGTH, MIN_SECRET_LENGTH } from '@qor/core/limits';
import type { FormEvent } from 'react';
import '../../../ui/overlays.css';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { TextInput } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';

interface WorkspaceBackupDialogProps {
  /** Runs after `onClose`; without a passphrase with an empty text. */
  onBackUp(passphrase: string): void;
  onClose(): void;
}

export function WorkspaceBackupDialog({ onBackUp, onClose }: WorkspaceBackupDialogProps) {
  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault();
    // Finds the input by its name attribute; the two must stay the same.
    const passphrase = new FormData(event.currentTarget).get('passphrase') as string;
    onClose();
    onBackUp(passphrase);
  }

  // An empty field satisfies minLength in the browser, while a text that was typed too short holds
  // the submission back.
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
