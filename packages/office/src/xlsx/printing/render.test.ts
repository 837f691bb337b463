/*
 * Builds small workbooks from strings of sheet markup, renders them and compares the items on the
 * pages with positions worked out by hand. A cell table passes through `sheetOf`, which writes the
 * sheet, and `fileOf`, which packs sheets, names and the shared styles, to `render` or
 * `pageLayout`; `linesOf` then reduces a page to its texts. The expected numbers rest on the fixed
 * metrics, on `SIZES` and on the position of each style in `STYLES`, so a change to one of these
 * shifts results in many tests. The cases go from the division into pages, through cell text,
 * headers and drawings, to the limits that cut a rendering short.
 */
import { describe, expect, it } from 'vitest';
import { createFontMetrics } from '../../font-metrics';
import type { RenderedPage, RenderedPages, TextItem } from '../../page-model';
import type { CellMark } from '../fill';
import { previewSheet } from '../preview';
import { packageOf, relationships } from '../test-file';
import { Workbook } from '../workbook';
import { parseHeader } from './header-footer';
import { pageLayout, renderExcel } from './render';

/** At 12 points every character is 6 wide and a line 12 high. */
const metrics = createFontMetrics(() => ({ advance: () => 0.5, ascent: 0.8, descent: 0.2, leading: 0 }));

/**
 * These numbers are positions in the `cellXfs` of `STYLES`, where 0 is the plain `<xf/>`. A new
 * format belongs at the end of both lists, or the numbers after it point to the wrong one.
 */
const STYLE = {
  money: 1,
  date: 2,
  right: 3,
  wrapped: 4,
  filled: 5,
  boxed: 6,
  justified: 7,
  wrappedMoney: 8,
  shrunkMoney: 9,
  across: 10,
  moment: 11,
  capitals: 12,
  title: 13,
  upwards: 14,
  downwards: 15,
  stacked: 16,
  crossed: 17,
};
/**
 * Fonts, fills and borders are also referred to by position, which is why empty entries stand
 * first. Font 0 is the Normal one: its 12 points make a digit 6 wide, so that a column of 10
 * digits measures 60 points.
 */
const STYLES = `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="GENERAL"/></numFmts><fonts><font><sz val="12"/><name val="Thử"/></font><font><sz val="30"/><name val="Thử"/></font></fonts>
  <fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFEE00"/></patternFill></fill></fills>
  <borders><border/><border><left style="thick"/><bottom style="dashed"/></border>
  <border diagonalUp="1" diagonalDown="1"><diagonal style="medium"/></border></borders>
  <cellXfs><xf/><xf numFmtId="3"/><xf numFmtId="14"/><xf><alignment horizontal="right"/></xf>
  <xf><alignment wrapText="1"/></xf><xf fillId="1"/><xf borderId="1"/>
  <xf><alignment horizontal="justify" vertical="top"/></xf><xf numFmtId="3"><alignment wrapText="1"/></xf>
  <xf numFmtId="3"><alignment shrinkToFit="1"/></xf>
  <xf><alignment horizontal="centerContinuous"/></xf><xf numFmtId="22"/><xf numFmtId="164"/>
  <xf fontId="1"><alignment wrapText="1"/></xf><xf><alignment textRotation="90"/></xf>
  <xf><alignment textRotation="180" horizontal="center"/></xf><xf><alignment textRotation="255"/></xf>
  <xf borderId="2"/></cellXfs></styleSheet>`;

/** Columns of 60 points with room for 9 characters, 8 to a page; rows of 20 points, 36 to a page. */
const SIZES = '<sheetFormatPr defaultColWidth="10" defaultRowHeight="20" customHeight="1"/>';
/**
 * Without a `pageSetup` beside it this asks for one page in both directions; with
 * `fitToHeight="0"` only the width is bound.
 */
const FIT = '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>';

/**
 * A bare value takes style 0. With `null` the cell is written with its style but without a value,
 * as for a cell that has only a fill or a border.
 */
type Cells = Record<string, string | number | null | [value: string | number | null, style: number]>;

/**
 * Rows are written in the order in which the table first names them, and cells in the order of the
 * table. Values go into the markup as they are, so a text with `&` or `<` has to be escaped by the
 * test.
 */
function sheetOf(cells: Cells, more = ''): string {
  const rows = new Map<string, string>();
  for (const [name, entry] of Object.entries(cells)) {
    const [value, style] = Array.isArray(entry) ? entry : [entry, 0];
    const inside =
      typeof value === 'string' ? `<is><t>${value}</t></is>` : value === null ? '' : `<v>${value}</v>`;
    const type = typeof value === 'string' ? 'inlineStr' : 'n';
    // Only the column letters are taken off: `A36` gives `36`.
    const row = name.replace(/\D+/, '');
    rows.set(row, `${rows.get(row) ?? ''}<c r="${name}" s="${style}" t="${type}">${inside}</c>`);
  }
  const data = [...rows].map(([row, inside]) => `<row r="${row}">${inside}</row>`).join('');
  return `${SIZES}<sheetData>${data}</sheetData>${more}`;
}

/**
 * The sheets are called Sheet1, Sheet2 and so on, and names, marks and expectations in the tests
 * rely on that.
 */
function fileOf(sheets: string[], names = '', parts: Record<string, string> = {}): Uint8Array {
  const entries = sheets.map((_, index) => `<sheet name="Sheet${index + 1}" r:id="r${index + 1}"/>`).join('');
  const workbook = `<workbook><sheets>${entries}</sheets><definedNames>${names}</definedNames></workbook>`;
  // `parts` is spread last, so a test can put its own `xl/styles.xml` in place of `STYLES`.
  return packageOf(sheets, { 'xl/styles.xml': STYLES, 'xl/workbook.xml': workbook, ...parts }).save();
}

/**
 * `localSheetId` counts from 0 and ties the name to the first sheet. A test that needs another
 * sheet replaces the number in the result.
 */
const named = (name: string, text: string) =>
  `<definedName name="_xlnm.${name}" localSheetId="0">${text}</definedName>`;
const merged = (range: string) => `<mergeCells><mergeCell ref="${range}"/></mergeCells>`;
const render = (file: Uint8Array, marks?: CellMark[]) => renderExcel(file, { metrics, marks });
const firstPage = (cells: Cells, more = '') => render(fileOf([sheetOf(cells, more)])).pages[0]!;

/** What stands on each baseline, in drawing order. */
function linesOf({ items }: RenderedPage): string[] {
  // The key is the exact `y`, so texts join only where their baselines are equal. Nothing is
  // sorted: the strings follow the order of the items, not their place from left to right.
  const lines = new Map<number, string>();
  for (const item of items)
    if (item.type === 'text') lines.set(item.y, (lines.get(item.y) ?? '') + item.text);
  return [...lines.values()];
}

describe('planning', () => {
  // Only the properties that a case lists are compared. Heights decide most of these: 39 rows are
  // 780 points, and a scale of 0.94 brings them to about 733, on one page; 40 rows are 800, too
  // much to shrink, so they keep scale 1 and take two pages. With a manual break after row 2
  // nothing shrinks, and the 37 rows left over are one more than a page holds, which makes three
  // pages.
  it.each<[string, Cells, string, object]>([
    ['an empty sheet', {}, '', { across: 1, down: 1, scale: 1 }],
    ['a ninth column', { I1: 'x' }, '', { across: 2, down: 1 }],
    [
      'a fill and a border',
      { I1: [null, STYLE.filled], A50: [null, STYLE.boxed] },
      '',
      { across: 2, down: 2 },
    ],
    ['a cell with only an alignment', { I1: [null, STYLE.right] }, '', { across: 1 }],
    ['a text that runs on past the last column of a page', { H1: 'một hai ba bốn' }, '', { across: 2 }],
    ['a sheet 6 % too tall', { A39: 'x' }, '', { down: 1, scale: 0.94 }],
    ['a sheet 9 % too tall', { A40: 'x' }, '', { down: 2, scale: 1 }],
    ['a manual break', { A39: 'x' }, '<rowBreaks><brk id="2"/></rowBreaks>', { down: 3, scale: 1 }],
    ['fitting one page', { A110: 'x' }, FIT, { across: 1, down: 1, scale: 0.33 }],
    [
      'a manual break in a sheet that fits one page',
      { C9: 'x' },
      `${FIT}<rowBreaks><brk id="2"/></rowBreaks><colBreaks><brk id="2"/></colBreaks>`,
      { across: 1, down: 1 },
    ],
    [
      'a manual break in a sheet that fits the width',
      { C9: 'x' },
      `${FIT}<pageSetup fitToHeight="0"/><rowBreaks><brk id="2"/></rowBreaks>`,
      { across: 1, down: 2 },
    ],
    [
      'fitting the width',
      { P110: 'x' },
      `${FIT}<pageSetup fitToHeight="0"/>`,
      { across: 1, down: 2, scale: 0.52 },
    ],
    ['landscape paper', { L1: 'x' }, '<pageSetup orientation="landscape"/>', { across: 1 }],
    ['a scale of 0', { A1: 'x' }, '<pageSetup scale="0"/>', { scale: 1 }],
  ])('%s', (_name, cells, more, layout) => {
    // The name matches no sheet on purpose: the layout of the only sheet in the file is expected
    // all the same.
    expect(
      pageLayout(Workbook.open(fileOf([sheetOf(cells, more)])), 'no such sheet', { metrics }),
    ).toMatchObject(layout);
  });

  // The comma within the quoted sheet name must not split the area, while the one between two
  // ranges gives each range its own page. Whole columns and rows end where the cells do. An area
  // given by a formula such as `OFFSET` leaves the whole sheet to print.
  it.each([
    ["'Thu, chi'!$A$1:$A$2", [['a', 'b']]],
    ['Sheet1!$A$2:$A$2,Sheet1!$C$1:$C$2', [['b'], ['c']]],
    ['Sheet1!$A:$A', [['a', 'b']]],
    ['Sheet1!$2:$2', [['b']]],
    ['OFFSET(Sheet1!$A$1,0,0,2,1)', [['ac', 'b']]],
  ])('prints the area %s', (area, pages) => {
    const file = fileOf([sheetOf({ A1: 'a', C1: 'c', A2: 'b' })], named('Print_Area', area));
    expect(render(file).pages.map(linesOf)).toEqual(pages);
  });

  it('repeats title rows and columns, and goes across first where the sheet says so', () => {
    const cells = { A1: 'TT', I1: 'Ngày', A2: '1', I2: 'x', A40: '39', I40: 'y' };
    const order = '<pageSetup pageOrder="overThenDown"/>';
    const file = fileOf([sheetOf(cells, order)], named('Print_Titles', 'Sheet1!$A:$A,Sheet1!$1:$1'));
    const { pages } = render(file);
    expect(pages.map(linesOf)).toEqual([
      ['TT', '1'],
      ['TTNgày', '1x'],
      ['TT', '39'],
      ['TTNgày', '39y'],
    ]);
    const xOf = (page: number, text: string) =>
      pages[page]!.items.find((item) => item.type === 'text' && item.text === text);
    expect([xOf(1, '1'), xOf(1, 'x')]).toMatchObject([{ x: 53 }, { x: 113 }]);
  });

  // Rows 31 to 36 are on the first page: the fill begins at 54 + 30 × 20 = 654 and is 6 × 20 = 120
  // high. The other 14 rows give 280 on the second. The text sits at the bottom of the range, on
  // the baseline of B50, and is therefore drawn on the second page only.
  it('parts a merged range between its pages', () => {
    const file = fileOf([sheetOf({ A31: ['Phòng', STYLE.filled], B50: 'x' }, merged('A31:A50'))]);
    const { pages } = render(file);
    expect(pages.map(linesOf)).toEqual([[], ['Phòngx']]);
    expect(pages.map(({ items }) => items[0])).toMatchObject([
      { type: 'rect', y: 654, height: 120 },
      { type: 'rect', y: 54, height: 280 },
    ]);
  });

  it('goes down before it goes across, repeats the title rows and marks the cell below them', () => {
    const cells = { A1: 'tên', I1: 'tiền', A36: 'cuối', A37: 'đầu', I45: 'hết' };
    // The quoted sheet name looks like a range of rows itself, and must not be taken for the title
    // rows. The replacement moves the name to the second sheet.
    const file = fileOf(
      [sheetOf({ A1: 'bìa' }), sheetOf(cells)],
      named('Print_Titles', "'$3:$4'!$1:$1").replace('"0"', '"1"'),
    );
    const mark = (key: string, row: number) => ({ key, sheet: 'Sheet2', address: { row, column: 1 } });
    const { pages, marks } = render(file, [mark('below', 37), mark('unprinted', 900)]);
    expect(pages.map(linesOf)).toEqual([['bìa'], ['tên', 'cuối'], ['tên', 'đầu'], ['tiền'], ['tiền', 'hết']]);
    // `page` counts from 0 over the whole workbook, so 2 is the second page of Sheet2. Row 37 is
    // the first there after the title row, which puts it at 54 + 20 = 74. The mark on row 900 has
    // no page and is left out.
    expect(marks).toEqual([
      { key: 'below', page: 2, rects: [{ x: 50.4, y: 74, width: expect.closeTo(60), height: 20 }] },
    ]);
  });

  // On the first page the titles are the rows themselves and take no extra room. With 100 rows on
  // two pages the three title rows stand again on the second, so the scale has to leave space for
  // them too.
  it.each([
    ['a full page', { A36: 'ký tên' }, '', 1],
    ['a sheet that fits one page', { A60: 'ký tên' }, FIT, 1],
    ['a sheet that fits two pages', { A100: 'ký tên' }, `${FIT}<pageSetup fitToHeight="2"/>`, 2],
  ])('pushes no row off %s for the titles', (_name, cells, more, down) => {
    const file = fileOf([sheetOf({ A1: 'tên', ...cells }, more)], named('Print_Titles', 'Sheet1!$1:$3'));
    expect(pageLayout(Workbook.open(file), 'Sheet1', { metrics })).toMatchObject({ down });
  });

  // An empty sheet is skipped as long as another one shows something. When none does, the first
  // still gets a page, so the result is not without pages.
  it('gives an empty sheet no page, unless it holds a mark or no sheet shows anything', () => {
    const sheetsOf = (sheets: Cells[], marks?: CellMark[]) =>
      render(fileOf(sheets.map((cells) => sheetOf(cells))), marks).pages.map(({ sheet }) => sheet);
    const mark = { key: 'trống', sheet: 'Sheet3', address: { row: 1, column: 1 } };
    expect(sheetsOf([{}, { A1: 'x' }, {}])).toEqual(['Sheet2']);
    expect(sheetsOf([{}, { A1: 'x' }, {}], [mark])).toEqual(['Sheet2', 'Sheet3']);
    expect(sheetsOf([{}, {}])).toEqual(['Sheet1']);
  });

  it('makes a row as tall as its lines where the file states no height', () => {
    // While `customHeight` is set on the sheet, `measureRows` keeps the stated 20 points. Taking
    // it away lets the row grow to three lines of 12. Nine characters fit a line, and `một hai ba`
    // would need ten.
    const sheet = sheetOf({ A1: ['một hai ba bốn năm sáu', STYLE.wrapped], A2: 'dưới' });
    const [page] = render(fileOf([sheet.replace(' customHeight="1"', '')])).pages;
    expect(linesOf(page!)).toEqual(['một hai', 'ba bốn', 'năm sáu', 'dưới']);
  });

  // The title has 13 characters of 15 points, 195 in all, and would wrap in the 120 points of
  // A1:B1. The row still counts one line of 30. A range over two rows adds nothing to the height
  // of its first row, which stays at 20.
  it.each([
    ['B1', 30],
    ['B2', 20],
  ])('makes such a row as tall as one line of a title merged with %s', (last, height) => {
    const sheet = sheetOf({ A1: ['PHIẾU ĐỀ NGHỊ', STYLE.title] }, merged(`A1:${last}`));
    const workbook = Workbook.open(fileOf([sheet.replace(' customHeight="1"', '')]));
    expect(pageLayout(workbook, 'Sheet1', { metrics }).rowHeight(1)).toBe(height);
  });

  // Row 6000 would need 167 pages, of which 100 are kept. Three sheets of 2160 rows would need 60
  // each, 180 together, and stop at 120, so there is one limit for a sheet and another for the
  // workbook.
  it.each<[string, string[], number]>([
    ['the pages of a sheet', [sheetOf({ A1: 'x', A6000: 'x' })], 100],
    ['the sheets of a workbook', Array(3).fill(sheetOf({ A2160: 'x' })), 120],
  ])('cuts %s and says so', (_name, sheets, count) => {
    const { pages, warnings } = render(fileOf(sheets));
    expect([pages.length, warnings]).toEqual([count, ['truncated']]);
  });
});

describe('the text of a cell', () => {
  const LONG = 'abcdefghijklmnopqrstuvwxyz';

  // Two columns are 120 points, room for 19 letters of 6 beside the cell margins. A number is held
  // to its width more strictly than a date: `12,500,000` and `15/03/2023` both have ten
  // characters, yet the number turns into signs and the date is shown. The wrapped text needs 36
  // points in a row of 20 and is aligned to the bottom, so only its last line is left.
  it.each<[string, Cells, string, string[]]>([
    ['runs on into empty neighbours only', { A1: LONG, C1: '!' }, '', ['abcdefghijklmnopqrs!']],
    ['runs leftwards when it is right-aligned', { B1: [LONG, STYLE.right] }, '', ['abcdefghijklmnopqrs']],
    [
      'keeps a last letter that nearly fits',
      { A1: 'abcdefghijklmnopqrst' },
      merged('A1:B1'),
      ['abcdefghijklmnopqrst'],
    ],
    ['stays inside its merged range', { A1: LONG }, merged('A1:B1'), ['abcdefghijklmnopqrs']],
    [
      'loses the wrapped lines that lie above its box',
      { A1: ['một hai ba bốn năm sáu', STYLE.wrapped] },
      '',
      ['năm sáu'],
    ],
    ['is a number that just fits', { A1: [1_250_000, STYLE.money] }, '', ['1,250,000']],
    ['is never a part of a number', { A1: [12_500_000, STYLE.money] }, '', ['#########']],
    ['nor a number broken into lines', { A1: [12_500_000, STYLE.wrappedMoney] }, '', ['#########']],
    ['unless it may shrink', { A1: [12_500_000, STYLE.shrunkMoney] }, '', ['12,500,000']],
    ['is a date that nearly fits', { A1: [45_000, STYLE.date] }, '', ['15/03/2023']],
    ['is never a part of a date', { A1: [45_000, STYLE.moment] }, '', ['#########']],
    [
      'is rounded in the General format',
      { A1: 12345.678966, A2: 1234567890.5, A3: [12345.678966, STYLE.capitals] },
      '',
      ['12345.679', '#########', '12345.679'],
    ],
  ])('%s', (_name, cells, more, lines) => {
    expect(linesOf(firstPage(cells, more))).toEqual(lines);
  });

  // H is the last column of its page. The first ten letters fill its 60 points and the rest opens
  // the next page; the parts joined give the text again, with the space kept at the start of the
  // second.
  it.each<[string, string, string, string[][]]>([
    ['a text that runs on', 'một hai ba bốn năm', '', [['một hai ba'], [' bốn năm']]],
    ['a merged range', 'một hai ba bốn năm', merged('H1:J1'), [['một hai ba'], [' bốn năm']]],
    ['a word longer than the margins', LONG, '', [['abcdefghij'], ['klmnopqrstuvwxyz']]],
  ])('goes on on the page to the right, each letter once: %s', (_name, text, more, pages) => {
    expect(render(fileOf([sheetOf({ H1: text }, more)])).pages.map(linesOf)).toEqual(pages);
  });

  // A1 has an empty `<v/>` and is calculated to 6. B1 keeps its stored 7 although the same formula
  // gives 6, so the two on one baseline read `67`.
  it('is the result of a formula that the file holds none for, and otherwise the stored one', () => {
    const cells = '<c r="A1"><f>2*3</f><v/></c><c r="B1"><f>2*3</f><v>7</v></c>';
    const [page] = render(fileOf([`<sheetData><row r="1">${cells}</row></sheetData>`])).pages;
    expect(linesOf(page!)).toEqual(['67']);
  });

  // The three cells are 180 wide and the text 24, so it begins some 78 points from the left margin
  // at 50.4. The neighbours have to carry the same alignment to be counted in.
  it('is centred across the empty cells that are selected with it', () => {
    const { items } = firstPage({
      A1: ['abcd', STYLE.across],
      B1: [null, STYLE.across],
      C1: [null, STYLE.across],
    });
    expect(items).toMatchObject([{ text: 'abcd', x: 128.5 }]);
  });

  // Nine characters fit, so `ab cd` is a line of its own, and its second word is pushed out to end
  // at 96 + 12 = 108, where the 7 ends too. The last line is not stretched and stays one item.
  it('puts numbers to the right, and leaves the last justified line ragged', () => {
    const { items } = firstPage({ A1: 7, A2: ['ab cd efgh ij', STYLE.justified] });
    const lefts = Object.fromEntries(
      items.flatMap((item) => (item.type === 'text' ? [[item.text, item.x]] : [])),
    );
    expect(lefts).toEqual({ 7: 102, 'ab ': 53, cd: 96, 'efgh ij': 53 });
  });

  // Both small letters have 0.65 of the size of their run, 6.5 for 10. `y` grows downwards, so the
  // raised one has the smaller value.
  it('raises and lowers small letters, as in m²', () => {
    const runs = [
      ['m', ''],
      ['2', 'superscript'],
      ['O', 'baseline'],
      ['3', 'subscript'],
    ].map(([text, place]) => `<r><rPr><sz val="10"/><vertAlign val="${place}"/></rPr><t>${text}</t></r>`);
    const cell = `<c r="A1" t="inlineStr"><is>${runs.join('')}</is></c>`;
    const [m, square, o, three] = render(fileOf([`${SIZES}<sheetData><row r="1">${cell}</row></sheetData>`]))
      .pages[0]!.items as TextItem[];
    expect([m, square, o, three].map((item) => item!.font.size)).toEqual([10, 6.5, 10, 6.5]);
    expect(m!.y).toBe(o!.y);
    expect([square!.y < m!.y, three!.y > m!.y]).toEqual([true, true]);
  });

  it('stands along the height of its cell where it is turned, or letter by letter', () => {
    const cells: Cells = {
      A1: ['abc', STYLE.upwards],
      B1: ['abc', STYLE.downwards],
      C1: ['ab', STYLE.stacked],
    };
    const ranges = ['A1:A2', 'B1:B2', 'C1:C2'].map((ref) => `<mergeCell ref="${ref}"/>`).join('');
    const { pages, warnings } = render(fileOf([sheetOf(cells, `<mergeCells>${ranges}</mergeCells>`)]));
    // The ranges end at 94. The upward text starts near that edge and runs up; the downward one
    // starts 18 points, its length, above its end at 91.6. The stacked letters have no turn and
    // share one `x`, in the middle of column C.
    expect(pages[0]!.items).toMatchObject([
      { text: 'abc', x: 108, y: 91.4, turn: { angle: -90, x: 108, y: 91.4 } },
      { text: 'abc', x: 136.8, y: 73.6, turn: { angle: 90, x: 136.8, y: 73.6 } },
      { text: 'a', x: 197.5 },
      { text: 'b', x: 197.5 },
    ]);
    expect(warnings).toEqual([]);
  });

  // Only numbers are hidden, with or without a number format. The `0` in D1 is a text and stays,
  // so that it joins the 10 to read `100`.
  it('is nothing for a zero that the sheet hides', () => {
    const views = '<sheetViews><sheetView showZeros="0"/></sheetViews>';
    const [page] = render(fileOf([views + sheetOf({ A1: 0, B1: [0, STYLE.money], C1: 10, D1: '0' })])).pages;
    expect(linesOf(page!)).toEqual(['100']);
  });

  // The order of the items is the order of painting. If the cells were drawn one after the other,
  // the fill of B1 would cover the text coming from A1; hence fills come first, then borders, then
  // texts.
  it('lies over the fill of the neighbour that it runs into, as the borders do', () => {
    const { items } = firstPage({ A1: [LONG, STYLE.boxed], B1: [null, STYLE.filled] });
    expect(items).toMatchObject([
      { type: 'rect', x: 110.4, fill: 'FFEE00' },
      { type: 'line', y1: 74, y2: 74, dash: 'dash', width: 0.5 },
      { type: 'line', x1: 50.4, x2: 50.4, width: 2.25 },
      { type: 'text' },
    ]);
  });
});

// The diagonal that goes up starts at the lower left corner, so its first `y` is the greater one.
it('crosses a cell by the lines between its corners', () => {
  const line = { type: 'line', x1: 50.4, x2: 110.4, width: 1.5 };
  expect(firstPage({ A1: [null, STYLE.crossed] }).items).toMatchObject([
    { ...line, y1: 74, y2: 54 },
    { ...line, y1: 54, y2: 74 },
  ]);
});

describe('headers and footers', () => {
  // `&G` asks for a picture, which is not drawn but leaves the warning `headers`. The footer is 18
  // wide and ends at 526.9 + 18 = 544.9, the right margin.
  it('number the pages of their sheet', () => {
    const codes = '<oddHeader>&amp;L&amp;A&amp;G</oddHeader><oddFooter>&amp;R&amp;P/&amp;N</oddFooter>';
    const { pages, warnings } = render(
      fileOf([sheetOf({ A50: 'x' }, `<headerFooter>${codes}</headerFooter>`)]),
    );
    expect(pages.map(linesOf)).toEqual([
      ['Sheet1', '1/2'],
      ['x', 'Sheet1', '2/2'],
    ]);
    expect(pages[0]!.items).toMatchObject([
      { x: 50.4, y: 31.2 },
      { x: 526.9, y: 817.9 },
    ]);
    expect(warnings).toEqual(['headers']);
  });

  // Numbering from 5 makes the pages 5, 6 and 7. The first page takes its own header although 5 is
  // odd. On the third, the cell text precedes the header in the items, so the header is at index
  // 1.
  it('may be others on the first and on even pages, and say when they are printed', () => {
    const codes = `<firstHeader>Bìa</firstHeader><evenHeader>Chẵn</evenHeader><oddHeader>&amp;P &amp;D &amp;T</oddHeader>`;
    const more = `<pageSetup useFirstPageNumber="1" firstPageNumber="5"/><headerFooter differentFirst="1" differentOddEven="1">${codes}</headerFooter>`;
    const [first, second, third] = render(fileOf([sheetOf({ A100: 'x' }, more)])).pages.map(linesOf);
    expect([first, second]).toEqual([['Bìa'], ['Chẵn']]);
    expect(third![1]).toMatch(/^7 \d\d\/\d\d\/\d{4} \d\d:\d\d$/);
  });

  // Text before a section code belongs to the centre. `-` keeps the font name, `&&` is one `&`,
  // and `&D` gives nothing as no values are passed. `&K01+050` takes colour 1 of the list, black,
  // and lightens it by half to 808080; the `K01+000` after it has no `&` and is plain text.
  it('change fonts by their codes, and begin each section in the plain one', () => {
    const base = { name: 'Thử', size: 12 };
    const text = '&"Arial,Bold"&14&KFF0000a&"-,Regular"&Ub&R&&&D&K01+050K01+000';
    const red = { name: 'Arial', size: 14, color: 'FF0000', italic: false };
    expect(parseHeader(text, base, {}, ['FFFFFF', '000000'])).toEqual({
      L: [],
      C: [
        { text: 'a', font: { ...red, bold: true } },
        { text: 'b', font: { ...red, bold: false, underline: true } },
      ],
      R: [
        { text: '&', font: base },
        { text: 'K01+000', font: { ...base, color: '#808080' } },
      ],
    });
  });
});

// The cell font is blue, the rule on C1:D1 green, and the format paints negative numbers red. Red
// wins in B1 and D1, while green replaces blue in C1. The preview reports only the colour that
// comes from the number format, and so gives none for the positive numbers.
it('the colour of a number format counts more than those of the cell and of a rule', () => {
  const styles = `<styleSheet><numFmts><numFmt numFmtId="170" formatCode="0;[Red]0"/></numFmts>
    <fonts><font><color rgb="FF0000FF"/></font></fonts><cellXfs><xf/><xf numFmtId="170"/></cellXfs>
    <dxfs><dxf><font><color rgb="FF00FF00"/></font></dxf></dxfs></styleSheet>`;
  const rule = `<conditionalFormatting sqref="C1:D1"><cfRule type="expression" dxfId="0"><formula>TRUE</formula></cfRule></conditionalFormatting>`;
  const file = fileOf([sheetOf({ A1: [5, 1], B1: [-5, 1], C1: [5, 1], D1: [-5, 1] }, rule)], '', {
    'xl/styles.xml': styles,
  });
  const shown = render(file).pages[0]!.items.map((item) => item.type === 'text' && item.font.color);
  expect(shown).toEqual(['0000FF', 'FF0000', '00FF00', 'FF0000']);
  const { cells } = previewSheet(Workbook.open(file), 'Sheet1', { now: new Date() });
  expect(cells.map(({ color }) => color)).toEqual([undefined, '#FF0000', undefined, '#FF0000']);
});

describe('drawings', () => {
  const PICTURE = '<pic><blipFill><blip r:embed="r1"/><srcRect l="10000"/></blipFill></pic>';
  // Columns and rows of an anchor count from 0, unlike those of a cell, and offsets are in EMU,
  // 12,700 to the point.
  const corner = (name: string, column: number, row: number, offset = 0) =>
    `<${name}><col>${column}</col><colOff>${offset}</colOff><row>${row}</row></${name}>`;

  /** On the second sheet, behind one page. */
  function withDrawings(...anchors: string[]): RenderedPages {
    return render(
      fileOf([sheetOf({ A1: [null, STYLE.filled] }), sheetOf({}, '<drawing r:id="r1"/>')], '', {
        'xl/_rels/sheet2.xml.rels': relationships(['drawing', 'drawing.xml']),
        'xl/_rels/drawing.xml.rels': relationships(['image', 'logo.png']),
        'xl/drawing.xml': `<wsDr>${anchors.map((inside) => `<anchor>${inside}</anchor>`).join('')}</wsDr>`,
        'xl/logo.png': 'png',
      }),
    );
  }

  it('widen the printed range, and a picture stands on every page that it reaches', () => {
    // Column 1 is B, so the left edge is 50.4 + 60 + 1 = 111.4, and the width up to column D is
    // 180 − 61 = 119. The picture is drawn whole on both pages: the 720 points of the first page
    // are taken off its `y`, and 654 becomes −66.
    const { pages, images } = withDrawings(corner('from', 1, 30, 12_700) + corner('to', 3, 50) + PICTURE);
    const picture = { image: 's1i1', x: 111.4, width: 119, height: 400, crop: { left: 0.1, top: 0 } };
    expect(pages.map(({ items }) => items)).toMatchObject([
      [{ type: 'rect' }],
      [{ ...picture, y: 654 }],
      [{ ...picture, y: -66 }],
    ]);
    expect(Object.keys(images)).toEqual(['s1i1']);
  });

  // The box is 100 by 20 points. The group maps its own space of 100 by 100 onto it, so the
  // picture at 50 lands at 100.4 and its height of 100 shrinks to 20. The chart adds no item, only
  // its warning.
  it('are shapes with their text, lines and groups; charts leave a warning', () => {
    const box = '<pos x="0" y="0"/><ext cx="1270000" cy="254000"/>';
    const look = '<prstGeom prst="rect"/><solidFill><srgbClr val="00ff00"/></solidFill><ln><noFill/></ln>';
    const space = '<chOff x="0" y="0"/><chExt cx="100" cy="100"/>';
    const member = PICTURE.replace(
      '</pic>',
      '<spPr><xfrm><off x="50" y="0"/><ext cx="50" cy="100"/></xfrm></spPr></pic>',
    );
    const { pages, warnings } = withDrawings(
      `${box}<sp><spPr>${look}</spPr><txBody><p><r><t>Duyệt</t></r></p></txBody></sp>`,
      `${box}<cxnSp><spPr><xfrm flipV="1"/></spPr></cxnSp>`,
      `${box}<graphicFrame/>`,
      `${box}<grpSp><grpSpPr><xfrm>${space}</xfrm></grpSpPr>${member}</grpSp>`,
    );
    expect(pages[1]!.items).toMatchObject([
      { type: 'rect', fill: '00FF00', stroke: null, width: 100 },
      { type: 'text', text: 'Duyệt', x: 57.6, y: 66.4, font: { size: 11 } },
      { type: 'line', y1: 74, y2: 54, width: 0.75 },
      { type: 'image', x: 100.4, width: 50, height: 20 },
    ]);
    expect(warnings).toEqual(['charts']);
  });

  // An anchor before the first column or two billion cells away is held to the bounds of a sheet.
  // The drawing sheet then stops at its 100 pages, and the first sheet adds one.
  it('reach no further than a sheet does', () => {
    const { pages, warnings } = withDrawings(corner('from', -5, 0) + corner('to', 2e9, 2e9) + PICTURE);
    expect([pages.length, warnings]).toEqual([101, ['truncated']]);
  });
});

// One shared string of 32,400 characters is used by 150 cells, almost five million characters to
// measure. When the `sizing` budget runs out the rows keep the sizes of the file, and the page is
// still drawn.
it('shows the first page of a sheet that holds more text than can be measured', () => {
  const rows = `<row><c s="${STYLE.wrapped}" t="s"><v>0</v></c></row>`.repeat(150);
  const strings = { 'xl/strings.xml': `<sst><si><t>${'abcdefgh '.repeat(3600)}</t></si></sst>` };
  const { pages, warnings } = render(fileOf([`<sheetData>${rows}</sheetData>`], '', strings));
  expect([linesOf(pages[0]!)[0], warnings]).toEqual(['abcdefgh', ['truncated']]);
});

// The area has 256 columns and 5000 rows, 1.28 million cells, and the fit puts them on one page. A
// limit on pages would not stop that, so the items are counted as well.
it('ends early where a few lines ask for millions of items', () => {
  const grid = sheetOf({}, `${FIT}<printOptions gridLines="1"/>`);
  const { pages, warnings } = render(fileOf([grid], named('Print_Area', 'A1:IV5000')));
  expect(pages.reduce((count, { items }) => count + items.length, 0)).toBeLessThanOrEqual(1_000_000);
  expect(warnings).toEqual(['truncated']);
});
