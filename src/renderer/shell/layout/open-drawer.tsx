import { Suspense } from 'react';
import { useUiStore } from '../../client/ui-state';
import { lazyScreen } from '../lazy-screen';

const TaskDrawer = lazyScreen('TaskDrawer', () => import('../../screens/tasks/task-drawer'));
const DocumentDrawer = lazyScreen('DocumentDrawer', () => import('../../screens/documents/document-drawer'));

/** The open task or document. Each one gets a drawer of its own, which never shows the one before. */
export function OpenDrawer() {
  const taskId = useUiStore((state) => state.openTaskId);
  const documentId = useUiStore((state) => state.openDocumentId);
  return (
    <Suspense>
      {taskId && <TaskDrawer key={taskId} taskId={taskId} />}
      {documentId && <DocumentDrawer key={documentId} documentId={documentId} />}
    </Suspense>
  );
}
