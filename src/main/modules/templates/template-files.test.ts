/*
 * Takes a template library through the life of its files: import, replacement, return to an
 * earlier version, clearing, conversion and copying. A test opens a library of its own with
 * `openTestTemplates`, puts sample workbooks and letters on disk with `chosen`, and passes their
 * paths to the calls under test. Outcomes are read back through `get`, `list` and `versions`, so
 * what is checked is what was stored. The calls within a test build on one another: the fields
 * that a restored version brings back depend on the replacements before it.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { field, letter, openTestTemplates, workbook } from './test-templates';

/**
 * Three marks, and three fields when imported: `hoTen` and `họ tên` are not taken for the same
 * one.
 */
const FORM = workbook({ Phiếu: { A1: 'Người nhận: {{hoTen}}', A2: '{{soTien}}', A3: 'Ký: {{họ tên}}' } });
/**
 * The leading bytes are what matters, the 600 zeros just give the file a body. An import is
 * expected to answer TEMPLATE_OLD_FORMAT.
 */
const OLD_OFFICE = new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, 0xa1, 0xb1, 0x1a, 0xe1, ...new Uint8Array(600)]);

test('each file of an import gets its own result, and those that fail stop no other', async () => {
  const { templates, workspaceId, chosen, folder } = openTestTemplates();
  // The order of the paths is the order of the expected results. The fourth file is one byte
  // larger than 10 MiB, `Mất.docx` is never written, and the sixth path is a folder.
  const paths = [
    chosen('Phiếu chi.xlsx', FORM),
    chosen('Cũ.doc', OLD_OFFICE),
    chosen('Hỏng.xlsx', FORM.slice(0, 200)),
    chosen('Lớn.xlsx', new Uint8Array(10 * 1024 * 1024 + 1)),
    join(folder('chosen'), 'Mất.docx'),
    folder('Thư mục'),
    chosen(`${'Công văn '.repeat(12)}.docx`, letter('Kính gửi {{noiNhan}}')),
  ];
  const { results } = await templates.importPaths({ workspaceId }, paths);
  // Matching an array also compares its length, so a file that was skipped without a result would
  // fail here.
  expect(results).toMatchObject([
    { fileName: 'Phiếu chi.xlsx', format: 'xlsx', fieldCount: 3 },
    { error: 'TEMPLATE_OLD_FORMAT' },
    { error: 'TEMPLATE_INVALID' },
    { error: 'TEMPLATE_TOO_LARGE' },
    { error: 'FILE_UNREADABLE' },
    { error: 'VALIDATION' },
    { format: 'docx', fieldCount: 1 },
  ]);
  // The list is sorted by name, so the letter comes first although it was imported last. Its title
  // has 12 × 9 = 108 characters and is cut to 80.
  expect(templates.list({ workspaceId })).toMatchObject([
    { name: 'Công văn '.repeat(12).slice(0, 80), sourceKind: 'word', isReady: true },
    { name: 'Phiếu chi', typeId: null, fieldCount: 3, isReady: true },
  ]);
});

test('an import tells which files a full disk had no room for', async () => {
  const { templates, workspaceId, chosen, fileStore } = openTestTemplates();
  // `importFiles` tells a full disk by the properties of the error, so a plain `Error` without the
  // code would not do.
  const full = Object.assign(new Error('no space'), { code: 'ENOSPC', syscall: 'write' });
  const paths = [chosen('Phiếu chi.xlsx', FORM), chosen('Phiếu thu.xlsx', FORM)];
  // Just the first call is rejected. The second file goes through the real `addContent`, which
  // shows that the loop went on after the failure.
  vi.spyOn(fileStore, 'addContent').mockRejectedValueOnce(full);
  expect(await templates.importPaths({ workspaceId }, paths)).toMatchObject({
    results: [{ fileName: 'Phiếu chi.xlsx', error: 'DISK_FULL' }, { format: 'xlsx' }],
  });
});

test('no more placeholders become fields than a template holds', async () => {
  const { add } = openTestTemplates();
  // With no fields yet, `markFields` has room for 200 of the 250 marks. There is one mark to a
  // paragraph, so a last field at P200 proves that the first ones were kept, in order.
  const { fields } = await add(letter(...Array.from({ length: 250 }, (_, index) => `{{mục ${index}}}`)));
  expect([fields.length, fields.at(-1)?.cell]).toEqual([200, 'P200']);
});

test('an earlier file comes back with its own fields and its own format', async () => {
  const { templates, add, chosen } = openTestTemplates();
  const { id, fields, workbookFileId } = await add(FORM);

  // The new workbook has lost two of the three marks. Their fields stay in the template with an
  // empty cell instead of being dropped.
  await templates.replaceFile({ id }, chosen('Mới.xlsx', workbook({ Phiếu: { A2: '{{soTien}}' } })));
  const replaced = fields.map((old) => ({ ...old, cell: old.token === 'soTien' ? 'A2' : '' }));
  expect(await templates.get({ id })).toMatchObject({ fields: replaced, fileName: 'Mới.xlsx' });

  // Places in a workbook mean nothing in a letter, so a change of format drops the old fields and
  // starts from the marks of the new file.
  await templates.replaceFile({ id }, chosen('Thư.docx', letter('{{a}}')));
  const word = { format: 'docx', sourceKind: 'word', fields: [{ cell: 'P1', token: 'a' }] };
  expect(await templates.get({ id })).toMatchObject(word);

  // The first replacement saved the fields in the row of this file, so they return with the cells
  // they had then, not with the emptied ones.
  await templates.restoreVersion({ id, fileId: workbookFileId });
  expect(await templates.get({ id })).toMatchObject({
    format: 'xlsx',
    sourceKind: 'excel',
    fields,
    problems: {},
  });
  expect(templates.exportFile(id).fileName).toBe('Phiếu chi.xlsx');
  // Restoring switches back to the stored file and adds no version: there are still three, in the
  // same order, and the oldest is current.
  expect(templates.versions({ id }).map(({ fileName, isCurrent }) => [fileName, isCurrent])).toEqual([
    ['Thư.docx', false],
    ['Mới.xlsx', false],
    ['Phiếu chi.xlsx', true],
  ]);

  // The row of the current file still holds the fields that it had before.
  const designed = [field('B9')];
  templates.update({ id, fields: designed });
  // The file is already the current one, so `restoreVersion` has to take the template's own fields
  // and ignore the row.
  await templates.restoreVersion({ id, fileId: workbookFileId });
  expect((await templates.get({ id })).fields).toEqual(designed);
});

/**
 * Both address lines have the same text, so nothing but the party above them tells A3 from A5. Row
 * 7 heads a table whose lines begin in row 8.
 */
const FORM_OF_TWO = {
  ...{ A1: 'Hợp đồng', A2: 'Bên A', A3: 'Địa chỉ: …', A4: 'Bên B', A5: 'Địa chỉ: …' },
  ...{ A7: 'STT', B7: 'Tên hàng', C7: 'Số lượng', A8: '1', A9: '2' },
};
/**
 * The places count paragraphs, the empty one included, and then the blanks within one: `P4.2` is
 * the second blank of the fourth paragraph.
 */
const LETTER_OF_TWO = ['Bên A', 'Địa chỉ: …… ĐT: ……', 'Bên B', 'Địa chỉ: …… ĐT: ……', '', 'Ngày … tháng …'];
/**
 * Moves cells by whole rows and columns: with 1 and 1, `A3` becomes `B4`. The column is read as
 * one character, so this works for A to Z and the result must stay in that range too.
 */
const shifted = (cells: Record<string, string>, rows: number, columns = 0) =>
  Object.fromEntries(
    Object.entries(cells).map(([cell, text]) => [
      String.fromCharCode(cell.charCodeAt(0) + columns) + (Number(cell.slice(1)) + rows),
      text,
    ]),
  );

// The last value of a case maps the cell of a field in the old file to the cell expected in the
// new one. An empty string means that the field is kept without a place, because a wrong guess
// would put a value beside the wrong party.
test.each([
  [
    'a row and a column more, on a sheet with another name',
    workbook({ Phiếu: FORM_OF_TWO }),
    workbook({ 'Phiếu 2026': { B1: 'Mẫu số 5', ...shifted(FORM_OF_TWO, 1, 1) } }),
    { B2: 'C3', A3: 'B4', A5: 'B6', B8: 'C9', C9: 'D10' },
  ],
  [
    'a third party, whose address nobody can tell from the others',
    workbook({ Phiếu: FORM_OF_TWO }),
    workbook({ Phiếu: { A1: 'Bên C', A2: 'Địa chỉ: …', ...shifted(FORM_OF_TWO, 2) } }),
    { B2: 'B4', A3: '', A5: '', B8: 'B10' },
  ],
  [
    'a paragraph more',
    letter(...LETTER_OF_TWO),
    letter('Mẫu số 5', ...LETTER_OF_TWO),
    { 'P2.1': 'P3.1', 'P4.2': 'P5.2', P5: 'P6', 'P6.2': 'P7.2' },
  ],
  [
    'a party less',
    letter(...LETTER_OF_TWO),
    letter(...LETTER_OF_TWO.slice(2)),
    { 'P2.1': '', 'P4.2': '', P3: 'P1', 'P6.1': 'P4.1' },
  ],
])('the fields are found again in a new edition with %s', async (_, before, after, places) => {
  const { templates, add, chosen } = openTestTemplates();
  // Letters are recognised by these two keys. A new letter case needs one of them, or its fields
  // would be given the sheet of a workbook.
  const isLetter = 'P5' in places || 'P3' in places;
  const sheet = isLetter ? 'Word' : 'Phiếu';
  const { id } = await add(
    before,
    Object.keys(places).map((cell) => field(cell, { sheet })),
  );
  // The name has no extension: the format is read from the bytes.
  await templates.replaceFile({ id }, chosen('Mới', after));
  const { fields, sheets } = await templates.get({ id });
  expect(fields.map(({ cell }) => cell)).toEqual(Object.values(places));
  // Fields that lost their cell must move to the new sheet name as well, hence the check over all
  // of them.
  expect(new Set(fields.map((moved) => moved.sheet))).toEqual(new Set([sheets[0]!.name]));
});

test('marks are found again by their words, and new ones become fields', async () => {
  const { templates, add, chosen } = openTestTemplates();
  const { id, fields } = await add(
    workbook({ Phiếu: { A1: '{{ten}}', A2: '{{ma}}', A3: '{{ten}} {{Số tiền}}' } }),
  );
  // The user deleted the field of a mark: it is no new one.
  const kept = fields
    .filter(({ token }) => token !== 'ma')
    .map((own) => ({ ...own, label: `${own.label}!` }));
  // The second `ten` follows the first through a pattern that names its label, so the renamed
  // label has to be written there too. Fields with an empty pattern keep it.
  templates.update({
    id,
    fields: kept.map((own) => ({ ...own, ...(own.pattern && { pattern: '{Ten!}' }) })),
  });
  const edition = workbook({
    Phiếu: { A2: '{{Ten}} {{ma}}', A4: '{{số_tiền}} {{ten}} {{ten}}', A5: '{{ten}} {{Nơi ký}}' },
  });
  await templates.replaceFile({ id }, chosen('Mới.xlsx', edition));
  const found = (await templates.get({ id })).fields;
  // Case and underscores do not matter: `ten` is found as `Ten`, `Số tiền` as `số_tiền`. The
  // second `ten` within A4 adds no field, the one in A5 does, and `ma` stays deleted. Fields that
  // were there come before the new ones.
  expect(found.map(({ label, cell, token, pattern }) => [label, cell, token, pattern])).toEqual([
    ['Ten!', 'A2', 'Ten', ''],
    ['Ten (2)!', 'A4', 'ten', '{Ten!}'],
    ['Số tiền!', 'A4', 'số_tiền', ''],
    ['Ten! (2)', 'A5', 'ten', '{Ten!}'],
    ['Nơi ký', 'A5', 'Nơi ký', ''],
  ]);
});

test('marks that were copied down in a new edition make a list of the fields that they had', async () => {
  const { templates, add, chosen } = openTestTemplates();
  const line = { A2: '1', B2: '{{Hàng}}', C2: '{{SL}}' };
  const { id, fields } = await add(workbook({ Phiếu: line }));
  expect(fields.map(({ isRepeated }) => isRepeated)).toEqual([false, false]);
  const copied = { ...line, A3: '2', B3: '{{Hàng}}', C3: '{{SL}}' };
  // The marks in row 3 repeat those in row 2. Comparing whole fields proves that the two old ones
  // were turned into lists and that no others were added.
  await templates.replaceFile({ id }, chosen('Mới.xlsx', workbook({ Phiếu: copied })));
  expect((await templates.get({ id })).fields).toEqual(fields.map((own) => ({ ...own, isRepeated: true })));
});

test('the file of another template is no version to go back to', async () => {
  const { templates, add } = openTestTemplates();
  const [one, other] = [await add(FORM), await add(FORM)];
  await expect(templates.restoreVersion({ id: one.id, fileId: other.workbookFileId })).rejects.toThrow(
    'The file belongs to another template',
  );
});

test('clearing keeps the ten newest earlier files and the current one, however old that is', async () => {
  const { templates, add, chosen, paths } = openTestTemplates();
  const { id, workbookFileId } = await add(FORM);
  for (let number = 1; number <= 13; number += 1)
    await templates.replaceFile({ id }, chosen(`${number}.xlsx`, FORM));
  // Makes the oldest of the 14 files current, so that age alone would have it cleared.
  await templates.restoreVersion({ id, fileId: workbookFileId });
  // Of the 13 files that are not current, 13.xlsx down to 4.xlsx are kept and the first three go.
  expect(await templates.clearVersions({ id })).toEqual({ removed: 3 });
  expect(templates.versions({ id }).slice(-2)).toMatchObject([
    { fileName: '4.xlsx' },
    { id: workbookFileId },
  ]);
  // Ten earlier files and the current one: the content leaves the disk along with the rows.
  expect(readdirSync(paths.files)).toHaveLength(11);
});

test('a converted template keeps its Word original, also in a copy and through its versions', async () => {
  const { templates, add, chosen } = openTestTemplates();
  // The name fills the limit of 80, so a suffix has to take its room from it: ` (Excel)` has 8
  // characters and leaves 72.
  const word = await add(letter('Kính gửi {{noiNhan}}'), undefined, `${'x'.repeat(80)}.docx`);
  const { id } = await templates.convert({ id: word.id, wordMode: 'merged' });
  const converted = await templates.get({ id });
  expect(converted).toMatchObject({
    name: `${'x'.repeat(72)} (Excel)`,
    ...{ format: 'xlsx', sourceKind: 'word', hasOriginal: true, problems: {} },
    fields: [{ sheet: 'Mẫu', token: 'noiNhan' }],
  });
  // What counts is the format of the current file, now xlsx, and not the `sourceKind`, which still
  // says Word.
  await expect(templates.convert({ id, wordMode: 'exact' })).rejects.toThrow(
    'Only Word templates can be converted',
  );

  // The plain workbook makes the template an Excel one for a while. On the way back the stored
  // source document is what tells that it came from Word.
  await templates.replaceFile({ id }, chosen('Khác.xlsx', FORM));
  await templates.restoreVersion({ id, fileId: converted.workbookFileId });
  const copy = await templates.get(await templates.duplicate({ id }));
  expect(copy).toMatchObject({
    name: `${'x'.repeat(70)} (bản sao)`,
    sourceKind: 'word',
    fields: converted.fields,
  });
  expect(copy.workbookFileId).not.toBe(converted.workbookFileId);

  // The copy has a Word original of its own. Its name is cut to 73 characters for ` (Word)`, which
  // leaves ` (b` of the earlier suffix.
  expect(await templates.get(await templates.useOriginal(copy))).toMatchObject({
    name: `${'x'.repeat(70)} (b (Word)`,
    ...{ format: 'docx', hasOriginal: false, fields: [{ cell: 'P1' }] },
  });
  await expect(templates.useOriginal(word)).rejects.toThrow('There is no original');
});
