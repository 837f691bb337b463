/*
 * Walks the user through restoring a backup in one modal: choose a file, unlock it, look at the
 * summary, apply. The step shown follows from state: no file shows the chooser, a file the unlock
 * form, and a summary, which is looked at first, the result. The calls that do the work run
 * through take, which holds the shared busy flag and error. A failed step leaves file and summary
 * as they were, so the user can try again from the same step.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { MAX_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { RestoreSelection, RestoreSummary } from '../../../shared/records/backups';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { FormError } from '../../ui/form-error';
import { TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import { useRetyping } from '../../ui/password-field';
import { SegmentedControl } from '../../ui/segmented-control';
import './restore-backup-dialog.css';

const KEY_NAMES = Object.freeze({
  recoveryKey: uiTexts.backup.recoveryKey,
  passphrase: uiTexts.backup.usePassphrase,
});
type KeyKind = keyof typeof KEY_NAMES;
/**
 * Pairs such as ['recoveryKey', label], in the order of KEY_NAMES. The cast is needed because
 * Object.entries types keys as string.
 */
const KEY_KINDS = Object.entries(KEY_NAMES) as [KeyKind, string][];

interface BackupFileUnlockFormProps {
  file: RestoreSelection;
  isBusy: boolean;
  error: Error | null;
  onVerify(secret: IpcPayload<'backup', 'verify'>): void;
}

function BackupFileUnlockForm({ file, isBusy, error, onVerify }: BackupFileUnlockFormProps) {
  // take clears the error before a step and sets a new one after a failure, so two refusals in a
  // row reach this hook as separate changes.
  const secretInput = useRetyping(error);
  const [kind, setKind] = useState<KeyKind>('recoveryKey');

  function submit(event: FormEvent<HTMLFormElement>): void {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // Read from the form, as the input is uncontrolled. With passphrase chosen and abc typed this
    // sends { passphrase: 'abc' }; the other kind is left out.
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
          ref={secretInput}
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

interface BackupVerifiedSummaryProps {
  summary: RestoreSummary;
  replacesData: boolean;
  /**
   * Matters for a workspace backup alone; a whole backup can be applied whatever it says.
   */
  canAddWorkspace: boolean;
  isBusy: boolean;
  onApply(): void;
}

function BackupVerifiedSummary({
  summary,
  replacesData,
  canAddWorkspace,
  isBusy,
  onApply,
}: BackupVerifiedSummaryProps) {
  const { workspaceName, damagedAttachments } = summary;
  // apply makes the same null test to pick its call, so the button text and the action agree.
  const isWorkspace = workspaceName !== null;
  return (
    <>
      <div role="status">
        <p className="restore-step__verified">{uiTexts.backup.verified}</p>
        <p>{uiTexts.backup.summary(summary)}</p>
      </div>
      {damagedAttachments > 0 && (
        <p className="restore-step__note restore-step__note--warning">
          {uiTexts.backup.damaged(damagedAttachments)}
        </p>
      )}
      {isWorkspace && (
        <p className="restore-step__note">
          {canAddWorkspace ? uiTexts.backup.workspaceNote(workspaceName) : uiTexts.backup.workspaceNeedsVault}
        </p>
      )}
      {!isWorkspace && replacesData && (
        <>
          <p className="restore-step__note restore-step__note--warning">{uiTexts.backup.replaceWarning}</p>
          <p className="restore-step__note">{uiTexts.backup.pairedWarning}</p>
        </>
      )}
      {/* A workspace can only join data that is open. */}
      <Button disabled={isBusy || (isWorkspace && !canAddWorkspace)} onClick={onApply}>
        {isWorkspace ? uiTexts.backup.addWorkspace : uiTexts.backup.apply}
      </Button>
    </>
  );
}

interface RestoreBackupDialogProps {
  onClose(): void;
  /** There is data here that a whole backup would replace. */
  replacesData?: boolean;
  /**
   * Whether a workspace from a backup has open data to join. Left out, it follows replacesData.
   */
  canAddWorkspace?: boolean;
}

/** Chooses a backup file, opens and checks it, and puts back what it holds: the whole data or one workspace. */
export function RestoreBackupDialog({
  onClose,
  replacesData = false,
  canAddWorkspace = replacesData,
}: RestoreBackupDialogProps) {
  const showToast = useUiStore((state) => state.showToast);
  const [file, setFile] = useState<RestoreSelection | null>(null);
  const [summary, setSummary] = useState<RestoreSummary | null>(null);
  const [error, setError] = useState<Error | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  // Runs a step and turns its failure into the error state instead of rejecting, so the event
  // handlers can ignore the promise. The busy flag is cleared after both outcomes; if it stayed
  // set, the buttons would be disabled and cancel would refuse to close.
  async function take(step: () => Promise<void>): Promise<void> {
    setIsBusy(true);
    setError(null);
    try {
      await step();
    } catch (failure) {
      setError(failure as Error);
    }
    setIsBusy(false);
  }

  async function choose(): Promise<void> {
    const chosen = await ipcClient.backup.chooseFile();
    // A canceled choice isn't a failure: file stays null and the button to choose remains.
    if (!chosen.canceled) setFile(chosen);
  }

  async function apply({ workspaceName }: RestoreSummary): Promise<void> {
    let text = `${uiTexts.backup.restored}. ${uiTexts.lock.withoutPassword}`;
    if (workspaceName === null) {
      await ipcClient.backup.restore();
    } else {
      const { damagedFiles } = await ipcClient.backup.importWorkspace();
      text = uiTexts.backup.workspaceAdded(workspaceName);
      if (damagedFiles > 0) text += ` ${uiTexts.backup.damaged(damagedFiles)}`;
    }
    // Reached only when the call succeeded, since a failure goes past it to take and leaves the
    // dialog open. onClose is called directly, because cancel would also send cancelRestore.
    onClose();
    showToast({ text });
  }

  function cancel(): void {
    // A running step isn't abandoned halfway: Escape does nothing until take has cleared the flag.
    if (isBusy) return;
    // Not awaited, and a failure is swallowed: the dialog closes even if this call fails.
    ipcClient.backup.cancelRestore().catch(() => undefined);
    onClose();
  }

  return (
    <Modal title={uiTexts.backup.restore} width={520} onClose={cancel}>
      <div className="restore-step">
        {summary ? (
          <BackupVerifiedSummary
            summary={summary}
            replacesData={replacesData}
            canAddWorkspace={canAddWorkspace}
            isBusy={isBusy}
            onApply={() => take(() => apply(summary))}
          />
        ) : file ? (
          <BackupFileUnlockForm
            file={file}
            isBusy={isBusy}
            error={error}
            onVerify={(secret) => take(async () => setSummary(await ipcClient.backup.verify(secret)))}
          />
        ) : (
          <Button autoFocus disabled={isBusy} onClick={() => take(choose)}>
            {uiTexts.backup.chooseFile}
          </Button>
        )}
        <FormError error={error} />
      </div>
    </Modal>
  );
}
