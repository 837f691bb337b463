/*
 * Runs the label services together on an office that is opened anew for each test. The office
 * itself serves as their dependencies, since it has the database and the clock. Results are read
 * back through the workspace details and the services, or straight from the tables where versions
 * and removed rows matter.
 */
import type { Color } from '@qor/core/colors';
import { ErrorCode } from '@qor/core/errors';
import { beforeEach, describe, expect, it } from 'vitest';
import { insertRecord } from '../../database/records';
import { type Office, openOffice } from '../tasks/test-office';
import { ChoiceListService } from './choice-list-service';
import { ClassificationOptionService } from './classification-option-service';
import { ClassificationService } from './classification-service';
import { DocumentStatusService } from './document-status-service';
import { DocumentTypeService } from './document-type-service';
import { TagService } from './tag-service';

const color: Color = 'blue';
/**
 * Checks the code and the message together, so another error, such as one for a missing record,
 * does not pass for a taken name.
 */
const taken = expect.objectContaining({ code: ErrorCode.CONFLICT, message: 'This name is already used' });

let office: Office;
let workspaceId: string;
beforeEach(() => {
  office = openOffice();
  workspaceId = office.workspaceId;
});

const details = () => office.workspaces.details({ id: workspaceId });
/**
 * Reads the raw row with its column names in snake case, also when it is removed, which the lists
 * of the services would leave out.
 */
const rowOf = (table: string, id: string) =>
  office.db.prepare<Record<string, unknown>>(`SELECT * FROM ${table} WHERE id = ?`).get(id)!;

describe('the name of a label', () => {
  it('is free again once nobody in its workspace has it, however it is typed', () => {
    const tags = new TagService(office);
    const { id } = tags.create({ workspaceId, name: 'Kế toán', color });
    // The first differs in capitals, the second has its accents split off as separate characters.
    // Both end in the same key, since nameKey composes first and then lowers the case.
    for (const name of ['KẾ TOÁN', 'kế toán'.normalize('NFD')]) {
      expect(() => tags.create({ workspaceId, name, color })).toThrow(taken);
    }
    // The new spelling has the key that this very tag holds. It passes because the search for a
    // taken name leaves out the row being changed.
    tags.update({ id, name: 'KẾ TOÁN' });
    expect(details().tags).toEqual([{ id, name: 'KẾ TOÁN', color }]);
    const other = tags.create({ workspaceId, name: 'Thuế', color });
    expect(() => tags.update({ id: other.id, name: 'kế toán' })).toThrow(taken);

    const [personal] = office.workspaces.list();
    // The tag in the first workspace is still live here, so this passes only because names are
    // compared within one owner.
    tags.create({ workspaceId: personal!.id, name: 'Kế toán', color });
    tags.remove({ id });
    tags.create({ workspaceId, name: 'Kế toán', color });
    // An update without a name skips the search for a taken one, but it still needs a live row.
    expect(() => tags.update({ id })).toThrow('tags not found');
  });

  it('of an option is free in every other classification', () => {
    const options = new ClassificationOptionService(office);
    const [client, field] = ['Khách hàng', 'Mảng việc'].map(
      (name) => new ClassificationService(office).create({ workspaceId, name }).id,
    );
    for (const classificationId of [client!, field!])
      options.create({ classificationId, name: 'Khác', color });
    // The same key within the same classification is taken, though both classifications could have
    // the name once.
    expect(() => options.create({ classificationId: client!, name: 'khác', color })).toThrow(taken);
    expect(details().classifications).toMatchObject([
      { name: 'Khách hàng', options: [{ name: 'Khác' }] },
      { name: 'Mảng việc', options: [{ name: 'Khác' }] },
    ]);
  });
});

describe('a removed label', () => {
  it('leaves its tasks; only a choice that is gone counts as a change of the task', () => {
    const tag = new TagService(office).create({ workspaceId, name: 'Gấp', color });
    const classifications = new ClassificationService(office);
    const options = new ClassificationOptionService(office);
    const { id: classificationId } = classifications.create({ workspaceId, name: 'Khách hàng' });
    const [one, other] = ['A', 'B'].map((name) => options.create({ classificationId, name, color }).id);
    const task = (optionId: string) =>
      office.tasks.create({
        workspaceId,
        title: 'Thu phí',
        tagIds: [tag.id],
        classify: [{ classificationId, optionId }],
      }).id;
    // Both tasks share the tag but differ in their option, so the versions show which removal
    // reached which task.
    const [first, second] = [task(one!), task(other!)];
    const versions = () => [first, second].map((id) => rowOf('tasks', id).version);

    new TagService(office).remove({ id: tag.id });
    // Removing a tag deletes its links and leaves the task rows as they were.
    expect(versions()).toEqual([1, 1]);
    options.remove({ id: one! });
    // Only the first task had this option.
    expect(versions()).toEqual([2, 1]);
    classifications.remove({ id: classificationId });
    // The first task has no choice left by now, so removing the classification reaches the second
    // alone.
    expect(versions()).toEqual([2, 2]);
    expect(office.tasks.get({ id: second })).toMatchObject({ tags: [], options: [] });
    // This option was never removed by itself; it went with its classification.
    expect(() => options.update({ id: other!, name: 'C' })).toThrow('classification_options not found');
  });

  it('leaves documents and templates, removed ones too', () => {
    const types = new DocumentTypeService(office);
    const statuses = new DocumentStatusService(office);
    const { id: typeId } = types.create({ workspaceId, name: 'Giấy mời', color });
    const status = { workspaceId, name: 'Chờ ký', color, baseStatus: 'pending' } as const;
    const { id: customStatusId } = statuses.create(status);
    // With deletedAt set, the document is already removed before its type and status are.
    const values = { workspaceId, typeId, customStatusId, title: 'Mời họp', searchText: '', deletedAt: 5 };
    const document = insertRecord(
      office.db,
      'documents',
      { ...values, status: 'pending', documentDate: '2026-03-10' },
      1,
    );
    const template = insertRecord(
      office.db,
      'document_templates',
      { workspaceId, typeId, name: 'Mẫu', sourceKind: 'excel', workbookFileId: 'f' },
      1,
    );
    // The two removals write to the document one after the other: version 1 becomes 2 with the
    // type and 3 with the status. Its fixed status stays pending.
    types.remove({ id: typeId });
    statuses.remove({ id: customStatusId });
    expect(rowOf('documents', document)).toMatchObject({
      type_id: null,
      custom_status_id: null,
      status: 'pending',
      version: 3,
    });
    // The template has a type but no custom status, so only one of the removals raises its
    // version.
    expect(rowOf('document_templates', template)).toMatchObject({ type_id: null, version: 2 });
  });
});

describe('a choice list', () => {
  it('holds each item once, in the spelling in which it first came', () => {
    const lists = new ChoiceListService(office);
    const { id } = lists.create({ workspaceId, name: 'Phòng ban', items: ['A', 'b', 'a', 'B'] });
    const read = () => lists.list({ workspaceId });
    expect(read()).toEqual([{ id, name: 'Phòng ban', items: ['A', 'b'] }]);
    lists.addItem({ id, item: 'Kho' });
    // This has the key of 'Kho', so nothing is written: version 2 comes from the first addItem
    // alone.
    lists.addItem({ id, item: 'KHO' });
    expect(read()[0]!.items).toEqual(['A', 'b', 'Kho']);
    expect(rowOf('choice_lists', id).version).toBe(2);
  });

  it('is full at 200 items', () => {
    const lists = new ChoiceListService(office);
    // The items are numbered 0 to 199. 'MỤC 7' below matches one of them and is accepted, while
    // 'Mục 200' would be the 201st.
    const items = Array.from({ length: 200 }, (_, index) => `Mục ${index}`);
    const { id } = lists.create({ workspaceId, name: 'Dài', items });
    lists.addItem({ id, item: 'MỤC 7' });
    expect(() => lists.addItem({ id, item: 'Mục 200' })).toThrow('The list is full');
  });
});
