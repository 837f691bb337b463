import { clamp } from '@qor/core/numbers';
import { decimalFormat } from './decimal-format';
import { literal } from './format-code';

const MAX_INTEGER_DIGITS = 21;
const MAX_DECIMALS = 20;
const GROUPED = /[0#?],+[0#?]/;
const EXPONENT_DECIMALS = 2;
const NOT_ZERO = /[1-9]/;
/** Digits, something else and digits again, where nothing makes a fraction, a percentage or thousands of them. */
const SPREAD = /^[^#0?.,%/]*[#0?]+[^#0?.,%/]+[#0?][^.,%/]*$/;

const count = (text: string, character: string) => text.split(character).length - 1;

/** Makes the writer of a digit pattern such as "#,##0.0#" for numbers that are not negative. */
export function digitsWriter(pattern: string): (value: number) => string {
  if (/e/i.test(pattern)) return (value) => value.toExponential(EXPONENT_DECIMALS).replace('e', 'E');

  const [integer = '', fraction = ''] = pattern.split('.');
  // Each comma behind the last digit, before the point or after the decimals, divides by a thousand.
  const trailingCommas = /,*$/.exec(integer)![0].length + /,*$/.exec(fraction)![0].length;
  const decimals = fraction.replaceAll(',', '');
  const maxDecimals = Math.min(decimals.length, MAX_DECIMALS);
  const numbers = decimalFormat({
    integers: clamp(count(integer, '0'), 1, MAX_INTEGER_DIGITS),
    decimals: Math.min(count(decimals, '0'), maxDecimals),
    maxDecimals,
    isGrouped: GROUPED.test(integer),
  });
  const showsZero = pattern.includes('0');
  const divisor = 1000 ** trailingCommas;
  return (value) => {
    const text = numbers.format(value / divisor);
    return showsZero || NOT_ZERO.test(text) ? text : '';
  };
}

/**
 * Makes the writer of a section in which texts stand between the digits, as in "0000 000 000" for a phone number,
 * or null for any other. `visible` is the section with its texts blanked out.
 */
export function spreadWriter(section: string, visible: string): ((value: number) => string) | null {
  if (!SPREAD.test(visible)) return null;
  const places = [...visible.matchAll(/[#0?]/g)].map(({ index }) => index);
  const whole = decimalFormat({ decimals: 0, isGrouped: false });
  return (value) => {
    let digits = whole.format(value).replace(/^0$/, '');
    let text = literal(section.slice(places.at(-1)! + 1));
    for (let index = places.length - 1; index >= 0; index -= 1) {
      const place = places[index]!;
      // What is left over stands before the first place.
      const digit = index === 0 ? digits : digits.slice(-1);
      digits = digits.slice(0, -1);
      const before = literal(section.slice(index === 0 ? 0 : places[index - 1]! + 1, place));
      text = before + (digit || (visible[place] === '0' ? '0' : '')) + text;
    }
    return text;
  };
}
