import { addDays, type DateRange } from './dates';
import { periodBounds } from './periods';

const DAY = String.raw`(\d{1,2})(?: ?[/.-] ?| tháng )(\d{1,2})(?!\d)(?:(?: ?[/.-] ?| năm )(\d{4})(?!\d))?`;
/** The year of a month, a quarter or a week. What goes on behind it is the number of a decree: "09/2019/NĐ-CP". */
const YEAR = String.raw` ?(?:[/.-]|năm) ?(\d{4})(?!\d| ?/)`;
const QUARTERS = ['i', 'ii', 'iii', 'iv'];

const keyOf = (year: number, month: number | string, day: number | string) =>
  [year, String(month).padStart(2, '0'), String(day).padStart(2, '0')].join('-');
const monthsOf = (year: number, first: number, last = first): DateRange[] =>
  first >= 1 && last <= 12 ? [{ from: keyOf(year, first, 1), to: keyOf(year, last, 31) }] : [];

/** The week of a number, counted from the one that has a certain day. */
function weekFrom(dateKey: string, number: number): DateRange {
  const { from, to } = periodBounds('week', dateKey)!;
  return { from: addDays(from, 7 * (number - 1)), to: addDays(to, 7 * (number - 1)) };
}

interface Words {
  pattern: RegExp;
  /** What they mean in a year, if anything. The last group of the pattern is the year that they name themselves. */
  ranges(year: number, parts: readonly string[], period: DateRange): DateRange[];
}

/**
 * How texts tell a period, each without the words of those before: the days of a letter or a law are none, and the year of
 * a month is no year of its own.
 */
const TOLD: readonly Words[] = [
  {
    // "Từ ngày 13/12 đến ngày 19/12", "TUẦN 23 - 29/11"
    pattern: RegExp(
      `(?:(?:từ|tuần)(?: ngày)? (\\d{1,2})|${DAY}) ?(?:[-–—]|đến(?: hết)?) ?(?:ngày )?${DAY}`,
      'giu',
    ),
    ranges: (year, [bare, day = bare, month, , lastDay, lastMonth]) => {
      if (Number(month) > 12 || Number(lastMonth) > 12) return [];
      const to = keyOf(year, lastMonth!, lastDay!);
      const startIn = (its: number) => keyOf(its, month ?? lastMonth!, day!);
      return [{ from: startIn(year) > to ? startIn(year - 1) : startIn(year), to }];
    },
  },
  {
    pattern: RegExp(`(?<!\\p{L})(?:từ|đến)(?: hết)?(?: ngày)?:? ${DAY}`, 'giu'),
    ranges: (year, [, month]) => monthsOf(year, Number(month)),
  },
  {
    // A report is written in its period or later, so that only an earlier day is another's.
    pattern: RegExp(`(?<!\\p{L})ngày (?:báo cáo|(?:lập|viết|gửi|nộp)(?: báo cáo| biểu)?): ?${DAY}`, 'giu'),
    ranges: (year, [day, month]) => [{ from: '', to: keyOf(year, month!, day!) }],
  },
  {
    pattern: RegExp(`(?<!ngày ?\\d{1,2} ?)tháng ?(\\d{1,2})(?!\\d)(?:${YEAR})?`, 'giu'),
    ranges: (year, [month]) => monthsOf(year, Number(month)),
  },
  {
    // "Kỳ báo cáo: 11/2026", "T11/2026"
    pattern: RegExp(`(?<!\\p{L})(?:(?<!định )kỳ\\D{0,30}|T)(\\d{1,2})${YEAR}`, 'giu'),
    ranges: (year, [month]) => monthsOf(year, Number(month)),
  },
  {
    pattern: RegExp(`(?<!\\p{L})qu[ýí] (iv|i{1,3}|[1-4])(?![\\p{L}\\d])(?:${YEAR})?`, 'giu'),
    ranges: (year, [quarter = '']) => {
      const last = 3 * (QUARTERS.indexOf(quarter.toLowerCase()) + 1 || Number(quarter));
      return monthsOf(year, last - 2, last);
    },
  },
  {
    // Not "40 giờ" or "2 buổi" a week. The first numbers may also count the weeks of a month.
    pattern: RegExp(
      `(?<!\\p{L})tuần (?:thứ )?(\\d{1,2})(?!\\d| ?[/.] ?\\d{1,2}(?!\\d)| (?:giờ|buổi|lần|ngày))(?:${YEAR})?`,
      'giu',
    ),
    ranges: (year, [number], { from, to }) =>
      [`${year}-01-04`, ...(Number(number) > 5 ? [] : [from, to].map((day) => `${day.slice(0, 7)}-01`))].map(
        (first) => weekFrom(first, Number(number)),
      ),
  },
  {
    // In a title. Elsewhere it is that of a law, of a birth or of a plan.
    pattern: /(?:(?<!\d )N(?:ĂM|ăm) |^\P{L}*(?:báo|Báo|tổng|Tổng) \D*năm )(\d{4})(?!\d)/gu,
    ranges: (year) => monthsOf(year, 1, 12),
  },
];

/** One of these is in all that tells a period. Large workbooks have thousands of other texts. */
const SIGNS = /\d ?[/.–—-] ?\d|háng|u[ýí] |uần|ăm |ừ |ến |HÁNG|U[ÝÍ] |UẦN|ĂM |Ừ |ẾN /;

/** Whether a text tells of a period that has no day in common with the one of the report: "BÁO CÁO THÁNG 11" in December. */
export function tellsOtherPeriod(text: string, period: DateRange): boolean {
  let rest = text.normalize('NFC').replace(/\s+/g, ' ');
  if (!SIGNS.test(rest)) return false;
  const [first, last] = [period.from, period.to].map((day) => Number(day.slice(0, 4))) as [number, number];
  const years = Array.from({ length: last - first + 2 }, (_, index) => first - 1 + index);
  const isOther = (ranges: DateRange[]) =>
    ranges.length > 0 && ranges.every(({ from, to }) => to < period.from || from > period.to);
  return TOLD.some(({ pattern, ranges }) => {
    const found = [...rest.matchAll(pattern)];
    if (found.length > 0) rest = rest.replace(pattern, '·');
    return found.some(([, ...parts]) => {
      const named = parts.at(-1);
      return (named ? [Number(named)] : years).every((year) => isOther(ranges(year, parts, period)));
    });
  });
}
