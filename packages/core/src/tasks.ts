/**
 * Holds the fixed vocabularies for tasks as frozen constants and derives each union type from its
 * constant, so that a value added there reaches the type too; a task counts as done by its
 * category alone.
 */
export const StatusCategory = Object.freeze({
  TODO: 'todo',
  IN_PROGRESS: 'in_progress',
  DONE: 'done',
} as const);
export type StatusCategory = (typeof StatusCategory)[keyof typeof StatusCategory];

export const TASK_TERMS = Object.freeze(['short', 'long', 'undated'] as const);
export type TaskTerm = (typeof TASK_TERMS)[number];

/** The groups of the focus queue, the most pressing first. */
export const FOCUS_QUEUE_ORDER = Object.freeze(['pinned', 'late', 'today', 'open', 'upcoming'] as const);
export type FocusGroup = (typeof FOCUS_QUEUE_ORDER)[number];

export function isTaskDone({ statusCategory }: { statusCategory: StatusCategory }): boolean {
  return statusCategory === StatusCategory.DONE;
}
