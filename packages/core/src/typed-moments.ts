import { daysBetween, isValidDateKey, toDateKey } from './dates';
import { says } from './text';

const YEAR_FIRST = /^(?<year>\d{4})-(?<month>\d{1,2})-(?<day>\d{1,2})(?!\d)/;
const DAY_FIRST = /^(?<day>\d{1,2})[/.-](?<month>\d{1,2})(?:[/.-](?<year>\d{4}|\d{2}))?(?!\d|[/.-]\d)/;
/**
 * The hours stand before ":", "h", "g" or "giờ". Clocks of twelve hours say which half of the day they mean, in English
 * or as Vietnamese settings have it.
 */
const CLOCK =
  /(?:^|[\sT])(?<hour>\d{1,2})(?:(?::|\s*(?:h|g|giờ)\s*)(?<minute>\d{2})(?!\d)(?::(?<second>\d{2})(?!\d))?(?:\s*(?:phút|ph|p)(?!\p{L})|['’′])?|\s*(?:h|g|giờ)(?![\p{L}\d]))(?:\s*(?:(?<morning>AM|SA|sáng)|(?<afternoon>PM|CH|chiều|tối))(?!\p{L}))?/iu;
const MONTHS = 12;
const NOON = 12;
const LAST_HOUR = 23;
const LAST_MINUTE = 59;
const CENTURY = 100;
export interface TypedMoment {
  /** A date key. */
  date: string | null;
  /** As parts of a moment have it: "07:30" or "07:30:15". */
  clock: string | null;
  /** Whether the text says nothing else. */
  isWhole: boolean;
}

const twoDigits = (text: string) => text.padStart(2, '0');

/**
 * Which days people type without their year, in days from today. The day of last year, that of this year and that of the
 * next are looked at: where just one lies within reach it is meant, and else only they know.
 */
interface Reach {
  /** How far back one of last year may lie. */
  last: number;
  /** How far back and how far ahead one of this year may lie. */
  back: number;
  ahead: number;
  /** How far ahead one of the next year may lie. */
  next: number;
  /** The years that two digits stand for, from this one. */
  years: readonly [first: number, last: number];
}

const NEVER = -1;
const FORTNIGHT = 14;
const MONTH = 31;
const QUARTER = 92;
const HALF_YEAR = 183;
const YEAR = 366;

/** "41" may be the year in which somebody died or retires; "85" is past. */
const AROUND_TODAY = [-59, 10] as const;
/** Land is leased for fifty years. */
const TO_COME = [-5, 50] as const;

const REACHES = {
  /** The date of a paper: some are signed for the days to come, and old ones are filed when a year ends. */
  document: { last: YEAR - QUARTER, back: YEAR, ahead: MONTH, next: FORTNIGHT, years: AROUND_TODAY },
  /** When something was done, also the period of a report, which may still run. */
  finished: { last: YEAR - QUARTER, back: YEAR, ahead: QUARTER, next: NEVER, years: AROUND_TODAY },
  start: { last: MONTH, back: HALF_YEAR, ahead: HALF_YEAR, next: MONTH, years: AROUND_TODAY },
  deadline: { last: MONTH, back: FORTNIGHT, ahead: YEAR, next: HALF_YEAR, years: TO_COME },
  /** A day that has just passed is a slip. */
  reminder: { last: NEVER, back: 0, ahead: YEAR - FORTNIGHT, next: YEAR - FORTNIGHT, years: TO_COME },
  /** Until when a paper holds. */
  expiry: { last: MONTH, back: FORTNIGHT, ahead: YEAR, next: HALF_YEAR, years: TO_COME },
  /** The same in a form, which doesn't say since when. */
  validity: { last: MONTH, back: 0, ahead: YEAR, next: HALF_YEAR, years: TO_COME },
  /** The last day of a span, such as a leave, and whatever else is planned. */
  end: { last: NEVER, back: 0, ahead: HALF_YEAR, next: MONTH, years: AROUND_TODAY },
  birth: { last: NEVER, back: NEVER, ahead: NEVER, next: NEVER, years: [-99, 0] },
  other: { last: MONTH, back: QUARTER, ahead: QUARTER, next: FORTNIGHT, years: AROUND_TODAY },
} as const satisfies Record<string, Reach>;

/** What a day is for. */
export type DayKind = keyof typeof REACHES;

const begins = says('từ|bắt đầu');
const ends = says('đến|hết|kết thúc');
const KINDS_BY_CAPTION: readonly (readonly [is: (caption: string) => boolean, kind: DayKind])[] = [
  // Not "Ngày sinh viên nộp báo cáo", "Ngày sinh dự kiến" and "Ngày tuyển sinh năm học mới".
  [says('(?:ngày|tháng|năm) sinh(?! (?:viên|hoạt|nhật|dự))|^sinh (?:ngày|năm)|birth(?:day)?|dob'), 'birth'],
  [begins, 'other'],
  [says('hạn|hết|(?:hiệu lực|giá trị).* đến'), 'validity'],
  [says('đến ngày|kết thúc|dự kiến'), 'end'],
];

/** What the day of a place in a form or of a column is for, as its caption says. */
export function dayKindOf(caption: string): DayKind {
  return KINDS_BY_CAPTION.find(([is]) => is(caption))?.[1] ?? 'other';
}

/** Whether two places that follow each other hold the first and the last day of one span: "Từ ngày", "Đến ngày". */
export const areSpan = (first: string, last: string) =>
  begins(first) && ends(last) && dayKindOf(last) !== 'other';

/** Empty where two digits can't tell the year. */
function wholeYear(year: string, kind: DayKind): string {
  if (year.length !== 2) return year;
  const [first, last] = REACHES[kind].years.map((years) => new Date().getFullYear() + years);
  const whole = last! - ((last! - Number(year)) % CENTURY);
  return whole < first! ? '' : String(whole);
}

function readClock({ hour = '', minute = '00', second, morning, afternoon }: Record<string, string>) {
  const isMoved = Number(hour) === NOON ? morning : Number(hour) < NOON && afternoon;
  const hours = String(isMoved ? (Number(hour) + NOON) % (2 * NOON) : hour);
  const isClock = Number(hours) <= LAST_HOUR && Math.max(Number(minute), Number(second ?? 0)) <= LAST_MINUTE;
  return isClock ? [twoDigits(hours), minute, ...(second ? [second] : [])].join(':') : null;
}

/**
 * Reads the day at the beginning of a text and the time of day in it, as people write them: 5/3/2026, 05-03-26,
 * 5.3.2026, 7h, 17g30, 8 giờ 15, 2:30 PM. The month comes second, unless only the first number can be one. A day without
 * its year is one only where `year` says which is meant.
 */
export function readTypedMoment(text: string, year?: number, kind: DayKind = 'other'): TypedMoment {
  const typed = text.normalize('NFC').trim();
  const day = YEAR_FIRST.exec(typed) ?? DAY_FIRST.exec(typed);
  const parts = day?.groups ?? {};
  const pieces = [parts.month ?? '', parts.day ?? ''];
  if (Number(pieces[0]) > MONTHS) pieces.reverse();
  const key = [wholeYear(parts.year ?? String(year ?? ''), kind), ...pieces.map(twoDigits)].join('-');
  const date = day && isValidDateKey(key) ? key : null;

  const rest = date === null ? typed : typed.slice(day![0].length);
  const found = CLOCK.exec(rest);
  const clock = found && readClock(found.groups as Record<string, string>);
  const isWhole = (clock === null ? rest : rest.replace(found![0], '')).trim() === '';
  return { date, clock, isWhole: isWhole && (date ?? clock) !== null };
}

const DIGITS_ALONE = /^(\d{2})(\d{2})(\d{4}|\d{2})$/;
const LAST_DAY_OF_YEAR = '12-31';

/**
 * The day of that month and day, written "12-31", where only one can be meant. Where the last such day is before
 * `earliest`, the next one is. A span ends with the first such day behind its own.
 */
function addYear(monthAndDay: string, kind: DayKind, earliest: string, today: string): string | null {
  const daysAround = (day: string) =>
    [-1, 0, 1].map((years) => `${Number(day.slice(0, 4)) + years}-${monthAndDay}`);
  const first = earliest && daysAround(earliest).find((day) => day >= earliest && isValidDateKey(day));
  const mayEndSpan = kind === 'end' || kind === 'validity';
  if (first && mayEndSpan) return daysBetween(earliest, today) > YEAR ? null : first;

  const { last, back, ahead, next } = REACHES[kind];
  const isWithinReach = (day: string, year: number) => {
    const distance = daysBetween(today, day);
    const isNear = distance >= -[last, back, 0][year]! && distance <= [0, ahead, next][year]!;
    return isNear && isValidDateKey(day);
  };
  const [meant, other] = first && first > today ? [first] : daysAround(today).filter(isWithinReach);
  if (!meant || other) return null;
  // In the last days of a year, contracts are made for the next one.
  const isEitherYear = monthAndDay === LAST_DAY_OF_YEAR && daysBetween(earliest || today, meant) < FORTNIGHT;
  return isEitherYear && (mayEndSpan || kind === 'expiry') ? null : meant;
}

/**
 * Reads what somebody types into a field that shows days as 05/01/2027, or gives null: nothing but a day may stand there,
 * and its month is never guessed. The marks between its parts may be missing, and its year where what the day is for
 * tells it. Without a year it is none before `earliest`, which may be "".
 */
export function readTypedDay(
  text: string,
  earliest = '',
  kind: DayKind = 'other',
  today = toDateKey(new Date()),
): string | null {
  const typed = text.trim().replace(DIGITS_ALONE, '$1/$2/$3');
  const found = YEAR_FIRST.exec(typed) ?? DAY_FIRST.exec(typed);
  if (found?.[0] !== typed) return null;
  const { year, month = '', day = '' } = found.groups!;
  const monthAndDay = `${twoDigits(month)}-${twoDigits(day)}`;
  if (!year) return addYear(monthAndDay, kind, earliest, today);
  const key = `${wholeYear(year, kind)}-${monthAndDay}`;
  return isValidDateKey(key) ? key : null;
}

const LEAP_YEAR = 2024;

/** Whether a text is a day but for its year: "31/12". */
export const lacksYear = (text: string) => readTypedDay(`${text.trim()}/${LEAP_YEAR}`) !== null;
