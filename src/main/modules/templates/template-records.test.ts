/*
 * Checks what a template tells when it is read, after the things it refers to have changed: sheets
 * and cells of its file, choice lists, document types, its workspace and its own stored columns.
 * Templates are made with `add`, the other records are then changed or removed through their own
 * services, and the template is read again. The expected result is a template that can still be
 * read and saved.
 */
import { expect, test } from 'vitest';
import { field, openTestTemplates, workbook } from './test-templates';

/**
 * C1 holds a formula, and `Bìa` is a sheet without cells that must be listed all the same.
 */
const FORM = workbook({ Phiếu: { A1: 'Phòng ban', C1: '=A1' }, Bìa: {} });

test('a template tells its sheets, and the fields whose cells take no value', async () => {
  const { add } = openTestTemplates();
  const fields = [field('B1'), field('C1'), field(''), field('A1', { sheet: 'Mất' })];
  const template = await add(FORM, fields);
  expect(template.sheets.map(({ name }) => name)).toEqual(['Phiếu', 'Bìa']);
  // B1 can be filled. The field without a cell is no problem either: it just has no place yet.
  expect(template.problems).toEqual({ [fields[1]!.id]: 'formula', [fields[3]!.id]: 'sheet' });
});

test('a field offers what its list holds now, and keeps that when the list is removed', async () => {
  const { templates, add, choiceLists, workspaceId } = openTestTemplates();
  const { id: listId } = choiceLists.create({ workspaceId, name: 'Phòng', items: ['Kế toán'] });
  const { id } = await add(FORM, [field('B1', { type: 'choice', listId })]);
  // The template is not saved after this, so the new item can only come from reading the list
  // again.
  choiceLists.addItem({ id: listId, item: 'Nhân sự' });
  expect((await templates.get({ id })).fields).toMatchObject([{ listId, options: ['Kế toán', 'Nhân sự'] }]);
  choiceLists.remove({ id: listId });
  const kept = await templates.get({ id });
  // The field lets go of the list but keeps both items, the later one too, so there is still
  // something to choose and the template stays ready.
  expect(kept).toMatchObject({ isReady: true, fields: [{ listId: null, options: ['Kế toán', 'Nhân sự'] }] });
});

test('a removed document type stops no later save, and a type of another workspace is refused', async () => {
  const { templates, add, documentTypes, workspaces, workspaceId } = openTestTemplates();
  const { id } = await add(FORM);
  const { id: typeId } = documentTypes.create({ workspaceId, name: 'Phiếu', color: 'blue' });
  // The type is named twice, by the template and by a sheet, and both places have to be cleared.
  const sheetSettings = { Phiếu: { isUsed: true, title: '', typeId } };
  const values = { name: 'Phiếu', isActive: true, fields: [], typeId, sheetSettings };
  await templates.save({ id, values });
  // The draft names the type as well, and `design` is expected to clear it there.
  await templates.keepDesign({ id, values });
  documentTypes.remove({ id: typeId });

  const cleared = { typeId: null, sheetSettings: { Phiếu: { typeId: null } } };
  expect(await templates.get({ id })).toMatchObject(cleared);
  const design = await templates.design({ id });
  expect(design).toMatchObject(cleared);
  // Sends back what `design` answered, as an editor would. With the old id the save would be
  // refused, as the `update` below is.
  await templates.save({
    id,
    values: { ...values, typeId: design.typeId, sheetSettings: design.sheetSettings },
  });
  expect(() => templates.update({ id, sheetSettings })).toThrow('document_types not found');

  const other = workspaces.create({ name: 'Dự án', kind: 'project', color: 'teal' });
  // This type exists, so the refusal comes from its workspace alone.
  const foreign = documentTypes.create({ workspaceId: other.id, name: 'Lạ', color: 'blue' });
  expect(() => templates.update({ id, typeId: foreign.id })).toThrow(
    'The record belongs to another workspace',
  );
});

test('a removed template comes back while its workspace lives', async () => {
  const { templates, add, workspaces, workspaceId } = openTestTemplates();
  const { id } = await add(FORM);
  // A template that was not removed counts as not found here.
  expect(() => templates.restore({ id })).toThrow('template not found');
  templates.remove({ id });
  await expect(templates.get({ id })).rejects.toThrow('template not found');
  templates.restore({ id });
  expect(templates.list({ workspaceId })).toHaveLength(1);
  workspaces.remove({ id: workspaceId });
  // The error names the workspace, so the template was found among the removed ones: it went
  // together with its workspace.
  expect(() => templates.restore({ id })).toThrow('workspaces not found');
});

test('columns that cannot be read leave a template without fields, not a library without templates', async () => {
  const { templates, add, db, workspaceId } = openTestTemplates();
  await add(FORM, [field('B1')]);
  // Three kinds of damage: text that is no JSON, JSON that is no list, and a list where settings
  // belong. Each column falls back on its own.
  db.prepare("UPDATE document_templates SET fields = '[{', warnings = '7', sheet_settings = '[1]'").run();
  expect(templates.list({ workspaceId })).toMatchObject([
    { fieldCount: 0, isReady: false, warnings: [], sheetSettings: {} },
  ]);
});
