import { formatNumber } from '../format';
import { firstOf, toNumber, toText, type Value } from '../values';
import { AGGREGATION } from './aggregation';
import type { EagerFunction } from './arguments';
import { ARITHMETIC } from './arithmetic';
import { CONDITIONS } from './conditions';
import { type Context, type ContextFunction, DATES, timeOfDay } from './dates';
import { LAZY, LOGIC } from './logic';
import { LOOKUPS } from './lookups';
import { TEXT_FUNCTIONS } from './text';
import { WORKDAYS } from './workdays';

/** A text that stands for no number comes back as it is. */
function text({ uses1904 }: Context, value: Value, code: Value): string {
  const single = firstOf(value);
  if (typeof single === 'string' && !Number.isFinite(Number(single))) return single;
  return formatNumber(toNumber(single), toText(code), { uses1904 });
}

export const FUNCTIONS: ReadonlyMap<string, EagerFunction> = new Map(
  Object.entries({
    ...AGGREGATION,
    ...ARITHMETIC,
    ...LOGIC,
    ...TEXT_FUNCTIONS,
    ...CONDITIONS,
    ...LOOKUPS,
    TIME: timeOfDay,
  }),
);

/** The functions that need the moment of the calculation or the workbook's date system. */
export const WITH_CONTEXT: ReadonlyMap<string, ContextFunction> = new Map(
  Object.entries({ ...DATES, ...WORKDAYS, TEXT: text }),
);

/** ROW and COLUMN look at references, not at values, and belong to the calculator. */
export function isKnownFunction(name: string): boolean {
  return (
    FUNCTIONS.has(name) || WITH_CONTEXT.has(name) || LAZY.has(name) || name === 'ROW' || name === 'COLUMN'
  );
}
