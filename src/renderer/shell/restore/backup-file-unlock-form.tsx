/*
 * Shows when a chosen backup file was made and how big it is, and asks for the secret that opens
 * it. The kind of secret is held in state, while the typed text stays in the input until the form
 * is submitted. The secret then goes to the parent through onVerify, and the parent reports
 * progress back through isBusy.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { MAX_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { RestoreSelection } from '../../../shared/records/backups';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { SegmentedControl } from '../../ui/segmented-control';
import { TextInput } from '../../ui/text-input';

const KEY_NAMES = Object.freeze({
  recoveryKey: uiTexts.backup.recoveryKey,
  passphrase: uiTexts.backup.usePassphrase,
});
type KeyKind = keyof typeof KEY_NAMES;
/**
 * Object.entries types its keys as plain strings, hence the cast. The order of KEY_NAMES is the
 * order of the choices.
 */
const KEY_KINDS = Object.entries(KEY_NAMES) as [KeyKind, string][];

interface BackupFileUnlockFormProps {
  file: RestoreSelection;
  isBusy: boolean;
  onVerify(secret: IpcPayload<'backup', 'verify'>): void;
}

export function BackupFileUnlockForm({ file, isBusy, onVerify }: BackupFileUnlockFormProps) {
  // Stays at recoveryKey for a file without a passphrase, since the control that changes it isn't
  // rendered then.
  const [kind, setKind] = useState<KeyKind>('recoveryKey');

  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault();
    // The chosen kind becomes the property name: abc typed with passphrase chosen is sent as {
    // passphrase: 'abc' }.
    onVerify({ [kind]: new FormData(event.currentTarget).get('secret') as string });
  }

  return (
    <form className="restore-step__form" onSubmit={submit}>
      <p>
        {uiTexts.backup.createdAt}: {formatDateTime(file.createdAt)} ({formatFileSize(file.sizeBytes)})
      </p>
      {file.hasPassphrase && (
        <SegmentedControl
          label={uiTexts.backup.unlockWith}
          items={KEY_KINDS}
          value={kind}
          onChange={(chosen) => setKind(chosen)}
        />
      )}
      <Field label={KEY_NAMES[kind]} className="restore-step__secret">
        <TextInput
          name="secret"
          type={kind === 'passphrase' ? 'password' : 'text'}
          autoFocus
          required
          maxLength={MAX_SECRET_LENGTH}
          autoComplete="off"
          spellCheck={false}
        />
      </Field>
      <Button type="submit" disabled={isBusy}>
        {isBusy ? uiTexts.backup.verifying : uiTexts.backup.verify}
      </Button>
    </form>
  );
}
