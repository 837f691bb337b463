/*
 * Exercises the sync store end to end: small groups of in-memory style test devices edit their own
 * databases, exchange batches, and are then compared. In most tests `paired` brings the devices
 * into step around one company workspace, the edits follow, `pull(to, from)` moves changes in one
 * direction, and `settle` exchanges them until the devices agree. Where a batch has to arrive late
 * or spoilt, it is taken with `batchesFor` and handed to `sync.apply` by hand. The order of edits
 * and pulls is the substance of a test, since it decides which stamp is later and what a device
 * knew when it acted. Results are read with plain SQL or with `contentOf`, which lets two
 * databases be compared as a whole.
 */
import { DAY_MS, HOUR_MS } from '@qor/core/dates';
import { describe, expect, it } from 'vitest';
import { formatStamp } from '../base/hlc';
import { AppStateStore } from '../database/app-state-store';
import { insertRecord } from '../database/records';
import { ReminderScheduler } from '../modules/reminders/reminder-scheduler';
import { SettingsService } from '../modules/settings/settings-service';
import type { SyncChange } from './change-log';
import { SyncStore } from './sync-store';
import { SYNC_TABLES } from './sync-tables';
import {
  batchesFor,
  contentOf,
  openTestDevice,
  passTime,
  pull,
  settle,
  type TestDevice,
} from './test-devices';

const color = 'blue';
/**
 * Smallest batch limit for `pull`. It spreads related rows over many batches, so a row can arrive
 * while others that it depends on or collides with are still to come.
 */
const ONE_BY_ONE = { maxRows: 1 };

/** Devices that are in step and share a company. */
function paired(count = 2, aheadMs = 0) {
  // `aheadMs` goes to the first device alone: `paired(2, 3 * DAY_MS)` gives an `a` whose clock
  // runs three days ahead and a `b` without an offset.
  const devices = ['a', 'b', 'c']
    .slice(0, count)
    .map((id, index) => openTestDevice(id, index === 0 ? aheadMs : 0));
  // With the default count of 2 there is no third device, and the cast hides that from the
  // compiler: `c` is undefined then, so a test that uses it has to ask for `paired(3)`.
  const [a, b, c] = devices as [TestDevice, TestDevice, TestDevice];
  const workspaceId = a.workspaces.create({ name: 'Công ty', kind: 'company', color }).id;
  // Without this exchange the other devices would not know the workspace, and their first edits in
  // it would have nothing to belong to.
  settle(...devices);
  return { a, b, c, workspaceId };
}

/**
 * Counts removed tasks too, as there is no filter on `deleted_at`. Tests that care about removal
 * write their own query.
 */
const titles = (device: TestDevice) => device.column('SELECT title FROM tasks ORDER BY title');
const statusOf = (device: TestDevice, taskId: string) =>
  device.column(
    'SELECT s.name FROM tasks JOIN task_statuses AS s ON s.id = status_id WHERE tasks.id = ?',
    taskId,
  )[0];
const statuses = (device: TestDevice, id: string) => device.workspaces.details({ id }).statuses;
/**
 * The switch is read from the column, where it is kept as a number, so that it can be checked on a
 * device whose workspace list does not show the workspace.
 */
const isShared = (device: TestDevice, id: string) =>
  device.column<number>('SELECT sync_enabled FROM workspaces WHERE id = ?', id)[0] === 1;
/**
 * Goes past the tag service so that the test can choose the id, which decides the survivor of a
 * merge. The lower-cased key is what makes "Gấp", "GẤP" and "gấp" the same name.
 */
const addTag = ({ db, now }: TestDevice, id: string, workspaceId: string, name: string) =>
  insertRecord(db, 'tags', { id, workspaceId, name, nameKey: name.toLowerCase(), color }, now());

describe('batches', () => {
  it('carry exactly the tables whose changes are captured', () => {
    // The schema itself is asked which tables have an update trigger for sync. A table that is
    // added to one side and forgotten on the other fails here: it would be captured and not
    // carried, or listed and not captured.
    const captured = openTestDevice('a').column(
      "SELECT tbl_name FROM sqlite_master WHERE type = 'trigger' AND name LIKE 'sync_%_update'",
    );
    expect(SYNC_TABLES.map(({ name }) => name).sort()).toEqual(captured.sort());
  });

  it('go on from the cursor, from the start for another epoch, and name the personal workspace "personal"', () => {
    const a = openTestDevice('a');
    // The epoch is not the store's own, so the position 5 means nothing to it and the batch has to
    // start at the beginning, where the workspace row stands first.
    const all = a.sync.changesSince({ since: 5, epoch: 'before a restore' });
    expect(all).toMatchObject({ upTo: a.sync.maxSeq(), more: false });
    expect(all.rows[0]).toMatchObject({ table: 'workspaces', key: 'personal', row: { id: 'personal' } });
    // Each device has its own id for its personal workspace. It must not leak in any row,
    // including those that refer to the workspace, or the receiver would look for a workspace that
    // it does not have.
    expect(JSON.stringify(all)).not.toContain(a.personalId);
    // Asking again from `upTo` under the right epoch gives the same envelope without rows, so a
    // device that is up to date stays where it is.
    expect(a.sync.changesSince({ since: all.upTo, epoch: all.epoch })).toEqual({ ...all, rows: [] });
  });

  it('begin anew when the data was copied back by hand, and bring back what that undid', () => {
    const { a, b, workspaceId } = paired();
    // The image is taken before the three tasks exist, while `b` receives them below. The copy
    // therefore knows less than `b` has already had from it, and its next changes could reuse
    // positions that the cursor of `b` has passed. A new beginning is what lets "Mới" reach `b`,
    // and the three tasks come back from there.
    const { image, contents } = a.backUp();
    for (const title of ['1', '2', '3']) a.tasks.create({ workspaceId, title });
    settle(a, b);
    const copied = openTestDevice('a', 0, { image, contents, isCopied: true });
    copied.tasks.create({ workspaceId, title: 'Mới' });
    settle(copied, b);
    expect([titles(copied), titles(b)]).toEqual(Array(2).fill(['1', '2', '3', 'Mới']));
  });

  it('go on after an ordinary start, also when another device sends back what came from here', () => {
    const { a, b } = paired();
    a.workspaces.update({ id: a.personalId, description: 'Nhà' });
    pull(b, a);
    // This image holds the latest state, so nothing was undone even though it is opened as a copy.
    // The epoch is noted before the exchange, because getting its own change back from `b` must
    // not make the device begin anew either.
    const started = openTestDevice('a', 0, { ...a.backUp(), isCopied: true });
    const { epoch } = started.sync;
    settle(started, b);
    expect(started.sync.epoch).toBe(epoch);
  });

  it('are measured in bytes, not in letters', () => {
    const { a, b, workspaceId } = paired();
    // "ệ" is one letter but three bytes in UTF-8, so the notes of one task come to 3,000 bytes and
    // fill the limit by themselves. Counted in letters they would be 1,000, and two tasks would
    // fit into one batch.
    for (const title of ['1', '2', '3']) a.tasks.create({ workspaceId, title, notes: 'ệ'.repeat(1_000) });
    // Keeps the rows that have parts, which here are the tasks. Batches without such a row give a
    // length of 0 and are dropped by the Boolean filter below.
    const tasks = [...batchesFor(b, a, { maxBytes: 3_000 })].map(({ rows }) =>
      rows.filter((row) => row.parts),
    );
    expect(tasks.map(({ length }) => length).filter(Boolean)).toEqual([1, 1, 1]);
  });

  it('bring ahead of its turn whatever a task points at, its tags and options too', () => {
    const { a, b, workspaceId } = paired();
    const tag = a.tags.create({ workspaceId, name: 'Gấp', color }).id;
    const classificationId = a.classifications.create({ workspaceId, name: 'Phòng' }).id;
    const optionId = a.options.create({ classificationId, name: 'Kế toán', color }).id;
    const statusId = a.workspaces.createStatus({ workspaceId, name: 'Chờ', category: 'todo', color }).id;
    a.tasks.create({
      workspaceId,
      title: 'T',
      statusId,
      tagIds: [tag],
      classify: [{ classificationId, optionId }],
    });
    // The renames come after the task, so the latest changes of the tag, the option, the
    // classification and the status stand behind it in the log. With one row to a batch, the task
    // would arrive before everything it points at if its references were not brought forward.
    a.tags.update({ id: tag, name: 'Khẩn' });
    a.options.update({ id: optionId, name: 'Nhân sự' });
    a.classifications.update({ id: classificationId, name: 'Ban' });
    a.workspaces.updateStatus({ id: statusId, name: 'Đợi' });
    pull(b, a, ONE_BY_ONE);
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });
});

describe('a batch that arrives', () => {
  /** The change of a new task on another device, to be spoilt. */
  function arriving() {
    const { a, b, workspaceId } = paired();
    const { id } = a.tasks.create({ workspaceId, title: 'T' });
    // Taken but not applied, so `b` does not have the task yet. `apply` keeps the epoch and the
    // end position of this real batch and replaces just its rows, which is why the cursor can be
    // checked even when a row is refused.
    const [batch] = batchesFor(b, a);
    const task = batch!.rows.find(({ table }) => table === 'tasks')!;
    return { a, b, id, task, apply: (...rows: unknown[]) => b.sync.apply('a', { ...batch, rows }) };
  }
  // Builds a change for a file that hangs on the given task and borrows its stamp. With
  // `deleted_at` left at null the file is live.
  const file = ({ key: task_id, hlc }: SyncChange, id: string, deleted_at: number | null = null) => ({
    table: 'attachments',
    key: id,
    hlc,
    row: { id, task_id, file_name: 'a', size_bytes: 1, sha256: '', created_at: 1, updated_at: 1, deleted_at },
  });

  // Each case spoils one thing in an otherwise valid change. "constructor" is there because a
  // plain object inherits a member of that name, so a careless lookup of the table by name would
  // find something. The stamp has a time of fifteen nines and a counter with all sixteen bits set,
  // which leaves no room for a later one.
  it.each<[string, (task: SyncChange) => unknown]>([
    ['no change at all', () => null],
    ['a table that does not travel', (task) => ({ ...task, table: 'app_state' })],
    ['a member of every object as its table', (task) => ({ ...task, table: 'constructor' })],
    ['a key that is not that of its row', (task) => ({ ...task, key: 'other' })],
    [
      'a stamp that no clock can go on from',
      (task) => ({ ...task, hlc: formatStamp(10 ** 15 - 1, 0xffff, 'a') }),
    ],
    ['a path as the id of a file', (task) => file(task, '../../keystore')],
    [
      'a second personal workspace',
      ({ hlc }) => ({ table: 'workspaces', key: 'w', hlc, row: { id: 'w', kind: 'personal' } }),
    ],
  ])('passes over %s and moves the cursor', (_, spoil) => {
    const { a, b, task, apply } = arriving();
    // A bad row is skipped rather than thrown on. If the cursor stayed, the device would be sent
    // the same row at every pull and would not get past it.
    expect(apply(spoil(task))).toEqual({ applied: 0, files: [] });
    expect(b.sync.received('a').since).toBe(a.sync.maxSeq());
  });

  it('names the live files that it brought, and leaves out columns that do not exist', () => {
    const { task, apply } = arriving();
    const [live, deleted] = [crypto.randomUUID(), crypto.randomUUID()] as const;
    const odd = { ...task, row: { ...task.row, 'x") --': 1 } };
    // Three rows are written: both files, and the task without its unknown column. The removed
    // file counts as applied but is not named, since its content does not have to be fetched.
    expect(apply(file(task, live), file(task, deleted, 5), odd)).toEqual({ applied: 3, files: [live] });
  });

  it('is written whole or not at all', () => {
    const { b, task, apply } = arriving();
    const cursor = b.sync.received('a');
    // A copy of the task under another id, with a status that does not exist. The sound task goes
    // first in the same batch, so the test shows that its write is undone together with the
    // failing one.
    const broken = { ...task, key: 'x', row: { ...task.row, id: 'x', status_id: 'unknown' } };
    expect(() => apply(task, broken)).toThrow('FOREIGN KEY');
    expect(() => b.sync.apply('a', { epoch: '', rows: [task], upTo: '9' })).toThrow('Not a batch');
    // The cursor has to stay along with the data. Had it moved, the changes of the failed batch
    // would not be asked for again.
    expect([titles(b), b.sync.received('a')]).toEqual([[], cursor]);
  });

  it('changes the kind of a workspace', () => {
    const { a, b, workspaceId } = paired();
    a.workspaces.update({ id: workspaceId, kind: 'project' });
    pull(b, a);
    expect(b.column('SELECT kind FROM workspaces ORDER BY kind')).toEqual(['personal', 'project']);
  });

  it('from a clock that is days ahead does not outlast later edits', () => {
    const { a, b, workspaceId } = paired(2, 3 * DAY_MS);
    const { id } = a.tasks.create({ workspaceId, title: 'Trước' });
    // `b` has to see the stamp from the future before it edits. Its clock then goes on from that
    // stamp, so "Sau" counts as later than "Trước" although the time on `b` is three days behind.
    pull(b, a);
    b.tasks.update({ id, title: 'Sau' });
    pull(a, b);
    expect(titles(a)).toEqual(['Sau']);
  });
});

it('a clock that was set back while the program was closed still stamps after everything in the log', () => {
  const { a, b, workspaceId } = paired(2, 3 * DAY_MS);
  // A new store over the database of `b` stands for a program start with the time set back to 1
  // ms. It is built anew at each call, so whatever keeps the stamps rising has to come from the
  // database and not from memory.
  const firstStamp = () =>
    new SyncStore({ ...b, stateStore: new AppStateStore(b.db), node: 'b', now: () => 1 }).clock.stamp();
  // Stamps are compared as text here and by `max` in SQL, which works because their text sorts in
  // the order of the clock.
  const isAfterLog = () => firstStamp() > b.column('SELECT max(hlc) FROM sync_rows')[0]!;
  a.tasks.create({ workspaceId, title: 'Của A' });
  pull(b, a);
  // Checked twice: first the highest stamp came from the other device, then it belongs to an edit
  // made on `b` itself.
  expect(isAfterLog()).toBe(true);
  b.tasks.create({ workspaceId, title: 'Của B' });
  expect(isAfterLog()).toBe(true);
});

describe('twins', () => {
  it('merge into the smallest id, also for a task that comes under an id merged away twice', () => {
    const { a, b, c, workspaceId } = paired(3);
    addTag(a, 't1', workspaceId, 'Gấp');
    addTag(b, 't2', workspaceId, 'GẤP');
    addTag(c, 't3', workspaceId, 'gấp');
    // `b` first merges its t2 with t3 and then with t1, while `c` hears of neither. The task from
    // `c` still carries t3, so `b` has to follow it through both merges to t1.
    pull(b, c);
    pull(b, a);
    c.tasks.create({ workspaceId, title: 'T', tagIds: ['t3'] });
    pull(b, c);
    expect(b.column('SELECT tag_id FROM task_tags')).toEqual(['t1']);
    expect(b.column('SELECT id FROM tags WHERE deleted_at IS NULL')).toEqual(['t1']);
  });

  it('that are classifications merge their options of the same name', () => {
    const { a, b, workspaceId } = paired();
    // Both devices make a classification "Phòng" with an option "Kế toán" and one option of their
    // own, and one task for each option: four tasks and four options in all, of which two are
    // twins.
    for (const device of [a, b]) {
      const classificationId = device.classifications.create({ workspaceId, name: 'Phòng' }).id;
      for (const name of ['Kế toán', `Của ${device.id}`]) {
        const optionId = device.options.create({ classificationId, name, color }).id;
        device.tasks.create({ workspaceId, title: name, classify: [{ classificationId, optionId }] });
      }
    }
    pull(a, b, ONE_BY_ONE);
    pull(b, a, ONE_BY_ONE);
    for (const device of [a, b]) {
      const chosen = device.column(
        `SELECT name FROM task_options JOIN classification_options ON id = option_id
         WHERE deleted_at IS NULL ORDER BY name`,
      );
      expect(chosen).toEqual(['Của a', 'Của b', 'Kế toán', 'Kế toán']);
      // The two "Kế toán" tasks must now share one option, so four choices point at three ids.
      // Equal names alone would not prove that, because two options could still bear the same one.
      expect(device.column('SELECT DISTINCT option_id FROM task_options')).toHaveLength(3);
    }
  });

  it.each(['a', 'b'])(
    'stay named in a template, and a list keeps all items, when %s merges them',
    (merger) => {
      const { a, b, workspaceId } = paired();
      const made = [a, b].map(({ db, now, documentTypes, id: device }, index) => {
        // The first two characters of a random id are replaced by the index of the device and the
        // kind. Ids of `a` begin with 0 and those of `b` with 1, so it is certain that the ids of
        // `a` survive the merge.
        const [listId, typeId] = ['1', '2'].map((kind) => `${index}${kind}${crypto.randomUUID().slice(2)}`);
        const named = { workspaceId, name: 'Phòng', sortOrder: 9 };
        const items = JSON.stringify(['Kế toán', `Của ${device}`]);
        insertRecord(db, 'choice_lists', { ...named, id: listId, nameKey: 'phòng', items }, now());
        documentTypes.insert({ ...named, id: typeId, color });
        return { fields: JSON.stringify([{ listId }]), sheetSettings: JSON.stringify({ Phiếu: { typeId } }) };
      });
      // The template is made with `made[1]`, the ids of `b`, which are the ones that go. They sit
      // inside JSON text, where no foreign key follows them, so the merge has to rewrite them
      // itself.
      const template = { workspaceId, name: 'Mẫu', sourceKind: 'excel', workbookFileId: '', ...made[1] };
      insertRecord(b.db, 'document_templates', template, b.now());
      // The device that pulls first does the merging. When that is `a`, the template arrives
      // together with the twins; when it is `b`, the template is already in its database.
      const [to, from] = merger === 'a' ? [a, b] : [b, a];
      pull(to, from);
      expect(to.column('SELECT fields || sheet_settings FROM document_templates')).toEqual([
        made[0]!.fields + made[0]!.sheetSettings,
      ]);
      settle(a, b);
      expect(contentOf(b.db)).toEqual(contentOf(a.db));
      // The items of both lists are joined, and "Kế toán", which was in both, appears once.
      expect(a.column('SELECT items FROM choice_lists WHERE deleted_at IS NULL')).toEqual([
        JSON.stringify(['Kế toán', 'Của a', 'Của b']),
      ]);
    },
  );

  it('stay merged for a device that never saw them, also when an option was added to the one that went', () => {
    const { a, b, c, workspaceId } = paired(3);
    const made = [a, b].map((device) => ({
      device,
      id: device.classifications.create({ workspaceId, name: 'Phòng' }).id,
    }));
    // These ids are random, so the pair is sorted to learn which one the merge will keep, the
    // smaller, and which device made it.
    const [kept, gone] = made.sort((one, other) => (one.id < other.id ? -1 : 1)) as [
      (typeof made)[0],
      (typeof made)[0],
    ];
    pull(kept.device, gone.device);
    // After the rename the two no longer share a name, so a device that meets them now cannot tell
    // by name that they are twins. It has to learn of the merge from what the merging device
    // sends.
    kept.device.classifications.update({ id: kept.id, name: 'Ban' });
    // Made on a device that has not heard of the merge, and later than it. The new option must not
    // bring its classification back to life.
    gone.device.options.create({ classificationId: gone.id, name: 'Kế toán', color });
    pull(c, kept.device);
    settle(a, b, c);
    const names = 'SELECT name FROM classifications WHERE deleted_at IS NULL';
    expect([a, b, c].map(({ column }) => column(names))).toEqual(Array(3).fill(['Ban']));
  });

  it('are not made of a status and the one that took over its name', () => {
    const { a, b, workspaceId } = paired();
    const { id } = b.tasks.create({ workspaceId, title: 'T' });
    const before = statuses(a, workspaceId).map((status) => status.id);
    // The old status gives up its name and a new one takes it. Arriving row by row, the new status
    // can reach `b` while the old one still has that name there, which looks just like a pair of
    // twins.
    a.workspaces.updateStatus({ id: before[0]!, name: 'Tồn đọng' });
    const added = a.workspaces.createStatus({ workspaceId, name: 'Cần làm', category: 'todo', color }).id;
    a.workspaces.reorderStatuses({ workspaceId, orderedIds: [added, ...before] });
    pull(b, a, ONE_BY_ONE);
    expect(statuses(b, workspaceId)).toEqual(
      statuses(a, workspaceId).map((status) => expect.objectContaining({ id: status.id })),
    );
    // The task was made in the first status and must follow it under its new name. Had the two
    // been merged, it would now be in "Cần làm".
    expect(statusOf(b, id)).toBe('Tồn đọng');
  });

  it('that only one device met, since the other had renamed its own by then, end alike on both', () => {
    const { a, b, workspaceId } = paired();
    addTag(a, 't1', workspaceId, 'Gấp');
    addTag(b, 't2', workspaceId, 'Gấp');
    b.tasks.create({ workspaceId, title: 'T', tagIds: ['t2'] });
    // This batch still calls t1 "Gấp". It is held back while `a` renames the tag and takes in t2,
    // so `a` sees two different names and merges nothing, whereas `b` merges when the old batch
    // arrives.
    const [onItsWay] = batchesFor(b, a);
    a.tags.update({ id: 't1', name: 'Khẩn' });
    pull(a, b);
    b.sync.apply('a', onItsWay!);
    settle(a, b);
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });

  it('never cost an edit that was made while they were merged', () => {
    const { a, b, workspaceId } = paired();
    addTag(b, 't2', workspaceId, 'Gấp');
    const { id } = b.tasks.create({ workspaceId, title: 'Trước', tagIds: ['t2'] });
    // Holds the task as "Trước" with the tag t2. Applying it makes `a` merge t2 into t1 and move
    // the task to t1, after `b` has already changed the title. That rewrite must not count as a
    // newer edit, or "Sau" would be lost.
    const [onItsWay] = batchesFor(a, b);
    b.tasks.update({ id, title: 'Sau' });
    addTag(a, 't1', workspaceId, 'Gấp');
    a.sync.apply('b', onItsWay!);
    settle(a, b);
    expect([titles(a), a.column('SELECT tag_id FROM task_tags')]).toEqual([['Sau'], ['t1']]);
  });
});

it.each([
  ['todo', 'Cần làm'],
  ['done', 'Hoàn thành'],
] as const)('a task put into a %s status that was removed elsewhere lands in "%s"', (category, name) => {
  const { a, b, workspaceId } = paired();
  const statusId = a.workspaces.createStatus({ workspaceId, name: 'Tạm', category, color }).id;
  pull(b, a);
  // `b` uses the status before it hears of the removal, so `moveToStatusId` could not apply to
  // this task. It goes by the category instead: a removed "done" status leads to "Hoàn thành", so
  // finished work does not open again.
  const { id } = b.tasks.create({ workspaceId, title: 'T', statusId });
  a.workspaces.removeStatus({ id: statusId, moveToStatusId: statuses(a, workspaceId)[1]!.id });
  pull(a, b);
  pull(b, a);
  expect([statusOf(a, id), statusOf(b, id)]).toEqual([name, name]);
});

it('a reminder that was removed stays so when a device that has not heard of it shows it', () => {
  const { a, b, workspaceId } = paired();
  const remindAt = a.now() + HOUR_MS;
  const [removed, kept] = ['Bỏ', 'Giữ'].map(
    (title) => a.tasks.create({ workspaceId, title, reminders: [{ remindAt }] }).id,
  );
  settle(a, b);
  a.tasks.update({ id: removed!, reminders: [] });
  // Both reminders fall due, and `b`, which has not heard of the removal, marks both as shown. Its
  // mark is a later change than the removal, so the later stamp alone would bring the removed
  // reminder back.
  passTime(HOUR_MS);
  const settings = new SettingsService({ stateStore: new AppStateStore(b.db) });
  new ReminderScheduler({ ...b, settings, notify() {}, isScreenLocked: () => false }).check();
  settle(a, b);
  expect(a.column('SELECT task_id FROM reminders WHERE deleted_at IS NULL AND fired_at')).toEqual([kept]);
  expect(contentOf(b.db)).toEqual(contentOf(a.db));
});

it('a record that gives way loses against one that was made before it, and travels where there is none', () => {
  const { a, b, c } = paired(3);
  const record = ({ db, now }: TestDevice, focusedMs: number) =>
    insertRecord(
      db,
      'focus_sessions',
      { id: 's', plannedMs: 9, focusedMs, startedAt: 1, endedAt: 2, outcome: 'stopped' },
      now(),
    );
  record(a, 9);
  record(b, 5);
  // The record of `b` was made second under the same id and would win by its stamp. Yielding makes
  // it lose against the 9 of `a`, yet `c`, which has no such record, still takes the 5 until the
  // other one arrives.
  b.sync.yieldRow('focus_sessions', 's');
  const focused = (device: TestDevice) => device.column<number>('SELECT focused_ms FROM focus_sessions');
  pull(c, b);
  expect(focused(c)).toEqual([5]);
  settle(a, b, c);
  expect([a, b, c].map(focused)).toEqual([[9], [9], [9]]);
});

describe('a repeating task', () => {
  const recurrence = { frequency: 'daily', interval: 1 } as const;
  const live = (device: TestDevice, table = 'tasks') =>
    device.column(`SELECT * FROM ${table} WHERE deleted_at IS NULL`).length;

  function repeating() {
    const { a, b, workspaceId } = paired();
    const tagIds = [a.tags.create({ workspaceId, name: 'Thuế', color }).id];
    const dueDate = '2026-02-20';
    const reminders = [{ offsetMinutes: 60 }, { offsetMinutes: 5 }];
    const task = { workspaceId, title: 'Báo cáo', dueDate, recurrence, reminders, tagIds };
    const { id } = a.tasks.create(task);
    a.tasks.create({ workspaceId, title: 'Ký', parentId: id });
    settle(a, b);
    const [done] = a.column(
      "SELECT id FROM task_statuses WHERE category = 'done' AND workspace_id = ?",
      workspaceId,
    );
    // Gives the id of the occurrence that finishing the task created, or null if none was created.
    const finish = (device: TestDevice) => device.tasks.update({ id, statusId: done! }).nextTaskId;
    return { a, b, id, finish };
  }

  it('that is finished on two computers before they meet comes again once, as the user changed it', () => {
    const { a, b, finish } = repeating();
    const next = finish(a)!;
    a.tasks.update({ id: next, title: 'Báo cáo tuần', reminders: [{ offsetMinutes: 30 }] });
    passTime(DAY_MS);
    // A day later and without contact, `b` arrives at the same id, so the id cannot depend on
    // chance or on the time of finishing. This is what turns two occurrences into one row when the
    // devices meet.
    expect(finish(b)).toBe(next);
    settle(a, b);
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
    expect(b.tasks.get({ id: next })).toMatchObject({
      title: 'Báo cáo tuần',
      reminders: [{ offsetMinutes: 30 }],
      subtasks: [{ title: 'Ký' }],
      tags: [{ name: 'Thuế' }],
    });
    // The finished task and its next occurrence, each with its step "Ký": 2 × 2. Six would mean
    // that the occurrence was made twice.
    expect(live(a)).toBe(4);
    expect(b.tasks.history({ id: next }).filter(({ action }) => action === 'created')).toHaveLength(1);
  });

  it('that an edit elsewhere opened again has its next occurrence already, unless that was removed', () => {
    const { a, b, id, finish } = repeating();
    const next = finish(a)!;
    // `b` edits the task without knowing that `a` finished it. Its later version wins and is still
    // open, so it can be finished a second time although the next occurrence exists.
    b.tasks.update({ id, notes: 'Kèm phụ lục' });
    settle(a, b);
    expect(finish(b)).toBeNull();
    // Opens the task again by giving it the status of the occurrence, which is still open, and its
    // recurrence. With that occurrence removed below, finishing has to create another one.
    b.tasks.update({
      id,
      statusId: b.column('SELECT status_id FROM tasks WHERE id = ?', next)[0]!,
      recurrence,
    });
    b.tasks.remove({ id: next });
    expect(finish(b)).not.toBeNull();
    settle(a, b);
    expect(live(a)).toBe(4);
  });
});

describe('a row that one computer removed and another one edited later', () => {
  it('lives on with all that was removed with it, and what was removed before stays removed', async () => {
    const { a, b, workspaceId } = paired();
    const { id } = a.tasks.create({ workspaceId, title: 'Thầu' });
    const stages = ['1', '2', '3'].map((title) => a.tasks.create({ workspaceId, title, parentId: id }).id);
    const document = a.documents.create({ workspaceId, title: 'Công văn' });
    const scan = await a.documentFiles.add(document.id, 'scan.pdf');
    const draft = await a.attachments.add(stages[1]!, 'nháp.docx');
    const classification = a.classifications.create({ workspaceId, name: 'Phòng' });
    a.options.create({ classificationId: classification.id, name: 'Kế toán', color });
    // Removed by itself and before the exchange, so it is not part of the later removal of the
    // whole task and must not come back with it.
    a.tasks.remove({ id: stages[0]! });
    settle(a, b);

    a.tasks.remove({ id });
    a.documents.remove(document);
    // Clears the two files out of what `a` had removed. When the rows come back, `a` lacks the
    // contents, so the batch has to name both files for fetching again.
    await a.storage.remove({ items: [scan, draft].map((file) => ({ kind: 'removed', id: file.id })) });
    a.classifications.remove(classification);
    b.tasks.update({ id, notes: 'Nộp trước thứ Sáu' });
    b.documents.update({ ...document, title: 'Công văn hỏa tốc' });
    b.classifications.update({ ...classification, name: 'Phòng ban' });
    pull(b, a);
    // Applied by hand because the list of files is in the result. An empty request has no cursor
    // and therefore gets the changes from the start.
    expect(a.sync.apply(b.id, b.sync.changesSince({})).files.sort()).toEqual([scan.id, draft.id].sort());
    settle(a, b);
    for (const { tasks, documentFiles, workspaces } of [a, b]) {
      expect(tasks.get({ id }).subtasks.map((stage) => stage.id)).toEqual(stages.slice(1));
      expect(documentFiles.list({ documentId: document.id })).toMatchObject([scan]);
      const { classifications } = workspaces.details({ id: workspaceId });
      expect(classifications).toMatchObject([{ options: [{ name: 'Kế toán' }] }]);
    }
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });

  it('comes back with a step or a file that was added to it, unless it was removed after that', async () => {
    const { a, b, workspaceId } = paired();
    const task = (title: string, parentId?: string) =>
      a.tasks.create({ workspaceId, title, ...(parentId && { parentId }) }).id;
    const [steps, files, late] = [task('Thầu'), task('Kho'), task('Xong')];
    const stage = task('Kiểm kê', files);
    const document = a.documents.create({ workspaceId, title: 'Hợp đồng' });
    settle(a, b);

    // The order from here to the exchange decides the outcome. Additions to "Thầu", "Kho" and the
    // document come after their removal and bring them back; those to "Xong" come before its
    // removal and go with it.
    for (const id of [steps, files]) a.tasks.remove({ id });
    a.documents.remove(document);
    b.tasks.create({ workspaceId, title: 'Nộp hồ sơ', parentId: steps });
    // The file is on the step below "Kho", so coming back has to reach upwards through the step to
    // the task.
    await b.attachments.add(stage, 'biên bản.pdf');
    await b.documentFiles.add(document.id, 'bản ký.pdf');
    await b.attachments.add(late, 'nháp.docx');
    b.tasks.create({ workspaceId, title: 'Kèm phụ lục', parentId: late });
    a.tasks.remove({ id: late });
    settle(a, b);
    for (const { column } of [a, b]) {
      expect(column('SELECT title FROM tasks WHERE deleted_at IS NULL ORDER BY title')).toEqual([
        'Kho',
        'Kiểm kê',
        'Nộp hồ sơ',
        'Thầu',
      ]);
      expect(column('SELECT title FROM documents WHERE deleted_at IS NULL')).toEqual(['Hợp đồng']);
    }
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });

  it.each([0, 1])('comes back with a file on a step that it never knew (%i)', async (first) => {
    const { a, b, workspaceId } = paired();
    const [{ id }, other] = ['Thầu', 'Kho'].map((title) => a.tasks.create({ workspaceId, title })) as [
      { id: string },
      { id: string },
    ];
    settle(a, b);
    // Both steps are made after the exchange, so `b` removes their parents without knowing them.
    // One file is added before that removal and one after it, and only the later one may bring its
    // task back.
    const step = a.tasks.create({ workspaceId, title: 'Nộp hồ sơ', parentId: id });
    const early = a.tasks.create({ workspaceId, title: 'Kiểm kê', parentId: other.id });
    await a.attachments.add(early.id, 'nháp.docx');
    for (const removed of [id, other.id]) b.tasks.remove({ id: removed });
    await a.attachments.add(step.id, 'biên bản.pdf');
    // Runs the exchange from either side, as the removal may meet the step on `a` or the step may
    // meet the removal on `b`. Both ways have to end alike.
    if (first) pull(a, b);
    else pull(b, a);
    settle(a, b);
    for (const { column, attachments } of [a, b]) {
      expect(column('SELECT title FROM tasks WHERE deleted_at IS NULL ORDER BY title')).toEqual([
        'Nộp hồ sơ',
        'Thầu',
      ]);
      expect(attachments.list({ taskId: step.id })).toMatchObject([{ fileName: 'biên bản.pdf' }]);
    }
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });

  it('stays removed with its files when the workspace, removed after it, comes back', async () => {
    const { a, b, workspaceId } = paired();
    const task = a.tasks.create({ workspaceId, title: 'Bỏ' });
    await a.attachments.add(task.id, 'nháp.docx');
    // Removed before its workspace and by an act of its own. The later rename on `b` undoes the
    // removal of the workspace but must leave this earlier one in force.
    a.tasks.remove(task);
    a.workspaces.remove({ id: workspaceId });
    b.workspaces.update({ id: workspaceId, name: 'Công ty mới' });
    settle(a, b);
    for (const { column, workspaces } of [a, b]) {
      expect(workspaces.list()).toHaveLength(2);
      expect(column('SELECT title FROM tasks WHERE deleted_at IS NULL')).toEqual([]);
    }
  });
});

describe('a workspace that is not shared', () => {
  it('gets what was passed over once it is shared again, though the sender never saw it off', () => {
    const { a, b, workspaceId } = paired();
    b.workspaces.update({ id: workspaceId, syncEnabled: false });
    const { id } = a.tasks.create({ workspaceId, title: 'Cha', reminders: [{ remindAt: a.now() + DAY_MS }] });
    pull(b, a);
    expect(titles(b)).toEqual([]);
    a.tasks.create({ workspaceId, parentId: id, title: 'Con' });
    // Asked for while the workspace is still off on `b`, and applied after it is on again. It
    // brings "Con" without its parent "Cha", which was passed over earlier, so the next pull has
    // to go back behind the cursor to complete the work.
    const [onItsWay] = batchesFor(b, a);
    b.workspaces.update({ id: workspaceId, syncEnabled: true });
    b.sync.apply('a', onItsWay!);
    pull(b, a);
    expect([titles(b), b.column('SELECT task_id FROM reminders')]).toEqual([['Cha', 'Con'], [id]]);
    expect(b.sync.received('a').since).toBe(a.sync.maxSeq());
  });

  // In the first case `b` hears of the workspace when it is already off; in the second it has the
  // workspace and its statuses, but no work, and has to let go of them.
  it.each([
    ['was switched off before', () => {}],
    ['has its statuses', settle],
  ])('is not shown on a computer that has none of its work but %s, until it is shared', (_, meet) => {
    const { a, b } = paired();
    const id = a.workspaces.create({ name: 'Tìm việc mới', kind: 'custom', color }).id;
    meet(a, b);
    a.workspaces.update({ id, syncEnabled: false });
    settle(a, b);
    const shown = (device: TestDevice) => device.workspaces.list().map(({ name }) => name);
    expect([shown(a), shown(b)]).toEqual([
      ['Cá nhân', 'Công ty', 'Tìm việc mới'],
      ['Cá nhân', 'Công ty'],
    ]);
    // Its page may have stood open.
    expect(() => b.workspaces.details({ id })).toThrow('not found');
    a.workspaces.update({ id, syncEnabled: true });
    settle(a, b);
    expect(shown(b)).toEqual(shown(a));
    expect(contentOf(b.db)).toEqual(contentOf(a.db));
  });

  it('hides no other change when it leaves a computer that had its statuses last', () => {
    const { a, b, c, workspaceId } = paired(3);
    const id = a.workspaces.create({ name: 'Tìm việc mới', kind: 'custom', color }).id;
    settle(a, b, c);
    const orderedIds = statuses(a, id).map((status) => status.id);
    // Makes the statuses of this workspace the latest thing in the log. When `b` drops them, its
    // positions must not fall back: the new task would get a position that `a` and `c` have
    // already passed, and they would not ask for it.
    a.workspaces.reorderStatuses({ workspaceId: id, orderedIds: orderedIds.reverse() });
    settle(a, b, c);
    a.workspaces.update({ id, syncEnabled: false });
    pull(b, a);
    b.tasks.create({ workspaceId, title: 'Nộp thuế' });
    settle(a, b, c);
    expect([a, b, c].map(titles)).toEqual(Array(3).fill(['Nộp thuế']));
  });

  it('comes back whole from a device that never saw it off', () => {
    const { a, b, c } = paired(3);
    const id = a.workspaces.create({ name: 'Tìm việc mới', kind: 'custom', color }).id;
    settle(a, b, c);
    a.workspaces.update({ id, syncEnabled: false });
    pull(b, a);
    a.workspaces.update({ id, syncEnabled: true });
    // `c` gets the switch after it is on again, so it knows nothing of the gap. `b` has dropped
    // the workspace by then and must get it complete from `c`, statuses included, before a task
    // can be placed in it.
    pull(c, a);
    pull(b, c);
    c.tasks.create({ workspaceId: id, title: 'Nộp đơn' });
    settle(b, c);
    expect(titles(b)).toEqual(['Nộp đơn']);
    expect(statuses(b, id)).toEqual(statuses(c, id));
  });

  it('stays so when it is the personal one and a new computer is paired', () => {
    const a = openTestDevice('a');
    a.workspaces.update({ id: a.personalId, name: 'Nhà', syncEnabled: false });
    a.tasks.create({ workspaceId: a.personalId, title: 'Bí mật' });
    // Opened after the edits on `a`, so its own personal workspace is the newer one. The name and
    // the switch of `a` have to win all the same, or pairing a new computer would share the
    // private work.
    const b = openTestDevice('b');
    settle(a, b);
    expect(titles(b)).toEqual([]);
    for (const device of [a, b]) {
      expect([device.column('SELECT name FROM workspaces'), isShared(device, device.personalId)]).toEqual([
        ['Nhà'],
        false,
      ]);
    }
  });

  it.each([
    ['has never been switched', []],
    ['was switched off and on there before', [false, true]],
  ])('stays so when it %s and is edited elsewhere unawares, until somebody shares it', (_, switches) => {
    const { a, b, workspaceId: id } = paired();
    for (const syncEnabled of switches) b.workspaces.update({ id, syncEnabled });
    // Puts the switch on `a` clearly after any switching on `b`, so that the second case differs
    // just in its history.
    passTime(HOUR_MS);
    a.workspaces.update({ id, syncEnabled: false });
    a.tasks.create({ workspaceId: id, title: 'Bí mật' });
    // These edits are later than the switch and come from a device where the workspace is still
    // shared. If the newest version of the row won whole, they would turn sharing on again, so the
    // switch has to be judged apart from the name.
    for (const name of ['C', 'Cô', 'Công']) b.workspaces.update({ id, name });
    settle(a, b);
    expect([titles(b), isShared(a, id), isShared(b, id)]).toEqual([[], false, false]);
    b.workspaces.update({ id, syncEnabled: true });
    settle(a, b);
    expect(titles(b)).toEqual(['Bí mật']);
  });

  it.each([
    ['after', true],
    ['before', false],
  ])('keeps its work when another device removes it %s the switch has come', (_, hasCome) => {
    const { a, b, c, workspaceId } = paired(3);
    a.tasks.create({ workspaceId, title: 'Chỉ có ở A' });
    b.workspaces.update({ id: workspaceId, syncEnabled: false });
    if (hasCome) pull(a, b);
    b.workspaces.remove({ id: workspaceId });
    pull(c, b);
    settle(a, b, c);
    const shown = (device: TestDevice) => device.workspaces.list().some(({ id }) => id === workspaceId);
    // `a` keeps the workspace, unshared, since the only copy of the task is there; on `b` and `c`
    // the removal holds. The order in which the switch and the removal reach `a` must make no
    // difference.
    expect([isShared(a, workspaceId), ...[a, b, c].map(shown)]).toEqual([false, true, false, false]);
  });
});
