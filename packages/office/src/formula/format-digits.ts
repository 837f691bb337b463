import { decimalFormat } from './decimal-format';

const MAX_INTEGER_DIGITS = 21;
const MAX_DECIMALS = 20;
const GROUPED = /[0#?],+[0#?]/;
const EXPONENT_DECIMALS = 2;

const count = (text: string, character: string) => text.split(character).length - 1;

/** Makes the writer of a digit pattern such as "#,##0.0#" for numbers that are not negative. */
export function digitsWriter(pattern: string): (value: number) => string {
  if (/e/i.test(pattern)) return (value) => value.toExponential(EXPONENT_DECIMALS).replace('e', 'E');

  const [integer = '', decimals = ''] = pattern.split('.');
  const trailingCommas = /,*$/.exec(integer)![0].length;
  const maxDecimals = Math.min(decimals.length, MAX_DECIMALS);
  const numbers = decimalFormat({
    integers: Math.min(Math.max(count(integer, '0'), 1), MAX_INTEGER_DIGITS),
    decimals: Math.min(count(decimals, '0'), maxDecimals),
    maxDecimals,
    isGrouped: GROUPED.test(integer),
  });
  const showsZero = pattern.includes('0');
  const divisor = 1000 ** trailingCommas;
  return (value) => (value === 0 && !showsZero ? '' : numbers.format(value / divisor));
}
