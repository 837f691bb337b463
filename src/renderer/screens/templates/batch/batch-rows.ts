import type { Profile } from '@qor/core/account';
import { daysBetween, toDateKey } from '@qor/core/dates';
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { isMoment, isYearAlone, usesClock } from '@qor/core/moments';
import { sum } from '@qor/core/numbers';
import { markName } from '@qor/core/placeholders';
import { isCounterHeading } from '@qor/core/report-suggestions';
import {
  type FieldSource,
  type FieldType,
  type FieldValues,
  isAsked,
  type TemplateField,
  WORD_SHEET,
} from '@qor/core/template-fields';
import { normalizeBatchValue, sourceValue, spanStart } from '@qor/core/template-forms';
import { cutText, normalizeSearchText } from '@qor/core/text';
import { dayKindOf, readTypedDay, readTypedMoment } from '@qor/core/typed-moments';
import { readFigure } from '@qor/core/typed-numbers';
import type { ReadCell, ReadRow, ReadSheet } from '@qor/office/tables/read-table';
import { uiTexts } from '../../../texts/ui-texts';
import {
  areColumnNumbers,
  type Doubts,
  findHeadings,
  type ListHeadings,
  MOST_ROWS_ABOVE,
  type Places,
  separateLists,
} from './list-headings';
import {
  arePeople,
  findRecords,
  isSureTotal,
  type LeftOut,
  type Named,
  SIGNER,
  SIGNING,
  textOf,
} from './list-records';
import { fieldTitlesOf, isName, isServed, isWholeName, type Title, titleOf } from './list-titles';

/** The table of a batch, in which every row is one document, and how other tables get into it. */

export const MAX_BATCH_ROWS = 200;
const STARTING_ROWS = 3;

const texts = uiTexts.template.batch;

export interface BatchRow {
  key: string;
  title: string;
  number: string;
  /** Of the cells that were changed, also of those that were emptied. */
  values: FieldValues;
}

interface FieldColumn {
  key: string;
  header: string;
  /** What the heading of a list may say: its header, or what the template calls it. */
  names: readonly string[];
  field: TemplateField;
  /** How surely papers are called after it, 0 most. */
  rank: number;
  /** What its cells show until they are changed. */
  start: string;
  /** Where the user's name has to stand for that: it is a detail of whoever is named there. */
  person?: FieldColumn;
}

export type BatchColumn =
  (Pick<FieldColumn, 'header' | 'names'> & { key: 'title' | 'number'; field?: never }) | FieldColumn;

/** What the profile says of the user and of nobody else. */
const PERSONAL: readonly FieldSource[] = ['jobTitle', 'department', 'email', 'phone'];

interface BatchPlace {
  row: number;
  column: number;
}

export function newBatchRow(): BatchRow {
  return { key: crypto.randomUUID(), title: '', number: '', values: {} };
}

export function startingRows(): BatchRow[] {
  return Array.from({ length: STARTING_ROWS }, newBatchRow);
}

export function isBlankBatchRow({ title, number, values }: BatchRow): boolean {
  return [title, number, ...Object.values(values)].every((text) => text.trim() === '');
}

/** After which columns papers are called, the surest way first: rather "6A" than its "Giáo viên chủ nhiệm", who has several. */
const CALLED_AFTER: readonly ((names: readonly Title[]) => boolean)[] = [
  (names) => names.length > 0 && names.every(isWholeName),
  (names) => names.some((name) => isName(name) && isServed(name.whose)),
  (names) => !names.some(({ said }) => /^(?:bien )?(?:so|ma|ngay)(?= |$)/.test(said)),
  () => true,
];

function rankOf(names: readonly string[]): number {
  const titles = names.filter(Boolean).flatMap(fieldTitlesOf);
  return CALLED_AFTER.findIndex((isOne) => isOne(titles));
}

/** Lists have no place in a table of documents. */
export function batchColumns(fields: readonly TemplateField[], profile: Profile): BatchColumn[] {
  const { title, number } = texts.columns;
  const entered = fields.filter((field) => isAsked(field) && !field.isRepeated);
  const namesOf = (source: FieldSource) =>
    fields.filter((field) => field.source === source).flatMap(({ label, token }) => [label, token]);
  let person: FieldColumn | undefined;
  return [
    { key: 'title', header: title, names: [title, ...namesOf('documentTitle')] },
    { key: 'number', header: number, names: [number, ...namesOf('documentNumber')] },
    ...entered.map((field) => {
      const { id: key, label: header, token, source, type } = field;
      const start = sourceValue(field, profile);
      const names = [header, token];
      const column: FieldColumn = { key, header, names, field, rank: rankOf(names), start };
      if (PERSONAL.includes(source)) return person ? { ...column, person } : { ...column, start: '' };
      if (source === 'displayName' && column.start) person = column;
      // Any other text, such as a customer, may name somebody whose details follow.
      else if (source === 'none' && (type === 'text' || type === 'choice')) person = undefined;
      return column;
    }),
  ];
}

export const fieldsOf = (columns: readonly BatchColumn[]) => columns.flatMap(({ field }) => field ?? []);

export function cellText(row: BatchRow, column: BatchColumn): string {
  if (!column.field) return row[column.key];
  const { key, start, person } = column;
  const isOwn = !person || markName(cellText(row, person)) === markName(person.start);
  return row.values[key] ?? (isOwn ? start : '');
}

const isFromProfile = (row: BatchRow, column: BatchColumn) =>
  column.field !== undefined && row.values[column.key] === undefined && cellText(row, column) !== '';

function isYear(field: TemplateField | undefined, value: string): boolean {
  return field?.type === 'dateTime' && isYearAlone(value, field.time);
}

/** Whether a text stands where a day or a time should. */
export function isUnread(field: TemplateField | undefined, value = ''): boolean {
  return field?.type === 'dateTime' && value !== '' && !isMoment(value, field.time) && !isYear(field, value);
}

export function withCell(row: BatchRow, column: BatchColumn, text: string): BatchRow {
  return column.field
    ? { ...row, values: { ...row.values, [column.key]: text } }
    : { ...row, [column.key]: text };
}

/**
 * A row without a title is named after the person whom it is about, who is found among many papers, or else after the first
 * value that is no mere number or day, but not after what comes again and again in the `rows`. One without values has its number.
 */
export function batchTitle(
  row: BatchRow,
  columns: readonly BatchColumn[],
  base: string,
  rowNumber: number,
  rows: readonly BatchRow[] = [],
): string {
  const entryOf = ({ values }: BatchRow, { key }: BatchColumn) => values[key]?.trim() ?? '';
  const entered = columns.flatMap((column) =>
    column.field && column.field.type !== 'checkbox' && entryOf(row, column) ? column : [],
  );
  entered.sort((one, other) => one.rank - other.rank);
  const isTelling = (column: BatchColumn) =>
    2 * new Set(rows.map((one) => entryOf(one, column))).size > rows.length;
  const called = entered.find(isTelling) ?? entered[0];
  const name = called ? entryOf(row, called).split(/\r?\n/)[0] : rowNumber;
  return cutText(row.title.trim() || `${base} - ${name}`, MAX_TITLE_LENGTH);
}

const WRITTEN_DAY = /^(\d{1,2})([/.-])(\d{1,2})(?=[/.-]\d)/;
const MONTHS = 12;

/** Formats for accounts show 0 as a dash with room around it, which is how it is copied. A typed one stands alone. */
const ACCOUNT_ZERO = /^\s+[-–—]\s+(?:đ|₫|vnđ|vnd)?\s*$/i;
const DASH = /^[-–—]$/;

/** These take a number or a date as it is, and the others as the workbook shows it. */
export const EXACT_TYPES: readonly FieldType[] = ['number', 'money', 'dateTime'];

/** Some exported times have them. */
const PARTS_OF_SECOND = /(?<=:\d\d)\.\d+Z?$/;

/**
 * Whether a day stands with something that the field would lose: "31/12/2026 (gia hạn)", or the hour of a meeting. Exported
 * days have an hour that nobody asks for.
 */
function saysMore(text: string, { label, time }: TemplateField): boolean {
  const { date, clock, isWhole } = readTypedMoment(text.replace(PARTS_OF_SECOND, ''), undefined, 'birth');
  const losesHour = !usesClock(time) && clock !== null && !clock.startsWith('00:00');
  return date !== null && (!isWhole || (losesHour && !/ngay|date/.test(normalizeSearchText(label))));
}

const MOST_DAYS_AROUND = 92;

/** For each row of a column of days, when the span began that the day ends. */
type SpanStarts = readonly (string | undefined)[];

/**
 * The days of a column where all of them lie around today, also those without their year. Beside days of other years these
 * may be any, and "5/12" beside "12/26" is a month.
 */
function readDaysAround(texts: readonly string[], field: TemplateField, starts: SpanStarts): string[] | null {
  const { label, time } = field;
  const today = toDateKey(new Date());
  const days = texts.map((text, row) =>
    /\d/.test(text) ? readTypedDay(text, starts[row], dayKindOf(label)) : text,
  );
  const isFar = (day: string) => Math.abs(daysBetween(today, day)) > MOST_DAYS_AROUND;
  const areAround = days.every((day): day is string => day !== null && !isFar(day));
  return areAround && time.parts.includes('day') ? days : null;
}

/**
 * A column of days is written in one order of day and month, which some of them tell: 1/15/2027 makes 1/4/2027 the
 * fourth of January. Where they tell different ones nobody can know, and the texts stay for the user to correct.
 */
function readDays(days: readonly string[], field: TemplateField, starts: SpanStarts): string[] {
  const written = days.flatMap((text) => {
    const [, first, , second] = WRITTEN_DAY.exec(text) ?? [];
    const isDay = Math.min(Number(first), Number(second)) <= MONTHS;
    return isDay ? [{ first: Number(first), second: Number(second) }] : [];
  });
  const isDayFirst = written.every(({ second }) => second <= MONTHS);
  const isMonthFirst = written.every(({ first }) => first <= MONTHS);
  return (readDaysAround(days, field, starts) ?? days).map((text) => {
    if (saysMore(text, field)) return text;
    if (isDayFirst || !WRITTEN_DAY.test(text)) return normalizeBatchValue(field, text);
    return isMonthFirst ? normalizeBatchValue(field, text.replace(WRITTEN_DAY, '$3$2$1')) : text;
  });
}

/**
 * A workbook may calculate with an amount, but a letter says it rounded as the list does: 8,653,846 and not
 * 8653846,1538. The day behind a year that is all a cell shows was made up.
 */
function exactText({ text, value }: Exclude<ReadCell, string | null>, field: TemplateField): string {
  if (field.type === 'dateTime') return isYear(field, text) ? text : value;
  const [shown, exact] = [text, value].map((figure) => readFigure(figure)?.value ?? Number.NaN);
  return Math.abs(shown! - exact!) < 1 && field.sheet === WORD_SHEET ? text : value;
}

/** The values of a column from the cells of another program: "x" becomes a tick, "5/3/2026" a date. */
function readColumn(cells: readonly ReadCell[], { field }: BatchColumn, starts: SpanStarts): string[] {
  const isExact = field !== undefined && EXACT_TYPES.includes(field.type);
  const shown = cells.map((cell) => {
    const given = isExact && cell && typeof cell !== 'string' ? exactText(cell, field) : textOf(cell);
    // A control of one line shows its words as one where a line ended.
    return field?.type === 'multiline' ? given : given.replace(/(?<!\s)\s*\n\s*/g, ' ');
  });
  if (!field) return shown;
  if (field.type === 'dateTime') return readDays(shown, field, starts);
  const isAmount = field.type === 'number' || field.type === 'money' || areAmounts(shown);
  return shown.map((text) => (isAmount && DASH.test(text) ? '0' : normalizeBatchValue(field, text)));
}

/** Whether the thousands of some stand apart, and none is anything but a number or a dash. */
function areAmounts(cells: readonly string[]): boolean {
  const figures = cells.filter((text) => text && !DASH.test(text)).map(readFigure);
  return figures.every((figure) => figure !== null) && figures.some((figure) => figure?.isGrouped);
}

/** What a record says in some columns together: a name may stand in two. */
function cellOf({ cells }: ReadRow, places: readonly number[]): ReadCell {
  const parts = places.map((place) => cells[place] ?? '').filter((part) => part !== '');
  return parts.length > 1 ? parts.map(textOf).join(' ') : (parts[0] ?? '');
}

/**
 * What a record leaves empty becomes empty, also where the user's own details would stand. These don't stand either for
 * what the list tells only of somebody else.
 */
function fillRows(
  rows: readonly BatchRow[],
  records: readonly ReadRow[],
  places: Places,
  foreign: readonly BatchColumn[] = [],
): BatchRow[] {
  const empty = Object.fromEntries(foreign.map(({ key }) => [key, '']));
  const fields = fieldsOf([...places.keys()]);
  const filled = rows.map((row) => ({ ...row, values: { ...empty, ...row.values } }));
  for (const [column, own] of places) {
    const { field } = column;
    const starts = filled.map(({ values }) => field && spanStart(field, fields, values));
    const cells = records.map((record) => cellOf(record, own));
    for (const [index, text] of readColumn(cells, column, starts).entries()) {
      const row = filled[index]!;
      if (column.field) row.values[column.key] = text;
      else row[column.key] = text;
    }
  }
  return filled;
}

/**
 * Without what stands behind an empty column and ends before the list does: there the people of each department are counted.
 */
function ownPlaces(places: Places, headings: readonly string[], records: readonly ReadRow[]): Places {
  const start = headings.findIndex(Boolean);
  const gap = headings.findIndex(
    (heading, place) => place > start && !heading && records.every(({ cells }) => !textOf(cells[place])),
  );
  // Notes of a few people would stand alone in their rows.
  const behind = records.map(({ cells }) => cells.slice(gap).filter(textOf).length);
  const isTable = gap > 0 && behind.at(-1) === 0 && behind.some(Boolean) && !behind.includes(1);
  return isTable ? new Map([...places].filter(([, own]) => own[0]! < gap)) : places;
}

/** What was copied has no name. */
type SheetRows = Omit<ReadSheet, 'name'> & Partial<ReadSheet>;

interface FoundList {
  records: readonly ReadRow[];
  places: Places;
  left: Partial<LeftOut>;
  named?: readonly Named[];
  foreign?: readonly BatchColumn[];
  doubts?: Doubts;
  /** What begins the records that may be notes or signatures. */
  unlikely?: readonly string[];
  isSure: boolean;
}

/**
 * The records of the program's own table. Whatever a row says, it is one, but for totals, groups and headings that somebody
 * added, and what stands below the last with those who sign. Where one looks otherwise, the user is asked to look, too.
 */
function ownRecords(
  heading: ReadRow,
  rows: readonly ReadRow[],
  hidden: readonly number[],
  places: Places,
): Pick<FoundList, 'records' | 'left' | 'named' | 'unlikely'> {
  const headings = heading.cells.map(textOf);
  const asked = [...places].filter(([{ field }]) => field);
  const isEntry = ({ cells }: ReadRow) => asked.some(([, [place]]) => textOf(cells[place!]));
  const isFull = ({ cells }: ReadRow, own = asked) => own.every(([, [place]]) => textOf(cells[place!]));
  const isHeading = (row: ReadRow) =>
    row.cells.every((cell, place) => textOf(cell) === headings[place]) ||
    (row === rows[0] && areColumnNumbers(row) && isFull(row, [...places]));
  const isNumber = (heading = '') => heading === texts.columns.number || isCounterHeading(heading);
  const isNumbered = ({ cells }: ReadRow) =>
    cells.every((cell, place) => !textOf(cell) || isNumber(headings[place]));
  const nameOf = ({ cells }: ReadRow) => cells.map(textOf).find(Boolean) ?? '';
  const isSomebody = ({ cells }: ReadRow) => arePeople((people ?? []).map((place) => cells[place]));
  // Whoever is invited for a day may stand in the last row, which is full then.
  const isEnd = (row: ReadRow) =>
    !isSomebody(row) &&
    row.cells.map(textOf).some((text) => SIGNING.test(text) && (SIGNER.test(text) || !isFull(row)));

  const filled = rows.filter(nameOf);
  const others = filled.filter(({ cells }) => !isSureTotal(cells.map(textOf)));
  const entries = others.filter((row) => isEntry(row) && !isHeading(row));
  const blank = others.filter((row) => !isEntry(row) && isNumbered(row)).length;
  const [, people] = asked.find(([{ names }]) => names.map(titleOf).some(isName)) ?? asked[0] ?? [];
  const likely = new Set(findRecords(entries, headings, new Set(hidden), people).records);
  const last = entries.findLastIndex((row) => likely.has(row));
  const end = entries.findIndex((row, index) => last >= 0 && index > last && isEnd(row));
  const records = end < 0 ? entries : entries.slice(0, end);
  const below = entries.slice(records.length);
  return {
    records,
    left: {
      hidden: hidden.filter((row) => row > heading.number).length,
      totals: filled.length - others.length,
      groups: others.length - entries.length - blank,
      below: below.length,
      blank,
    },
    named: below.map((row) => ({ reason: 'below', name: nameOf(row) })),
    unlikely: records.flatMap((row) => (likely.has(row) ? [] : nameOf(row))),
  };
}

/** The table that the program saves for a batch has all of its columns, or on its own sheet nothing but some of them. */
function findOwnTable({ name, rows, hidden }: SheetRows, columns: readonly BatchColumn[]): FoundList | null {
  for (const [index, row] of rows.slice(0, MOST_ROWS_ABOVE).entries()) {
    const headings = row.cells.map((cell) => markName(textOf(cell)));
    const places: Places = new Map(
      columns.flatMap((column) => {
        const place = headings.indexOf(markName(column.header));
        // The next column of that name stands behind it.
        headings.fill('', place, place + 1);
        return place < 0 ? [] : [[column, [place]]];
      }),
    );
    const isPart = name === texts.sample && index === 0 && !headings.some(Boolean);
    if (places.size < columns.length && !isPart) continue;
    return { ...ownRecords(row, rows.slice(index + 1), hidden, places), places, isSure: true };
  }
  return null;
}

/** A long list repeats its headings on a hundred pages. */
const MOST_HEADING_ROWS = 5;

interface SheetList extends ListHeadings, ReturnType<typeof findRecords> {
  /** The number of the last row of its headings. */
  top: number;
}

/** Of several lists one, whose columns are those of the batch. */
function joined(lists: readonly SheetList[], columns: readonly BatchColumn[]) {
  const records = lists.flatMap((list) =>
    list.records.map(({ number, cells }) => ({
      number,
      cells: columns.map((column) => cellOf({ number, cells }, list.places.get(column) ?? [])),
    })),
  );
  const found = columns.flatMap((column, index): [BatchColumn, number[]][] =>
    lists.some(({ places }) => places.has(column)) ? [[column, [index]]] : [],
  );
  return { records, places: new Map(found) };
}

/** People may stand in several lists of a sheet. One that names nobody lists something else. */
function findList({ rows, hidden }: SheetRows, columns: readonly BatchColumn[]): FoundList | null {
  const fullest = findHeadings(rows, columns);
  if (!fullest) return null;
  const { people } = fullest;
  const unseen = new Set(hidden);
  const taken: SheetList[] = [];
  let others = 0;
  for (const [index, { rows: own, heading }] of separateLists(rows, fullest).entries()) {
    const headings = findHeadings(index ? own.slice(0, MOST_HEADING_ROWS) : own, columns);
    const { end, texts } = headings ?? { end: heading + 1, texts: own[heading]!.cells.map(textOf) };
    const found = findRecords(own.slice(end), texts, unseen, headings?.places.get(people));
    if (headings?.places.has(people)) {
      const places = ownPlaces(headings.places, texts, found.records);
      taken.push({ ...headings, ...found, places, top: own[end - 1]!.number });
    } else others += found.records.length;
  }
  const [first, ...further] = taken;
  if (!first) return null;
  const count = (reason: keyof SheetList['left']) => sum(taken.map(({ left }) => left[reason]));
  return {
    ...joined(taken, columns),
    left: {
      hidden: hidden.filter((number) => number > first.top).length,
      totals: count('totals'),
      groups: count('groups') + sum(further.map(({ end }) => end)),
      below: count('below'),
      blank: count('blank'),
      others,
    },
    named: taken.flatMap(({ named }) => named),
    foreign: fullest.foreign,
    doubts: new Map(taken.flatMap(({ doubts }) => [...doubts])),
    isSure: fullest.isSure,
  };
}

interface TakenRows {
  rows: BatchRow[];
  /** For the user: what was taken from the list and what was not, with its reason. */
  note: string;
}

interface Taking extends FoundList {
  columns: readonly BatchColumn[];
  /** Those that were written. */
  taken: readonly BatchRow[];
  sheet: string;
  /** How many records there is no room for, and the row of the sheet in which the first of them stands. */
  cut: number;
  next: number | undefined;
}

/** A whole second list may stand below the first. */
const MOST_NAMES_LENGTH = 300;

function describe(taking: Partial<Taking>): string {
  const { taken, sheet, columns = [], places, left = {}, named = [], unlikely = [], cut = 0, next } = taking;
  const missing = columns.filter((column) => !places?.has(column));
  const headers = (list: readonly BatchColumn[]) => list.map(({ header }) => header).join(', ');
  const own = missing.filter((column) => taken?.some((row) => isFromProfile(row, column)));
  const reasons = Object.entries(left).filter(([, rows]) => rows > 0) as [keyof LeftOut, number][];
  function listed(names: readonly string[]): string {
    const all = names.join(', ');
    return all.length > MOST_NAMES_LENGTH ? `${cutText(all, MOST_NAMES_LENGTH)}…` : all;
  }
  const namesOf = (reason: keyof LeftOut) =>
    listed(named.flatMap((one) => (one.reason === reason ? one.name : [])));
  const sentences = [
    taken && texts.loaded(taken.length),
    missing.length > 0 && texts.missing(headers(missing)),
    own.length > 0 && texts.fromProfile(headers(own)),
    ...(['owner', 'name'] as const).map((doubt) => {
      const doubtful = columns.filter((column) => taking.doubts?.get(column) === doubt);
      return doubtful.length > 0 && texts.doubts[doubt](headers(doubtful));
    }),
    unlikely.length > 0 && texts.doubts.rows(listed(unlikely)),
    sheet && texts.sheet(sheet),
    reasons.length > 0 &&
      texts.left(
        sum(reasons.map(([, rows]) => rows)),
        reasons.map(([reason, rows]) => texts.leftReasons[reason](rows, namesOf(reason))).join(', '),
      ),
    cut > 0 && texts.cut(MAX_BATCH_ROWS, cut),
    next !== undefined && texts.next(next),
  ];
  return sentences.filter(Boolean).join(' ');
}

/** The records of the first sheet that has a list with any of the columns. */
export function rowsFromTable(
  sheets: readonly ReadSheet[],
  columns: readonly BatchColumn[],
): TakenRows | null {
  const lists = [findOwnTable, findList].flatMap((find) => sheets.map((sheet) => ({ sheet, find })));
  for (const { sheet, find } of lists) {
    const list = find(sheet, columns);
    // A cover sheet may name the department.
    if (!list || (!list.isSure && list.records.length === 0)) continue;
    const { records, places, left, foreign } = list;
    const filled = fillRows(records.map(newBatchRow), records, places, foreign).flatMap((row, index) =>
      isBlankBatchRow(row) ? [] : [{ row, number: records[index]!.number }],
    );
    const rows = filled.slice(0, MAX_BATCH_ROWS).map(({ row }) => row);
    const note = describe({
      ...list,
      columns,
      taken: rows,
      sheet: sheet.name,
      left: { ...left, blank: (left.blank ?? 0) + records.length - filled.length },
      cut: filled.length - rows.length,
      next: filled[rows.length]?.number,
    });
    return { rows, note };
  }
  return null;
}

/** Nothing that is known of one person stays with another who is written over the first. */
function writeOver(before: readonly BatchRow[], { records, places, foreign }: FoundList): BatchRow[] {
  const written = fillRows(before, records, places, foreign);
  const others = fillRows(
    before.map(({ key }) => ({ ...newBatchRow(), key })),
    records,
    places,
    foreign,
  );
  return before.map((row, index) => {
    const isSame = [...places.keys()].every((column) => {
      const known = column.field ? row.values[column.key] : row[column.key];
      return !known || known === cellText(written[index]!, column);
    });
    return (isSame ? written : others)[index]!;
  });
}

/**
 * Writes a table from a cell on. One with headings goes where these say; of any other, columns beyond the last are left
 * out, and every row that is in sight is written: the user has picked them. A row that was made goes on showing what its
 * document holds, and who would stand there instead gets a new row. Rows beyond those that a batch holds are left out.
 */
export function pasteIntoBatch(
  rows: readonly BatchRow[],
  columns: readonly BatchColumn[],
  from: BatchPlace,
  table: SheetRows,
  isMade: (row: BatchRow) => boolean = () => false,
): TakenRows {
  const copied = table.rows.map(({ number, cells }) => ({
    number,
    cells: cells.map((cell) => (ACCOUNT_ZERO.test(textOf(cell)) ? '0' : cell && textOf(cell).trim())),
  }));
  const targetsOf = (records: readonly ReadRow[]) =>
    records.map((_, index) => {
      const row = rows[from.row + index];
      return row && !isMade(row) ? row : newBatchRow();
    });

  function withRows(written: readonly BatchRow[], places: Places): { rows: BatchRow[]; cut: number } {
    const changed = new Map(written.map((row) => [row.key, row]));
    const added = written.filter((row, index) => {
      const before = rows[from.row + index];
      const isNew = (column: BatchColumn) => cellText(row, column) !== cellText(before!, column);
      return !before || (isMade(before) && [...places.keys()].some(isNew));
    });
    const all = [...rows.map((row) => changed.get(row.key) ?? row), ...added];
    const beyond = all.slice(MAX_BATCH_ROWS).filter((row) => !isBlankBatchRow(row));
    return { rows: all.slice(0, MAX_BATCH_ROWS), cut: beyond.length };
  }

  const filled = copied.filter(({ cells }) => cells.some(Boolean));
  const copy = { rows: filled, hidden: table.hidden };
  const list = findOwnTable(copy, columns) ?? findList(copy, columns);
  if (list?.isSure) {
    const written = writeOver(targetsOf(list.records), list);
    const { rows: all, cut } = withRows(written, list.places);
    const taken = written.slice(0, written.length - cut);
    return { rows: all, note: describe({ ...list, columns, taken, cut }) };
  }

  const width = Math.max(0, ...copied.map(({ cells }) => cells.length));
  const covered = columns.slice(from.column, from.column + width);
  const places: Places = new Map(covered.map((column, index) => [column, [index]]));
  const { rows: all, cut } = withRows(fillRows(targetsOf(copied), copied, places), places);
  return { rows: all, note: describe({ left: { hidden: table.hidden.length }, cut }) };
}
