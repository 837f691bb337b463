/*
 * Shows one task in a modal on the right, with its workspace and its history. One query keyed by
 * the task id loads the three together, and QueryView hands them to the detail view once they are
 * there.
 */
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { TaskDetail, type TaskDetailProps } from './detail/task-detail';

/** Once the workspace is known everything is asked for at once, ahead of what the screen below loads again. */
async function loadTaskDrawer(taskId: string, knownWorkspaceId?: string): Promise<TaskDetailProps> {
  // Not awaited yet: the same promise may give the workspace id first and then the task, so the
  // task is requested once.
  const loading = ipcClient.tasks.get({ id: taskId });
  const workspaceId = knownWorkspaceId ?? (await loading).workspaceId;
  const [task, workspace, history] = await Promise.all([
    loading,
    ipcClient.workspaces.details({ id: workspaceId }),
    ipcClient.tasks.history({ id: taskId }),
  ]);
  return { task, workspace, history };
}

export function TaskDrawer({ taskId }: { taskId: string }) {
  const closeTask = useUiStore((state) => state.closeTask);
  // The loader reads `query` itself, so it may run only after useQuery has returned. Without data
  // the id is undefined, and the task has to arrive before the other two are asked for.
  const query = useQuery(
    (): Promise<TaskDetailProps> => loadTaskDrawer(taskId, query.data?.workspace.id),
    taskId,
  );
  return (
    <Modal
      title={query.data?.workspace.name ?? uiTexts.common.loading}
      placement="right"
      width={560}
      onClose={closeTask}
    >
      <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
        {(data) => <TaskDetail {...data} />}
      </QueryView>
    </Modal>
  );
}
