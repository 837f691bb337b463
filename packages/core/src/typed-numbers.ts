const NOISE = /[\sđĐ₫%]/g;
const NUMBER = /^[+-]?[\d.,]+$/;
const DIGIT = /\d/;
const FRACTION = /^[+-]?0[.,]/;
const GROUPED = /^[+-]?\d{1,3}(?:[.,]\d{3})+$/;
const SEPARATORS = /[.,]/g;
const GROUP_DIGITS = 3;
/** Worksheet cells keep this many digits of a number and turn the rest into zeros. */
const CELL_DIGITS = 15;

/**
 * Reads a number as people in Vietnam type it, with "." or "," between thousands or before decimals:
 * 1.234.567,5 and 1,234,567.5 are the same number, 1.234 is a thousand and 1.23 is not.
 */
export function parseNumber(text: string): number | null {
  const typed = text.replace(NOISE, '');
  if (!NUMBER.test(typed) || !DIGIT.test(typed)) return null;
  const last = Math.max(typed.lastIndexOf('.'), typed.lastIndexOf(','));
  if (last < 0) return finite(typed);

  const whole = typed.slice(0, last);
  const decimals = typed.slice(last + 1);
  const isMixed = typed.includes('.') && typed.includes(',');
  const isRepeated = whole.includes(typed[last]!);
  if (!isMixed && !FRACTION.test(typed) && (isRepeated || decimals.length === GROUP_DIGITS)) {
    return GROUPED.test(typed) ? finite(typed.replace(SEPARATORS, '')) : null;
  }
  if (isRepeated || (isMixed && !GROUPED.test(whole))) return null;
  return finite(`${whole.replace(SEPARATORS, '')}.${decimals}`);
}

function finite(text: string): number | null {
  const number = Number(text);
  return Number.isFinite(number) ? number : null;
}

/**
 * Like `parseNumber`, but null as well for a number too long for a worksheet cell: the last digits of a card
 * or account number must not turn into others.
 */
export function parseExactNumber(text: string): number | null {
  const number = parseNumber(text);
  if (number === null || Math.abs(number) < 10 ** CELL_DIGITS) return number;
  const digits = text.replace(/\D/g, '').replace(/^0+|0+$/g, '');
  return digits.length > CELL_DIGITS ? null : number;
}

const ENTRY = /^[+-]?[\d.,\s]+$/;
/** Codes such as 007, the phone numbers 0912 345 678 and +84 912 345 678, and two numbers in one cell: "12 15". */
const NO_AMOUNT = /^0\d|^\+84(?=(?:\D*\d){9,10}$)|\n|\s(?!\d{3}(?!\d))/;

/** The number that a text becomes when it is typed into a worksheet cell; null when it stays a text. */
export function cellNumber(text: string): number | null {
  const typed = text.trim();
  return ENTRY.test(typed) && !NO_AMOUNT.test(typed) ? parseExactNumber(typed) : null;
}
