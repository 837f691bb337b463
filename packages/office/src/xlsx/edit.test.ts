/*
 * Runs single edits on small workbooks built in memory and compares what the sheet holds
 * afterwards. Most tests go through `edit`, which calls the editor on an open sheet, so formulas
 * are moved and rewritten but not calculated. The last two tests go through `editWorkbook`
 * instead, from bytes to bytes, because current results and grown rows come about only there.
 * Refusals are recognised by their reason.
 */
import { cellName, parseCell, parseRange } from '@qor/core/cells';
import { describe, expect, test } from 'vitest';
import { createFontMetrics } from '../font-metrics';
import { type TestCells, workbookOf } from './calculation/test-workbook';
import { editWorkbook, type SheetEdit, SheetEditor } from './edit';
import type { Sheet } from './sheet';
import { contentsOf, relationships, workbookOf as workbookOfParts, writtenXml } from './test-file';
import { Workbook } from './workbook';

/**
 * Months count from 0 here, so 2 is March. The fixed time keeps results from varying with the day
 * on which the tests run.
 */
const TOOLS = { now: new Date(2026, 2, 15), metrics: createFontMetrics(() => null) };
const at = (name: string) => parseCell(name)!;
const rangeName = ({ from, to }: Sheet['merges'][number]) => `${cellName(from)}:${cellName(to)}`;

/**
 * The merges are put on the sheet directly, so a test can start from merged cells without relying
 * on the `merge` edit.
 */
function sheetOf(cells: TestCells, merges: string[] = [], others: Record<string, TestCells> = {}): Sheet {
  const sheet = workbookOf({ Sheet1: cells, ...others }).sheets[0]!;
  sheet.addMerges(merges.map((merge) => parseRange(merge)!));
  return sheet;
}

/**
 * `kind` is also the name of the editor's method. Each edit gets a new editor, because an editor
 * remembers that it has already unshared the formulas. The cast is needed since the compiler
 * cannot pair the remaining options with the method chosen at run time.
 */
function edit(sheet: Sheet, { kind, ...options }: SheetEdit): void {
  new SheetEditor(sheet.workbook, sheet.name)[kind](options as never);
}

/** What the sheet holds after an edit, its merged ranges last. */
function edited(sheet: Sheet, change: SheetEdit): unknown[] {
  edit(sheet, change);
  return [contentsOf(sheet), sheet.merges.map(rangeName)];
}

/**
 * Only the code and the reason are compared, so the wording of a message can change freely.
 */
const refusal = (reason: string) => expect.objectContaining({ code: 'SHEET_EDIT', details: { reason } });

/** A sheet with a table in B3:C5, whose headings stand in row 3. */
function sheetWithTable(): Sheet {
  // The table is a part of its own, which the relationships part ties to the sheet.
  return workbookOfParts(
    ['<sheetData><row r="3"><c r="B3"><v>1</v></c><c r="A3"><f>1</f></c></row></sheetData>'],
    {
      'xl/_rels/sheet1.xml.rels': relationships(['table', 'table.xml']),
      'xl/table.xml': '<table ref="B3:C5"/>',
    },
  ).sheets[0]!;
}

describe('rows and columns', () => {
  test('new rows look and calculate like theirs', () => {
    const sheet = sheetOf(
      { B5: 2, C5: '=B5*2', D5: '=SUM(C$1:C5)', E5: '=C4+B$9', F5: '=SUM(B1:B5)', B6: 7, C9: '=SUM(C5:C5)' },
      ['D5:E5', 'A1:A4'],
    );
    sheet.setRowHeight(5, 33);
    sheet.setStyle(at('B5'), 3);
    // Rows 6 and 7 are new. They repeat the formulas of C5, D5 and E5 with relative references
    // moved along, but not the value in B5 or the sum in F5. What stood in row 6 or below moves by
    // two, so B$9 becomes B$11, and the one-row sum C5:C5 grows to C5:C7. The merge D5:E5 lies
    // within the row and is repeated; A1:A4 ends above it and stays.
    expect(edited(sheet, { kind: 'insertRows', row: 5, count: 2 })).toEqual([
      {
        ...{ B5: '2', C5: '=B5*2', D5: '=SUM(C$1:C5)', E5: '=C4+B$11', F5: '=SUM(B1:B5)' },
        ...{ C6: '=B6*2', D6: '=SUM(C$1:C6)', E6: '=C5+B$11' },
        ...{ C7: '=B7*2', D7: '=SUM(C$1:C7)', E7: '=C6+B$11' },
        B8: '7',
        C11: '=SUM(C5:C7)',
      },
      ['D5:E5', 'A1:A4', 'D6:E6', 'D7:E7'],
    ]);
    // Height and style are copied even where the value is not. Row 8 is the old row 6 and keeps
    // the default height of 15.
    expect([sheet.rowHeight(7), sheet.styleIndex(at('B7')), sheet.rowHeight(8)]).toEqual([33, 3, 15]);
  });

  test('rows above a row leave what ends before them', () => {
    const sheet = sheetOf({ A4: 4, A5: 5, B5: '=A5+A4', A6: '=SUM(A1:A4)' });
    // Row 5 itself is the new one and stays empty; its old content moves to row 6. The sum over
    // A1:A4 ends just before the new row, so it moves to A7 without growing.
    expect(edited(sheet, { kind: 'insertRows', row: 5, isAbove: true })).toEqual([
      { A4: '4', A6: '5', B6: '=A6+A4', A7: '=SUM(A1:A4)' },
      [],
    ]);
  });

  test('deleted rows leave the others with what they look at', () => {
    const sheet = sheetOf({ A1: '=A9+A6', A5: 5, A6: 6, A9: '=SUM(A1:A8)' }, ['B2:B5', 'C7:C8']);
    // A6 is gone, so the reference to it becomes #REF!, while A9 is followed to A7. The range
    // A1:A8 loses two rows and becomes A1:A6. The merge B2:B5 only loses its last row, and C7:C8
    // moves up by two.
    expect(edited(sheet, { kind: 'deleteRows', row: 5, count: 2 })).toEqual([
      { A1: '=A7+#REF!', A7: '=SUM(A1:A6)' },
      ['B2:B4', 'C5:C6'],
    ]);
  });

  test('new columns look like theirs and are empty', () => {
    const sheet = sheetOf({ A1: 1, B1: 2, C1: '=A1+B1', A2: 3 });
    sheet.setColumnWidth(1, 99);
    sheet.setStyle(at('A2'), 4);
    expect(edited(sheet, { kind: 'insertColumns', column: 1, count: 2 })).toEqual([
      { A1: '1', D1: '2', E1: '=A1+D1', A2: '3' },
      [],
    ]);
    // Columns 2 and 3 are new and take the width of column 1. Column 4 is the old column 2, with
    // its default width of 64. C2 gets the style of A2 although it has no content.
    expect([sheet.columnWidth(3), sheet.columnWidth(4), sheet.styleIndex(at('C2'))]).toEqual([99, 64, 4]);
    // This takes out B, C and D, so E1 moves back to B1 and its reference to D1 is lost.
    expect(edited(sheet, { kind: 'deleteColumns', column: 2, count: 3 })).toEqual([
      { A1: '1', B1: '=A1+#REF!', A2: '3' },
      [],
    ]);
  });

  test('rows without cells never leave the sheet', () => {
    // Row 1048576 is the last one a sheet has. It holds only a height, so it is dropped when the
    // rows move down; with a cell in it the same edit is refused with "rows".
    const sheet = workbookOfParts(['<sheetData><row r="2"/><row r="1048576" ht="9"/></sheetData>'])
      .sheets[0]!;
    edit(sheet, { kind: 'insertRows', row: 1 });
    expect([...sheet.rows.keys()]).toEqual([3]);
  });

  test('sizes change within their limits', () => {
    const sheet = sheetOf({});
    edit(sheet, { kind: 'resize', axis: 'row', from: 1, to: 5000, size: 500 });
    edit(sheet, { kind: 'resize', axis: 'column', from: 16_383, to: 20_000, size: 99 });
    // The height of 500 is cut to 409, and the change reaches row 1001 but not row 1002.
    expect([1, 1001, 1002].map((row) => sheet.rowHeight(row))).toEqual([409, 409, 15]);
    // Column 16384 is the last of a sheet, so the range is cut there.
    expect([16_382, 16_384].map((column) => sheet.columnWidth(column))).toEqual([64, 99]);
  });
});

describe('cells', () => {
  // A point groups digits and a comma starts the decimals. Leading zeros, spaces between digits
  // and long digit strings survive as typed, and a leading apostrophe is dropped. In a formula the
  // semicolon becomes a comma and the line break a space. An empty value leaves no content.
  test.each([
    [' 1.234,5 ', '1234.5'],
    ['007', '007'],
    ['0912 345 678', '0912 345 678'],
    ['9704366812345679', '9704366812345679'],
    ['19036825672019', '19036825672019'],
    ["'123", '123'],
    [' hai từ', ' hai từ'],
    ['=', '='],
    ['=sum(A1;\nB1)', '=sum(A1, B1)'],
    ['', undefined],
  ])('%j typed is stored as %j', (value, expected) => {
    // C3 is covered by the merge, so what is typed there has to arrive in its first cell, B2.
    const sheet = sheetOf({ B2: 'x' }, ['B2:C3']);
    edit(sheet, { kind: 'setCell', cell: 'C3', value });
    expect(contentsOf(sheet).B2).toBe(expected);
  });

  // Typing what a cell already shows keeps its stored value: the quarter of a day in 45292.25
  // survives, and a cell that shows only the year keeps 45292 instead of becoming 2024. Other
  // input is read by the cell's format, with the day before the month, so 2/1/2024 is 45293, one
  // day after 45292.
  test.each([
    ['s="0"><v>45292.25</v>', '01/01/2024', 's="0"><v>45292.25</v>'],
    ['s="0"><v>45292.25</v>', '2/1/2024', 's="0"><v>45293</v>'],
    ['s="0">', '1.1.2024', 's="0"><v>45292</v>'],
    ['s="2">', '8,5%', 's="2"><v>0.085</v>'],
    ['s="0">', '7h', 's="0" t="inlineStr"'],
    ['s="1"><v>45292</v>', '2024', 's="1"><v>45292</v>'],
    ['s="0" t="b"><v>1</v>', 'TRUE', 's="0" t="b"><v>1</v>'],
  ])('a cell with %s takes %s for what it shows', (stored, value, expected) => {
    // `s` in a cell is an index into `cellXfs`: 0 is a date, 1 shows only the year and 2 is a
    // percentage.
    const styles =
      '<numFmts><numFmt numFmtId="164" formatCode="yyyy"/></numFmts><cellXfs><xf numFmtId="14"/><xf numFmtId="164"/><xf numFmtId="9"/></cellXfs>';
    // `stored` begins inside the opening tag of the cell and closes it itself, so only the end tag
    // is added here.
    const sheet = workbookOfParts([`<sheetData><row r="1"><c r="A1" ${stored}</c></row></sheetData>`], {
      'xl/styles.xml': `<styleSheet>${styles}</styleSheet>`,
    }).sheets[0]!;
    edit(sheet, { kind: 'setCell', cell: 'A1', value });
    expect(writtenXml(sheet.root)).toContain(expected);
  });

  test('numbers are numbers, and long ones stay the text that was typed', () => {
    const sheet = sheetOf({});
    edit(sheet, { kind: 'paste', cell: 'A1', rows: [['12', '9704366812345679', 'hai\ndòng']] });
    // A cell without the attribute `t` holds a number. The 16 digits exceed what a number keeps
    // exactly, so they are stored as text.
    expect(['A1', 'B1', 'C1'].map((name) => sheet.cell(at(name))?.attributes.t)).toEqual([
      undefined,
      'inlineStr',
      'inlineStr',
    ]);
    // Without wrapping, the line break in the text would not show.
    expect(sheet.workbook.styles.alignment(sheet.styleIndex(at('C1'))).wrap).toBe(true);
  });

  test('a block of texts passes over merged cells and shares its formats', () => {
    const sheet = sheetOf({}, ['B2:C2']);
    const formats = sheet.workbook.styles.formats.length;
    const rows = [
      ['a\nb', 'lost'],
      ['c\nd', '=B2'],
    ];
    // The text for C2 is dropped because the merge covers that cell, and the next row still starts
    // in column B.
    expect(edited(sheet, { kind: 'paste', cell: 'B2', rows })).toEqual([
      { B2: 'a\nb', B3: 'c\nd', C3: '=B2' },
      ['B2:C2'],
    ]);
    // B2 and B3 both need wrapping. The bound leaves room for an intermediate format, but not for
    // formats that pile up with each cell.
    expect(sheet.workbook.styles.formats.length - formats).toBeLessThanOrEqual(2);
  });

  test('are cleared of their content, their look or both', () => {
    const sheet = sheetOf({ A1: 1, B1: 2, C1: 3 });
    for (const name of ['A1', 'B1', 'C1']) sheet.setStyle(at(name), 1);
    // Without `what`, only the content goes and the style stays. D1, in the last of these ranges,
    // has no cell yet and must not disturb the edit.
    edit(sheet, { kind: 'clear', range: 'A1' });
    edit(sheet, { kind: 'clear', range: 'B1', what: 'formats' });
    edit(sheet, { kind: 'clear', range: 'C1:D1', what: 'all' });
    expect(contentsOf(sheet)).toEqual({ B1: '2' });
    expect(['A1', 'B1', 'C1'].map((name) => sheet.styleIndex(at(name)))).toEqual([1, 0, 0]);
  });

  test('are merged around the one that has content, and taken apart again', () => {
    const sheet = sheetOf({ B2: '=C9' }, ['A1:B1']);
    // The corners are given in reverse, and the old merge A1:B1 lies wholly inside the new range,
    // so it is absorbed. The formula moves from B2 to A1 with its reference unchanged, as when a
    // cell is cut and pasted.
    expect(edited(sheet, { kind: 'merge', range: 'C2:A1', isCentered: true })).toEqual([
      { A1: '=C9' },
      ['A1:C2'],
    ]);
    const { styles } = sheet.workbook;
    expect(styles.alignment(sheet.styleIndex(at('C2'))).horizontal).toBe('center');
    // A1:B1 covers only part of the merge A1:C2, yet the whole merge is taken apart. The content
    // stays in A1.
    expect(edited(sheet, { kind: 'unmerge', range: 'A1:B1' })).toEqual([{ A1: '=C9' }, []]);
  });
});

describe('formulas that cells share', () => {
  // B1 holds the text of the formula and B2 and B3 only its index, so changing B1 alone would
  // leave them without a formula. C3 points to an index that no cell defines, so only its value 5
  // counts.
  const shared = () =>
    workbookOfParts([
      `<sheetData><row r="1"><c r="B1"><f t="shared" si="0" ref="B1:B3">A1*2</f></c></row><row r="2"><c r="B2"><f t="shared" si="0"/></c></row>
        <row r="3"><c r="B3"><f t="shared" si="0"/></c><c r="C3"><f t="shared" si="9"/><v>5</v></c></row></sheetData>`,
    ]).sheets[0]!;

  test.each<[SheetEdit, Record<string, string>]>([
    [
      { kind: 'insertRows', row: 2 },
      { B1: '=A1*2', B2: '=A2*2', B3: '=A3*2', B4: '=A4*2', C4: '5' },
    ],
    [
      { kind: 'setCell', cell: 'B1', value: '1' },
      { B1: '1', B2: '=A2*2', B3: '=A3*2', C3: '5' },
    ],
    [
      { kind: 'clear', range: 'B1' },
      { B2: '=A2*2', B3: '=A3*2', C3: '5' },
    ],
    [
      { kind: 'merge', range: 'A1:B1' },
      { A1: '=A1*2', B2: '=A2*2', B3: '=A3*2', C3: '5' },
    ],
  ])('keep their meaning after %o', (change, expected) => {
    // Every case needs a sheet of its own, as the edit changes it in place.
    const sheet = shared();
    edit(sheet, change);
    expect(contentsOf(sheet)).toEqual(expected);
  });
});

// A1:T1001 has 20 × 1,001 = 20,020 cells. XFD is the last column, so XFE1 lies outside and a paste
// of two columns at XFD1 would run over. Content in the last row or column blocks an insertion
// that would push it out. Deleting the first row or column of a merge is refused, unlike cutting
// off its last row.
test.each<[string, SheetEdit, TestCells, string[]]>([
  ['range', { kind: 'clear', range: 'A1:T1001' }, {}, []],
  ['range', { kind: 'setCell', cell: 'XFE1', value: '' }, {}, []],
  ['range', { kind: 'paste', cell: 'XFD1', rows: [['', 'b']] }, {}, []],
  ['rows', { kind: 'insertRows', row: 3 }, { A1048576: 1 }, []],
  ['rows', { kind: 'insertColumns', column: 3 }, { XFD1: 1 }, []],
  ['merged', { kind: 'deleteRows', row: 3 }, {}, ['A3:A5']],
  ['mergedColumn', { kind: 'deleteColumns', column: 1 }, {}, ['A3:B3']],
  ['one', { kind: 'merge', range: 'A1' }, {}, []],
  ['overlap', { kind: 'merge', range: 'A1:B2' }, {}, ['B2:C2']],
  ['content', { kind: 'merge', range: 'A1:B2' }, { A1: 1, B2: 2 }, []],
  ['notMerged', { kind: 'unmerge', range: 'B1:C9' }, {}, ['A1:B1']],
  ['formula_syntax', { kind: 'setCell', cell: 'A1', value: '=SUM(A1:A3' }, {}, []],
  ['formula_syntax', { kind: 'setCell', cell: 'A1', value: '=ROUND(A1)' }, {}, []],
  ['formula_function', { kind: 'setCell', cell: 'A1', value: '=FOO(1)' }, {}, []],
  ['formula_name', { kind: 'setCell', cell: 'A1', value: '=Sheet9!A1' }, {}, []],
  ['formula_external', { kind: 'setCell', cell: 'A1', value: '=[Book2]Sheet1!A1' }, {}, []],
])('refuses with "%s": %o', (reason, change, cells, merges) => {
  const sheet = sheetOf(cells, merges);
  const before = contentsOf(sheet);
  expect(() => edit(sheet, change)).toThrow(refusal(reason));
  // The sheet is changed in place and nothing is rolled back, so a refusal has to come before the
  // first change of content.
  expect(contentsOf(sheet)).toEqual(before);
});

// The first four cases touch the edges of B3:C5: a row after 2 or a column after 1 would push the
// table away, and row 5 and column 3 are its last ones.
test.each<SheetEdit>([
  { kind: 'insertRows', row: 2 },
  { kind: 'deleteRows', row: 5 },
  { kind: 'insertColumns', column: 1 },
  { kind: 'deleteColumns', column: 3 },
  { kind: 'clear', range: 'A3:B3' },
  { kind: 'merge', range: 'F5:G5' },
  { kind: 'setCell', cell: 'B3', value: 'x' },
])('leaves tables alone: %o', (change) => {
  expect(() => edit(sheetWithTable(), change)).toThrow(refusal('table'));
});

test('an edit gives a new file with current results and without the old order of calculation', () => {
  const workbook = workbookOfParts(
    ['<sheetData><row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f></c></row></sheetData>'],
    {
      'xl/_rels/workbook.xml.rels': relationships(
        ['worksheet', 'sheet1.xml'],
        ['styles', 'styles.xml'],
        ['calcChain', 'calcChain.xml'],
      ),
      'xl/calcChain.xml': '<calcChain/>',
    },
  );
  // `editWorkbook` opens the bytes anew on each call, so the later calls start from the unchanged
  // workbook.
  const bytes = workbook.save();
  const change: SheetEdit = { kind: 'setCell', cell: 'A1', value: '21' };
  const saved = Workbook.open(editWorkbook(bytes, 'Sheet1', change, TOOLS));
  // B1 was stored without a result, so 42 can only come from calculating 21 × 2.
  expect(saved.sheets[0]!.displayText(at('B1'))).toBe('42');
  expect(saved.archive.bytes('xl/calcChain.xml')).toBeUndefined();
  expect(() => editWorkbook(bytes, 'Nope', change, TOOLS)).toThrow(refusal('sheet'));
  // Every object has a `constructor`, so looking the method up by name would find one. The list of
  // kinds has to stop it.
  expect(() => editWorkbook(bytes, 'Sheet1', { kind: 'constructor' } as never, TOOLS)).toThrow(
    refusal('kind'),
  );
});

test('rows grow for what is pasted into them, but not those whose height was chosen', () => {
  // One row free to grow, one with a chosen height, one already taller than needed and one that
  // the paste does not reach.
  const rows = ['ht="15"', 'ht="15" customHeight="1"', 'ht="90"', 'ht="15"'];
  const data = rows.map((height, index) => `<row r="${index + 1}" ${height}><c r="B${index + 1}"/></row>`);
  const bytes = workbookOfParts([`<sheetData>${data.join('')}</sheetData>`]).save();
  const texts = Array(3).fill(['một\nhai\nba']);
  const change: SheetEdit = { kind: 'paste', cell: 'A1', rows: texts };
  const sheet = Workbook.open(editWorkbook(bytes, 'Sheet1', change, TOOLS)).sheets[0]!;
  const [first, ...others] = [1, 2, 3, 4].map((row) => sheet.rowHeight(row));
  // The exact height depends on the font metrics, so the test asks only for more than 33 points
  // for three lines.
  expect(first).toBeGreaterThan(3 * 11);
  expect(others).toEqual([15, 90, 15]);
});
