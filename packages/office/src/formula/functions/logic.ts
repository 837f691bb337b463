import type { CellAddress } from '@qor/core/cells';
import { compare } from '../comparison';
import {
  Failure,
  fail,
  firstOf,
  NA_ERROR,
  type SingleValue,
  single,
  toBoolean,
  toNumber,
  VALUE_ERROR,
  type Value,
} from '../values';
import { type EagerFunction, isError, logical } from './arguments';

/** Works out one argument; an error is raised. */
export type Thunk = () => Value;

/** A function that works out only the arguments it needs; the address is that of the formula's cell. */
export type LazyFunction = (args: readonly Thunk[], address: CellAddress) => Value;

export const LOGIC: Readonly<Record<string, EagerFunction>> = {
  AND: (...args) => logical(args).every(Boolean),
  OR: (...args) => logical(args).some(Boolean),
  XOR: (...args) => logical(args).filter(Boolean).length % 2 === 1,
  NOT: (value) => !toBoolean(value),
  TRUE: () => true,
  FALSE: () => false,
  NA: () => fail(NA_ERROR),
};

/** The argument's value with a raised error as a value; a formula that cannot be worked out stays one. */
function attempt(thunk: Thunk | undefined): SingleValue {
  try {
    return firstOf(thunk?.());
  } catch (error) {
    if (error instanceof Failure) return error.error;
    throw error;
  }
}

const isNotAvailable = (value: SingleValue) => isError(value) && value.code === NA_ERROR.code;

function test(passes: (value: SingleValue) => boolean): LazyFunction {
  return ([value]) => passes(attempt(value));
}

function instead(isReplaced: (value: SingleValue) => boolean): LazyFunction {
  return ([value, other]) => {
    const found = attempt(value);
    return isReplaced(found) ? other?.() : found;
  };
}

function choose([index, ...values]: readonly Thunk[]): Value {
  const place = Math.trunc(toNumber(index?.()));
  const chosen = values[place - 1] ?? fail(VALUE_ERROR);
  return chosen();
}

function firstTrue(args: readonly Thunk[]): Value {
  for (let place = 0; place + 1 < args.length; place += 2) {
    if (toBoolean(args[place]!())) return args[place + 1]!();
  }
  return fail(NA_ERROR);
}

function switchValue([value, ...cases]: readonly Thunk[], address: CellAddress): Value {
  const one = (thunk: Thunk | undefined) => {
    const found = single(thunk?.(), address);
    return isError(found) ? fail(found) : found;
  };
  const wanted = one(value);
  for (let place = 0; place + 1 < cases.length; place += 2) {
    if (compare(one(cases[place]), wanted) === 0) return cases[place + 1]!();
  }
  return cases.length % 2 === 1 ? cases.at(-1)!() : fail(NA_ERROR);
}

export const LAZY: ReadonlyMap<string, LazyFunction> = new Map(
  Object.entries<LazyFunction>({
    IF: ([condition, yes = () => true, no = () => false]) => (toBoolean(condition?.()) ? yes() : no()),
    IFS: firstTrue,
    SWITCH: switchValue,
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
