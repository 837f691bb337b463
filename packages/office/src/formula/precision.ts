const KEPT_DIGITS = 15;

/** The number as a spreadsheet keeps it: 15 digits, without the noise that binary fractions leave behind them. */
export function steady(value: number): number {
  return Number(value.toPrecision(KEPT_DIGITS));
}
