import { formatNumber } from '../format';
import { masked } from '../format-code';
import { FormulaError } from '../formula-error';
import { type CellValue, fail, firstOf, NUMBER_ERROR, readNumber, toNumber, toText } from '../values';
import { AGGREGATION } from './aggregation';
import type { EagerFunction } from './arguments';
import { ARITHMETIC } from './arithmetic';
import { CONDITIONS } from './conditions';
import { type Context, type ContextFunction, DATES, timeOfDay } from './dates';
import { LAZY, LOGIC } from './logic';
import { LOOKUPS } from './lookups';
import { TEXT_FUNCTIONS } from './text';
import { WORKDAYS } from './workdays';

/** Codes are written with the signs of the computer's settings, in Vietnam a point between thousands: "#.##0,00". */
const VIETNAMESE_THOUSANDS = /#\.##[0#]|\.000\./;
/** "0,0" and "0,00%". But "#,##" and "0,000" mean thousands. */
const VIETNAMESE_DECIMALS = /^[^.]*(?:0,[0#]|#,0)[0#]?(?![0#?,])[^.]*$/;

const withOtherSigns = (text: string) => text.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.'));

/** A text that stands for no number comes back as it is, and so does every text under the code for texts. */
function text(context: Context, value: CellValue, code: CellValue): string {
  const single = firstOf(value);
  const format = toText(code);
  if (typeof single === 'string' && (format === '@' || readNumber(single) === null)) return single;
  const number = toNumber(single);
  // The day of a text is always counted from 1900.
  const uses1904 = context.uses1904 && typeof single === 'number';
  const digits = masked(format);
  return VIETNAMESE_THOUSANDS.test(digits) || VIETNAMESE_DECIMALS.test(digits)
    ? withOtherSigns(formatNumber(number, withOtherSigns(format), { uses1904 }))
    : formatNumber(number, format, { uses1904 });
}

/**
 * A new function also needs its rule in `ranges.ts`, without which it gets one cell of a range, and its number of
 * arguments in `typed.ts`.
 */
const FUNCTIONS: ReadonlyMap<string, EagerFunction> = new Map(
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
const WITH_CONTEXT: ReadonlyMap<string, ContextFunction> = new Map(
  Object.entries({ ...DATES, ...WORKDAYS, TEXT: text }),
);

/** The function of this name; no result of it is a number that is not finite. */
export function eagerFunction(name: string, context: Context): EagerFunction {
  const plain = FUNCTIONS.get(name);
  const withContext = WITH_CONTEXT.get(name);
  if (!plain && !withContext) throw new FormulaError(`function ${name}`);
  return (...args) => {
    const result = plain ? plain(...args) : withContext!(context, ...args);
    return typeof result === 'number' && !Number.isFinite(result) ? fail(NUMBER_ERROR) : result;
  };
}

/** ROW and COLUMN look at references, not at values, and belong to the calculator. */
export function isKnownFunction(name: string): boolean {
  return (
    FUNCTIONS.has(name) || WITH_CONTEXT.has(name) || LAZY.has(name) || name === 'ROW' || name === 'COLUMN'
  );
}
