import { daysBetween, isValidDateKey, toDateKey } from './dates';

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
/** A year with two digits is the one next to today: contracts end in later years, but most days are past. */
const YEARS_AHEAD = 20;

export interface TypedMoment {
  /** A date key. */
  date: string | null;
  /** As parts of a moment have it: "07:30" or "07:30:15". */
  clock: string | null;
  /** Whether the text says nothing else. */
  isWhole: boolean;
}

const twoDigits = (text: string) => text.padStart(2, '0');

function wholeYear(year: string): string {
  if (year.length !== 2) return year;
  const last = new Date().getFullYear() + YEARS_AHEAD;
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
 * Reads what somebody types into a field that shows days as 05/01/2027, or gives null: nothing but a day may stand there,
 * and its month is never guessed. The marks between its parts may be missing; without a year it is the day closest to
 * today that isn't before `earliest`.
 */
export function readTypedDay(text: string, earliest = ''): string | null {
  const typed = text.trim().replace(DIGITS_ALONE, '$1/$2/$3');
  const found = YEAR_FIRST.exec(typed) ?? DAY_FIRST.exec(typed);
  if (found?.[0] !== typed) return null;
  const { year, month = '', day = '' } = found.groups!;
  const today = toDateKey(new Date());
  const near = Number((earliest > today ? earliest : today).slice(0, 4));
  const years = year ? [wholeYear(year)] : [near - 1, near, near + 1];
  const days = years.map((each) => [each, twoDigits(month), twoDigits(day)].join('-')).filter(isValidDateKey);
  const distance = (key: string) => Math.abs(daysBetween(today, key));
  days.sort((one, other) => distance(one) - distance(other));
  return days.find((key) => key >= earliest) ?? days[0] ?? null;
}
