import { markName } from '@qor/core/placeholders';
import { DEPARTMENT } from '@qor/core/report-suggestions';
import { headerColumns } from '@qor/core/template-forms';
import { normalizeSearchText } from '@qor/core/text';
import type { ReadRow } from '@qor/office/tables/read-table';
import type { BatchColumn } from './batch-rows';
import { isCounterHeading, textOf } from './list-records';

/** Finds the headings of a list, and which of its columns belongs to which of the batch. */

/** By column of the batch: the columns of the list that make up its value, most often one. */
export type Places = Map<BatchColumn, number[]>;

interface ListHeadings {
  /** How many rows of the list stand above its first record. */
  end: number;
  /** What heads each column of the list. */
  texts: string[];
  places: Places;
  /** Whether no record could say the same by chance, as one does that says "Nam" where a column is called so. */
  isSure: boolean;
}

/** A list may have thousands of records, but its headings stand near the top of the sheet. */
const MOST_ROWS_ABOVE = 100;

/**
 * How lists begin the headings of what the user's profile knows, letters only and without accents. A column that isn't
 * found would put the user's own name on everybody's document.
 */
const USUAL: readonly RegExp[] = [
  /^(?:ho(?:chudem)?(?:va)?ten(?!dem|lot)|(?:full|employee)name|(?:ten|name)$|(?:ten)?(?=(?:nhan|hoc|hoi|sinh)vien|khachhang|hocsinh|benhnhan))/,
  /^(?:chuc(?:vu|danh)|vitri|position|jobtitle)/,
  new RegExp(`^(?:${DEPARTMENT}|dept$|(?:phong|donvi)(?:congtac)?$)`),
  /^(?:(?:ten)?congty|company)/,
  /^(?:diachi)?email/,
  /^(?:(?:so)?dienthoai|so?dt|dt(?:lienhe)?$|didong|phone|tel$)/,
];
const WHOLE_NAME = /^ho(?:chudem)?(?:va)?ten(?!dem|lot)/;
const FAMILY_NAME = /^ho(?:va)?(?:(?:ten|chu)?(?:dem|lot))?$/;
const MIDDLE_NAME = /^(?:ten|chu)?(?:dem|lot)$/;
const GIVEN_NAME = 'ten';

/** "Họ và tên" and "Họ tên" are one, and so are "Ngày, tháng, năm sinh" and "Ngày sinh". Tones stand late here: "ngaỳ". */
const FILLER = /(?<=^h[ọo])v[àa](?=t[êe]n)|(?<=^nga[yỳ])th[áa]ngn[ăa]m(?=\p{L})/u;

/** A heading, or the name or the mark of a column, as they are compared: without a note such as "(đồng)". */
interface Title {
  letters: string;
  /** Without accents. */
  plain: string;
  /** Which of the usual headings it begins like, and whether it says no more. */
  usual: number;
  isBare: boolean;
}

function titleOf(text: string): Title {
  const letters = markName(text.replace(/\s*\([^)]*\)?\s*$/, ''))
    .replace(/[^\p{L}\d]/gu, '')
    .replace(FILLER, '');
  const plain = normalizeSearchText(letters);
  const usual = USUAL.findIndex((beginning) => beginning.test(plain));
  return { letters, plain, usual, isBare: USUAL[usual]?.exec(plain)?.[0] === plain };
}

const isSame = (name: Title, heading: Title) => name.letters === heading.letters;

/**
 * Either may be written without accents, but "Tiền thuê" is no "Tiền thuế". "Họ tên nhân viên" may head what is called
 * "Họ tên", but "Người lập" is the user, whoever stands in the list.
 */
const isAlike = (name: Title, heading: Title) =>
  isSame(name, heading) ||
  (name.plain === heading.plain && [name.letters, heading.letters].includes(name.plain)) ||
  (name.isBare && name.usual === heading.usual);

/** "SĐT" is meant, and not "SĐT nhà" that stands before it. But "Tên" beside a whole name only serves to sort. */
const isAlikeAndBare = (name: Title, heading: Title) =>
  heading.isBare && heading.plain !== GIVEN_NAME && isAlike(name, heading);

/** Where a row names the columns, by their very headings or else by similar ones. */
function placesIn({ cells }: ReadRow, columns: ReadonlyMap<BatchColumn, readonly Title[]>) {
  const texts = cells.map(textOf);
  const titles = texts.map(titleOf);
  const exact = headerColumns(
    texts,
    [...columns.keys()].map(({ header }) => header),
  );
  const taken = new Set(exact.values());
  const places = new Map<BatchColumn, number>();
  for (const [column, names] of columns) {
    const placeOf = (isMeant: typeof isAlike) =>
      titles.findIndex(
        (title, place) =>
          title.letters !== '' && !taken.has(place) && names.some((name) => isMeant(name, title)),
      );
    const place =
      exact.get(column.header) ?? [isSame, isAlikeAndBare, isAlike].map(placeOf).find((found) => found >= 0);
    if (place === undefined) continue;
    places.set(column, place);
    taken.add(place);
  }
  return places;
}

/** The columns of the list below a heading: a merged one covers several, and names often stand in two. */
function spanOf({ header }: BatchColumn, place: number, { cells }: ReadRow, texts: readonly string[]) {
  const span = [place];
  while (cells[place + span.length] === null) span.push(place + span.length);
  if (span.length > 1) return span;
  const plainAt = (index: number) => titleOf(texts[index] ?? '').plain;
  const own = plainAt(place);
  const family = MIDDLE_NAME.test(plainAt(place - 1)) ? place - 2 : place - 1;
  const isSplit = own === GIVEN_NAME && titleOf(header).plain !== own && FAMILY_NAME.test(plainAt(family));
  if (isSplit) return Array.from({ length: place - family + 1 }, (_, index) => family + index);
  const isUnmerged = WHOLE_NAME.test(own) && texts[place + 1] === '' && texts.slice(place + 1).some(Boolean);
  return isUnmerged ? [place, place + 1] : span;
}

/** "(1) | (2) | (3)" or "A | B | 1 | 2": some forms number their columns. */
function areColumnNumbers(row: ReadRow | undefined): boolean {
  const numbers = (row?.cells ?? []).flatMap((cell) => textOf(cell).replace(/[()]|\s*=.*/g, '') || []);
  const letters = numbers.filter((text) => /^[A-Z]$/.test(text)).length;
  const isNext = (text: string, index: number) =>
    index < letters ? text === 'ABCDEFGHIJ'[index] : Number(text) === index + 1 - letters;
  return numbers.length > 2 && numbers.every(isNext);
}

/**
 * The row that names the most columns is the heading, and of several the fullest. A neighbour belongs to it that shares
 * its first cell, or where one row names what the other leaves empty.
 */
export function findHeadings(rows: readonly ReadRow[], columns: readonly BatchColumn[]): ListHeadings | null {
  const titles = new Map(
    columns.map((column) => [column, [column.header, column.field?.token ?? ''].map(titleOf)]),
  );
  const named = rows.slice(0, MOST_ROWS_ABOVE).map((row) => placesIn(row, titles));
  // No heading begins with a digit, and a record that says "Nhân viên" seems to name a column.
  const sizeOf = (index: number) => rows[index]!.cells.filter((cell) => /^\D/.test(textOf(cell))).length;
  let best = 0;
  for (const [index, { size }] of named.entries()) {
    const most = named[best]!.size;
    if (size > most || (size === most && sizeOf(index) > sizeOf(best))) best = index;
  }
  if (!named[best]?.size) return null;

  const textAt = (index: number, place: number) => textOf(rows[index]?.cells[place]);
  const first = rows[best]!.cells.findIndex(textOf);

  function isOneHeading(upper: number, lower: number): boolean {
    const [above, below] = [named[upper], named[lower]];
    if (!above || !below) return false;
    if (textAt(upper, first) === textAt(lower, first) && textAt(upper, first)) return true;
    // The name of a department stands alone, or behind its number.
    if (lower > best && (sizeOf(lower) < 2 || textAt(lower, first))) return false;
    return above.size * below.size > 0 && [...above.values()].every((place) => !textAt(lower, place));
  }
  let [start, end] = [best, best + 1];
  while (isOneHeading(start - 1, start)) start -= 1;
  while (isOneHeading(end - 1, end)) end += 1;

  const texts: string[] = [];
  for (const { cells } of rows.slice(start, end)) {
    for (const [place, cell] of cells.entries()) texts[place] = textOf(cell) || (texts[place] ?? '');
  }
  const places: Places = new Map();
  for (let index = end - 1; index >= start; index -= 1) {
    const taken = new Set([...places.values()].flat());
    for (const [column, place] of named[index]!) {
      if (places.has(column) || taken.has(place)) continue;
      places.set(column, spanOf(column, place, rows[index]!, texts));
    }
  }
  // "Cũ" below "Chỉ số" is "Chỉ số cũ".
  const wholes: string[] = [];
  for (const { cells } of rows.slice(start, end)) {
    let text = '';
    for (const [place, cell] of cells.entries()) {
      if (cell !== null) text = textOf(cell);
      if (!wholes[place]?.endsWith(text)) wholes[place] = `${wholes[place] ?? ''} ${text}`;
    }
  }
  const missing = new Map([...titles].filter(([column]) => !places.has(column)));
  const taken = new Set([...places.values()].flat());
  for (const [column, place] of placesIn({ number: 0, cells: wholes }, missing)) {
    if (!taken.has(place)) places.set(column, [place]);
  }
  if (areColumnNumbers(rows[end])) end += 1;
  const isSure =
    places.size > 1 || texts.some((text) => isCounterHeading(text) || WHOLE_NAME.test(titleOf(text).plain));
  return { end, texts, places, isSure };
}

/**
 * The lists of a sheet, each from its headings on: later pages repeat these, further lists have columns of their own, and
 * a long one goes on beside itself. `heading` is the row that shows it. `fullest` are the headings that name the most
 * columns.
 */
export function separateLists(
  rows: readonly ReadRow[],
  fullest: ListHeadings,
): { rows: ReadRow[]; heading: number }[] {
  const { texts, places } = fullest;
  const counter = texts.findIndex(isCounterHeading);
  const counters = texts.flatMap((text, place) => (isCounterHeading(text) ? [place] : []));
  const columns = texts.slice(counter, counters[1]);
  const halves = counters.filter((from) =>
    columns.every((text, index) => text === (texts[from + index] ?? '')),
  );
  const names = new Set([...places.values()].map(([place]) => texts[place!]));
  const isHeading = (row: ReadRow | undefined) => {
    const filled = (row?.cells ?? []).map(textOf).filter(Boolean);
    const isNumbered = counter >= 0 && isCounterHeading(filled[0] ?? '');
    return isNumbered || filled.filter((text) => names.has(text)).length > 1;
  };
  return [0, ...halves.slice(1)].flatMap((from, half) => {
    const own = rows
      .map(({ number, cells }) => ({ number, cells: cells.slice(from, halves[half + 1]) }))
      .filter(({ cells }) => cells.some(textOf));
    const starts = own.flatMap((row, index) => {
      const above = own[index - 1];
      const goesOn = above?.number === row.number - 1 && isHeading(above);
      return isHeading(row) && !goesOn ? [index] : [];
    });
    if (half === 0) starts[0] = 0;
    return starts.map((start, index) => {
      const list = own.slice(start, starts[index + 1]);
      return { rows: list, heading: Math.max(0, list.findIndex(isHeading)) };
    });
  });
}
