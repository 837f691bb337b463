/*
 * A modal form that asks for the current password when there is one and, in set mode, for a new
 * one typed twice. A submit first compares the two new entries on the spot, and only when they
 * agree does it reach the vault over IPC. After a success the app state is refreshed, a toast is
 * shown and the dialog closes, in that order.
 */
import { MIN_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import { useAppState } from '../../../client/app-state';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import '../../../ui/dialog-form.css';
import { Button } from '../../../ui/button';
import { FormError } from '../../../ui/form-error';
import { Modal } from '../../../ui/modal';
import { PasswordField } from '../../../ui/password-field';
import { useFormSubmit } from '../../../ui/use-form-submit';

interface VaultPasswordDialogProps {
  mode: 'set' | 'remove';
  hasPassword: boolean;
  onClose(): void;
}

function dialogTitle({ mode, hasPassword }: Omit<VaultPasswordDialogProps, 'onClose'>): string {
  if (mode === 'remove') return uiTexts.settings.removePassword;
  return hasPassword ? uiTexts.settings.changePassword : uiTexts.settings.setPassword;
}

/** Sets, changes or removes the password that opens the data. */
export function VaultPasswordDialog({ mode, hasPassword, onClose }: VaultPasswordDialogProps) {
  const refresh = useAppState((state) => state.refresh);
  const showToast = useUiStore((state) => state.showToast);
  const [isMismatch, setIsMismatch] = useState(false);
  // A vault call that rejects skips the refresh, the toast and the closing, so the dialog stays
  // open for another try.
  const { error, isBusy, submit } = useFormSubmit<'current' | 'next'>(async ({ current, next }) => {
    if (mode === 'remove') await ipcClient.vault.removePassword({ currentPassword: current });
    else await ipcClient.vault.setPassword({ currentPassword: current, newPassword: next });
    await refresh();
    showToast({ text: uiTexts.common.saved });
    onClose();
  });

  function compareAndSubmit(event: FormEvent<HTMLFormElement>): void {
    const fields = new FormData(event.currentTarget);
    // In remove mode neither field is drawn, so both reads give null, count as equal and let the
    // form through.
    const differs = fields.get('next') !== fields.get('repeat');
    // Set on each submit, so the next matching try takes the mismatch message away. While it is
    // true it hides the error of an earlier call.
    setIsMismatch(differs);
    // Nothing else handles the event on this path: without preventDefault the browser would submit
    // the form itself and load the page anew.
    if (differs) event.preventDefault();
    else void submit(event);
  }

  const title = dialogTitle({ mode, hasPassword });
  return (
    <Modal title={title} onClose={onClose}>
      <form className="dialog-form" onSubmit={compareAndSubmit}>
        {hasPassword && (
          <PasswordField label={uiTexts.settings.currentPassword} name="current" required autoFocus />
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
