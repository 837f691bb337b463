import { ACTIVITY_GROUPS, type ActivityGroup, ActivitySubject, EDITED_GROUP } from '@qor/core/activity';
import { MAX_INSTANT } from '@qor/core/limits';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { ActivityEntry, ActivityList } from '../../../shared/records/activity';
import type { Database, SqlValue } from '../../database/connection';
import { searchCondition } from '../../database/search-condition';
import { prepared } from '../../database/statements';
import { SAID_ONCE_SQL } from '../documents/document-history';
import { periodParams } from '../tasks/work-conditions';
import { scopeSql } from '../workspaces/workspace-scope';
import { HISTORY_TABLES } from './history-rows';

type ActivityFilter = ValidPayload<'activity', 'list'>;

/** Task entries come before document entries of the same moment. */
const SUBJECTS = [ActivitySubject.TASK, ActivitySubject.DOCUMENT] as const;

/** What happened to tasks and documents, from the histories that their services write. */
export class ActivityService {
  readonly #db: Database;

  constructor({ db }: { db: Database }) {
    this.#db = db;
  }

  list(filter: ActivityFilter): ActivityList {
    const subjects = filter.subject ? [filter.subject] : SUBJECTS;
    const entries = subjects
      .flatMap((subject) => this.#read(subject, filter))
      .sort((a, b) => b.createdAt - a.createdAt);
    return { items: entries.slice(0, filter.limit), hasMore: entries.length > filter.limit };
  }

  /** One entry more than asked for tells that there are more. */
  #read(subject: ActivitySubject, filter: ActivityFilter): ActivityEntry[] {
    const { history, subjects, key } = HISTORY_TABLES[subject];
    const { where, params } = conditions(subject, filter);
    // The cross joins keep the history outside: it is walked newest first and only as far as needed.
    return prepared<Omit<ActivityEntry, 'subject' | 'isDeleted'> & { isDeleted: number }>(
      this.#db,
      `SELECT entry.id, entry.${key} AS subjectId, entry.action, entry.old_value AS oldValue,
         entry.new_value AS newValue, entry.created_at AS createdAt, subject.title,
         subject.deleted_at IS NOT NULL AS isDeleted, w.name AS workspaceName, w.color AS workspaceColor
       FROM ${history} AS entry
       CROSS JOIN ${subjects} AS subject ON subject.id = entry.${key}
       CROSS JOIN workspaces AS w ON w.id = entry.workspace_id
       WHERE ${where.join(' AND ')}
       ORDER BY entry.created_at DESC, entry.rowid DESC LIMIT :limit`,
    )
      .all({ ...params, limit: filter.limit + 1 })
      .map((entry) => ({ ...entry, isDeleted: entry.isDeleted === 1, subject }));
  }
}

function conditions(subject: ActivitySubject, { workspaceId, group, period, search }: ActivityFilter) {
  const where = [scopeSql(workspaceId)];
  // The history is that of the workspaces in use now, whatever period it shows.
  const params: Record<string, SqlValue> = { end: MAX_INSTANT };
  if (workspaceId !== undefined) params.workspaceId = workspaceId;
  if (group) where.push(groupSql(group));
  if (period) {
    where.push('entry.created_at >= :periodFromMs AND entry.created_at < :periodEndMs');
    Object.assign(params, periodParams(period));
  }
  if (subject === ActivitySubject.DOCUMENT) where.push(SAID_ONCE_SQL);
  const typed = searchCondition('search_text', search);
  if (typed.where.length > 0) {
    const { subjects, key } = HISTORY_TABLES[subject];
    // Looks through each text once, not once for every entry. The plus sign keeps the walk along the history.
    where.push(`+entry.${key} IN (SELECT id FROM ${subjects} WHERE ${typed.where.join(' AND ')})`);
  }
  return { where, params: { ...params, ...typed.params } };
}

function groupSql(group: ActivityGroup): string {
  const listed = (actions: readonly string[]) => `(${actions.map((action) => `'${action}'`).join(', ')})`;
  return group === EDITED_GROUP
    ? `entry.action NOT IN ${listed(Object.values(ACTIVITY_GROUPS).flat())}`
    : `entry.action IN ${listed(ACTIVITY_GROUPS[group])}`;
}
