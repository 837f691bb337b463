/*
 * Lists a task's attachments and shows the picked one in a viewer. One file service serves both,
 * and the viewer is mounted just while an id is set.
 */
import { useState } from 'react';
import { ipcClient } from '../../../client/ipc-client';
import { uiTexts } from '../../../texts/ui-texts';
import { FileList } from '../../../ui/files/file-list';
import { FileViewerDialog } from '../../../ui/files/file-viewer-dialog';

export function TaskAttachments({ taskId }: { taskId: string }) {
  // Null means no viewer. The close handler sets it back to null, which takes the viewer out of
  // the tree.
  const [viewedId, setViewedId] = useState<string | null>(null);
  const { attachments } = ipcClient;
  return (
    <>
      <FileList
        service={attachments}
        owner={{ taskId }}
        title={uiTexts.task.attachments}
        addLabel={uiTexts.task.addAttachment}
        removeBody={uiTexts.task.removeAttachment}
        onView={({ id }) => setViewedId(id)}
      />
      {viewedId && (
        <FileViewerDialog
          service={attachments}
          fileId={viewedId}
          onExport={() => attachments.saveAs({ id: viewedId })}
          onClose={() => setViewedId(null)}
        />
      )}
    </>
  );
}
