import { type CellAddress, cellName } from '@qor/core/cells';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { CellStyle } from '@qor/office/xlsx/styles';

export const SPARE_ROW_HEIGHT = 15;
export const SPARE_COLUMN_WIDTH = 64;
const SPARE_ROWS = 8;
const SPARE_COLUMNS = 3;
const MAX_GRID_ROWS = 300;
const MAX_GRID_COLUMNS = 100;

/** A row or a column is a line; its axis says which. */
export type Axis = 'row' | 'column';

/** A field or a report figure that stands on a place. */
export interface PlaceMark {
  label: string;
  isActive: boolean;
}

/** By the name of the place. */
export type PlaceMarks = ReadonlyMap<string, PlaceMark>;

/** Empty rows and columns beyond the used ones, so that there is somewhere to write. */
export function withSpareCells<View extends SheetGrid>(view: View): View {
  const rows = [...view.rows, ...Array<number>(SPARE_ROWS).fill(SPARE_ROW_HEIGHT)];
  const columns = [...view.columns, ...Array<number>(SPARE_COLUMNS).fill(SPARE_COLUMN_WIDTH)];
  return { ...view, rows: rows.slice(0, MAX_GRID_ROWS), columns: columns.slice(0, MAX_GRID_COLUMNS) };
}

export const lineCount = (view: SheetGrid, axis: Axis) => (axis === 'row' ? view.rows : view.columns).length;

export const isMerged = (cell: GridCell | undefined) => !!cell && (cell.rowSpan > 1 || cell.columnSpan > 1);

interface GridIndex {
  /** By row and column. Every position of a merged range holds the merged cell. */
  covering: (GridCell | undefined)[][];
  merged: GridCell[];
}

const indexes = new WeakMap<readonly GridCell[], GridIndex>();

/** Made once for a list of cells, so that a held key costs nothing; a new preview brings a new list. */
export function indexGridCells({ cells }: SheetGrid): GridIndex {
  let index = indexes.get(cells);
  if (index) return index;
  index = { covering: [], merged: cells.filter(isMerged) };
  for (const cell of cells) {
    for (let row = cell.row; row < cell.row + cell.rowSpan; row += 1) {
      const line = index.covering[row] ?? [];
      index.covering[row] = line;
      for (let column = cell.column; column < cell.column + cell.columnSpan; column += 1)
        line[column] ??= cell;
    }
  }
  indexes.set(cells, index);
  return index;
}

/** The cell that shows at a position: its own, or the merged one that covers it. */
export function cellCovering(view: SheetGrid, { row, column }: CellAddress): GridCell | undefined {
  return indexGridCells(view).covering[row]?.[column];
}

/** The cell that starts at a position. A view lists none that is empty and plain. */
export function cellAt(view: SheetGrid, position: CellAddress): GridCell | undefined {
  const cell = cellCovering(view, position);
  return cell?.row === position.row && cell.column === position.column ? cell : undefined;
}

/** Whether a text is nothing but the dots or the line on which one writes. */
export const isBlank = (text = '') => /^[\s.…_]*$/.test(text);

/** Stands for a position that the view lists no cell for. */
export function blankCell(position: CellAddress): GridCell {
  const content = { text: '', raw: '', isFormula: false, formula: null, isNumber: true };
  return { ref: cellName(position), ...position, rowSpan: 1, columnSpan: 1, style: 0, ...content };
}

export function styleOf(view: SheetGrid, cell: GridCell | undefined): CellStyle {
  return view.styles[cell?.style ?? 0] ?? view.styles[0]!;
}

/** What one would type to get the cell's content. */
export function cellEditText(cell: GridCell | undefined): string {
  if (!cell) return '';
  return cell.formula === null ? cell.raw : `=${cell.formula}`;
}

/** Whether a point in the cell's edit text stands before decimals, as in the file, and not between thousands. */
export function showsDecimals(cell: GridCell | undefined): boolean {
  return cell !== undefined && cell.formula === null && cell.isNumber && cell.raw.includes('.');
}

/** Typed, "1.125" is read as 1125. With a zero behind it, "1.1250" keeps its three decimals. */
export function withDecimalPoint(text: string): string {
  return /^\s*[+-]?\d*\.\d{3}\s*$/.test(text) ? `${text.trim()}0` : text;
}
