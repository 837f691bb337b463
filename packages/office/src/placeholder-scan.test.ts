/*
 * Builds small Word documents and workbooks in memory, runs the placeholder search over them and
 * compares the places it returns, in reading order. The cases turn on what surrounds a repeated
 * mark: captions to its left, headings above, item numbers and formulas decide whether it asks
 * anew or continues a list. Several layouts share one sheet, and the search looks a few rows up
 * and down, so moving a cell can change the result of its neighbours.
 */
import { expect, it } from 'vitest';
import { docxOf, paragraph } from './docx/test-file';
import { findPlaceholders } from './placeholder-scan';
import { type TestCells, workbookOf } from './xlsx/calculation/test-workbook';
import { packageOf } from './xlsx/test-file';

it('finds each token once in a paragraph, also across runs and in tables', () => {
  const inRuns = (...runs: string[]) =>
    `<w:p>${runs.map((text) => `<w:r><w:t>${text}</w:t></w:r>`).join('')}</w:p>`;
  // The empty paragraph has no mark but is still counted, so the table cell is P3.
  const body = `${inRuns('{{t', 'en}}, {{ten}}')}<w:p/><w:tbl><w:tr><w:tc>${inRuns('{{ten}}')}</w:tc></w:tr></w:tbl>`;
  expect(findPlaceholders(docxOf(body))).toEqual([
    { sheet: 'Word', cell: 'P1', token: 'ten' },
    { sheet: 'Word', cell: 'P3', token: 'ten' },
  ]);
});

it('tells the rows of a table apart that were copied below its heading', () => {
  const table = (...rows: string[][]) => {
    const cells = (row: string[]) => row.map((text) => `<w:tc>${paragraph(text)}</w:tc>`).join('');
    return `<w:tbl>${rows.map((row) => `<w:tr>${cells(row)}</w:tr>`).join('')}</w:tbl>`;
  };
  const [goods, card] = [
    ['1', '{{hang}}', '{{sl}}'],
    ['{{ten}}', '{{lop}}'],
  ];
  const file = docxOf(table(['STT', 'Hàng', 'SL'], goods!, goods!) + table(card!, card!));
  expect(findPlaceholders(file).map(({ token, line }) => [token, line])).toEqual([
    ...[
      ['hang', 1],
      ['sl', 1],
      ['hang', 2],
      ['sl', 2],
    ],
    ...[['ten'], ['lop'], ['ten'], ['lop']].map(([token]) => [token, undefined]),
  ]);
});

it('searches neither formulas nor hidden sheets', () => {
  // C2 shows the same mark as its cached result, but its formula keeps it out.
  const sheet = `<sheetData><row r="2"><c r="B2" t="inlineStr"><is><t>{{ so }} {{ngay}}</t></is></c>
    <c r="C2" t="str"><f>B2</f><v>{{ so }}</v></c></row></sheetData>`;
  const sheets = '<sheet name="Ẩn" state="hidden" r:id="r1"/><sheet name="Mẫu" r:id="r2"/>';
  const file = packageOf([sheet, sheet], {
    'xl/workbook.xml': `<workbook><sheets>${sheets}</sheets></workbook>`,
  });
  expect(findPlaceholders(file.save())).toEqual([
    { sheet: 'Mẫu', cell: 'B2', token: ' so ' },
    { sheet: 'Mẫu', cell: 'B2', token: 'ngay' },
  ]);
});

it('takes marks that were copied down for the lines of a list', () => {
  // B1 and B2 differ in caption, so both ask. Three equal cells (B4 to B6) make a list whatever
  // their captions; B8 and B9 do because a bare number is no caption. B12 and B13 need the heading
  // B11 and the equally repeated column C.
  const cells = {
    ...{ A1: 'Người lập', B1: '{{ten}}', A2: 'Người nhận', B2: '{{ten}}' },
    ...{ A4: 'Phòng họp', B4: '{{ban}}', A5: 'Sảnh', B5: '{{ban}}', A6: 'Kho', B6: '{{ban}}' },
    ...{ A8: '1', B8: '{{ho}} {{ten}}', A9: '2', B9: '{{ho}} {{ten}}', B10: '{{ten}}' },
    ...{ B11: 'Sĩ số', A12: 'Lớp 1A', B12: '{{si_so}}', A13: 'Lớp 1B', B13: '{{si_so}}' },
    ...{ C11: 'Vắng', C12: '{{vang}}', C13: '{{vang}}' },
  };
  // The sum in B20 covers rows 18 and 19, which makes them lines; B24 reads row 23 alone, so B22
  // and B23 stay apart. Formulas beside B26 and B27 do not join them, as no heading stands in B25.
  const tables = {
    ...{ B14: 'SL', A15: 'Cơm', B15: '{{suat}}', A16: 'Phở', B16: '{{suat}}' },
    ...{ C15: '=B15*35000', C16: '=B16*40000' },
    ...{ A18: 'Sáng', B18: '{{ca}}', A19: 'Chiều', B19: '{{ca}}', A20: 'Cộng', B20: '=SUM(B18:B19)' },
    ...{ A22: 'Tiền', B22: '{{tien}}', A23: 'Đã thu', B23: '{{tien}}', A24: 'Bằng chữ', B24: '=VND(B23)' },
    ...{ A26: 'Hợp đồng', B26: '{{gia}}', C26: '=B26*8%', A27: 'Thanh toán', B27: '{{gia}}', C27: '=B27*8%' },
  };
  const places = findPlaceholders(workbookOf({ S: { ...cells, ...tables } }));
  expect(places.map(({ cell, isRepeated }) => cell + (isRepeated ? '+' : ''))).toEqual([
    ...['B1', 'B2', 'B4+', 'B8+', 'B8+', 'B10', 'B12+', 'C12+', 'B15+', 'B18+', 'B22', 'B23', 'B26', 'B27'],
  ]);
});

it('asks anew for each item that takes two rows, but not for what two captions share', () => {
  // B2 has no number of its own and takes that of row 1. Item 2 repeats both rows two further
  // down, so the lines are 1 and 3.
  const drugs = {
    ...{ A1: 1, B1: '{{thuoc}}', C1: '{{sl}}', B2: 'Cách dùng: {{cach}}' },
    ...{ A3: 2, B3: '{{thuoc}}', C3: '{{sl}}', B4: 'Cách dùng: {{cach}}' },
  };
  const sides = { A6: 1, B6: 'Bên giao', C6: '{{ten}}', A8: 2, B8: 'Bên nhận', C8: '{{ten}}' };
  const places = findPlaceholders(workbookOf({ S: { ...drugs, ...sides } }));
  expect(places.map(({ token, line }) => [token, line])).toEqual([
    ...[1, 3].flatMap((line) => ['thuoc', 'sl', 'cach'].map((token) => [token, line])),
    ...[1, 2].map(() => ['ten', undefined]),
  ]);
});

it.each<[string, TestCells, boolean]>([
  ['titles of their own', { A1: 'A. Vật tư', A6: 'B. Nhân công', A7: 'Tên', B7: 'SL' }, true],
  ['columns of their own', { A7: 'Công việc', B7: 'Số công' }, true],
  ['the same title', { A1: 'PHIẾU XUẤT', A5: 'PHIẾU XUẤT', A6: 'Giao khách', A7: 'Tên', B7: 'SL' }, false],
  ['the number of the copy', { A1: 'PHIẾU XUẤT', A6: 'PHIẾU XUẤT (Liên 2)', A7: 'Tên', B7: 'SL' }, false],
])('asks for the same marks below %s: %j', (_, cells, isAsked) => {
  // Row 8 repeats the marks of row 3; the cells of each case decide whether it begins another list
  // or belongs to a second copy of the paper.
  const marks = {
    A2: 'Tên',
    B2: 'SL',
    A3: '{{ten}}',
    B3: '{{sl}}',
    B4: '=SUM(B3)',
    A8: '{{ten}}',
    B8: '{{sl}}',
  };
  const lines = findPlaceholders(workbookOf({ S: { ...marks, ...cells } })).map(({ line }) => line);
  expect(lines).toEqual([undefined, undefined, ...(isAsked ? [8, 8] : [undefined, undefined])]);
});

it('gives one mark more than a template has fields, however many cells share them', () => {
  const marks = Array.from({ length: 150 }, (_, index) => `{{a${index}}}`).join('');
  const rows = `<row>${'<c t="s"><v>0</v></c>'.repeat(3)}</row>`;
  const strings = `<sst><si><t>${marks}</t></si></sst>`;
  const places = findPlaceholders(
    packageOf([`<sheetData>${rows}</sheetData>`], { 'xl/strings.xml': strings }).save(),
  );
  // A1 gives 150 places and B1 the next 51, a0 to a50, where the search stops before C1.
  expect([places.length, places.at(-1)]).toEqual([201, { sheet: 'Sheet1', cell: 'B1', token: 'a50' }]);
});
