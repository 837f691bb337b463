import { isCounterHeading, SURE_TOTAL, TOTAL } from '@qor/core/report-suggestions';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadCell, ReadRow } from '@qor/office/tables/read-table';
import { isWholeName, titleOf } from './list-titles';

/**
 * Tells the records of a list, most often people, from what else stands below its headings. A row too many is seen by
 * everybody, and somebody who gets no document by nobody: who may be somebody and is left out is named.
 */

/** Some programs write every accent as a sign of its own. */
export const textOf = (cell: ReadCell | undefined) =>
  (typeof cell === 'string' ? cell : (cell?.text ?? '')).normalize('NFC');

const FAMILIES =
  'Nguyễn|Trần|Lê|Phạm|Huỳnh|Hoàng|Phan|Vũ|Võ|Đặng|Bùi|Đỗ|Hồ(?! Chí Minh)|Ngô|Dương|Lý|Đinh|Đào|Đoàn|Trịnh|Trương|Mai|Lại|Tạ|Phùng|Tống|Lương|Lưu|Châu|Quách|Vương|Tô|Tăng|Kiều|Chu|Từ|Thạch|Danh|Tôn|Triệu|Nông|Lò|Vàng|Giàng|Sùng|Quàng';
const ADDRESSES = 'Ông|Bà|Anh|Chị|Cô|Chú|Bác|Em|Thầy|Cháu|Cụ|Bé';
/** How lists head people: "Thầy cô bộ môn", "Đoàn viên thanh niên", "DANH SÁCH HỘ NGHÈO", "ANH CHỊ", but not "Anh chị Khánh" */
const HEADS_PEOPLE = [
  new RegExp(`^(?:${ADDRESSES}|Đoàn)(?: \\p{Ll}+)+$`, 'u'),
  new RegExp(`^(?:danh sách.*|đoàn viên|(?:${ADDRESSES})(?: (?:bà|chị|em|mẹ|con|cô|giáo))+)$`, 'iu'),
];
export const headsPeople = (text: string) => HEADS_PEOPLE.some((pattern) => pattern.test(text));
const GROUPS =
  'phòng|ban|tổ|đội|bộ phận|khối|xưởng|phân xưởng|chi nhánh|nhóm|khoa|đơn vị|khu vực|khu phố|thôn|ấp|xóm|bản|buôn|lớp|bàn(?=\\s\\d)|ca|kíp|đợt|chi (?:bộ|hội|đoàn)';
const GROUP = new RegExp(`^(?:${GROUPS})\\s`, 'iu');
/** "Trần Thị Hương" and "Chị Hương", but not "Tổ Văn phòng". Provinces begin like some families, but have two words. */
const PERSON = new RegExp(
  `^(?:(?:${FAMILIES}|${ADDRESSES})(?: \\p{L}\\S*){1,5}|(?:Cao|Hà|Kim|La|Lâm|Ma|Thái)(?: \\p{L}\\S*){2,5}|\\p{L}\\S* (?:Thị|Văn(?! phòng))(?: \\p{L}\\S*){0,3})$`,
  'iu',
);
const isPerson = (text: string) => PERSON.test(text) && !GROUP.test(text);

/** "Thảo", "H'Hen Niê" and "Ninh Thị Thoa", but also "Nam", below which the men may stand. */
const CALLED = /^\p{Lu}['’\p{Ll}]*(?: ?\p{Lu}\p{Ll}*)*$/u;
const mayBePerson = (text: string) => isPerson(text) || (CALLED.test(text) && !GROUP.test(text));

/** Most are written like names, as places are, too, and a third are surely somebody's. */
export function arePeople(cells: readonly (ReadCell | undefined)[]): boolean {
  const texts = cells.map(textOf).filter(Boolean);
  const sure = texts.filter(isPerson);
  const possible = texts.filter((text) => isPerson(text) || CALLED.test(text));
  return 3 * sure.length >= texts.length && 2 * possible.length > texts.length;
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

/** Where nobody stands yet. */
const VACANT = /^\(?(?:(?:còn|để|bỏ|phòng) )?(?:trống|khuyết)\)?$/iu;
export const SIGNER = /^\(?(?:người (?:lập|đề nghị)|lập (?:biểu|bảng))/iu;
/** The day above those who sign, and what stands below it. */
export const SIGNING = new RegExp(
  String.raw`ngày[\s.…_\d]*tháng[\s.…_\d]*năm|^\(?ký(?!\p{L})|${SIGNER.source}|(?<!\p{L})duyệt$`,
  'iu',
);

/** Not "Nam: 12" or "Nộp trước ngày 5/9". */
const NAME = /^[^:\d]+$/;

type Reason = Exclude<keyof LeftOut, 'hidden' | 'others'>;
/** Who may be somebody of the list, and is left out. */
export interface Named {
  reason: Reason;
  name: string;
}

/** "5A" and "500.000 đ", but not "12 Lê Lợi". */
const isFigure = (text: string) => /^\d/.test(text) && !/\p{L}{2}/u.test(text);

/** The rows that have a number. Where nothing else numbers the records, "NV001" and "I" do, if most have one. */
function countedRows(rows: readonly ReadRow[], counter: number): ReadonlySet<ReadRow> {
  const marked = rows.filter(({ cells }) => textOf(cells[counter]));
  const numbered = marked.filter(({ cells }) => COUNT.test(textOf(cells[counter])));
  return new Set(numbered.length > 0 || 2 * marked.length <= rows.length ? numbered : marked);
}

/** Tells which rows fill most of the cells that at least half of `rows` fill, and figures where most have figures. */
function fullness(rows: readonly ReadRow[], counter: number): (row: ReadRow) => boolean {
  const width = Math.max(0, ...rows.map(({ cells }) => cells.length));
  const usual = Array.from({ length: width }, (_, place) => place).flatMap((place) => {
    const texts = rows.map(({ cells }) => textOf(cells[place])).filter(Boolean);
    const holdsFigures = 2 * texts.filter(isFigure).length >= texts.length;
    return place !== counter && 2 * texts.length >= rows.length ? [{ place, holdsFigures }] : [];
  });
  return ({ cells }) => {
    const filled = usual.filter(({ place, holdsFigures }) => {
      const text = textOf(cells[place]);
      return text !== '' && (holdsFigures ? /^\d/.test(text) : !isFigure(text));
    });
    return 2 * filled.length > usual.length;
  };
}

/** "Tổng cộng | 12 | 4.500.000" */
export function isSureTotal(texts: readonly string[]): boolean {
  const words = texts.filter((text) => text && readFigure(text) === null);
  return words.length === 1 && SURE_TOTAL.test(words[0]!);
}

/**
 * `rows` stand below the headings, `hidden` are the rows that nobody sees, and `places` the columns of the names.
 *
 * 1. What has a number is a record, and where none has one, what fills the usual cells.
 * 2. Among people others are, too: who stands between these, came late and follows at once, or fills the usual cells.
 * 3. Below them the list ends at a line with a colon, at the posts of those who sign, or at the headings of another table.
 */
export function findRecords(
  rows: readonly ReadRow[],
  headings: readonly string[],
  hidden: ReadonlySet<number>,
  places: readonly number[] | undefined,
): { records: ReadRow[]; left: Record<Reason, number>; named: Named[] } {
  const counter = headings.findIndex(isCounterHeading);
  const nameAt = places ?? [headings.findIndex((heading, place) => heading !== '' && place !== counter)];
  const nameOf = ({ cells }: ReadRow) => nameAt.flatMap((place) => textOf(cells[place]) || []).join(' ');
  const textsOf = ({ cells }: ReadRow) =>
    cells.map(textOf).filter((text, place) => text && place !== counter);
  function isApart(index: number): boolean {
    let above = rows[index]!.number - 1;
    while (hidden.has(above)) above -= 1;
    return index > 0 && above > rows[index - 1]!.number;
  }

  const counted = countedRows(rows, counter);
  const isNumbered = counted.size > 0;
  const gap = rows.findIndex((_, index) => isApart(index));
  const isFull = fullness(isNumbered ? [...counted] : rows.slice(0, gap < 0 ? undefined : gap), counter);
  const sure = isNumbered ? counted : new Set(rows.filter(isFull));

  const names = [...sure].map(nameOf);
  const areWhole = arePeople(names);
  const hasPeople = areWhole || (isWholeName(titleOf(headings[nameAt[0]!] ?? '')) && names.some(mayBePerson));
  const isSomebody = (row: ReadRow) => hasPeople && (areWhole ? isPerson : mayBePerson)(nameOf(row));

  /** "Thủ quỹ | Kế toán trưởng | Giám đốc" may sign, or head another table. */
  function areTitles(row: ReadRow): boolean {
    const texts = textsOf(row);
    return texts.length > 1 && !texts.some((text) => mayBePerson(text) || /\d/.test(text));
  }
  const likely = rows.filter((row) => {
    if (!counted.has(row))
      return isFull(row) && (hasPeople ? isSomebody(row) : !isNumbered || !areTitles(row));
    return !hasPeople || mayBePerson(nameOf(row));
  });
  // Without a number the last may be whoever signs.
  const known = likely.at(counted.has(likely.at(-1)!) ? -1 : -2) ?? likely[0];
  function firstBelow(isOne: (row: ReadRow) => boolean): number {
    const start = known ? rows.indexOf(known) + 1 : 0;
    const found = rows.findIndex(
      (row, index) => index >= start && !counted.has(row) && !(isFull(row) && isSomebody(row)) && isOne(row),
    );
    return found < 0 ? rows.length : found;
  }
  const noted = firstBelow(({ cells }) => cells.some((cell) => textOf(cell).endsWith(':')));
  const signed = firstBelow(
    (row) =>
      ((hasPeople || isNumbered) && areTitles(row)) || row.cells.some((cell) => SIGNING.test(textOf(cell))),
  );
  const end = Math.min(noted, signed);
  let last = rows.findLastIndex((row, index) => index < end && sure.has(row));
  while (last + 1 < end && isSomebody(rows[last + 1]!) && !isApart(last + 1)) last += 1;

  function isRecord(row: ReadRow, index: number): boolean {
    const name = nameOf(row);
    const isMerged = row.cells[nameAt.at(-1)! + 1] === null;
    if (name.endsWith(':') || isMerged) return false;
    if (isSomebody(row)) return index <= last || isFull(row);
    if (!isFull(row) || textOf(row.cells[counter])) return false;
    // "Tổ 1" stands between people, but "Ban Chấp hành Đoàn xã" among them.
    return !hasPeople || (isNumbered ? mayBePerson(name) : !GROUP.test(name) || !/\d/.test(name));
  }

  function reasonOf(row: ReadRow, index: number): Reason | null {
    const texts = textsOf(row);
    const words = texts.filter((text) => readFigure(text) === null);
    const [label = ''] = words;
    if (VACANT.test(nameOf(row))) return 'blank';
    if (isSureTotal(texts)) return 'totals';
    if (index >= end) return 'below';
    if (counted.has(row)) return texts.every((text) => readFigure(text)?.value === 0) ? 'blank' : null;
    const isSum = texts.length > 0 && words.length === 0 && nameOf(row) === '';
    const isTotal = TOTAL.test(label) && !/^tổng công ty/i.test(label);
    if (isSum || (isTotal && (isNumbered || hasPeople) && !isSomebody(row))) return 'totals';
    if (isRecord(row, index)) return null;
    return index > last ? 'below' : 'groups';
  }

  const left = { totals: 0, groups: 0, below: 0, blank: 0 };
  const named: Named[] = [];
  const records = rows.filter((row, index) => {
    const reason = reasonOf(row, index);
    if (reason === null) return true;
    left[reason] += 1;
    const name = nameOf(row);
    const mayBeOne = isFull(row)
      ? name !== '' && !name.includes(':')
      : index < signed && NAME.test(name) && !GROUP.test(name);
    if (mayBeOne && (reason === 'groups' || reason === 'below')) named.push({ reason, name });
    return false;
  });
  return { records, left, named };
}
