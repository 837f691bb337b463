/*
 * Redirects references to cut cells, by the distance between the first cells of the two ranges, in
 * all that `rewriteFormulas` reaches.
 */
import { type CellRange, rangeContains } from '@qor/core/cells';
import type { CellReference, Corner } from '../../formula/references';
import type { Sheet } from '../sheet';
import { rewriteFormulas } from './formula-texts';
import { changeReferences } from './shift';

/** Lets every formula that looks at cells within `area` look at them where they were put. */
export function followCut(sheet: Sheet, area: CellRange, target: CellRange): void {
  const rows = target.from.row - area.from.row;
  const columns = target.from.column - area.from.column;

  function moved(corner: Corner): Corner | null {
    const { row, column } = corner;
    // A whole row or column has a null part here and stays as it is.
    if (row === null || column === null || !rangeContains(area, { row, column })) return null;
    return { ...corner, row: row + rows, column: column + columns };
  }

  function follow(reference: CellReference): CellReference {
    const from = moved(reference.from);
    const to = reference.to && moved(reference.to);
    // Both corners must have been cut: when A1:B2 goes to D5, SUM(A1:B2) becomes SUM(D5:E6) but
    // SUM(A1:C2) stays.
    return from && (to || !reference.to) ? { ...reference, from, to } : reference;
  }

  rewriteFormulas(sheet, (formula, isHere) =>
    changeReferences(formula, (reference) => (isHere(reference.sheet) ? follow(reference) : reference)),
  );
}
