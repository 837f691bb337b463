import { addDays, DAY_MS, HOUR_MS } from '@qor/core/dates';
import { describe, expect, it } from 'vitest';
import { insertRecord } from '../../database/records';
import { openTestOffice } from '../test-office';
import { ReportService } from './report-service';

/**
 * The clock starts on 10 March 2024, so March is a period still running with ten days begun. Tests
 * that need another moment move it with setClock before they act.
 */
function openReports() {
  const office = openTestOffice('2024-03-10T09:00');
  const { db, now, tasks, workspaces, workspaceId } = office;
  const { statuses } = workspaces.details({ id: workspaceId });
  // Takes the first status of a category in the office's own workspace, so setStatus is meant for
  // tasks of that workspace.
  const statusOf = (category: string) => statuses.find((status) => status.category === category)!.id;
  return {
    ...office,
    reports: new ReportService({ db, now }),
    addTask: (title: string, fields: object = {}) => tasks.create({ workspaceId, title, ...fields }).id,
    setStatus: (id: string, category: string) => tasks.update({ id, statusId: statusOf(category) }),
    /** An hour of focus that began at a local time. */
    focus: (time: string, taskId: string | null) => {
      // A date and time without an offset is parsed as local time, the same way in which the
      // periods cut their days.
      const startedAt = Date.parse(time);
      const lasted = { plannedMs: HOUR_MS, focusedMs: HOUR_MS, startedAt, endedAt: startedAt + HOUR_MS };
      // The row goes straight into the table, so a session may lie before or after the test clock
      // without moving it.
      insertRecord(db, 'focus_sessions', { workspaceId, taskId, ...lasted, outcome: 'completed' }, startedAt);
    },
  };
}

const march = { from: '2024-03-01', to: '2024-03-31' };

describe('the series of a period', () => {
  // Each case sits at a limit. 1 March to 14 April is 45 days, the most that get daily points, and
  // one day more turns to weeks. 27 September makes 211 days, one beyond the weekly limit of 210.
  // The first point is the first day of the period even in the middle of a week: 1 March 2024 is a
  // Friday, so the second weekly point is Monday the 4th.
  it.each([
    ['2024-04-14', 'day', 45, '2024-03-02'],
    ['2024-04-15', 'week', 8, '2024-03-04'],
    ['2024-09-27', 'month', 7, '2024-04-01'],
  ])('up to %s has a point for each %s', (to, step, points, second) => {
    const { series } = openReports().reports.get({ from: '2024-03-01', to });
    expect(series.step).toBe(step);
    expect(series.points).toHaveLength(points);
    expect(series.points.slice(0, 2).map(({ key }) => key)).toEqual(['2024-03-01', second]);
  });

  // The day after this one has no four-digit year, and text comparison of days relies on that
  // width. A step past the end of the period would show up here.
  it('ends with the last day that can be written', () => {
    const { series } = openReports().reports.get({ from: '9999-12-31', to: '9999-12-31' });
    expect(series.points).toHaveLength(1);
  });
});

it('gives no share of nothing, and compares with another period', () => {
  const { reports, focus } = openReports();
  // Focus without a task still counts towards the period.
  focus('2024-03-02T09:00', null);
  const { current, previous } = reports.get({ ...march, before: { from: '2024-02-01', to: '2024-02-29' } });
  expect(current.tasks).toMatchObject({ counted: 0, completionRate: null, onTimeRate: null });
  // The hour is spread over the ten days from 1 to 10 March, not over all 31.
  expect(current.focus).toEqual({ ms: HOUR_MS, sessions: 1, completed: 1, dailyMs: HOUR_MS / 10 });
  expect(previous!.focus).toEqual({ ms: 0, sessions: 0, completed: 0, dailyMs: 0 });
  expect(reports.get({ from: '2024-03-20', to: '2024-03-20' }).previous).toBeNull();
});

it('tells how far work is and the focus on it and on its stages', () => {
  const { reports, addTask, setStatus, focus, tasks, setClock } = openReports();
  const begun = addTask('Đang làm');
  setStatus(begun, 'in_progress');
  // The list falls back on the time of creation for work without a due date, so a minute between
  // the tasks fixes their order.
  setClock('2024-03-10T09:01');
  const staged = addTask('Có giai đoạn', { notes: 'x'.repeat(6000) });
  const [first, second] = ['Một', 'Hai', 'Ba'].map((title) => addTask(title, { parentId: staged }));
  setStatus(first!, 'done');
  focus('2024-03-05T09:00', staged);
  focus('2024-03-06T09:00', second!);
  // This hour lies in February and must stay out of the March figures of both the stage and its
  // parent.
  focus('2024-02-06T09:00', second!);
  setClock('2024-03-10T09:02');
  const late = addTask('Việc tháng sau', { startDate: '2024-04-02' });
  // Differs from the task before it just in that nobody worked on it. Both start after March, so
  // the focus is what brings the other one into the list.
  const unseen = addTask('Không ai làm', { startDate: '2024-04-02' });
  const removed = addTask('Giai đoạn đã xoá', { parentId: late });
  // Focus on a stage that is then removed still puts its parent in the list, but adds nothing to
  // the parent's focus time.
  focus('2024-03-07T09:00', removed);
  tasks.remove({ id: removed });

  const { items } = reports.get(march).work;
  expect(items.map(({ id }) => id)).not.toContain(unseen);
  // An array must match in length too, so a fourth item would fail here. One of three stages is
  // done, which gives 1/3, and the two hours are one on the task itself and one on its second
  // stage.
  expect(items).toMatchObject([
    { title: 'Đang làm', progress: null, focusMs: 0, subtasks: [] },
    { title: 'Có giai đoạn', progress: 1 / 3, focusMs: 2 * HOUR_MS, sessions: 2 },
    { title: 'Việc tháng sau', progress: 0, focusMs: 0 },
  ]);
  expect(items[1]!.notes).toHaveLength(5000);
  expect(items[1]!.subtasks.map(({ title, focusMs }) => [title, focusMs])).toEqual([
    ['Một', 0],
    ['Hai', HOUR_MS],
    ['Ba', 0],
  ]);
});

it('lists 500 pieces of work and says when there are more', () => {
  const { reports, addTask, db } = openReports();
  // One transaction around the inserts spares a commit for each task.
  db.transaction(() => {
    for (let number = 1; number <= 500; number++) addTask(`Việc ${number}`);
  })();
  // The query asks for 501 rows. Exactly 500 is a full list that was not cut; the 501st row is
  // what reveals the cut.
  expect(reports.get(march).work.isTruncated).toBe(false);
  addTask('Việc 501');
  const { items, isTruncated } = reports.get(march).work;
  expect(items).toHaveLength(500);
  expect(isTruncated).toBe(true);
});

// The year is longer than 180 days and the month is not, so the two cases can take different ways
// through the task table and must agree.
it.each([
  ['month', march],
  ['year', { from: '2024-01-01', to: '2024-12-31' }],
])('goes on to the next workspace until the list of a %s is more than full', (_, period) => {
  const { reports, addTask, db, tasks, workspaces } = openReports();
  const next = workspaces.create({ kind: 'project', name: 'Dự án', color: 'blue' }).id;
  tasks.create({ workspaceId: next, title: 'Việc của dự án' });
  db.transaction(() => {
    // 499 tasks here and one in the project fill the list exactly, so the project's task has to be
    // the last item.
    for (let number = 1; number < 500; number++) addTask(`Việc ${number}`);
  })();
  expect(reports.get(period).work.items.at(-1)!.title).toBe('Việc của dự án');
  // Now the first workspace alone holds 500, which is full but not more than full. Stopping there
  // would leave the project unread and the list would wrongly pass for complete, so the search
  // goes on until the count exceeds 500.
  addTask('Việc 500');
  expect(reports.get(period).work.isTruncated).toBe(true);
});

it('counts work on the day it was made and on the day it was finished, in the period that has that day', () => {
  const { reports, addTask, setStatus, setClock } = openReports();
  setClock('2024-02-29T23:59');
  const id = addTask('Qua đêm', { dueDate: '2024-02-29' });
  // Midnight is the first instant of March: the start of a period belongs to it, the end does not.
  setClock('2024-03-01T00:00');
  setStatus(id, 'done');
  setClock('2024-03-31T23:59');
  addTask('Cuối tháng');
  const { current, previous, series } = reports.get({
    ...march,
    before: { from: '2024-02-01', to: '2024-02-29' },
  });
  // The task due on 29 February was finished on 1 March, so March counts it as completed and late,
  // though February has its creation.
  expect(current.tasks).toMatchObject({ created: 1, completed: 1, counted: 2, done: 1, late: 1 });
  // February still tells the task as to do, although it is done by the time the report is made.
  expect(previous!.tasks).toMatchObject({ created: 1, completed: 0, counted: 1, todo: 1 });
  expect(series.points.filter(({ created, completed }) => created + completed > 0)).toMatchObject([
    { key: '2024-03-01', created: 0, completed: 1 },
    { key: '2024-03-31', created: 1, completed: 0 },
  ]);
});

it('tells of a month that is over what its last evening told, whatever came after it', () => {
  const { reports, addTask, setStatus, focus, tasks, workspaces, workspaceId, setClock } = openReports();
  const before = { from: '2024-02-01', to: '2024-02-29' };
  const [finished, reopened, putOff, begun] = ['Xong sau', 'Mở lại', 'Dời hạn', 'Làm sau'].map((title) =>
    addTask(title, { startDate: '2024-03-10', dueDate: '2024-03-20' }),
  );
  const step = addTask('Bước', { parentId: begun });
  setStatus(finished!, 'in_progress');
  setStatus(reopened!, 'done');
  focus('2024-03-12T09:00', step);
  // The last millisecond of March. What the report says now is the yardstick for the later ones.
  setClock('2024-03-31T23:59:59.999');
  // The time of the report itself changes with the clock and is left out of the comparison.
  const { createdAt: _, ...told } = reports.get({ ...march, before });
  // The four tasks were due on 20 March and one is done, which leaves three overdue.
  expect(told.current.tasks).toMatchObject({ counted: 4, done: 1, overdue: 3 });

  setClock('2024-04-03T09:00');
  // From here on, statuses, dates and stages change in April, and none of it may show in the
  // report on March.
  for (const id of [finished!, step]) setStatus(id, 'done');
  for (const id of [reopened!, begun!]) setStatus(id, 'in_progress');
  tasks.update({ id: putOff!, startDate: '2024-04-02', dueDate: '2024-04-10', dueTime: '17:00' });
  addTask('Bước thêm sau', { parentId: begun });
  expect(reports.get({ ...march, before })).toMatchObject(told);
  // Finishing the task again gives it a new completion in April, and archiving its workspace must
  // not take its work out of a past month either.
  setStatus(reopened!, 'done');
  workspaces.update({ id: workspaceId, isArchived: true });
  expect(reports.get({ ...march, before })).toMatchObject(told);
});

it('gives work that was written down after its month the steps that it got', () => {
  const { reports, addTask, setClock } = openReports();
  setClock('2024-04-03T09:00');
  const parentId = addTask('Ghi sau', { startDate: '2024-03-20' });
  addTask('Bước', { parentId });
  // Both were written down on 3 April. The start date puts the task into March, and its stage
  // comes along without a date of its own.
  expect(reports.get(march).work.items).toMatchObject([{ title: 'Ghi sau', subtasks: [{ title: 'Bước' }] }]);
});

it('tells of a month what was only written down after it as done on its own last day, but not what was late', () => {
  const { reports, addTask, setStatus, tasks, setClock } = openReports();
  const parentId = addTask('Quyết toán', { dueDate: '2024-03-28' });
  const late = addTask('Lập biểu', { parentId, dueDate: '2024-03-21' });
  setClock('2024-04-01T09:00');
  // The stage existed in March with the 21st as its due date, so the report keeps that day and not
  // the corrected one.
  tasks.update({ id: late, dueDate: '2024-03-22' });
  const slow = addTask('Nộp thuế', { dueDate: '2024-03-30' });
  const meeting = addTask('Họp', { dueDate: '2024-03-29' });
  addTask('Trình ký', { parentId, startDate: '2024-03-25', dueDate: '2024-03-27' });
  const corrected = addTask('Lưu hồ sơ', { parentId, dueDate: '2024-03-31' });
  // This stage was first written down after March and then moved to April, so the March report is
  // expected to leave it out.
  tasks.update({ id: corrected, startDate: '2024-04-15', dueDate: '2024-04-20' });
  const invited = addTask('Mời khách', { parentId: meeting });
  setClock('2024-04-02T17:00');
  // The first was already known in March and stays to do there. The meeting was written down on 1
  // April, so finishing it on the 2nd counts for its due day, 29 March, and its undated stage
  // follows it.
  for (const id of [late, meeting, invited]) setStatus(id, 'done');
  setClock('2024-04-12T09:00');
  // Also written down in April, but finished on the 12th: March tells it as in progress and
  // overdue.
  setStatus(slow, 'done');

  const { work, current, series } = reports.get(march);
  expect(work.items).toMatchObject([
    {
      title: 'Quyết toán',
      subtasks: [
        { title: 'Lập biểu', statusCategory: 'todo', dueDate: '2024-03-21' },
        { title: 'Trình ký', statusCategory: 'todo' },
      ],
    },
    { title: 'Nộp thuế', statusCategory: 'in_progress', isOverdue: true },
    { title: 'Họp', progress: 1, subtasks: [{ title: 'Mời khách', statusCategory: 'done' }] },
  ]);
  // The two overdue are those due on 28 and 30 March. The meeting counts as completed on its due
  // day, hence on time.
  expect(current.tasks).toMatchObject({ counted: 3, done: 1, overdue: 2, onTime: 1, late: 0 });
  expect(series.points.filter(({ completed }) => completed > 0)).toMatchObject([{ key: '2024-03-29' }]);
});

it('lists documents that have a date in the period or moved on in it', () => {
  const { reports, documents, workspaceId, setClock } = openReports();
  const add = (title: string, fields: object) => documents.create({ workspaceId, title, ...fields }).id;
  setClock('2024-01-05T09:00');
  const moved = add('Được duyệt', { status: 'submitted' });
  add('Nằm yên', {});
  // 31 March is the last day of the period, and for documents both ends are included.
  add('Nộp trong tháng', { submittedOn: '2024-03-31' });
  add('Lùi ngày', { submittedOn: '2024-03-20', completedOn: '2024-03-10', status: 'rejected' });
  setClock('2024-03-15T09:00');
  // Its completion date lies in January, so the change of status made in March is what lists it.
  // It therefore appears in the list but not among the completed of the counts below.
  documents.update({ id: moved, status: 'approved', completedOn: '2024-01-07' });
  const report = reports.get(march);
  // The documents were created at one moment, so their order can come down to ids; sorting both
  // sides keeps that out of the test.
  expect(report.documents.items.map(({ title }) => title).sort()).toEqual(
    ['Được duyệt', 'Lùi ngày', 'Nộp trong tháng'].sort(),
  );
  // The one completed in March was submitted ten days after its completion. That span of -10 is
  // dropped, which leaves no span to average and gives null rather than 0.
  expect(report.current.documents).toEqual({
    created: 0,
    submitted: 2,
    completed: 1,
    rejected: 1,
    averageDays: null,
  });
});

describe('the work log', () => {
  it('orders the kinds at one moment and tells a change of status once', () => {
    const { reports, documents, documentStatuses, workspaceId, addTask, setStatus, focus, setClock } =
      openReports();
    const task = addTask('Việc');
    const stage = addTask('Giai đoạn', { parentId: task });
    // The custom status rests on a basic one that differs from the draft, so choosing it could be
    // told twice. The log is expected to name it once, by the custom name.
    const name = { workspaceId, name: 'Đã nộp', color: 'blue', baseStatus: 'submitted' } as const;
    const customStatusId = documentStatuses.create(name).id;
    const { id } = documents.create({ workspaceId, title: 'Đơn' });
    setClock('2024-03-11T09:00');
    documents.update({ id, customStatusId });
    setStatus(stage, 'done');
    focus('2024-03-11T09:00', stage);
    // A day later than everything else, so it heads the log, which runs from the newest entry to
    // the oldest.
    focus('2024-03-12T09:00', null);
    addTask('Việc mới');

    const { items, hasMore, isTruncated } = reports.log({ ...march, limit: 5, offset: 0 });
    const from = { workspaceName: 'Công ty' };
    const moment = Date.parse('2024-03-11T09:00');
    const until = moment + HOUR_MS;
    // The four entries at nine o'clock on the 11th show the order of kinds within one moment:
    // document, done, focus, created.
    expect(items).toEqual([
      {
        ...from,
        kind: 'focus',
        at: moment + DAY_MS,
        until: until + DAY_MS,
        focusedMs: HOUR_MS,
        title: null,
        parentTitle: null,
      },
      { ...from, kind: 'document', at: moment, action: 'custom_status', newValue: 'Đã nộp', title: 'Đơn' },
      { ...from, kind: 'done', at: moment, title: 'Giai đoạn', parentTitle: 'Việc' },
      {
        ...from,
        kind: 'focus',
        at: moment,
        until,
        focusedMs: HOUR_MS,
        title: 'Giai đoạn',
        parentTitle: 'Việc',
      },
      { ...from, kind: 'created', at: moment, title: 'Việc mới', parentTitle: null },
    ]);
    expect([hasMore, isTruncated]).toEqual([true, false]);
    const rest = reports.log({ ...march, limit: 5, offset: 5 });
    // The three creations of 10 March share a moment as well: the document comes first, then the
    // tasks with the later one ahead.
    expect(rest.items.map(({ title }) => title)).toEqual(['Đơn', 'Giai đoạn', 'Việc']);
    expect(rest.items[0]).toMatchObject({ action: 'created', newValue: null });
    expect(rest.hasMore).toBe(false);
    // There are eight entries, so an offset of 8 lands just past the end and gives an empty page,
    // not an error.
    expect(reports.log({ ...march, limit: 5, offset: 8 }).items).toEqual([]);
  });

  it('tells the status that a document has once it leaves one of its workspace', () => {
    const { reports, documents, documentStatuses, workspaceId, setClock } = openReports();
    const name = { workspaceId, name: 'Chờ ký', color: 'blue', baseStatus: 'draft' } as const;
    const customStatusId = documentStatuses.create(name).id;
    setClock('2024-03-11T09:00');
    const { id } = documents.create({ workspaceId, title: 'Đơn', customStatusId });
    // Covers a step from the custom status to its own basic one, back again, and on to basic ones.
    // The first must be told although the basic status is draft before and after.
    const steps = [
      { status: 'draft' },
      { customStatusId },
      { status: 'submitted' },
      { status: 'approved' },
    ] as const;
    for (const [index, step] of steps.entries()) {
      // The index is the second digit of the hour, so the steps happen at 10:00, 11:00, 12:00 and
      // 13:00, an hour apart, and their order is certain.
      setClock(`2024-03-11T1${index}:00`);
      documents.update({ id, ...step });
    }
    const { items } = reports.log({ ...march, limit: 50, offset: 0 });
    // An entry of another kind would give false and fail the comparison. The null at the end is
    // the creation, which has no new value.
    expect(items.map((entry) => entry.kind === 'document' && entry.newValue)).toEqual([
      'approved',
      'submitted',
      'Chờ ký',
      'draft',
      null,
    ]);
  });

  it('ends after 2000 entries', () => {
    const { reports, focus, db, addTask, setClock } = openReports();
    db.transaction(() => {
      // 2001 sessions and the later task make 2002 entries, two more than the log gives out.
      for (let index = 0; index < 2001; index++) focus('2024-03-11T09:00', null);
    })();
    setClock('2024-03-11T10:00');
    addTask('Mới nhất');
    // What is cut off is the oldest end, so the newest entry stays at the top.
    expect(reports.log({ ...march, limit: 50, offset: 0 }).items[0]).toMatchObject({ title: 'Mới nhất' });
    // Just 10 of the 50 asked for remain before the limit. This last page has nothing after it and
    // is the one that tells of the cut; an earlier page reports that more follows instead.
    const { items, hasMore, isTruncated } = reports.log({ ...march, limit: 50, offset: 1990 });
    expect(items).toHaveLength(10);
    expect([hasMore, isTruncated]).toEqual([false, true]);
    expect(reports.log({ ...march, limit: 50, offset: 100 })).toMatchObject({
      hasMore: true,
      isTruncated: false,
    });
  });
});

it('gathers everything known of one task', () => {
  const { reports, documents, workspaceId, addTask, setStatus, focus, tasks, workspaces, setClock } =
    openReports();
  const id = addTask('Việc', { dueDate: addDays('2024-03-10', -1), startDate: '2024-03-01' });
  const stage = addTask('Giai đoạn', { parentId: id });
  focus('2024-03-02T09:00', stage);
  // A task report has no period: this session from January counts along with the one in March.
  focus('2024-01-02T09:00', id);
  // Created before the other document but dated a day later, so the expected order shows that the
  // date decides.
  documents.create({ workspaceId, title: 'Đơn', taskId: stage, documentDate: '2024-03-02' });
  documents.create({ workspaceId, title: 'Thư', taskId: id, documentDate: '2024-03-01' });
  setClock('2024-03-11T09:00');
  setStatus(stage, 'done');

  const report = reports.task({ id });
  // Its only stage is done, which makes the progress 1, yet the task itself is still open after
  // its due date of 9 March and so remains overdue.
  expect(report.task).toMatchObject({ isOverdue: true, progress: 1, sessions: 2, parentTitle: null });
  expect(report.task).not.toHaveProperty('workspaceId');
  // Sessions run from the oldest to the newest. A null step title means that the entry belongs to
  // the task itself and not to one of its stages.
  expect(report.sessions.map(({ stepTitle }) => stepTitle)).toEqual([null, 'Giai đoạn']);
  expect(report.changes.map(({ action, stepTitle }) => [action, stepTitle])).toEqual([
    ['created', null],
    ['created', 'Giai đoạn'],
    ['status', 'Giai đoạn'],
  ]);
  expect(report.documents.map(({ title, stepTitle }) => [title, stepTitle])).toEqual([
    ['Thư', null],
    ['Đơn', 'Giai đoạn'],
  ]);
  expect(report.isTruncated).toBe(false);

  const ofStage = reports.task({ id: stage });
  // The stage has its own hour alone, without the one booked on its parent.
  expect(ofStage.task).toMatchObject({ parentTitle: 'Việc', subtasks: [], focusMs: HOUR_MS });
  // Seen from its own report, the stage is the subject, so its changes name no step.
  expect(ofStage.changes.every(({ stepTitle }) => stepTitle === null)).toBe(true);
  tasks.remove({ id: stage });
  expect(() => reports.task({ id: stage })).toThrow('task not found');
  // The task was never removed itself; losing its workspace is enough to make it not found.
  workspaces.remove({ id: workspaceId });
  expect(() => reports.task({ id })).toThrow('task not found');
});
