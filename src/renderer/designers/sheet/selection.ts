import { type CellAddress, cellName, lastCellOf, parseCell } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type Axis, blankCell, cellAt, cellCovering, lineCount } from './grid';

/**
 * A rectangle of cells from its top-left to its bottom-right position. `from` is the active cell. Unlike a selection
 * in a Word table, it is not widened for the merged cells that it cuts.
 */
export interface CellSelection {
  from: CellAddress;
  to: CellAddress;
  /** The corners of the cell where it was started, which stay while it is extended. */
  anchor?: CellAddress;
  anchorEnd?: CellAddress;
}

export const FIRST_CELL: CellAddress = Object.freeze({ row: 1, column: 1 });

const ARROW_STEPS = {
  ArrowUp: { axis: 'row', step: -1 },
  ArrowDown: { axis: 'row', step: 1 },
  ArrowLeft: { axis: 'column', step: -1 },
  ArrowRight: { axis: 'column', step: 1 },
} as const;
export type ArrowKey = keyof typeof ARROW_STEPS;

export const isArrowKey = (key: string): key is ArrowKey => Object.hasOwn(ARROW_STEPS, key);

/** The position moved to another row or column. */
export const onLine = (position: CellAddress, axis: Axis, line: number): CellAddress => ({
  ...position,
  [axis]: line,
});

export const selectedLines = ({ from, to }: CellSelection, axis: Axis) => to[axis] - from[axis] + 1;

export function rangeRef({ from, to }: CellSelection): string {
  const [first, last] = [cellName(from), cellName(to)];
  return first === last ? first : `${first}:${last}`;
}

export function lineInRange(selection: CellSelection | undefined, axis: Axis, index: number): boolean {
  return !!selection && index >= selection.from[axis] && index <= selection.to[axis];
}

/** Whether any part of a cell lies in the selection. */
export function cellInRange({ from, to }: CellSelection, cell: GridCell): boolean {
  const last = lastCellOf(cell);
  return cell.row <= to.row && last.row >= from.row && cell.column <= to.column && last.column >= from.column;
}

/** The selection after a press on a cell. */
export function extendSelection(
  view: SheetGrid,
  previous: CellSelection,
  name: string,
  isMore: boolean,
): CellSelection {
  const start = parseCell(name)!;
  const cell = cellAt(view, start);
  const end = cell ? lastCellOf(cell) : start;
  if (!isMore) return { from: start, to: end, anchor: start, anchorEnd: end };
  const { anchor = previous.from, anchorEnd = previous.to } = previous;
  return {
    from: { row: Math.min(anchor.row, start.row), column: Math.min(anchor.column, start.column) },
    to: { row: Math.max(anchorEnd.row, end.row), column: Math.max(anchorEnd.column, end.column) },
    anchor,
    anchorEnd,
  };
}

/** The name of the merged cell that covers a position, else the position's own. */
export function mergedCellRef(view: SheetGrid, name: string): string {
  return cellCovering(view, parseCell(name)!)?.ref ?? name;
}

/** The row or column that an arrow key starts from, and what there is in those that it may arrive at. */
function pathOf(view: SheetGrid, { from, to }: CellSelection, key: ArrowKey) {
  const { axis, step } = ARROW_STEPS[key];
  return {
    step,
    start: (step > 0 ? to : from)[axis],
    isInside: (line: number) => line >= 1 && line <= lineCount(view, axis),
    isFilled: (line: number) => Boolean(cellCovering(view, onLine(from, axis, line))?.text),
    nameAt: (line: number) =>
      mergedCellRef(view, cellName(onLine(from, axis, clamp(line, 1, lineCount(view, axis))))),
  };
}

/** The cell beyond the selection's edge. */
export function stepCell(view: SheetGrid, selection: CellSelection, key: ArrowKey): string {
  const { start, step, nameAt } = pathOf(view, selection, key);
  return nameAt(start + step);
}

/** The end of a run of filled cells, else the next filled cell, else the sheet's edge. */
export function jumpToDataEdge(view: SheetGrid, selection: CellSelection, key: ArrowKey): string {
  const { start, step, isInside, isFilled, nameAt } = pathOf(view, selection, key);
  let line = start + step;
  const isInRun = isFilled(start) && isFilled(line);
  while (isInside(line + step) && (isInRun ? isFilled(line + step) : !isFilled(line))) line += step;
  return nameAt(line);
}

export function wholeSheetSelection(view: SheetGrid): CellSelection {
  return { from: FIRST_CELL, to: { row: view.rows.length, column: view.columns.length } };
}

/** Whole rows or whole columns. */
export function wholeLines(view: SheetGrid, axis: Axis, first: number, last: number): CellSelection {
  const { from, to } = wholeSheetSelection(view);
  return { from: onLine(from, axis, Math.min(first, last)), to: onLine(to, axis, Math.max(first, last)) };
}

/** The selection after a press on a header. */
export function headerLineSelection(
  view: SheetGrid,
  selection: CellSelection,
  axis: Axis,
  index: number,
  isMore: boolean,
): CellSelection {
  return wholeLines(view, axis, isMore ? selection.from[axis] : index, index);
}

/** The corner opposite the anchor, which Shift with an arrow moves. */
export function movingCorner({ from, to, anchor = from }: CellSelection): CellAddress {
  return {
    row: from.row < anchor.row ? from.row : to.row,
    column: from.column < anchor.column ? from.column : to.column,
  };
}

/** A position as a selection, as long in an arrow's direction as the merged cell there: a step has to leave that. */
export function cellAlong(view: SheetGrid, position: CellAddress, key: ArrowKey): CellSelection {
  const { axis } = ARROW_STEPS[key];
  const cell = cellCovering(view, position) ?? blankCell(position);
  return { from: onLine(position, axis, cell[axis]), to: onLine(position, axis, lastCellOf(cell)[axis]) };
}

/** Where the texts of one row end, or those of the whole sheet. */
export function lastFilledCell(view: SheetGrid, row?: number): CellAddress {
  const last = { row: row ?? 1, column: 1 };
  for (const cell of view.cells) {
    if (cell.text === '' || (row !== undefined && cell.row !== row)) continue;
    last.row = Math.max(last.row, cell.row);
    last.column = Math.max(last.column, cell.column);
  }
  return last;
}
