import { markName } from '@qor/core/placeholders';
import type { FieldSource } from '@qor/core/template-fields';
import { headerColumns } from '@qor/core/template-forms';
import { normalizeSearchText } from '@qor/core/text';
import type { ReadRow } from '@qor/office/tables/read-table';
import type { BatchColumn } from './batch-rows';
import { isCounterHeading, textOf } from './list-records';

/** Finds the headings of a list, and which of its columns belongs to which of the batch. */

export interface ListHeadings {
  /** How many rows of the list stand above its first record. */
  end: number;
  /** What heads each column of the list. */
  texts: string[];
  /** By column of the batch: the columns of the list that make up its value, most often one. */
  places: Map<BatchColumn, number[]>;
  /** Whether no record could say the same by chance, as one does that says "Nam" where a column is called so. */
  isSure: boolean;
}

/**
 * Other headings of what the user's profile knows, letters and figures only. A column that isn't found would put the
 * user's own name on everybody's document.
 */
const PROFILE_HEADINGS: Partial<Record<FieldSource, RegExp>> = {
  displayName:
    /^(?:ho(?:va)?ten|ten|nhanvien|nguoilaodong|fullname)(?:nhanvien|nv|nguoilaodong|nld|canbo|cb|cbnv|cbcnv|cnv|congnhan|vienchuc|hocvien|hocsinh|sinhvien|khachhang|kh)?$/,
  jobTitle: /^(?:chucvu|chucdanh|vitri)(?:chucvu|chucdanh|congviec|congtac)?$/,
  department: /^(?:ten)?(?:phong(?:ban)?|bophan|donvi)(?:phongban|bophan|congtac)?$/,
  organization: /^(?:ten)?(?:congty|coquan|tochuc|doanhnghiep|donvi)$/,
  email: /^(?:diachi)?(?:email|mail|thudientu)$/,
  phone: /^(?:so)?(?:dienthoai|dt|sdt|didong|phone|mobile)(?:didong|lienhe|lienlac)?$/,
};
/** Names often stand in two columns, with one heading above both or one above each. */
const WHOLE_NAME = /^ho(?:va)?ten/;
const FAMILY_NAME = /^ho(?:(?:va)?(?:ten)?(?:dem|lot))?$/;
const GIVEN_NAME = 'ten';
const ONE_WORD = /^\p{Lu}\p{L}*$/u;

const lettersOf = (text: string) => normalizeSearchText(text).replace(/[^\p{L}\d]/gu, '');
const withoutNote = (text: string) => text.replace(/\s*\([^)]*\)?\s*$/, '');

/** Either may be written without accents. */
function isSameName(name: string, heading: string): boolean {
  const [one, other] = [name, heading].map((text) => markName(text).replace(/[^\p{L}\d]/gu, '')) as [
    string,
    string,
  ];
  return one === other || (lettersOf(one) === lettersOf(other) && [one, other].includes(lettersOf(one)));
}

const namesOf = ({ header, field }: BatchColumn) => [header, field?.token ?? ''].filter(Boolean);

const isWholeName = ({ header }: BatchColumn) => WHOLE_NAME.test(lettersOf(header));

function isOtherName(column: BatchColumn, letters: string): boolean {
  if (isWholeName(column) && letters === GIVEN_NAME) return true;
  const usual = column.field && PROFILE_HEADINGS[column.field.source];
  // Only of one that is called as usual: "Người lập" is the user, whoever stands in the list.
  return usual?.test(letters) === true && namesOf(column).some((name) => usual.test(lettersOf(name)));
}

/** From the surest to the loosest: each takes only what those before it have left. */
const WAYS: readonly ((column: BatchColumn, heading: string) => boolean)[] = [
  (column, heading) => namesOf(column).some((name) => isSameName(name, heading)),
  (column, heading) => namesOf(column).some((name) => isSameName(name, withoutNote(heading))),
  (column, heading) => isOtherName(column, lettersOf(withoutNote(heading))),
];

function findPlaces(
  texts: readonly string[],
  columns: readonly BatchColumn[],
  known: readonly number[],
): Map<BatchColumn, number> {
  const named = headerColumns(
    texts,
    columns.map(({ header }) => header),
  );
  const places = new Map<BatchColumn, number>();
  for (const column of columns) {
    const place = named.get(column.header);
    if (place !== undefined) places.set(column, place);
  }
  for (const isMeant of WAYS) {
    const taken = new Set([...known, ...places.values()]);
    for (const column of columns) {
      if (places.has(column)) continue;
      const place = texts.findIndex(
        (text, index) => text !== '' && !taken.has(index) && isMeant(column, text),
      );
      if (place >= 0) places.set(column, place);
    }
  }
  return places;
}

/** The columns of the list that the heading at a place covers. */
function spanOf(
  column: BatchColumn,
  place: number,
  { cells }: ReadRow,
  texts: readonly string[],
  rows: readonly ReadRow[],
): number[] {
  const span = [place];
  while (cells[place + span.length] === null) span.push(place + span.length);
  if (!isWholeName(column) || span.length > 1) return span;
  const isGivenName = lettersOf(texts[place]!) === GIVEN_NAME;
  if (isGivenName && FAMILY_NAME.test(lettersOf(texts[place - 1] ?? ''))) return [place - 1, place];
  const named = rows.filter((row) => textOf(row.cells[place]) !== '');
  const given = named.filter((row) => ONE_WORD.test(textOf(row.cells[place + 1])));
  return texts[place + 1] === '' && given.length * 2 > named.length ? [place, place + 1] : span;
}

/** The row that names the most columns is the heading; rows that share it or stand above parts of it belong to it. */
export function findHeadings(rows: readonly ReadRow[], columns: readonly BatchColumn[]): ListHeadings | null {
  const keys = columns.map((column) => new Set(namesOf(column).map((name) => lettersOf(withoutNote(name)))));
  function countNamed({ cells }: ReadRow): number {
    const letters = new Set(cells.map((cell) => lettersOf(withoutNote(textOf(cell)))));
    letters.delete('');
    const isNamed = (column: BatchColumn, index: number) =>
      [...letters].some((heading) => keys[index]!.has(heading) || isOtherName(column, heading));
    return columns.filter(isNamed).length;
  }

  const width = Math.max(0, ...rows.map(({ cells }) => cells.length));
  const textsOf = (row: ReadRow | undefined) =>
    Array.from({ length: width }, (_, place) => textOf(row?.cells[place]));
  let best = -1;
  let most = [0, 0];
  for (const [index, row] of rows.entries()) {
    const size = [countNamed(row), row.cells.filter(textOf).length];
    if (size[0]! < most[0]! || size[0] === 0 || (size[0] === most[0] && size[1]! <= most[1]!)) continue;
    best = index;
    most = size;
  }
  if (best < 0) return null;

  const texts = textsOf(rows[best]);
  const places = new Map<BatchColumn, number[]>();
  function takeFrom(row: ReadRow): void {
    const missing = columns.filter((column) => !places.has(column));
    const found = findPlaces(textsOf(row), missing, [...places.values()].flat());
    for (const [column, place] of found) places.set(column, spanOf(column, place, row, texts, rows));
  }
  takeFrom(rows[best]!);

  let end = best + 1;
  for (; end < rows.length; end += 1) {
    const [above, own] = [textsOf(rows[end - 1]), textsOf(rows[end])];
    const isShared = own.some((text, place) => text !== '' && text === above[place]);
    const isBelowOthers =
      [...places.values()].every(([place]) => own[place!] === '') && countNamed(rows[end]!) > 0;
    if (!isShared && !isBelowOthers) break;
    for (const [place, text] of own.entries()) texts[place] = text || texts[place]!;
    takeFrom(rows[end]!);
  }
  for (let start = best - 1; start >= 0; start -= 1) {
    const above = textsOf(rows[start]);
    const joined = above.filter((text, place) => text !== '' && [text, ''].includes(texts[place]!));
    if (joined.length < 2) break;
    for (const [place, text] of above.entries()) texts[place] ||= text;
    takeFrom(rows[start]!);
  }
  const isSure = places.size > 1 || texts.some(isCounterHeading) || [...places.keys()].some(isWholeName);
  return { end, texts, places, isSure };
}
