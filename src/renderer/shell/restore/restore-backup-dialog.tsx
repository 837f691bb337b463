import { useState } from 'react';
import type { RestoreSelection, RestoreSummary } from '../../../shared/records/backups';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { FormError } from '../../ui/form-error';
import { Modal } from '../../ui/modal';
import './restore-backup-dialog.css';
import { BackupFileUnlockForm } from './backup-file-unlock-form';
import { BackupVerifiedSummary } from './backup-verified-summary';

interface RestoreBackupDialogProps {
  onClose(): void;
  /** There is data here that a whole backup would replace. */
  replacesData?: boolean;
}

/** Chooses a backup file, opens and checks it, and puts back what it holds: the whole data or one workspace. */
export function RestoreBackupDialog({ onClose, replacesData = false }: RestoreBackupDialogProps) {
  const showToast = useUiStore((state) => state.showToast);
  const [file, setFile] = useState<RestoreSelection | null>(null);
  const [summary, setSummary] = useState<RestoreSummary | null>(null);
  const [error, setError] = useState<Error | null>(null);
  const [isBusy, setIsBusy] = useState(false);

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
    if (!chosen.canceled) setFile(chosen);
  }

  async function apply({ workspaceName }: RestoreSummary): Promise<void> {
    let text: string = uiTexts.backup.restored;
    if (workspaceName === null) {
      await ipcClient.backup.restore();
    } else {
      const { damagedFiles } = await ipcClient.backup.importWorkspace();
      text = uiTexts.backup.workspaceAdded(workspaceName);
      if (damagedFiles > 0) text += ` ${uiTexts.backup.damaged(damagedFiles)}`;
    }
    onClose();
    showToast({ text });
  }

  function cancel(): void {
    if (isBusy) return;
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
            isBusy={isBusy}
            onApply={() => take(() => apply(summary))}
          />
        ) : file ? (
          <BackupFileUnlockForm
            file={file}
            isBusy={isBusy}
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
