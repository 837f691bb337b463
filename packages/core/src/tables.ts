/** Tables that the window builds and the office engine writes as a workbook or lays out on pages. */

export type TableValue = string | number | null;
/** Good and bad news stand out in the written table; what is quiet steps back. */
export type TableTone = 'good' | 'bad' | 'quiet';
export type TableCell = TableValue | { value: TableValue; tone: TableTone };

/** A "group" row heads the rows that follow it; a "sub" row belongs to the row before it. */
export interface SpecialRow {
  kind: 'group' | 'sub';
  cells: TableCell[];
}

/** Cells that are missing count as empty, and those beyond the last column are left out. */
export type TableRow = TableCell[] | SpecialRow;

/** "progress" is a share from 0 to 1 that gets a bar; the cells of a "date" column are day keys. */
export const COLUMN_KINDS = ['text', 'number', 'decimal', 'percent', 'progress', 'date'] as const;
export type ColumnKind = (typeof COLUMN_KINDS)[number];

export interface TableColumn {
  header: string;
  kind?: ColumnKind;
  /** In characters. Without it the column is as wide as its texts. */
  width?: number;
  /** What is typed below the table stays as it was typed: a phone number keeps its zero. */
  isTyped?: boolean;
}

export interface ChartSeries {
  name: string;
  values: number[];
  color: string;
}

export interface TableChart {
  /** A doughnut shows its first series only. */
  kind: 'doughnut' | 'lines';
  title: string;
  categories: string[];
  series: ChartSeries[];
  /** The slices of a doughnut, in the order of the categories. */
  colors?: string[];
}

export interface TableFigure {
  label: string;
  value: string;
}

/** Its pieces follow each other in the order in which they stand here. */
export interface TableBlock {
  title?: string;
  text?: string[];
  figures?: TableFigure[];
  charts?: TableChart[];
  columns?: TableColumn[];
  rows?: TableRow[];
  /** A workbook gets a filter over this table. */
  isFiltered?: boolean;
}

export interface TableSheet {
  name: string;
  title?: string;
  note?: string;
  isLandscape?: boolean;
  blocks: TableBlock[];
}

export const isSpecial = (row: TableRow): row is SpecialRow => !Array.isArray(row);

export const isGroup = (row: TableRow): boolean => isSpecial(row) && row.kind === 'group';

export const cellsOf = (row: TableRow): TableCell[] => (isSpecial(row) ? row.cells : row);

export function cellOf(cell: TableCell | undefined): { value: TableValue; tone?: TableTone } {
  return typeof cell === 'object' && cell !== null ? cell : { value: cell ?? null };
}

/** Whether each row has the darker ground: every second one under a header or a group, and sub rows like the next. */
export function bandsOf(rows: readonly TableRow[]): boolean[] {
  let isBand = false;
  return rows.map((row) => {
    const own = isBand;
    if (isGroup(row)) isBand = false;
    else if (!isSpecial(row)) isBand = !isBand;
    return own;
  });
}
