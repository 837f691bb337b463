/*
 * Checks the rules for workspaces and their statuses through the service, on an office opened
 * before each test. The clock moves only when a test moves it, which lets the tests compare exact
 * moments. Several of them count on the order of the list, with the personal workspace first and
 * the company second.
 */
import { ErrorCode } from '@qor/core/errors';
import { beforeEach, describe, expect, it } from 'vitest';
import { type Office, openOffice } from '../tasks/test-office';

/**
 * Compares the code alone, so the wording of a message can change without breaking these tests.
 */
const refusedWith = (code: ErrorCode) => expect.objectContaining({ code });

let office: Office;
beforeEach(() => {
  office = openOffice();
});

/**
 * Relies on the personal workspace leading the list, which its name doesn't affect.
 */
const personalId = () => office.workspaces.list()[0]!.id;

describe('the personal workspace', () => {
  it('is made once, with its own document types, and listed first', () => {
    // The office already has a personal workspace, as the other tests use it without this call. A
    // second one would show as a third row below.
    office.workspaces.ensurePersonal();
    expect(office.workspaces.list().map(({ name, kind, color }) => [name, kind, color])).toEqual([
      ['Cá nhân', 'personal', 'teal'],
      ['Công ty', 'company', 'blue'],
    ]);
    const { statuses, documentTypes, syncEnabled } = office.workspaces.details({ id: personalId() });
    expect(statuses.map(({ name }) => name)).toEqual(['Cần làm', 'Đang làm', 'Hoàn thành']);
    expect(documentTypes.map(({ name }) => name)).toEqual([
      'Đơn từ',
      'Hợp đồng',
      'Hóa đơn',
      'Giấy tờ cá nhân',
    ]);
    expect(syncEnabled).toBe(true);
  });

  it('can be renamed, but never archived, removed or made into another kind', () => {
    const id = personalId();
    office.workspaces.update({ id, name: 'Riêng' });
    // Setting isArchived to false would change nothing in the row, yet it is refused, because the
    // service looks at whether the field is given and not at its value.
    for (const refused of [
      () => office.workspaces.update({ id, isArchived: false }),
      () => office.workspaces.update({ id, kind: 'custom' }),
      () => office.workspaces.remove({ id }),
    ]) {
      expect(refused).toThrow(refusedWith(ErrorCode.INVALID_STATE));
    }
    expect(office.workspaces.list()[0]).toMatchObject({ name: 'Riêng', isArchived: false });
  });
});

describe('a workspace', () => {
  it('counts the open work of this month', () => {
    const create = (startDate: string, values = {}) =>
      office.tasks.create({ workspaceId: office.workspaceId, title: 'Việc', startDate, ...values }).id;
    // Two of the five tasks count. The first starts on the last day of the month, and the one from
    // January is still open and running. The others start a day too late, are a subtask, or are
    // done.
    const counted = create('2026-03-31');
    create('2026-04-01');
    create('2026-01-05', { dueDate: '2026-01-31' });
    create('2026-03-01', { parentId: counted });
    create('2026-03-01', { statusId: office.done });
    expect(office.workspaces.list()[1]!.openTasks).toBe(2);
  });

  it('tells how many reminders wait once it is archived', () => {
    const { workspaceId, done, tasks, workspaces } = office;
    // Both tasks get the same reminder, but the second is done, so only one waits. The change back
    // from archived answers 0 without counting, though that reminder still waits.
    const reminders = [{ remindAt: office.now() + 1 }];
    tasks.create({ workspaceId, title: 'Việc', reminders });
    tasks.create({ workspaceId, title: 'Xong', statusId: done, reminders });
    expect(workspaces.update({ id: workspaceId, isArchived: true })).toEqual({ waitingReminders: 1 });
    expect(workspaces.update({ id: workspaceId, isArchived: false })).toEqual({ waitingReminders: 0 });
  });

  it('goes with its work at one moment and leaves what was removed before', () => {
    const id = office.workspaceId;
    const [early, late] = ['Cũ', 'Mới'].map((title) => office.tasks.create({ workspaceId: id, title }).id);
    office.tasks.create({ workspaceId: id, parentId: late!, title: 'Bước' });
    office.tasks.remove({ id: early! });
    // The second between the two removals shows which of them stamped a row: the first task keeps
    // its own moment, while the other and its subtask carry that of the workspace.
    const before = office.now();
    office.wait(1_000);
    office.workspaces.remove({ id });
    expect(
      office.db.prepare<number>('SELECT deleted_at FROM tasks ORDER BY sort_order').pluck().all(),
    ).toEqual([before, before + 1_000, before + 1_000]);
    expect(office.workspaces.list()).toHaveLength(1);
  });
});

describe('the statuses of a workspace', () => {
  it('take the order of a list that names each of them once', () => {
    const { workspaceId, todo, doing, done } = office;
    office.workspaces.reorderStatuses({ workspaceId, orderedIds: [done, todo, doing] });
    const ids = () => office.workspaces.details({ id: workspaceId }).statuses.map(({ id }) => id);
    expect(ids()).toEqual([done, todo, doing]);
    // Each list breaks the check in its own way: one status is missing, one is named twice in
    // place of another, and one id is no status of this workspace. The second has the right
    // length, so a check of the length alone would let it through.
    for (const orderedIds of [
      [todo, doing],
      [todo, todo, doing],
      [todo, doing, personalId()],
    ]) {
      expect(() => office.workspaces.reorderStatuses({ workspaceId, orderedIds })).toThrow(
        'The status list has changed',
      );
    }
    expect(ids()).toEqual([done, todo, doing]);
  });

  it('hand their tasks on when they are removed', () => {
    const { workspaceId, todo, doing, done } = office;
    const create = (statusId: string) => office.tasks.create({ workspaceId, title: 'Việc', statusId }).id;
    // The third task is removed before the status goes and restored after it, to show that removed
    // tasks are moved as well.
    const [begun, finished, removed] = [create(doing), create(done), create(doing)];
    office.tasks.remove({ id: removed });
    const finishedAt = office.now();
    office.wait(1_000);
    // The two tasks from the removed status had no completion time, so they get the moment of the
    // move. The task that was already done isn't touched and keeps the earlier one.
    office.workspaces.removeStatus({ id: doing, moveToStatusId: done });
    office.tasks.restore({ id: removed });
    expect([begun, finished, removed].map((id) => office.tasks.get({ id }).completedAt)).toEqual([
      finishedAt + 1_000,
      finishedAt,
      finishedAt + 1_000,
    ]);

    const [personalStatus] = office.workspaces.details({ id: personalId() }).statuses;
    // Neither the status itself nor one of another workspace can take over the tasks.
    for (const moveToStatusId of [todo, personalStatus!.id]) {
      expect(() => office.workspaces.removeStatus({ id: todo, moveToStatusId })).toThrow(
        refusedWith(ErrorCode.VALIDATION),
      );
    }
    // The target is valid this time. The refusal comes from this being the only done status, hence
    // the other code.
    expect(() => office.workspaces.removeStatus({ id: done, moveToStatusId: todo })).toThrow(
      refusedWith(ErrorCode.CONFLICT),
    );
    const color = 'green';
    // A second done status makes the first removable, and is then the last one and refused in its
    // turn. The finished task loses its completion time on its way back to to-do.
    const archived = office.workspaces.createStatus({ workspaceId, name: 'Đã lưu', category: 'done', color });
    office.workspaces.removeStatus({ id: done, moveToStatusId: todo });
    expect(office.tasks.get({ id: finished })).toMatchObject({ statusId: todo, completedAt: null });
    expect(() => office.workspaces.removeStatus({ id: archived.id, moveToStatusId: todo })).toThrow(
      refusedWith(ErrorCode.CONFLICT),
    );
  });
});
