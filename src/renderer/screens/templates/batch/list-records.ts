import { SURE_TOTAL, TOTAL } from '@qor/core/report-suggestions';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadCell, ReadRow } from '@qor/office/tables/read-table';

/**
 * Tells the records of a list, most often people, from what else stands below its headings. A row too many is seen by
 * everybody, and somebody who gets no document by nobody: what isn't surely something else is a record.
 */

/** Some programs write every accent as a sign of its own. */
export const textOf = (cell: ReadCell | undefined) =>
  (typeof cell === 'string' ? cell : (cell?.text ?? '')).normalize('NFC');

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

/** "Nợ" is no "No". */
const COUNTER = /^(?:stt|tt|s[ốo]\s+tt|s[ốo]\s+th[ứu]\s+t[ựu]|no|#)\.?$/i;
export const isCounterHeading = (heading: string) => COUNTER.test(heading.trim());
const COUNT = /^\d+(?:\.\d+)*[.)]?$/;
const LETTER = /^(?:[IVXLC]+|\p{Lu})[.)]?$/u;

const GROUPS =
  'phòng|ban|tổ|đội|bộ phận|khối|xưởng|phân xưởng|chi nhánh|nhóm|khoa|đơn vị|khu vực|thôn|ấp|xóm|lớp';
const GROUP = new RegExp(`^(?:${GROUPS})\\s`, 'iu');
const OF_GROUPS = new RegExp(`(?<!\\p{L})(?:${GROUPS})(?!\\p{L})`, 'iu');

/** Of a group, where records have no numbers: "Cộng Hòa" and "Cộng tác viên" may be some. */
const SUBTOTALS = [/^Cộng (?!tác|đồng)\p{Ll}/u, new RegExp(`^tổng (?:${GROUPS})(?!\\p{L})`, 'iu')];
/** What ends a table: the amount in words, a note, the day and who signs. */
const ENDING =
  /ngày[\s.…_\d]*tháng[\s.…_\d]*năm|^\(?(?:(?:số tiền )?(?:viết )?bằng chữ|(?:ghi chú|lưu ý)\s*:|ký(?!\p{L})|người (?:lập|duyệt|đề nghị)|lập (?:biểu|bảng))/iu;
/** Who else signs. Without the above, two of them below an empty row end a table: one may be a department or a post. */
const SIGNING =
  /^(?:kế toán|(?:phó |tổng )*giám đốc|thủ (?:trưởng|quỹ|kho)|(?:hiệu )?trưởng|cán bộ|lãnh đạo)(?!\p{L})/iu;

type Reason = Exclude<keyof LeftOut, 'hidden' | 'others'>;

/** `rows` stand below the headings. */
export function findRecords(
  rows: readonly ReadRow[],
  headings: readonly string[],
  counts = COUNT,
): { records: ReadRow[]; left: Record<Reason, number> } {
  const counter = headings.findIndex(isCounterHeading);
  const first = headings.findIndex((heading, place) => heading !== '' && place !== counter);
  const numbered = rows.filter(({ cells }) => counts.test(textOf(cells[counter])));
  const isNumbered = numbered.length > 0;
  /** As flats and rooms are. */
  const areNamedByFigures = numbered.some(({ cells }) => readFigure(textOf(cells[first])) !== null);
  let isEnded = false;

  function reasonOf({ cells, number }: ReadRow, index: number): Reason | null {
    const texts = cells.map(textOf);
    const count = texts[counter] ?? '';
    if (counts.test(count)) {
      const others = texts.filter((text, place) => text !== '' && place !== counter);
      return others.every((text) => readFigure(text)?.value === 0) ? 'blank' : null;
    }

    // Long lists repeat their headings on every page.
    if (texts.every((text, place) => text === '' || text === headings[place])) return 'groups';
    const filled = texts.filter(Boolean);
    const words = filled.filter((text) => readFigure(text) === null);
    const [label] = words;
    if (label === undefined) return texts[first] && (!isNumbered || areNamedByFigures) ? null : 'totals';
    const isSure = words.length === 1 && [SURE_TOTAL, ...SUBTOTALS].some((total) => total.test(label));
    if (isNumbered ? TOTAL.test(label) : isSure) return 'totals';

    const isApart = index > 0 && number > rows[index - 1]!.number + 1;
    isEnded ||=
      words.every((text) => ENDING.test(text) || SIGNING.test(text)) &&
      (words.some((text) => ENDING.test(text)) || (isApart && words.length > 1));
    // Who signs below a table has no figures there.
    if (isEnded && !filled.some((text) => /^\d/.test(text))) return 'below';

    // Where nothing else numbers the records, "NV001" does.
    if (/^\p{Lu}/u.test(count) && (isNumbered || !/\d/.test(count))) return 'groups';
    if (words.length > 1) return null;
    const place = texts.indexOf(label);
    const isMerged = cells[headings.findIndex((heading, index) => index > place && heading !== '')] === null;
    const isAlone = filled.length === 1;
    const isNamedSo = GROUP.test(label) && !OF_GROUPS.test(headings[place] ?? '');
    const isGroup = isNumbered ? isAlone || isNamedSo : isAlone && isNamedSo;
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
  if (!isNumbered && lettered.length > records.length) return findRecords(rows, headings, LETTER);
  return { records, left };
}
