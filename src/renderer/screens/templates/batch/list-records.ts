import { isCounterHeading, SURE_TOTAL, TOTAL } from '@qor/core/report-suggestions';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadCell, ReadRow } from '@qor/office/tables/read-table';

/**
 * Tells the records of a list, most often people, from what else stands below its headings. A row too many is seen by
 * everybody, and somebody who gets no document by nobody: what isn't surely something else is a record.
 */

/** Some programs write every accent as a sign of its own. */
export const textOf = (cell: ReadCell | undefined) =>
  (typeof cell === 'string' ? cell : (cell?.text ?? '')).normalize('NFC');

const FAMILIES =
  'Nguyễn|Trần|Lê|Phạm|Huỳnh|Hoàng|Phan|Vũ|Võ|Đặng|Bùi|Đỗ|Hồ(?! Chí Minh)|Ngô|Dương|Lý|Đinh|Đào|Đoàn|Trịnh|Trương|Mai|Lại|Tạ|Phùng|Tống|Lương|Lưu|Châu|Quách|Vương|Tô|Tăng|Kiều|Chu|Từ|Thạch|Danh|Tôn|Triệu|Nông|Lò|Vàng|Giàng|Sùng|Quàng';
const ADDRESSES = 'Ông|Bà|Anh|Chị|Cô|Chú|Bác|Em|Thầy|Cháu|Cụ|Bé';
/** "Trần Thị Hương" and "Chị Hương". Provinces begin like some families, but have two words. */
const PERSON = new RegExp(
  `^(?:(?:${FAMILIES}|${ADDRESSES})(?: \\p{L}\\S*){1,5}|(?:Cao|Hà|Kim|La|Lâm|Ma|Thái)(?: \\p{L}\\S*){2,5}|\\p{L}\\S* (?:Thị|Văn)(?: \\p{L}\\S*){0,3})$`,
  'iu',
);
const isPerson = (text: string) => PERSON.test(text);

/** "Thảo", "H'Hen Niê" and "Ninh Thị Thoa", but also "Nam", below which the men may stand. */
const CALLED = /^\p{Lu}['’\p{Ll}]*(?: ?\p{Lu}\p{Ll}*)*$/u;
const mayBePerson = (text: string) => isPerson(text) || CALLED.test(text);

/** Most are written like names, as places are, too, and a third are surely somebody's. */
export function arePeople(cells: readonly (ReadCell | undefined)[]): boolean {
  const texts = cells.map(textOf).filter(Boolean);
  const [sure, possible] = [isPerson, mayBePerson].map((isOne) => texts.filter(isOne).length);
  return 3 * sure! >= texts.length && 2 * possible! > texts.length;
}

function areNames({ cells }: ReadRow): boolean {
  const texts = cells.map(textOf).filter(Boolean);
  return texts.length > 1 && texts.every(isPerson);
}

/** How many rows are no records, by the reason why. */
export interface LeftOut {
  hidden: number;
  totals: number;
  groups: number;
  below: number;
  /** Numbered beforehand, and nobody stands in them yet. */
  blank: number;
  /** In lists of something else. */
  others: number;
}

const COUNT = /^\d+(?:\.\d+)*[.)]?$/;
const LETTER = /^(?:[IVXLC]+|\p{Lu})[.)]?$/u;

const GROUPS =
  'phòng|ban|tổ|đội|bộ phận|khối|xưởng|phân xưởng|chi nhánh|nhóm|khoa|đơn vị|khu vực|khu phố|thôn|ấp|xóm|bản|buôn|lớp|bàn(?=\\s\\d)|ca|kíp|đợt|chi (?:bộ|hội|đoàn)';
const GROUP = new RegExp(`^(?:${GROUPS})\\s`, 'iu');
const OF_GROUPS = new RegExp(`(?<!\\p{L})(?:${GROUPS})(?!\\p{L})`, 'iu');

/** Of a group, where records have no numbers: "Cộng Hòa" and "Cộng tác viên" may be some. */
const SUBTOTALS = [/^Cộng (?!tác|đồng)\p{Ll}/u, new RegExp(`^tổng (?:${GROUPS})(?!\\p{L})`, 'iu')];
/** An average, a count, or a sum that goes on from page to page. "Trung Bình" is somebody. */
const OTHER_TOTAL =
  /^(?:Trung bình|TRUNG BÌNH|Bình quân|BÌNH QUÂN|S[ốĩ] (?:dòng|người|lượng|số)|(?:Mang|MANG|Chuyển|CHUYỂN) (?:sang|SANG|trang|TRANG)|(?:Trang|TRANG) (?:trước|TRƯỚC)|Lũy kế|LŨY KẾ)(?!\p{L})/u;
/** Where nobody stands yet. */
const VACANT = /^\(?(?:(?:còn|để|bỏ|phòng) )?(?:trống|khuyết)\)?$/iu;
/** What ends a table: the amount in words and notes, then the day and who signs. */
const NOTES = /^\(?(?:(?:số tiền )?(?:viết )?bằng chữ|(?:ghi chú|lưu ý|tổng hợp|thống kê|trong đó)\s*:)/iu;
const ENDING =
  /ngày[\s.…_\d]*tháng[\s.…_\d]*năm|^\(?(?:ký(?!\p{L})|người (?:lập|duyệt|đề nghị)|lập (?:biểu|bảng))/iu;

/** Who signs above a name: whoever stands there is nobody of the list. */
const SIGNER =
  'chủ (?:tọa|trì)|thư ký|thủ quỹ|đại diện|xác nhận|người (?:lập|chi|giao|liên hệ|phát|kiểm|duyệt|viết|tổng hợp|báo cáo|phụ trách|(?:thu|nhận) tiền)';
const SIGNERS = new RegExp(`^(?:${SIGNER})(?!\\p{L})`, 'iu');
/** Who else signs, where nobody of whom most is known follows: it may also be a group, or a post. */
const SIGNING = new RegExp(
  `^(?:${SIGNER}|kế toán|(?:phó |tổng )*giám đốc|thủ (?:trưởng|kho)|(?:\\S+ )?trưởng|bí thư|chủ (?:tịch|nhiệm)|(?:phê )?duyệt|giáo viên|giám (?:khảo|thị)|cán bộ|lãnh đạo)(?!\\p{L})`,
  'iu',
);
/** Whoever stands below such a line belongs to the list, also where only the name is known. */
const JOINING =
  /^(?:khách|đại biểu|thành viên|(?:danh sách |đăng ký )?(?:bổ sung|thêm)|dự (?:bị|thính|phòng)|thử việc|thời vụ|học việc|tình nguyện viên|cộng tác viên)(?!\p{L})/iu;

/** What a table has above its figures that counts the people of a list. */
const COUNTED = /^(?:s[ốĩ] (?:lượng|người|hs|học sinh|nhân viên)|sl|t[ỉỷ] lệ)(?!\p{L})[^:\d]*$/iu;
/** What stands beside the name of a group: "Sĩ số: 32", "Tổ trưởng: Nguyễn Văn Nam", "(5 người)". */
const ABOUT_GROUP = /:\s*\S|^\(|^\d+\s*\p{L}/u;

/** Not "Nam: 12" or "Nộp trước ngày 5/9". */
const NAME = /^[^:\d]+$/;

type Reason = Exclude<keyof LeftOut, 'hidden' | 'others'>;
/** Who may be somebody of the list, and is left out. */
export interface Named {
  reason: Reason;
  name: string;
}

const startsWithDigit = (text: string) => /^\d/.test(text);

interface UsualCell {
  place: number;
  isFigure: boolean;
}

/** The cells that at least half of the rows fill beside their numbers, and whether most of them do so with figures. */
function usualCells(rows: readonly ReadRow[], counter: number): UsualCell[] {
  const width = Math.max(0, ...rows.map(({ cells }) => cells.length));
  return Array.from({ length: width }, (_, place) => place).flatMap((place) => {
    const texts = rows.map(({ cells }) => textOf(cells[place])).filter(Boolean);
    const isFigure = 2 * texts.filter(startsWithDigit).length > texts.length;
    return place !== counter && 2 * texts.length >= rows.length ? [{ place, isFigure }] : [];
  });
}

function fillsMost({ cells }: ReadRow, usual: readonly UsualCell[]): boolean {
  const filled = usual.filter(({ place, isFigure }) => {
    const text = textOf(cells[place]);
    return text !== '' && startsWithDigit(text) === isFigure;
  });
  return 2 * filled.length > usual.length;
}

/**
 * Where a list is over: at the headings of another table, at two who sign, or at a line that ends in a colon. People may
 * follow such a line, too: those whose numbers go on, or of whom most is known. `counts` are the numbers of the rows, as far
 * as they have one.
 */
function endOf(
  rows: readonly ReadRow[],
  counts: readonly (number | undefined)[],
  usual: readonly UsualCell[],
): number {
  const end = rows.findIndex(({ cells }, index) => {
    if (index === 0 || counts[index]) return false;
    const texts = cells.map(textOf).filter(Boolean);
    const [first = ''] = texts;
    const isLine = texts.length === 1 && (first.endsWith(':') || SIGNING.test(first)) && !GROUP.test(first);
    const isHeading = texts.length > 1 && texts.some((text) => COUNTED.test(text));
    if (!isLine && !isHeading) return false;

    const next = counts.slice(index).find(Boolean);
    if (next && next === counts.slice(0, index).findLast(Boolean)! + 1) return false;
    if (isHeading || (next && NOTES.test(first))) return true;
    // One person may sign there, but several are a group: "Thư ký:", "Thành viên:".
    if (SIGNERS.test(first) && rows.length <= index + 2) return true;
    if (JOINING.test(first)) return false;
    return !rows.slice(index).some((row) => fillsMost(row, usual));
  });
  return end < 0 ? rows.length : end;
}

/**
 * `rows` stand below the headings. The last that has a number, or where none has one fills the same cells as the first,
 * is surely a record. Below it somebody who came late follows at once, or fills those cells: signatures stand behind an
 * empty row or a total, and fill others. `hidden` are the rows that nobody sees, and `nameAt` is the column of the names.
 */
export function findRecords(
  rows: readonly ReadRow[],
  headings: readonly string[],
  hidden: ReadonlySet<number>,
  nameAt: number | undefined,
  counts = COUNT,
): { records: ReadRow[]; left: Record<Reason, number>; named: Named[] } {
  const counter = headings.findIndex(isCounterHeading);
  const first = headings.findIndex((heading, place) => heading !== '' && place !== counter);
  const isCounted = ({ cells }: ReadRow) => counts.test(textOf(cells[counter]));
  const isNumbered = rows.some(isCounted);
  function isApart({ number }: ReadRow, index: number): boolean {
    let above = number - 1;
    while (hidden.has(above)) above -= 1;
    return index > 0 && above > rows[index - 1]!.number;
  }
  const gap = rows.findIndex(isApart);
  const usual = usualCells(gap > 0 ? rows.slice(0, gap) : rows, counter);
  /** Two names and nothing else are signatures, unless the list is one of couples. */
  const isFull = (row: ReadRow) => fillsMost(row, usual) && (!areNames(row) || areNames(rows[0]!));
  const numbers = rows.map((row) =>
    isCounted(row) ? Number.parseInt(textOf(row.cells[counter]), 10) : undefined,
  );
  const end = endOf(rows, numbers, usual);
  const last = rows.slice(0, end).findLastIndex((row) => (isNumbered ? isCounted(row) : isFull(row)));
  /** As flats and rooms are. */
  const areNamedByFigures = rows.some(
    (row) => isCounted(row) && readFigure(textOf(row.cells[first])) !== null,
  );
  const hasPeople = arePeople(rows.filter(isFull).map(({ cells }) => cells[nameAt ?? first]));
  let [isBelow, isNoted, isSigned] = [false, false, false];
  const named: Named[] = [];

  function reasonOf(row: ReadRow, index: number): Reason | null {
    const { cells } = row;
    const texts = cells.map(textOf);
    const count = texts[counter] ?? '';
    const name = texts[nameAt ?? first] ?? '';
    if (VACANT.test(name)) return 'blank';
    if (isCounted(row) && index < end) {
      const own = texts.filter((text, place) => text !== '' && place !== counter);
      return own.every((text) => readFigure(text)?.value === 0) ? 'blank' : null;
    }

    // Long lists repeat their headings on every page.
    if (texts.every((text, place) => text === '' || text === headings[place])) return 'groups';
    const begin = texts.find((text, place) => text && place !== counter) ?? '';
    const isAboutGroup = (text: string) => text !== begin && GROUP.test(begin) && ABOUT_GROUP.test(text);
    const filled = texts.filter((text) => text && !isAboutGroup(text));
    const words = filled.filter((text) => readFigure(text) === null);
    const [label = ''] = words;
    const isNamed = label !== '' || (texts[first] && (!isNumbered || areNamedByFigures));
    const isSure = words.length === 1 && [SURE_TOTAL, ...SUBTOTALS].some((total) => total.test(label));
    const areTold = isNumbered || (hasPeople && !mayBePerson(label));
    const isTotal = !isNamed || OTHER_TOTAL.test(label) || (areTold ? TOTAL.test(label) : isSure);
    isBelow ||= isTotal ? index >= last : index > last && isApart(row, index);
    if (isTotal) return 'totals';
    if (label === '') return index >= end ? 'below' : hasPeople ? 'blank' : null;

    // Who signs below a table has no figures there.
    const hasFigures = filled.some(startsWithDigit);
    isNoted ||= NOTES.test(label);
    isSigned ||= ENDING.test(label) || (words.length > 1 && words.every((text) => SIGNING.test(text)));
    isBelow &&= !isFull(row) || (isNumbered && !hasFigures);
    if (isBelow || index >= end || ((isNoted || isSigned) && !hasFigures)) {
      if (!isSigned && index !== end && NAME.test(name) && !SIGNING.test(name))
        named.push({ reason: 'below', name });
      return 'below';
    }

    // "Nam" and "I. Khối văn phòng" between people, and "Danh sách gồm có 05 người" below them.
    if (hasPeople && isPerson(name) && !areNames(row)) return null;
    if (hasPeople && !(isFull(row) && (mayBePerson(name) || filled.length > 2))) {
      if (isFull(row) || mayBePerson(name)) named.push({ reason: 'groups', name });
      // Who signs below them is named by a post.
      isBelow ||= index > last && !JOINING.test(label);
      return 'groups';
    }
    // Where nothing else numbers the records, "NV001" does.
    if (/^\p{Lu}/u.test(count) && (isNumbered || !/\d/.test(count))) return 'groups';
    if (words.length > 1) return null;
    const place = texts.indexOf(label);
    const isMerged = cells[headings.findIndex((heading, index) => index > place && heading !== '')] === null;
    const isAlone = filled.length === 1;
    const isNamedSo = label.endsWith(':') || (GROUP.test(label) && !OF_GROUPS.test(headings[place] ?? ''));
    const isLate = index > last && place === nameAt && NAME.test(label);
    const isGroup = isNumbered ? isNamedSo || (isAlone && !isLate) : isAlone && isNamedSo;
    return isMerged || isGroup ? 'groups' : null;
  }

  const left = { totals: 0, groups: 0, below: 0, blank: 0 };
  const records = rows.filter((row, index) => {
    const reason = reasonOf(row, index);
    if (reason) left[reason] += 1;
    return reason === null;
  });
  // Above people without numbers, I, II and III are groups.
  const lettered = rows.filter(({ cells }) => LETTER.test(textOf(cells[counter])));
  const areLettered = !isNumbered && lettered.length > records.length;
  return areLettered ? findRecords(rows, headings, hidden, nameAt, LETTER) : { records, left, named };
}
