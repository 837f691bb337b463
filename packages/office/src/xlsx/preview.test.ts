/*
 * Checks the grid that a sheet is shown as, from small workbooks written as XML strings. The
 * shared helper packs the inside of one worksheet, saves it, opens the bytes again and previews
 * the sheet at a fixed time, so the tests go through reading as well. The cases cover looks and
 * values, merged ranges, the limits of the area and of the text, references from other sheets, and
 * hidden sheets.
 */
import { describe, expect, test } from 'vitest';
import { describeWorkbook, previewSheet } from './preview';
import { packageOf } from './test-file';
import { Workbook } from './workbook';

/**
 * Months count from 0, so this is 29 February 2024, the day that TODAY() must give below.
 */
const now = new Date(2024, 1, 29, 8, 30);
const preview = (inside: string, parts?: Record<string, string>) =>
  previewSheet(Workbook.open(packageOf([inside], parts).save()), 'Sheet1', { now });
/**
 * Object.entries goes through whole-number keys in ascending order, so the rows come out sorted
 * however a test writes them.
 */
const rows = (cells: Record<number, string>) =>
  `<sheetData>${Object.entries(cells)
    .map(([row, inside]) => `<row r="${row}">${inside}</row>`)
    .join('')}</sheetData>`;
/**
 * No sheet is visible here, which leads to the last resort in choosing a sheet.
 */
const HIDDEN = `<workbook><sheets><sheet name="A" state="hidden" r:id="r1"/><sheet name="B" state="hidden" r:id="r2"/></sheets></workbook>`;

test('shows calculated cells with their looks', () => {
  // The stored 1 of A2 must give way to the date worked out at `now`. B2 has neither content nor a
  // style and so is absent from the expected cells.
  const grid = preview(
    `<sheetViews><sheetView showGridLines="0"/></sheetViews>${rows({
      1: '<c r="A1" s="1"><v>1234.5</v></c><c r="B1" t="b"><v>1</v></c><c r="C1" t="inlineStr"><is><r><t>a</t></r><r><rPr><b/><rFont val="Arial"/></rPr><t>b</t></r></is></c>',
      2: '<c r="A2" s="2"><f>TODAY()</f><v>1</v></c><c r="B2"/>',
    })}<pageSetup paperSize="5"/><drawing/>`,
  );
  expect(grid).toMatchObject({
    name: 'Sheet1',
    orientation: 'portrait',
    fit: 'none',
    paper: 'Legal',
    columns: [64, 64, 64],
    rows: [15, 15],
    showsGrid: false,
    isTruncated: false,
    hasPictures: true,
  });
  const plain = { rowSpan: 1, columnSpan: 1, isFormula: false, formula: null };
  // A boolean has isNumber set here, whereas printing counts the type 'b' among the texts.
  expect(grid.cells).toEqual([
    { ref: 'A1', row: 1, column: 1, ...plain, style: 1, text: '1,234.50', raw: '1234.5', isNumber: true },
    { ref: 'B1', row: 1, column: 2, ...plain, style: 0, text: 'TRUE', raw: 'TRUE', isNumber: true },
    {
      ...{ ref: 'C1', row: 1, column: 3, ...plain, style: 0, text: 'ab', raw: 'ab', isNumber: false },
      runs: [
        { text: 'a', font: null },
        { text: 'b', font: expect.objectContaining({ name: 'Arial', bold: true }) },
      ],
    },
    {
      ...{ ref: 'A2', row: 2, column: 1, ...plain, style: 2, text: '29/02/2024', raw: '29/02/2024' },
      ...{ isFormula: true, formula: 'TODAY()', isNumber: true },
    },
  ]);
  expect(Object.keys(grid.styles)).toEqual(['0', '1', '2']);
});

test('shows a merged range once, with the lines at its far ends', () => {
  // The right border belongs to D3, the last cell of the range, and B2 has no style of its own. B2
  // therefore shows it through edge, and D3 itself is left out as covered.
  const grid = preview(
    `${rows({ 3: '<c r="D3" s="1"/>' })}<mergeCells><mergeCell ref="B2:D3"/></mergeCells>`,
    {
      'xl/styles.xml': `<styleSheet><borders><border/><border><right style="thin"/></border></borders>
      <cellXfs><xf/><xf borderId="1"/></cellXfs></styleSheet>`,
    },
  );
  expect(grid.cells).toEqual([
    expect.objectContaining({
      ref: 'B2',
      rowSpan: 2,
      columnSpan: 3,
      edge: { right: { style: 'thin', color: '#000000' }, bottom: null },
    }),
  ]);
});

describe('the area', () => {
  const cell = (name: string, inside = '') => `<c r="${name}" s="1">${inside}</c>`;
  const merge = (ref: string) => `<mergeCells><mergeCell ref="${ref}"/></mergeCells>`;
  // The expected triple is rows, columns and isTruncated. ET is column 150 and is cut to 100; BH
  // is column 60, too far for a mere look, while AN is column 40 and counts. The range down to row
  // 320 passes the 300 rows and is ignored whole, so its three columns don't count either.
  test.each<[string, string, [number, number, boolean]]>([
    ['an empty sheet', rows({}), [1, 1, false]],
    ['content far down', rows({ 500: cell('B500', '<v>1</v>') }), [300, 2, true]],
    ['content far right', rows({ 1: cell('ET1', '<v>1</v>') }), [1, 100, true]],
    ['a look far right', rows({ 2: cell('BH2') }), [1, 1, false]],
    ['a look nearby', rows({ 2: cell('AN2') }), [2, 40, false]],
    ['a merged range', rows({}) + merge('A1:C4'), [4, 3, false]],
    ['a merged range that is too tall', rows({}) + merge('A1:C320'), [1, 1, false]],
  ])('of %s', (_, inside, [height, width, isTruncated]) => {
    const grid = preview(inside);
    expect([grid.rows.length, grid.columns.length, grid.isTruncated]).toEqual([height, width, isTruncated]);
  });
});

test('cuts long texts, and shows the stored result of a formula that cannot be read', () => {
  // The lone backtick is no formula that can be parsed, and B2 shares it through si="0". Both
  // cells must still count as formulas and show their stored 7 and 8, one character each.
  const grid = preview(
    rows({
      1: `<c r="A1" t="str"><v>${'x'.repeat(5000)}</v></c><c r="B1"><f t="shared" si="0">\`</f><v>7</v></c>`,
      2: '<c r="B2"><f t="shared" si="0"/><v>8</v></c>',
    }),
  );
  expect(grid.cells.map(({ text, isFormula }) => [text.length, isFormula])).toEqual([
    [2000, false],
    [1, true],
    [1, true],
  ]);
  expect(grid.cells.filter(({ isShortened }) => isShortened).map(({ ref }) => ref)).toEqual(['A1']);
});

test('refuses a sheet whose cells share one text of many pieces', () => {
  // Each cell counts 2,000 characters of text, 2,000 of raw and 500 runs of 2,100, which is
  // 1,054,000. The 48th cell thus passes the limit of 50,000,000, although the file holds the text
  // just once.
  const cells = '<c t="s"><v>0</v></c>'.repeat(100);
  const run = `<r><rPr/><t>${'x'.repeat(2000)}</t></r>`;
  const strings = `<sst><si>${run.repeat(500)}</si></sst>`;
  const inside = `<sheetData>${`<row>${cells}</row>`}</sheetData>`;
  expect(() => preview(inside, { 'xl/strings.xml': strings })).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_TOO_LARGE' }),
  );
});

test('tells which cells other sheets look at', () => {
  // A2 has no sheet name and so means the reader's own sheet, and C1 reads B1 from within Sheet1:
  // neither is listed. The lower-case sheet1 must match all the same.
  const reader = rows({ 1: '<c r="A1"><f>Sheet1!$B$3*2+A2</f></c><c r="B1"><f>SUM(sheet1!A1:A9)</f></c>' });
  const workbook = Workbook.open(packageOf([rows({ 1: '<c r="C1"><f>B1</f></c>' }), reader]).save());
  expect(previewSheet(workbook, 'Sheet1', { now }).readElsewhere).toEqual(['B3', 'A1:A9']);
});

test('lists the sheets that people see', () => {
  const bytes = packageOf(['<sheetData/>', '<sheetData/>'], { 'xl/workbook.xml': HIDDEN }).save();
  expect(describeWorkbook(bytes)).toEqual([]);
  // With an unknown name and no visible sheet, the first sheet is taken, hidden or not.
  expect(previewSheet(Workbook.open(bytes), 'missing', { now }).name).toBe('A');
  expect(describeWorkbook(packageOf(['<sheetData/>']).save())).toEqual([{ name: 'Sheet1' }]);
});
