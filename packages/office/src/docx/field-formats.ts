import { isYearAlone, parseMoment, type TimeSetting } from '@qor/core/moments';
import type { TemplateField } from '@qor/core/template-fields';
import { readTypedDay } from '@qor/core/typed-moments';
import { readFigure } from '@qor/core/typed-numbers';
import { attribute, first, type XmlElement } from '../xml';
import type { WordField } from './fields';
import { valOf } from './reading/values';

/*
 * How a field, a form field or a content control asks for what it shows: days as "dd/MM/yyyy", numbers as "#.##0", words in
 * capitals.
 */

export interface FieldFormat {
  date?: string | undefined;
  number?: string | undefined;
  letters?: string | undefined;
  /** What a form field says before anybody writes in it (`w:default`): words of the form. */
  initial?: string | undefined;
  isEnglish?: boolean;
}

const SWITCH = (sign: string) => new RegExp(String.raw`\\${sign}\s*(?:"([^"]*)"|(\S+))`);
const [DATE, NUMBER] = [SWITCH('@'), SWITCH('#')];
const LETTERS = /\\\*\s*"?(upper|lower|firstcap|caps)\b/i;

/** The codes of a date format, in which "M" is a month and "m" a minute, and its quoted words. */
const DATE_CODES = /'([^']*)'|am\/pm|AM\/PM|[dD]{1,4}|M{1,4}|yyyy|YYYY|yy|YY|[hH]{1,2}|m{1,2}|s{1,2}/g;
const NOON = 12;

const hasClock = (format: string) => /[hs]/i.test(format.replace(/'[^']*'/g, ''));

/** Many write "dd/mm/yyyy". Minutes without their hour say nothing. */
const withMonths = (format: string) =>
  hasClock(format) ? format : format.replace(/'[^']*'|m/g, (piece) => (piece === 'm' ? 'M' : piece));

export function dateInFormat(format: string, date: Date, isEnglish = false): string {
  const named = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(isEnglish ? 'en' : 'vi', options).format(date);
  const isMorning = date.getHours() < NOON;
  const pieces: Readonly<Record<string, string | number>> = {
    dddd: named({ weekday: 'long' }),
    ddd: named({ weekday: 'short' }),
    d: date.getDate(),
    MMMM: named({ month: 'long' }),
    MMM: named({ month: 'short' }),
    M: date.getMonth() + 1,
    yyyy: date.getFullYear(),
    yy: String(date.getFullYear()).slice(-2),
    H: date.getHours(),
    h: date.getHours() % NOON || NOON,
    m: date.getMinutes(),
    s: date.getSeconds(),
    a: isEnglish ? (isMorning ? 'AM' : 'PM') : isMorning ? 'SA' : 'CH',
  };
  return withMonths(format).replace(DATE_CODES, (written: string, words?: string) => {
    const code = written.replace(/^(?:D+|Y+|AM)/, (upper) => upper.toLowerCase());
    return (
      words ??
      String(pieces[code] ?? pieces[code.charAt(0)]).padStart(code.startsWith('a') ? 0 : code.length, '0')
    );
  });
}

const isEnglishRun = (run: XmlElement | null) =>
  /^en/i.test(attribute(first(run ?? undefined, 'rPr', 'lang'), 'val') ?? '');

/** `run` is one of its result, whose language names the days. */
export function formatOfField({ node, instruction }: WordField, run: XmlElement | null): FieldFormat {
  const input = first(node, 'ffData', 'textInput');
  const format = valOf(input, 'format');
  const kind = valOf(input, 'type') ?? 'regular';
  const inSwitch = (pattern: RegExp) => pattern.exec(instruction)?.slice(1).find(Boolean);
  return {
    date: kind === 'date' ? format : inSwitch(DATE),
    number: kind === 'number' ? format : inSwitch(NUMBER),
    letters: kind === 'regular' && format ? format : inSwitch(LETTERS),
    initial: valOf(input, 'default'),
    isEnglish: isEnglishRun(run),
  };
}

export function formatOfControl(control: XmlElement): FieldFormat {
  const date = first(control, 'sdtPr', 'date');
  return { date: valOf(date, 'dateFormat'), isEnglish: /^en/i.test(valOf(date, 'lid') ?? '') };
}

/** What an English Windows puts in without being asked. Here 4/5/2026 is a day in May. */
const MONTH_FIRST = /^m{1,2}[^\w']d/i;

/** "ngày 5 tháng 3 năm 2026" */
export const isInWords = (format: string) => /tháng|MMMM/i.test(format);

function dayOf({ type }: Pick<TemplateField, 'type'>, value: string, format: string): Date | undefined {
  // A text without its year is no whole day.
  const day = type === 'dateTime' || !/\d{4}\s*$/.test(value) ? null : readTypedDay(value);
  const moment = parseMoment(day ?? value);
  // Nobody typed the "00:00" that the format would add.
  if (!moment?.date || (!moment.clock && hasClock(format))) return undefined;
  const { hour = '00', minute = '00', second = '00' } = moment.clock ?? {};
  return new Date(`${moment.date}T${hour}:${minute}:${second}`);
}

/** Whoever set up the field wants the day as the format has it, unless they said otherwise since. */
function isLeftToFormat(format: string, { parts, dateStyle }: TimeSetting): boolean {
  const usual = isInWords(format) ? 'words' : 'slash';
  return (
    dateStyle === usual &&
    parts.length === 3 &&
    ['day', 'month', 'year'].every((part) => parts.some((own) => own === part))
  );
}

/** The digits of a number format, between its words: "#.##0", "đồng". */
const NUMBER_FORMAT = /^([^#0]*?)([.,]?[#0](?:[#0.,\s]*[#0])?)(.*)$/s;
/** Those of amounts, with the sign that the computer had between thousands on which they were written. */
const AMOUNT = /^#([.,])##0(?:(?!\1)[.,](00))?$/;
const DONG = /đ|₫|vnd/i;

/** Sets the thousands of an amount apart. Nothing for one that was typed with other signs: it stays as it is. */
function amountInFormat(format: string, typed: string): string | undefined {
  const [, sign, zeros = ''] = AMOUNT.exec(format) ?? [];
  const [, whole, point, decimals = ''] = /^(-?\d+)(?:([.,])(\d+))?$/.exec(typed) ?? [];
  if (!sign || !whole || point === sign) return undefined;
  const fraction = decimals.padEnd(zeros.length, '0');
  const grouped = whole.replace(/\B(?=(?:\d{3})+$)/g, sign);
  return fraction ? grouped + (sign === '.' ? ',' : '.') + fraction : grouped;
}

/** The words of the format stay around a number, unless it was typed with another unit. */
function numberInFormat(format: string, value: string, text: string): string {
  const figure = readFigure(value);
  const [, before = '', digits, after = ''] = NUMBER_FORMAT.exec(format.replace(/["']|;.*/g, '')) ?? [];
  if (!figure || figure.isRate || !digits) return text;
  const { unit } = figure;
  const [typed, number] = [value, text].map((own) => own.trim().slice(0, own.trim().length - unit.length));
  const written = amountInFormat(digits, typed!) ?? number;
  return unit && !DONG.test(before + after) ? written + unit : before + written + after;
}

/** "Upper" of a field, "UPPERCASE" of a form field. */
export function lettersInFormat(format = '', text: string): string {
  const kind = format.toLowerCase().replace(/[^a-z]/g, '');
  const upper = (letters: string) => letters.toLocaleUpperCase('vi');
  if (kind.startsWith('upper')) return upper(text);
  if (kind.startsWith('lower')) return text.toLocaleLowerCase('vi');
  if (kind.startsWith('first')) return text.replace(/\p{L}/u, upper);
  return /^(?:title|caps)/.test(kind) ? text.replace(/(?<!\S)\p{Ll}/gu, upper) : text;
}

/** A value as its place asks for it. `text` is how it is written otherwise. */
export function inFormat(
  { date, number, letters, isEnglish }: FieldFormat,
  field: Pick<TemplateField, 'type' | 'time'>,
  value: string,
  text: string,
): string {
  if (date && !MONTH_FIRST.test(date) && !isYearAlone(value, field.time)) {
    const day = dayOf(field, value, date);
    const isLeft = field.type !== 'dateTime' || isLeftToFormat(date, field.time);
    return day && isLeft ? dateInFormat(date, day, isEnglish) : text;
  }
  if (number) return numberInFormat(number, value, text);
  return lettersInFormat(letters, text);
}
