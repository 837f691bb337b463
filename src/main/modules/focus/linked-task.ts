import { StatusCategory } from '@qor/core/tasks';
import type { FocusTask } from '../../../shared/records/focus';
import type { SubtaskRecord } from '../../../shared/records/tasks';
import type { TaskRepository } from '../tasks/task-repository';
import type { SessionTimer, TaskLink } from './session-timer';

const STAGE_LIMIT = 200;

export const isOpen = ({ statusCategory }: { statusCategory: StatusCategory }) =>
  statusCategory !== StatusCategory.DONE;

/** A stage links its task and becomes the stage that the user chose. */
export function linkTo(repository: TaskRepository, taskId: string): TaskLink {
  const { id, parentId, workspaceId } = repository.require(taskId);
  return { taskId: parentId ?? id, stageId: parentId === null ? null : id, workspaceId };
}

/** The stage being worked on: the chosen one while it is open, else the first open one. */
function currentStageOf(stages: readonly SubtaskRecord[], stageId: string | null): string | null {
  const open = stages.filter(isOpen);
  return (open.find(({ id }) => id === stageId) ?? open[0])?.id ?? null;
}

/** What a session under way is booked to. */
export function currentWork(repository: TaskRepository, { taskId, stageId }: SessionTimer): string | null {
  if (taskId === null) return null;
  return currentStageOf(repository.subtasks(taskId, STAGE_LIMIT), stageId) ?? taskId;
}

export function hasOpenWork(repository: TaskRepository, taskId: string | null): boolean {
  const task = taskId === null ? null : repository.find(taskId);
  return task !== null && isOpen(task) && (task.subtaskTotal === 0 || task.subtaskDone < task.subtaskTotal);
}

export function readLinkedTask(
  repository: TaskRepository,
  { taskId, stageId }: SessionTimer,
): FocusTask | null {
  const task = taskId === null ? null : repository.find(taskId);
  if (!task) return null;
  const stages = repository.subtasks(task.id, STAGE_LIMIT);
  return { ...task, currentStageId: currentStageOf(stages, stageId), stages };
}
