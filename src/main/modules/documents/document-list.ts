/*
 * Builds the page of documents that a list shows, with the total and the counts by status. A
 * filter becomes one piece of SQL with its parameters, and the count query and the page query both
 * build on it, so they speak of the same documents. The chosen status is added to the page query
 * alone, while the total is summed from the counts. Pages are picked as ids first and read in full
 * by readDocuments. The recent documents take the same way without counts.
 */
import { DOCUMENT_STATUSES, type DocumentSort, IS_IN_PROGRESS } from '@qor/core/documents';
import type { DocumentFilter } from '@qor/core/payloads';
import type {
  DocumentList,
  DocumentRecord,
  NamedStatusCount,
  StatusCounts,
} from '../../../shared/records/documents';
import type { Database, SqlValue } from '../../database/connection';
import { equalFirst } from '../../database/search-condition';
import { prepared } from '../../database/statements';
import { filteredDocuments } from './document-filter';
import { readDocuments } from './document-rows';

/**
 * Ranks a status by its place in DOCUMENT_STATUSES instead of by its spelling: the first gives 0,
 * the second 1.
 */
const STATUS_POSITION = `CASE d.status ${DOCUMENT_STATUSES.map(
  (status, position) => `WHEN '${status}' THEN ${position}`,
).join(' ')} END`;
const TYPE_NAME = '(SELECT name FROM document_types WHERE id = d.type_id)';
/**
 * The statuses come from a constant of the code and not from input, so they can stand in the SQL
 * as literals.
 */
const IN_PROGRESS_SQL = `d.status IN (${[...IS_IN_PROGRESS].map((status) => `'${status}'`).join(', ')})`;

/** The direction of a list turns every term around. */
const SORTS: Readonly<Partial<Record<DocumentSort, readonly string[]>>> = {
  date: ['d.document_date', 'd.created_at'],
  status: [STATUS_POSITION, 'named.sort_order'],
  updated: ['d.updated_at'],
};

/** SQLite knows neither the Vietnamese alphabet nor the value of the numbers in a text. */
const SORT_TEXTS: Readonly<Partial<Record<DocumentSort, string>>> = {
  title: 'd.title',
  number: 'd.number',
  type: `coalesce(${TYPE_NAME}, '')`,
};
/**
 * With numeric comparison "Số 2" comes before "Số 10"; letter by letter it would come after.
 */
const alphabet = new Intl.Collator('vi', { numeric: true });

type StatusChoice = Pick<Partial<DocumentFilter>, 'status' | 'statusName'>;

/** The page has the chosen status; the counts tell what every other choice would show. */
export function listDocuments(db: Database, filter: Partial<DocumentFilter>, now: number): DocumentList {
  const { sort = 'date', isAscending = false, limit = 100, offset = 0 } = filter;
  const found = filteredDocuments(filter, now);
  const { matching, params } = found;
  const equal = equalFirst(db, ['d.id', 'd.number', 'd.title'], found, filter);
  // Counted before the chosen status is applied, or the other statuses would have no counts left
  // to show.
  const named = countNamedStatuses(db, matching, params);

  const chosen = statusCondition(filter);
  const direction = isAscending ? 'ASC' : 'DESC';
  // The id comes last so that documents with equal dates still have one fixed order; without it a
  // document could turn up on two pages or on none. Sorting by a text leaves the id as the only
  // term here.
  const order = [...(SORTS[sort] ?? []), 'd.id'].map((term) => `${term} ${direction}`).join(', ');
  const text = SORT_TEXTS[sort];
  // Sorting by a text needs all matches, because the page can only be cut once the collator has
  // ordered them: LIMIT -1 is no limit in SQLite. In the other sorts the database cuts the page
  // itself.
  const rows = prepared<{ id: string; text: string }>(
    db,
    `SELECT d.id, ${text ?? `''`} AS text ${matching}${chosen.sql}
     ORDER BY ${equal.order}${order} LIMIT :limit OFFSET :offset`,
  ).all({
    ...params,
    ...chosen.params,
    ...equal.params,
    limit: text ? -1 : limit,
    offset: text ? 0 : offset,
  });
  // With offset 200 and limit 100 this keeps the rows 200 to 299.
  const page = text ? rows.sort(byText(isAscending ? 1 : -1)).slice(offset, offset + limit) : rows;
  return {
    items: readDocuments(
      db,
      page.map(({ id }) => id),
    ),
    total: named.reduce((sum, count) => sum + (isChosen(count, filter) ? count.total : 0), 0),
    statuses: countStatuses(named),
    named,
  };
}

/** What has no text comes after all that has. */
const byText = (direction: 1 | -1) => (one: { text: string }, other: { text: string }) =>
  direction * (Number(one.text === '') - Number(other.text === '') || alphabet.compare(one.text, other.text));

/** The documents that still wait for something, latest changed first. */
export function recentDocuments(
  db: Database,
  { workspaceId, limit }: { workspaceId?: string | undefined; limit: number },
  now: number,
): DocumentRecord[] {
  // The SQL in matching must already hold a WHERE, for further conditions are simply appended with
  // AND.
  const { matching, params } = filteredDocuments({ workspaceId }, now);
  const ids = prepared<string>(
    db,
    `SELECT d.id ${matching} AND ${IN_PROGRESS_SQL} ORDER BY d.updated_at DESC, d.id LIMIT :limit`,
  )
    .pluck()
    .all({ ...params, limit });
  return readDocuments(db, ids);
}

/** Workspaces may use one name for a status in several colours; the counts go by the name. */
function countNamedStatuses(
  db: Database,
  matching: string,
  params: Record<string, SqlValue>,
): NamedStatusCount[] {
  // Documents without a named status have a NULL name, which GROUP BY gathers into one group for
  // each fixed status.
  return prepared<NamedStatusCount>(
    db,
    `SELECT d.status, named.name, min(named.color) AS color, count(*) AS total ${matching}
     GROUP BY d.status, named.name ORDER BY min(named.sort_order), named.name, ${STATUS_POSITION}`,
  ).all(params);
}

/**
 * Adds up the groups of one fixed status, whatever their names: 3 unnamed and 2 named submitted
 * documents give 5. A status without documents has no key at all.
 */
function countStatuses(named: readonly NamedStatusCount[]): StatusCounts {
  const counts: StatusCounts = {};
  for (const { status, total } of named) counts[status] = (counts[status] ?? 0) + total;
  return counts;
}

/**
 * A null statusName is a choice of its own, the documents without a named status, so it is
 * compared with IS; "= NULL" would match nothing. Only undefined leaves a condition out.
 */
function statusCondition({ status, statusName }: StatusChoice) {
  const params: Record<string, SqlValue> = {};
  let sql = '';
  if (status !== undefined) {
    sql += ' AND d.status = :status';
    params.status = status;
  }
  if (statusName !== undefined) {
    sql += ' AND named.name IS :statusName';
    params.statusName = statusName;
  }
  return { sql, params };
}

/**
 * Has to choose exactly as statusCondition does, or the total would not fit the items of the page.
 */
function isChosen(count: NamedStatusCount, { status, statusName }: StatusChoice): boolean {
  return (
    (status === undefined || count.status === status) &&
    (statusName === undefined || count.name === statusName)
  );
}
