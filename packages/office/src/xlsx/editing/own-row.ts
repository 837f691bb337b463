import type { CellAddress } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import type { CellReference, Corner } from '../../formula/references';
import { mapReferences } from '../../formula/rewrite';

/** Null for a formula that cannot be read. */
export function referencesOf(formula: string): CellReference[] | null {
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

/** The one cell at which all references of a formula look, as in =B4 and =IF(B4="","",B4). */
export function soleCell(formula: string): CellReference | null {
  const [cell, ...others] = referencesOf(formula) ?? [];
  const isSame = ({ sheet, from, to }: CellReference) =>
    sheet === cell!.sheet && from.row === cell!.from.row && from.column === cell!.from.column && to === null;
  return cell?.to === null && others.every(isSame) ? cell : null;
}

/** Whether a formula means the same in every line of a list: it looks at its own row, the one above, or fixed cells. */
export function ownRowOnly(formula: string, row: number): boolean {
  const isOwn = (corner: Corner) =>
    corner.row === null || corner.isRowFixed || corner.row === row || corner.row === row - 1;
  return referencesOf(formula)?.every(({ from, to }) => isOwn(from) && (!to || isOwn(to))) ?? false;
}

const ADDS_ONE = /\+\s*1(?![\d.])/;

/** Whether a formula numbers a line by the one above it, as =A5+1 does in A6. */
export function countsOn(formula: string, { row, column }: CellAddress): boolean {
  const isAbove = ({ sheet, from, to }: CellReference) =>
    sheet === null && from.column === column && (to ?? from).row === row - 1;
  return (
    ADDS_ONE.test(formula) && ownRowOnly(formula, row) && (referencesOf(formula)?.some(isAbove) ?? false)
  );
}

/** E5, or IF(E5="","",E5). */
const GIVES_CELL = /^(?:[$\w]+|IF\(.+\))$/i;

/**
 * Whether a formula goes on from the line above: the balance =E5+C6-D6 in E6, or =E5 in B6, which opens a line with what
 * the last one left. One that only looks up, such as =SUM(E5) or =E5 in E6, closes the list.
 */
export function followsLineAbove(formula: string, { row, column }: CellAddress): boolean {
  const cells = referencesOf(formula)?.filter(({ sheet, to }) => sheet === null && to === null) ?? [];
  const above = cells.filter(({ from }) => from.row === row - 1 && !from.isRowFixed);
  const isOpening = GIVES_CELL.test(formula) && (soleCell(formula)?.from.column ?? column) !== column;
  const isOwn = cells.some(({ from }) => from.row === row);
  return above.length > 0 && (isOwn || isOpening) && ownRowOnly(formula, row);
}

/** Whether a formula in a line counts up to it: the balance of a cash book, or the running total SUM(C$5:C6). */
export function isRunning(formula: string, address: CellAddress): boolean {
  const isRunningTotal = ({ sheet, from, to }: CellReference) =>
    sheet === null && from.isRowFixed && to?.row === address.row && !to.isRowFixed;
  return followsLineAbove(formula, address) || (referencesOf(formula)?.some(isRunningTotal) ?? false);
}

/** Whether a formula is about its own row, and not about a list that begins there. */
export function looksAtRow(formula: string, row: number): boolean {
  const isOwn = ({ sheet, from, to }: CellReference) =>
    sheet === null && from.row === row && (to ?? from).row === row;
  return referencesOf(formula)?.some(isOwn) ?? false;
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
