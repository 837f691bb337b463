import { useState } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Section } from '../../../ui/section';
import { WorkspaceBackupDialog } from './workspace-backup-dialog';

export function WorkspaceBackupCard({ workspaceId }: { workspaceId: string }) {
  const run = useAction();
  const [isAsking, setIsAsking] = useState(false);

  async function backUp(passphrase: string): Promise<void> {
    const result = await run(() =>
      ipcClient.backup.exportWorkspace({ workspaceId, ...(passphrase && { passphrase }) }),
    );
    if (!result || result.canceled) return;
    const { missingFiles } = result;
    const { showToast } = useUiStore.getState();
    if (missingFiles === 0) showToast({ text: uiTexts.workspace.backedUp });
    else
      showToast({
        text: `${uiTexts.workspace.backedUp} ${uiTexts.backup.missing(missingFiles)}`,
        tone: 'danger',
      });
  }

  return (
    <Section title={uiTexts.workspace.backup} className="form-card">
      <p className="muted small">{uiTexts.workspace.backupHint}</p>
      <Button variant="secondary" onClick={() => setIsAsking(true)}>
        {uiTexts.workspace.backupNow}
      </Button>
      {isAsking && <WorkspaceBackupDialog onClose={() => setIsAsking(false)} onBackUp={backUp} />}
    </Section>
  );
}
