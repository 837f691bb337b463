/*
 * Checks what readTable makes of a workbook: which rows and columns it keeps, in what order, and
 * how it reads days and numbers whose look may mislead. The helpers write sheet XML as strings,
 * packageOf packs them, and the saved bytes pass through the whole reader. Days are stored as
 * serial numbers: 46086 is 5 March 2026 and 46096 is 15 March.
 */
import { expect, it } from 'vitest';
import { packageOf } from '../xlsx/test-file';
import { type ReadCell, readTable } from './read-table';

/**
 * The value goes into the XML unescaped, so it must not hold an ampersand or an opening angle
 * bracket.
 */
const text = (cell: string, value: string) =>
  `<c r="${cell}" t="inlineStr"><is><t xml:space="preserve">${value}</t></is></c>`;
const data = (rows: string) => `<sheetData>${rows}</sheetData>`;
/**
 * Holds one cell format, at index 0, which a cell without an s attribute takes.
 */
const styled = (code: string) => ({
  'xl/styles.xml': `<styleSheet><numFmts><numFmt numFmtId="200" formatCode="${code}"/></numFmts>
    <cellXfs><xf numFmtId="200"/></cellXfs></styleSheet>`,
});
/** The cells of the sheet that comes first. */
const cellsOf = (bytes: Uint8Array) => readTable(bytes)[0]!.rows.map(({ cells }) => cells);

/**
 * Names count from 0 and relationship ids from 1, so the first sheet is S0 with r1. The open index
 * counts hidden sheets too.
 */
function withStates(states: string[], sheets: string[], open = 0): Uint8Array {
  const entries = states.map(
    (state, index) => `<sheet name="S${index}" state="${state}" r:id="r${index + 1}"/>`,
  );
  return packageOf(sheets, {
    'xl/workbook.xml': `<workbook><bookViews><workbookView activeTab="${open}"/></bookViews>
      <sheets>${entries.join('')}</sheets></workbook>`,
  }).save();
}

it('reads what the cells show, in their places, without the empty rows', () => {
  // IQ is column 9 × 26 + 17 = 251, one past the limit of 250. The styled but empty D1 still makes
  // row 1 four cells wide, and B5 has no stored result, so its 2 must be calculated. Row 5 comes
  // first in the XML to show that rows are sorted.
  const rows = `<row r="5"><c r="A5" s="3"><v>0.25</v></c><c r="B5"><f>1+1</f></c>${text('IQ5', 'too far')}</row>
    <row r="1">${text('B1', ' Họ tên ')}<c r="D1" s="1"/></row><row r="2">${text('A2', '  ')}</row><row r="3"/>`;
  expect(readTable(packageOf([data(rows)]).save())).toEqual([
    {
      name: 'Sheet1',
      rows: [
        { number: 1, cells: ['', 'Họ tên', '', ''] },
        { number: 5, cells: ['25%', '2'] },
      ],
      hidden: [],
    },
  ]);
});

it('stops at 5,000 filled rows', () => {
  // An empty row precedes each filled one. If those counted, reading would end at 2500.
  const rows = Array.from({ length: 6000 }, (_, index) => `<row/><row><c><v>${index + 1}</v></c></row>`);
  const read = cellsOf(packageOf([data(rows.join(''))]).save());
  expect([read.length, read.at(-1)]).toEqual([5000, ['5000']]);
});

it('begins with the sheet that was open, and refuses a workbook without a visible one', () => {
  const sheets = ['ẩn', 'tháng 11', 'tháng 12'].map((value) => data(`<row>${text('A1', value)}</row>`));
  const namesIn = (bytes: Uint8Array) => readTable(bytes).map(({ name }) => name);
  const states = ['veryHidden', 'visible', 'visible'];
  expect(namesIn(withStates(states, sheets))).toEqual(['S1', 'S2']);
  expect(namesIn(withStates(states, sheets, 2))).toEqual(['S2', 'S1']);
  expect(() => readTable(withStates(['hidden'], sheets.slice(0, 1)))).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_INVALID' }),
  );
});

it('says for each row what merged cells say, and names the hidden rows', () => {
  // B1 is not in the file and yet comes out as null, because the merge widens its row. Row 4 has
  // nothing but an empty cell beside the merged C1, so it is neither read nor named as hidden.
  const rows = `<row r="1">${text('A1', 'Lương')}${text('C1', 'Kho')}</row><row r="2">${text('A2', 'An')}</row>
    <row r="3" hidden="1">${text('A3', 'Bình')}</row><row r="4"><c r="A4"/></row>`;
  const merges = '<mergeCells><mergeCell ref="A1:B1"/><mergeCell ref="C1:C4"/></mergeCells>';
  expect(readTable(packageOf([data(rows) + merges]).save())[0]).toMatchObject({
    rows: [{ cells: ['Lương', null, 'Kho'] }, { cells: ['An', '', 'Kho'] }],
    hidden: [3],
  });
});

it('puts hidden columns behind those in sight', () => {
  // With B and D hidden, the columns come out as A, C, E, B, D. The heading of B1:C1 is copied to
  // C, or the visible column would have none.
  const rows = `<row r="1">${text('A1', 'Họ tên')}${text('B1', 'Tháng 11')}${text('D1', 'Tháng 12')}</row>
    <row r="2">${text('A2', 'An')}${text('B2', 'Lương')}${text('C2', 'Phạt')}${text('E2', 'Lương')}</row>`;
  const hidden = '<cols><col min="2" max="2" hidden="1"/><col min="4" max="4" hidden="1"/></cols>';
  const merges = '<mergeCells><mergeCell ref="B1:C1"/><mergeCell ref="D1:E1"/></mergeCells>';
  expect(cellsOf(packageOf([hidden + data(rows) + merges]).save())).toEqual([
    ['Họ tên', 'Tháng 11', 'Tháng 12', 'Tháng 11', 'Tháng 12'],
    ['An', 'Phạt', 'Lương', 'Lương', ''],
  ]);
});

// A month-first program stores a typed 3/5 as 5 March. Text such as 15/3/2026 beside it shows that
// days were typed first, so the stored day turns back into 3 May. Under the short date, a 6/3/2026
// left as text speaks against that, while 30/2 or a day in 1899 proves nothing, being text in
// either order.
it.each([
  ['m/d/yyyy', '15/3/2026', '2026-05-03'],
  ['m/d/yyyy', '15/3/52', '2026-05-03'],
  ['m/d/yyyy', '3/15/2026', '2026-03-05'],
  ['m/d/yyyy', '15/3/2026 6/3/2026', '2026-05-03'],
  ['short date', '15/3/2026', '2026-05-03'],
  ['short date', '15/3/2026 6/3/2026', '2026-03-05'],
  ['short date', '30/2/2026 20/2/1899', '2026-03-05'],
  ['short date', '15/3/2026(hoãn)', '2026-03-05'],
  ['dd/mm/yyyy', '15/3/2026', '2026-03-05'],
  ['hh:mm dd/mm/yyyy', '15/3/2026', '2026-03-05 00:00'],
])('reads a day of the format %s beside the typed %s as %s', (code, typed, expected) => {
  const day = `<row><c r="A1"${code === 'short date' ? ' s="2"' : ''}><v>46086</v></c></row>`;
  const texts = typed.split(' ').map((typedDay, index) => `<row>${text(`A${index + 2}`, typedDay)}</row>`);
  const styles = code === 'short date' ? undefined : styled(code);
  const [[read] = []] = cellsOf(packageOf([data(day + texts.join(''))], styles).save());
  expect(typeof read === 'string' ? read : read?.value).toBe(expected);
});

// Column A holds 5 and 6 March unless a case gives another second day. A stored 15 March speaks
// for the days as they stand, but not one that a formula gives. Where column A repeats one day,
// the doubt shows as a question mark.
it.each<[string, string, number?]>([
  ['<c s="2"><v>46086</v></c>', '2026-05-03'],
  ['<c s="2"><v>46096</v></c>', '2026-03-05'],
  ['<c s="2"><v>46086</v></c><c s="2"><f>DATE(2026,3,15)</f><v>46096</v></c>', '2026-05-03'],
  ['', '2026-03-05'],
  ['<c s="2"><v>46086</v></c>', '05/03/2026?', 46086],
])('reads a day beside a column with the typed 15/3/2026 and %s as %s', (cells, expected, next = 46087) => {
  const [day, other] = [46086, next].map((serial) => `<c s="2"><v>${serial}</v></c>`);
  const days = `<row>${day}${text('B1', '15/3/2026')}</row><row>${other}${cells}</row>`;
  expect(cellsOf(packageOf([data(days)]).save())[0]?.[0]).toMatchObject({ value: expected });
});

it.each([
  ['15/3/2026 16/3/2026 46086', '2026-05-03'],
  ['15/3/2026 46086', '05/03/2026?'],
  ['15/3/2026 46086 46086 46086', '2026-03-05'],
  ['15.3.2026 46086', '2026-03-05'],
  ['15/3/2026 16/3/2026 =A1+30', '2026-03-05'],
])('reads the last day of %s beside a pasted column with a real one above 12 as %s', (days, expected) => {
  const rows = days.split(' ').map((day, index) => {
    // The formula would give 46126, but its stored 46086 counts, since the reader calculates only
    // missing results.
    const value = day.startsWith('=') ? `<f>${day.slice(1)}</f><v>46086</v>` : `<v>${day}</v>`;
    const cell =
      day.includes('/') || day.includes('.') ? text(`B${index + 1}`, day) : `<c s="2">${value}</c>`;
    return `<row><c s="2"><v>46096</v></c>${cell}</row>`;
  });
  expect(cellsOf(packageOf([data(rows.join(''))]).save()).at(-1)?.[1]).toMatchObject({ value: expected });
});

it('learns nothing from a day in a cell that is kept as text', () => {
  // Format 14 is the built-in short date and 49 is text, which keeps a typed day as text whatever
  // its order.
  const styles = '<styleSheet><cellXfs><xf/><xf numFmtId="14"/><xf numFmtId="49"/></cellXfs></styleSheet>';
  const typed = text('A2', '15/3/2026').replace('<c', '<c s="2"');
  const days = `<row><c s="1"><v>46086</v></c></row><row>${typed}</row>`;
  const read = cellsOf(packageOf([data(days)], { 'xl/styles.xml': styles }).save())[0]?.[0];
  expect(read).toMatchObject({ value: '2026-03-05' });
});

// A plain string means that text and value agree. The shown 2.345 would be read as 2345, more than
// twice the number, so the value replaces it, and 2,345 gets a further 0 because it too looks like
// thousands.
it.each<[number, string, ReadCell]>([
  [46086, 'd/m/yyyy', { text: '5/3/2026', value: '2026-03-05' }],
  [46086, 'm/d/yyyy', { text: '05/03/2026', value: '2026-03-05' }],
  [46086, 'mm/yyyy', { text: '03/2026', value: '2026-03-05' }],
  [46086.604166666664, 'm/d/yy h:mm AM/PM', { text: '05/03/2026 14:30', value: '2026-03-05 14:30' }],
  [0.604166666666667, 'h:mm AM/PM', { text: '2:30 PM', value: '14:30' }],
  [1.25, '[h]:mm', '30:00'],
  [2.345, 'General', '2,3450'],
  [12.5, 'General', '12.5'],
  [0.4, '0', { text: '0', value: '0,4' }],
  [-1234, '#,##0;[Red]#,##0', '-1234'],
  [333333.25, '#,##0', { text: '333,333', value: '333333,25' }],
  [0.12345, '0%', { text: '12%', value: '12,3450%' }],
  [912345678, '0000000000', '0912345678'],
  [0, '_(* #,##0_);_(* \\(#,##0\\);_(* &quot;-&quot;??_)', '0'],
  [79203001234, '0.0E+00', '79203001234'],
])('reads %d as what it is, though the cell shows it as %s', (number, code, read) => {
  const cells = data(`<row><c><v>${number}</v></c></row>`);
  expect(cellsOf(packageOf([cells], styled(code)).save())).toEqual([[read]]);
});

it('refuses a table whose cells share one long text', () => {
  // The 20,000 cells share one string of 10,000 characters. 25 rows make exactly the 50 million
  // allowed, so the 26th is refused.
  const rows = `<row>${'<c t="s"><v>0</v></c>'.repeat(200)}</row>`.repeat(100);
  const strings = `<sst><si><t>${'x'.repeat(10_000)}</t></si></sst>`;
  expect(() => readTable(packageOf([data(rows)], { 'xl/strings.xml': strings }).save())).toThrow(
    expect.objectContaining({ code: 'TEMPLATE_TOO_LARGE' }),
  );
});
