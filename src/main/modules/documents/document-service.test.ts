/*
 * Checks the document service against a test office with a clock that stands still until a test
 * sets it. The tests follow a document from creation through changes of status, references,
 * removal and return. Most look at two things together: the record as it reads afterwards and the
 * history entries the step left. Dates get special care, since a day can be typed by the user or
 * brought by a status.
 */
import { expect, it } from 'vitest';
import { openTestOffice } from '../test-office';
import { DocumentRepository } from './document-repository';
import { DocumentService } from './document-service';

/**
 * Opens a new office for each call, so tests share no records. The clock begins at 2024-03-15, the
 * day that statuses bring unless a test moves it.
 */
const openDocuments = () => {
  const office = openTestOffice('2024-03-15T10:00');
  const { documents, documentStatuses, workspaceId } = office;
  // The given fields are spread last and can replace the title or the workspace.
  const create = (fields: object = {}) => documents.create({ workspaceId, title: 'Tờ trình', ...fields }).id;
  const name = (text: string, baseStatus: 'submitted' | 'approved') =>
    documentStatuses.create({ workspaceId, name: text, color: 'blue', baseStatus }).id;
  // The newest action comes first, so 'created' stands at the end of the expected lists.
  const actions = (id: string) => documents.history({ id }).map(({ action }) => action);
  return { ...office, create, name, actions };
};

it('begins as a draft of today with one entry of history', () => {
  const { documents, create } = openDocuments();
  const id = create();
  // No status was given, so the draft brings neither a day of submission nor one of completion;
  // only the document date falls back to today.
  expect(documents.get({ id })).toMatchObject({
    status: 'draft',
    documentDate: '2024-03-15',
    submittedOn: null,
    completedOn: null,
    expiresOn: null,
    statusTrail: [],
  });
  expect(documents.history({ id })).toMatchObject([
    { action: 'created', oldValue: null, newValue: 'Tờ trình' },
  ]);
});

// A status can bring a day, keep one or drop one: the draft loses the completion day it was given,
// while the archived document keeps its own and would not get one by itself.
it.each([
  [{ status: 'approved' }, { submittedOn: null, completedOn: '2024-03-15' }],
  [{ status: 'submitted' }, { submittedOn: '2024-03-15', completedOn: null }],
  [
    { status: 'draft', completedOn: '2024-03-01' },
    { submittedOn: null, completedOn: null },
  ],
  [
    { status: 'archived', completedOn: '2024-03-01' },
    { submittedOn: null, completedOn: '2024-03-01' },
  ],
])('dates a new document by its status: %j', (fields, dates) => {
  const { documents, create } = openDocuments();
  expect(documents.get({ id: create(fields) })).toMatchObject(dates);
});

it('moves the dates with the status, unless they are given', () => {
  const { documents, create, setClock } = openDocuments();
  const id = create({ status: 'submitted' });
  setClock('2024-03-20T10:00');
  // The clock says the 20th, but the typed 18th wins over the day that the status would bring.
  documents.update({ id, status: 'approved', completedOn: '2024-03-18' });
  expect(documents.get({ id })).toMatchObject({ submittedOn: '2024-03-15', completedOn: '2024-03-18' });
  // Naming the present status again is no change of status, so the completion day is not set anew
  // to the 20th.
  documents.update({ id, title: 'Tờ trình 2', status: 'approved' });
  expect(documents.get({ id }).completedOn).toBe('2024-03-18');
  documents.update({ id, status: 'reviewing' });
  // Two real changes make four statuses in the trail; the repeated 'approved' added none.
  expect(documents.get({ id })).toMatchObject({
    completedOn: null,
    statusTrail: ['submitted', 'approved', 'approved', 'reviewing'],
  });
});

// Each row gives the fields at creation, the later change and the day that must be left after
// going back to pending. Only a day that a status brought may vanish.
it.each<[string, object, object, string | null]>([
  ['that a status brought', {}, { status: 'submitted' }, null],
  ['that the first status brought', { status: 'submitted' }, { title: 'Khác' }, null],
  ['that was typed with the status', {}, { status: 'submitted', submittedOn: '2024-03-11' }, '2024-03-11'],
  ['that was typed later', { status: 'submitted' }, { submittedOn: '2024-03-12' }, '2024-03-12'],
  ['that a draft had', { submittedOn: '2024-03-15' }, { status: 'submitted' }, '2024-03-15'],
])('goes back behind the submission with the day %s', (_, created, changes, kept) => {
  const { documents, create, setClock } = openDocuments();
  const id = create(created);
  // The day after creation, so that a day from the first status and one from a later change cannot
  // be mixed up.
  setClock('2024-03-16T10:00');
  documents.update({ id, ...changes });
  documents.update({ id, status: 'pending' });
  expect(documents.get({ id }).submittedOn).toBe(kept);
  setClock('2024-03-25T10:00');
  documents.update({ id, status: 'submitted' });
  // A day that was kept also survives the new submission; only an empty one is filled with the
  // 25th.
  expect(documents.get({ id }).submittedOn).toBe(kept ?? '2024-03-25');
});

it('tells a change of status by its name only', () => {
  const { documents, create, name, actions, setClock } = openDocuments();
  const id = create({ status: 'approved', submittedOn: '2024-03-01', completedOn: '2024-03-10' });
  const customStatusId = name('Đang trình Giám đốc', 'submitted');
  setClock('2024-03-16T10:00');
  // The named status stands for 'submitted' and overrules the 'draft' sent along with it.
  documents.update({ id, customStatusId, status: 'draft' });
  expect(documents.get({ id })).toMatchObject({
    status: 'submitted',
    customStatusName: 'Đang trình Giám đốc',
    submittedOn: '2024-03-01',
    completedOn: null,
    statusTrail: ['approved', 'submitted'],
  });
  // The fixed status changed as well and is in the trail, but the history shows only the name. The
  // submission day was kept and so has no entry.
  expect(actions(id)).toEqual(['custom_status', 'completed_on', 'created']);

  setClock('2024-03-17T10:00');
  // A fixed status on its own removes the name. Here both entries are shown.
  documents.update({ id, status: 'reviewing' });
  expect(documents.get({ id })).toMatchObject({ status: 'reviewing', customStatusId: null });
  expect(actions(id).slice(0, 2)).toEqual(['custom_status', 'status']);

  documents.update({ id, customStatusId });
  // Taking away only the name leaves the fixed status that it had brought.
  documents.update({ id, customStatusId: null });
  expect(documents.get({ id })).toMatchObject({ status: 'submitted', customStatusId: null });
});

it('records one change at one instant although the clock goes on', () => {
  const { create, name, actions, db } = openDocuments();
  const id = create();
  // Each reading gives the next millisecond, so two readings within one change would give two
  // instants.
  let time = Date.parse('2024-03-16T10:00');
  const now = () => time++;
  const repository = new DocumentRepository({ db, now });
  new DocumentService({ db, now, repository }).update({ id, customStatusId: name('Đã nộp', 'submitted') });
  // Had the entries got different instants, they could not be known as one change; a 'status'
  // entry must not appear beside the name.
  expect(actions(id)).toEqual(['custom_status', 'submitted_on', 'created']);
});

it('records what a document refers to by name, and only what changed', () => {
  const { documents, documentTypes, tasks, workspaceId, create } = openDocuments();
  const typeId = documentTypes.create({ workspaceId, name: 'Quyết định', color: 'rose' }).id;
  const first = tasks.create({ workspaceId, title: 'Việc đầu' }).id;
  const second = tasks.create({ workspaceId, title: 'Việc sau' }).id;
  const id = create({ taskId: first, notes: 'a' });
  // The reference to a removed task reads as null, which is why the later change of task tells
  // null as its old value and not 'Việc đầu'.
  tasks.remove({ id: first });
  expect(documents.get({ id })).toMatchObject({ taskId: null, taskTitle: null });

  // The title is the same as before and leaves no entry. The people do change, but they are not
  // among the fields that the history tracks.
  documents.update({
    id,
    title: 'Tờ trình',
    typeId,
    taskId: second,
    notes: 'b',
    people: 'Lan',
    number: '01',
  });
  const changes = documents
    .history({ id })
    .map(({ action, oldValue, newValue }) => [action, oldValue, newValue]);
  // Newest first turns the order of recording around: number, type, task and notes were recorded
  // in that order. Notes appear without values.
  expect(changes).toEqual([
    ['notes', null, null],
    ['task', null, 'Việc sau'],
    ['type', null, 'Quyết định'],
    ['number', '', '01'],
    ['created', null, 'Tờ trình'],
  ]);
});

it('refuses what belongs to another workspace or is gone, and writes nothing then', () => {
  const { documents, documentTypes, tasks, workspaces, workspaceId, create, actions } = openDocuments();
  const other = workspaces.create({ name: 'Khác', kind: 'project', color: 'teal' }).id;
  const typeId = documentTypes.create({ workspaceId: other, name: 'Loại', color: 'teal' }).id;
  const taskId = tasks.create({ workspaceId, title: 'Việc' }).id;
  tasks.remove({ id: taskId });
  const id = create();
  // A record of another workspace is invalid, while a removed one counts as not found.
  const foreign = expect.objectContaining({ code: 'VALIDATION' });
  const missing = expect.objectContaining({ code: 'NOT_FOUND' });
  expect(() => documents.update({ id, title: 'Khác', typeId })).toThrow(foreign);
  expect(() => documents.update({ id, title: 'Khác', taskId })).toThrow(missing);
  expect(() => create({ typeId })).toThrow(foreign);
  // The refused updates carried a new title too; neither it nor any entry may remain.
  expect(documents.get({ id }).title).toBe('Tờ trình');
  expect(actions(id)).toEqual(['created']);

  workspaces.remove({ id: workspaceId });
  expect(() => documents.get({ id })).toThrow('document not found');
  // The error names the workspace and not the document: the document was found among the deleted
  // ones, so it had gone with its workspace and cannot return without it.
  expect(() => documents.restore({ id })).toThrow('workspaces not found');
});

it('brings a removed document back', () => {
  const { documents, create, actions } = openDocuments();
  const id = create();
  documents.remove({ id });
  expect(documents.list({ sort: 'date', isAscending: false, limit: 10, offset: 0 }).items).toEqual([]);
  // Removing works on live documents only and restoring on deleted ones, so the second call of
  // either fails.
  expect(() => documents.remove({ id })).toThrow('document not found');
  documents.restore({ id });
  expect(() => documents.restore({ id })).toThrow('document not found');
  expect(documents.get({ id }).title).toBe('Tờ trình');
  // The two refused calls left no entry.
  expect(actions(id)).toEqual(['restored', 'deleted', 'created']);
});
