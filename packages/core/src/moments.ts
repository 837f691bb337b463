import * as z from 'zod';
import { isValidDateKey, parseDateKey } from './dates';

export const TIME_PARTS = Object.freeze([
  'weekday',
  'day',
  'month',
  'year',
  'hour',
  'minute',
  'second',
] as const);
export type TimePart = (typeof TIME_PARTS)[number];

export const DATE_STYLES = Object.freeze(['slash', 'dash', 'dot', 'iso', 'words'] as const);
export const CLOCK_STYLES = Object.freeze(['24', '12', 'words'] as const);
export const TIME_ORDERS = Object.freeze(['dateFirst', 'timeFirst'] as const);
/** What stands between the date and the clock; "line" puts the second of them on a line of its own. */
export const TIME_SEPARATORS = Object.freeze(['space', 'line', 'comma', 'dash'] as const);

export const WEEKDAYS = Object.freeze([
  'Chủ Nhật',
  'Thứ Hai',
  'Thứ Ba',
  'Thứ Tư',
  'Thứ Năm',
  'Thứ Sáu',
  'Thứ Bảy',
] as const);

/** What a document shows of a moment, and how. The order of the parts in the list means nothing. */
export interface TimeSetting {
  parts: readonly TimePart[];
  dateStyle: (typeof DATE_STYLES)[number];
  clockStyle: (typeof CLOCK_STYLES)[number];
  order: (typeof TIME_ORDERS)[number];
  separator?: (typeof TIME_SEPARATORS)[number];
}

export const DEFAULT_TIME: Readonly<TimeSetting> = Object.freeze({
  parts: Object.freeze(['day', 'month', 'year'] as const),
  dateStyle: 'slash',
  clockStyle: '24',
  order: 'dateFirst',
  separator: 'space',
});

/** A setting of its own for each new field: nothing that changes it reaches another. */
export function defaultTime(): TimeSetting {
  return { ...DEFAULT_TIME, parts: [...DEFAULT_TIME.parts] };
}

export const timeSchema: z.ZodType<TimeSetting> = z.strictObject({
  parts: z.array(z.enum(TIME_PARTS)).max(TIME_PARTS.length),
  dateStyle: z.enum(DATE_STYLES),
  clockStyle: z.enum(CLOCK_STYLES),
  order: z.enum(TIME_ORDERS),
  separator: z.enum(TIME_SEPARATORS).default('space'),
});

/** Two digits each. */
interface Clock {
  hour: string;
  minute: string;
  second: string;
}

export interface ParsedMoment {
  /** A date key. */
  date: string | null;
  clock: Clock | null;
}

const MOMENT = /^(\d{4}-\d{2}-\d{2})?(?:(T?)([01]\d|2[0-3]):([0-5]\d)(?::([0-5]\d))?)?$/;
const DATE_SEPARATORS = { slash: '/', dash: '-', dot: '.', iso: '-' } as const;
const LAST_PADDED_MONTH = 2;
const NOON = 12;

/** Reads a day, a time of day, or both joined by "T"; anything else is null. */
export function parseMoment(text: string): ParsedMoment | null {
  const match = text === '' ? null : MOMENT.exec(text);
  if (!match) return null;
  const [, date = null, joint, hour, minute = '', second = '00'] = match;
  if (date !== null && (!isValidDateKey(date) || (hour !== undefined && joint === ''))) return null;
  return { date, clock: hour === undefined ? null : { hour, minute, second } };
}

const writes = (time: TimeSetting, ...parts: TimePart[]) => parts.some((part) => time.parts.includes(part));

export function usesDate(time: TimeSetting): boolean {
  return writes(time, 'weekday', 'day', 'month', 'year');
}

export function usesClock(time: TimeSetting): boolean {
  return writes(time, 'hour', 'minute', 'second');
}

/** Whether the text is a moment that holds everything the setting writes. */
export function isMoment(text: string, time: TimeSetting): boolean {
  const moment = parseMoment(text);
  if (!moment) return false;
  return (moment.date !== null || !usesDate(time)) && (moment.clock !== null || !usesClock(time));
}

/** Of old people often only the year of birth is known. */
export function isYearAlone(text: string, time: TimeSetting): boolean {
  return /^(?:19|20)\d\d$/.test(text) && writes(time, 'year') && !usesClock(time);
}

/** The pieces of those parts that the setting writes, in the order of `pieces`. */
function written(time: TimeSetting, pieces: readonly (readonly [TimePart, string])[]): string[] {
  return pieces.filter(([part]) => time.parts.includes(part)).map(([, piece]) => piece);
}

function joinDate(time: TimeSetting, day: string, month: string, year: string): string {
  const pieces = written(time, [
    ['day', day],
    ['month', month],
    ['year', year],
  ]);
  if (time.dateStyle === 'words') return pieces.join(' ');
  if (time.dateStyle === 'iso') pieces.reverse();
  return pieces.join(DATE_SEPARATORS[time.dateStyle]);
}

/** The date without its weekday. */
function dateText(dateKey: string, time: TimeSetting): string {
  const [year = '', month = '', day = ''] = dateKey.split('-');
  if (time.dateStyle !== 'words') return joinDate(time, day, month, year);
  // Official papers write "tháng 01" and "tháng 02", so that no digit can be put before them, but "tháng 3".
  const spokenMonth = Number(month) > LAST_PADDED_MONTH ? String(Number(month)) : month;
  return joinDate(time, `ngày ${day}`, `tháng ${spokenMonth}`, `năm ${year}`);
}

function clockText(clock: Clock, time: TimeSetting): string {
  const { hour, minute, second } = clock;
  if (time.clockStyle === 'words') {
    return written(time, [
      ['hour', `${hour} giờ`],
      ['minute', `${minute} phút`],
      ['second', `${second} giây`],
    ]).join(' ');
  }
  const isTwelveHour = time.clockStyle === '12';
  const shownHour = isTwelveHour ? String(Number(hour) % NOON || NOON).padStart(2, '0') : hour;
  const text = written(time, [
    ['hour', shownHour],
    ['minute', minute],
    ['second', second],
  ]).join(':');
  if (!isTwelveHour || !writes(time, 'hour')) return text;
  return `${text} ${Number(hour) < NOON ? 'SA' : 'CH'}`;
}

function jointOf(time: TimeSetting): string {
  switch (time.separator) {
    case 'line':
      return '\n';
    case 'comma':
      return ', ';
    case 'dash':
      return ' - ';
    default:
      return time.dateStyle === 'words' || time.clockStyle === 'words' || writes(time, 'weekday')
        ? ', '
        : ' ';
  }
}

/** A moment as the document shows it. A text that is no moment stays as it is. */
export function momentText(text: string, time: TimeSetting): string {
  const moment = parseMoment(text);
  if (!moment) return text;
  const { date, clock } = moment;
  const dateSide: string[] = [];
  if (date !== null) {
    if (writes(time, 'weekday')) dateSide.push(WEEKDAYS[parseDateKey(date).getDay()]!);
    dateSide.push(dateText(date, time));
  }
  const sides = [dateSide.filter(Boolean).join(', '), clock ? clockText(clock, time) : ''];
  if (time.order === 'timeFirst') sides.reverse();
  return sides.filter(Boolean).join(jointOf(time));
}

/** The worksheet number format that shows a moment as `momentText` writes it, or null when none can. */
export function momentFormat(time: TimeSetting): string | null {
  const hasDate = usesDate(time);
  const hasClock = usesClock(time);
  if (hasDate && (time.dateStyle === 'words' || writes(time, 'weekday'))) return null;
  // A minute code without an hour before it would be read as the month.
  if (hasClock && (time.clockStyle !== '24' || !writes(time, 'hour'))) return null;
  if (hasDate && hasClock && (time.separator ?? 'space') !== 'space') return null;
  if (!hasDate && !hasClock) return null;
  const clock = written(time, [
    ['hour', 'hh'],
    ['minute', 'mm'],
    ['second', 'ss'],
  ]).join(':');
  const codes = [joinDate(time, 'dd', 'mm', 'yyyy'), clock];
  if (time.order === 'timeFirst') codes.reverse();
  return codes.filter(Boolean).join(' ');
}
