import type { CellRange } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import { parseReference, referenceText } from '../../formula/references';
import { type Token, tokenize } from '../../formula/tokens';
import { elements, walk, type XmlElement, type XmlNode } from '../../xml';
import type { Sheet } from '../sheet';
import { rewriteFormulas } from './formula-texts';
import { changeReferences, type IsHere, Shift } from './shift';
import { shiftNode } from './shift-nodes';
import { shiftParts } from './shift-parts';

const isGone = (node: XmlNode) => typeof node !== 'string' && node.isGone === true;

/** Takes out what is marked as gone and every list that this empties; the other lists state their new lengths. */
function prune(node: XmlElement): void {
  for (const child of node.children) if (typeof child !== 'string') prune(child);
  if (!node.children.some(isGone)) return;
  node.children = node.children.filter((child) => !isGone(child));
  const count = elements(node).length;
  if (node.attributes.count) node.attributes.count = String(count);
  if (count === 0) node.isGone = true;
}

const TOTALS = new Set(['SUM', 'AVERAGE', 'COUNT', 'COUNTA', 'MIN', 'MAX']);
const SUBTOTAL = 'SUBTOTAL';

const functionOf = (token: Token | undefined) =>
  token?.kind === 'call' ? token.text.slice(0, -1).toUpperCase() : '';

/** Whether the token is all that a total goes over: SUM(E9) or SUBTOTAL(9,E9). */
function isTotalled(tokens: readonly Token[], place: number): boolean {
  if (tokens[place]!.kind !== 'range' || tokens[place + 1]?.text !== ')') return false;
  return TOTALS.has(functionOf(tokens[place - 1])) || functionOf(tokens[place - 3]) === SUBTOTAL;
}

/**
 * Writes a total over one cell of the row as one over a range: SUM(E9) as SUM(E9:E9). That is what a list with a
 * single line gets for a total, and only a range takes in the lines that follow.
 */
function withRanges(formula: string, row: number, isHere: IsHere): string {
  try {
    const tokens = tokenize(formula);
    const solid = tokens.filter(({ kind }) => kind !== 'space');
    const totalled = new Set(solid.filter((_, place) => isTotalled(solid, place)));
    const texts = tokens.map((token) => {
      const { text } = token;
      if (!totalled.has(token) || text.includes('[')) return text;
      const reference = parseReference(text);
      const { sheet, from, to } = reference;
      return to === null && from.row === row && isHere(sheet)
        ? referenceText({ ...reference, to: from })
        : text;
    });
    return texts.join('');
  } catch (error) {
    if (error instanceof FormulaError) return formula;
    throw error;
  }
}

/** Names a merged cell of the row by the one that holds its value: what is a click for the user is E9:F9 in a formula. */
function withoutMerges(formula: string, merges: readonly CellRange[], isHere: IsHere): string {
  return changeReferences(formula, (reference) => {
    const { sheet, from, to } = reference;
    const isMerged = merges.some(
      (merge) =>
        from.row === merge.from.row &&
        to?.row === merge.to.row &&
        from.column === merge.from.column &&
        to.column === merge.to.column,
    );
    return to && isMerged && isHere(sheet) ? { ...reference, to: { ...to, column: from.column } } : reference;
  });
}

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
  const merges = sheet.merges.filter(({ from, to }) => from.row === stretch && to.row === stretch);
  rewriteFormulas(sheet, (formula, isHere, node) => {
    if (inRow.has(node)) return still.formula(formula, isHere);
    if (stretch === null) return shift.formula(formula, isHere);
    const named = merges.length > 0 ? withoutMerges(formula, merges, isHere) : formula;
    return shift.formula(withRanges(named, stretch, isHere), isHere);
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
