/*
 * Puts together the password and recovery key sections and decides which dialog is open. The
 * dialogs and the field for automatic locking do their own work; this part hands them hasPassword
 * and a way to close. That flag comes from the app state, so the buttons follow the vault and not
 * what was last pressed here.
 */
import { useState } from 'react';
import { useAppState } from '../../../client/app-state';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Section } from '../../../ui/section';
import { AutoLockField } from './auto-lock-field';
import { RecoveryKeyRevealDialog } from './recovery-key-reveal-dialog';
import { VaultPasswordDialog } from './vault-password-dialog';

export function SecuritySettingsSection() {
  // While the vault's state is missing this is false, so the buttons for removing and locking stay
  // hidden.
  const hasPassword = useAppState((state) => state.vault?.hasPassword === true);
  const run = useAction();
  // A single value keeps the dialogs exclusive: opening one replaces whatever was set before.
  const [openDialog, setOpenDialog] = useState<'set' | 'remove' | 'recovery' | null>(null);
  const dialog = { hasPassword, onClose: () => setOpenDialog(null) };
  // Dialogs are mounted only while open, so each opening starts with fresh fields and no old
  // error.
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
