import { daysBetween, isValidDateKey, laterDay, toDateKey } from './dates';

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
/** How far ahead a year of two digits may lie. Most days are past, also days of birth; a deadline or an expiry isn't. */
const YEARS_AHEAD = 10;
const YEARS_TO_AN_END = 50;
const HALF_YEAR_DAYS = 182;
const ELEVEN_MONTHS_DAYS = 334;

export interface TypedMoment {
  /** A date key. */
  date: string | null;
  /** As parts of a moment have it: "07:30" or "07:30:15". */
  clock: string | null;
  /** Whether the text says nothing else. */
  isWhole: boolean;
}

const twoDigits = (text: string) => text.padStart(2, '0');

function wholeYear(year: string, yearsAhead = YEARS_AHEAD): string {
  if (year.length !== 2) return year;
  const last = new Date().getFullYear() + yearsAhead;
  return String(last - ((last - Number(year)) % CENTURY));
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
export function readTypedMoment(text: string, year?: number): TypedMoment {
  const typed = text.normalize('NFC').trim();
  const day = YEAR_FIRST.exec(typed) ?? DAY_FIRST.exec(typed);
  const parts = day?.groups ?? {};
  const pieces = [parts.month ?? '', parts.day ?? ''];
  if (Number(pieces[0]) > MONTHS) pieces.reverse();
  const key = [wholeYear(parts.year ?? String(year ?? '')), ...pieces.map(twoDigits)].join('-');
  const date = day && isValidDateKey(key) ? key : null;

  const rest = date === null ? typed : typed.slice(day![0].length);
  const found = CLOCK.exec(rest);
  const clock = found && readClock(found.groups as Record<string, string>);
  const isWhole = (clock === null ? rest : rest.replace(found![0], '')).trim() === '';
  return { date, clock, isWhole: isWhole && (date ?? clock) !== null };
}

const DIGITS_ALONE = /^(\d{2})(\d{2})(\d{4}|\d{2})$/;

/**
 * The day of that month and day, written "12-31", where no other year can be meant. One that lies ahead is the next,
 * unless it passed within the last month; any other is that of this year, unless another is closer.
 */
function addYear(monthAndDay: string, earliest: string | undefined): string | null {
  const today = toDateKey(new Date());
  if (earliest === undefined) {
    const day = `${today.slice(0, 4)}-${monthAndDay}`;
    return isValidDateKey(day) && Math.abs(daysBetween(today, day)) <= HALF_YEAR_DAYS ? day : null;
  }
  const start = laterDay(earliest, today);
  const year = Number(start.slice(0, 4));
  const days = [year, year + 1].map((each) => `${each}-${monthAndDay}`);
  const next = days.find((day) => day >= start && isValidDateKey(day));
  return next && daysBetween(start, next) <= ELEVEN_MONTHS_DAYS ? next : null;
}

/**
 * Reads what somebody types into a field that shows days as 05/01/2027, or gives null: nothing but a day may stand there,
 * and its month is never guessed. The marks between its parts may be missing. `earliest` is given for a day that lies
 * ahead, as deadlines do; it may be "".
 */
export function readTypedDay(text: string, earliest?: string): string | null {
  const typed = text.trim().replace(DIGITS_ALONE, '$1/$2/$3');
  const found = YEAR_FIRST.exec(typed) ?? DAY_FIRST.exec(typed);
  if (found?.[0] !== typed) return null;
  const { year, month = '', day = '' } = found.groups!;
  const monthAndDay = `${twoDigits(month)}-${twoDigits(day)}`;
  if (!year) return addYear(monthAndDay, earliest);
  const key = `${wholeYear(year, earliest === undefined ? YEARS_AHEAD : YEARS_TO_AN_END)}-${monthAndDay}`;
  return isValidDateKey(key) ? key : null;
}

const LEAP_YEAR = 2024;

/** Whether a text is a day but for its year: "31/12". */
export const lacksYear = (text: string) => readTypedDay(`${text.trim()}/${LEAP_YEAR}`) !== null;
