import type { Workbook } from '../xlsx/workbook';
import { DefinedNames } from './defined-names';
import { FormulaError } from './formula-error';
import { isKnownFunction } from './functions/tables';
import { type FormulaNode, parseFormula } from './parse';
import { sheetNamed } from './sheet-names';

const TEXTS = /"(?:[^"]|"")*"/g;
const OUTSIDE = /[[\]|]/;

/** Why a typed formula cannot be used. */
export type FormulaProblem = 'external' | 'syntax' | 'function' | 'name';

function partsOf(node: FormulaNode): FormulaNode[] {
  switch (node.type) {
    case 'binary':
      return [node.left, node.right];
    case 'unary':
    case 'percent':
      return [node.value];
    case 'call':
      return node.args;
    default:
      return [];
  }
}

/** Every node before its parts. It goes by a list, as a long sum leans to the left thousands of nodes deep. */
export function* nodesOf(root: FormulaNode): Iterable<FormulaNode> {
  const waiting = [root];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    yield node;
    waiting.push(...partsOf(node).toReversed());
  }
}

/** Tells why a formula that the user typed, without its "=", cannot be stored; null when it can. */
export function checkFormula(
  formula: string,
  workbook: Workbook,
  names = new DefinedNames(workbook),
): FormulaProblem | null {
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
