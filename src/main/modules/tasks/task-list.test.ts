/*
 * Checks task lists against a second version of the filters and sort orders, written in plain
 * TypeScript. beforeAll fills one database with generated work and reads its undeleted tasks into
 * rows. Predicates such as isCounted pick the rows a filter should let through, and
 * repository.list has to return exactly those ids. These cases share the database and only read
 * from it, while the later tests each open an office of their own with a few tasks.
 */
import { daysBetween, toDateKey } from '@qor/core/dates';
import type { TaskFilter } from '@qor/core/payloads';
import { normalizeSearchText } from '@qor/core/text';
import { beforeAll, describe, expect, it } from 'vitest';
import { makeYearOfWork } from '../../../../bench/year-of-work';
import type { Database } from '../../database/connection';
import { openTestDatabase } from '../../database/test-database';
import { TagService } from '../labels/tag-service';
import { TaskRepository } from './task-repository';
import { openOffice } from './test-office';

/**
 * Without a zone this is local time, as are the days that dayOf derives. TODAY and the '15:20' in
 * isLate repeat its parts and have to change with it.
 */
const NOW = new Date('2026-06-17T15:20').getTime();
const TODAY = '2026-06-17';
const APRIL = { from: '2026-04-01', to: '2026-04-30' };
const JUNE = { from: '2026-06-01', to: '2026-06-30' };

interface Row {
  id: string;
  workspace: string;
  isArchived: number;
  parent: string | null;
  status: string;
  category: string;
  priority: number;
  start: string;
  due: string | null;
  time: string | null;
  doneAt: number | null;
  series: string | null;
  madeAt: number;
  changedAt: number;
  place: number;
  title: string;
  code: string;
  notes: string;
}

let db: Database;
let repository: TaskRepository;
let rows: Row[];
let workspaceId: string;

beforeAll(() => {
  db = openTestDatabase();
  const { workspaces } = makeYearOfWork(db, { tasks: 600, focusSessions: 20, until: NOW });
  workspaceId = workspaces[0]!.details.id;
  repository = new TaskRepository({ db, now: () => NOW });
  // Archived workspaces are read too, because a list of one workspace shows its tasks even then.
  // The cases leave them out themselves where no workspace is given.
  rows = db
    .prepare<Row>(
      `SELECT t.id, t.workspace_id AS workspace, is_archived AS isArchived, parent_id AS parent,
         status_id AS status, category, priority, start_date AS start, due_date AS due, due_time AS time,
         completed_at AS doneAt, series_id AS series, t.created_at AS madeAt, t.updated_at AS changedAt, t.sort_order AS place,
         title, code, notes
       FROM tasks AS t, task_statuses AS s, workspaces AS w
       WHERE s.id = status_id AND w.id = t.workspace_id AND t.deleted_at IS NULL AND w.deleted_at IS NULL`,
    )
    .all();
});

const isDone = (row: Row) => row.category === 'done';
/**
 * A missing time becomes '99', which sorts after any time of day, so a task due today without a
 * time is not late before tomorrow.
 */
const isLate = (row: Row) =>
  !isDone(row) &&
  row.due !== null &&
  (row.due < TODAY || (row.due === TODAY && (row.time ?? '99') < '15:20'));
const later = (one: string, other: string) => (one > other ? one : other);
const dayOf = (instant: number) => toDateKey(new Date(instant));

/**
 * The days on which a task counts: where it was finished, and before that from its start until its due date or today. The
 * next task of a series does not begin before it was made.
 */
const isCounted = (row: Row, { from, to } = JUNE) => {
  // A task finished after the period still counts as open within it. For April, one begun on 10
  // April and finished on 3 May passes this line and is judged by its start and due date below.
  if (isDone(row) && dayOf(row.doneAt!) <= to) return dayOf(row.doneAt!) >= from;
  const start = row.series === null ? row.start : later(row.start, dayOf(row.madeAt));
  // Open work reaches at least until today: a task due on 20 April still counts in June, as 17
  // June is the later day.
  return start <= to && later(row.due ?? row.start, TODAY) >= from;
};

/**
 * Undated work that has begun but does not reach the period by itself. For July, a task started on
 * 10 June ends today, 17 June, and so is not counted. It runs on if it is in progress or one of
 * its stages is done.
 */
const isRunning = (row: Row, period: typeof JUNE) =>
  row.start <= period.to &&
  !isCounted(row, period) &&
  row.due === null &&
  (row.category === 'in_progress' || rows.some((stage) => stage.parent === row.id && isDone(stage)));

/**
 * An undated task spans the days from its start until it was finished, or until today while it is
 * open. An undated stage is on no day at all.
 */
const isShown = (row: Row, from: string, to: string) => {
  if (row.due === null && row.parent !== null) return false;
  const last = row.due ?? later(row.start, row.doneAt === null ? TODAY : dayOf(row.doneAt));
  return last >= from && row.start <= to;
};

/**
 * Table and column names cannot be bound as parameters, so they are put into the text and only the
 * id is bound.
 */
const linked = (table: string, column: string, id: string) =>
  new Set(db.prepare<string>(`SELECT task_id FROM ${table} WHERE ${column} = ?`).pluck().all(id));

describe('a list of tasks', () => {
  // Each case is a function because the table is built before beforeAll runs, when db and
  // repository are not yet set.
  it.each<[string, () => [filter: Partial<TaskFilter>, holds: (row: Row) => boolean]]>([
    ['all workspaces in use', () => [{}, () => true]],
    ['the top level', () => [{ parentId: null }, (row) => row.parent === null]],
    ['one month', () => [{ period: JUNE }, (row) => isCounted(row)]],
    ['a past month', () => [{ period: APRIL }, (row) => isCounted(row, APRIL)]],
    [
      'what runs on next month',
      () => {
        const period = { from: '2026-07-01', to: '2026-07-31' };
        return [
          { period, presence: 'running', openOnly: true },
          (row) => !isDone(row) && isRunning(row, period),
        ];
      },
    ],
    ['late work', () => [{ overdueOnly: true }, isLate]],
    [
      'open work of one priority',
      () => [{ openOnly: true, priority: 1 }, (row) => !isDone(row) && row.priority === 1],
    ],
    [
      'a range of due dates',
      () => [
        { dueFrom: JUNE.from, dueTo: TODAY },
        ({ due }) => due !== null && due >= JUNE.from && due <= TODAY,
      ],
    ],
    [
      'a calendar',
      () => [
        { activeFrom: '2026-05-25', activeTo: '2026-07-05' },
        (row) => isShown(row, '2026-05-25', '2026-07-05'),
      ],
    ],
    [
      'short work',
      () => [{ term: 'short' }, ({ start, due }) => due !== null && daysBetween(start, due) <= 31],
    ],
    ['long work', () => [{ term: 'long' }, ({ start, due }) => due !== null && daysBetween(start, due) > 31]],
    ['undated work', () => [{ term: 'undated' }, ({ due }) => due === null]],
    [
      'typed words',
      () => [
        { search: '  Thuế  GTGT' },
        ({ title, code, notes }) => {
          // The words have to be found each on its own, in any order and without regard to case,
          // accents or extra spaces.
          const text = normalizeSearchText(`${title} ${code} ${notes}`);
          return text.includes('thue') && text.includes('gtgt');
        },
      ],
    ],
    [
      'a tag',
      () => {
        const tagId = db
          .prepare<string>('SELECT id FROM tags WHERE workspace_id = ?')
          .pluck()
          .get(workspaceId)!;
        const tagged = linked('task_tags', 'tag_id', tagId);
        return [{ tagId }, ({ id }) => tagged.has(id)];
      },
    ],
    [
      'two options',
      () => {
        // Taking both options from one listed task makes sure that at least that task carries the
        // pair.
        const [one, other] = repository
          .list({ workspaceId })
          .items.find(({ options }) => options.length === 2)!
          .options.map(({ id }) => id);
        const [first, second] = [one!, other!].map((id) => linked('task_options', 'option_id', id));
        return [{ optionIds: [one!, other!] }, ({ id }) => first!.has(id) && second!.has(id)];
      },
    ],
  ])('holds exactly %s', (_, makeCase) => {
    const [filter, holds] = makeCase();
    const ids = (expected: Row[]) => expected.map(({ id }) => id).sort();
    // Every filter runs twice: over all workspaces, where archived ones are left out, and within
    // one workspace, where being archived makes no difference.
    for (const scope of [{}, { workspaceId }]) {
      const { items } = repository.list({ ...filter, ...scope, limit: 2_000 });
      // A page of one row has to report the total of the whole match, not its own length.
      const { total } = repository.list({ ...filter, ...scope, limit: 1 });
      const inScope = rows.filter((row) =>
        'workspaceId' in scope ? row.workspace === workspaceId : row.isArchived === 0,
      );
      const expected = inScope.filter(holds);
      expect(items.map(({ id }) => id).sort()).toEqual(ids(expected));
      expect(total).toBe(expected.length);
      // An empty result would agree with an empty expectation and prove nothing, so each filter
      // has to match some of the generated tasks.
      expect(total).toBeGreaterThan(0);
    }
  });

  // This key comes before the due date itself, so a null date is only ever compared with another
  // null.
  const undatedLast = ({ due }: Row) => (due === null ? 1 : 0);
  // Each list of keys mirrors an entry of TASK_SORTS. A minus sign turns a number round for a
  // descending order.
  it.each<[TaskFilter['sort'], (row: Row) => (string | number | null)[]]>([
    ['due', (row) => [undatedLast(row), row.due, row.time ? 0 : 1, row.time, -row.priority, row.madeAt]],
    ['priority', (row) => [-row.priority, undatedLast(row), row.due, row.madeAt]],
    ['created', (row) => [-row.madeAt]],
    ['updated', (row) => [-row.changedAt]],
    ['manual', (row) => [row.place]],
  ])('is sorted by %s, page by page', (sort, keysOf) => {
    const limit = 250;
    // Six pages of 250 have room for 1,500 tasks. With more than that in the workspace the joined
    // pages would fall short of the expected list.
    const pages = [0, 250, 500, 750, 1_000, 1_250].map((offset) =>
      repository.list({ workspaceId, sort, limit, offset }),
    );
    const expected = rows
      .filter((row) => row.workspace === workspaceId)
      .map((row) => ({ id: row.id, keys: [...keysOf(row), row.id] }))
      .sort((one, other) => {
        // The id is the last key and differs between any two rows, so a differing key is always
        // found and the order has no ties.
        const at = one.keys.findIndex((key, index) => key !== other.keys[index]);
        return one.keys[at]! < other.keys[at]! ? -1 : 1;
      });
    expect(pages.flatMap(({ items }) => items).map(({ id }) => id)).toEqual(expected.map(({ id }) => id));
    // One value in the set means that all pages agree on the total, an empty page beyond the end
    // included.
    expect(new Set(pages.map(({ total }) => total))).toEqual(new Set([expected.length]));
  });
});

describe('a task in a list', () => {
  it('comes with its labels, stages and place in the office', () => {
    const office = openOffice();
    const { workspaceId, tasks } = office;
    const tag = { name: 'Thuế "GTGT"', color: 'rose' } as const;
    const { id: tagId } = new TagService(office).create({ workspaceId, ...tag });
    const { id } = tasks.create({ workspaceId, title: 'Quyết toán', notes: 'Bản gốc', tagIds: [tagId] });
    const [first] = ['Ký', 'Nộp'].map((title) => tasks.create({ workspaceId, parentId: id, title }));
    tasks.update({ id: first!.id, statusId: office.done });
    // The two stages are missing from the top level and appear only in the counts of their task,
    // one of two being done.
    expect(office.repository.list({ parentId: null }).items).toEqual([
      expect.objectContaining({
        id,
        hasNotes: true,
        tags: [{ id: tagId, ...tag }],
        options: [],
        subtaskTotal: 2,
        subtaskDone: 1,
        attachmentCount: 0,
        statusName: 'Cần làm',
        statusCategory: 'todo',
        workspaceName: 'Công ty',
        parentTitle: null,
      }),
    ]);
    expect(office.repository.list({ parentId: id }).items[0]).toMatchObject({ parentTitle: 'Quyết toán' });
  });

  // In a LIKE pattern % and _ are wildcards: unescaped, '50%' would also find 'Giảm 500 phí' and
  // 'A_B' would also find 'axb'.
  it('is found by signs that mean something to the database', () => {
    const { tasks, repository: found, workspaceId: id } = openOffice();
    for (const title of ['Giảm 50% phí', 'Giảm 500 phí', 'a_b', 'axb', 'c\\d'])
      tasks.create({ workspaceId: id, title });
    const titles = (search: string) => found.list({ search }).items.map(({ title }) => title);
    expect(titles('50%')).toEqual(['Giảm 50% phí']);
    expect(titles('A_B')).toEqual(['a_b']);
    expect(titles('c\\')).toEqual(['c\\d']);
    // A search of nothing but spaces sets no condition, so all five tasks come back.
    expect(titles('  ')).toHaveLength(5);
  });
});

describe('the focus queue', () => {
  it('offers pinned work first, then what is late, due, begun and to come', () => {
    const office = openOffice();
    const { workspaceId, tasks } = office;
    const create = (title: string, values = {}) => tasks.create({ workspaceId, title, ...values }).id;
    // By its own start on 20 March this task would be upcoming. Its stage, due on 9 March, lifts
    // it into the late group, though the stage itself is not offered.
    const withLateStage = create('stage late', { startDate: '2026-03-20' });
    create('stage', { parentId: withLateStage, dueDate: '2026-03-09' });
    create('to come', { startDate: '2026-03-20' });
    // Without dates a new task starts today, which puts it among the open ones.
    create('begun');
    create('begun, urgent', { priority: 3 });
    create('due today', { dueDate: '2026-03-10' });
    create('past its time', { dueDate: '2026-03-10', dueTime: '09:59' });
    const pins = [create('pinned'), create('pinned later', { dueDate: '2026-03-01' })];
    for (const id of pins) {
      // The wait sets the two pins apart in time, as the latest pin comes first.
      office.wait(1);
      tasks.update({ id, isPinned: true });
    }
    tasks.update({ id: create('done'), statusId: office.done });

    const { items, total } = office.repository.focusQueue({ limit: 8 });
    // The late group shows the order within a group: 'past its time' has a due date and so
    // precedes 'stage late', which has none. Among the begun tasks priority decides.
    expect(items.map(({ title, group, hasLateStage }) => [title, group, hasLateStage])).toEqual([
      ['pinned later', 'pinned', false],
      ['pinned', 'pinned', false],
      ['past its time', 'late', false],
      ['stage late', 'late', true],
      ['due today', 'today', false],
      ['begun, urgent', 'open', false],
      ['begun', 'open', false],
      ['to come', 'upcoming', false],
    ]);
    // Ten tasks were made. The stage and the finished one do not count.
    expect(total).toBe(8);
  });
});
