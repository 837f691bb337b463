import { FormulaError } from '../../formula/formula-error';
import type { Corner } from '../../formula/references';
import { mapReferences } from '../../formula/rewrite';

/** Whether a formula means the same in every line of a list: it looks at its own row, the one above, or fixed cells. */
export function ownRowOnly(formula: string, row: number): boolean {
  const isOwn = (corner: Corner) =>
    corner.row === null || corner.isRowFixed || corner.row === row || corner.row === row - 1;
  let areOwn = true;
  try {
    mapReferences(formula, (reference) => {
      areOwn &&= isOwn(reference.from) && (reference.to === null || isOwn(reference.to));
      return reference;
    });
  } catch (error) {
    if (error instanceof FormulaError) return false;
    throw error;
  }
  return areOwn;
}
