/*
 * Checks written workbooks by opening them again with the package's own reader and asking for
 * texts, styles, merges, row heights and chart references. The fixtures `STATES`, `TREND`, `WORK`
 * and `FIGURES` are shared and hold awkward values on purpose, so changing one shifts expected
 * rows and cells in several tests. `opened` and `sheetOf` do the round trip, while `chartsOf`
 * follows the relationships from a sheet to its charts. Two tests hand the bytes to
 * `workbookFaults` instead or just require that writing does not throw.
 */
import { parseCell, parseRange } from '@qor/core/cells';
import type { TableBlock, TableChart, TableSheet } from '@qor/core/tables';
import { describe, expect, it } from 'vitest';
import type { Sheet } from '../xlsx/sheet';
import { Workbook } from '../xlsx/workbook';
import { attribute, elements, first, textOf, walk, type XmlElement } from '../xml';
import { niceStep } from './chart-rules';
import { workbookFaults } from './test-checks';
import { sheetNames, writeTables } from './write-tables';

/**
 * The title holds characters that XML must escape, one value is zero, and there are fewer colors
 * than categories.
 */
const STATES: TableChart = {
  kind: 'doughnut',
  title: 'Tình trạng <"A" & B>',
  categories: ['Xong', 'Đang làm', 'Quá hạn'],
  series: [{ name: 'Việc', values: [5, 0, 2], color: '1baf7a' }],
  colors: ['1baf7a'],
};
/**
 * The first series climbs from 4 to 100. The second has one value for 25 categories, so the writer
 * has to fill the rest.
 */
const TREND: TableChart = {
  kind: 'lines',
  title: 'Diễn biến',
  categories: Array.from({ length: 25 }, (_, day) => `${day + 1}/03`),
  series: [
    { name: 'Xong', values: Array.from({ length: 25 }, (_, day) => day * 4 + 4), color: '1A8F64' },
    { name: 'Mới', values: [3], color: '2A6FD6' },
  ],
};
/**
 * Mixes what can go wrong in a table: a text like a formula, a fifth cell for four columns, text
 * in a number column, a day that does not exist, a control character, and a text too long for its
 * column.
 */
const WORK: TableBlock = {
  isFiltered: true,
  columns: [
    { header: 'Việc', width: 36 },
    { header: 'Số', kind: 'number' },
    { header: 'Hạn', kind: 'date' },
    { header: 'Tiến độ', kind: 'progress' },
  ],
  rows: [
    { kind: 'group', cells: ['Cá nhân'] },
    ['=1+1', 1234, '2024-01-01', 0.5, 'beyond the table'],
    { kind: 'sub', cells: [' a_x000D_\0 ', 'không rõ', '2024-02-30'] },
    ['x'.repeat(100), { value: 7, tone: 'bad' }, '', null],
  ],
};
const FIGURES = Array.from({ length: 8 }, (_, index) => ({ label: `Số ${index}`, value: `${index}%` }));

const opened = (...sheets: TableSheet[]) => Workbook.open(writeTables(sheets));
const sheetOf = (sheet: Omit<TableSheet, 'name'>) => opened({ name: 'Bảng', ...sheet }).sheets[0]!;
const shown = (sheet: Sheet, cell: string) => sheet.displayText(parseCell(cell)!);
const mergesOf = ({ root }: Sheet) => elements(first(root, 'mergeCells')).map((node) => node.attributes.ref);

function all(root: XmlElement, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  walk(root, (node) => node.name === name && found.push(node));
  return found;
}

/** The chart parts of a sheet, as its relationships lead to them. */
function chartsOf({ workbook: { archive }, partName }: Sheet): XmlElement[] {
  // `rId1` is the id that `worksheet` writes into its `drawing` element, so this also proves that
  // the two agree.
  const drawing = archive.relationships(partName).get('rId1')!.target;
  const links = archive.relationships(drawing);
  return all(archive.xml(drawing)!, 'c:chart').map(
    (node) => archive.xml(links.get(attribute(node, 'id')!)!.target)!,
  );
}

it('writes workbooks that Excel need not repair', { timeout: 180_000 }, async () => {
  // The sheets cover names that must be cleaned or quoted, charts beside text and figures, a chart
  // without a title and with fewer categories than values, a sheet without blocks, and a table
  // without rows.
  const everything: TableSheet[] = [
    {
      name: "'Q1/2024: [x]",
      title: 'Báo cáo',
      note: 'Tháng 3',
      blocks: [
        { title: 'Tóm tắt', text: ['', 'a'], figures: FIGURES, charts: [STATES, TREND, STATES] },
        WORK,
      ],
    },
    { name: "Bob's", blocks: [WORK] },
    { name: ' ', blocks: [{ charts: [{ ...TREND, title: '', categories: ['a'] }] }] },
    { name: 'Trống', blocks: [] },
    { name: 'Hai bảng', blocks: [WORK, { ...WORK, rows: [], figures: FIGURES.slice(0, 3) }] },
  ];
  expect(await workbookFaults(writeTables(everything))).toEqual([]);
  // A workbook of one empty sheet takes the path without charts, hidden sheet or print titles.
  expect(await workbookFaults(writeTables([{ name: 'Trống', blocks: [] }]))).toEqual([]);
});

// The pairs are given and expected names. 35 times "x" collides once cut to 31, so it is cut to 27
// and numbered. In the last pair the cut at 31 leaves an apostrophe at the end, which goes too,
// and would split the emoji, which is dropped whole. `a\0` loses its control character, becomes a
// second "a" and gets a number.
it.each([
  [
    ['Báo cáo', 'báo cáo', 'BÁO CÁO'],
    ['Báo cáo', 'báo cáo 2', 'BÁO CÁO 3'],
  ],
  [
    ['Q1/2024: [x]', '  ', " 'a' "],
    ['Q1-2024- -x-', 'Sheet', 'a'],
  ],
  [
    ['dữ liệu biểu đồ', 'History', 'a', 'a\0'],
    ['dữ liệu biểu đồ 2', 'History 2', 'a', 'a 2'],
  ],
  [
    ['x'.repeat(40), 'x'.repeat(35)],
    ['x'.repeat(31), `${'x'.repeat(27)} 2`],
  ],
  [
    [`${'x'.repeat(30)}'s`, `${'y'.repeat(30)}😀`],
    ['x'.repeat(30), 'y'.repeat(30)],
  ],
])('names the sheets %j so that Excel takes them', (given, names) => {
  expect(sheetNames(given.map((name) => ({ name })))).toEqual(names);
});

describe('a table', () => {
  // The title is in row 1 and the header in row 3, so the four rows of `WORK` are rows 4 to 7.
  const sheet = sheetOf({ title: 'Báo cáo', blocks: [WORK] });

  it('keeps numbers and days as numbers and every text as it was typed', () => {
    expect(['A5', 'C5', 'D5', 'E5'].map((cell) => shown(sheet, cell))).toEqual([
      '=1+1',
      '01/01/2024',
      '50%',
      '',
    ]);
    // The raw cell values: a day is stored as its serial number, and 45292 is 1 January 2024.
    expect(['B5', 'C5'].map((cell) => textOf(sheet.cell(parseCell(cell)!)))).toEqual(['1234', '45292']);
    // The typed `_x000D_` must come back as these seven characters and not as a carriage return,
    // while the `\0` is lost. 30 February is no day, so it stays text.
    expect(['A6', 'B6', 'C6'].map((cell) => shown(sheet, cell))).toEqual([
      ' a_x000D_ ',
      'không rõ',
      '2024-02-30',
    ]);
    expect(sheet.formulaCells()).toEqual([]);
  });

  it('styles cells by kind, tone, band and sub row', () => {
    const styles = (row: number) => [1, 2, 3, 4].map((column) => sheet.styleIndex({ row, column }));
    // Indexes into `cellXfs`, for the group, a plain row, the sub row and a plain row again. They
    // depend on the order in which the style sheet lists its formats, so a format added before
    // them changes these numbers.
    expect([4, 5, 6, 7].map(styles)).toEqual([
      [6, 6, 6, 6],
      [9, 23, 65, 51],
      [12, 12, 12, 12],
      [11, 33, 11, 11],
    ]);
    const lists = ['cellXfs', 'fonts', 'fills', 'borders'];
    const root = sheet.workbook.archive.xml('xl/styles.xml');
    // Pins the size of the style tables, so that formats added by accident show up here.
    expect(lists.map((name) => elements(first(root, name)).length)).toEqual([95, 14, 5, 5]);
  });

  it('makes rows as high as their longest text needs', () => {
    // Row 7 is the high one: its 100 characters stand in a column 36 wide and need three lines.
    expect([1, 2, 3, 4, 5, 7].map((row) => sheet.rowHeight(row))).toEqual([34, 9, 25.5, 22, 19.5, 52.5]);
  });

  it('has its filter, bar and merges on its own rows', () => {
    // The filter takes in the header in row 3, while the bar starts with the first row below it.
    expect(attribute(first(sheet.root, 'autoFilter'), 'ref')).toBe('A3:D7');
    expect(attribute(first(sheet.root, 'conditionalFormatting'), 'sqref')).toBe('D4:D7');
    expect(mergesOf(sheet)).toEqual(['A1:D1', 'A4:D4']);
  });
});

it.each<[string, TableBlock[], string | undefined]>([
  ['one table', [{ text: ['a'] }, WORK], '3'],
  ['two tables', [WORK, WORK], undefined],
  ['a table and a chart', [{ ...WORK, charts: [STATES] }], undefined],
])('keeps the header in sight and on every page only for one table alone: %s', (_, blocks, row) => {
  // The empty sheet in front puts the table at index 1, which shows that `localSheetId` counts
  // from 0. The apostrophe in the second name must be doubled in the reference.
  const workbook = opened({ name: 'Trước', blocks: [] }, { name: "Bob's", blocks });
  expect(attribute(first(workbook.sheets[1]!.root, 'sheetViews', 'sheetView', 'pane'), 'ySplit')).toBe(row);
  const titles = all(workbook.root, 'definedName').map((node) => [
    node.attributes.localSheetId,
    textOf(node),
  ]);
  expect(titles).toEqual(row ? [['1', "'Bob''s'!$3:$3"]] : []);
});

it('wraps only a paragraph that is wider than the sheet, over as many rows as it needs', () => {
  const text = ['Ghi chú ngắn', 'Ghi chú dài. '.repeat(10), 'Ghi chú rất dài. '.repeat(200)];
  const sheet = sheetOf({ blocks: [{ ...WORK, rows: [], text }] });
  // The short paragraph in row 1 is not merged. The second fits into one merged row, and the third
  // is spread over rows 3 to 5.
  expect(mergesOf(sheet)).toEqual(['A2:D2', 'A3:D5']);
  expect([1, 2, 3].map((row) => sheet.rowHeight(row) > 18)).toEqual([false, true, true]);
});

it('gives a text in a table that is higher than a row can be the rows that it needs', () => {
  const columns = [{ header: 'Việc' }, { header: 'Ghi chú', width: 42 }];
  const note = Array.from({ length: 60 }, (_, index) => `dòng ${index}`).join('\n');
  const rows = [
    ['A', note],
    ['B', ''],
  ];
  // The neighbour of the long note is merged over the same three rows, and in the next record the
  // long cell's place is empty yet merged as well.
  expect(mergesOf(sheetOf({ blocks: [{ columns, rows }] }))).toEqual(['A2:A4', 'B2:B4']);
  // The same rows under a filter get no merges, and the text is aligned to the top so that its
  // beginning shows.
  const filtered = sheetOf({ blocks: [{ columns, rows, isFiltered: true }] });
  expect([
    mergesOf(filtered),
    filtered.workbook.styles.describe(filtered.styleIndex({ row: 2, column: 2 })).vertical,
  ]).toEqual([[], 'top']);
});

it('shares the columns among the figures, the last one taking what is left', () => {
  const sheet = sheetOf({ blocks: [{ ...WORK, rows: [], figures: FIGURES.slice(0, 3) }] });
  // Three figures on four columns: the first two take A and B, and the last takes C and D, for
  // label and value alike.
  expect(mergesOf(sheet)).toEqual(['C1:D1', 'C2:D2']);
  expect(['C1', 'C2'].map((cell) => shown(sheet, cell))).toEqual(['Số 2', '2%']);
  // Eight figures go past the four columns of the table, one column for each, so the last stands
  // in H.
  expect(shown(sheetOf({ blocks: [{ ...WORK, figures: FIGURES }] }), 'H2')).toBe('7%');
});

describe('charts', () => {
  // The sheet in the middle has no chart. The one after it must still find its own drawing and its
  // own numbers.
  const workbook = opened(
    { name: 'Một', blocks: [{ charts: [STATES, TREND] }, WORK] },
    { name: 'Hai', blocks: [WORK] },
    { name: 'Ba', blocks: [{ charts: [{ ...STATES, title: 'Cuối', categories: ['Xong'] }] }] },
  );
  const [one, , three, data] = workbook.sheets as [Sheet, Sheet, Sheet, Sheet];

  // Reads the cells behind a chart reference. It takes the column from the start of the range, so
  // it suits ranges one column wide.
  function cellsOf(reference: XmlElement): string[] {
    const { from, to } = parseRange(textOf(reference).replace(`'${data.name}'!`, ''))!;
    return Array.from({ length: to.row - from.row + 1 }, (_, index) =>
      data.displayText({ row: from.row + index, column: from.column }),
    );
  }

  it('stand on their own sheets and refer to their own numbers in the hidden last sheet', () => {
    const titles = (sheet: Sheet) => chartsOf(sheet).map((chart) => textOf(all(chart, 'a:t')[0]));
    expect([titles(one), titles(three)]).toEqual([[STATES.title, TREND.title], ['Cuối']]);
    expect([data.name, data.isHidden]).toEqual(['Dữ liệu biểu đồ', true]);

    const [states, trend] = chartsOf(one).map((chart) => all(chart, 'c:f').map(cellsOf));
    expect(states).toEqual([['Việc'], STATES.categories, ['5', '0', '2']]);
    // A series refers to its name, its categories and its values in that order, so the second one
    // starts at index 3. Its 24 absent values are stored as 0.
    expect(trend!.slice(3)).toEqual([['Mới'], TREND.categories, ['3', ...Array(24).fill('0')]]);
    // With one category, just the first of the three values is written.
    expect(all(chartsOf(three)[0]!, 'c:f').map(cellsOf)).toEqual([['Việc'], ['Xong'], ['5']]);
  });

  it('lie side by side above the next block', () => {
    const drawing = workbook.archive.xml('xl/drawings/drawing1.xml')!;
    // The children of `xdr:from` are column, column offset, row and row offset, with offsets in
    // EMU, 9525 to a pixel. The second chart starts at 554 × 2/5 + 12 = 233.6, rounded to 234,
    // which still lies within the first column.
    const anchors = all(drawing, 'xdr:from').map((from) =>
      elements(from).map((node) => Number(textOf(node))),
    );
    // The columns are 288, 90, 108 and 80 pixels wide: the doughnut takes 2/5 of 566 - 12.
    expect(anchors).toEqual([
      [0, 0, 0, 0],
      [0, 234 * 9525, 0, 0],
    ]);
    expect(shown(one, 'A15')).toBe('Việc');
  });

  it('label at most ten points and count in round steps', () => {
    const value = (name: string) => all(chartsOf(one)[1]!, name)[0]!.attributes.val;
    // 25 points with every third one labelled make nine labels; every second one would make 13.
    expect([value('c:tickLblSkip'), value('c:majorUnit')]).toEqual(['3', '50']);
    // Steps are rounded up, so 25 becomes 50, and they never fall below 1, even for 0.
    expect([0, 0.25, 2.5, 7, 12, 25, 1000].map(niceStep)).toEqual([1, 1, 5, 10, 20, 50, 1000]);
  });
});

it('writes the longest sheet that the window can send', () => {
  // 50 blocks of 5000 rows make 250,000 group rows, and a group row also brings a merge. Lists of
  // this length overflow the stack when spread into the arguments of one call.
  const block: TableBlock = {
    columns: [{ header: 'a' }, { header: 'b' }],
    rows: Array(5000).fill({ kind: 'group', cells: ['x'] }),
  };
  expect(() => writeTables([{ name: 'Dài', blocks: Array(50).fill(block) }])).not.toThrow();
});

it('keeps the figures that are typed below a column of texts as they are typed', () => {
  const sheet = sheetOf({
    blocks: [{ columns: [{ header: 'Điện thoại', isTyped: true }, { header: 'Tiền' }] }],
  });
  // Row 9 lies below anything the table writes, so its format comes from the column. `@` is the
  // text format, which keeps the leading zero of a phone number.
  const formats = ['A9', 'B9'].map((cell) =>
    sheet.workbook.styles.formatCode(sheet.styleIndex(parseCell(cell)!)),
  );
  expect(formats).toEqual(['@', 'General']);
});
