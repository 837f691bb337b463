/*
 * Lets the user set, change or remove the vault's password, choose the time for locking by itself,
 * lock at once and see the recovery key again. The section keeps which dialog is open, and each
 * dialog sends its own request to the vault. After a password change the app state is refreshed,
 * and hasPassword, read from there, decides which buttons and fields appear. A refused request
 * leaves its dialog open with the error.
 */
import { MIN_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { FormError } from '../../ui/form-error';
import { Modal } from '../../ui/modal';
import { PasswordField } from '../../ui/password-field';
import { SavedSelect } from '../../ui/saved-select';
import { Section } from '../../ui/section';
import { useFormSubmit } from '../../ui/use-form-submit';
import { RecoveryKeyBox } from '../gate/recovery-key-box';
import '../../ui/overlays.css';

/** Minutes without input; 0: never. */
const AUTO_LOCK_CHOICES = Object.freeze([0, 1, 5, 10, 15, 30, 60]);

function AutoLockField() {
  const { settings, update } = useSettings();
  // Select values are strings, so the minutes are converted both ways: a stored 5 is matched as
  // '5', and choosing '0' saves the number 0.
  return (
    <Field label={uiTexts.settings.autoLock} hint={uiTexts.settings.lockNote}>
      <SavedSelect
        value={String(settings.autoLockMinutes)}
        onChange={(minutes) => update({ autoLockMinutes: Number(minutes) })}
        className="form-card__choice"
      >
        {AUTO_LOCK_CHOICES.map((minutes) => (
          <option key={minutes} value={minutes}>
            {minutes === 0 ? uiTexts.settings.never : uiTexts.settings.minutes(minutes)}
          </option>
        ))}
      </SavedSelect>
    </Field>
  );
}

interface VaultPasswordDialogProps {
  /**
   * Setting and changing share the mode 'set'; hasPassword tells them apart.
   */
  mode: 'set' | 'remove';
  hasPassword: boolean;
  onClose(): void;
}

/**
 * The title also labels the submit button, so both name the same deed.
 */
function dialogTitle({ mode, hasPassword }: Omit<VaultPasswordDialogProps, 'onClose'>): string {
  if (mode === 'remove') return uiTexts.settings.removePassword;
  return hasPassword ? uiTexts.settings.changePassword : uiTexts.settings.setPassword;
}

/** Sets, changes or removes the password that opens the data. */
function VaultPasswordDialog({ mode, hasPassword, onClose }: VaultPasswordDialogProps) {
  const refresh = useAppState((state) => state.refresh);
  const showToast = useUiStore((state) => state.showToast);
  // Kept apart from the hook's error, because a mismatch is found before anything is sent.
  const [isMismatch, setIsMismatch] = useState(false);
  // The names in the type argument are those of the form's fields. A field that is not rendered,
  // such as the current password when none is set, has no entry in the form.
  const { error, isBusy, submit } = useFormSubmit<'current' | 'next'>(async ({ current, next }) => {
    // If the vault refuses, the await throws and the lines below are skipped, so there is no toast
    // and the dialog stays open.
    if (mode === 'remove') await ipcClient.vault.removePassword({ currentPassword: current });
    else await ipcClient.vault.setPassword({ currentPassword: current, newPassword: next });
    // Comes before closing, so that the section behind the dialog already knows whether there is a
    // password.
    await refresh();
    showToast({ text: uiTexts.common.saved });
    onClose();
  });

  // Stands in front of the hook's submit, so that two different entries never reach the vault.
  function compareAndSubmit(event: FormEvent<HTMLFormElement>): void {
    const fields = new FormData(event.currentTarget);
    // When removing, neither field exists and both reads give null, so they count as equal and the
    // form goes on to be submitted.
    const differs = fields.get('next') !== fields.get('repeat');
    // Set on each attempt, so a matching second try clears the earlier message.
    setIsMismatch(differs);
    // On a mismatch the hook does not see the event, so the browser's own submit has to be stopped
    // here.
    if (differs) event.preventDefault();
    else void submit(event);
  }

  const title = dialogTitle({ mode, hasPassword });
  // Focus starts in the first field: the current password if there is one, otherwise the new one.
  // A mismatch takes precedence over an error left from an earlier request.
  return (
    <Modal title={title} onClose={onClose}>
      <form className="dialog-form" onSubmit={compareAndSubmit}>
        {hasPassword && (
          <PasswordField
            label={uiTexts.settings.currentPassword}
            name="current"
            error={error}
            required
            autoFocus
          />
        )}
        {mode === 'set' && (
          <>
            <PasswordField
              label={uiTexts.settings.newPassword}
              name="next"
              required
              minLength={MIN_SECRET_LENGTH}
              autoFocus={!hasPassword}
            />
            <PasswordField
              label={uiTexts.settings.repeatPassword}
              name="repeat"
              required
              minLength={MIN_SECRET_LENGTH}
            />
          </>
        )}
        <FormError error={isMismatch ? uiTexts.settings.mismatch : error} />
        <Button type="submit" disabled={isBusy}>
          {title}
        </Button>
      </form>
    </Modal>
  );
}

interface RecoveryKeyRevealDialogProps {
  hasPassword: boolean;
  onClose(): void;
}

/** Shows the recovery key again, to whoever knows the password. */
function RecoveryKeyRevealDialog({ hasPassword, onClose }: RecoveryKeyRevealDialogProps) {
  // Null means not yet revealed and selects the form. The key lives only in this state, so closing
  // the dialog drops it and the next opening has to ask again.
  const [recoveryKey, setRecoveryKey] = useState<string | null>(null);
  const { error, submit } = useFormSubmit<'password'>(async ({ password }) => {
    // A refusal throws here, so recoveryKey stays null and the form remains with the error.
    const shown = await ipcClient.vault.revealRecoveryKey({ password });
    setRecoveryKey(shown.recoveryKey);
  });
  // Without a password the form is just a button, which then takes the focus so that Enter is
  // enough.
  return (
    <Modal title={uiTexts.settings.recoveryKey} onClose={onClose}>
      {recoveryKey === null ? (
        <form className="dialog-form" onSubmit={submit}>
          {hasPassword && (
            <PasswordField
              label={uiTexts.settings.currentPassword}
              name="password"
              error={error}
              required
              autoFocus
            />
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

export function SecuritySettingsSection() {
  // Comparing with true makes a missing vault count as having no password.
  const hasPassword = useAppState((state) => state.vault?.hasPassword === true);
  const run = useAction();
  // One value for all three dialogs, so two can never be open at once; null means none.
  const [openDialog, setOpenDialog] = useState<'set' | 'remove' | 'recovery' | null>(null);
  // The props both dialogs share, spread into whichever one is open.
  const dialog = { hasPassword, onClose: () => setOpenDialog(null) };
  // Locking, removing and the time for locking are offered only with a password. The recovery key
  // is offered either way, and its dialog asks for the password if there is one.
  return (
    <>
      <Section title={uiTexts.settings.password} className="form-card">
        <p>{hasPassword ? uiTexts.settings.passwordOn : uiTexts.settings.passwordOff}</p>
        <div className="form-card__buttons">
          <Button variant="secondary" onClick={() => setOpenDialog('set')}>
            {hasPassword ? uiTexts.settings.changePassword : uiTexts.settings.setPassword}
          </Button>
          {hasPassword && (
            <>
              <Button variant="danger" onClick={() => setOpenDialog('remove')}>
                {uiTexts.settings.removePassword}
              </Button>
              <Button variant="ghost" onClick={() => run(() => ipcClient.vault.lock())}>
                {uiTexts.nav.lock}
              </Button>
            </>
          )}
          {/* Stands here so that Tab goes on from here when the button that opened it is gone. */}
          {(openDialog === 'set' || openDialog === 'remove') && (
            <VaultPasswordDialog mode={openDialog} {...dialog} />
          )}
        </div>
        {hasPassword && <AutoLockField />}
      </Section>
      <Section title={uiTexts.settings.recoveryKey} className="form-card">
        <p>{uiTexts.recoveryKey.body}</p>
        <Button variant="secondary" onClick={() => setOpenDialog('recovery')}>
          {uiTexts.settings.showRecoveryKey}
        </Button>
      </Section>
      {openDialog === 'recovery' && <RecoveryKeyRevealDialog {...dialog} />}
    </>
  );
}
