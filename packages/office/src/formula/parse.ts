/*
 * Turns the text of a formula into a tree of nodes and walks such trees. The tokens, without
 * spaces, are read once from left to right; the parser's methods share one position and take
 * tokens by advancing it. An operand is read first, then operators are added to it for as long as
 * they bind tightly enough, with a recursive call for each right side. Input that does not fit
 * raises a FormulaError, so no partial tree is returned.
 */
import { FormulaError } from './formula-error';
import { type CellReference, parseReference } from './references';
import { type Token, tokenize } from './tokens';

export type InfixOperator = '=' | '<>' | '<' | '>' | '<=' | '>=' | '&' | '+' | '-' | '*' | '/' | '^';

export type FormulaNode =
  | { type: 'value'; value: number | string }
  | { type: 'error'; code: string }
  | { type: 'range'; reference: CellReference }
  | { type: 'name'; name: string }
  | { type: 'call'; name: string; args: FormulaNode[] }
  | { type: 'unary'; operator: '-' | '+'; value: FormulaNode }
  | { type: 'binary'; operator: InfixOperator; left: FormulaNode; right: FormulaNode }
  | { type: 'percent'; value: FormulaNode }
  | { type: 'missing' };

/**
 * Signs, parentheses, arguments and right operands each open a level while they are read. A long
 * sum such as 1+1+1 stays shallow, as each right operand closes its level before the next one
 * starts.
 */
const MAX_DEPTH = 64;
/**
 * Higher than "^", so a sign takes its operand before any infix operator does: -2^2 is read as
 * (-2)^2.
 */
const PREFIX_POWER = 6;
const CALL_PREFIX = /^(?:\[\d+\]!)?(?:_xlfn\.)?(?:_xlws\.)?/i;

const BINARY: ReadonlyMap<string, number> = new Map([
  ['=', 1],
  ['<>', 1],
  ['<', 1],
  ['>', 1],
  ['<=', 1],
  ['>=', 1],
  ['&', 2],
  ['+', 3],
  ['-', 3],
  ['*', 4],
  ['/', 4],
  ['^', 5],
]);

/** Reads one formula by precedence climbing; operators of equal power group to the left, "^" included. */
class Parser {
  readonly #tokens: Token[];
  #position = 0;
  #depth = 0;

  constructor(formula: string) {
    // Without spaces "A1 B1" is two ranges in a row with no operator between them, which parse()
    // refuses as "rest".
    this.#tokens = tokenize(formula).filter((token) => token.kind !== 'space');
  }

  parse(): FormulaNode {
    const root = this.#expression(0);
    if (this.#position < this.#tokens.length) throw new FormulaError('rest');
    return root;
  }

  /** The next token when it is an operator, without taking it. */
  #operator(): string | null {
    const token = this.#tokens[this.#position];
    return token?.kind === 'operator' ? token.text : null;
  }

  #close(): void {
    if (this.#operator() !== ')') throw new FormulaError('missing )');
    this.#position += 1;
  }

  #expression(power: number): FormulaNode {
    // The level is not given back when an error is thrown, so a parser serves one formula only;
    // parseFormula makes a new one for each.
    this.#depth += 1;
    if (this.#depth > MAX_DEPTH) throw new FormulaError('too deep');
    let node = this.#prefix();
    for (let operator = this.#operator(); operator !== null; operator = this.#operator()) {
      // Signs without a power, such as ")" and ",", count as 0 and therefore end the loop, left
      // for the caller to take.
      const operatorPower = BINARY.get(operator) ?? 0;
      // Stopping at equal power groups to the left: in 10-2-3 the right side of the first minus
      // ends at the second, giving (10-2)-3. A percent sign is exempt and applies to the operand
      // just read, so 1+2% is 1+(2%).
      if (operator !== '%' && operatorPower <= power) break;
      this.#position += 1;
      node =
        operator === '%'
          ? { type: 'percent', value: node }
          : {
              type: 'binary',
              operator: operator as InfixOperator,
              left: node,
              right: this.#expression(operatorPower),
            };
    }
    this.#depth -= 1;
    return node;
  }

  #prefix(): FormulaNode {
    const token = this.#tokens[this.#position];
    if (!token) throw new FormulaError('incomplete');
    this.#position += 1;
    const { kind, text } = token;
    switch (kind) {
      case 'number':
        return { type: 'value', value: Number(text) };
      case 'string':
        // The outer quotes go first, then each doubled quote inside becomes one.
        return { type: 'value', value: text.slice(1, -1).replaceAll('""', '"') };
      case 'error':
        return { type: 'error', code: text.toUpperCase() };
      case 'range':
        return { type: 'range', reference: parseReference(text) };
      case 'call':
        return this.#call(text);
      case 'name':
        return { type: 'name', name: text };
      default:
        return this.#signOrParenthesis(text);
    }
  }

  #signOrParenthesis(text: string): FormulaNode {
    if (text === '-' || text === '+') {
      return { type: 'unary', operator: text, value: this.#expression(PREFIX_POWER) };
    }
    // A comma, a closing parenthesis, a brace or an infix operator where an operand should stand
    // ends up here, as in "=1".
    if (text !== '(') throw new FormulaError('unexpected');
    const node = this.#expression(0);
    this.#close();
    return node;
  }

  #call(text: string): FormulaNode {
    // The token's text includes its opening parenthesis, which is cut off before the prefixes:
    // "_xlfn._xlws.SORT(" becomes "SORT".
    const name = text.slice(0, -1).replace(CALL_PREFIX, '').toUpperCase();
    const args: FormulaNode[] = [];
    // An empty pair of parentheses gives no arguments at all, while "SUM(;)" gives two missing
    // ones.
    if (this.#operator() !== ')') {
      for (let hasMore = true; hasMore; ) {
        args.push(this.#argument());
        hasMore = this.#isSeparator();
        if (hasMore) this.#position += 1;
      }
    }
    this.#close();
    return { type: 'call', name, args };
  }

  #isSeparator(): boolean {
    const operator = this.#operator();
    return operator === ',' || operator === ';';
  }

  #argument(): FormulaNode {
    // Nothing is taken for a missing argument; the separator or parenthesis stays for #call to
    // handle.
    return this.#isSeparator() || this.#operator() === ')' ? { type: 'missing' } : this.#expression(0);
  }
}

export function parseFormula(formula: string): FormulaNode {
  return new Parser(formula).parse();
}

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
    // The list is emptied from its end, so the parts go in reversed for the left one to come out
    // first: 1+2*3 yields +, 1, *, 2, 3.
    waiting.push(...partsOf(node).toReversed());
  }
}
