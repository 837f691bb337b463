import { sum } from '@qor/core/numbers';
import { inSizeOf, numbersAlong } from './areas';
import type { Calculation, FormulaPlace, Surroundings } from './calculation';
import { FormulaError } from './formula-error';
import { type EagerFunction, list } from './functions/arguments';
import { passedOver } from './functions/conditions';
import { LAZY } from './functions/logic';
import { takesRange } from './functions/ranges';
import { eagerFunction } from './functions/tables';
import { operate } from './operators';
import type { FormulaNode } from './parse';
import { isArea, placeByPlace } from './places';
import type { CellReference } from './references';
import { CellError, type CellValue, fail, firstOf, type SingleValue, single, toNumber } from './values';

/** How many defined names may lead through one another; one that leads back to itself goes beyond. */
const MAX_NAMES = 8;
/** Working on a value at hand takes little beside reading a cell. */
export const VALUES_PER_STEP = 8;

const CHARACTERS_PER_STEP = 16;

/** Long texts take time and room: a formula of a few letters can make one of thousands. */
export function stepsFor(value: CellValue): number {
  return typeof value === 'string' ? Math.floor(value.length / CHARACTERS_PER_STEP) : 0;
}

/** The functions that work through the operators in their ranges place by place, in any formula. */
const LIST_FUNCTIONS = new Set(['SUMPRODUCT', 'LOOKUP', 'INDEX']);
/** The functions whose third range takes the size of the first. */
const FITTED_FUNCTIONS = new Set(['SUMIF', 'AVERAGEIF']);

/** They take an argument that is written but empty for 0, and not for the one that they have by themselves. */
const ZERO_FUNCTIONS = new Set(['VLOOKUP', 'HLOOKUP', 'MATCH', 'LEFT', 'RIGHT']);

/** The kinds of SUBTOTAL from here on look only at the rows that are seen. */
const FIRST_OF_SEEN = 100;

type NodeOf<Type extends FormulaNode['type']> = Extract<FormulaNode, { type: Type }>;

function throughName(place: FormulaPlace): FormulaPlace {
  if (place.names >= MAX_NAMES) throw new FormulaError('circle');
  return { ...place, names: place.names + 1 };
}

/** The one value that an expression gives in its cell. An error stays a value here. */
export function* evaluateOne(
  node: FormulaNode,
  place: FormulaPlace,
  around: Surroundings,
): Calculation<SingleValue> {
  if (place.isList) return firstOf(yield* evaluate(node, place, around));
  if (node.type === 'range') {
    around.spend(1);
    return yield* around.crossing(node.reference, place);
  }
  if (node.type === 'name') {
    around.spend(1);
    return yield* evaluateOne(around.named(node.name, place), throughName(place), around);
  }
  return single(yield* evaluate(node, place, around), place.address);
}

function* evaluate(node: FormulaNode, place: FormulaPlace, around: Surroundings): Calculation<CellValue> {
  around.spend(1);
  switch (node.type) {
    case 'value':
      return node.value;
    case 'missing':
      return null;
    case 'error':
      return fail(new CellError(node.code));
    case 'range':
      return yield* around.range(node.reference, place);
    case 'name':
      return yield* evaluate(around.named(node.name, place), throughName(place), around);
    case 'call':
      return yield* call(node, place, around);
    case 'unary':
      return yield* signed(node, place, around);
    default:
      return yield* operations(node, place, around);
  }
}

function operand(node: FormulaNode, place: FormulaPlace, around: Surroundings): Calculation<CellValue> {
  return place.isList ? evaluate(node, place, around) : evaluateOne(node, place, around);
}

/** Works through areas place by place and counts that. */
function overAreas(
  operands: readonly CellValue[],
  around: Surroundings,
  calculate: (values: readonly SingleValue[]) => SingleValue,
): CellValue {
  const result = placeByPlace(operands, calculate);
  around.spend(result.flat().length / VALUES_PER_STEP);
  return result;
}

/** A "+" changes nothing, not even a text. */
function* signed(node: NodeOf<'unary'>, place: FormulaPlace, around: Surroundings): Calculation<CellValue> {
  const value = yield* operand(node.value, place, around);
  if (node.operator === '+') return value;
  return isArea(value) ? overAreas([value], around, ([one]) => -toNumber(one)) : -toNumber(value);
}

/** Works through a row of operators in a loop: a long sum leans to the left thousands of nodes deep. */
function* operations(
  node: NodeOf<'binary' | 'percent'>,
  place: FormulaPlace,
  around: Surroundings,
): Calculation<CellValue> {
  const waiting = [node];
  let start = node.type === 'binary' ? node.left : node.value;
  while (start.type === 'binary' || start.type === 'percent') {
    around.spend(1);
    waiting.push(start);
    start = start.type === 'binary' ? start.left : start.value;
  }
  let value = yield* operand(start, place, around);
  for (let operation = waiting.pop(); operation; operation = waiting.pop()) {
    if (operation.type === 'percent') {
      value = isArea(value)
        ? overAreas([value], around, ([one]) => toNumber(one) / 100)
        : toNumber(value) / 100;
      continue;
    }
    const { operator } = operation;
    const right = yield* operand(operation.right, place, around);
    value =
      isArea(value) || isArea(right)
        ? overAreas([value, right], around, ([a = null, b = null]) => operate(operator, a, b))
        : operate(operator, firstOf(value), firstOf(right));
  }
  return value;
}

/** ROW and COLUMN look at the reference and not at its cells. */
function position({ name, args }: NodeOf<'call'>, { address, isList }: FormulaPlace): CellValue {
  const part = name === 'ROW' ? 'row' : 'column';
  const [argument] = args;
  if (!argument) return address[part];
  if (argument.type !== 'range') throw new FormulaError('reference');
  return isList ? numbersAlong(argument.reference, part) : (argument.reference.from[part] ?? 1);
}

/** The cells that an argument names, itself or by a defined name. */
function referenceOf(
  node: FormulaNode | undefined,
  place: FormulaPlace,
  around: Surroundings,
): CellReference | null {
  const named = node?.type === 'name' ? around.named(node.name, place) : node;
  return named?.type === 'range' ? named.reference : null;
}

function* argumentOf(
  { name, args }: NodeOf<'call'>,
  before: readonly CellValue[],
  place: FormulaPlace,
  around: Surroundings,
): Calculation<CellValue> {
  const index = before.length;
  const argument = args[index]!;
  if (argument.type === 'missing') return ZERO_FUNCTIONS.has(name) ? 0 : undefined;
  const isRange = takesRange(name, index);
  const isLine = argument.type === 'name' || (argument.type === 'range' && argument.reference.to !== null);
  if (isLine && !isRange && !place.isList) return yield* evaluateOne(argument, place, around);
  const reference = referenceOf(argument, place, around);
  if (!reference) {
    const isList = place.isList || (isRange && LIST_FUNCTIONS.has(name));
    return yield* evaluate(argument, isList === place.isList ? place : { ...place, isList }, around);
  }
  around.spend(1);
  if (name === 'SUBTOTAL') {
    return yield* around.subtotalled(reference, place, toNumber(before[0]) > FIRST_OF_SEEN);
  }
  const first = index === 2 && FITTED_FUNCTIONS.has(name) ? referenceOf(args[0], place, around) : null;
  return yield* around.range(first ? inSizeOf(reference, first) : reference, place);
}

/** Calls a function for every value of the areas that it takes as one value, while its ranges stay whole. */
function forEachValue(
  name: string,
  values: readonly CellValue[],
  calculate: EagerFunction,
  around: Surroundings,
): CellValue {
  const isSpread = values.map((value, index) => isArea(value) && !takesRange(name, index));
  if (!isSpread.includes(true)) return calculate(...values);

  const sizes = values.map((value) => list(value).length);
  const calls = Math.max(...sizes.filter((_, index) => isSpread[index]));
  const sizeOfCall = sum(sizes.filter((_, index) => !isSpread[index]));
  around.spend((calls * sizeOfCall) / VALUES_PER_STEP);
  return overAreas(
    values.map((value, index) => (isSpread[index] ? value : null)),
    around,
    (ones) => firstOf(calculate(...values.map((value, index) => (isSpread[index] ? ones[index] : value)))),
  );
}

function* call(node: NodeOf<'call'>, place: FormulaPlace, around: Surroundings): Calculation<CellValue> {
  const { name, args } = node;
  if (name === 'ROW' || name === 'COLUMN') return position(node, place);
  const lazy = LAZY.get(name);
  if (lazy) {
    const thunks = args.map((argument) => () => evaluate(argument, place, around));
    return yield* lazy(thunks, place);
  }
  const calculate = eagerFunction(name, around.context);
  const values: CellValue[] = [];
  while (values.length < args.length) {
    const value = yield* argumentOf(node, values, place, around);
    around.spend(stepsFor(value));
    values.push(value);
  }
  // Its ranges were counted as gone through, but equal values are found at once.
  if (name.startsWith('COUNTIF')) around.spend(-passedOver(values) / VALUES_PER_STEP);
  return place.isList ? forEachValue(name, values, calculate, around) : calculate(...values);
}
