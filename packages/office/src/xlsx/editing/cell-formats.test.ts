/*
 * Checks formatting on two levels. The lines of a border are first tested as plain results of
 * `bordersOf`, without a workbook. The other tests format a sheet and read the look back through
 * the style index of a cell, which also shows the effects on neighbouring cells, shared formats
 * and rich text.
 */
import { cellName, parseCell, parseRange } from '@qor/core/cells';
import type { SheetBorderKind } from '@qor/core/editing';
import { describe, expect, test } from 'vitest';
import { element } from '../../xml';
import { workbookOf } from '../calculation/test-workbook';
import { SheetEditor } from '../edit';
import { cellsOf } from '../ranges';
import type { Sheet } from '../sheet';
import { type BorderSides, bordersOf } from './border-sides';
import type { Formatting } from './cell-formats';

const at = (name: string) => parseCell(name)!;
const look = (sheet: Sheet, name: string) => sheet.workbook.styles.describe(sheet.styleIndex(at(name)));

function format(sheet: Sheet, formatting: Formatting): void {
  // Each call gets a new editor, and with it a fresh `ChangedFormats`, as separate edits would.
  new SheetEditor(sheet.workbook, sheet.name).format(formatting);
}

describe('the lines of a border', () => {
  /** The sides of each cell that change, by their first letters; "-" before those that lose their line. */
  function sides(border: SheetBorderKind, range: string): string {
    // The letters come in the order top, bottom, left, right, because `bordersOf` adds the sides
    // in that order. The style of a line is not written, so "thickOutside" reads like "outside".
    const written = (changes: BorderSides) =>
      Object.entries(changes)
        .map(([side, line]) => (line ? side[0] : `-${side[0]}`))
        .join('');
    const area = parseRange(range)!;
    return [...cellsOf(area)]
      .map((cell) => `${cellName(cell)}${written(bordersOf(border, area, cell))}`)
      .join(' ');
  }

  // A cell name without letters means that nothing changes, as for C3 in the middle of "outside".
  // With "inside", B2 in B2:C3 gets only bottom and right, since its other sides are edges; a
  // single cell has no inside at all.
  test.each<[SheetBorderKind, string, string]>([
    ['all', 'A1:B1', 'A1tblr B1tblr'],
    ['none', 'A1:A1', 'A1-t-b-l-r'],
    ['outside', 'B2:D4', 'B2tl C2t D2tr B3l C3 D3r B4bl C4b D4br'],
    ['inside', 'B2:C3', 'B2br C2bl B3tr C3tl'],
    ['inside', 'B2:B2', 'B2'],
    ['horizontal', 'B2:B4', 'B2b B3tb B4t'],
    ['vertical', 'B2:D2', 'B2r C2lr D2l'],
    ['topBottom', 'B2:B3', 'B2t B3b'],
    ['right', 'A1:B1', 'A1 B1r'],
    ['thickOutside', 'A1:B1', 'A1tbl B1tbr'],
    ['topDoubleBottom', 'A1:A3', 'A1t A2 A3b'],
  ])('"%s" of %s: %s', (border, range, expected) => {
    expect(sides(border, range)).toBe(expected);
  });

  test('keep the chosen look where the kind has none of its own', () => {
    const chosen = { style: 'dashed', color: 'FF0000' } as const;
    const area = parseRange('A1:A1')!;
    // In a range of one cell all four sides are edges. The kind's own "medium" wins over the
    // chosen "dashed", while the colour is kept.
    expect(bordersOf('thickBottom', area, at('A1'), chosen)).toEqual({
      bottom: { style: 'medium', color: 'FF0000' },
    });
    expect(bordersOf('top', area, at('A1'), chosen)).toEqual({ top: chosen });
  });
});

test('the line drawn last wins over that of the next cell', () => {
  const sheet = workbookOf({ Sheet1: {} }).sheets[0]!;
  format(sheet, { range: 'A1:D4', border: 'all' });
  // The cells around B2:C3 still have lines from the first call, which would show in place of the
  // removed ones. They must lose the side that faces the range, but no other.
  format(sheet, { range: 'B2:C3', border: 'none' });
  expect(look(sheet, 'B1').border).toMatchObject({ bottom: null, top: { style: 'thin' } });
  expect(look(sheet, 'A2').border?.right).toBeNull();
  expect(look(sheet, 'D3').border?.left).toBeNull();
  expect(look(sheet, 'B4').border?.top).toBeNull();
  // A1 meets the range only at a corner, so its right line, shared with B1, stays.
  expect(look(sheet, 'A1').border?.right).not.toBeNull();
});

test('cells that looked alike still do, in a new font, fill and number format', () => {
  const sheet = workbookOf({ Sheet1: { A1: 1 } }).sheets[0]!;
  const count = sheet.workbook.styles.formats.length;
  format(sheet, {
    range: 'C9:A1',
    font: { bold: true, color: 'C00000' },
    alignment: { wrap: true },
    numberFormat: '0.00',
    fill: 'FFFF00',
  });
  expect(look(sheet, 'C9')).toMatchObject({
    font: { bold: true, color: '#C00000' },
    wrap: true,
    numberFormat: '0.00',
    fill: '#FFFF00',
  });
  expect(sheet.styleIndex(at('A1'))).toBe(sheet.styleIndex(at('C9')));
  // The range has 27 cells, but they start from the same format. Four kinds of change may each add
  // a step on the way, so the count stays small whatever the size of the range.
  expect(sheet.workbook.styles.formats.length - count).toBeLessThanOrEqual(5);
  // Null removes the fill, whereas leaving `fill` out would keep it.
  format(sheet, { range: 'A1', fill: null });
  expect(look(sheet, 'A1').fill).toBeNull();
});

test('rich text changes with its cell, as far as it has a look of its own', () => {
  const sheet = workbookOf({ Sheet1: {} }).sheets[0]!;
  const bold = element('rPr', {}, [element('b')]);
  // The second run has no properties and follows the font of the cell. It must stay that way, or
  // later changes of the cell's font would pass it by.
  sheet.setRuns(at('A1'), [
    { text: 'a', properties: bold },
    { text: 'b', properties: null },
  ]);
  format(sheet, { range: 'A1', font: { size: 14 } });
  expect(
    sheet.runs(at('A1')).map(({ properties }) => properties && sheet.workbook.styles.font(properties)),
  ).toEqual([expect.objectContaining({ bold: true, size: 14 }), null]);
});
