const KEPT_DIGITS = 15;
const MAX_WHOLE = 10 ** KEPT_DIGITS;
/** Numbers that lie further apart than this share of their size differ within the digits that are kept. */
const NEAR = 10 ** (2 - KEPT_DIGITS);

/** The number as a spreadsheet keeps it: 15 digits, without the noise that binary fractions leave behind them. */
export function steady(value: number): number {
  const isExact = Number.isInteger(value) && Math.abs(value) < MAX_WHOLE;
  return isExact ? value : Number(value.toPrecision(KEPT_DIGITS));
}

/** a - b, but 0 where they agree in all digits that are kept: 0.1 + 0.2 is 0.3. */
export function difference(a: number, b: number): number {
  const result = a - b;
  const isNear = result !== 0 && Math.abs(result) < NEAR * Math.abs(a);
  return isNear && steady(a) === steady(b) ? 0 : result;
}
