/*
 * Runs conditionalStyles over small worksheets written as XML strings and checks which cells
 * change their look, and how. Most tests build their rules with rule and on, and looks puts these
 * behind the shared data, asks for the style of A1 to D3 and gives back the styles by cell name,
 * the names of the filled cells row by row, and the warnings. A fill is thus the sign that a rule
 * held. The test with 20,000 lines brings its own sheet and calls conditionalStyles itself.
 */
import { cellName, parseRange } from '@qor/core/cells';
import { expect, it } from 'vitest';
import { Warnings } from '../../page-items';
import { cellsOf } from '../ranges';
import { workbookOf } from '../test-file';
import { conditionalStyles } from './conditional-formats';

/**
 * These three are positions in the dxfs of STYLES, counted from 0, so the order there must not
 * change.
 */
const YELLOW = 0;
const RED_BOLD = 1;
const FRAMED = 2;
/**
 * The cell's own font is italic and its border has a left and a top line, so that a test can tell
 * what a rule leaves alone from what it replaces.
 */
const STYLES = `<styleSheet><fonts><font><i/><name val="Arial"/></font></fonts>
  <borders><border><left style="thin"/><top style="thin"/></border></borders><cellXfs><xf/></cellXfs><dxfs>
  <dxf><fill><patternFill><bgColor rgb="FFFFFF00"/></patternFill></fill></dxf>
  <dxf><font><b/><color rgb="FFFF0000"/></font><fill><patternFill><bgColor rgb="FFCCCCCC"/></patternFill></fill></dxf>
  <dxf><numFmt numFmtId="170" formatCode="0.0"/><border><top style="thick"/><bottom style="thick"/></border></dxf>
  </dxfs></styleSheet>`;

/** Row 1 holds 1 to 4, row 2 texts, row 3 an error, an empty cell, a space and 0. */
const DATA = `<sheetData><row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><v>3</v></c><c r="D1"><v>4</v></c></row>
  <row r="2"><c r="A2" t="str"><v>Quá hạn</v></c><c r="B2" t="str"><v>Đã trả</v></c><c r="C2" t="str"><v>hạn cuối</v></c></row>
  <row r="3"><c r="A3" t="e"><v>#N/A</v></c><c r="C3" t="str"><v> </v></c><c r="D3"><v>0</v></c></row></sheetData>`;

/**
 * Formulas and attributes go into the XML as they are, so a "<" in a formula has to be written
 * escaped.
 */
const rule = (type: string, formulas: string[] = [], more = '', look = YELLOW) =>
  `<cfRule type="${type}" dxfId="${look}" ${more}>${formulas.map((text) => `<formula>${text}</formula>`).join('')}</cfRule>`;
/**
 * The rules of one call share their ranges and thereby the cell from which their references move.
 */
const on = (ranges: string, ...rules: string[]) =>
  `<conditionalFormatting sqref="${ranges}">${rules.join('')}</conditionalFormatting>`;

function looks(rules: string) {
  // Becomes Sheet2, which only the test about other sheets reads. Its single value 3 equals C1 of
  // the first sheet.
  const holidays = '<sheetData><row r="1"><c r="A1"><v>3</v></c></row></sheetData>';
  const workbook = workbookOf([DATA + rules, holidays], { 'xl/styles.xml': STYLES });
  const warnings = new Warnings();
  const format = (index: number) => workbook.styles.describe(index);
  const styleOf = conditionalStyles(workbook.sheets[0]!, format, { warnings, now: new Date(2026, 0, 5) });
  const cells = [...cellsOf(parseRange('A1:D3')!)];
  const styles = Object.fromEntries(cells.map((cell) => [cellName(cell), styleOf(cell)]));
  const filled = Object.keys(styles).filter((name) => styles[name]!.fill);
  return { styles, filled: filled.join(' '), warnings: warnings.list() };
}

// References move from the first cell of the leftmost range, whichever range is named first. With
// "D1:D3 A1:A3" that is A1, so for column D the formula A$1>3 reads D$1, which is 4. With "A2:A3
// B1" it is A2, so B1 lies one row up and one column to the right: A1 becomes B0, which wraps to
// the empty last row of column B, and ISBLANK holds.
it.each<[string, string, string]>([
  ['a relative reference', on('A1:D3', rule('expression', ['A1=2'])), 'B1'],
  ['a fixed row', on('A1:D3', rule('expression', ['A$1=2'])), 'B1 B2 B3'],
  ['a fixed column', on('A1:D3', rule('expression', ['$A1="quá hạn"'])), 'A2 B2 C2 D2'],
  ['the place of the cell', on('A1:D3', rule('expression', ['MOD(ROW()+COLUMN(),4)=0'])), 'C1 B2 A3'],
  ['several ranges', on('D1:D3 A1:A3', rule('expression', ['A$1>3'])), 'D1 D2 D3'],
  ['the last row, which lies above the first', on('A2:A3 B1', rule('expression', ['ISBLANK(A1)'])), 'B1'],
  ['a list of values', on('A1:D1', rule('expression', ['OR(A1=$C$1:$D$1)'])), 'C1 D1'],
  ['a comparison', on('A1:D1', rule('cellIs', ['$B$1+1'], 'operator="greaterThanOrEqual"')), 'C1 D1'],
  ['two bounds', on('A1:D1', rule('cellIs', ['2', '3'], 'operator="notBetween"')), 'A1 D1'],
  ['a text without a formula', on('A1:D3', rule('containsText', [], 'text="hạn"')), 'A2 C2'],
  ['the beginning of a text', on('A1:D3', rule('beginsWith', [], 'text="HẠN"')), 'C2'],
  ['blanks', on('A3:D3', rule('containsBlanks', ['LEN(TRIM(A3))=0'])), 'B3 C3'],
  ['errors', on('A1:D3', rule('containsErrors')), 'A3'],
])('a rule holds by %s', (_name, rules, cells) => {
  // The empty list of warnings matters as well: a condition that yields an error value, as A1=2
  // does when it reaches A3, merely does not hold and is not reported.
  expect(looks(rules)).toMatchObject({ filled: cells, warnings: [] });
});

// $A1 moves with the row, so there is a count of the whole column to work out for each line, and
// results kept for other rows are of no help.
it('marks the duplicates of a list of 20,000 lines to its end', () => {
  // The remainder is 1 for row 1 and again for row 20,000, while row 19,999 gives 0. The first and
  // the last line are therefore the only pair, and a count that stops early would miss it.
  const line = (row: number) => `<row r="${row}"><c r="A${row}"><v>${row % 19_999}</v></c></row>`;
  const lines = Array.from({ length: 20_000 }, (_, index) => line(index + 1));
  const rules = on('A1:A20000', rule('expression', ['COUNTIF($A:$A,$A1)&gt;1']));
  const workbook = workbookOf([`<sheetData>${lines.join('')}</sheetData>${rules}`], {
    'xl/styles.xml': STYLES,
  });
  const warnings = new Warnings();
  const format = (index: number) => workbook.styles.describe(index);
  const styleOf = conditionalStyles(workbook.sheets[0]!, format, { warnings, now: new Date() });
  const filled = lines.flatMap((_, index) => (styleOf({ row: index + 1, column: 1 }).fill ? index + 1 : []));
  expect([filled, warnings.list()]).toEqual([[1, 20_000], []]);
});

// Rules of this kind stand in the extension list and differ in three ways: the ranges are an
// element instead of an attribute, the formula is in an f element, and the look is written inside
// the rule instead of being named by dxfId.
it('looks at other sheets too', () => {
  const dxf = '<x14:dxf><fill><patternFill><bgColor rgb="FF00FF00"/></patternFill></fill></x14:dxf>';
  const formula = '<xm:f>COUNTIF(Sheet2!$A:$A,A$1)&gt;0</xm:f>';
  const group = `<x14:cfRule type="expression">${formula}${dxf}</x14:cfRule><xm:sqref>A1:D2</xm:sqref>`;
  const { styles, filled } = looks(
    `<extLst><ext><x14:conditionalFormattings><x14:conditionalFormatting>${group}</x14:conditionalFormatting></x14:conditionalFormattings></ext></extLst>`,
  );
  // A$1 keeps its row, so C2 asks for the value of C1 too. That is 3, which Sheet2 holds, whereas
  // 1, 2 and 4 are not found there.
  expect([filled, styles.C1!.fill]).toEqual(['C1 C2', '#00FF00']);
});

// The rules are written in the reverse of their priorities and in two groups, so only sorting by
// priority across the groups gives this result. B1 is 2 and meets just the red rule. C1 is 3 and
// meets two: yellow has priority 2 and wins the fill, but it says nothing of the font, which stays
// red and bold. D1 is 4 and meets all three, but the first one ends the search.
it('joins the looks of all rules that hold, of which the first counts most, up to one that ends them', () => {
  const { styles } = looks(
    on(
      'A1:D1',
      rule('expression', ['A1>1'], 'priority="3"', RED_BOLD),
      rule('expression', ['A1>2'], 'priority="2"'),
    ) + on('A1:D1', rule('expression', ['A1=4'], 'priority="1" stopIfTrue="1"', FRAMED)),
  );
  // Italic comes from the cell's own font and must survive in both, as a look holds only those
  // parts of a font that its rule states.
  const plain = { color: null, bold: false, italic: true };
  const red = { color: '#FF0000', bold: true, italic: true };
  expect(styles).toMatchObject({
    A1: { font: plain, fill: null },
    B1: { font: red, fill: '#CCCCCC' },
    C1: { font: red, fill: '#FFFF00', border: { bottom: null } },
    D1: { font: plain, fill: null, numberFormat: '0.0' },
  });
  // The left line is the cell's own, the thick top line replaces the cell's thin one, and the
  // right side, which neither of them gives, is null instead of absent.
  expect(styles.D1!.border).toMatchObject({ left: { style: 'thin' }, top: { style: 'thick' }, right: null });
});

// A data bar yields no formula at all, and the second case has one that does not parse. Either way
// the rule is left out with a warning, and the page is still drawn.
it.each([
  ['a kind that is not drawn', rule('dataBar')],
  ['a formula that cannot be read', rule('expression', ['A1=='])],
  ['a function that is not known', rule('expression', ['NOSUCH(A1)'])],
])('says so of %s, and goes by the other rules', (_name, unknown) => {
  // The unusable rule comes first, so B1 is filled only if reading goes on after it.
  const rules = on('A1:D1', unknown, rule('expression', ['A1=2']));
  expect(looks(rules)).toMatchObject({ filled: 'B1', warnings: ['conditions'] });
});
