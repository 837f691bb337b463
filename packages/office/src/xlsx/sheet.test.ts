/*
 * Checks how a sheet numbers, reads, writes and merges its cells. The sheets are made from bare
 * rows of XML, and most writing tests compare the whole XML afterwards, so that a lost style, a
 * wrong place or a leftover attribute shows up. Formulas shared between cells and the lookup of
 * merged ranges have tests of their own, the latter against a plain search through the list.
 */
import { type CellAddress, cellName, parseCell, parseRange } from '@qor/core/cells';
import { describe, expect, test } from 'vitest';
import { CellError } from '../formula/values';
import { element } from '../xml';
import type { Sheet } from './sheet';
import { workbookOf, writtenXml } from './test-file';

const at = (name: string): CellAddress => parseCell(name)!;
const range = (text: string) => parseRange(text)!;
const sheetOf = (rows: string, rest = '', parts?: Record<string, string>) =>
  workbookOf([`<sheetData>${rows}</sheetData>${rest}`], parts).sheets[0]!;
const written = (sheet: Sheet) => /<worksheet>(.*)<\/worksheet>$/s.exec(writtenXml(sheet.root))![1]!;
/**
 * Cuts by length alone, so it fits only sheets with nothing before or after `sheetData`.
 */
const writtenRows = (sheet: Sheet) => written(sheet).slice('<sheetData>'.length, -'</sheetData>'.length);

/**
 * String 0 has outer spaces to keep and a phonetic run that must not be read as text. String 1 is
 * rich text whose last run has a look but no text.
 */
const STRINGS = `<sst><si><t xml:space="preserve"> Nguyễn </t><rPh><t>x</t></rPh></si>
  <si><r><t>Số </t></r><r><rPr><b/></rPr><t>1</t></r><r><rPr><i/></rPr></r></si></sst>`;

test('numbers rows and cells that the file leaves unnumbered', () => {
  // A cell without a number follows the one before it. "ZZZZ1" lies beyond the last column, so
  // that cell is counted by its place as E5, yet its attribute is written back unchanged.
  const sheet = sheetOf('<row r="5"><c r="C5"/><c/><c r="ZZZZ1"/></row><row><c/></row>');
  expect([...sheet.cells()].map(([address]) => cellName(address))).toEqual(['C5', 'D5', 'E5', 'A6']);
  expect(writtenRows(sheet)).toBe(
    '<row r="5"><c r="C5"/><c r="D5"/><c r="ZZZZ1"/></row><row r="6"><c r="A6"/></row>',
  );
  // Joins the furthest column, E of row 5, with the furthest row, 6; no cell has to stand there.
  expect(sheet.lastCell()).toEqual(at('E6'));
  expect(sheetOf('').lastCell()).toEqual(at('A1'));
});

describe('reading', () => {
  // C1 names string 9 of a list of two and reads as empty. In M1 `_x000D_` is a carriage return
  // and `_x005F_` an escaped underscore, so what follows stays the literal `_x0041_` and doesn't
  // become "A". I1 holds the day number 45292, which is 1 January 2024.
  const sheet = sheetOf(
    `<row r="1"><c r="A1" t="s"><v>0</v></c><c r="B1" t="s"><v>1</v></c><c r="C1" t="s"><v>9</v></c>
      <c r="D1" t="inlineStr"><is><t>in</t></is></c><c r="E1" t="str"><f>A1</f><v>x</v></c><c r="F1" t="b"><v>1</v></c>
      <c r="G1" t="e"><v>#N/A</v></c><c r="H1" s="1"><v>1234.5</v></c><c r="I1" s="2"><v>45292</v></c>
      <c r="J1" s="2" t="d"><v>2024-02-29T00:00:00</v></c><c r="K1"><v>?</v></c><c r="L1" s="3"/>
      <c r="M1" t="str"><f>A1</f><v>a_x000D_b_x005F_x0041_</v></c>
      <c r="N1" s="1" t="n"><v>1234.5</v></c><c r="O1"><v>-1.1E-3</v></c></row>`,
    '',
    { 'xl/strings.xml': STRINGS },
  );

  test.each([
    ['A1', ' Nguyễn ', ' Nguyễn '],
    ['B1', 'Số 1', 'Số 1'],
    ['C1', '', ''],
    ['D1', 'in', 'in'],
    ['E1', 'x', 'x'],
    ['F1', 'TRUE', 'TRUE'],
    ['G1', '#N/A', '#N/A'],
    ['H1', '1,234.50', '1234.5'],
    ['I1', '01/01/2024', '01/01/2024'],
    ['N1', '1,234.50', '1234.5'],
    ['J1', '29/02/2024', '29/02/2024'],
    ['K1', '?', '?'],
    ['L1', '', ''],
    ['M1', 'a\rb_x0041_', 'a\rb_x0041_'],
    ['O1', '-0.0011', '-0.0011'],
    ['Z9', '', ''],
  ])('%s is shown as %j and typed as %j', (name, shown, typed) => {
    expect([sheet.displayText(at(name)), sheet.rawText(at(name))]).toEqual([shown, typed]);
  });

  test('gives rich text run by run', () => {
    // The run without text is kept, since its look would otherwise be lost to whoever reads the
    // runs.
    expect(sheet.runs(at('B1'))).toEqual([
      { text: 'Số ', properties: null },
      { text: '1', properties: element('rPr', {}, [element('b')]) },
      { text: '', properties: element('rPr', {}, [element('i')]) },
    ]);
    expect(sheet.runs(at('L1'))).toEqual([]);
    expect([sheet.hasContent(at('D1')), sheet.hasContent(at('L1'))]).toEqual([true, false]);
  });
});

describe('writing', () => {
  test('puts new rows and cells at their places, in the format that holds there', () => {
    const sheet = workbookOf([
      `<cols><col min="2" max="3" style="2"/></cols><sheetData><row r="5" spans="1:5" s="3" customFormat="1"><c r="A5"/>
        <c r="E5"/></row><row r="9"/></sheetData>`,
    ]).sheets[0]!;
    // C5 takes the format of its row, 3, ahead of that of its column, 2. Row 7 is new and lies
    // between two others, so B7 falls back on its column and D7 has no format. `spans` is dropped
    // from row 5.
    for (const name of ['C5', 'B7', 'D7', 'F9', 'A10']) sheet.setNumber(at(name), 1);
    expect(written(sheet).replace(/\s*\n\s*/g, '')).toBe(
      '<cols><col min="2" max="3" style="2"/></cols><sheetData>' +
        '<row r="5" s="3" customFormat="1"><c r="A5"/><c r="C5" s="3"><v>1</v></c><c r="E5"/></row>' +
        '<row r="7"><c r="B7" s="2"><v>1</v></c><c r="D7"><v>1</v></c></row>' +
        '<row r="9"><c r="F9"><v>1</v></c></row><row r="10"><c r="A10"><v>1</v></c></row></sheetData>',
    );
    expect(sheet.lastCell()).toEqual(at('F10'));
  });

  const bold = element('rPr', {}, [element('b')]);
  // The expected text continues right after `s="1"`, so it starts with the type, if there is one.
  // Content written by `setRuns`, `setNumber` and `setFormula` replaces the old formula and its
  // result, while `setResult` keeps the formula. Runs without text are left out, and with no text
  // at all the type goes too. "12.50" keeps its digits as given.
  test.each<[string, (sheet: Sheet) => void, string]>([
    [
      'text that looks like a formula',
      (sheet) => sheet.setRuns(at('A1'), [{ text: '=1+1', properties: null }]),
      ' t="inlineStr"><is><t xml:space="preserve">=1+1</t></is><extLst/></c>',
    ],
    [
      'rich text',
      (sheet) =>
        sheet.setRuns(at('A1'), [
          { text: 'a', properties: bold },
          { text: '', properties: null },
        ]),
      ' t="inlineStr"><is><r><rPr><b/></rPr><t xml:space="preserve">a</t></r></is><extLst/></c>',
    ],
    ['no text', (sheet) => sheet.setRuns(at('A1'), [{ text: '', properties: bold }]), '><extLst/></c>'],
    ['a number', (sheet) => sheet.setNumber(at('A1'), '12.50'), '><v>12.50</v><extLst/></c>'],
    ['a formula', (sheet) => sheet.setFormula(at('A1'), 'B1&"<"'), '><f>B1&amp;"&lt;"</f><extLst/></c>'],
    ['a number result', (sheet) => sheet.setResult(at('A1'), 2.5), '><f>1</f><v>2.5</v><extLst/></c>'],
    ['a text result', (sheet) => sheet.setResult(at('A1'), '2'), ' t="str"><f>1</f><v>2</v><extLst/></c>'],
    ['a truth value', (sheet) => sheet.setResult(at('A1'), true), ' t="b"><f>1</f><v>1</v><extLst/></c>'],
    [
      'an error',
      (sheet) => sheet.setResult(at('A1'), new CellError('#N/A')),
      ' t="e"><f>1</f><v>#N/A</v><extLst/></c>',
    ],
  ])('stores %s and keeps the look and the extensions of the cell', (_, change, expected) => {
    const sheet = sheetOf('<row r="1"><c r="A1" s="1" t="str"><f>1</f><v>old</v><extLst/></c></row>');
    change(sheet);
    expect(writtenRows(sheet)).toBe(`<row r="1"><c r="A1" s="1"${expected}</row>`);
    expect(sheet.workbook.archive.trees.get(sheet.partName)?.isChanged).toBe(true);
  });

  test('carries content from cell to cell', () => {
    // Content is the type and the value, without style or extensions. A1 therefore keeps its style
    // 1 when it receives the 3 from B1, loses its own type and extensions, and B1 stays behind
    // empty with style 2.
    const sheet = sheetOf(
      '<row r="1"><c r="A1" s="1" t="s"><v>1</v><extLst/></c><c r="B1" s="2"><v>3</v></c></row>',
    );
    const content = sheet.content(at('A1'));
    sheet.putContent(at('C1'), content);
    sheet.putContent(at('D1'), sheet.content(at('Z1')));
    sheet.moveContent(at('B1'), at('A1'));
    // Compared after A1 was overwritten, so content taken earlier must not change along with its
    // cell.
    expect(content).toEqual({ type: 's', children: [element('v', {}, ['1'])] });
    expect(writtenRows(sheet)).toBe(
      '<row r="1"><c r="A1" s="1"><v>3</v></c><c r="B1" s="2"/><c r="C1" t="s"><v>1</v></c><c r="D1"/></row>',
    );
  });
});

test('works out formulas that cells share', () => {
  const sheet = sheetOf(`<row r="2"><c r="B2"><f t="shared" si="0" ref="B2:B4">A2*$A$2</f></c></row>
    <row r="4"><c r="B4"><f t="shared" si="0"/></c><c r="C4"><f t="shared" si="7"/></c><c r="D4"><f t="array">1</f></c></row>`);
  // B4 lies two rows below B2, where the formula text stands, so A2 becomes A4 and `$A$2` stays.
  // C4 names a shared formula that doesn't exist and gives an empty text, which differs from null
  // for E4, a cell without a formula.
  expect(['B2', 'B4', 'C4', 'D4', 'E4'].map((name) => sheet.formula(at(name)))).toEqual([
    'A2*$A$2',
    'A4*$A$2',
    '',
    '1',
    null,
  ]);
  expect(sheet.formulaCells().map(cellName)).toEqual(['B2', 'B4', 'C4', 'D4']);
  sheet.setFormula(at('B2'), '1');
  // Only B2 held the shared text; once that is overwritten, B4 has nothing left to be worked out
  // from.
  expect(sheet.formula(at('B4'))).toBe('');
});

describe('merged ranges', () => {
  test('are found by any of their cells', () => {
    const sheet = sheetOf(
      '',
      '<mergeCells><mergeCell ref="B2:D3"/><mergeCell ref="?"/><mergeCell ref="C1:C9"/></mergeCells>',
    );
    // The unreadable "?" is passed over. The other two overlap in C2:C3, where the one listed
    // first wins.
    expect(sheet.merges).toEqual([range('B2:D3'), range('C1:C9')]);
    expect(sheet.anchor(at('C3'))).toEqual(at('B2'));
    expect(sheet.range(at('C9'))).toEqual(range('C1:C9'));
    expect(sheet.range(at('B4'))).toEqual(range('B4'));
  });

  test('are added and removed with their list', () => {
    const sheet = sheetOf('', '<autoFilter/><pageMargins/>');
    const before = written(sheet);
    sheet.addMerge(range('B2:D2'));
    sheet.addMerge(range('A4:A5'));
    expect(written(sheet)).toContain(
      '<autoFilter/><mergeCells count="2"><mergeCell ref="B2:D2"/><mergeCell ref="A4:A5"/></mergeCells><pageMargins/>',
    );
    expect(sheet.anchor(at('C2'))).toEqual(at('B2'));
    // Passes a copy, so a merge must be found by its corners and not by identity. With the last
    // one the `mergeCells` element goes too, which brings back the XML from before.
    for (const merge of sheet.merges) sheet.removeMerge({ ...merge });
    expect([written(sheet), sheet.anchor(at('C2'))]).toEqual([before, at('C2')]);
  });

  test('are found as a search through all of them would, overlapping or not', () => {
    let seed = 1;
    const random = (limit: number) => {
      // A fixed seed gives the same ranges in each run, so a failure can be repeated. The product
      // stays below 2^53 and is therefore exact.
      seed = (seed * 48271) % 2147483647;
      return 1 + (seed % limit);
    };
    const merges = Array.from({ length: 300 }, () => {
      const from = { row: random(90), column: random(30) };
      // About one range in seven may be up to 60 rows tall, the others at most 3. The furthest end
      // is row 149 and column 37, so the loops below also reach cells outside the ranges.
      return {
        from,
        to: { row: from.row + random(seed % 7 ? 3 : 60) - 1, column: from.column + random(8) - 1 },
      };
    });
    const sheet = sheetOf('');
    for (const [index, merge] of merges.entries()) {
      // Asks once halfway through, so that whatever the sheet has prepared for its lookups by then
      // must still take in the 150 merges that follow.
      if (index === 150) sheet.anchor(at('A1'));
      sheet.addMerge(merge);
    }
    for (let row = 1; row <= 150; row += 1) {
      for (let column = 1; column <= 40; column += 1) {
        // `find` stops at the first match, which makes the merge added first the winner where
        // several overlap.
        const found = merges.find(
          ({ from, to }) => from.row <= row && row <= to.row && from.column <= column && column <= to.column,
        );
        expect(sheet.range({ row, column }).from).toEqual(found?.from ?? { row, column });
      }
    }
  });
});
