import { walk } from '../../xml';
import type { Sheet } from '../sheet';
import { rewriteFormulas } from './formula-texts';
import { prune } from './prune';
import type { Shift } from './shift';
import { shiftNode } from './shift-nodes';
import { shiftParts } from './shift-parts';

/** Moves everything in the package that names cells of the sheet by their numbers. `reset` must follow. */
export function shiftSheet(sheet: Sheet, shift: Shift): void {
  sheet.moveRows(shift);
  walk(sheet.root, (node) => shiftNode(node, shift));
  prune(sheet.root);
  rewriteFormulas(sheet, (formula, isHere) => shift.formula(formula, isHere));
  shiftParts(sheet, shift);
  sheet.markChanged();
}
