import { markName } from '@qor/core/placeholders';
import { DEPARTMENT, isCounterHeading } from '@qor/core/report-suggestions';
import { headerColumns } from '@qor/core/template-forms';
import { normalizeSearchText } from '@qor/core/text';
import type { ReadRow } from '@qor/office/tables/read-table';
import type { BatchColumn } from './batch-rows';
import { textOf } from './list-records';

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
  /** The details that it only tells of somebody or something else. */
  foreign: BatchColumn[];
  /** Whether no record could say the same by chance, as one does that says "Nam" where a column is called so. */
  isSure: boolean;
}

/** A list may have thousands of records, but its headings stand near the top of the sheet. */
const MOST_ROWS_ABOVE = 100;

/** Whom lists are about, and their details: "SĐT nhân viên". */
const PEOPLE = '(?:nhan|hoc|hoi|sinh|ung)vien|khach(?:hang|thue)|nguoithue|hocsinh|benhnhan';
const PEOPLE_ALONE = new RegExp(`^(?:${PEOPLE})$`);

/**
 * How lists begin the headings of what the user's profile knows, letters only and without accents, the closest first:
 * "Đơn vị" may be the whole factory.
 */
const USUAL: readonly (readonly RegExp[])[] = [
  [
    new RegExp(
      `^(?:ho(?:chudem)?(?:va)?ten(?!dem|lot)|(?:full|employee)name|(?:ten|name)$|(?:ten)?(?=${PEOPLE}))`,
    ),
  ],
  [/^(?:chuc(?:vu|danh)|vitri|position|jobtitle)/],
  [/^phong(?:ban|(?:congtac)?$)/, new RegExp(`^(?:${DEPARTMENT}|dept$)`), /^donvi(?:congtac)?$/],
  [/^(?:(?:ten)?congty|company)/],
  [/^(?:diachi)?email/],
  [/^(?:(?:so)?dienthoai|so?dt|dt(?:lienhe|didong)?$|didong|phone|tel$)/],
];
const NAME = 0;
const FIRST_CONTACT = 4;

/**
 * What such headings go on with, or stand below. Whatever else they say makes them those of something else, as in "Vị trí
 * ngồi", or of somebody else: "Email quản lý". No word begins like another, so that no heading takes long to compare.
 */
const FURTHER: readonly RegExp[] = [
  '',
  'chuc(?:vu|danh)|vitri|vieclam|hientai|nghenghiep|chinhquyen|(?:ung|du)tuyen|tuyendung|donvi|phongban|bophan',
  'phong|ban|bophan|khoa|donvi|hientai|name',
  'donvi|coquan|hientai|name',
  'email|congty|address',
  'dienthoai|didong|dd|zalo|chinh|ban|nha(?:rieng)?|number|\\d',
].map(
  (words) =>
    new RegExp(
      `^(?:${words}|thongtin|canhan|lienhe|lienlac|(?:noi)?(?:congtac|lamviec)|congviec|neuco|batbuoc|cua(?:anhchi|ban))*$`,
    ),
);

const MOST_RANKS = 3;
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
  /** Which of the usual headings it begins like, how close that is, and what else it says. */
  usual: number;
  rank: number;
  further: string;
  isBare: boolean;
}

const lettersOf = (text: string) => markName(text).replace(/[^\p{L}\d]/gu, '');

function titleOf(text: string): Title {
  const [note = ''] = /\s*\([^)]*\)?\s*$/.exec(text) ?? [];
  const letters = lettersOf(text.slice(0, text.length - note.length)).replace(FILLER, '');
  const plain = normalizeSearchText(letters);
  const usual = USUAL.findIndex((beginnings) => beginnings.some((beginning) => beginning.test(plain)));
  const rank = USUAL[usual]?.findIndex((beginning) => beginning.test(plain)) ?? 0;
  const more = plain.slice(USUAL[usual]?.[rank]?.exec(plain)?.[0].length);
  // "Điện thoại (phụ huynh)"
  const further = usual < FIRST_CONTACT ? more : more + normalizeSearchText(lettersOf(note));
  return { letters, plain, usual, rank, further, isBare: usual >= 0 && more === '' };
}

/** A Vietnamese word without its accents is one syllable, which "class" and "name" are not. */
const SYLLABLE = /^(?:[cgknpt]h|ngh?|gi|qu|tr|[bcdghklmnprstvx])?[aeiouy]{1,3}(?:ch|n[gh]|[cmnpt])?$/;
const isEnglish = (text: string) =>
  text
    .toLowerCase()
    .split(/[^\p{L}]+/u)
    .some((word) => /^[a-z]+$/.test(word) && /[aeiou]/.test(word) && !SYLLABLE.test(word));

/** "Lớp / Class" may be found as either, also with a line for each. */
function titlesOf(heading: string): Title[] {
  const halves = heading.split(/\/|\n(?=\p{Lu})/u);
  const isBilingual = halves.length === 2 && halves.filter(isEnglish).length === 1;
  return [heading, ...(isBilingual ? halves : [])].map(titleOf);
}

/**
 * How far a heading is from a name. Either may be written without accents, but "Tiền thuê" is no "Tiền thuế". "Họ tên
 * nhân viên" may head what is called "Họ tên", but "Người lập" is the user, whoever stands in the list.
 */
function distanceOf(name: Title, heading: Title): number {
  if (name.letters === heading.letters) return 1;
  if (name.plain === heading.plain && [name.letters, heading.letters].includes(name.plain)) return 2;
  if (!name.isBare || name.usual !== heading.usual) return Number.POSITIVE_INFINITY;
  // "SĐT" is meant, and not "SĐT nhà" that stands before it. But "Tên" beside a whole name only serves to sort.
  const isMeant = heading.isBare && heading.plain !== GIVEN_NAME;
  return 3 + (isMeant ? heading.rank : MOST_RANKS);
}

interface Named {
  column: BatchColumn;
  titles: readonly Title[];
}

/** Where a column is named: in which place, and by which of several rows of texts. */
interface Naming {
  row: number;
  place: number;
}

/**
 * Whether a heading is that of a detail of the people whom the first name of the list is of, or else the paper. `wholes` are
 * the texts above each column, read down and up: whose telephone it is may also stand in another row.
 */
function ownDetails(wholes: readonly (readonly string[])[], columns: readonly Named[]) {
  const titles = wholes[0]!.map((_, place) => wholes.flatMap((texts) => titlesOf(texts[place] ?? '')));
  const names = titles.map((own) => own.filter(({ usual }) => usual === NAME));
  const people =
    names.find(({ length }) => length > 0)?.map(({ further }) => further) ??
    columns.flatMap(({ titles: own }) => own.map(({ plain }) => plain));
  const isOwn = ({ usual, further }: Title) =>
    usual === NAME ||
    FURTHER[usual]!.test(further) ||
    people.includes(further) ||
    (people.includes('') && PEOPLE_ALONE.test(further));
  return ({ usual }: Title, headings: readonly Title[], place: number) =>
    (usual < FIRST_CONTACT ? headings : titles[place]!).some(
      (title) => title.usual === usual && isOwn(title),
    );
}

/**
 * The closest heading wins, whichever column comes first, and of equal ones that in the first row. The last row says all
 * that stands above each column.
 */
function closestHeadings(
  rows: readonly (readonly string[])[],
  columns: readonly Named[],
  wholes: readonly (readonly string[])[] = rows,
) {
  const isOwnDetail = ownDetails(wholes, columns);
  const pairs = rows.flatMap((texts, row) => {
    const exact = headerColumns(
      texts,
      columns.map(({ column }) => column.header),
    );
    return texts.flatMap((text, place) => {
      const [whole, ...halves] = text ? titlesOf(text) : [];
      if (!whole?.letters) return [];
      return columns.flatMap(({ column, titles }) => {
        // "Số" below "CCCD" or above "Passport" is no number of a document.
        if (!column.field && row < rows.length - 1) return [];
        const headings = column.field ? [whole, ...halves] : [whole];
        const own = titles.filter((name) => !name.isBare || isOwnDetail(name, headings, place));
        const distances = own.flatMap((name) => headings.map((heading) => distanceOf(name, heading)));
        if (distances.length === 0) return [];
        const distance = exact.get(column.header) === place ? 0 : Math.min(...distances);
        return Number.isFinite(distance) ? [{ column, distance, row, place }] : [];
      });
    });
  });
  const found = new Map<BatchColumn, Naming>();
  const taken = new Set<number>();
  pairs.sort((one, other) => one.distance - other.distance || one.row - other.row || one.place - other.place);
  for (const { column, row, place } of pairs) {
    if (found.has(column) || taken.has(place)) continue;
    found.set(column, { row, place });
    taken.add(place);
  }
  return found;
}

/** No heading begins with a digit, and a record that says "Nhân viên" seems to name a column. */
const countHeadings = ({ cells }: ReadRow) => cells.filter((cell) => /^\D/.test(textOf(cell))).length;

/** "Cá nhân" and "Người thân" below "Điện thoại". Below the heading of names somebody may stand who has no number. */
function areParts({ cells: above }: ReadRow, { cells }: ReadRow): boolean {
  let heading = -1;
  return cells.every((cell, place) => {
    if (above[place] !== null) heading = place;
    const isCovered = above[heading + 1] === null && titleOf(textOf(above[heading])).usual !== NAME;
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

/** What the lowest row says above each column, and what all say together: "Cũ" below "Chỉ số" is "Chỉ số cũ". */
function textsAbove(headings: readonly ReadRow[]): { lowest: string[]; whole: string[] } {
  const [lowest, whole]: [string[], string[]] = [[], []];
  for (const { cells } of headings) {
    let text = '';
    for (const [place, cell] of cells.entries()) {
      if (cell !== null) text = textOf(cell);
      lowest[place] = textOf(cell) || (lowest[place] ?? '');
      if (!whole[place]?.endsWith(text)) whole[place] = `${whole[place] ?? ''} ${text}`;
    }
  }
  return { lowest, whole: whole.map((text) => text ?? '') };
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

export function findHeadings(rows: readonly ReadRow[], columns: readonly BatchColumn[]): ListHeadings | null {
  const names = columns.map((column) => ({ column, titles: column.names.map(titleOf) }));
  const named = rows
    .slice(0, MOST_ROWS_ABOVE)
    .map(({ cells }) => closestHeadings([cells.map(textOf)], names));
  const found = headingRows(rows, named);
  if (!found) return null;

  const headings = rows.slice(found.start, found.end);
  const { lowest: texts, whole } = textsAbove(headings);
  const upwards = headings.toReversed();
  const closest = closestHeadings([...upwards.map(({ cells }) => cells.map(textOf)), whole], names, [
    whole,
    textsAbove(upwards).whole,
  ]);
  if (closest.size === 0) return null;
  const places: Places = new Map();
  for (const [column, { row, place }] of closest) {
    const heading = upwards[row];
    places.set(column, heading ? spanOf(column, place, heading, texts) : [place]);
  }
  const said = new Set(whole.flatMap((text) => titlesOf(text)).map(({ usual }) => usual));
  const foreign = names.filter(
    ({ column, titles }) =>
      !places.has(column) && titles.some(({ usual, isBare }) => isBare && said.has(usual)),
  );
  const isSure =
    places.size > 1 || texts.some((text) => isCounterHeading(text) || WHOLE_NAME.test(titleOf(text).plain));
  return {
    end: found.end + Number(areColumnNumbers(rows[found.end])),
    texts,
    places,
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
