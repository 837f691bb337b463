/*
 * Answers read-only questions about workspaces: which there are, what one of them holds, and how
 * many of its reminders still wait. The SQL is put together from conditions shared with other
 * modules, so open work and a workspace being here mean the same in each query. Those conditions
 * name tables by alias, so an alias such as w must stay as it is. Flags stored as numbers become
 * booleans on the way out.
 */
import { dayOf } from '@qor/core/dates';
import { notFound } from '@qor/core/errors';
import { periodBounds } from '@qor/core/periods';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type {
  ClassificationOptionRecord,
  DocumentStatusRecord,
  DocumentTypeRecord,
  TagRecord,
  TaskStatusRecord,
  WorkspaceDetails,
  WorkspaceRecord,
} from '../../../shared/records/workspaces';
import type { Database } from '../../database/connection';
import { requireRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import { clockParams, OPEN_SQL, PERIOD_SQL, periodParams, RUNNING_SQL } from '../tasks/work-conditions';
import { HERE_SQL } from './workspace-scope';

/**
 * The inner count takes live, open, top-level tasks that are in the period or running; the
 * brackets keep that OR from undoing the conditions before it. The list puts archived workspaces
 * last. Within each group the personal one leads, because its comparison gives 0 and the others
 * give 1, and the id settles equal sort orders.
 */
const LIST_SQL = `
SELECT w.id, w.name, w.kind, w.color, w.description, w.is_archived AS isArchived, (
  SELECT count(*) FROM task_statuses AS s
  JOIN tasks AS t ON t.workspace_id = s.workspace_id AND t.status_id = s.id AND t.deleted_at IS NULL
  WHERE s.workspace_id = w.id AND ${OPEN_SQL} AND t.parent_id IS NULL AND (${PERIOD_SQL} OR ${RUNNING_SQL})
) AS openTasks
FROM workspaces AS w WHERE w.deleted_at IS NULL AND ${HERE_SQL}
ORDER BY w.is_archived, w.kind <> '${PERSONAL_KIND}', w.sort_order, w.id`;

/** Every workspace with its open work of the current month. */
export function listWorkspaces(db: Database, now: number): WorkspaceRecord[] {
  // This is the calendar month that holds now, not the last thirty days. Its bounds go in as
  // parameters, so the text of the statement stays the same from month to month.
  const month = periodBounds('month', dayOf(now))!;
  return prepared<Omit<WorkspaceRecord, 'isArchived'> & { isArchived: number }>(db, LIST_SQL)
    .all({ ...clockParams(now), ...periodParams(month) })
    .map((workspace) => ({ ...workspace, isArchived: workspace.isArchived === 1 }));
}

/**
 * The table, columns and order become part of the SQL text, so they must be literals from the
 * code. Only the workspace id is bound as a parameter.
 */
function labelsOf<Row>(db: Database, workspaceId: string, table: string, columns: string, order: string) {
  return prepared<Row>(
    db,
    `SELECT ${columns} FROM ${table} WHERE workspace_id = ? AND deleted_at IS NULL ORDER BY ${order}`,
  ).all(workspaceId);
}

/**
 * The row as the database gives it, with both flags as 0 or 1.
 */
type StoredWorkspace = Pick<WorkspaceDetails, 'id' | 'name' | 'kind' | 'color' | 'description'> & {
  isArchived: number;
  syncEnabled: number;
};

/** A live workspace whose work is here, archived or not, with everything that sorts it. */
export function workspaceDetails(db: Database, workspaceId: string): WorkspaceDetails {
  const workspace = requireRecord<StoredWorkspace>(db, 'workspaces', workspaceId);
  // The row exists by now, but a workspace without any status row is still reported as not found.
  // The condition counts removed statuses too.
  const isHere = prepared(db, `SELECT 1 FROM workspaces AS w WHERE w.id = ? AND ${HERE_SQL}`);
  if (!isHere.get(workspaceId)) throw notFound('workspaces');
  const { id, name, kind, color, description } = workspace;
  // Lists come in their stored order with the id as tie-break, unless another order is passed, as
  // for the tags.
  const labels = <Row>(table: string, columns: string, order = 'sort_order, id') =>
    labelsOf<Row>(db, workspaceId, table, columns, order);

  // The options of all classifications are read in one query and shared out below by
  // classificationId, which is then dropped from each. The filter keeps the order of the query,
  // and an option whose classification was removed ends up nowhere.
  const options = labels<ClassificationOptionRecord & { classificationId: string }>(
    'classification_options',
    'id, name, color, classification_id AS classificationId',
  );
  return {
    id,
    name,
    kind,
    color,
    description,
    isArchived: workspace.isArchived === 1,
    syncEnabled: workspace.syncEnabled === 1,
    statuses: labels<TaskStatusRecord>('task_statuses', 'id, name, category, color'),
    tags: labels<TagRecord>('tags', 'id, name, color', 'name_key'),
    classifications: labels<{ id: string; name: string }>('classifications', 'id, name').map(
      (classification) => ({
        ...classification,
        options: options
          .filter(({ classificationId }) => classificationId === classification.id)
          .map(({ classificationId: _, ...option }) => option),
      }),
    ),
    documentStatuses: labels<DocumentStatusRecord>(
      'document_statuses',
      'id, name, color, base_status AS baseStatus',
    ),
    documentTypes: labels<DocumentTypeRecord>('document_types', 'id, name, color'),
  };
}

/** The reminders of a workspace's open work and its papers that nobody was told yet. */
export function countWaitingReminders(db: Database, workspaceId: string): number {
  // Reminders of tasks and of documents are in separate tables, so two counts are added: 3 and 2
  // give 5. A task must be open, while a document counts whatever its status. The joins drop
  // removed tasks and documents even when their reminder rows are still live. A count is never
  // null, so the sum is always a number.
  return prepared<number>(
    db,
    `SELECT (
       SELECT count(*) FROM reminders AS reminder
       JOIN tasks AS t ON t.id = reminder.task_id AND t.deleted_at IS NULL
       WHERE t.workspace_id = :workspaceId AND ${OPEN_SQL}
         AND reminder.fired_at IS NULL AND reminder.deleted_at IS NULL
     ) + (
       SELECT count(*) FROM document_reminders AS reminder
       JOIN documents AS d ON d.id = reminder.document_id AND d.deleted_at IS NULL
       WHERE d.workspace_id = :workspaceId AND reminder.fired_at IS NULL AND reminder.deleted_at IS NULL
     )`,
  )
    .pluck()
    .get({ workspaceId })!;
}
