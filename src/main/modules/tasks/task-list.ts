/*
 * Reads one page of the tasks a filter lets through, with the total of all matches. filteredTasks
 * builds the conditions, one query picks the ids in order, and readTasks turns them into full
 * records.
 */
import type { TaskFilter } from '@qor/core/payloads';
import type { TaskList } from '../../../shared/records/tasks';
import type { Database } from '../../database/connection';
import { equalFirst } from '../../database/search-condition';
import { prepared } from '../../database/statements';
import { filteredTasks } from './task-filter';
import { readTasks } from './task-rows';

/**
 * SQLite sorts nulls first, so the test for null comes before the date: 0 for dated tasks, 1 for
 * undated ones.
 */
const DATED_FIRST = 't.due_date IS NULL, t.due_date';

export const TASK_SORTS: Readonly<Record<TaskFilter['sort'], string>> = {
  due: `${DATED_FIRST}, t.due_time IS NULL, t.due_time, t.priority DESC, t.created_at`,
  priority: `t.priority DESC, ${DATED_FIRST}, t.created_at`,
  created: 't.created_at DESC',
  updated: 't.updated_at DESC',
  manual: 't.sort_order',
};

export function listTasks(db: Database, filter: Partial<TaskFilter>, now: number): TaskList {
  const { sort = 'due', limit = 100, offset = 0 } = filter;
  const found = filteredTasks(filter, now);
  const { matching, params } = found;
  // Its order goes directly before the chosen sort, so it has to be empty or end in a comma.
  const equal = equalFirst(db, ['t.id', 't.title', 't.code'], found, filter);
  // The window function counts before LIMIT applies, so each row carries the full total. The id
  // settles ties, without which a task could show up on two pages.
  const page = prepared<[id: string, total: number]>(
    db,
    `SELECT t.id, count(*) OVER () ${matching}
     ORDER BY ${equal.order}${TASK_SORTS[sort]}, t.id LIMIT :limit OFFSET :offset`,
  )
    .raw()
    .all({ ...params, ...equal.params, limit, offset });
  const items = readTasks(
    db,
    page.map(([id]) => id),
  );
  // A page beyond the end says nothing about the rest.
  const total =
    page[0]?.[1] ??
    (offset > 0 ? prepared<number>(db, `SELECT count(*) ${matching}`).pluck().get(params)! : 0);
  return { items, total };
}
