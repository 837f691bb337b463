import type { CellAddress } from '@qor/core/cells';
import { FormulaError } from '../formula/formula-error';
import { sharedFormula } from '../formula/rewrite';
import { first, textOf, type XmlElement } from '../xml';
import type { Sheet } from './sheet';

/** The formula that other cells follow, written for the cell `ref`. */
export interface SharedMaster {
  text: string;
  ref: string;
}

/** By the id that the followers name. */
export function findMasters(sheet: Sheet): Map<string, SharedMaster> {
  const masters = new Map<string, SharedMaster>();
  for (const [, cell] of sheet.cells()) {
    const formula = first(cell, 'f');
    if (formula?.attributes.t !== 'shared') continue;
    const text = textOf(formula);
    if (text) masters.set(formula.attributes.si ?? '', { text, ref: cell.attributes.r ?? '' });
  }
  return masters;
}

/** Whether a formula is the cell's own, and not an array formula or one that cells share. */
export function isPlain(formula: XmlElement): boolean {
  return (formula.attributes.t ?? 'normal') === 'normal';
}

/** Null stands for no formula; a follower whose master is missing has an empty one. */
export function formulaOf(sheet: Sheet, address: CellAddress): string | null {
  const formula = first(sheet.cell(address), 'f');
  if (!formula) return null;
  const text = textOf(formula);
  if (text || formula.attributes.t !== 'shared') return text;
  const master = sheet.sharedMaster(formula.attributes.si ?? '');
  return master ? sharedFormula(master.text, master.ref, address) : '';
}

/** Where a cell follows a formula that cannot be read, an empty one; the result that it has still holds. */
export function readableFormula(sheet: Sheet, address: CellAddress): string | null {
  try {
    return formulaOf(sheet, address);
  } catch (error) {
    if (error instanceof FormulaError) return '';
    throw error;
  }
}
