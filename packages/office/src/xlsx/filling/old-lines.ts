import { type CellAddress, type CellRange, cellName, parseCell } from '@qor/core/cells';
import { headingOf, isCounterHeading, STEP, SURE_TOTAL } from '@qor/core/report-suggestions';
import type { FillItem } from '@qor/core/template-values';
import { readTypedMoment } from '@qor/core/typed-moments';
import type { Corner } from '../../formula/references';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { formulasAbout } from '../editing/formula-texts';
import { countsOn, followsLineAbove, referencesOf } from '../editing/own-row';
import type { Sheet } from '../sheet';
import {
  emptyRowsBelow,
  filledCells,
  type GrowingList,
  isConstant,
  isDotted,
  isOfLine,
  isRuled,
  isSameFormula,
  type ListLines,
  linesOf,
  NUMBER,
  totalledRows,
} from './list-lines';

/*
 * The report of an earlier month often serves as the form. Below its headings stand the work of that month and what a
 * superior asks for, and both may look alike: "3 | Thay đèn", "4 | Hàng tồn cuối tháng". What came of the work tells them apart:
 *
 * - The rows stand in groups, which titles part, and the first group that says what came of its work is that of last month.
 *   It goes, down to the last row that says so. What stands below may be the superior's.
 * - Where no group does, the rows are duties. They stay, and the new work begins below them.
 *
 * A line too many is seen, and named; a word that is gone can't be found again.
 */

/** What a row below the headings says. */
export interface ListRow {
  row: number;
  name: string;
  /**
   * Lines begin with a number, with the mark of a step, or with neither. A title is whatever else parts them: "Tổ xe",
   * "Khó khăn", a total, the headings of another table.
   */
  kind: 'numbered' | 'step' | 'plain' | 'title';
  number: number;
  /** Whether it says what came of the work. */
  hasResult: boolean;
  /** Whether a total counts it, or it has a day where the first line has one. */
  isOfWork: boolean;
  /** Whether it says a state that new work has, too. */
  hasState: boolean;
  /** Whether it says a day or any state of work. */
  saysWork: boolean;
  isFramed: boolean;
  /** Whether its frame, its day or the next number shows that it is of the list. */
  isSure: boolean;
}

export interface SortedRows {
  /** The rows of the work of last month; the new work begins in the first. */
  old: readonly ListRow[];
  /** Where there is none, the duties below which the new work begins. */
  duties: readonly ListRow[];
  /** What stays but may be old, too. */
  left: readonly ListRow[];
}

/** Lines that go on stand in a group, with their steps. */
function groupsOf(rows: readonly ListRow[]): ListRow[][] {
  const goesOnFrom = (first: ListRow, { kind, number, hasResult, isSure }: ListRow) => {
    switch (kind) {
      case 'numbered':
        // What begins again from 1 may be questions or a plan.
        return first.kind === 'numbered' && isSure && number > 1;
      case 'plain':
        if (first.kind === 'numbered') return isSure && hasResult;
        // A list that begins with nothing but a name may have a title for each group.
        return first.kind === 'plain' && isSure && (rows[0]!.hasResult || hasResult === first.hasResult);
      case 'step':
        return first.kind !== 'title';
      case 'title':
        return first.kind === 'title';
    }
  };
  const groups: ListRow[][] = [];
  for (const row of rows) {
    const group = groups.at(-1);
    if (group && goesOnFrom(group[0]!, row)) group.push(row);
    else groups.push([row]);
  }
  return groups;
}

/** Sorts the rows from the first line to the end of its list. */
export function sortRows(rows: readonly ListRow[]): SortedRows {
  const [first = [], next = []] = groupsOf(rows);
  const isWork = (group: readonly ListRow[]) =>
    group.some(({ kind, hasResult }) => hasResult && kind === group[0]!.kind);
  // Right below duties the work of last month counts from 1 again.
  const work = isWork(first) ? first : isWork(next) && next[0]!.isSure ? next : [];
  // Where work has its days, what has none and no state of work may be the answer to a question.
  const hasDays = work.some(({ isOfWork }) => isOfWork);
  const last = work.findLastIndex(
    ({ kind, hasResult, isOfWork, hasState }) =>
      (kind === 'step' || kind === work[0]!.kind) && (hasDays ? isOfWork || hasState : hasResult),
  );
  const old = work.slice(0, last + 1);
  const known = new Set(old);
  const isLeft = (row: ListRow) =>
    !known.has(row) && row.kind !== 'title' && (row.isFramed || !rows[0]!.isFramed);
  // An empty row below duties is room for more.
  const duties = old.length > 0 ? [] : first.filter(({ row }, index) => row === first[0]!.row + index);
  return { old, duties, left: rows.filter(isLeft) };
}

export interface OldList extends ListLines {
  /** The columns in which the lines are counted from 1. */
  numbers: readonly number[];
  /** The names of the cells of all fields. */
  taken: ReadonlySet<string>;
  /** The last row before the next list. */
  end: number;
}

const textOf = (sheet: Sheet, address: CellAddress) =>
  String(storedValue(sheet, address) ?? '')
    .normalize('NFC')
    .trim();

/** The number of a line; `last` is that of the line above, from which a formula may count on. */
function numberIn(sheet: Sheet, address: CellAddress, last = 0): number | null {
  if (countsOn(readableFormula(sheet, address) ?? '', address)) return last + 1;
  const [, digits] = NUMBER.exec(textOf(sheet, address)) ?? [];
  return digits === undefined ? null : Number(digits);
}

/** `items` are those of its sheet. */
export function oldListOf(sheet: Sheet, list: GrowingList, items: readonly FillItem[]): OldList {
  const lines = linesOf(sheet, list);
  const { row } = list;
  const numbers = lines.runs
    .map(({ start }) => start)
    .filter((column) => numberIn(sheet, { row, column }) === 1);
  const lists = items.flatMap(({ field }) => (field.isRepeated ? (parseCell(field.cell)?.row ?? []) : []));
  const end = Math.min(
    sheet.lastCell().row,
    ...lists.filter((other) => other > row).map((other) => other - 1),
  );
  return { ...lines, numbers, taken: new Set(items.map(({ field }) => field.cell)), end };
}

/** Whether a cell goes on from the line above, like a running total. Only the lines below the first say how. */
const goesOn = (sheet: Sheet, cell: CellAddress) =>
  followsLineAbove(readableFormula(sheet, cell) ?? '', cell);

const isSaid = (sheet: Sheet, cell: CellAddress) => isConstant(sheet, cell) && !isDotted(sheet, cell);

const WORD = /\p{L}{2}/u;
const FIGURE = /^\s*\d[\d.,\s]*$/;

/** Whether a cell is as wide as that of the first line, and neither calculates something else nor has "B" for its number. */
function isLikeFirst(sheet: Sheet, lines: OldList, cell: CellAddress): boolean {
  const source = { ...cell, row: lines.row };
  const isAsWide = sheet.range(cell).to.column === sheet.range(source).to.column;
  const isOfLines = lines.numbers.includes(cell.column)
    ? !/\p{Lu}|\p{L}{2}/u.test(textOf(sheet, cell))
    : isConstant(sheet, cell) || isSameFormula(sheet, source, cell) || goesOn(sheet, cell);
  return isAsWide && isOfLines && (cell.row === lines.row || !lines.taken.has(cellName(cell)));
}

const isDay = (sheet: Sheet, cell: CellAddress) =>
  sheet.workbook.styles.isDate(sheet.styleIndex(cell))
    ? typeof storedValue(sheet, cell) === 'number'
    : readTypedMoment(textOf(sheet, cell)).date !== null;

/**
 * What nearly all forms have below the work. No work begins like the first, nor is any called by nothing but the words of the
 * second. The third is still to come.
 */
const SECTIONS = [
  /^\P{L}*(?:(?:những |các )?(?:khó khăn|vướng mắc|tồn tại|thuận lợi|nguyên nhân|(?:ưu|nhược|khuyết) điểm)|người (?:lập|báo cáo))(?!\p{L})/iu,
  /^\P{L}*(?:(?:và|hạn chế|kiến nghị|đề xuất|đề nghị|nhận xét|(?:tự )?(?:đánh giá|xếp loại))(?!\p{L})\P{L}*)+$/iu,
  /^\P{L}*(?:kế hoạch|phương hướng|dự kiến|công việc|việc|mục tiêu)(?: \p{L}+){0,3} (?:tuần|tháng|quý|kỳ|năm) (?:sau|tới)(?!\p{L})/iu,
  SURE_TOTAL,
  /\?$/,
];
/** "B. NHÂN SỰ", "II. Kho" */
const GROUP = /^(?:\p{Lu}|[IVX]+)[.)] /u;

/** How people say the state of work. "nt" is that of the work above. */
const STATE = /^\P{L}*(?:xong|hoàn (?:thành|tất)|đã|đang|chưa|chờ|đạt|đủ|nt)(?!\p{L})/iu;
/** What reports say of work once it has begun. */
const STATES = /^task\.(?:status|progress|done|delay|lateDays)$/;

/** The columns of a list that name the work and say what came of it. The fields of a report are called by their sources. */
function columnsOf({ row, columns, runs, numbers }: OldList, items: readonly FillItem[]) {
  const sources = new Map(items.map(({ field }) => [field.cell, field.label]));
  const texts = [...columns].filter((column) => !numbers.includes(column)).sort((a, b) => a - b);
  const called = (pattern: RegExp) =>
    texts.filter((column) => pattern.test(sources.get(cellName({ row, column })) ?? ''));
  const [title = 0] = [...called(/^task\.title$/), ...texts];
  const states = called(STATES);
  const results = [...states, ...called(/^task\.notes$/)];
  const answers = called(/^task\.(?:status|notes)$/);
  const tellsResult = (column: number) =>
    results.length > 0 ? results.includes(column) : column > title && isOfLine({ runs }, column);
  return { title, answers, tellsResult, states };
}

/** What tells that a table is of one month. */
const OF_MONTH =
  /^\P{L}*kế hoạch\P{L}*$|(?<!\d |từ )(?:tháng|tuần|quý|kỳ) (?:\d|[IVX]+(?!\p{L})|này|sau|tới|tiếp)/iu;

/**
 * The lines of the other tables below a list that were written for one month, by their title or the heading behind "STT". Standing
 * duties and criteria are none. The title of the first table may stand in the row `from`.
 */
function rowsOfMonth(sheet: Sheet, lines: OldList, from: number): ListRow[] {
  const rows: ListRow[] = [];
  let above = '';
  let isOfMonth = false;
  for (let row = from; row <= lines.end; row += 1) {
    const cells = filledCells(sheet, lines, row);
    const texts = cells.map((cell) => textOf(sheet, cell));
    const [name = ''] = texts.filter((text) => WORD.test(text));
    const number = cells[0] ? numberIn(sheet, cells[0]) : null;
    if (isCounterHeading(name)) isOfMonth = [above, texts[1] ?? ''].some((text) => OF_MONTH.test(text));
    else if (number !== null && name && isOfMonth) {
      const unsaid = { hasResult: false, isOfWork: false, hasState: false, saysWork: false, isSure: false };
      rows.push({ row, name, kind: 'numbered', number, isFramed: true, ...unsaid });
    } else if (cells[0]?.column === lines.runs[0]!.start && number === null) isOfMonth = false;
    if (name) above = texts.length === 1 ? name : '';
  }
  return rows;
}

/** The rows with words, from the first line to the end of the list. */
export function readRows(sheet: Sheet, lines: OldList, items: readonly FillItem[]): ListRow[] {
  const { title, answers, tellsResult, states } = columnsOf(lines, items);
  const newStates = new Set(
    items.flatMap(({ field, value }) => (field.label === 'task.status' && value ? value : [])),
  );
  const rows: ListRow[] = [];
  const table = sheet.dataRows(lines.row);
  const isFramed = (row: number) =>
    row <= (table?.to ?? 0) || [...lines.columns].every((column) => isRuled(sheet, { row, column }));
  const isBold = (row: number) =>
    sheet.workbook.styles.describe(sheet.styleIndex({ row, column: title })).font.bold;
  const kindOf = (cells: readonly CellAddress[], name: string, number: number | null): ListRow['kind'] => {
    if (isCounterHeading(name) || SECTIONS.some((pattern) => pattern.test(name))) return 'title';
    const standsOut = isBold(cells[0]!.row) !== isBold(lines.row) || GROUP.test(name);
    if (standsOut || !cells.every((cell) => isLikeFirst(sheet, lines, cell))) return 'title';
    return number !== null ? 'numbered' : STEP.test(textOf(sheet, cells[0]!)) ? 'step' : 'plain';
  };
  const totalled = totalledRows(sheet, lines);
  let isApart = false;
  let count = 0;
  for (let row = lines.row; row <= lines.end; row += 1) {
    const cells = filledCells(sheet, lines, row);
    const words = cells.filter((cell) => WORD.test(textOf(sheet, cell)));
    const [first] = words;
    if (!first || first.column > title) {
      isApart ||= cells.length === 0;
      continue;
    }
    const name = textOf(sheet, first);
    // The plan for the next month and what was spent keep their tables.
    const isState = (cell: CellAddress) => STATES.test(headingOf(textOf(sheet, cell)) ?? '');
    if (isCounterHeading(name) && !words.some(isState)) {
      return [...rows, ...rowsOfMonth(sheet, lines, rows.at(-1)?.row ?? row)];
    }
    const counter = { row, column: lines.runs[0]!.start };
    const number = isDay(sheet, counter) ? null : numberIn(sheet, counter, count);
    const kind = kindOf(cells, name, number);
    const isOfWork =
      totalled.has(row) ||
      cells.some((cell) => isDay(sheet, cell) && isDay(sheet, { ...cell, row: lines.row }));
    // "Tồn quỹ | 4.500.000" answers a question. Of work a bare figure tells how far or how long it went.
    const isAnswer = (cell: CellAddress) =>
      answers.includes(cell.column) && FIGURE.test(sheet.displayText(cell));
    const isResult = (cell: CellAddress) =>
      tellsResult(cell.column) && isSaid(sheet, cell) && !isAnswer(cell);
    const hasState = cells.some((cell) => newStates.has(textOf(sheet, cell)));
    const saysState = (cell: CellAddress) => states.includes(cell.column) && STATE.test(textOf(sheet, cell));
    rows.push({
      ...{ row, name, kind, number: number ?? 0, isOfWork, hasState },
      saysWork: isOfWork || hasState || cells.some(saysState),
      hasResult: kind !== 'title' && (cells.some(isResult) || (isOfWork && states.length === 0)),
      isFramed: isFramed(row),
      isSure: isFramed(row) || isOfWork || hasState || ((number === 1 || number === count + 1) && !isApart),
    });
    count = number ?? count;
    isApart = false;
  }
  return rows;
}

/** More would be read by nobody, and are no exceptions among the work. */
const MOST_NAMED = 5;

/**
 * What old lines are called that may be questions of a superior: amid the work they say neither a day nor a state. The list
 * begins with work, and steps belong to theirs.
 */
export function doubtfulNames(old: readonly ListRow[]): string[] {
  const doubtful = old.slice(1).filter((row) => row.kind !== 'step' && !row.saysWork);
  const isTold = old.some(({ saysWork }) => saysWork) && doubtful.length <= MOST_NAMED;
  return isTold ? doubtful.map(({ name }) => name) : [];
}

/** "9–11, 14" */
export function rowsText(found: readonly Pick<ListRow, 'row'>[]): string {
  const rows = found.map(({ row }) => row);
  const all = new Set(rows);
  const starts = rows.filter((row) => !all.has(row - 1));
  const ends = rows.filter((row) => !all.has(row + 1));
  return starts.map((row, index) => (row === ends[index] ? String(row) : `${row}–${ends[index]}`)).join(', ');
}

/**
 * Takes away what the first old line says in columns without a field: it would be said of all new work. What is merged down
 * to the `last` stands beside all lines.
 */
export function forgetFirstLine(sheet: Sheet, lines: OldList, last: number): void {
  for (const cell of filledCells(sheet, lines)) {
    const { to } = sheet.range(cell);
    const isBeside = to.row > cell.row && to.row >= last;
    const isField = lines.columns.has(cell.column) || lines.taken.has(cellName(cell));
    const isOwn = isConstant(sheet, cell) && !isField && !lines.numbers.includes(cell.column);
    if (isOwn && !isBeside) sheet.setRuns(cell, []);
  }
}

/**
 * Empties the old lines down to `last` where their rows have to stay: the form has drawn more of them than were filled,
 * something else or a merged cell stands beside them, they have a running total, or a formula elsewhere looks at one of them.
 */
export function emptyOldLines(sheet: Sheet, lines: OldList, last: number): boolean {
  const next = last + 1;
  const { row: first, columns, numbers } = lines;
  const isDrawn = [...columns].some((column) => isRuled(sheet, { row: next, column }));
  const isSpare = isDrawn && emptyRowsBelow(sheet, { ...lines, row: last, count: 1 }, lines.taken) > 0;
  const rows = Array.from({ length: last - first }, (_, index) => first + index + 1);
  const hasToStay = (row: number) =>
    sheet.cellsIn(row).some((cell) => {
      if (!isOfLine(lines, cell.column)) return sheet.hasContent(cell);
      return !numbers.includes(cell.column) && goesOn(sheet, cell);
    });
  const isBeside = ({ from, to }: CellRange) =>
    from.row >= first && from.row <= last && to.row > from.row && isOfLine(lines, from.column);
  const isGoing = ({ row, column }: Pick<Corner, 'row' | 'column'>) =>
    Number(row) > first && Number(row) <= last && isOfLine(lines, column ?? 0);
  const isNamed = [...formulasAbout(sheet)].some(
    ({ sheet: other, address, formula, isHere }) =>
      !(other === sheet && isGoing(address)) &&
      referencesOf(formula)?.some(
        ({ sheet: name, from, to }) => isHere(name) && isGoing(from) && isGoing(to ?? from),
      ),
  );
  if (!isSpare && !isNamed && !rows.some(hasToStay) && !sheet.merges.some(isBeside)) return false;
  const keepsNumbers = isSpare && numbers.some((column) => sheet.hasContent({ row: next, column }));
  for (const cell of rows.flatMap((row) => filledCells(sheet, lines, row))) {
    const stays = keepsNumbers && numbers.includes(cell.column);
    if (isConstant(sheet, cell) && !stays) sheet.setRuns(cell, []);
  }
  return true;
}

/** What the first line of a book has in the column of its days: that of last month, or "{{ngày}}". */
const DAY_OR_MARK = /^(?:\P{L}*|\{\{.*)$/su;

/**
 * Whether an earlier paper serves as the form: below the `drawn` lines of a list that are used, a row says whom or what it is
 * about as the lines do. Without a number it may as well be "Thuế suất", with a gap before its rate. Only the user can say
 * whether that row is meant. `items` are those of its sheet.
 */
export function hasOldLines(
  sheet: Sheet,
  list: GrowingList,
  items: readonly FillItem[],
  drawn: number,
): boolean {
  const lines = oldListOf(sheet, list, items);
  const { numbers } = lines;
  const row = list.row + drawn + 1;
  const isTotal = (cell: CellAddress) => SURE_TOTAL.test(textOf(sheet, cell));
  const isOther = (cell: CellAddress) => !isLikeFirst(sheet, lines, cell) || isTotal(cell);
  if (row > lines.end || filledCells(sheet, lines, row).some(isOther)) return false;
  const columns = [...list.columns].filter((column) => !numbers.includes(column)).sort((a, b) => a - b);
  const said = columns.filter((column) => isSaid(sheet, { row, column }));
  const isBelowFrame = (column: number) =>
    isRuled(sheet, { row: list.row, column }) && !isRuled(sheet, { row, column });
  const isGap = (column: number) =>
    column < said.at(-1)! && !said.includes(column) && sheet.hasContent({ row: list.row, column });
  const isDated = (column: number) =>
    isDay(sheet, { row, column }) && DAY_OR_MARK.test(textOf(sheet, { row: list.row, column }));
  // Behind the day and number of an entry stands either what came in or what went out.
  const isEntry = columns.slice(0, 2).some(isDated);
  const isWhole =
    numbers.length === 0 && said.length >= Math.min(2, columns.length) && (isEntry || !columns.some(isGap));
  const isNumbered = numbers.some((column) => numberIn(sheet, { row, column }, 1) !== null);
  return said[0] === columns[0] && !said.some(isBelowFrame) && (isNumbered || isWhole);
}
