/*
 * Works out the text functions: values are turned into texts and numbers first, then cut, joined
 * or searched with plain string operations, and what cannot be answered is raised through `fail`.
 * Places count from 1 in a formula and from 0 in a string, so each function shifts them by one.
 * Results that can grow pass `limited`, `joined` or `assertTextLength`. SUBSTITUTE, FIND and
 * SEARCH share `searched`, and so see a number differently from LEN or MID.
 */
import { clamp } from '@qor/core/numbers';
import { parseNumber } from '@qor/core/typed-numbers';
import { englishAmount, vietnameseAmount } from '@qor/core/words';
import { decimalFormat } from '../decimal-format';
import {
  type CellValue,
  fail,
  firstOf,
  NUMBER_ERROR,
  toBoolean,
  toNumber,
  toText,
  VALUE_ERROR,
} from '../values';
import { wildcard } from '../wildcards';
import {
  assertTextLength,
  count,
  type EagerFunction,
  isError,
  joined,
  limited,
  optional,
  strings,
} from './arguments';
import { rounded, toNearest } from './arithmetic';

const MAX_DECIMALS = 100;
const MAX_CODE = 65_535;
/**
 * A letter that follows neither a letter nor a combining mark. Without the marks, a letter after a
 * decomposed accented one would count as the start of a word.
 */
const FIRST_LETTER = /(?<![\p{L}\p{M}])\p{L}/gu;

/** A text in which something is looked for: people in Vietnam see a number with a comma before its decimals. */
function searched(text: CellValue): string {
  const whole = toText(text);
  // The number 1.5 is searched as "1,5", but the text "1.5" keeps its point.
  return typeof firstOf(text) === 'number' ? whole.replace('.', ',') : whole;
}

/** A place in a text, counted from 1. */
function placeIn(value: CellValue): number {
  // A 0 would become the start -1, which `slice` counts from the end of the text.
  return count(value) || fail(VALUE_ERROR);
}

function middle(text: CellValue, start: CellValue, length: CellValue): string {
  const whole = toText(text);
  const from = placeIn(start) - 1;
  return whole.slice(from, from + count(length));
}

function right(text: CellValue, length: CellValue): string {
  const whole = toText(text);
  // For RIGHT("abc",5) the start would be -2 and give "bc"; held at 0 it gives the whole text.
  return whole.slice(Math.max(whole.length - count(length, 1), 0));
}

function replace(text: CellValue, start: CellValue, length: CellValue, replacement: CellValue): string {
  const whole = toText(text);
  const from = placeIn(start) - 1;
  // REPLACE("abcdef",2,3,"X") joins "a", "X" and "ef". A length of 0 only inserts.
  return limited(whole.slice(0, from) + toText(replacement) + whole.slice(from + count(length)));
}

function substitute(text: CellValue, old: CellValue, replacement: CellValue, which: CellValue): string {
  const whole = searched(text);
  const wanted = toText(old);
  const other = toText(replacement);
  // Splitting by an empty text would put the replacement between all characters.
  if (wanted === '') return whole;
  const pieces = whole.split(wanted);
  if (which === undefined) return joined(pieces, other);
  const place = count(which, 1);
  // There is one piece more than there are matches, so a place from `pieces.length` on names no
  // match.
  if (place === 0 || place >= pieces.length) return whole;
  // For the second "-" of "a-b-c" the first two pieces keep their "-", and "+" goes before "c":
  // "a-b+c".
  return limited(pieces.slice(0, place).join(wanted) + other + pieces.slice(place).join(wanted));
}

function repeat(text: CellValue, times: CellValue): string {
  const piece = toText(text);
  const length = count(times);
  // Checked from the product, before a huge text is built.
  assertTextLength(piece.length * length);
  return piece === '' ? '' : piece.repeat(length);
}

function joinWith(separator: CellValue, skipsEmpty: CellValue, ...values: CellValue[]): string {
  const between = toText(separator);
  const keepsEmpty = !toBoolean(skipsEmpty);
  return joined(
    strings(values).filter((text) => keepsEmpty || text !== ''),
    between,
  );
}

/** Makes FIND or SEARCH from what gives the place of a needle in the rest of a text, -1 for none. */
function finder(indexIn: (rest: string, needle: string) => number): EagerFunction {
  return (needle, text, start) => {
    const from = Math.trunc(toNumber(optional(start, 1)));
    const whole = searched(text);
    // One place past the end is allowed: the rest is then empty.
    if (from < 1 || from > whole.length + 1) fail(VALUE_ERROR);
    const index = indexIn(whole.slice(from - 1), toText(needle));
    // `from` counts from 1 and `index` from 0, so their sum counts from 1: "c" in "abcabc" from 4
    // is at 2 in the rest, which makes 6.
    return index < 0 ? fail(VALUE_ERROR) : from + index;
  };
}

function fixed(value: CellValue, digits: CellValue = 2, isUngrouped: CellValue = false): string {
  const decimals = Math.min(count(digits), MAX_DECIMALS);
  // Rounded before it is formatted, so that `toNearest` decides where a half goes.
  const number = rounded(toNumber(value), toNumber(digits), toNearest);
  return decimalFormat({ decimals, isGrouped: !toBoolean(isUngrouped) }).format(number);
}

function character(code: CellValue): string {
  // `fromCharCode` keeps 16 bits, so 65,536 would wrap round to 0. Codes out of bounds take the
  // nearest allowed one.
  return String.fromCharCode(clamp(Math.trunc(toNumber(code)), 1, MAX_CODE));
}

function textOnly(value: CellValue): string {
  const single = firstOf(value);
  // Otherwise an error would pass for a value that is no text and give an empty one.
  if (isError(single)) fail(single);
  return typeof single === 'string' ? single : '';
}

function numberOnly(value: CellValue): number {
  const single = firstOf(value);
  // A text counts as 0 even where `toNumber` could read it.
  return typeof single === 'string' ? 0 : toNumber(single);
}

/** An amount that stands in its cell as a text was typed there: 250.000 is no 250. */
function inWords(write: (amount: number) => string | null): EagerFunction {
  return (amount) => {
    const single = firstOf(amount);
    const typed = typeof single === 'string' ? parseNumber(single) : null;
    // A typed 0 is kept, as only null falls back to `toNumber`. An amount that the writer has no
    // words for raises #NUM!.
    return write(typed ?? toNumber(single)) ?? fail(NUMBER_ERROR);
  };
}

export const TEXT_FUNCTIONS: Readonly<Record<string, EagerFunction>> = {
  VALUE: (value) => toNumber(value),
  FIXED: fixed,
  CONCAT: (...args) => joined(strings(args)),
  CONCATENATE: (...args) => joined(strings(args)),
  TEXTJOIN: joinWith,
  LEFT: (text, length) => toText(text).slice(0, count(length, 1)),
  RIGHT: right,
  MID: middle,
  // Counts UTF-16 units, as `slice` does in MID, so an emoji can count as 2.
  LEN: (text) => toText(text).length,
  UPPER: (text) => toText(text).toUpperCase(),
  LOWER: (text) => toText(text).toLowerCase(),
  PROPER: (text) =>
    toText(text)
      .toLowerCase()
      .replace(FIRST_LETTER, (letter) => letter.toUpperCase()),
  // Runs shrink to one space first, so at most one is left to remove at each end.
  TRIM: (text) => toText(text).replace(/ +/g, ' ').replace(/^ | $/g, ''),
  CLEAN: (text) => toText(text).replace(/\p{Cc}/gu, ''),
  SUBSTITUTE: substitute,
  REPLACE: replace,
  FIND: finder((rest, needle) => rest.indexOf(needle)),
  SEARCH: finder((rest, needle) => wildcard(needle, false)(rest)),
  REPT: repeat,
  EXACT: (a, b) => toText(a) === toText(b),
  CHAR: character,
  T: textOnly,
  N: numberOnly,
  VND: inWords(vietnameseAmount),
  TF: inWords(englishAmount),
};
