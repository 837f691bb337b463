/*
 * Offers to archive or unarchive a workspace and to remove it. Archiving is a reversible toggle
 * and is sent at once, while removal waits for a ConfirmDialog.
 */
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import './workspace-danger-zone.css';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';

const { archive, unarchive, remove: removeLabel, removeConfirm } = uiTexts.workspace;

export function WorkspaceDangerZone({
  workspace: { id, name, isArchived },
}: {
  workspace: WorkspaceDetails;
}) {
  const navigate = useNavigate();
  const save = useSave();
  const [isAsking, setIsAsking] = useState(false);

  /** Leaves first, so that no screen asks for a workspace that is gone. */
  async function remove(): Promise<void> {
    // Awaited, so the removal is sent after the navigation has finished. The id comes from this
    // render, so the call doesn't depend on the screen still being there.
    await navigate('/');
    await save(() => ipcClient.workspaces.remove({ id }));
  }

  // Catches clicks before the buttons do. The toggle sends the opposite of the current isArchived,
  // so a second click after the new state has arrived would undo the first.
  return (
    <div className="workspace-danger-zone" onClickCapture={dropRepeatedClick}>
      <Button
        variant="secondary"
        onClick={() => save(() => ipcClient.workspaces.update({ id, isArchived: !isArchived }))}
      >
        {isArchived ? unarchive : archive}
      </Button>
      <Button variant="danger" onClick={() => setIsAsking(true)}>
        {removeLabel}
      </Button>
      {isAsking && (
        <ConfirmDialog
          title={`${removeLabel}: ${name}`}
          body={removeConfirm}
          confirmLabel={removeLabel}
          onConfirm={remove}
          onClose={() => setIsAsking(false)}
        />
      )}
    </div>
  );
}
