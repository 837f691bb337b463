import { FormulaError } from '../../formula/formula-error';
import { parseReference, referenceText } from '../../formula/references';
import { type Token, tokenize } from '../../formula/tokens';
import type { IsHere } from './shift';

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
export function withRanges(formula: string, row: number, isHere: IsHere): string {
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
