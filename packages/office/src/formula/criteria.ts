import { COMPARE, type Comparison, compare } from './comparison';
import { readMoment } from './moment-texts';
import { difference } from './precision';
import { CellError, type CellValue, firstOf, isNumeric, type SingleValue, toNumber } from './values';
import { wildcard } from './wildcards';

const TRUTH = /^(?:true|false)$/i;
const CRITERION = /^(<>|<=|>=|=|<|>)?(.*)$/s;

type Test = (value: SingleValue | undefined) => boolean;

/** The number that a text stands for, or NaN; commas and "%" are not read here. */
function plainNumber(text: string): number {
  return text.trim() === '' ? Number.NaN : Number(text);
}

/** A text can equal a number but is never greater or smaller; what stands for no number gives NaN. */
function numberTest(operator: Comparison, wanted: number): Test {
  const passes = COMPARE[operator];
  return (value) => {
    if (typeof value === 'number') return passes(difference(value, wanted));
    return passes(typeof value === 'string' && plainNumber(value) === wanted ? 0 : Number.NaN);
  };
}

function emptyTest(operator: string | undefined): Test {
  if (operator === '<>') return (value) => value != null && value !== '';
  return operator === '=' ? (value) => value == null : (value) => value == null || value === '';
}

/** A day can stand in a cell as a date or as the text that it was typed as. */
function momentTest(operator: Comparison, wanted: number, text: string): Test {
  const passes = numberTest(operator, wanted);
  return (value) => passes(value === text ? wanted : value);
}

function textTest(text: string): Test {
  const [, operator, operand = ''] = CRITERION.exec(text)!;
  const comparison = (operator ?? '=') as Comparison;
  if (isNumeric(operand)) return numberTest(comparison, toNumber(operand));
  const moment = readMoment(operand);
  if (moment !== null) return momentTest(comparison, moment, operand);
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
  return (value) => (typeof value === 'string' && find(value) >= 0) === isWanted;
}

/** Compiles the criterion of a conditional function, such as ">=10", "b*" or a value to be equal to. */
export function criterion(wanted: CellValue): Test {
  const value = firstOf(wanted) ?? 0;
  if (value instanceof CellError) return (other) => other instanceof CellError && other.code === value.code;
  if (typeof value === 'string') return textTest(value);
  if (typeof value === 'number') return numberTest('=', value);
  return (other) => other === value;
}
