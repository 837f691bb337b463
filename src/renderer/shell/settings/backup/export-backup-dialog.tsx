/*
 * Asks for an optional passphrase and hands it to the caller for the export.
 */
import { MAX_SECRET_LENGTH, MIN_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import { uiTexts } from '../../../texts/ui-texts';
import '../../../ui/dialog-form.css';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { Modal } from '../../../ui/modal';
import { TextInput } from '../../../ui/text-input';

interface ExportBackupDialogProps {
  onClose(): void;
  /** Runs after `onClose`; without a passphrase only the recovery key opens the backup. */
  onExport(passphrase?: string): void;
}

/**
 * The passphrase lives only in this component's state, so it is forgotten when the dialog is
 * unmounted.
 */
export function ExportBackupDialog({ onClose, onExport }: ExportBackupDialogProps) {
  const [passphrase, setPassphrase] = useState('');

  function submit(event: FormEvent): void {
    // Stops the browser from sending the form itself, which would load the page anew.
    event.preventDefault();
    // Comes first so that the dialog doesn't stay open over the running export.
    onClose();
    // An empty field isn't held back by `minLength`; it is turned into undefined, so the caller
    // never gets an empty passphrase.
    onExport(passphrase || undefined);
  }

  return (
    <Modal title={uiTexts.backup.exportTo} onClose={onClose}>
      <form className="dialog-form" onSubmit={submit}>
        <Field label={uiTexts.backup.passphrase} hint={uiTexts.backup.passphraseHint}>
          <TextInput
            type="password"
            name="passphrase"
            autoFocus
            minLength={MIN_SECRET_LENGTH}
            maxLength={MAX_SECRET_LENGTH}
            value={passphrase}
            onChange={({ target }) => setPassphrase(target.value)}
          />
        </Field>
        <Button type="submit">{uiTexts.common.continue}</Button>
      </form>
    </Modal>
  );
}
