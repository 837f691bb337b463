/*
 * Keeps the logical functions in two tables, by whether their arguments are worked out beforehand.
 * LOGIC gets finished values; LAZY gets thunks and, being generators, passes on whatever an
 * argument's own calculation yields. Errors take one of two paths: `ask` lets them rise, `attempt`
 * hands them back as values that can be tested or placed. In list mode IF, IFERROR, IFNA and the
 * IS functions answer an area place by place, while IFS, SWITCH and CHOOSE refuse one where they
 * have to decide.
 */
import type { CellAddress } from '@qor/core/cells';
import type { Calculation } from '../calculation';
import { type Comparable, compare } from '../comparison';
import { FormulaError } from '../formula-error';
import { isArea, placeByPlace } from '../places';
import {
  type CellValue,
  Failure,
  fail,
  firstOf,
  NA_ERROR,
  type SingleValue,
  single,
  toBoolean,
  toNumber,
  VALUE_ERROR,
} from '../values';
import { type EagerFunction, isError, logical } from './arguments';

/** Works out one argument; an error is raised. */
type Thunk = () => Calculation<CellValue>;

/** Where a function is called. In list mode areas are tested place by place. */
interface CallPlace {
  address: CellAddress;
  isList: boolean;
}

/** A function that works out only the arguments it needs. */
type LazyFunction = (args: readonly Thunk[], place: CallPlace) => Calculation<CellValue>;

/**
 * The arguments are values already, so AND and OR cannot spare a later one from being worked out,
 * as IF can.
 */
export const LOGIC: Readonly<Record<string, EagerFunction>> = {
  AND: (...args) => logical(args).every(Boolean),
  OR: (...args) => logical(args).some(Boolean),
  // True for an odd number of true values: three of them leave 3 % 2 = 1.
  XOR: (...args) => logical(args).filter(Boolean).length % 2 === 1,
  NOT: (value) => !toBoolean(value),
  TRUE: () => true,
  FALSE: () => false,
  NA: () => fail(NA_ERROR),
};

function* ask(thunk: Thunk | undefined): Calculation<CellValue> {
  return thunk && (yield* thunk());
}

/** The argument's value with a raised error as a value; a formula that cannot be worked out stays one. */
function* attempt(thunk: Thunk | undefined): Calculation<CellValue> {
  try {
    return yield* ask(thunk);
  } catch (error) {
    // Only a Failure carries an error that a cell can show. Whatever else is thrown goes on, so
    // IFERROR cannot hide it.
    if (error instanceof Failure) return error.error;
    throw error;
  }
}

const isNotAvailable = (value: SingleValue) => isError(value) && value.code === NA_ERROR.code;

function test(passes: (value: SingleValue) => boolean): LazyFunction {
  return function* ([thunk], { isList }) {
    const value = yield* attempt(thunk);
    // Outside list mode an area is judged by its first value alone.
    return isList && isArea(value)
      ? placeByPlace([value], ([one = null]) => passes(one))
      : passes(firstOf(value));
  };
}

function instead(isReplaced: (value: SingleValue) => boolean): LazyFunction {
  return function* ([thunk, other], { isList }) {
    const value = yield* attempt(thunk);
    if (isList && isArea(value)) {
      // Worked out once for the whole area, and only if some place needs it. An error in it stays
      // a value, so the places that keep their own value are not lost.
      const replacement = value.flat().some(isReplaced) ? yield* attempt(other) : null;
      return placeByPlace([value, replacement], ([one = null, another = null]) =>
        isReplaced(one) ? another : one,
      );
    }
    const found = firstOf(value);
    return isReplaced(found) ? yield* ask(other) : found;
  };
}

/** A branch that is not written gives the truth value itself. */
function* branch([condition, yes, no]: readonly Thunk[], { isList }: CallPlace): Calculation<CellValue> {
  const tested = yield* ask(condition);
  if (isList && isArea(tested)) {
    // Places may choose differently, so both branches are worked out here. With `attempt` an error
    // in one branch reaches only the places that choose it.
    const whenTrue = yes ? yield* attempt(yes) : true;
    const whenFalse = no ? yield* attempt(no) : false;
    return placeByPlace([tested, whenTrue, whenFalse], ([one, a = null, b = null]) =>
      toBoolean(one) ? a : b,
    );
  }
  const isTrue = toBoolean(tested);
  const chosen = isTrue ? yes : no;
  return chosen ? yield* chosen() : isTrue;
}

/** The value of an argument that decides for all places at once, and so cannot be an area. */
function* decisive(thunk: Thunk | undefined, { isList }: CallPlace): Calculation<CellValue> {
  const value = yield* ask(thunk);
  if (isList && isArea(value)) throw new FormulaError('list');
  return value;
}

function* firstTrue(args: readonly Thunk[], place: CallPlace): Calculation<CellValue> {
  // Conditions and values come in pairs; a last condition without a value is not looked at.
  // IFS(FALSE,1,TRUE,2) fails at 0, passes at 2 and runs only the argument at 3.
  for (let index = 0; index + 1 < args.length; index += 2) {
    if (toBoolean(yield* decisive(args[index], place))) return yield* args[index + 1]!();
  }
  return fail(NA_ERROR);
}

function* comparable(thunk: Thunk | undefined, place: CallPlace): Calculation<Comparable> {
  const value = single(yield* decisive(thunk, place), place.address);
  // Raised again, so that `compare` gets no error to put in order.
  return isError(value) ? fail(value) : value;
}

function* matchingCase([value, ...cases]: readonly Thunk[], place: CallPlace): Calculation<CellValue> {
  const wanted = yield* comparable(value, place);
  for (let index = 0; index + 1 < cases.length; index += 2) {
    if (compare(yield* comparable(cases[index], place), wanted) === 0) return yield* cases[index + 1]!();
  }
  // An odd count leaves a default after the pairs. In SWITCH(3,1,"a",2,"b","c") five cases remain,
  // the loop ends at 4 and "c" is the answer.
  return cases.length % 2 === 1 ? yield* cases.at(-1)!() : fail(NA_ERROR);
}

function* choose([index, ...values]: readonly Thunk[], place: CallPlace): Calculation<CellValue> {
  const wanted = Math.trunc(toNumber(yield* decisive(index, place)));
  // 2.9 counts as 2 and takes values[1]; 0 or a number past the end finds no thunk and raises
  // #VALUE!.
  const chosen = values[wanted - 1] ?? fail(VALUE_ERROR);
  return yield* chosen();
}

export const LAZY: ReadonlyMap<string, LazyFunction> = new Map(
  Object.entries({
    IF: branch,
    IFS: firstTrue,
    SWITCH: matchingCase,
    CHOOSE: choose,
    IFERROR: instead(isError),
    IFNA: instead(isNotAvailable),
    ISBLANK: test((value) => value === null),
    ISNUMBER: test((value) => typeof value === 'number'),
    ISTEXT: test((value) => typeof value === 'string'),
    ISLOGICAL: test((value) => typeof value === 'boolean'),
    ISERROR: test(isError),
    ISERR: test((value) => isError(value) && !isNotAvailable(value)),
    ISNA: test(isNotAvailable),
  }),
);
