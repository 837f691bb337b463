/**
 * Whether the work of the workspace `w` is on this computer. One that another computer doesn't share comes without its
 * statuses, and nothing shows it.
 */
export const HERE_SQL = 'EXISTS (SELECT 1 FROM task_statuses WHERE workspace_id = w.id)';

/** Whether the workspace `w` was in use at the moment `end`: one that was only archived later was. */
export const IN_USE_SQL = '(w.is_archived = 0 OR w.updated_at >= :end)';

/**
 * Which workspaces `w` a question covers, over the parameters `workspaceId` and `end`: a named one even when it is archived,
 * otherwise all that are in use.
 */
export function scopeSql(workspaceId: string | undefined): string {
  return `w.deleted_at IS NULL AND ${workspaceId === undefined ? IN_USE_SQL : 'w.id = :workspaceId'}`;
}
