export const StatusCategory = Object.freeze({
  TODO: 'todo',
  IN_PROGRESS: 'in_progress',
  DONE: 'done',
} as const);
export type StatusCategory = (typeof StatusCategory)[keyof typeof StatusCategory];

export const TASK_TERMS = Object.freeze(['short', 'long', 'undated'] as const);
export type TaskTerm = (typeof TASK_TERMS)[number];
