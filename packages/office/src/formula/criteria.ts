/*
 * Turns a criterion into a test that can be run on one cell value after another. The type of the
 * wanted value picks the kind of test; a text is first split into operator and operand, and the
 * operand decides further. Parsing is done once, before the returned closure sees a value.
 */
import { COMPARE, type Comparison, compare } from './comparison';
import { difference } from './precision';
import { CellError, type CellValue, firstOf, readNumber, type SingleValue } from './values';
import { wildcard } from './wildcards';

const TRUTH = /^(?:true|false)$/i;
/**
 * Longer operators stand first, or "<=5" would be read as "<" and "=5".
 */
const CRITERION = /^(<>|<=|>=|=|<|>)?(.*)$/s;

type Test = (value: SingleValue | undefined) => boolean;

/** A text can equal a number, as it may have been typed into a cell for texts, but is never greater or smaller. */
function numberTest(operator: Comparison, wanted: number): Test {
  const passes = COMPARE[operator];
  const findsTexts = operator === '=' || operator === '<>';
  return (value) => {
    if (typeof value === 'number') return passes(difference(value, wanted));
    const isWanted = findsTexts && typeof value === 'string' && readNumber(value) === wanted;
    // NaN fails every comparison but "<>", so "<>5" passes other texts and empty cells, and ">5"
    // passes neither.
    return passes(isWanted ? 0 : Number.NaN);
  };
}

function emptyTest(operator: string | undefined): Test {
  if (operator === '<>') return (value) => value != null && value !== '';
  // "=" alone finds only cells without a value; without an operator, empty texts count too.
  return operator === '=' ? (value) => value == null : (value) => value == null || value === '';
}

function textTest(text: string): Test {
  const [, operator, operand = ''] = CRITERION.exec(text)!;
  const comparison = (operator ?? '=') as Comparison;
  const number = readNumber(operand);
  if (number !== null) return numberTest(comparison, number);
  if (operator && operator !== '=' && operator !== '<>') {
    const passes = COMPARE[operator as Comparison];
    return (value) => typeof value === 'string' && passes(compare(value, operand));
  }
  if (operand === '') return emptyTest(operator);
  const isWanted = operator !== '<>';
  if (TRUTH.test(operand)) {
    const truth = operand.toUpperCase() === 'TRUE';
    return (value) => (value === truth) === isWanted;
  }
  const find = wildcard(operand);
  // "<>b*" also passes numbers and empty cells, as they are no matching texts.
  return (value) => (typeof value === 'string' && find(value) >= 0) === isWanted;
}

/** Compiles the criterion of a conditional function, such as ">=10", "b*" or a value to be equal to. */
export function criterion(wanted: CellValue): Test {
  // An empty value as criterion looks for 0, not for empty cells.
  const value = firstOf(wanted) ?? 0;
  if (value instanceof CellError) return (other) => other instanceof CellError && other.code === value.code;
  if (typeof value === 'string') return textTest(value);
  if (typeof value === 'number') return numberTest('=', value);
  return (other) => other === value;
}
