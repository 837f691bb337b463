import { markName } from '@qor/core/placeholders';
import { isCounterHeading } from '@qor/core/report-suggestions';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadRow } from '@qor/office/tables/read-table';
import type { BatchColumn } from './batch-rows';
import { columnsFor, type Doubt, type ListColumn } from './list-columns';
import { arePeople, headsPeople, textOf } from './list-records';
import {
  fieldTitlesOf,
  hasOwnNumber,
  isAbbreviated,
  isAddressed,
  isKnown,
  isName,
  isSameDetail,
  isSomebody,
  isWholeName,
  NAME,
  type Title,
  titleOf,
  titlesOf,
} from './list-titles';

/** Finds the headings of a list: which of its rows they are, and which columns they make. */

/** By column of the batch: the columns of the list that make up its value, most often one. */
export type Places = Map<BatchColumn, readonly number[]>;

/** The columns of the batch that may have been misunderstood. */
export type Doubts = ReadonlyMap<BatchColumn, Doubt>;

export interface ListHeadings {
  /** How many rows of the list stand above its first record. */
  end: number;
  /** What heads each column of the list. */
  texts: string[];
  places: Places;
  /** The column of those whom the list is about. */
  people: BatchColumn;
  /** The details that it only tells of somebody or something else. */
  foreign: BatchColumn[];
  doubts: Doubts;
  /** Whether no record could say the same by chance, as one does that says "Nam" where a column is called so. */
  isSure: boolean;
}

/** A list may have thousands of records, but its headings stand near the top of the sheet. */
export const MOST_ROWS_ABOVE = 100;

const FAMILY_NAME = /^ho(?: va)?(?:(?: ten| chu)? (?:dem|lot))?$/;
const MIDDLE_NAME = /^(?:chu )?(?:dem|lot)$/;
const GIVEN_NAME = 'ten';

/** "Trần Văn An | Trưởng đoàn" stands among people, and names a column by chance. */
function isRecord(rows: readonly ReadRow[], index: number): boolean {
  const texts = rows[index]!.cells.map(textOf);
  if (texts.some((text) => isCounterHeading(text) || titlesOf(text).some(isWholeName))) return false;
  const hasPeople = (place: number, some: readonly ReadRow[]) =>
    arePeople(some.map(({ cells }) => cells[place]).filter((cell) => !headsPeople(textOf(cell))));
  // "Khách mời" above people is a heading, though "Bác sĩ" beside it might be somebody's name.
  const below = rows.slice(index + 1);
  if (texts.some((text, place) => titlesOf(text).some(isName) && hasPeople(place, below))) return false;
  // Whatever stands above it, such as "Ông/Bà", need not be anybody.
  return [0, index].some((start) => {
    const others = rows.filter((_, at) => at >= start && at !== index);
    return texts.some(
      (text, place) =>
        !headsPeople(text) &&
        hasPeople(place, rows.slice(start, index + 1)) &&
        (others.length === 0 || hasPeople(place, others)),
    );
  });
}

/**
 * The row that says "STT" has the headings, whatever a record says, or else that which names the most columns of the batch, and
 * of several the fullest.
 */
function headingRow(rows: readonly ReadRow[], batch: readonly BatchColumn[]): number {
  const asked = batch.map(({ names, field }) => names.flatMap(field ? fieldTitlesOf : titleOf));
  const near = rows.slice(0, MOST_ROWS_ABOVE);
  const found = near.map((row, index) => {
    const texts = row.cells.map(textOf);
    // "Người phụ trách: | Trần Thị Hậu" has none.
    const isLabel = texts.some((text, place) => text.endsWith(':') && /[^:]$/.test(texts[place + 1] ?? ''));
    const titles = isLabel && !texts.some(isCounterHeading) ? [] : texts.flatMap(titlesOf);
    // People may stand below what a form calls them, "Ông/Bà", but not below a letter's first line, and "Anh" may be a subject.
    if (titles.length > 0 && !texts.some((text) => /^kính/i.test(text)))
      titles.push(...texts.filter((text) => /\P{L}/u.test(text)).flatMap(fieldTitlesOf));
    const isNamed = (own: Title) => titles.some((title) => isSameDetail(own, title));
    const named = asked.filter((names) => names.some(isNamed)).length;
    return {
      index,
      counters: Number(texts.some(isCounterHeading)),
      named: named > 0 && isRecord(near, index) ? 0 : named,
      filled: texts.filter((text) => /^\D/.test(text)).length,
    };
  });
  const [best] = found
    .filter(({ named }) => named > 0)
    .sort(
      (one, other) => other.counters - one.counters || other.named - one.named || other.filled - one.filled,
    );
  return best?.index ?? -1;
}

/**
 * Whether two rows are one heading: they share the first cell, or the lower one has texts only below the merged cells of the
 * other, or several and none below the number and the name. A single one is that of a group. `mostlyEmpty` are the columns in
 * which few records say anything.
 */
function isOneHeading(
  above: ReadRow | undefined,
  below: ReadRow | undefined,
  mostlyEmpty: readonly string[],
): boolean {
  if (!above || !below) return false;
  const [upper, lower] = [above, below].map(({ cells }) => cells.map(textOf)) as [string[], string[]];
  const filled = upper.flatMap((text, place) =>
    text && !mostlyEmpty.includes(markName(text)) ? [place] : [],
  );
  if (lower[filled[0]!] === upper[filled[0]!]) return true;
  const texts = lower.filter(Boolean);
  if (lower[filled[0]!] || !texts.every((text) => /^\D/.test(text))) return false;
  const isCovered = (place: number) => {
    const heading = upper.findLastIndex((text, index) => index <= place && text !== '');
    return above.cells[heading + 1] === null;
  };
  return (texts.length > 1 && !lower[filled[1]!]) || lower.every((text, place) => !text || isCovered(place));
}

/** "Người thân" stands above their details, but "Họ và tên" above parts of the name. */
const namesPeople = (text: string) => titlesOf(text).some(({ detail, whose }) => detail === NAME && whose);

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
      whole[place] = above.endsWith(text) ? above : both.trim();
    }
  }
  return { lowest, whole };
}

const placesBetween = (start: number, end: number) =>
  Array.from({ length: end - start }, (_, index) => start + index);

/**
 * The columns of a list. Below one heading may stand several that are one value: the parts of a name or of a day, or "Nam" and
 * "Nữ" of which one is filled.
 */
function columnsBelow(
  headings: readonly ReadRow[],
  { lowest, whole }: ReturnType<typeof textsAbove>,
  records: readonly ReadRow[],
): ListColumn[] {
  const said = lowest.map((text) => titleOf(text).said);
  const columns = headings.flatMap(({ cells }, row) =>
    cells.flatMap((cell, place): ListColumn[] => {
      const text = textOf(cell);
      if (!text || (row > 0 && textOf(headings[row - 1]!.cells[place]) === text)) return [];
      const next = cells.findIndex((one, index) => index > place && one !== null);
      const places = placesBetween(place, next < 0 ? cells.length : next);
      const hasParts = places.some((at) => lowest[at] && lowest[at] !== text);
      const isDay = places.map((at) => said[at]).join(' ') === 'ngay thang nam';
      const areValues = records.some((record) => {
        const texts = places.map((at) => textOf(record.cells[at])).filter(Boolean);
        return texts.length > 1 && (hasParts || texts.every((one) => readFigure(one) !== null));
      });
      if ((hasParts && places.length === 1) || (areValues && !isDay)) return [];

      const above = hasParts ? text : whole[place]!;
      const titles = titlesOf(above);
      const isOfSomebody = (title: Title) =>
        isSomebody(title.whose) || (said[place] === 'so' && hasOwnNumber(title));
      if (above !== text && !titles.some(isOfSomebody)) titles.push(...titlesOf(text));
      // "NH" may be "Người học" or the bank, and "Chủ trọ" is somebody: the cells tell.
      const isUnsure = titles.every((title) => !isKnown(title) || (isName(title) && isAbbreviated(title)));
      if (!isUnsure) return [{ places, titles }];
      const below = records.flatMap((record) => textOf(record.cells[place]) || []);
      const arePersons = arePeople(below);
      const isAddress = 3 * below.filter(isAddressed).length >= below.length;
      const read = (title: Title) =>
        arePersons
          ? { ...title, detail: NAME, whose: title.said }
          : { ...title, detail: title.said, whose: '' };
      return [{ places, titles: titles.map(read), isAddress }];
    }),
  );
  // Many give the family name and what they are called a column each, or leave the heading of the second empty.
  return columns.map((column) => {
    const place = column.places[0]!;
    const family = MIDDLE_NAME.test(said[place - 1] ?? '') ? place - 2 : place - 1;
    if (said[place] === GIVEN_NAME && FAMILY_NAME.test(said[family] ?? ''))
      return { places: placesBetween(family, place + 1), titles: [titleOf('Họ và tên')] };
    const isWide =
      column.titles[0]?.detail === NAME && lowest[place + 1] === '' && lowest.slice(place + 1).some(Boolean);
    return isWide ? { ...column, places: [place, place + 1] } : column;
  });
}

/** "(1) | (2) | (3)" or "A | B | 1 | 2": some forms number their columns. */
export function areColumnNumbers(row: ReadRow | undefined): boolean {
  const numbers = (row?.cells ?? []).flatMap((cell) => textOf(cell).replace(/[()]|(?<!\s)\s*=.*/g, '') || []);
  const letters = numbers.filter((text) => /^[A-Z]$/.test(text)).length;
  const isNext = (text: string, index: number) =>
    text === 'ABCDEFGHIJ'[index] || Number(text) === index + 1 - letters;
  return numbers.length > 2 && numbers.every(isNext);
}

export function findHeadings(rows: readonly ReadRow[], batch: readonly BatchColumn[]): ListHeadings | null {
  const row = headingRow(rows, batch);
  if (row < 0) return null;
  let [start, end] = [row, row + 1];
  // The titles and numbers of the documents themselves.
  const own = batch.flatMap(({ field, header }) => (field ? [] : markName(header)));
  while (isOneHeading(rows[start - 1], rows[start], own)) start -= 1;
  while (isOneHeading(rows[end - 1], rows[end], own)) end += 1;

  const headings = rows.slice(start, end);
  const above = textsAbove(headings);
  const texts = above.lowest;
  // Behind a second "STT" stands another list.
  const [, next = texts.length] = texts.flatMap((text, place) => (isCounterHeading(text) ? [place] : []));
  const columns = columnsBelow(headings, above, rows.slice(end)).filter(({ places }) => places[0]! < next);
  const found = columnsFor(batch, columns);
  const listed = [...found.keys()];
  const people =
    listed.find((column) => found.get(column)!.titles.some(isName)) ??
    listed.find(({ field }) => field) ??
    listed[0];
  if (!people) return null;
  const isTold = (name: string) =>
    columns.some(({ titles }) =>
      titles.some((title) => isKnown(title) && !isName(title) && title.detail === titleOf(name).detail),
    );
  return {
    end: end + Number(areColumnNumbers(rows[end])),
    texts,
    places: new Map([...found].map(([column, { places }]) => [column, places])),
    people,
    foreign: batch.filter((column) => !found.has(column) && column.names.some(isTold)),
    doubts: new Map(
      listed.flatMap((column) => {
        const { doubt } = found.get(column)!;
        return doubt ? [[column, doubt]] : [];
      }),
    ),
    isSure: found.size > 1 || texts.some((text) => isCounterHeading(text) || isWholeName(titleOf(text))),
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
  const isHeading = ({ cells }: ReadRow) => {
    const filled = cells.map(textOf).filter(Boolean);
    const isNumbered = counter >= 0 && isCounterHeading(filled[0] ?? '');
    return isNumbered || filled.filter((text) => names.has(text)).length > 1;
  };
  return [0, ...halves.slice(1)].flatMap((from, half) => {
    const own = rows
      .map(({ number, cells }) => ({ number, cells: cells.slice(from, halves[half + 1]) }))
      .filter(({ cells }) => cells.some(textOf));
    const headings = own.flatMap((row, index) => (isHeading(row) ? [index] : []));
    const starts = headings.filter((index) => {
      const goesOn = own[index - 1]?.number === own[index]!.number - 1 && headings.includes(index - 1);
      return !goesOn;
    });
    if (half === 0) starts[0] = 0;
    return starts.map((start, index) => {
      const list = own.slice(start, starts[index + 1]);
      return { rows: list, heading: Math.max(0, list.findIndex(isHeading)) };
    });
  });
}
