/*
 * Loads the steps of one task and lists them as rows, showing a loading text until there is data.
 * The rows are marked as steps, so they offer no toggle for steps of their own.
 */
import type { TaskRecord } from '../../../../shared/records/tasks';
import './task-steps-list.css';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { WorkspaceTaskRow } from './workspace-task-row';

/**
 * One request fetches at most this many steps, and no further page is asked for.
 */
const MAX_STEPS = 100;

export function TaskStepsList({ task: { id, workspaceId, title } }: { task: TaskRecord }) {
  const { data } = useQuery(
    () => ipcClient.tasks.list({ workspaceId, parentId: id, limit: MAX_STEPS }),
    `steps:${id}`,
  );
  if (!data) return <p className="task-steps-list__loading">{uiTexts.common.loading}</p>;
  return (
    <ul className="task-steps-list" aria-label={uiTexts.task.stepsOf(title)}>
      {data.items.map((step) => (
        <WorkspaceTaskRow key={step.id} task={step} isStep />
      ))}
    </ul>
  );
}
