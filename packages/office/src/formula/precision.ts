const KEPT_DIGITS = 15;
const MAX_WHOLE = 10 ** KEPT_DIGITS;

/** The number as a spreadsheet keeps it: 15 digits, without the noise that binary fractions leave behind them. */
export function steady(value: number): number {
  const isExact = Number.isInteger(value) && Math.abs(value) < MAX_WHOLE;
  return isExact ? value : Number(value.toPrecision(KEPT_DIGITS));
}
