import { isYearAlone, parseMoment, type TimeSetting } from '@qor/core/moments';
import type { TemplateField } from '@qor/core/template-fields';
import { readTypedDay } from '@qor/core/typed-moments';
import { readFigure } from '@qor/core/typed-numbers';
import { formatNumber } from '../formula/format';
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
  isEnglish?: boolean;
}

const SWITCH = (sign: string) => new RegExp(String.raw`\\${sign}\s*(?:"([^"]*)"|(\S+))`);
const [DATE, NUMBER] = [SWITCH('@'), SWITCH('#')];
const LETTERS = /\\\*\s*"?(upper|lower|firstcap|caps)\b/i;

/** The codes of a date format, in which "M" is a month and "m" a minute, and its quoted words. */
const DATE_CODES = /'([^']*)'|am\/pm|AM\/PM|[dD]{1,4}|M{1,4}|yyyy|YYYY|yy|YY|[hH]{1,2}|m{1,2}|s{1,2}/g;
const NOON = 12;
const PERCENT = 100;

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
  return format.replace(DATE_CODES, (written: string, words?: string) => {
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
    isEnglish: isEnglishRun(run),
  };
}

export function formatOfControl(control: XmlElement): FieldFormat {
  const date = first(control, 'sdtPr', 'date');
  return { date: valOf(date, 'dateFormat'), isEnglish: /^en/i.test(valOf(date, 'lid') ?? '') };
}

/** What an English Windows puts in without being asked. Here 4/5/2026 is a day in May. */
const MONTH_FIRST = /^M{1,2}[^\w']d/;

/** "ngày 5 tháng 3 năm 2026" */
export const isInWords = (format: string) => /tháng|MMMM/i.test(format);

function dayOf({ type }: Pick<TemplateField, 'type'>, value: string): Date | undefined {
  // A text without its year is no whole day.
  const day = type === 'dateTime' || !/\d{4}\s*$/.test(value) ? null : readTypedDay(value);
  const moment = parseMoment(day ?? value);
  if (!moment?.date) return undefined;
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

/** Formats have the signs between thousands and before decimals as the computer had them on which they were written. */
function numberInFormat(format: string, value: string): string | undefined {
  const figure = readFigure(value);
  const digits = /[#0][#0.,]*/.exec(format);
  if (!figure || !digits) return undefined;
  const isVietnamese = /[#0]\.[#0]{3}(?![#0])|,[#0]{1,2}(?![#0])/.test(digits[0]);
  const swapped = (text: string) =>
    isVietnamese ? text.replace(/[.,]/g, (sign) => (sign === '.' ? ',' : '.')) : text;
  const number = figure.isRate ? figure.value * PERCENT : figure.value;
  const written = swapped(formatNumber(number, swapped(digits[0])));
  const words = (text: string) => text.replace(/["']|;.*/g, '');
  const unit = words(format.slice(digits.index + digits[0].length));
  return words(format.slice(0, digits.index)) + written + (unit || (figure.isRate ? '%' : figure.unit));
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
    const day = dayOf(field, value);
    const isLeft = field.type !== 'dateTime' || isLeftToFormat(date, field.time);
    return day && isLeft ? dateInFormat(date, day, isEnglish) : text;
  }
  if (number) return numberInFormat(number, value) ?? text;
  return lettersInFormat(letters, text);
}
