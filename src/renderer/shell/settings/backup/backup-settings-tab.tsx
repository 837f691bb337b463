/*
 * Joins the backup buttons, the automatic settings, the list and the dialogs into one tab. Writing
 * a backup and exporting one take the same path: `backUp` hands the call to `follow`, which shows
 * progress until the answer, and the result is then announced. Backups started elsewhere disable
 * the same buttons through `progress`.
 */
import { useState } from 'react';
import type { BackupResult } from '../../../../shared/records/backups';
import type { DialogResult } from '../../../../shared/records/dialogs';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { RestoreBackupDialog } from '../../restore/restore-backup-dialog';
import { AutoBackupSettings } from './auto-backup-settings';
import { BackupList } from './backup-list';
import { ExportBackupDialog } from './export-backup-dialog';
import { useBackupProgress } from './use-backup-progress';

/**
 * With `missingFiles` at 3 the toast turns to `danger` and names the number; at 0 it only says
 * that the backup was made. The store is read through `getState` because no hook may be called
 * here.
 */
function announceBackup({ missingFiles }: BackupResult): void {
  const { created, missing } = uiTexts.backup;
  const { showToast } = useUiStore.getState();
  if (missingFiles > 0) showToast({ text: `${created} ${missing(missingFiles)}`, tone: 'danger' });
  else showToast({ text: created });
}

export function BackupSettingsTab() {
  const run = useAction();
  const backups = useQuery(() => ipcClient.backup.list(), 'backups');
  // `reload` runs whenever a backup ends, so the list needs no reload in `backUp`.
  const { progress, follow } = useBackupProgress(backups.reload);
  // One state for both dialogs, so they can't be open together.
  const [openDialog, setOpenDialog] = useState<'export' | 'restore' | null>(null);
  // 0 % counts as busy, so a plain truth test on `progress` would be wrong.
  const isBusy = progress !== null;
  const closeDialog = () => setOpenDialog(null);

  async function backUp(write: () => Promise<DialogResult<BackupResult>>): Promise<void> {
    // `follow` is on the outside, so the buttons stay disabled until `run` has finished, whether
    // with a result or without.
    const result = await follow(() => run(write));
    // An export that was given up ends quietly here.
    if (result && !result.canceled) announceBackup(result);
  }

  return (
    <>
      <Section className="form-card">
        <div className="form-card__buttons">
          <Button disabled={isBusy} onClick={() => backUp(() => ipcClient.backup.create())}>
            {uiTexts.backup.now}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={() => setOpenDialog('export')}>
            {uiTexts.backup.exportTo}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={() => setOpenDialog('restore')}>
            {uiTexts.backup.restore}
          </Button>
          <Button variant="ghost" onClick={() => run(() => ipcClient.backup.openFolder())}>
            {uiTexts.backup.openFolder}
          </Button>
        </div>
        {isBusy && <p role="status">{uiTexts.backup.progress(progress)}</p>}
      </Section>
      <AutoBackupSettings />
      <Section title={uiTexts.backup.list} className="form-card">
        <p className="muted small">{uiTexts.backup.sameDisk}</p>
        <QueryView query={backups}>{(items) => <BackupList backups={items} />}</QueryView>
      </Section>
      {openDialog === 'export' && (
        <ExportBackupDialog
          onClose={closeDialog}
          onExport={(passphrase) => backUp(() => ipcClient.backup.exportTo({ passphrase }))}
        />
      )}
      {openDialog === 'restore' && <RestoreBackupDialog replacesData onClose={closeDialog} />}
    </>
  );
}
