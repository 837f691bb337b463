/*
 * A password form that hands what was typed to the vault's unlock call through useFormSubmit, and
 * shows the error and busy state that this hook gives back.
 */
import { ipcClient } from '../../client/ipc-client';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { FormError } from '../../ui/form-error';
import { PasswordField } from '../../ui/password-field';
import { useFormSubmit } from '../../ui/use-form-submit';

export function UnlockForm({ onForgot }: { onForgot(): void }) {
  // The type argument and the name of the PasswordField below are the same string, and have to be
  // changed together.
  const { error, isBusy, submit } = useFormSubmit<'password'>(({ password }) =>
    ipcClient.vault.unlock({ password }),
  );
  return (
    <form className="gate-screen__form" onSubmit={submit}>
      <PasswordField label={uiTexts.lock.password} name="password" autoFocus required />
      <FormError error={error} />
      <div className="gate-screen__buttons">
        <Button type="submit" disabled={isBusy}>
          {uiTexts.lock.unlock}
        </Button>
        <Button variant="ghost" onClick={onForgot}>
          {uiTexts.lock.forgot}
        </Button>
      </div>
    </form>
  );
}
