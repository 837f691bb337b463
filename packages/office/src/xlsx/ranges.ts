/*
 * Tests, measures and walks cell ranges whose two corners both belong to them, so ranges that
 * share a single edge row overlap and every range lies inside itself.
 */
import type { CellAddress, CellRange } from '@qor/core/cells';

export function overlaps(a: CellRange, b: CellRange): boolean {
  return (
    a.from.row <= b.to.row &&
    a.to.row >= b.from.row &&
    a.from.column <= b.to.column &&
    a.to.column >= b.from.column
  );
}

export function isInside(inner: CellRange, outer: CellRange): boolean {
  return (
    inner.from.row >= outer.from.row &&
    inner.to.row <= outer.to.row &&
    inner.from.column >= outer.from.column &&
    inner.to.column <= outer.to.column
  );
}

export function sizeOf({ from, to }: CellRange): { rows: number; columns: number } {
  // Both ends count: rows 5 to 7 give 7 - 5 + 1 = 3.
  return { rows: to.row - from.row + 1, columns: to.column - from.column + 1 };
}

/** Row by row, from left to right. */
export function* cellsOf({ from, to }: CellRange): Generator<CellAddress> {
  // Nothing is yielded when `to` lies before `from`.
  for (let row = from.row; row <= to.row; row += 1) {
    for (let column = from.column; column <= to.column; column += 1) yield { row, column };
  }
}
