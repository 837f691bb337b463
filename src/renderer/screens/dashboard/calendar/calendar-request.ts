const TASK_LIMIT = 500;

/** Asks for the tasks that lie on some days; those due last are left out where there are too many. */
export const calendarRequest = (workspaceId: string | undefined, from: string, to: string) =>
  ({ workspaceId, activeFrom: from, activeTo: to, sort: 'due', limit: TASK_LIMIT }) as const;
