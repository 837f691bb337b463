/*
 * Asks the vault for the recovery key and then shows it in the same dialog. The form is replaced
 * by the key once the request succeeds; a refusal leaves the form in place with its error.
 */
import { useState } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { uiTexts } from '../../../texts/ui-texts';
import '../../../ui/dialog-form.css';
import { Button } from '../../../ui/button';
import { FormError } from '../../../ui/form-error';
import { Modal } from '../../../ui/modal';
import { PasswordField } from '../../../ui/password-field';
import { useFormSubmit } from '../../../ui/use-form-submit';
import { RecoveryKeyBox } from '../../gate/recovery-key-box';

interface RecoveryKeyRevealDialogProps {
  hasPassword: boolean;
  onClose(): void;
}

/** Shows the recovery key again, to whoever knows the password. */
export function RecoveryKeyRevealDialog({ hasPassword, onClose }: RecoveryKeyRevealDialogProps) {
  // Held in component state only, so unmounting the dialog forgets the key and each opening starts
  // at the form.
  const [recoveryKey, setRecoveryKey] = useState<string | null>(null);
  const { error, submit } = useFormSubmit<'password'>(async ({ password }) => {
    const shown = await ipcClient.vault.revealRecoveryKey({ password });
    setRecoveryKey(shown.recoveryKey);
  });
  // With no password there is no field to fill in, and the button takes the focus instead.
  return (
    <Modal title={uiTexts.settings.recoveryKey} onClose={onClose}>
      {recoveryKey === null ? (
        <form className="dialog-form" onSubmit={submit}>
          {hasPassword && (
            <PasswordField label={uiTexts.settings.currentPassword} name="password" required autoFocus />
          )}
          <FormError error={error} />
          <Button type="submit" autoFocus={!hasPassword}>
            {uiTexts.settings.showRecoveryKey}
          </Button>
        </form>
      ) : (
        <div className="dialog-form">
          <RecoveryKeyBox value={recoveryKey} />
          <p className="muted">{uiTexts.recoveryKey.hint}</p>
        </div>
      )}
    </Modal>
  );
}
