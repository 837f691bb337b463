import { takesArguments } from './argument-counts';
import { nodesOf } from './check';
import { FormulaError } from './formula-error';
import { parseFormula } from './parse';
import { type Token, tokenize } from './tokens';

/** Functions that a file names with a prefix, as they are younger than its format. */
const YOUNG = new Set('CONCAT TEXTJOIN IFS SWITCH IFNA XOR DAYS XLOOKUP'.split(' '));
const YOUNG_PREFIX = '_xlfn.';
const DIGITS = /^\d+$/;
/** The longest text that a formula may hold between quotes, which count too. */
const MAX_LITERAL = 257;

const isSemicolon = (token: Token) => token.kind === 'operator' && token.text === ';';

/** Where semicolons stand between the arguments, a comma between digits belongs to a number: 1,5. */
function isDecimalComma(tokens: readonly Token[], place: number): boolean {
  const [before, token, after] = tokens.slice(place - 1, place + 2);
  return token?.text === ',' && DIGITS.test(before?.text ?? '') && DIGITS.test(after?.text ?? '');
}

/** A formula as a file holds it, made of one that was typed with the settings of Vietnam or of another country. */
export function storedFormula(typed: string): string {
  let tokens: Token[];
  try {
    tokens = tokenize(typed);
  } catch (error) {
    if (error instanceof FormulaError) return typed;
    throw error;
  }
  const hasSemicolons = tokens.some(isSemicolon);
  return tokens
    .map((token, place) => {
      if (isSemicolon(token)) return ',';
      if (hasSemicolons && place > 0 && isDecimalComma(tokens, place)) return '.';
      const name = token.kind === 'call' ? token.text.slice(0, -1).toUpperCase() : '';
      return YOUNG.has(name) ? `${YOUNG_PREFIX}${name}(` : token.text;
    })
    .join('');
}

/** Whether spreadsheet programs accept a formula that can be read: one that they refuse damages the whole file. */
export function isAccepted(formula: string): boolean {
  for (const node of nodesOf(parseFormula(formula))) {
    if (node.type === 'call' && !takesArguments(node.name, node.args.length)) return false;
  }
  return tokenize(formula).every(({ kind, text }) => kind !== 'string' || text.length <= MAX_LITERAL);
}
