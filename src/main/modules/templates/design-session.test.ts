/*
 * Drives the designer of templates through its public calls and checks two states against each
 * other: the saved template, and the draft of file and fields that edits build on top of it. Most
 * tests start from `openDesign`, whose `call` is spread into each request with another edit or
 * other values. Edits, undo and redo change the draft alone; a save turns it into a version, and
 * discarding drops it. The later tests cover refused, failing and simultaneous calls, and Word
 * files.
 */
import { readdirSync } from 'node:fs';
import type { TemplateField } from '@qor/core/template-fields';
import { textsOf } from '@qor/office/docx/test-file';
import { expect, test, vi } from 'vitest';
import { sheetEdit } from '../../../shared/contract/sheet-edit';
import { wordEdit } from '../../../shared/contract/word-edit';
import { field, letter, openTestTemplates, workbook } from './test-templates';

/**
 * The second sheet holds nothing, but a field is placed on its B3, so that a row edit on the first
 * sheet can be seen to leave it alone.
 */
const FORM = workbook({ Phiếu: { A1: 'Phiếu chi', A2: 'Người nhận', A3: 'Số tiền' }, Bìa: {} });
/**
 * Shifts what stands on the edited sheet down by one: a field in B2 goes to B3.
 */
const ROW_ON_TOP = sheetEdit.parse({ kind: 'insertRows', row: 1, isAbove: true });

/**
 * The name differs from the saved 'Phiếu chi', which tells the values of a draft from those of the
 * template.
 */
const valuesOf = (fields: TemplateField[]) => ({
  name: 'Phiếu mới',
  typeId: null,
  isActive: true,
  fields,
  sheetSettings: {},
});
/**
 * Gives the cells without their sheets: of the three fields in `openDesign`, the last B3 is the
 * one on 'Bìa'.
 */
const places = ({ fields }: { fields: TemplateField[] }) => fields.map(({ cell }) => cell);

/**
 * The fields in `call` are those before any edit. A test that edits twice passes on the moved
 * fields itself, since an edit takes its fields from the caller.
 */
async function openDesign() {
  const office = openTestTemplates();
  const template = await office.add(FORM, [field('B2'), field('B3'), field('B3', { sheet: 'Bìa' })]);
  const { id, fields } = template;
  return { ...office, id, template, call: { id, sheet: 'Phiếu', values: valuesOf(fields) } };
}

test('edits move the fields of their sheet, and undo brings back file and fields together', async () => {
  const { templates, id, call } = await openDesign();
  const inserted = await templates.edit({ ...call, edit: ROW_ON_TOP });
  expect(places(inserted)).toEqual(['B3', 'B4', 'B3']);
  // After the insertion row 3 holds the first field, which loses its place with the row. The
  // second moves back from B4 to B3, and the field on the other sheet stays.
  const edit = sheetEdit.parse({ kind: 'deleteRows', row: 3 });
  expect(places(await templates.edit({ ...call, edit, values: valuesOf(inserted.fields) }))).toEqual([
    '',
    'B3',
    'B3',
  ]);

  // The revision goes on counting: two edits and one undo make 3, not a return to 1.
  expect(await templates.undo({ id })).toMatchObject({ fields: inserted.fields, canRedo: true, revision: 3 });
  const texts = async (isDraft: boolean) => {
    const preview = await templates.preview({ id, isDraft });
    return preview.kind === 'grid' && preview.cells.map(({ ref }) => ref);
  };
  // The draft still has the inserted row after the undo of the deletion, so its three texts begin
  // at A2, while the saved file has them from A1.
  expect([await texts(true), await texts(false)]).toEqual([
    ['A2', 'A3', 'A4'],
    ['A1', 'A2', 'A3'],
  ]);
  expect(await templates.design({ id })).toMatchObject({
    name: 'Phiếu mới',
    fields: inserted.fields,
    isDirty: true,
  });
  // Read without the draft, the template has its old name and the places from before the edits.
  expect(await templates.get({ id })).toMatchObject({ name: 'Phiếu chi', fields: call.values.fields });

  expect(templates.hasUnsaved).toBe(true);
  await templates.discardDesign({ id });
  expect(await templates.design({ id })).toMatchObject({ name: 'Phiếu chi', isDirty: false, revision: 0 });
  expect(templates.hasUnsaved).toBe(false);
});

test('undo and redo leave what was typed since, and point no field at another place', async () => {
  const { templates, id, call } = await openDesign();
  const [first, ...others] = (await templates.edit({ ...call, edit: ROW_ON_TOP })).fields;
  // A1 lies in the row that was just inserted and C4 below it, so taking the insertion back treats
  // the two differently.
  const fields = [{ ...first!, label: 'Mới' }, ...others, field('A1'), field('C4')];
  const edit = sheetEdit.parse({ kind: 'setCell', cell: 'A9', value: 'x' });
  await templates.edit({ ...call, edit, values: valuesOf(fields) });
  // The first undo takes back the text in A9, which moved no field, so all fields remain, with the
  // new label.
  expect((await templates.undo({ id })).fields).toEqual(fields);
  const undone = await templates.undo({ id });
  expect(undone.fields[0]!.label).toBe('Mới');
  // What stands in a row that is gone has to be placed again.
  expect(places(undone)).toEqual(['B2', 'B3', 'B3', '', 'C3']);
  // Redoing the insertion also gives back A1, the place that the undo had emptied.
  expect(places(await templates.redo({ id }))).toEqual(places({ fields }));
});

test('the preview has rows as tall as their text with its accents, where the file leaves that open', async () => {
  const { templates, id, call } = await openDesign();
  const edits = [
    { kind: 'setCell', cell: 'A1', value: 'một\nhai\nba' },
    { kind: 'format', range: 'A2', font: { size: 20 } },
  ];
  for (const edit of edits) await templates.edit({ ...call, edit: sheetEdit.parse(edit) });
  const preview = await templates.preview({ id, isDraft: true });
  // Anything but a grid gives an empty list, and the expectation below fails on it.
  const [lines = 0, title = 0, plain] = preview.kind === 'grid' ? preview.rows : [];
  // Three lines need more than 33 and the text of size 20 more than 24, while the untouched third
  // row keeps 15.
  expect([lines > 3 * 11, title > 24, plain]).toEqual([true, true, 15]);
});

test('nobody is asked to save the design of a template that a paired computer has removed', async () => {
  const { templates, db, id, call } = await openDesign();
  await templates.edit({ ...call, edit: ROW_ON_TOP });
  // Set in the table directly, past the calls of `templates`. The draft outlives this, which is
  // why restoring the template makes it unsaved again.
  db.prepare('UPDATE document_templates SET deleted_at = 1').run();
  expect(templates.hasUnsaved).toBe(false);
  templates.restore({ id });
  expect(templates.hasUnsaved).toBe(true);
});

test('an edit that is refused leaves nothing behind', async () => {
  const { templates, id, call } = await openDesign();
  // No sheet has this name, so the edit throws before the draft takes over the values sent with
  // it.
  await expect(templates.edit({ ...call, sheet: 'Mất', edit: ROW_ON_TOP })).rejects.toMatchObject({
    code: 'SHEET_EDIT',
  });
  const edit = wordEdit.parse({ kind: 'setText', paragraph: 1, value: 'x' });
  await expect(templates.editWord({ ...call, edit })).rejects.toThrow('The template is of another kind');
  expect(await templates.design({ id })).toMatchObject({ isDirty: false, canUndo: false, revision: 0 });
});

test('edits sent at once are saved as one version, and values alone as none', async () => {
  const { templates, id, call, template, cellsOf } = await openDesign();
  // Only values are kept here, without a change to the file, so the save that follows adds no
  // version to the one from the import.
  await templates.keepDesign(call);
  await templates.save(call);
  expect(templates.versions({ id })).toHaveLength(1);

  const values = valuesOf([field('B4')]);
  const edit = () => templates.edit({ ...call, edit: ROW_ON_TOP });
  // None of the three is awaited before the next is sent. They take turns in this order, so the
  // save finds both inserted rows, and the title has moved from A1 to A3.
  await Promise.all([edit(), edit(), templates.save({ id, values })]);
  const saved = await templates.design({ id });
  expect(saved).toMatchObject({ ...values, isDirty: false, fileName: 'Phiếu chi.xlsx' });
  expect(await cellsOf(saved.workbookFileId)).toMatchObject({ A3: 'Phiếu chi' });
  expect(templates.versions({ id })).toHaveLength(2);

  // Going back to the first file also brings back its three fields in place of the single B4.
  await templates.restoreVersion({ id, fileId: template.workbookFileId });
  expect((await templates.get({ id })).fields).toEqual(template.fields);
});

test('marks that were typed into the file become fields when it is saved, unless a field stands there', async () => {
  const { templates, id, call } = await openDesign();
  const values = valuesOf([...call.values.fields, field('D4')]);
  // D4 has a field among the values already, so its mark adds none. D5 has none, and its field
  // takes the words between the braces as token.
  for (const [cell, value] of Object.entries({ D4: '{{chỗ này}}', D5: 'Gửi {{nơi nhận}}' })) {
    await templates.edit({ ...call, values, edit: sheetEdit.parse({ kind: 'setCell', cell, value }) });
  }
  await templates.save({ id, values });
  const { fields, problems } = await templates.get({ id });
  expect(fields.slice(values.fields.length)).toMatchObject([{ cell: 'D5', token: 'nơi nhận' }]);
  expect(problems).toEqual({});
});

test('a save that fails stores nothing and keeps the draft', async () => {
  const { templates, id, call, paths } = await openDesign();
  await templates.edit({ ...call, edit: ROW_ON_TOP });
  // The id of a template is not that of a document type, so the save fails at its values, when
  // there is already a file to store.
  await expect(templates.save({ id, values: { ...call.values, typeId: id } })).rejects.toThrow(
    'document_types not found',
  );
  expect(await templates.design({ id })).toMatchObject({ isDirty: true, canUndo: true });
  // One version and one file on disk are those of the import.
  expect([templates.versions({ id }).length, readdirSync(paths.files).length]).toEqual([1, 1]);
});

test('a save that waited while the file was switched does not overwrite that', async () => {
  const { templates, id, call, template, chosen, fileStore } = await openDesign();
  await templates.replaceFile({ id }, chosen('Mới.xlsx', FORM));
  await templates.edit({ ...call, edit: ROW_ON_TOP });
  const addContent = fileStore.addContent.bind(fileStore);
  // Restores the first version in the middle of the save, after it has read the template and
  // before it switches the file. The real `addContent` then goes on.
  vi.spyOn(fileStore, 'addContent').mockImplementationOnce(async (...file) => {
    await templates.restoreVersion({ id, fileId: template.workbookFileId });
    return addContent(...file);
  });
  await expect(templates.save(call)).rejects.toThrow('The template was changed meanwhile');
  expect((await templates.get({ id })).workbookFileId).toBe(template.workbookFileId);
});

test('the places of a Word template follow their paragraphs', async () => {
  const { templates, add, fileStore } = openTestTemplates();
  const { id, fields } = await add(letter('Tiêu đề', '{{a}}', '{{b}}'));
  const edit = wordEdit.parse({ kind: 'deleteParagraphs', paragraphs: [2] });
  const edited = await templates.editWord({ id, edit, values: valuesOf(fields) });
  // Paragraph 2 held the first mark, whose field is left without a place; the second moves up from
  // P3 to P2.
  expect(places(edited)).toEqual(['', 'P2']);
  await templates.save({ id, values: valuesOf(edited.fields) });
  expect(textsOf(await fileStore.read(templates.exportFile(id).fileId))).toEqual(['Tiêu đề', '{{b}}']);
  expect(await templates.preview({ id })).toMatchObject({
    kind: 'pages',
    name: 'Word',
    paragraphs: [{}, {}],
  });
});
