/*
 * Runs the task service against a database opened for each test, with a clock that the test moves
 * by hand. The clock begins on 2026-03-10, and expected dates and reminder moments are counted
 * from there. Tests act mostly through the service and look at the outcome through it, the
 * repository or plain SQL. The small helpers below shorten the steps that recur: create a task,
 * finish it, read its history or the order of its column.
 */
import { ErrorCode } from '@qor/core/errors';
import { optionalTaskFields, type TaskFields } from '@qor/core/payloads';
import type { RecurrenceRule } from '@qor/core/recurrence';
import { beforeEach, describe, expect, it } from 'vitest';
import { ClassificationOptionService } from '../labels/classification-option-service';
import { ClassificationService } from '../labels/classification-service';
import { TagService } from '../labels/tag-service';
import { type Office, openOffice } from './test-office';

const color = 'blue';
/**
 * A date with a time but no zone is read as local time, so the expected moments hold in whatever
 * zone the tests run.
 */
const at = (local: string) => new Date(local).getTime();
/**
 * Compares the code alone, so a test does not depend on the wording of the message.
 */
const refusedWith = (code: ErrorCode) => expect.objectContaining({ code });

let office: Office;
// Tests set the clock and look at whole tables, so each begins with an office of its own.
beforeEach(() => {
  office = openOffice();
});

/**
 * Gives the required fields defaults that a test can override, and returns the bare id.
 */
const create = (values: Partial<Parameters<Office['tasks']['create']>[0]> = {}) =>
  office.tasks.create({ workspaceId: office.workspaceId, title: 'Nộp tờ khai', ...values }).id;
/**
 * Yields the id of the next occurrence, or null when finishing brings none.
 */
const finish = (id: string) => office.tasks.update({ id, statusId: office.done }).nextTaskId;
/**
 * The newest entry comes first, so 'created' stands last in the expected lists.
 */
const actionsOf = (id: string) =>
  office.tasks.history({ id }).map(({ action, oldValue, newValue }) => [action, oldValue, newValue]);
/**
 * Reads the stored order directly from the repository.
 */
const columnOf = (statusId: string) =>
  office.repository.orderedIds(office.workspaceId, statusId, '').map(({ id }) => id);

describe('a new task', () => {
  it('has sensible values for everything that the user left out', () => {
    // A task must already stand in the column to show that the second one is put after it.
    const first = create();
    const id = create({ title: 'Gọi khách' });
    expect(office.tasks.get({ id })).toMatchObject({
      statusId: office.todo,
      startDate: '2026-03-10',
      dueDate: null,
      priority: 0,
      code: '',
      notes: '',
      completedAt: null,
      tags: [],
      options: [],
      subtasks: [],
      reminders: [],
    });
    expect(columnOf(office.todo)).toEqual([first, id]);
    expect(actionsOf(id)).toEqual([['created', null, 'Gọi khách']]);
  });

  it('is a stage only of a task at the top of the same workspace', () => {
    const parentId = create();
    const stage = create({ parentId });
    const recurrence = { frequency: 'daily', interval: 1 } as const;
    const [personal] = office.workspaces.list();
    // One case for each part of the rule: the parent is itself a stage, the stage would repeat,
    // the parent lies in another workspace.
    for (const values of [
      { parentId: stage },
      { parentId, dueDate: '2026-03-11', recurrence },
      { parentId, workspaceId: personal!.id },
    ]) {
      expect(() => create(values)).toThrow(refusedWith(ErrorCode.VALIDATION));
    }
    // An update checks this on its own, as the parent check runs only on creation.
    expect(() => office.tasks.update({ id: stage, recurrence })).toThrow(refusedWith(ErrorCode.VALIDATION));
  });

  it('takes no label of another workspace, and leaves nothing behind then', () => {
    const [personal] = office.workspaces.list();
    const tag = new TagService(office).create({ workspaceId: personal!.id, name: 'Nhà', color: 'blue' });
    expect(() => create({ tagIds: [tag.id] })).toThrow('another workspace');
    // Plain SQL would also show a task that was merely marked as removed, so an empty result means
    // that no row was kept.
    expect(office.db.prepare('SELECT * FROM tasks').all()).toEqual([]);
  });
});

describe('a change', () => {
  it('is written down field by field', () => {
    const id = create({ dueDate: '2026-03-20', notes: 'Cũ' });
    office.tasks.update({ id, title: 'Nộp báo cáo', priority: 2, notes: 'Mới', dueTime: '08:30' });
    // Title, priority and notes are repeated unchanged and must add no entry. Only the due date
    // leaves a trace, since a change of code is not recorded.
    office.tasks.update({ id, title: 'Nộp báo cáo', priority: 2, notes: 'Mới', dueDate: null, code: 'BC' });
    // Within one update the entries are written as title, priority, notes, due, so they read
    // backwards here. Clearing the date also drops the time: '2026-03-20 08:30' becomes null in
    // one entry.
    expect(actionsOf(id)).toEqual([
      ['due', '2026-03-20 08:30', null],
      ['due', '2026-03-20', '2026-03-20 08:30'],
      ['notes', null, null],
      ['priority', '0', '2'],
      ['title', 'Nộp tờ khai', 'Nộp báo cáo'],
      ['created', null, 'Nộp tờ khai'],
    ]);
    // The three words come from title, code and notes, and match in spite of case and missing
    // accents.
    expect(office.repository.list({ search: 'báo bc moi' }).total).toBe(1);
  });

  it('is stored whichever field it is about, and alike in a new task', () => {
    const { workspaceId, done: statusId } = office;
    const { id: classificationId } = new ClassificationService(office).create({ workspaceId, name: 'Khách' });
    const optionId = new ClassificationOptionService(office).create({
      classificationId,
      name: 'A',
      color,
    }).id;
    // Required makes the type check fail when a task field is added without a value here, so the
    // loop below cannot miss one.
    const values: Required<TaskFields> = {
      ...{ code: 'BC', notes: 'Mới', statusId, priority: 2, classify: [{ classificationId, optionId }] },
      ...{ startDate: '2026-03-12', dueDate: '2026-03-21', dueTime: '08:30' },
      recurrence: { frequency: 'daily', interval: 2 },
      tagIds: [new TagService(office).create({ workspaceId, name: 'Gấp', color }).id],
      reminders: [{ offsetMinutes: 30 }],
    };
    // Both tasks get a due moment, as a lone time, a recurrence or a counted reminder would have
    // nothing to hold on to.
    const due = { dueDate: '2026-03-20', dueTime: '17:00' };
    const stored = (id: string) => {
      const { updatedAt, ...task } = office.tasks.get({ id });
      // The replacer is called at every depth, so ids and places are also dropped from stages,
      // labels and reminders. What remains must be equal in two tasks with the same content.
      return JSON.stringify(task, (key, value) => (/^(id|taskId|sortOrder)$/.test(key) ? undefined : value));
    };
    // Each field is changed alone. It has to alter what is stored, and creating a task with it has
    // to give the same result as setting it later. The clock stands still, so moments written by
    // both ways agree.
    for (const key of Object.keys(optionalTaskFields) as (keyof TaskFields)[]) {
      const id = create(due);
      const before = stored(id);
      office.tasks.update({ id, [key]: values[key] });
      expect(stored(id), key).not.toBe(before);
      expect(stored(create({ ...due, [key]: values[key] })), key).toBe(stored(id));
    }
  });

  it('gives one option of a classification, and names both sides in the history', () => {
    const { workspaceId } = office;
    const { id: classificationId } = new ClassificationService(office).create({ workspaceId, name: 'Khách' });
    const { id: otherId } = new ClassificationService(office).create({ workspaceId, name: 'Mảng' });
    const options = new ClassificationOptionService(office);
    const [a, b] = ['A', 'B'].map((name) => options.create({ classificationId, name, color: 'blue' }).id);
    const id = create({ classify: [{ classificationId, optionId: a! }] });
    // Goes from A to B, from B to B and from B to none. The middle step changes nothing, hence two
    // entries and not three.
    for (const optionId of [b!, b!, null]) {
      office.tasks.update({ id, classify: [{ classificationId, optionId }] });
    }
    // The slice cuts off the oldest entry, which tells of the creation.
    expect(actionsOf(id).slice(0, -1)).toEqual([
      ['classification', 'Khách: B', null],
      ['classification', 'Khách: A', 'Khách: B'],
    ]);
    // The option exists but hangs on the first classification, so the pair must be refused.
    expect(() =>
      office.tasks.update({ id, classify: [{ classificationId: otherId, optionId: a! }] }),
    ).toThrow('another classification');
  });

  it('keeps the moment of completion between done statuses and clears it on reopening', () => {
    const { workspaceId } = office;
    const color = 'green';
    // A second status of category done is needed to move between two finished ones.
    const archived = office.workspaces.createStatus({ workspaceId, name: 'Lưu', category: 'done', color });
    const id = create();
    finish(id);
    const completedAt = office.now();
    // Without a pause a newly written moment would equal the old one and go unnoticed.
    office.wait(5_000);
    office.tasks.update({ id, statusId: archived.id });
    expect(office.tasks.get({ id }).completedAt).toBe(completedAt);
    office.tasks.update({ id, statusId: office.doing });
    expect(office.tasks.get({ id }).completedAt).toBeNull();
  });
});

describe('reminders', () => {
  // Pairs come sorted by moment, not in the order in which the reminders were given.
  const remindersOf = (id: string) =>
    office.tasks.get({ id }).reminders.map(({ remindAt, firedAt }) => [remindAt, firedAt]);

  it('follow the due moment or stay where they were set', () => {
    const fixed = at('2026-03-15T07:00');
    const id = create({ dueDate: '2026-03-20', reminders: [{ offsetMinutes: 30 }, { remindAt: fixed }] });
    // A due date without a time counts from 09:00, so 30 minutes before is 08:30. The fixed moment
    // is earlier and comes first.
    expect(remindersOf(id)).toEqual([
      [fixed, null],
      [at('2026-03-20T08:30'), null],
    ]);
    // Reminders are not passed here: the change of time alone moves the counted one, 14:00 less 30
    // minutes being 13:30.
    office.tasks.update({ id, dueTime: '14:00' });
    expect(remindersOf(id)).toEqual([
      [fixed, null],
      [at('2026-03-20T13:30'), null],
    ]);
    // Without a due date there is nothing to count from, so the counted reminder goes and the
    // fixed one stays.
    office.tasks.update({ id, dueDate: null });
    expect(remindersOf(id)).toEqual([[fixed, null]]);
    // An empty list is a wish to have none, unlike a missing one, which leaves the reminders
    // alone.
    office.tasks.update({ id, reminders: [] });
    expect(remindersOf(id)).toEqual([]);
  });

  it('never fire for a moment that had passed, nor twice for the same one', () => {
    // The reminder falls at 08:30, and the due moment of 09:00 is not ahead either, so it is
    // stored as already shown.
    const id = create({ dueDate: '2026-03-10', dueTime: '09:00', reminders: [{ offsetMinutes: 30 }] });
    const firedAt = office.now();
    expect(remindersOf(id)).toEqual([[at('2026-03-10T08:30'), firedAt]]);
    office.wait(60_000);
    // The same moment is found among the earlier reminders and keeps its firedAt; otherwise it
    // would be stamped a minute later.
    office.tasks.update({ id, reminders: [{ offsetMinutes: 30 }] });
    expect(remindersOf(id)).toEqual([[at('2026-03-10T08:30'), firedAt]]);
  });

  it.each(['2026-03-10T20:00', '2026-03-11T10:00'])(
    'wait to be told where their moment passed before the next date came, at %s',
    (finishedAt) => {
      const recurrence = { frequency: 'daily', interval: 1 } as const;
      // The next date is 2026-03-11, and 1440 minutes before its 09:00 is 09:00 on the 10th. That
      // has passed at both clock times, yet a task without a time is still ahead on its whole last
      // day, so the reminder waits with firedAt null.
      const id = create({ dueDate: '2026-03-10', recurrence, reminders: [{ offsetMinutes: 1440 }] });
      office.setClock(finishedAt);
      expect(remindersOf(finish(id)!)).toEqual([[at('2026-03-10T09:00'), null]]);
    },
  );

  it('that quiet hours hold back are still to be told when another one joins them', () => {
    const held = { remindAt: at('2026-03-10T22:00') };
    const id = create({ reminders: [held] });
    // Half an hour after the held moment, with nothing shown yet. The update writes all reminders
    // anew, and only the firedAt of null remembered for that moment keeps it from being marked as
    // shown.
    office.setClock('2026-03-10T22:30');
    office.tasks.update({ id, reminders: [held, { remindAt: at('2026-03-12T08:00') }] });
    expect(remindersOf(id)).toEqual([
      [held.remindAt, null],
      [at('2026-03-12T08:00'), null],
    ]);
  });
});

describe('a repeating task', () => {
  const dueDates = (id: string, count: number) => {
    const dates: string[] = [];
    // The clock is set to the date of the current task before the loop step finishes it, so no
    // occurrence counts as late and gets skipped.
    for (let next: string | null = id; next && dates.length < count; next = finish(next)) {
      const { dueDate } = office.tasks.get({ id: next });
      dates.push(dueDate!);
      office.setClock(`${dueDate}T09:00`);
    }
    return dates;
  };

  // A short month must not shift the day for good: the 31st becomes 29 February and then 31 March
  // again. In the same way 29 February returns in 2032 after three years on the 28th. Every second
  // week on Monday and Thursday gives 16 and 19 March, then 30 March and 2 April.
  it.each<[when: string, recurrence: RecurrenceRule, dates: string[]]>([
    [
      'over short months',
      { frequency: 'monthly', interval: 1 },
      ['2027-12-31', '2028-01-31', '2028-02-29', '2028-03-31', '2028-04-30', '2028-05-31'],
    ],
    [
      'over leap years',
      { frequency: 'yearly', interval: 1 },
      ['2028-02-29', '2029-02-28', '2030-02-28', '2031-02-28', '2032-02-29'],
    ],
    [
      'on chosen weekdays until its last day',
      { frequency: 'weekly', interval: 2, weekdays: [1, 4], endDate: '2026-04-02' },
      ['2026-03-16', '2026-03-19', '2026-03-30', '2026-04-02'],
    ],
  ])('comes again %s', (_, recurrence, dates) => {
    const id = create({ dueDate: dates[0], recurrence });
    expect(dueDates(id, dates.length)).toEqual(dates);
  });

  it('skips the days that passed, and goes on from its date when the clock was set back', () => {
    const recurrence = { frequency: 'daily', interval: 1 } as const;
    // Five days late: the 6th to the 9th are passed over, and the next date is today, the 10th.
    const late = create({ dueDate: '2026-03-05', recurrence });
    const next = finish(late)!;
    expect(office.tasks.get({ id: next }).dueDate).toBe('2026-03-10');
    // With the clock in February, counting from today would give a date before the one just
    // finished. The next date follows the task's own, so the 10th leads to the 11th.
    office.setClock('2026-02-01T10:00');
    expect(office.tasks.get({ id: finish(next)! }).dueDate).toBe('2026-03-11');
  });

  it('takes everything along when it is dragged to the finished ones', () => {
    const { workspaceId } = office;
    const tag = new TagService(office).create({ workspaceId, name: 'Thuế', color: 'rose' });
    // Fills as many fields as it can, because the comparison of columns below counts a value as
    // handed on only if it is not empty. The start lies three days before the due date, a distance
    // that the next occurrence keeps: 17 and 20 April.
    const id = create({
      code: 'GTGT',
      notes: 'Trước ngày 20',
      priority: 3,
      startDate: '2026-03-17',
      dueDate: '2026-03-20',
      dueTime: '16:00',
      recurrence: { frequency: 'monthly', interval: 1 },
      tagIds: [tag.id],
      reminders: [{ offsetMinutes: 60 }, { remindAt: at('2026-03-18T08:00') }],
    });
    const stages = ['Kiểm tra', 'Ký', 'Nộp'].map((title) => create({ parentId: id, title, priority: 1 }));
    // One finished stage shows that the copies begin open, whatever state the original was in.
    finish(stages[0]!);
    office.tasks.update({ id, isPinned: true });

    // Dragging goes through move and not update, and must bring the next occurrence just the same.
    const { nextTaskId } = office.tasks.move({ id, statusId: office.done, beforeId: null });
    const next = office.tasks.get({ id: nextTaskId! });
    // The counted reminder moves along, 16:00 less 60 minutes being 15:00 on 20 April, while the
    // one fixed to 18 March is left behind. The rule now carries the day it is anchored to.
    expect(next).toMatchObject({
      seriesId: id,
      statusId: office.todo,
      code: 'GTGT',
      notes: 'Trước ngày 20',
      priority: 3,
      startDate: '2026-04-17',
      dueDate: '2026-04-20',
      dueTime: '16:00',
      recurrence: { frequency: 'monthly', interval: 1, anchorDay: 20 },
      tags: [{ id: tag.id }],
      pinnedAt: null,
      reminders: [{ offsetMinutes: 60, remindAt: at('2026-04-20T15:00'), firedAt: null }],
    });
    const stageFields = ({ title, statusId, priority, startDate }: (typeof next.subtasks)[number]) =>
      [title, statusId, priority, startDate] as const;
    expect(next.subtasks.map(stageFields)).toEqual([
      ['Kiểm tra', office.todo, 0, '2026-04-17'],
      ['Ký', office.todo, 0, '2026-04-17'],
      ['Nộp', office.todo, 0, '2026-04-17'],
    ]);
    // Whole rows are compared, so a column that no record shows is covered too.
    const [before, after] = [id, next.id].map(
      (task) => office.db.prepare<Record<string, unknown>>('SELECT * FROM tasks WHERE id = ?').get(task)!,
    );
    // A column that is empty in both rows does not count as handed on, which is why parent_id
    // stands in the list below.
    const isHandedOn = (column: string) => before![column] && before![column] === after![column];
    const own = Object.keys(before!).filter((column) => !isHandedOn(column));
    // A new column belongs here only if the next occurrence has to begin without it.
    expect(own.join(' ')).toBe(
      'id parent_id status_id category_id series_id due_date recurrence completed_at sort_order version deleted_at start_date pinned_at',
    );
    // The third occurrence still points to the first task and not to the one before it.
    expect(office.tasks.get({ id: finish(nextTaskId!)! }).seriesId).toBe(id);
  });

  it('has one next occurrence, however often it is finished', () => {
    const id = create({ dueDate: '2026-03-20', recurrence: { frequency: 'daily', interval: 1 } });
    expect(finish(id)).not.toBeNull();
    // Finishing handed the rule to the next occurrence, so a task that is reopened and finished
    // again has none left to repeat by.
    office.tasks.update({ id, statusId: office.todo });
    expect(finish(id)).toBeNull();
    expect(office.tasks.get({ id }).recurrence).toBeNull();
  });
});

describe('the manual order', () => {
  it('puts a task before another, or last when that one is not there', () => {
    const [a, b, c] = [create(), create(), create()];
    const move = (id: string, beforeId: string | null, statusId = office.todo) =>
      office.tasks.move({ id, statusId, beforeId });
    // The pause after this reading makes any later write of updatedAt visible.
    const { updatedAt } = office.tasks.get({ id: c! });
    office.wait(1_000);
    move(c!, b!);
    expect(columnOf(office.todo)).toEqual([a, c, b]);
    move(b!, a!);
    expect(columnOf(office.todo)).toEqual([b, a, c]);
    move(b!, null);
    expect(columnOf(office.todo)).toEqual([a, c, b]);
    // Only its place changed, which other computers need not merge.
    expect(office.tasks.get({ id: c! }).updatedAt).toBe(updatedAt);
    // The named task stands in another status and is not found in this one, so the moved task goes
    // to the last place, here the first of an empty column.
    move(a!, b!, office.doing);
    expect(columnOf(office.doing)).toEqual([a]);
    expect(office.tasks.get({ id: a! }).sortOrder).toBe(1);
  });

  it('stands many moves to the same place', () => {
    const ids = [create(), create(), create(), create()];
    // Each round puts a task between the first and the second, so the room there would shrink
    // every time. Halving a gap uses up the precision of a double after some fifty rounds; a
    // hundred go well past that.
    for (let move = 0; move < 100; move++) {
      const [first, second, third, fourth] = columnOf(office.todo);
      office.tasks.move({ id: third!, statusId: office.todo, beforeId: second! });
      expect(columnOf(office.todo)).toEqual([first, third, second, fourth]);
    }
    const orders = ids.map((id) => office.tasks.get({ id }).sortOrder);
    // Equal orders would leave the sequence to the ids, so all four must differ.
    expect(new Set(orders).size).toBe(4);
  });
});

describe('a removed task', () => {
  it('comes back with the stages that went with it', () => {
    const id = create();
    const [early, late] = [create({ parentId: id }), create({ parentId: id })];
    office.tasks.remove({ id: early! });
    // Gives the two removals different moments, by which restoring tells them apart.
    office.wait(1_000);
    office.tasks.remove({ id });
    expect(() => office.tasks.get({ id })).toThrow(refusedWith(ErrorCode.NOT_FOUND));
    // The stage itself is found among the removed ones; it is refused because its parent is still
    // removed.
    expect(() => office.tasks.restore({ id: late! })).toThrow('task not found');
    office.tasks.restore({ id });
    expect(office.tasks.get({ id }).subtasks.map((stage) => stage.id)).toEqual([late]);
    // The task is live again, so there is no removed one to find.
    expect(() => office.tasks.restore({ id })).toThrow('task not found');
  });

  it('stays removed with its workspace', () => {
    const id = create();
    office.workspaces.remove({ id: office.workspaceId });
    // The message names the workspace, so the task was found as removed and the check of its
    // workspace stopped the restoring.
    expect(() => office.tasks.restore({ id })).toThrow('workspaces not found');
  });
});
