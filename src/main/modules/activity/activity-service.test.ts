/*
 * Runs the activity list against a test office whose clock the tests move by hand. The task and
 * document services write the histories through their ordinary calls, and the tests read them back
 * through `ActivityService`, mostly as `title: action` lines, so one comparison checks both order
 * and content. Entries carry the moment the clock shows, so `setClock` has to come before the
 * change it is to date.
 */
import { expect, it } from 'vitest';
import { openTestOffice } from '../test-office';
import { ActivityService } from './activity-service';

function openActivity() {
  const office = openTestOffice('2024-03-01T09:00');
  const { workspaceId, tasks, documents } = office;
  const activity = new ActivityService({ db: office.db });
  // The filter is spread after the default, so a test may set its own limit. The title is the one
  // the subject has now, whatever it was when the entry was written.
  const titles = (filter: object = {}) =>
    activity.list({ limit: 50, ...filter }).items.map(({ action, title }) => `${title}: ${action}`);
  return {
    ...office,
    activity,
    titles,
    addTask: (title: string, owner = workspaceId) => tasks.create({ workspaceId: owner, title }).id,
    addDocument: (title: string) => documents.create({ workspaceId, title }).id,
  };
}

it('tells the newest entries of tasks and documents, tasks first at one moment', () => {
  const { activity, titles, addTask, addDocument, setClock } = openActivity();
  addDocument('Tờ trình');
  addTask('Việc');
  setClock('2024-03-01T10:00');
  addDocument('Công văn');
  // 'Tờ trình' was added before 'Việc' at the same moment. The service reads tasks first and its
  // sort is stable, so the task leads.
  expect(titles()).toEqual(['Công văn: created', 'Việc: created', 'Tờ trình: created']);
  expect(activity.list({ limit: 3 }).hasMore).toBe(false);
  const { items, hasMore } = activity.list({ limit: 2 });
  expect(items).toHaveLength(2);
  expect(hasMore).toBe(true);
  expect(items[1]).toEqual({
    id: expect.any(String),
    subject: 'task',
    subjectId: expect.any(String),
    action: 'created',
    oldValue: null,
    newValue: 'Việc',
    createdAt: Date.parse('2024-03-01T09:00'),
    title: 'Việc',
    isDeleted: false,
    workspaceName: 'Công ty',
    workspaceColor: 'blue',
  });
});

it('filters by group, search, subject and day', () => {
  const { tasks, documents, documentStatuses, workspaceId, titles, addTask, addDocument, setClock } =
    openActivity();
  const taskId = addTask('Giảm giá 50%');
  const documentId = addDocument('Tờ trình đề nghị');
  setClock('2024-03-02T00:00');
  tasks.update({ id: taskId, title: 'Giảm giá 50% tháng 3' });
  const name = { workspaceId, name: 'Đã nộp', color: 'blue', baseStatus: 'submitted' } as const;
  // One update leaves two entries: the base status brings `submitted_on`, which counts as an edit,
  // and the custom status has an entry of its own.
  documents.update({ id: documentId, customStatusId: documentStatuses.create(name).id });
  tasks.remove({ id: taskId });

  expect(titles({ group: 'edited' })).toEqual([
    'Giảm giá 50% tháng 3: title',
    'Tờ trình đề nghị: submitted_on',
  ]);
  expect(titles({ group: 'status' })).toEqual(['Tờ trình đề nghị: custom_status']);
  expect(titles({ search: 'to trinh', group: 'created' })).toEqual(['Tờ trình đề nghị: created']);
  // Words match in any order and case, and inside a word: '0%' is found in '50%'. The entries of
  // the removed task still count.
  expect(titles({ search: '0% GIẢM', subject: 'task' })).toHaveLength(3);
  // The percent sign stands for itself. As a wildcard it would let '5%' match '50%'.
  expect(titles({ search: '5%' })).toEqual([]);
  // A period includes its last day whole, yet stops before the changes made at midnight of 2
  // March.
  const firstDay = { from: '2024-03-01', to: '2024-03-01' };
  expect(titles({ period: firstDay })).toEqual([
    'Giảm giá 50% tháng 3: created',
    'Tờ trình đề nghị: created',
  ]);
});

it('leaves out archived workspaces unless one is asked for, and removed ones always', () => {
  const { workspaces, addTask, titles } = openActivity();
  const other = workspaces.create({ name: 'Cũ', kind: 'project', color: 'teal' }).id;
  addTask('Việc cũ', other);
  workspaces.update({ id: other, isArchived: true });
  expect(titles()).toEqual([]);
  expect(titles({ workspaceId: other })).toEqual(['Việc cũ: created']);
  workspaces.remove({ id: other });
  expect(titles({ workspaceId: other })).toEqual([]);
});
