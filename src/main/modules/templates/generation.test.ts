/*
 * Checks how documents are made from workbook and Word templates, made again, previewed and
 * refused. Tests open their own set of services, add a template built in memory, and then read the
 * results back from the stored file, from the lists of files and documents, or from the database.
 * One form with a required field, a repeated money field and a field on a second sheet serves
 * several tests; the others build a small template for the one rule they check.
 */
import { readdirSync } from 'node:fs';
import { valuesSchema } from '@qor/core/template-fields';
import { textsOf } from '@qor/office/docx/test-file';
import { Workbook } from '@qor/office/xlsx/workbook';
import { expect, test } from 'vitest';
import { field, letter, openTestTemplates, workbook } from './test-templates';

/**
 * These three fields are shared by the tests that call openForm. Their ids serve as keys of the
 * entered values, so the same objects must go into the template and into the input.
 */
const receiver = field('B1', { isRequired: true });
const amount = field('B2', { type: 'money', isRepeated: true });
const cover = field('A1', { sheet: 'Bìa' });
const DOCUMENT = { title: 'Phiếu 12/2026', documentDate: '2026-03-05', extraRows: [] };

/**
 * The total in B3 sums just the one row of the repeated field, so an extra row shows whether the
 * formula moves and grows. The receiver holds characters that XML must escape, and the amount has
 * a dot between thousands, to be read as 1000.
 */
async function openForm() {
  const office = openTestTemplates();
  const form = workbook({ Phiếu: { A1: 'Người nhận', A3: 'Cộng', B3: '=SUM(B2:B2)' }, Bìa: {} });
  const { id } = await office.add(form, [receiver, amount, cover]);
  return {
    ...office,
    id,
    input: { ...DOCUMENT, id, values: { [receiver.id]: 'Lê <Thị> & Hà', [amount.id]: '1.000' } },
  };
}

test('a document is filed with its file, its type and what was entered for its sheets', async () => {
  const { templates, id, input, documents, documentFiles, documentTypes, workspaceId, cellsOf } =
    await openForm();
  const { id: typeId } = documentTypes.create({ workspaceId, name: 'Phiếu', color: 'blue' });
  // The type is set on the sheet and not on the template, so the document can get it only through
  // the sheets that are chosen.
  templates.update({ id, sheetSettings: { Phiếu: { isUsed: true, title: '', typeId } } });
  const extraRows = [{ [amount.id]: '2.500' }];
  // The cover field stands on a sheet that is not chosen below. Its value must be dropped before
  // storage, which is why the entered values are later compared with `input.values` and not with
  // `values`.
  const values = { ...input.values, [cover.id]: 'không dùng' };
  const { documentId, fileId } = await templates.generate({
    ...input,
    values,
    extraRows,
    sheets: ['Phiếu'],
    status: 'pending',
  });

  // One extra row is put in below row 2, so 2500 lands in B3, the total moves from B3 to B4, and
  // its range grows from B2:B2 to B2:B3.
  expect(await cellsOf(fileId)).toMatchObject({
    B1: 'Lê <Thị> & Hà',
    B2: '1000',
    B3: '2500',
    B4: '=SUM(B2:B3)',
  });
  expect(documents.get({ id: documentId })).toMatchObject({
    title: DOCUMENT.title,
    typeId,
    status: 'pending',
  });
  // The slash in the title cannot stand in a file name and becomes a hyphen, while the title of
  // the document keeps it.
  expect(documentFiles.list({ documentId })).toMatchObject([
    { fileName: 'Phiếu 12-2026.xlsx', isMade: true },
  ]);
  expect(templates.entered({ documentId })).toEqual({
    templateId: id,
    values: input.values,
    extraRows,
    sheets: ['Phiếu'],
  });
  expect(templates.list({ workspaceId })).toMatchObject([{ documentCount: 1 }]);
  documents.remove({ id: documentId });
  expect(templates.list({ workspaceId })).toMatchObject([{ documentCount: 0 }]);
});

// Three kinds of sheet are compared: one with a field, one whose formula shows the value of that
// field, and one with neither. Just the first is chosen, so whether the second comes along depends
// on the sheet settings alone.
test('documents of earlier templates keep the sheet that shows what is typed, those of new ones have it once it is ticked', async () => {
  const { templates, add, db, documentFiles, fileStore } = openTestTemplates();
  const asked = field('B1', { sheet: 'Nhập' });
  const sheets = { Nhập: { A1: 'Người nhận' }, 'Phiếu chi': { A1: '=Nhập!B1' }, 'Danh mục': { A1: 'kg' } };
  const { id, sheetSettings } = await add(workbook(sheets), [asked]);
  const input = { ...DOCUMENT, id, values: { [asked.id]: 'Mực' }, sheets: ['Nhập'] };
  // Makes the document, again if an id is given, and checks that the sheets left visible in the
  // file are the ones the template reports as used. The first file listed must also be the one
  // just made.
  async function seen(documentId?: string) {
    const made = await (documentId
      ? templates.regenerate({ ...input, documentId })
      : templates.generate(input));
    const [file] = documentFiles.list({ documentId: made.documentId });
    const workbook = Workbook.open(await fileStore.read(made.fileId));
    const ticked = (await templates.get({ id })).sheets.flatMap(({ name, isUsed }) => (isUsed ? name : []));
    const names = workbook.sheets.flatMap(({ name, isHidden }) => (isHidden ? [] : name));
    expect([names, file!.id]).toEqual([ticked, made.fileId]);
    return { names, ...made };
  }
  const setting = { title: '', typeId: null };
  const { names, documentId } = await seen();
  expect(names).toEqual(['Nhập']);
  templates.update({ id, sheetSettings: { ...sheetSettings, 'Phiếu chi': { ...setting, isUsed: true } } });
  expect((await seen(documentId)).names).toEqual(['Nhập', 'Phiếu chi']);

  // Empty settings stand for a template saved before sheets had any. With nothing said about the
  // second sheet, it is kept because it shows a typed value; the third sheet shows none and stays
  // out.
  db.prepare("UPDATE document_templates SET sheet_settings = '{}'").run();
  expect((await seen(documentId)).names).toEqual(['Nhập', 'Phiếu chi']);
  // An explicit false wins over the rule for empty settings, so the sheet goes although its
  // formula still shows the value.
  templates.update({ id, sheetSettings: { 'Phiếu chi': { ...setting, isUsed: false } } });
  expect((await seen()).names).toEqual(['Nhập']);
});

// Each change is laid over an input that would succeed. In the first case the required receiver is
// missing and the amount is wrong both in the first row and in an extra row, yet its id is
// expected once. The last case passes the checks of values and fails while the document is being
// filed.
test.each([
  [
    'wrong values, each field once',
    { values: { [amount.id]: 'x' }, extraRows: [{ [amount.id]: 'y' }] },
    { code: 'TEMPLATE_VALUES', details: { fields: [receiver.id, amount.id] } },
  ],
  ['sheets without fields', { sheets: ['Khác'] }, { message: 'The template has unfinished fields' }],
  ['a task that is gone', { taskId: receiver.id }, { code: 'NOT_FOUND' }],
])('%s leave no document and no file', async (_, change, failure) => {
  const { templates, input, db, paths } = await openForm();
  await expect(templates.generate({ ...input, ...change })).rejects.toMatchObject(failure);
  expect(db.prepare('SELECT id FROM documents').all()).toEqual([]);
  // The one file that remains is the workbook of the template itself, so a second one would be a
  // leftover of the failed attempt.
  expect(readdirSync(paths.files)).toHaveLength(1);
});

test('a document made again has the new file in place of the made one, beside those added by hand', async () => {
  const { templates, id, input, documents, documentFiles, write, add, cellsOf } = await openForm();
  const { documentId } = await templates.generate({ ...input, status: 'approved' });
  await documentFiles.add(documentId, write('Bản quét.pdf'));
  const files = () => documentFiles.list({ documentId }).map(({ fileName, isMade }) => [fileName, isMade]);

  // Taking a template out of use stops new documents only. Those already made from it can still be
  // made again, as the next steps show.
  templates.update({ id, isActive: false });
  await expect(templates.generate(input)).rejects.toThrow('The template is not in use');
  const values = { [receiver.id]: 'Trần An' };
  const { fileId } = await templates.regenerate({ ...input, documentId, title: 'Hai', values });
  expect(files()).toEqual([
    ['Hai.xlsx', true],
    ['Bản quét.pdf', false],
  ]);
  expect(await cellsOf(fileId)).toMatchObject({ B1: 'Trần An' });
  // No status is passed when the document is made again, and the approved one must survive that.
  expect(documents.get({ id: documentId })).toMatchObject({ title: 'Hai', status: 'approved' });
  expect(templates.entered({ documentId })?.values).toEqual(values);

  // With `keepsFile` the earlier file stays but loses its mark as the made one. It then counts
  // like a file added by hand.
  await templates.regenerate({ ...input, documentId, title: 'Ba', keepsFile: true });
  expect(files()).toEqual([
    ['Ba.xlsx', true],
    ['Hai.xlsx', false],
    ['Bản quét.pdf', false],
  ]);

  const other = await add(letter('{{a}}'));
  await expect(templates.regenerate({ ...input, id: other.id, documentId })).rejects.toThrow(
    'The document was not made from this template',
  );
});

// The pattern mixes name and job title from the profile with the date of the document. The first
// two must outlive an emptied profile, while the date follows the new input.
test('a document that is made again keeps its author where the profile of this computer says nothing', async () => {
  const { templates, account, add, cellsOf, db } = openTestTemplates();
  const asked = field('B1');
  const pattern = '{họ tên} - {chức danh}, ngày {ngày lập}';
  const signed = field('B2', { source: 'pattern', pattern });
  const { id } = await add(workbook({ Phiếu: { A1: 'Người đề nghị' } }), [asked, signed]);
  const input = { ...DOCUMENT, id, values: { [asked.id]: 'Mực' } };
  account.updateProfile({ displayName: 'Lê Thu Hà', jobTitle: 'Kế toán' });
  const { documentId } = await templates.generate(input);
  // What is handed back holds typed values only, so the stored column is read directly as well. It
  // also carries the author, and the schema for field values must still accept it.
  expect(templates.entered({ documentId })?.values).toEqual(input.values);
  const stored = db.prepare<string>('SELECT field_values FROM generated_documents').pluck().get()!;
  expect(valuesSchema.parse(JSON.parse(stored))).toMatchObject(input.values);

  account.updateProfile({ displayName: '', jobTitle: '' });
  // In the first round both parts come from what was stored. In the second the profile has a job
  // title again, which replaces the stored one, while the name still comes from the document. The
  // name must therefore be stored anew each time the document is made.
  for (const [jobTitle, author] of [
    ['', 'Lê Thu Hà - Kế toán'],
    ['Kế toán trưởng', 'Lê Thu Hà - Kế toán trưởng'],
  ]) {
    account.updateProfile({ jobTitle });
    const again = { ...input, documentId, documentDate: '2026-03-06' };
    // The preview is given the document id too, so it must show the same author as the file made
    // next.
    expect(JSON.stringify(await templates.render(again))).toContain(author);
    const { fileId } = await templates.regenerate(again);
    expect(await cellsOf(fileId)).toMatchObject({ B2: `${author}, ngày 06/03/2026` });
  }
});

test('a template whose file has no place for a field is refused, and so is one with two fields in a merged cell', async () => {
  const { templates, add, documentFiles } = openTestTemplates();
  const { id, fields } = await add(workbook({ Phiếu: { A1: 'Tên hàng', A2: '{{hang}}' } }));
  const input = { ...DOCUMENT, id, values: { [fields[0]!.id]: 'Mực' } };
  const { documentId } = await templates.generate(input);
  // The file still holds the old placeholder, so a field with another token has no place there.
  // Both making and making again must refuse it, and the file made earlier must remain.
  templates.update({ id, fields: [{ ...fields[0]!, cell: 'A1', token: 'khác' }] });
  const refusal = (reason: string) => ({ code: 'TEMPLATE_CELL', details: { reason } });
  await expect(templates.generate(input)).rejects.toMatchObject(refusal('placeholder'));
  await expect(templates.regenerate({ ...input, documentId })).rejects.toMatchObject(refusal('placeholder'));
  expect(documentFiles.list({ documentId })).toHaveLength(1);

  const pair = [field('A1'), field('B1')];
  const design = { name: 'Phiếu', typeId: null, isActive: true, fields: pair, sheetSettings: {} };
  const merged = await add(workbook({ Phiếu: {} }), pair);
  const edit = { kind: 'merge', range: 'A1:B1' } as const;
  // The two cells are separate places until the merge turns them into one. The edit reports this
  // for both fields but changes a draft only, so the design has to be saved before making a
  // document can fail on it.
  const { problems } = await templates.edit({ id: merged.id, sheet: 'Phiếu', edit, values: design });
  expect(Object.values(problems)).toEqual(['duplicate', 'duplicate']);
  await templates.save({ id: merged.id, values: design });
  await expect(templates.generate({ ...DOCUMENT, id: merged.id, values: {} })).rejects.toMatchObject(
    refusal('duplicate'),
  );
});

// '12 tr' is no valid amount and the required receiver is missing, which would stop a document
// from being made. The preview shows the text as it is and marks the empty field too; the 0 in
// each key is the first row. The cover field has no mark, as its sheet is not chosen.
test('the preview shows half-typed values as typed, and marks where each stands', async () => {
  const { templates, input } = await openForm();
  const { pages, marks } = await templates.render({
    ...input,
    values: { [amount.id]: '12 tr' },
    sheets: ['Phiếu'],
  });
  expect(pages[0]!.items.map((item) => item.type === 'text' && item.text).join('')).toContain('12 tr');
  expect(marks?.map(({ key }) => key)).toEqual([`${receiver.id}:0`, `${amount.id}:0`]);
});

test('the preview tells of a formula that keeps the result of the template, and so does the document', async () => {
  const { templates, add } = openTestTemplates();
  const total = field('B2', { type: 'money' });
  // B3 holds a formula along with the result saved in the template. A function the engine cannot
  // work out leaves that old result standing beside a new amount, which is what the warning tells.
  // The preview must carry the same warnings as the made document.
  const warningsFor = async (formula: string) => {
    const { id } = await add(workbook({ Phiếu: { B2: 5_000_000, B3: [formula, 'Năm triệu đồng'] } }), [
      total,
    ]);
    const input = { ...DOCUMENT, id, values: { [total.id]: '750.000' } };
    const { found } = await templates.generate(input);
    expect(await templates.render(input)).toMatchObject(found);
    return found.warnings;
  };
  expect(await warningsFor('=DocSo(B2)')).toEqual(['formulas']);
  expect(await warningsFor('=VND(B2)')).toEqual([]);
});

test('every line of a long value is on the page', async () => {
  const { templates, input } = await openForm();
  // The lines have no spaces, so each can be looked for as one whole piece of text on the page.
  const lines = Array.from({ length: 20 }, (_, index) => `Điều${index + 1}.`);
  const { pages } = await templates.render({ ...input, values: { [receiver.id]: lines.join('\n') } });
  const texts = pages[0]!.items.flatMap((item) => (item.type === 'text' ? item.text : []));
  expect(texts).toEqual(expect.arrayContaining(lines));
});

test('a Word form is filled from the saved file, never from a draft', async () => {
  const { templates, add, fileStore } = openTestTemplates();
  const { id, fields } = await add(letter('Số: {{so}}', 'Kính gửi {{noiNhan}}'));
  const design = { name: 'Thư', typeId: null, isActive: true, fields, sheetSettings: {} };
  // The second paragraph is deleted in a draft that is not saved, so the made letter must still
  // have it. No value is entered for the first field: its '007' comes from the number of the
  // document.
  await templates.editWord({ id, edit: { kind: 'deleteParagraphs', paragraphs: [1] }, values: design });
  const input = { ...DOCUMENT, id, number: '007', values: { [fields[1]!.id]: 'Sở Tài chính' } };
  const { fileId } = await templates.generate(input);
  expect(textsOf(await fileStore.read(fileId))).toEqual(['Số: 007', 'Kính gửi Sở Tài chính']);
  expect((await templates.render(input)).marks).toHaveLength(2);
});
