import { isCounterHeading } from '@qor/core/report-suggestions';
import type { ReadCell, ReadRow } from '@qor/office/tables/read-table';
import type { BatchColumn } from './batch-rows';
import { closestHeadings, type Naming, namesOf } from './list-columns';
import { textOf } from './list-records';
import { GIVEN_NAME, NAME, titleOf, titlesOf } from './list-titles';

/**
 * Finds the headings of a list, in steps: what each of its rows names, which rows are the headings, what they say above
 * each column, and which column of the list is the closest to each of the batch.
 */

/** By column of the batch: the columns of the list that make up its value, most often one. */
export type Places = Map<BatchColumn, number[]>;

interface ListHeadings {
  /** How many rows of the list stand above its first record. */
  end: number;
  /** What heads each column of the list. */
  texts: string[];
  places: Places;
  /** The column of those whom the list is about. */
  people: BatchColumn;
  /** The details that it only tells of somebody or something else. */
  foreign: BatchColumn[];
  /** Whether no record could say the same by chance, as one does that says "Nam" where a column is called so. */
  isSure: boolean;
}

/** A list may have thousands of records, but its headings stand near the top of the sheet. */
const MOST_ROWS_ABOVE = 100;

const WHOLE_NAME = /^ho (?:chu dem )?(?:va )?ten(?! dem| lot)/;
const FAMILY_NAME = /^ho(?: va)?(?:(?: ten| chu)? (?:dem|lot))?$/;
const MIDDLE_NAME = /^(?:ten |chu )?(?:dem|lot)$/;

/** No heading begins with a digit, and a record that says "Nhân viên" seems to name a column. */
const countHeadings = ({ cells }: ReadRow) => cells.filter((cell) => /^\D/.test(textOf(cell))).length;

/** "Cá nhân" and "Người thân" below "Điện thoại". Below the heading of names somebody may stand who has no number. */
function areParts({ cells: above }: ReadRow, { cells }: ReadRow): boolean {
  let heading = -1;
  return cells.every((cell, place) => {
    if (above[place] !== null) heading = place;
    const isCovered = above[heading + 1] === null && titleOf(textOf(above[heading])).detail !== NAME;
    return !textOf(cell) || (isCovered && /^\D/.test(textOf(cell)));
  });
}

/**
 * The row that names the most columns is the heading, and of several the fullest. A neighbour belongs to it that shares
 * its first cell, or where one row names what the other leaves empty.
 */
function headingRows(
  rows: readonly ReadRow[],
  named: readonly ReadonlyMap<BatchColumn, Naming>[],
): { start: number; end: number } | null {
  let best = 0;
  for (const [index, { size }] of named.entries()) {
    const most = named[best]!.size;
    const isFuller = size === most && countHeadings(rows[index]!) > countHeadings(rows[best]!);
    if (size > most || isFuller) best = index;
  }
  if (!named[best]?.size) return null;

  const textAt = (index: number, place: number) => textOf(rows[index]?.cells[place]);
  const first = rows[best]!.cells.findIndex(textOf);
  function isOneHeading(upper: number, lower: number): boolean {
    const [above, below] = [named[upper], named[lower]];
    if (!above || !below) return false;
    if (textAt(upper, first) === textAt(lower, first) && textAt(upper, first)) return true;
    const isAbove = rows[upper]!.cells.some(
      (cell, place) => isCounterHeading(textOf(cell)) && !textAt(lower, place),
    );
    if (lower <= best && isAbove) return true;
    // The name of a department stands alone, or behind its number.
    if (lower > best && (countHeadings(rows[lower]!) < 2 || textAt(lower, first))) return false;
    if (lower > best && areParts(rows[upper]!, rows[lower]!)) return true;
    return above.size * below.size > 0 && [...above.values()].every(({ place }) => !textAt(lower, place));
  }
  let [start, end] = [best, best + 1];
  while (isOneHeading(start - 1, start)) start -= 1;
  while (isOneHeading(end - 1, end)) end += 1;
  return { start, end };
}

/** "Người thân" stands above their details, but "Họ và tên" above parts of the name. */
const namesPeople = (text: string) =>
  titlesOf(text).some(({ detail, further }) => detail === NAME && further);

/** What the lowest row says above each column, and what all say together: "Cũ" below "Chỉ số" is "Chỉ số cũ". */
function textsAbove(headings: readonly ReadRow[]): { lowest: string[]; whole: string[] } {
  const [lowest, whole]: [string[], string[]] = [[], []];
  for (const { cells } of headings) {
    let text = '';
    for (const [place, cell] of cells.entries()) {
      if (cell !== null) text = textOf(cell);
      lowest[place] = textOf(cell) || (lowest[place] ?? '');
      const above = whole[place] ?? '';
      const both = namesPeople(above) ? `${text} ${above}` : `${above} ${text}`;
      whole[place] = above.endsWith(text) ? above : both;
    }
  }
  return { lowest, whole };
}

/** The columns of the list below a heading: a merged one covers several, and names often stand in two. */
function spanOf({ header }: BatchColumn, place: number, { cells }: ReadRow, texts: readonly string[]) {
  const span = [place];
  while (cells[place + span.length] === null) span.push(place + span.length);
  if (span.length > 1) return span;
  const saidAt = (index: number) => titleOf(texts[index] ?? '').said;
  const own = saidAt(place);
  const family = MIDDLE_NAME.test(saidAt(place - 1)) ? place - 2 : place - 1;
  const isSplit = own === GIVEN_NAME && titleOf(header).said !== own && FAMILY_NAME.test(saidAt(family));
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

export function findHeadings(rows: readonly ReadRow[], columns: readonly BatchColumn[]): ListHeadings | null {
  const names = namesOf(columns);
  const named = rows
    .slice(0, MOST_ROWS_ABOVE)
    .map(({ cells }) => closestHeadings([cells.map(textOf)], names));
  const found = headingRows(rows, named);
  if (!found) return null;

  const headings = rows.slice(found.start, found.end);
  const { lowest: texts, whole } = textsAbove(headings);
  const upwards = headings.toReversed();
  // "Người đại diện" above "Họ tên" and "Chức vụ" is no column of names.
  const isAbove = (cells: readonly ReadCell[], place: number) =>
    cells[place + 1] === null && namesPeople(textOf(cells[place]));
  const own = upwards.map(({ cells }, row) =>
    cells.map((cell, place) => (row > 0 && isAbove(cells, place) ? '' : textOf(cell))),
  );
  const closest = closestHeadings([...own, whole], names);
  if (closest.size === 0) return null;
  const places: Places = new Map();
  for (const [column, { row, place }] of closest) {
    const heading = upwards[row];
    places.set(column, heading ? spanOf(column, place, heading, texts) : [place]);
  }
  const inOrder = [...places.keys()].sort((one, other) => places.get(one)![0]! - places.get(other)![0]!);
  const main = names.find(({ isMain }) => isMain)?.column;
  const said = new Set(whole.flatMap((text) => titlesOf(text)).map(({ detail }) => detail));
  const foreign = names.filter(
    ({ column, titles }) =>
      !places.has(column) &&
      titles.some(({ detail, further }) => detail && further === '' && said.has(detail)),
  );
  const isSure =
    places.size > 1 || texts.some((text) => isCounterHeading(text) || WHOLE_NAME.test(titleOf(text).said));
  return {
    end: found.end + Number(areColumnNumbers(rows[found.end])),
    texts,
    places,
    people: inOrder.find((column) => column === main) ?? inOrder.find(({ field }) => field) ?? inOrder[0]!,
    foreign: foreign.map(({ column }) => column),
    isSure,
  };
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
