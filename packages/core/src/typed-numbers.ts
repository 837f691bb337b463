const UNIT = '%|đồng|vnđ|vnd|đ|₫';
const NOISE = new RegExp(String.raw`\s|${UNIT}`, 'giu');
const LAST_UNIT = new RegExp(String.raw`\s*(?:${UNIT})$`, 'iu');
/** A minus as accountants write it. */
const BRACKETS = /^\((.+)\)$/;
/** Also the sign and the dash that word processors make of it. */
const MINUS = /^[-−–]\s*/;
const withMinus = (text: string) => text.replace(BRACKETS, '-$1').replace(MINUS, '-');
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
  const typed = withMinus(text.replace(NOISE, ''));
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

/** A number too long for a worksheet cell is none: the last digits of a card number must not turn into others. */
function parseExactNumber(text: string): number | null {
  const number = parseNumber(text);
  if (number === null || Math.abs(number) < 10 ** CELL_DIGITS) return number;
  const digits = text.replace(/\D/g, '').replace(/^0+|0+$/g, '');
  return digits.length > CELL_DIGITS ? null : number;
}

/**
 * Codes such as 007, the phone numbers 0912 345 678 and +84 912 345 678, card numbers, and two numbers in one cell:
 * "12 15". But people write 05 for five.
 */
const CODE = /^0\d(?=.*\d)|^\+84(?=(?:\D*\d){9,10}$)|^\d{15}|\n|\s(?!\d{3}(?!\d))/s;

const GROUPS = /\d[.,\s]\d{3}(?!\d)/;

/** What was typed as an amount or, with "%", as a rate; 10% has the value 0.1. */
export interface TypedFigure {
  value: number;
  isRate: boolean;
  /** What stands behind the digits: " đ". */
  unit: string;
  /** Whether its thousands stand apart. */
  isGrouped: boolean;
  /** How often the digits were divided by a thousand: twice in "2 triệu". */
  thousands?: number;
}

/** The amount or rate that a text stands for. Null for any other text, and for codes, which stay as they were typed. */
export function readFigure(text: string): TypedFigure | null {
  const typed = text.trim();
  const [unit = ''] = LAST_UNIT.exec(typed) ?? [];
  const digits = withMinus(typed.slice(0, typed.length - unit.length));
  const number = CODE.test(digits) ? null : parseExactNumber(digits);
  if (number === null) return null;
  const isGrouped = Math.abs(number) >= 1000 && GROUPS.test(digits);
  if (!typed.endsWith('%')) return { value: number, isRate: false, unit, isGrouped };
  return { value: Number((number / 100).toPrecision(CELL_DIGITS)), isRate: true, unit: '', isGrouped };
}

/** "650k", "1,5 triệu đồng" and "9 triệu/tháng"; not "1 triệu rưỡi". */
const ROUND_AMOUNT =
  /^([\d.,]+)(\s*(?:(k|nghìn|ngàn)|(tr|triệu)|(tỷ|tỉ))(?:\s*(?:đồng|vnđ|vnd|đ))?(?:\s?\/\s?\p{L}+[²³23]?)?)$/iu;

/** "20 cái", "250.000 đ/m2" and "25.000/kg". A class such as "9A" has one letter behind its digits. */
const QUANTITY =
  /^([\d.,]+)((?:\s*(?:\p{L}{2,}|[mglhđ])|(?<=[.,]\d{3})\/\p{L}+)[²³23]?(?:\s\p{L}+|\s?\/\s?\p{L}+[²³23]?){0,2})$/u;
const MULTIPLE = /trăm|nghìn|ngàn|triệu|tỷ|tỉ|chục|^\s*tr$/iu;

/** What was typed with the unit in which it is counted: "20 cái", "2,5 kg", "2 triệu". Null for any other text. */
export function readQuantity(text: string): TypedFigure | null {
  const typed = text.normalize('NFC').trim();
  const [round, amount = '', scale = '', ...scales] = ROUND_AMOUNT.exec(typed) ?? [];
  if (round) {
    const figure = readFigure(amount);
    const thousands = scales.findIndex(Boolean) + 1;
    const value = Number(((figure?.value ?? 0) * 1000 ** thousands).toPrecision(CELL_DIGITS));
    return figure && { ...figure, unit: scale, value, thousands };
  }
  const [, digits = '', unit = ''] = QUANTITY.exec(typed) ?? [];
  const figure = MULTIPLE.test(unit) ? null : readFigure(digits);
  return figure && { ...figure, unit };
}

const ENTRY = /^[+-]?(?!0\d)[\d.,\s]+$/;

/** The number that a text becomes when it is typed into a worksheet cell; null when it stays a text. */
export function cellNumber(text: string): number | null {
  const typed = text.trim();
  return ENTRY.test(typed) ? (readFigure(typed)?.value ?? null) : null;
}
