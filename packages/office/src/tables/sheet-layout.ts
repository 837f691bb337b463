import { columnName } from '@qor/core/cells';
import { isValidDateKey } from '@qor/core/dates';
import { clamp, sum } from '@qor/core/numbers';
import {
  bandsOf,
  cellOf,
  cellsOf,
  isGroup,
  isSpecial,
  type TableBlock,
  type TableChart,
  type TableColumn,
  type TableFigure,
  type TableRow,
  type TableSheet,
  type TableValue,
} from '@qor/core/tables';
import { dateToSerial } from '../formula/date-serials';
import { besideEachOther } from './chart-rules';
import { cellLook, LONG_PARAGRAPH, LOOKS, tallLook } from './style-sheet';

/** Widths are in the unit of a worksheet: characters of its default font. */
const MIN_WIDTH = 8;
const MAX_WIDTH = 60;
const DATE_LENGTH = 10;
const UNIT_PIXELS = 8;
/** What a cell's text loses to the room around it. */
const CELL_INDENT = 2.5;

export const ROW_POINTS = 18;
const ROW_PIXELS = 24;
const LINE_POINTS = 16.5;
const MAX_ROW_POINTS = 400;
const SPACER_POINTS = 9;

const CHART_PIXELS = 288;
const CHART_GAP = 12;
/** The room of charts on a sheet without a table. */
const BARE_SHEET_PIXELS = 700;

const LINE_BREAK = /\r?\n/;

export type LayoutCell = readonly [value: TableValue, style: number];

export interface LayoutRow {
  /** From column A on. */
  cells: readonly LayoutCell[];
  /** In points. */
  height?: number;
}

/** The cell under a chart's top-left corner, counted from 0, and pixels from that cell's left edge. */
export interface ChartAnchor {
  column: number;
  offset: number;
  row: number;
  width: number;
  height: number;
}

const pixelsOf = (width: number) => Math.round(width * UNIT_PIXELS);

function linesOf(value: TableValue): string[] {
  const text = String(value ?? '');
  return text.includes('\n') ? text.split(LINE_BREAK) : [text];
}

function wantedWidth({ header, kind, width }: TableColumn, index: number, rows: readonly TableRow[]): number {
  if (width !== undefined) return width;
  const widthFor = (length: number) => length * 1.15 + 2;
  if (kind === 'date') return widthFor(Math.max(DATE_LENGTH, header.length));
  let longest = 0;
  const measure = (value: TableValue) => {
    for (const line of linesOf(value)) longest = Math.max(longest, line.length);
  };
  measure(header);
  for (const row of rows) if (!isGroup(row)) measure(cellOf(cellsOf(row)[index]).value);
  return clamp(widthFor(longest), MIN_WIDTH, MAX_WIDTH);
}

/** The tables of a sheet stand in the same columns, so each column is as wide as any of them wants it. */
function columnWidths({ blocks }: TableSheet): number[] {
  const widths: number[] = [];
  for (const { columns = [], rows = [] } of blocks) {
    columns.forEach((column, index) => {
      widths[index] = Math.max(widths[index] ?? 0, wantedWidth(column, index, rows));
    });
  }
  return widths;
}

/** An estimate by the count of characters: the file is read on computers with other fonts than this one. */
function lineCount(cells: readonly LayoutCell[], widths: readonly number[]): number {
  let most = 1;
  cells.forEach(([value], index) => {
    const room = Math.max(1, (widths[index] ?? MIN_WIDTH) - CELL_INDENT);
    let lines = 0;
    for (const line of linesOf(value)) lines += Math.max(1, Math.ceil(line.length / room));
    most = Math.max(most, lines);
  });
  return most;
}

function heightOf(cells: readonly LayoutCell[], widths: readonly number[]): number {
  return Math.max(ROW_POINTS, lineCount(cells, widths) * LINE_POINTS + 3);
}

/** Makes the cells of a table's rows. A long table names the same days again and again, so each is read once. */
function cellMaker(columns: readonly TableColumn[]): (row: TableRow, isBand: boolean) => LayoutCell[] {
  const days = new Map<string, TableValue>();
  function dayNumber(text: string): TableValue {
    if (!days.has(text))
      days.set(text, isValidDateKey(text) ? dateToSerial(new Date(`${text}T00:00:00Z`)) : text);
    return days.get(text)!;
  }
  return (row, isBand) => {
    const cells = cellsOf(row);
    const isSub = isSpecial(row);
    return columns.map(({ kind = 'text' }, index) => {
      const { value: given, tone } = cellOf(cells[index]);
      const value = kind === 'date' && typeof given === 'string' ? dayNumber(given) : given;
      return [value, cellLook(typeof value === 'number' ? kind : 'text', { tone, isBand, isSub })];
    });
  };
}

/** Columns count from 0 here, rows from 1. */
const rangeName = (left: number, top: number, right: number, bottom: number) =>
  `${columnName(left + 1)}${top}:${columnName(right + 1)}${bottom}`;

/** One report sheet as the rows of a worksheet. */
export class SheetLayout {
  readonly sheet: TableSheet;
  readonly widths: readonly number[];
  /** The columns that a full-width row spans. */
  readonly count: number;
  readonly rows: LayoutRow[] = [];
  readonly merges: string[] = [];
  readonly charts: { chart: TableChart; anchor: ChartAnchor }[] = [];
  /** The ranges that get a data bar. */
  readonly bars: string[] = [];
  /** The number of the first table's header row. */
  header: number | null = null;
  filter: string | null = null;

  constructor(sheet: TableSheet) {
    this.sheet = sheet;
    this.widths = columnWidths(sheet);
    this.count = Math.max(1, this.widths.length);
    if (sheet.title) this.#fullWidth(sheet.title, LOOKS.title, 34);
    if (sheet.note) this.#fullWidth(sheet.note, LOOKS.note, 22);
    sheet.blocks.forEach((block, index) => {
      if (this.rows.length > 0 && (index > 0 || sheet.title)) this.#add([], SPACER_POINTS);
      this.#block(block);
    });
  }

  /** The header that stays in sight and heads every printed page. Only a sheet that is one table has it. */
  get fixedHeader(): number | null {
    const tables = this.sheet.blocks.filter(({ columns }) => columns?.length);
    return tables.length === 1 && this.charts.length === 0 ? this.header : null;
  }

  /** Answers the number of the new row. */
  #add(cells: readonly LayoutCell[], height: number): number {
    return this.rows.push({ cells, height });
  }

  #merge(row: number, left: number, right: number): void {
    if (right > left) this.merges.push(rangeName(left, row, right, row));
  }

  #fullWidth(value: TableValue, look: number, height: number): void {
    // A merged range takes its fill from the first cell, but its lines from each cell.
    const length = look === LOOKS.group ? this.count : 1;
    const cells = Array.from({ length }, (_, index): LayoutCell => [index === 0 ? value : null, look]);
    this.#merge(this.#add(cells, height), 0, this.count - 1);
  }

  #block({
    title,
    text = [],
    figures = [],
    charts = [],
    columns = [],
    rows = [],
    isFiltered,
  }: TableBlock): void {
    if (title) this.#add([[title, LOOKS.heading]], 24);
    for (const paragraph of text) this.#paragraph(paragraph);
    if (figures.length > 0) this.#figures(figures);
    if (charts.length > 0) this.#charts(charts);
    if (columns.length > 0) this.#table(columns, rows, isFiltered);
  }

  /** One that is wider than the sheet is wrapped: the page would shrink until it fits. */
  #paragraph(text: string): void {
    const lines = lineCount([[text, LONG_PARAGRAPH]], [sum(this.widths)]);
    if (lines === 1 || this.widths.length === 0) {
      this.#add([[text, LOOKS.paragraph]], ROW_POINTS);
      return;
    }
    const height = lines * LINE_POINTS + 3;
    const count = Math.ceil(height / MAX_ROW_POINTS);
    const top = this.#add([[text, LONG_PARAGRAPH]], height / count);
    for (let index = 1; index < count; index += 1) this.#add([], height / count);
    if (this.count > 1 || count > 1) this.merges.push(rangeName(0, top, this.count - 1, top + count - 1));
  }

  #figures(figures: readonly TableFigure[]): void {
    const size = Math.max(1, Math.floor(this.count / figures.length));
    const line = (part: keyof TableFigure, look: number, height: number) => {
      const cells: LayoutCell[] = [];
      const row = this.#add(cells, height);
      figures.forEach((figure, index) => {
        const left = cells.length;
        const end = index === figures.length - 1 ? this.count : left + size;
        cells.push([figure[part], look]);
        while (cells.length < end) cells.push([null, look]);
        this.#merge(row, left, cells.length - 1);
      });
    };
    line('label', LOOKS.figureLabel, 20);
    line('value', LOOKS.figureValue, 34);
    this.#add([], SPACER_POINTS);
  }

  #charts(charts: readonly TableChart[]): void {
    const pixels = this.widths.map(pixelsOf);
    const room = sum(pixels) || BARE_SHEET_PIXELS;
    const row = this.rows.length;
    for (const { chart, left, width } of besideEachOther(charts, room, CHART_GAP)) {
      let column = 0;
      let offset = Math.round(left);
      while (column + 1 < pixels.length && offset >= pixels[column]!) offset -= pixels[column++]!;
      const anchor = { column, offset, row, width: Math.floor(width), height: CHART_PIXELS };
      this.charts.push({ chart, anchor });
    }
    for (let covered = 0; covered <= CHART_PIXELS; covered += ROW_PIXELS) this.#add([], ROW_POINTS);
  }

  /** What is taller than a row can be takes several, merged in each column. A filter would tear these apart. */
  #tableRow(cells: readonly LayoutCell[], isFiltered: boolean): void {
    const height = heightOf(cells, this.widths);
    const count = Math.ceil(height / MAX_ROW_POINTS);
    if (isFiltered && count > 1) {
      const tall = cells.map(([value, look]): LayoutCell => [value, tallLook(look)]);
      this.#add(tall, MAX_ROW_POINTS);
      return;
    }
    const top = this.#add(cells, height / count);
    if (count === 1) return;
    const rest = cells.map(([, look]): LayoutCell => [null, look]);
    for (let index = 1; index < count; index += 1) this.#add(rest, height / count);
    for (const column of cells.keys()) this.merges.push(rangeName(column, top, column, top + count - 1));
  }

  #table(columns: readonly TableColumn[], rows: readonly TableRow[], isFiltered = false): void {
    const headers = columns.map(({ header }): LayoutCell => [header, LOOKS.header]);
    const top = this.#add(headers, clamp(heightOf(headers, this.widths) + 6, 24, MAX_ROW_POINTS));
    this.header ??= top;

    const bands = bandsOf(rows);
    const tableCells = cellMaker(columns);
    for (const [index, row] of rows.entries()) {
      if (isGroup(row)) {
        this.#fullWidth(cellOf(cellsOf(row)[0]).value, LOOKS.group, 22);
      } else {
        this.#tableRow(tableCells(row, bands[index]!), isFiltered);
      }
    }

    const bottom = this.rows.length;
    if (isFiltered) this.filter = rangeName(0, top, columns.length - 1, bottom);
    columns.forEach(({ kind }, index) => {
      if (kind === 'progress' && bottom > top) this.bars.push(rangeName(index, top + 1, index, bottom));
    });
  }
}
