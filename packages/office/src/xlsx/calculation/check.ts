/*
 * Judges a typed formula in three stages and stops at the first problem: a scan of the raw text
 * for brackets and bars, then the parse, then a walk over the tree that looks up functions, names
 * and sheets.
 */
import { FormulaError } from '../../formula/formula-error';
import { isKnownFunction } from '../../formula/functions/tables';
import { type FormulaNode, nodesOf, parseFormula } from '../../formula/parse';
import type { Workbook } from '../workbook';
import { DefinedNames } from './defined-names';
import { sheetNamed } from './sheet-names';

const TEXTS = /"(?:[^"]|"")*"/g;
const OUTSIDE = /[[\]|]/;

/** Why a typed formula cannot be used. */
export type FormulaProblem = 'external' | 'syntax' | 'function' | 'name';

/** Tells why a formula that the user typed, without its "=", cannot be stored; null when it can. */
export function checkFormula(
  formula: string,
  workbook: Workbook,
  names = new DefinedNames(workbook),
): FormulaProblem | null {
  // String literals go first, so "[1]" in quotes passes while [1]Sheet1!A1 is external.
  if (OUTSIDE.test(formula.replace(TEXTS, ''))) return 'external';
  let root: FormulaNode;
  try {
    root = parseFormula(formula);
  } catch (error) {
    if (error instanceof FormulaError) return 'syntax';
    throw error;
  }
  for (const node of nodesOf(root)) {
    if (node.type === 'call' && !isKnownFunction(node.name)) return 'function';
    // Names that belong to one sheet alone are unknown to has and end here too.
    if (node.type === 'name' && !names.has(node.name)) return 'name';
    if (
      node.type === 'range' &&
      node.reference.sheet !== null &&
      !sheetNamed(workbook, node.reference.sheet)
    ) {
      return 'name';
    }
  }
  return null;
}
