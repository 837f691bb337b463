/*
 * Checks copying, cutting and the refusals by running `pasteCells` on small workbooks and
 * comparing contents, merges and styles afterwards. `sheetOf` builds a workbook of two sheets and
 * returns the first, and `paste` edits it in place and reports what it then holds, so a second
 * call in a test starts from the result of the first. The tests on cuts also check `movedCell` and
 * `cellBefore`, which work out from the edit alone where a cell went or came from.
 */
import { cellName, parseCell, parseRange } from '@qor/core/cells';
import { expect, test } from 'vitest';
import { type TestCells, workbookOf } from '../calculation/test-workbook';
import { SheetEditor } from '../edit';
import type { Sheet } from '../sheet';
import { contentsOf, relationships, workbookOf as workbookOfParts } from '../test-file';
import { cellBefore, movedCell } from './moved-cell';
import type { CellsPaste } from './paste-cells';

const at = (name: string) => parseCell(name)!;

/**
 * Sheet2 looks at B2 twice, once on Sheet1 and once on itself, so that a cut shows which of them
 * follows.
 */
function sheetOf(cells: TestCells, merges: string[] = [], names: Record<string, string> = {}): Sheet {
  const sheet = workbookOf({ Sheet1: cells, Sheet2: { A1: '=Sheet1!B2', A2: '=B2' } }, names).sheets[0]!;
  sheet.addMerges(merges.map((merge) => parseRange(merge)!));
  return sheet;
}

function paste(sheet: Sheet, options: Partial<CellsPaste> & Pick<CellsPaste, 'source' | 'range'>) {
  new SheetEditor(sheet.workbook, sheet.name).pasteCells({ sourceSheet: 'Sheet1', ...options });
  return [contentsOf(sheet), sheet.merges.map(({ from, to }) => `${cellName(from)}:${cellName(to)}`)];
}

test('a chosen range that is a multiple of the source is filled with copies', () => {
  const cells = { A1: 1, B1: '=A1*$A$1', A2: 'x' };
  // Four columns are twice the source's two, so it is written twice; A1 moves with each copy and
  // $A$1 does not.
  expect(paste(sheetOf(cells), { source: 'A1:B1', range: 'C5:F5' })[0]).toEqual({
    ...{ A1: '1', B1: '=A1*$A$1', A2: 'x' },
    ...{ C5: '1', D5: '=C5*$A$1', E5: '1', F5: '=E5*$A$1' },
  });
  // Three by three is no multiple of two by two, so one copy lands at C1:D2 and its merge A2:B2
  // becomes C2:D2.
  expect(paste(sheetOf(cells, ['A2:B2']), { source: 'A1:B2', range: 'C1:E3' })).toEqual([
    { A1: '1', B1: '=A1*$A$1', A2: 'x', C1: '1', D1: '=C1*$A$1', C2: 'x' },
    ['A2:B2', 'C2:D2'],
  ]);
  // Moving up by one row would put A1 in row 0, hence the error.
  expect(paste(sheetOf({ B2: '=A1' }), { source: 'B2', range: 'B1' })[0]).toEqual({
    B2: '=A1',
    B1: '=#REF!',
  });
});

test('values, formats and array formulas are copied apart', () => {
  const sheet = sheetOf({ A1: ['=B1&"!"', 'a!'], A2: ['=1+1', 2] });
  sheet.setStyle(at('A1'), 5);
  expect(paste(sheet, { source: 'A1:A2', range: 'C1', mode: 'values' })[0]).toMatchObject({
    C1: 'a!',
    C2: '2',
  });
  expect(paste(sheet, { source: 'A1', range: 'D1:D2', mode: 'formats' })[0]).not.toHaveProperty('D1');
  expect([sheet.styleIndex(at('C1')), sheet.styleIndex(at('D2'))]).toEqual([0, 5]);

  // An array formula yields null in `copyCell`, so its stored 2 is pasted instead.
  sheet.cell(at('A2'))!.children = [
    { name: 'f', attributes: { t: 'array', ref: 'A2' }, children: ['1+1'] },
    { name: 'v', attributes: {}, children: ['2'] },
  ];
  expect(paste(sheet, { source: 'A2', range: 'E1' })[0]).toMatchObject({ E1: '2' });
});

test('a formula of another program takes its result along when it is cut', () => {
  const sheet = sheetOf({ A1: ['=FOO(B1)', 7] });
  expect(paste(sheet, { source: 'A1', range: 'C1', isCut: true })[0]).toEqual({ C1: '=FOO(B1)' });
  // The result 7 survives because a cut writes back the whole content of the cell.
  expect(sheet.displayText(at('C1'))).toBe('7');
});

test('one cell goes into a merged range that was chosen whole', () => {
  const sheet = sheetOf({ A1: 5 }, ['B2:C3']);
  sheet.setStyle(at('A1'), 5);
  expect(paste(sheet, { source: 'A1', range: 'B2:C3' })).toEqual([{ A1: '5', B2: '5' }, ['B2:C3']]);
  // C3 lies under the merge and gets its style from the extra loop for this case.
  expect(sheet.styleIndex(at('C3'))).toBe(5);
});

test('formulas and names follow cells that are cut', () => {
  const sheet = sheetOf({ A1: '=B2', B2: 2, C9: '=SUM(A1:B2)+SUM(A1:C2)', C8: '=A1+C1' }, ['A1:B1'], {
    Part: 'Sheet1!$B$2',
    Rest: 'Sheet1!$A$1:$C$9',
  });
  sheet.setStyle(at('B2'), 5);
  const cut = { sourceSheet: 'Sheet1', source: 'A1:B2', range: 'D5', isCut: true };
  // A1:B2 was cut whole and follows; A1:C2 reaches beyond the cut and stays.
  expect(paste(sheet, cut)).toEqual([
    { C8: '=D5+C1', C9: '=SUM(D5:E6)+SUM(A1:C2)', D5: '=E6', E6: '2' },
    ['D5:E5'],
  ]);
  expect([sheet.styleIndex(at('B2')), sheet.styleIndex(at('E6'))]).toEqual([0, 5]);
  expect(contentsOf(sheet.workbook.sheets[1]!)).toEqual({ A1: '=Sheet1!E6', A2: '=B2' });
  const names = sheet.workbook.root.children.at(-1)!;
  expect(JSON.stringify(names)).toMatch(/Sheet1!\$E\$6.*Sheet1!\$A\$1:\$C\$9/);

  const edit = { kind: 'pasteCells', ...cut } as const;
  expect(['B2', 'C3', ''].map((cell) => movedCell(cell, edit))).toEqual(['E6', 'C3', '']);
  // B2 was emptied by the cut, E6 came from B2, and C3 had no part in it.
  expect(['B2', 'E6', 'C3'].map((cell) => cellBefore(cell, edit))).toEqual([null, 'B2', 'C3']);
  expect(movedCell('B2', { ...edit, isCut: false })).toBe('B2');
});

test('only what is cut as a whole is taken away', () => {
  const options = { source: 'A1', range: 'B1', isCut: true, mode: 'values' } as const;
  expect(paste(sheetOf({ A1: 1 }), options)[0]).toEqual({ A1: '1', B1: '1' });
  expect(movedCell('A1', { kind: 'pasteCells', sourceSheet: 'Sheet1', ...options })).toBe('A1');
});

// Each row overrides part of a paste of A1 to C1, on a sheet where A4:B4 is merged: A1:A4 cuts
// through that merge in the source, B4 in the target.
test.each<[string, Partial<CellsPaste>]>([
  ['sheet', { sourceSheet: 'Nope' }],
  ['cutSheet', { sourceSheet: 'Sheet2', isCut: true }],
  ['range', { source: 'A1:XFD9' }],
  ['rows', { source: 'A1:A2', range: 'A1048576' }],
  ['overlap', { source: 'A1:A4' }],
  ['overlap', { range: 'B4' }],
])('refuses with "%s": %o', (reason, options) => {
  const sheet = sheetOf({}, ['A4:B4']);
  expect(() => paste(sheet, { source: 'A1', range: 'C1', ...options })).toThrow(
    expect.objectContaining({ details: { reason } }),
  );
});

test('the headings of a table are neither overwritten nor cut', () => {
  const sheet = workbookOfParts(['<sheetData><row r="3"><c r="B3"><v>1</v></c></row></sheetData>'], {
    'xl/_rels/sheet1.xml.rels': relationships(['table', 'table.xml']),
    'xl/table.xml': '<table ref="B3:C5"/>',
  }).sheets[0]!;
  const refused = expect.objectContaining({ details: { reason: 'table' } });
  expect(() => paste(sheet, { source: 'A1', range: 'B3' })).toThrow(refused);
  expect(() => paste(sheet, { source: 'B3', range: 'F1', isCut: true })).toThrow(refused);
  // Copying a heading is allowed, since it stays in place.
  expect(paste(sheet, { source: 'B3', range: 'F1' })[0]).toEqual({ B3: '1', F1: '1' });
});
