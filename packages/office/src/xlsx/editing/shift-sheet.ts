import { elements, walk, type XmlElement } from '../../xml';
import type { Sheet } from '../sheet';
import { rewriteFormulas } from './formula-texts';
import { prune } from './prune';
import { Shift } from './shift';
import { shiftNode } from './shift-nodes';
import { shiftParts } from './shift-parts';
import { withRanges } from './single-totals';

/**
 * Formulas move with the cells that they look at. In the row that new ones follow, a range that ends there is a
 * running total and stays one; anywhere else it takes the new rows in.
 */
function shiftFormulas(sheet: Sheet, shift: Shift): void {
  const { axis, at, count, stretch } = shift;
  const inRow = new Set<XmlElement>();
  for (const cell of sheet.rows.get(stretch ?? 0)?.cells.values() ?? []) {
    for (const formula of elements(cell, 'f')) inRow.add(formula);
  }
  const still = new Shift(axis, at, count);
  rewriteFormulas(sheet, (formula, isHere, node) => {
    if (inRow.has(node)) return still.formula(formula, isHere);
    return shift.formula(stretch === null ? formula : withRanges(formula, stretch, isHere), isHere);
  });
}

/** Moves everything in the package that names cells of the sheet by their numbers. `reset` must follow. */
export function shiftSheet(sheet: Sheet, shift: Shift): void {
  sheet.moveRows(shift);
  walk(sheet.root, (node) => shiftNode(node, shift));
  prune(sheet.root);
  shiftFormulas(sheet, shift);
  shiftParts(sheet, shift);
  sheet.markChanged();
}
