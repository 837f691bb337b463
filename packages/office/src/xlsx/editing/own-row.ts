import type { CellAddress } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import type { CellReference, Corner } from '../../formula/references';
import { mapReferences } from '../../formula/rewrite';

/** Null for a formula that cannot be read. */
function referencesOf(formula: string): CellReference[] | null {
  const references: CellReference[] = [];
  try {
    mapReferences(formula, (reference) => {
      references.push(reference);
      return reference;
    });
  } catch (error) {
    if (error instanceof FormulaError) return null;
    throw error;
  }
  return references;
}

/** Whether a formula means the same in every line of a list: it looks at its own row, the one above, or fixed cells. */
export function ownRowOnly(formula: string, row: number): boolean {
  const isOwn = (corner: Corner) =>
    corner.row === null || corner.isRowFixed || corner.row === row || corner.row === row - 1;
  return referencesOf(formula)?.every(({ from, to }) => isOwn(from) && (!to || isOwn(to))) ?? false;
}

/** Whether a formula counts on from the cell above it, as =A5+1 does in A6. */
export function countsOn(formula: string, { row, column }: CellAddress): boolean {
  const isAbove = ({ sheet, from, to }: CellReference) =>
    sheet === null && from.column === column && (to ?? from).row === row - 1;
  return ownRowOnly(formula, row) && (referencesOf(formula)?.some(isAbove) ?? false);
}

/** Whether a formula in the first line of a list is about the list as a whole, such as a total beside it. */
export function isOfWholeList(formula: string, row: number): boolean {
  const reaches = ({ sheet, from, to }: CellReference) =>
    sheet === null && Number(from.row) <= row && Number(to?.row) > row;
  return referencesOf(formula)?.every(reaches) ?? false;
}

/** The formula as it reads that many rows below its own one, where it still looks at the same cells of other rows. */
export function moveOwnRow(formula: string, row: number, rows: number): string {
  const moved = (corner: Corner) => (corner.row === row ? { ...corner, row: row + rows } : corner);
  return mapReferences(formula, ({ sheet, from, to }) => ({
    sheet,
    from: moved(from),
    to: to && moved(to),
  }));
}
