import { addDays, type DateRange, daysBetween, monthBounds, monthOf, shiftMonth } from './dates';
import { periodBounds } from './periods';
import { typedOffsets } from './placement';

const DAY = String.raw`(?<day>\d{1,2})(?: ?[/.-] ?| tháng )(?<month>\d{1,2})(?!\d)(?:(?: ?[/.-] ?| năm )(?<year>\d{4})(?!\d))?`;
const FIRST_DAY = DAY.replace(/\?<\w+>/g, '?:');
/** The year of a month, a quarter or a week. What goes on behind it is the number of a decree: "09/2019/NĐ-CP". */
const YEAR = String.raw` ?(?:[/.-]|năm) ?(?<year>\d{4})(?!\d| ?/)`;
const QUARTERS = ['i', 'ii', 'iii', 'iv'];

/**
 * How texts tell a period, each without the words of those before: the days of a letter or a law are none, and the year of
 * a month is no year of its own.
 */
const TOLD = [
  // "Từ ngày 13/12 đến ngày 19/12", "TUẦN 23 - 29/11"
  String.raw`(?:(?:từ|tuần)(?: ngày)? \d{1,2}|${FIRST_DAY}) ?(?:[-–—]|đến(?: hết)?) ?(?:ngày )?${DAY}`,
  String.raw`(?<!\p{L})(?:từ|đến)(?: hết)?(?: ngày)?:? ${DAY}`,
  // "Ngày lập: 30/11/2026"
  String.raw`(?<!\p{L})ngày (?:báo cáo|(?:lập|viết|gửi|nộp)(?: báo cáo| biểu)?): ?${DAY}`,
  // "Cần Thơ, 30/11/2026", "Lập ngày 30/11/2026", "Báo cáo công việc ngày 30/11"
  String.raw`^[^:;\d]{0,60}(?:, ?|ngày )${DAY}$`,
  String.raw`(?<!ngày ?\d{1,2} ?)tháng:? ?(?<month>\d{1,2})(?!\d)(?:${YEAR})?`,
  // "Tháng báo cáo: 11/2026", "Kỳ: 11/2026", "T11/2026"
  String.raw`(?<!\p{L}|ngày ?\d{1,2} ?)(?:(?:tháng|(?<!định )kỳ)\P{N}{0,30}|T)(?<month>\d{1,2})${YEAR}`,
  String.raw`(?<!\p{L})qu[ýí]:? (?<quarter>iv|i{1,3}|[1-4])(?![\p{L}\d])(?:${YEAR})?`,
  // Not "40 giờ" or "2 buổi" a week
  String.raw`(?<!\p{L})tuần:? (?:thứ )?(?<week>\d{1,2})(?!\d| ?[/.] ?\d{1,2}(?!\d)| (?:giờ|buổi|lần|ngày))(?:${YEAR})?`,
  // That of a title. Elsewhere it is the year of a law, of a birth or of a plan.
  String.raw`^(?:\P{L}*(?:báo|tổng) \D*)?năm (?<year>\d{4})(?!\d)`,
].map((pattern) => RegExp(pattern, 'giu'));

/** One of these is in all that tells a period. Large workbooks have thousands of other texts. */
const SIGNS = /\d ?[/.–—-] ?\d|háng|u[ýí]|uần|ăm |ừ |ến |HÁNG|U[ÝÍ]|UẦN|ĂM |Ừ |ẾN /;

type Told = Record<string, string | undefined>;

const keyOf = (...parts: (string | number)[]) => parts.map((part) => String(part).padStart(2, '0')).join('-');

/**
 * What the words may mean in a year. The first numbers may also count the weeks of a month of `period`; that with its 4th,
 * as that of a year, is the first.
 */
function rangesIn({ day, month, quarter, week }: Told, year: number, period: DateRange): DateRange[] {
  if (week) {
    const firsts = [period.from, period.to].map((key) => `${key.slice(0, 7)}-04`);
    return [`${year}-01-04`, ...(Number(week) > 5 ? [] : firsts)].map(
      (first) => periodBounds('week', addDays(first, 7 * (Number(week) - 1)))!,
    );
  }
  const end = 3 * (QUARTERS.indexOf(quarter?.toLowerCase() ?? '') + 1 || Number(quarter));
  const [first, last] = quarter ? [end - 2, end] : [Number(month ?? 1), Number(month ?? 12)];
  if (first < 1 || last > 12) return [];
  return [{ from: keyOf(year, first, day ?? 1), to: keyOf(year, last, day ?? 31) }];
}

/** A title with the period of a report. What else tells of a later one is a plan. */
const TITLE = /^\P{L}*(?:báo cáo(?!\p{L})[^,;]*)?$/iu;

/** Whether a text tells of a period that was over before the one of the report began, or is the title of a later report. */
export function tellsOtherPeriod(text: string, period: DateRange): boolean {
  let rest = text.normalize('NFC').replace(/\s+/g, ' ').trim();
  if (!SIGNS.test(rest)) return false;
  const distanceOf = ({ to }: DateRange) => Math.abs(daysBetween(period.from, to));
  const own = Number(period.to.slice(0, 4));
  const told = TOLD.flatMap((pattern) => {
    const found = [...rest.matchAll(pattern)];
    if (found.length > 0) rest = rest.replace(pattern, '·');
    return found.flatMap(({ groups = {} }) => {
      const years = groups.year ? [Number(groups.year)] : [own - 1, own, own + 1];
      // Without a year the nearest is meant.
      return years
        .flatMap((year) => rangesIn(groups, year, period))
        .sort((one, other) => distanceOf(one) - distanceOf(other))
        .slice(0, 1);
    });
  });
  const isLater = told.length > 0 && told.every(({ from, to }) => from > period.to && from < to);
  return told.some(({ to }) => to < period.from) || (isLater && TITLE.test(rest));
}

/** Behind the number of a month, a quarter or a week: "THÁNG 11 - NĂM 2026", "11/2026" */
const NEXT_YEAR = String.raw` ?(?:[^\p{L}\d\s:] ?)?(?:năm:? ?)?(?<year>20\d\d)(?!\d| ?/)`;
const OF_YEAR = `(?:${NEXT_YEAR.replace('?<year>', '?:')})?`;
const SPAN = String.raw`(?:(?:từ|tuần) )?(?:ngày:? ?)?(?<!\d|\d{4}-)(?:${FIRST_DAY}|\d{1,2}) ?(?:[-–—]|đến(?: hết)?) ?(?:ngày:? ?)?${FIRST_DAY}`;

/** White space of any width is as good as one space. */
const spaced = (pattern: string) => RegExp(pattern.replaceAll(' ?', '\\s*').replaceAll(' ', '\\s+'), 'giu');

const DOTS = String.raw`(?:…|[._]{2})[.…_]*(?![.…_\d])`;
const OPEN_YEAR = String.raw`(?:20\d\d|(?:20\d?)?${DOTS})`;
const OPEN_DAY = `(?: ?ngày)?:? ?${DOTS}(?: ?(?:/|tháng) ?${DOTS})?(?: ?(?:/|năm) ?${OPEN_YEAR})?`;
const OPEN_SPAN = `${OPEN_DAY} ?(?:[-–—]|đến(?: hết)?)${OPEN_DAY}`;
/**
 * "THÁNG", and "Tháng báo cáo:", which stays where another period takes the blank. With a colon it begins a line or has a
 * year, or "Doanh thu tháng: ……" would get a figure.
 */
const behind = (unit: string) =>
  String.raw`(?:${unit} ?|(?<=^|\n|\s\s)${unit}: ?|${unit}: ?(?=${DOTS} ?(?:/|năm))|(?<=${unit} báo cáo: ?))`;

/** How forms leave room for a period. None begins at white space or within dots, so that long lines are read once. */
const OPEN = spaced(
  String.raw`(?=\p{L}|(?<![.…_])[.…_])(?:${[
    // "Từ ngày …/…/…… đến ngày …/…/……", "TUẦN …… (…/… - …/…/2026)"
    String.raw`(?<!\p{L})(?:tuần:? ?(?:thứ )?${DOTS}(?: ?[,:–-])?\x20?(?<gap>\s?\(?)(?:từ)?|từ)${OPEN_SPAN}`,
    // "THÁNG …… NĂM 20……", but not "Huế, ngày … tháng … năm ……"
    String.raw`(?<![\p{L}/]|\d ?)(?!(?=\p{L})(?<=ngày(?: \p{L}+){0,2}[^\p{L}/]*))(?:${behind('tháng')}(?<month>${DOTS})|${behind('quý')}(?<quarter>${DOTS})|${behind('tuần')}(?:thứ )?(?<week>${DOTS})(?:,? tháng (?:\d{1,2}|${DOTS}))?)(?: ?(?:[/-]|năm:?) ?${OPEN_YEAR})?(?! ?/)`,
    // "Kỳ báo cáo: ……", "Kỳ: ……", but not "Học kỳ: ……"
    String.raw`(?<=(?:(?<!\p{L}\x20)(?:kỳ|thời gian)|(?:kỳ|thời gian) báo cáo)(?: ?\([^()]*\))?: ?)(?:${OPEN_SPAN}|${OPEN_DAY})(?!\p{L})`,
  ].join('|')})`,
);

/** How reports say their own period. The second is for those that say nothing of the first kind. */
const OWN = [
  [
    SPAN,
    // "TUẦN 48 (23/11 - 29/11/2026)", "Tuần 3 tháng 12"
    String.raw`(?<!\p{L})tuần:? ?(?:thứ )?\d{1,2}(?!\d| ?[–-] ?\d)${OF_YEAR}(?:,? tháng \d{1,2}(?!\d)${OF_YEAR})?(?:[,:\x20]*(?<gap>\s?\(?)${SPAN})?`,
    // "THÁNG 11 NĂM 2026" and "Quý IV", but not "THÁNG 10, 11" or "từ tháng 3"
    String.raw`(?:(?<!ngày ?\d{1,2} ?|từ )tháng:? ?(?<month>0?[1-9]|1[0-2])(?!\d)|(?<!\p{L})qu[ýí]:? ?(?<quarter>iv|i{1,3}|[1-4])(?![\p{L}\d]))(?:${NEXT_YEAR}|(?! ?(?:(?:[/.,&+–-]|và|đến) ?)?(?:(?:tháng|quý) )?(?:\d|[iv]+(?!\p{L}))))`,
  ].join('|'),
  // "BÁO CÁO CÔNG VIỆC NGÀY 30/11/2026", "BÁO CÁO TỔNG KẾT NĂM 2026", but not "… THỰC HIỆN KẾ HOẠCH NĂM 2026"
  String.raw`(?<!\p{L})(?:ngày ${FIRST_DAY}|năm \d{4})$(?<=^\P{L}*báo cáo(?: (?:công việc|công tác|kết quả|tổng kết))* (?:ngày ${FIRST_DAY}|năm \d{4}))`,
].map(spaced);

const MAX_CAPTION = 20;

/**
 * The periods that a text says or leaves open. Its blanks count from the one behind "Kỳ báo cáo:" on, and without that only where
 * no period is told outside of brackets: "THÁNG …… (theo Kế hoạch quý I/2026)".
 */
function periodsIn(text: string): { found: RegExpExecArray[]; isOpen: boolean } {
  const blanks = [...text.matchAll(OPEN)];
  const named = blanks.findIndex(({ index }) =>
    /báo cáo:\s*$/iu.test(text.slice(Math.max(0, index - MAX_CAPTION), index)),
  );
  const besides = text.replace(OPEN, '·').replace(/\([^()]*\)/g, '·');
  if (named >= 0 || (blanks.length > 0 && OWN.every((pattern) => besides.search(pattern) < 0)))
    return { found: blanks.slice(Math.max(0, named)), isOpen: true };
  const told = OWN.map((pattern) => [...text.matchAll(pattern)]);
  return { found: told.find(({ length }) => length > 0) ?? [], isOpen: false };
}

/** "TỪ NGÀY …" among capitals, and "từ ngày …" within a sentence. */
function casedLike(old: string, words: string): string {
  if (/\p{L}{2}/u.test(old) && old === old.toUpperCase()) return words.toUpperCase();
  return /^\p{Ll}/u.test(old) ? words.charAt(0).toLowerCase() + words.slice(1) : words;
}

/** "Tháng......năm......" */
const BESIDE_WORD = /(?<=\p{L})(?=[.…_])|(?<=[.…_])(?=\p{L})/gu;
const LAST_YEAR = RegExp(`${OPEN_YEAR}$`);

/** "THÁNG 11 NĂM 2026", or "QUÝ …/20…", with another month or quarter, which ends in `last`. */
function retold(old: string, number: string, last: string, months: number): string {
  const [year = '', month] = last.split('-');
  const next = Number(month) / months;
  const isFigure = /\d/.test(number);
  const isRoman = months > 1 && !isFigure;
  const numeral = isRoman ? QUARTERS[next - 1]! : String(next).padStart(isFigure ? number.length : 2, '0');
  const said = number === number.toUpperCase() ? numeral.toUpperCase() : numeral;
  return old.replace(BESIDE_WORD, ' ').replace(number, said).replace(LAST_YEAR, year);
}

/** What the report's own period stands behind, where another is told first: "TỒN THÁNG 10, KẾT QUẢ THÁNG 11" */
const BEFORE_OWN = /(?:^|[\n,;:–-]|(?<!\p{L})và)\s*(?:kết quả|tình hình|kỳ (?:này|báo cáo))[^\d,;]*$/iu;
/** Between two periods of which the second says the first again, "THÁNG 11 (từ 01/11 đến 30/11)", but no wide gap. */
const IS_BESIDE = /^(?!\s\s)\P{L}*$/u;
const IN_BRACKETS = /\([^()]*$/;

/**
 * What changes in a text that says the period of an earlier report or has blanks for it, where `words` say the new one in
 * full. A whole month or quarter is said as the old one was, and so is the next one in "THÁNG 11, PHƯƠNG HƯỚNG THÁNG 12".
 */
export function periodChanges(text: string, words: string, { from, to }: DateRange) {
  const typed = text.normalize('NFC');
  const offsets = typedOffsets(text);
  const { found, isOpen } = periodsIn(typed);
  const [head, second] = found;
  // "THÁNG 11 VÀ 11 THÁNG ĐẦU NĂM"
  if (!head || (!isOpen && /\d\s+tháng(?!\s*\d)/iu.test(typed))) return [];
  const isBehindOther =
    second && !BEFORE_OWN.test(typed.slice(0, head.index)) && BEFORE_OWN.test(typed.slice(0, second.index));
  const own = isBehindOther ? second : head;
  const endOf = ({ 0: old, index }: RegExpExecArray) => index + old.length;
  const isSpan = ({ groups }: RegExpExecArray) => !(groups?.month ?? groups?.quarter ?? groups?.week);
  const again = found.find(
    (one) => one.index > own.index && isSpan(one) && IS_BESIDE.test(typed.slice(endOf(own), one.index)),
  );
  const change = (start: number, end: number, said: string) => ({
    start: offsets[start]!,
    end: offsets[end]!,
    text: said,
  });

  const unit = own.groups?.quarter ? 'quarter' : 'month';
  const months = unit === 'quarter' ? 3 : 1;
  const begin = monthOf(from);
  const isBegin = from === `${begin}-01` && (Number(begin.slice(5)) - 1) % months === 0;
  const last = shiftMonth(begin, months - 1);
  const ownNumber = own.groups?.[unit];
  if (!ownNumber || !isBegin || to !== monthBounds(last).to) {
    // "TUẦN 48, KẾ HOẠCH TUẦN 49": of two periods none changes, where one would stay as it was.
    const isOther = (one: RegExpExecArray) =>
      one !== own && one !== again && !IN_BRACKETS.test(typed.slice(0, one.index));
    if (!isOpen && found.some(isOther)) return [];
    const end = again ?? own;
    const gap = again ? typed.slice(endOf(own), again.index).replace(/^ /, '') : own.groups?.gap;
    const lead = gap ?? (typed[own.index - 1] === ':' ? ' ' : '');
    return [change(own.index, endOf(end), lead + casedLike(end[0], words))];
  }

  const numberOf = (told: string) => QUARTERS.indexOf(told.toLowerCase()) + 1 || Number(told);
  return found.flatMap((match) => {
    const { 0: old, index, groups = {} } = match;
    if (isSpan(match)) {
      return isOpen && match !== again ? [] : change(index, endOf(match), casedLike(old, words));
    }
    const number = groups[unit] ?? '…';
    // Not a number where a second blank may be for any month.
    const ahead = match === own ? 0 : (numberOf(number) - numberOf(ownNumber) + 12) % (12 / months);
    // "SO VỚI THÁNG 11/2025"
    const isOfOtherYear = ahead === 0 && groups.year !== own.groups?.year;
    if (!(ahead <= 1) || isOfOtherYear) return [];
    return change(index, endOf(match), retold(old, number, shiftMonth(last, ahead * months), months));
  });
}
