/*
 * Turns the date or time section of a number format into a function that writes serials.
 * readFields splits the section once into an ordered list of fixed texts and field functions, and
 * the writer from dateWriter keeps that list and runs it for each serial. Plain fields read the
 * UTC parts of a Date, bracketed ones such as "[h]" the whole serial in milliseconds. Tokens must
 * be read from left to right, because an hour decides what the "m" after it means.
 */
import { DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS } from '@qor/core/dates';
import { WEEKDAYS } from '@qor/core/moments';
import { serialToDate } from './date-serials';
import { bare, literal } from './format-code';

const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const DAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

/** How a code asks for Vietnamese names: by the number of the language or by its tag. */
const VIETNAMESE = /\[\$[^\]-]*-(?:[\da-f]*42a|vi)\b[^\]]*\]/i;

const PIECE = /"[^"]*"|\\.|\[\$[^\]]*\]|[^"\\]+/gsu;
const IS_LITERAL = /^["\\]|^\[\$[^\]]*\]$/;
/**
 * "AM/PM" has to be a token of its own, or its "M" would be read as a month.
 */
const TOKEN = /\[[hms]+\]|AM\/PM|A\/P|\.0+|y+|m+|d+|h+|s+/gi;
const SECONDS_FOLLOW = /^\P{L}*s/iu;
const TWELVE_HOURS = /AM\/PM|A\/P/i;
const LEFTOVERS = /[_*].|\[[^\]]*\]/gsu;

/** Writes its part of the text; `elapsed` is the whole serial in milliseconds. */
type Field = (moment: Date, elapsed: number) => string;

function pad(value: number, length = 2): string {
  return String(value).padStart(length, '0');
}

const numeral = (value: number, letters: string) => (letters.length > 1 ? pad(value) : String(value));

function yearField(letters: string): Field {
  return letters.length > 2
    ? (moment) => String(moment.getUTCFullYear())
    : (moment) => pad(moment.getUTCFullYear() % 100);
}

function monthField(letters: string, isVietnamese: boolean): Field {
  if (letters.length > 2 && isVietnamese) return (moment) => `Tháng ${pad(moment.getUTCMonth() + 1)}`;
  return letters.length > 2
    ? (moment) => MONTHS[moment.getUTCMonth()]!
    : (moment) => numeral(moment.getUTCMonth() + 1, letters);
}

function dayField(letters: string, isVietnamese: boolean): Field {
  const names = isVietnamese ? WEEKDAYS : DAYS;
  return letters.length > 2
    ? (moment) => names[moment.getUTCDay()]!
    : (moment) => numeral(moment.getUTCDate(), letters);
}

function hourField(letters: string, hasTwelveHours: boolean): Field {
  // The hours 0 and 12 both leave 0 here, which is written as 12; 18 gives 6.
  return hasTwelveHours
    ? (moment) => numeral(moment.getUTCHours() % 12 || 12, letters)
    : (moment) => numeral(moment.getUTCHours(), letters);
}

function elapsedField(unit: string): Field {
  // The count is not cut at a full day: 1.5 days are 129,600,000 ms, which "[h]" shows as 36.
  const length = unit === 'h' ? HOUR_MS : unit === 'm' ? MINUTE_MS : SECOND_MS;
  return (_moment, elapsed) => String(Math.floor(elapsed / length));
}

/** The fields of one date section, in order. An "m" is a month or minutes by what stands around it. */
function readFields(section: string): (string | Field)[] {
  // Must be known before the tokens are read, since "AM/PM" usually stands behind the hour that it
  // changes.
  const hasTwelveHours = TWELVE_HOURS.test(bare(section));
  const isVietnamese = VIETNAMESE.test(section);
  const fields: (string | Field)[] = [];
  let isAfterHours = false;

  const readToken = (token: string, rest: string): Field => {
    const first = token[0]!.toLowerCase();
    if (first === 'a') return (moment) => (moment.getUTCHours() < 12 ? 'AM' : 'PM');
    if (first === '.') return () => '';
    if (first === '[') {
      const unit = token[1]!.toLowerCase();
      if (unit === 'h') isAfterHours = true;
      return elapsedField(unit);
    }
    // Worked out before the flag below is overwritten. In "h:mm" the flag makes "mm" minutes, in
    // "mm:ss" the seconds behind it do; in "dd/mm/yyyy" neither applies, so it is a month.
    const isMinutes = first === 'm' && (isAfterHours || SECONDS_FOLLOW.test(rest));
    isAfterHours = first === 'h';
    if (isMinutes) return (moment) => numeral(moment.getUTCMinutes(), token);
    if (first === 'y') return yearField(token);
    if (first === 'm') return monthField(token, isVietnamese);
    if (first === 'd') return dayField(token, isVietnamese);
    if (first === 'h') return hourField(token, hasTwelveHours);
    return (moment) => numeral(moment.getUTCSeconds(), token);
  };

  for (const [piece] of section.matchAll(PIECE)) {
    if (IS_LITERAL.test(piece)) {
      // Literals leave isAfterHours as it is, so the "mm" in hh" giờ "mm still means minutes.
      fields.push(literal(piece));
      continue;
    }
    let end = 0;
    for (const { 0: token, index } of piece.matchAll(TOKEN)) {
      const start = end;
      end = index + token.length;
      fields.push(piece.slice(start, index), readToken(token, piece.slice(end)));
    }
    fields.push(piece.slice(end));
  }
  return fields;
}

/** Makes the writer of a date section for serials that are not negative. */
export function dateWriter(section: string): (serial: number, uses1904: boolean) => string {
  const fields = readFields(section);
  return (serial, uses1904) => {
    const moment = serialToDate(serial, uses1904);
    // Rounding absorbs the noise of binary fractions: 0.7 * 3 - 0.1 is a hair under 2, and "[h]"
    // would cut it down to 47 instead of 48.
    const elapsed = Math.round(serial * DAY_MS);
    return fields
      .map((field) => (typeof field === 'string' ? field : field(moment, elapsed)))
      .join('')
      .replace(LEFTOVERS, '');
  };
}
