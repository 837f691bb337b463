import { normalizeSearchText } from '@qor/core/text';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadCell, ReadRow } from '@qor/office/tables/read-table';

/**
 * Tells the records of a list as offices keep it, most often people, from what else stands below its headings: names of
 * departments, subtotals and totals, and at the end the amount in words, the day and the signatures.
 *
 * A row that the list counts is a record. Any other is one as long as it looks like the others, and how much it must do
 * so depends on how much speaks against it: that the others are counted, or that an empty row stands before it.
 */

export const textOf = (cell: ReadCell | undefined) => (typeof cell === 'string' ? cell : (cell?.text ?? ''));

/** How many rows are no records, by the reason why. */
export interface LeftOut {
  hidden: number;
  totals: number;
  groups: number;
  below: number;
  /** Counted beforehand, and nobody stands in them yet. */
  blank: number;
  /** Further rows of a person whose number and name are merged over several. */
  further: number;
}

/** "Tổng kết" and "Cộng tác viên" add nothing up. */
const TOTAL =
  /^(?:tổng(?:\s+(?:cộng|số|tiền|lương|thu|chi|toàn|tháng|quý|năm|phòng|ban|bộ phận|khối|xưởng|phân xưởng|nhóm|tổ|đội|đơn vị|chi nhánh)(?!\p{L}).*|\s*[:(].*)?|cộng(?!\p{L})(?!\s+(?:tác|hòa|hoà|đồng|sinh|hưởng)).*|tong (?:cong|so)(?!\p{L}).*|cong:?|(?:grand )?total(?!\p{L}).*|.*\stotal)$/isu;
const GROUP =
  /^(?:phòng|ban|tổ|đội|bộ phận|khối|phân xưởng|xưởng|chi nhánh|nhóm|trung tâm|khoa|lớp|đơn vị|nhà máy|cửa hàng|[ivx]+[.)]|[a-h][.)])(?!\p{L})/iu;
/** How the lines below a table begin, and what stands above signatures. */
const CLOSING =
  /ngày[\s.…_\d]*tháng[\s.…_\d]*năm|^\(?(?:(?:số tiền )?(?:viết )?bằng chữ|(?:ghi chú|lưu ý)\s*:|(?:đã )?ký(?!\p{L})|người (?:lập|duyệt|kiểm|giao|nhận|đề nghị|phê)|lập (?:biểu|bảng)|đại diện|xác nhận|phê duyệt|[tk][mlt]\.)/iu;
/** Two of them stand above signatures; one alone may be the name of a department. */
const SIGNING =
  /^(?:(?:phụ trách )?kế toán(?: trưởng)?|(?:phó )?(?:tổng )?giám đốc|thủ (?:trưởng|quỹ|kho)(?: đơn vị)?|(?:phó )?hiệu trưởng|chủ tịch|(?:trưởng|phó) (?:phòng|ban|đơn vị|bộ phận).*|duyệt)$/iu;
const COUNTER = /^(?:stt|tt|so tt|so thu tu|no|#)\.?$/;
export const isCounterHeading = (heading: string) => COUNTER.test(normalizeSearchText(heading));
const COUNT = /^\d+(?:\.\d+)*[.)]?$/;
/** Departments are counted in other ways than people. */
const GROUP_COUNT = /^[ivxa-h]+[.)]?$/i;
/** "(3)", "B" or "(5)=(3)+(4)": some forms number their columns. */
const COLUMN_NUMBER = /^\(?(?:\d{1,2}|[a-z])\)?(?:\s*=.*)?$/iu;

type Content = 'figures' | 'words' | 'both' | null;

/** Figures stand for days as well. */
function contentOf(cell: ReadCell | undefined): Content {
  const text = textOf(cell);
  if (!/\p{L}/u.test(text)) return text === '' ? null : 'figures';
  return /\d/.test(text) ? 'both' : 'words';
}

const isAlike = (one: Content, other: Content) =>
  one !== null && (one === other || one === 'both' || other === 'both');

function mostCommon<Value>(values: readonly Value[]): Value | undefined {
  const counts = new Map<Value, number>();
  for (const value of values) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0];
}

function isColumnNumbers(texts: readonly string[]): boolean {
  const filled = texts.filter(Boolean);
  return new Set(filled).size > 1 && filled.every((text) => COLUMN_NUMBER.test(text));
}

/**
 * `rows` and the numbers of `hidden` ones stand below the headings. `asked` are the columns that the documents take
 * something from, in their order. Where `isChosen`, the user has picked the rows, and only what is surely no record is
 * left out.
 */
export function findRecords(
  rows: readonly ReadRow[],
  hidden: readonly number[],
  headings: readonly string[],
  asked: readonly number[],
  isChosen = false,
): { records: ReadRow[]; left: LeftOut } {
  const counter = headings.findIndex(isCounterHeading);
  const isCounted = ({ cells }: ReadRow) => counter >= 0 && COUNT.test(textOf(cells[counter]));
  const wordsIn = ({ cells }: ReadRow) => cells.map(textOf).filter((text) => /\p{L}/u.test(text));
  const sizeOf = ({ cells }: ReadRow) => cells.filter(textOf).length;

  // What records have in common shows in those that are counted, or else in the fullest rows.
  const counted = rows.filter((row) => isCounted(row) && wordsIn(row).length > 0);
  const fullest = Math.max(0, ...rows.map(sizeOf));
  const typical = counted.length > 0 ? counted : rows.filter((row) => sizeOf(row) * 2 >= fullest);
  const usual = headings.flatMap((heading, column) => {
    const contents = typical.flatMap(({ cells }) => contentOf(cells[column]) ?? []);
    const isUsual = heading !== '' && column !== counter && contents.length * 2 >= typical.length;
    return isUsual ? [{ column, content: mostCommon(contents)! }] : [];
  });
  const worded = usual.filter(({ content }) => content !== 'figures');
  /** Whether nothing stands in a row but amounts that suit: no name, no day and no code. */
  const holdsOnly = ({ cells }: ReadRow, suits: (amount: number) => boolean) =>
    worded.length > 0 &&
    cells.every((cell, column) => {
      const figure = column === counter ? null : readFigure(textOf(cell));
      return column === counter || textOf(cell) === '' || (figure !== null && suits(figure.value));
    });
  /** The column that names a record. */
  const name = asked.find((place) => worded.some(({ column }) => column === place)) ?? -1;
  const areGroups =
    typical.filter(({ cells }) => GROUP.test(textOf(cells[name]))).length * 2 > typical.length;

  const alikeIn = ({ cells }: ReadRow, columns: typeof usual) =>
    columns.filter(({ column, content }) => isAlike(contentOf(cells[column]), content)).length;

  const hasMostOf = (row: ReadRow, columns: typeof usual) => alikeIn(row, columns) * 2 > columns.length;
  const figures = usual.filter(({ content }) => content === 'figures');
  /** Signatures may fill columns of names, but none of figures. */
  const isFull = (row: ReadRow) => hasMostOf(row, usual) && hasMostOf(row, figures);

  function isLikeOthers(row: ReadRow, isApart: boolean): boolean {
    if (counted.length > 0) return hasMostOf(row, usual) && hasMostOf(row, worded);
    return isApart ? hasMostOf(row, usual) : usual.length < 3 || alikeIn(row, usual) > 1;
  }

  function isTotal(row: ReadRow): boolean {
    const label = textOf(row.cells.find(textOf));
    return TOTAL.test(label) ? [label, ''].includes(textOf(row.cells[name])) : holdsOnly(row, () => true);
  }

  function isGroup(row: ReadRow): boolean {
    if (counted.length > 0 && GROUP_COUNT.test(textOf(row.cells[counter]))) return true;
    const [title, ...others] = wordsIn(row);
    const isMerged = row.cells.some((cell, column) => cell === null && headings[column] !== '');
    // Where nothing but a name and amounts is known, a department with amounts is a record like the others.
    const isBare = sizeOf(row) === 1 || worded.length > 1;
    return others.length === 0 && (isMerged || (isBare && !areGroups && GROUP.test(title ?? '')));
  }

  function isClosing({ cells }: ReadRow): boolean {
    const texts = cells.map(textOf).filter(Boolean);
    const isTitle = (text: string) => CLOSING.test(text) || SIGNING.test(text);
    return texts.every(isTitle) && (texts.length > 1 || CLOSING.test(texts[0]!));
  }

  const isSameAs = (above: ReadRow | undefined, { cells }: ReadRow) =>
    above !== undefined &&
    [counter, name].every((place) => place >= 0 && textOf(cells[place]) === textOf(above.cells[place]));

  const filled = new Set([...hidden, ...rows.map(({ number }) => number)]);
  let isClosed = false;
  const kinds = rows.map((row, index): 'record' | 'unlike' | keyof LeftOut => {
    const texts = row.cells.map(textOf);
    if (!texts.some(Boolean)) return 'record';
    if (texts.every((text, column) => text === '' || text === headings[column])) {
      isClosed = false;
      return 'groups';
    }
    if (index === 0 && isColumnNumbers(texts)) return 'groups';
    if (isCounted(row)) {
      if (holdsOnly(row, (amount) => amount === 0)) return 'blank';
      return isSameAs(rows[index - 1], row) ? 'further' : 'record';
    }
    if (isTotal(row)) return 'totals';
    isClosed ||= index > 0 && isClosing(row);
    if (isClosed && !isFull(row)) return 'below';
    if (isGroup(row)) return 'groups';
    return isChosen || isLikeOthers(row, index > 0 && !filled.has(row.number - 1)) ? 'record' : 'unlike';
  });

  // Little more than a name may be all that is known of somebody, or name a department. A list with departments begins
  // with one.
  const start = rows.findIndex((_, index) => index > 0 || !isColumnNumbers(rows[0]!.cells.map(textOf)));
  const isGrouped = counted.length > 0 || ['groups', 'unlike'].includes(kinds[start] ?? '');
  const left: LeftOut = { hidden: 0, totals: 0, groups: 0, below: 0, blank: 0, further: 0 };
  let last = kinds.lastIndexOf('record');
  const records = rows.filter((row, index) => {
    let kind = kinds[index]!;
    if (kind === 'unlike') {
      const isAmong = index < last || (index === last + 1 && filled.has(row.number - 1));
      const isPerson = !isGrouped || (counted.length === 0 && alikeIn(row, usual) > 1);
      kind = index < last ? 'groups' : 'below';
      if (isAmong && isPerson && textOf(row.cells[name])) kind = 'record';
    }
    if (kind === 'record') last = Math.max(last, index);
    else left[kind] += 1;
    return kind === 'record';
  });
  const end = rows[last + 1]?.number ?? Number.POSITIVE_INFINITY;
  left.hidden = hidden.filter((number) => number < end).length;
  return { records, left };
}
