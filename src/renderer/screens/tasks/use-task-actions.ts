import { StatusCategory } from '@qor/core/tasks';
import { useMemo } from 'react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { TaskChange, TaskRecord } from '../../../shared/records/tasks';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { type RunAction, useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';

/** What changes; a field that is left out stays as it is. */
export type TaskPatch = Omit<IpcPayload<'tasks', 'update'>, 'id'>;

/** The changes that any list of tasks offers. Each shows its own failure, and gives nothing then. */
export interface TaskActions {
  update(id: string, patch: TaskPatch): Promise<true | undefined>;
  /** Puts the task before another one of its column, or last. */
  move(id: string, statusId: string, beforeId: string | null): Promise<true | undefined>;
  /** Asks nothing: the user can take it back. */
  remove(id: string): Promise<void>;
  toggleDone(task: Pick<TaskRecord, 'id' | 'workspaceId' | 'statusCategory'>): Promise<true | undefined>;
}

/** Finishing a repeating task makes its next occurrence, which the user may not see from here. */
function announceNext({ nextTaskId }: TaskChange): true {
  if (nextTaskId) useUiStore.getState().showToast({ text: uiTexts.task.nextCreated });
  return true;
}

function taskActions(run: RunAction): TaskActions {
  return {
    update: (id, patch) => run(async () => announceNext(await ipcClient.tasks.update({ id, ...patch }))),

    move: (id, statusId, beforeId) =>
      run(async () => announceNext(await ipcClient.tasks.move({ id, statusId, beforeId }))),

    remove: (id) =>
      run(async () => {
        const { endsSeries } = await ipcClient.tasks.remove({ id });
        useUiStore.getState().showToast({
          text: endsSeries ? uiTexts.task.seriesDeleted : uiTexts.task.deleted,
          action: { label: uiTexts.common.undo, run: () => run(() => ipcClient.tasks.restore({ id })) },
        });
      }),

    toggleDone: ({ id, workspaceId, statusCategory }) =>
      run(async () => {
        const { statuses } = await ipcClient.workspaces.details({ id: workspaceId });
        const target = statusCategory === StatusCategory.DONE ? StatusCategory.TODO : StatusCategory.DONE;
        const status = statuses.find(({ category }) => category === target)!;
        return announceNext(await ipcClient.tasks.update({ id, statusId: status.id }));
      }),
  };
}

export function useTaskActions(): TaskActions {
  const run = useAction();
  return useMemo(() => taskActions(run), [run]);
}
