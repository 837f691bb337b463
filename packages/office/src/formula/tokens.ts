import { FormulaError } from './formula-error';

const MAX_LENGTH = 8192;

type TokenKind = 'space' | 'string' | 'error' | 'number' | 'range' | 'call' | 'name' | 'operator';

export interface Token {
  kind: TokenKind;
  text: string;
}

interface Kind {
  kind: TokenKind;
  pattern: RegExp;
  /** What may not stand right after the token, which gives back nothing to avoid it: "1.5:3" holds no "1". */
  refused?: RegExp;
}

const SHEET = String.raw`(?:'(?:[^']|'')+'|[\p{L}\p{N}_.\[\]]+)!`;
const CELL = String.raw`\$?[A-Za-z]{1,3}\$?[1-9]\d{0,6}`;
const COLUMNS = String.raw`\$?[A-Za-z]{1,3}:\$?[A-Za-z]{1,3}`;
const ROWS = String.raw`\$?[1-9]\d*:\$?[1-9]\d*`;
/**
 * What names a part of a table, behind its name or, within it, alone. A "'" makes an ordinary character of the
 * next one.
 */
const TABLE_PART = String.raw`\[(?:[^\[\]']|'.|\[(?:[^\[\]']|'.)*\])*\]`;

/** In the order in which they are tried; only the first is out of turn, as nothing else begins with its signs. */
const KINDS: readonly Kind[] = [
  { kind: 'operator', pattern: /<>|<=|>=|[-+*/^&=<>%(),;{}:]/y },
  { kind: 'space', pattern: /\s+/y },
  { kind: 'string', pattern: /"(?:[^"]|"")*"/y },
  { kind: 'error', pattern: /#(?:REF!|N\/A|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!)/iy },
  {
    kind: 'number',
    pattern: /(?:\d+(?:\.\d*)?|\.\d+)(?:[Ee][+-]?\d+)?/y,
    refused: /[\p{L}\p{N}_(!:]/uy,
  },
  {
    kind: 'range',
    pattern: new RegExp(
      `(?:${SHEET})?(?:${CELL}(?::${CELL})?|${COLUMNS}|${ROWS})(?![\\p{L}\\p{N}_(.!])`,
      'uy',
    ),
  },
  { kind: 'call', pattern: /(?:\[\d+\]!)?[\p{L}_][\p{L}\p{N}_.]*\(/uy },
  {
    kind: 'name',
    pattern: new RegExp(
      `(?:${SHEET})?[\\p{L}_\\\\][\\p{L}\\p{N}_.\\\\]*(?:${TABLE_PART})?|${TABLE_PART}`,
      'uy',
    ),
  },
];

/** Where the pattern's match ends when it stands at this place, else -1. */
function matchEnd(pattern: RegExp, text: string, position: number): number {
  pattern.lastIndex = position;
  return pattern.test(text) ? pattern.lastIndex : -1;
}

function readToken(formula: string, position: number): Token {
  for (const { kind, pattern, refused } of KINDS) {
    const end = matchEnd(pattern, formula, position);
    if (end < 0 || (refused && matchEnd(refused, formula, end) >= 0)) continue;
    return { kind, text: formula.slice(position, end) };
  }
  throw new FormulaError('unknown character');
}

/** Cuts a formula into tokens whose texts, joined, are the formula again. */
export function tokenize(formula: string): Token[] {
  if (formula.length > MAX_LENGTH) throw new FormulaError('too long');
  const tokens: Token[] = [];
  for (let position = 0; position < formula.length; ) {
    const token = readToken(formula, position);
    tokens.push(token);
    position += token.text.length;
  }
  return tokens;
}
