/*
 * Carries out one infix operator on two single values. An error operand is raised first, then the
 * operator picks one of three ways: joining texts, the comparison table, or arithmetic on operands
 * converted to numbers. Failed arithmetic is raised as well instead of being returned.
 */
import { COMPARE, type Comparison, compare } from './comparison';
import { joined } from './functions/arguments';
import type { InfixOperator } from './parse';
import { difference } from './precision';
import { CellError, DIVISION_ERROR, fail, NUMBER_ERROR, type SingleValue, toNumber, toText } from './values';

type ArithmeticOperator = '+' | '-' | '*' | '/' | '^';

function result(operator: ArithmeticOperator, a: number, b: number): number {
  switch (operator) {
    case '+':
      // Adding goes through the same subtraction so that sums drop binary noise too: 0.1+0.2 plus
      // -0.3 gives 0 instead of about 5.6e-17.
      return difference(a, -b);
    case '-':
      return difference(a, b);
    case '*':
      return a * b;
    case '/':
      return b === 0 ? fail(DIVISION_ERROR) : a / b;
    case '^':
      return a ** b;
  }
}

function arithmetic(operator: ArithmeticOperator, a: number, b: number): number {
  const number = result(operator, a, b);
  // Overflow such as 10^400 and NaN such as (-8)^0.5 both end here as NUMBER_ERROR.
  return Number.isFinite(number) ? number : fail(NUMBER_ERROR);
}

const COMPARISON = /^(?:<>|[<>]=?|=)$/;
const THREE_DECIMALS = /\.\d{3}$/;

/** In a criterion such as ">="&A1 one more zero keeps the number 7.125 from being read as 7125. */
function join(left: SingleValue, right: SingleValue): string {
  const texts = [toText(left), toText(right)] as const;
  const isMistakable =
    typeof right === 'number' && COMPARISON.test(texts[0]) && THREE_DECIMALS.test(texts[1]);
  return joined(isMistakable ? [...texts, '0'] : texts);
}

/** Applies an operator to two single values; an error among them is raised. */
export function operate(operator: InfixOperator, left: SingleValue, right: SingleValue): SingleValue {
  // With errors on both sides the left one wins.
  if (left instanceof CellError) fail(left);
  if (right instanceof CellError) fail(right);
  if (operator === '&') return join(left, right);
  if (operator in COMPARE) return COMPARE[operator as Comparison](compare(left, right));
  return arithmetic(operator as ArithmeticOperator, toNumber(left), toNumber(right));
}
