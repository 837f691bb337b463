/*
 * Offers the ways back into a vault that isn't open. The vault's state picks the screen:
 * 'recovery_required' shows the recovery form with a restore from backup below it, and any other
 * state shows the password form, which the user can swap for the recovery form and back. Both
 * forms send their values to the vault through useFormSubmit. Neither navigates after a success,
 * so leaving is up to whatever renders the screen.
 */
import { MIN_SECRET_LENGTH } from '@qor/core/limits';
import { useState } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { FormError } from '../../ui/form-error';
import { TextInput } from '../../ui/inputs';
import { PasswordField } from '../../ui/password-field';
import { useFormSubmit } from '../../ui/use-form-submit';
import { RestoreBackupDialog } from '../restore/restore-backup-dialog';
import { GateScreenFrame } from './gate-screen-frame';

function UnlockForm({ onForgot }: { onForgot(): void }) {
  // The handler returns the promise of the call, so the hook can wait for the vault's answer and
  // learn of a refusal.
  const { error, isBusy, submit } = useFormSubmit<'password'>(({ password }) =>
    ipcClient.vault.unlock({ password }),
  );
  return (
    <form className="gate-screen__form" onSubmit={submit}>
      <PasswordField label={uiTexts.lock.password} name="password" error={error} autoFocus required />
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

/**
 * Stops typing and pasting in the field at this many characters; a shorter entry is sent on.
 */
const MAX_RECOVERY_KEY_LENGTH = 200;

/** `onBack` is left out where the recovery key is the only way in. */
function RecoverForm({ onBack }: { onBack?(): void }) {
  const showToast = useUiStore((state) => state.showToast);
  const { error, isBusy, submit } = useFormSubmit<'recoveryKey' | 'newPassword'>(
    async ({ recoveryKey, newPassword }) => {
      // The new password is optional. The browser applies minLength only to a field that isn't
      // empty, so an empty one passes, and spreading its falsy value adds no property: the call
      // then carries recoveryKey alone.
      await ipcClient.vault.recover({ recoveryKey, ...(newPassword && { newPassword }) });
      // Comes after the await, so a refused recovery throws past it and the user isn't told of a
      // vault without a password.
      if (!newPassword) showToast({ text: uiTexts.lock.withoutPassword });
    },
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

export function UnlockScreen() {
  // While the app state has no vault yet, the comparison is false and LockedScreen shows.
  const needsRecovery = useAppState((state) => state.vault?.state === 'recovery_required');
  return needsRecovery ? <RecoveryRequiredScreen /> : <LockedScreen />;
}

function LockedScreen() {
  // The two forms replace each other, so switching unmounts the one that is left, along with its
  // error.
  const [hasForgotten, setHasForgotten] = useState(false);
  return (
    <GateScreenFrame title={uiTexts.lock.title}>
      {hasForgotten ? (
        <RecoverForm onBack={() => setHasForgotten(false)} />
      ) : (
        <UnlockForm onForgot={() => setHasForgotten(true)} />
      )}
    </GateScreenFrame>
  );
}

/** The system's key store can't open the data any more. */
function RecoveryRequiredScreen() {
  // The dialog is mounted only while this is true, so each opening starts a new one. Unlike on the
  // welcome screen it gets replacesData, since here a restore meets data that exists.
  const [isRestoring, setIsRestoring] = useState(false);
  return (
    <GateScreenFrame title={uiTexts.lock.recoveryTitle}>
      <p className="muted">{uiTexts.lock.recoveryBody}</p>
      <RecoverForm />
      <div className="gate-screen__buttons">
        <Button variant="ghost" onClick={() => setIsRestoring(true)}>
          {uiTexts.welcome.restore}
        </Button>
      </div>
      {isRestoring && (
        <RestoreBackupDialog replacesData canAddWorkspace={false} onClose={() => setIsRestoring(false)} />
      )}
    </GateScreenFrame>
  );
}
