import { FormulaError } from './formula-error';
import { nodesOf, parseFormula } from './parse';
import { type Token, tokenize } from './tokens';

/** By how many arguments they take at least and at most. */
const FUNCTIONS: Readonly<Record<string, string>> = {
  '0-0': 'FALSE NA NOW PI TODAY TRUE',
  '0-1': 'COLUMN ROW',
  '1-1': `ABS CHAR CLEAN COLUMNS COUNTBLANK DATEVALUE DAY EXP HOUR INT ISBLANK ISERR ISERROR ISLOGICAL ISNA
    ISNUMBER ISTEXT LEN LN LOG10 LOWER MINUTE MONTH N NOT PROPER ROWS SECOND SIGN SQRT T TRIM UPPER VALUE YEAR`,
  '1-2': 'LEFT RIGHT TRUNC WEEKDAY',
  '1-3': 'FIXED',
  '1-255': 'AND AVERAGE CONCAT CONCATENATE COUNT COUNTA MAX MEDIAN MIN OR PRODUCT SUM SUMPRODUCT XOR',
  '2-2': `CEILING COUNTIF DAYS EDATE EOMONTH EXACT FLOOR IFERROR IFNA LARGE MOD MROUND POWER QUOTIENT REPT ROUND
    ROUNDDOWN ROUNDUP SMALL TEXT`,
  '2-3': 'AVERAGEIF FIND IF LOOKUP MATCH NETWORKDAYS RANK SEARCH SUMIF WORKDAY',
  '2-4': 'INDEX',
  '2-255': 'CHOOSE COUNTIFS IFS SUBTOTAL',
  '3-3': 'DATE DATEDIF MID TIME',
  '3-4': 'HLOOKUP SUBSTITUTE VLOOKUP',
  '3-6': 'XLOOKUP',
  '3-255': 'AVERAGEIFS SUMIFS SWITCH TEXTJOIN',
  '4-4': 'REPLACE',
};

const COUNTS = new Map(
  Object.entries(FUNCTIONS).flatMap(([counts, names]) => {
    const [min, max] = counts.split('-').map(Number);
    return names.split(/\s+/).map((name) => [name, { min: min!, max: max! }] as const);
  }),
);

/** Spreadsheet programs call a file damaged in which a function has too few or too many arguments. */
function takesArguments(name: string, count: number): boolean {
  const counts = COUNTS.get(name);
  return !counts || (count >= counts.min && count <= counts.max);
}

/** Functions that a file names with a prefix, as they are younger than its format. */
const YOUNG = new Set('CONCAT TEXTJOIN IFS SWITCH IFNA XOR DAYS XLOOKUP'.split(' '));
const YOUNG_PREFIX = '_xlfn.';
const DIGITS = /^\d+$/;
/** The longest text that a formula may hold between quotes, which count too. */
const MAX_LITERAL = 257;

const isSemicolon = (token: Token) => token.kind === 'operator' && token.text === ';';

/** Where semicolons stand between the arguments, a comma between digits belongs to a number: 1,5. */
function isDecimalComma(tokens: readonly Token[], place: number): boolean {
  const isNumber = (token: Token | undefined) => token !== undefined && DIGITS.test(token.text);
  return tokens[place]!.text === ',' && isNumber(tokens[place - 1]) && isNumber(tokens[place + 1]);
}

/** The formula with other texts for its tokens. One that cannot be read stays as it is. */
function rewritten(formula: string, textOf: (token: Token, place: number, all: Token[]) => string): string {
  try {
    return tokenize(formula).map(textOf).join('');
  } catch (error) {
    if (error instanceof FormulaError) return formula;
    throw error;
  }
}

const nameOf = ({ kind, text }: Token) => (kind === 'call' ? text.slice(0, -1).toUpperCase() : '');

/** A formula as a file holds it, made of one that was typed with the settings of Vietnam or of another country. */
export function storedFormula(typed: string): string {
  return rewritten(typed, (token, place, tokens) => {
    if (isSemicolon(token)) return ',';
    if (isDecimalComma(tokens, place) && tokens.some(isSemicolon)) return '.';
    return YOUNG.has(nameOf(token)) ? `${YOUNG_PREFIX}${nameOf(token)}(` : token.text;
  });
}

/** A stored formula as people type it, without the prefixes of the file. */
export function typedFormula(stored: string): string {
  if (!stored.includes(YOUNG_PREFIX)) return stored;
  return rewritten(stored, (token) => {
    const name = nameOf(token).replace(YOUNG_PREFIX.toUpperCase(), '');
    return YOUNG.has(name) ? `${name}(` : token.text;
  });
}

/** Whether spreadsheet programs accept a formula that can be read: one that they refuse damages the whole file. */
export function isAccepted(formula: string): boolean {
  for (const node of nodesOf(parseFormula(formula))) {
    if (node.type === 'call' && !takesArguments(node.name, node.args.length)) return false;
  }
  return tokenize(formula).every(({ kind, text }) => kind !== 'string' || text.length <= MAX_LITERAL);
}
