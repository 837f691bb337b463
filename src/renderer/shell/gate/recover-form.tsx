/*
 * Opens the vault with the recovery key and, if the user wants, sets a new password in the same
 * request. The form only sends and shows errors; the gate replaces it once the vault is reported
 * open.
 */
import { MIN_SECRET_LENGTH } from '@qor/core/limits';
import { ipcClient } from '../../client/ipc-client';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { FormError } from '../../ui/form-error';
import { PasswordField } from '../../ui/password-field';
import { TextInput } from '../../ui/text-input';
import { useFormSubmit } from '../../ui/use-form-submit';

const MAX_RECOVERY_KEY_LENGTH = 200;

/** `onBack` is left out where the recovery key is the only way in. */
export function RecoverForm({ onBack }: { onBack?(): void }) {
  // An empty new password is left out altogether: the key "K7QD" alone sends { recoveryKey: 'K7QD'
  // }. With "12345678" typed as well, newPassword goes along. The main process can thus tell "none
  // wanted" from a password.
  const { error, isBusy, submit } = useFormSubmit<'recoveryKey' | 'newPassword'>(
    ({ recoveryKey, newPassword }) =>
      ipcClient.vault.recover({ recoveryKey, ...(newPassword && { newPassword }) }),
  );
  return (
    <form className="gate-screen__form" onSubmit={submit}>
      <Field label={uiTexts.lock.recoveryKey}>
        <TextInput
          name="recoveryKey"
          autoFocus
          required
          maxLength={MAX_RECOVERY_KEY_LENGTH}
          autoComplete="off"
          spellCheck={false}
        />
      </Field>
      <PasswordField label={uiTexts.lock.newPassword} name="newPassword" minLength={MIN_SECRET_LENGTH} />
      <FormError error={error} />
      <div className="gate-screen__buttons">
        <Button type="submit" disabled={isBusy}>
          {uiTexts.lock.recover}
        </Button>
        {onBack && (
          <Button variant="ghost" onClick={onBack}>
            {uiTexts.common.back}
          </Button>
        )}
      </div>
    </form>
  );
}
