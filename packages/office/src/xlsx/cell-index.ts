import { type CellAddress, cellName, columnName, MAX_ROW, parseCell } from '@qor/core/cells';
import { elements, isNamed, isYes, sibling, type XmlElement } from '../xml';
import type { Sheet } from './sheet';

export interface SheetRow {
  node: XmlElement;
  /** By column number, in the order of the file, then of their making. */
  cells: Map<number, XmlElement>;
}

/** Where a file leaves out the number of a row or the name of a cell, it follows the one before; it is written in. */
export function indexRows(data: XmlElement): Map<number, SheetRow> {
  const rows = new Map<number, SheetRow>();
  let row = 0;
  for (const node of elements(data, 'row')) {
    const number = Number(node.attributes.r);
    const isValid = Number.isInteger(number) && number >= 1 && number <= MAX_ROW;
    row = isValid ? number : row + 1;
    if (!isValid) node.attributes.r = String(row);
    rows.set(row, { node, cells: indexCells(node, row) });
  }
  return rows;
}

function indexCells(node: XmlElement, row: number): Map<number, XmlElement> {
  const cells = new Map<number, XmlElement>();
  let column = 0;
  for (const cell of node.children) {
    if (typeof cell === 'string' || !isNamed(cell, 'c')) continue;
    const name = cell.attributes.r;
    column = (name && parseCell(name)?.column) || column + 1;
    if (!name) cell.attributes.r = columnName(column) + row;
    cells.set(column, cell);
  }
  return cells;
}

/** Each at least 1. */
export function findLast(rows: Map<number, SheetRow>): CellAddress {
  const last = { row: 1, column: 1 };
  for (const [row, { cells }] of rows) {
    if (cells.size > 0) last.row = Math.max(last.row, row);
    for (const column of cells.keys()) last.column = Math.max(last.column, column);
  }
  return last;
}

export function styleOf(sheet: Sheet, { row: number, column }: CellAddress): number {
  const row = sheet.rows.get(number);
  const cell = row?.cells.get(column);
  if (cell) return Number(cell.attributes.s ?? 0);
  if (row && isYes(row.node.attributes.customFormat)) return Number(row.node.attributes.s ?? 0);
  return Number(sheet.columnNode(column)?.attributes.style ?? 0);
}

/** Rows are looked through from the end, as most new ones are the last. */
export function placeRows({ data }: Sheet, number: number, nodes: XmlElement[]): void {
  const before = data.children.findLastIndex(
    (node) => typeof node !== 'string' && Number(node.attributes.r) < number,
  );
  data.children.splice(before + 1, 0, ...nodes);
}

export function makeRow(sheet: Sheet, number: number): SheetRow {
  const node = sibling(sheet.data, 'row', { r: String(number) });
  placeRows(sheet, number, [node]);
  return { node, cells: new Map() };
}

/** Puts a cell that the row lacks at its place, with the format that holds there. */
export function makeCell(sheet: Sheet, row: SheetRow, address: CellAddress): XmlElement {
  const { column } = address;
  const style = styleOf(sheet, address);
  const cell = sibling(row.node, 'c', { r: cellName(address) });
  if (style !== 0) cell.attributes.s = String(style);
  let next = Number.POSITIVE_INFINITY;
  for (const other of row.cells.keys()) if (other > column && other < next) next = other;
  const { children } = row.node;
  const following = row.cells.get(next);
  children.splice(following ? children.indexOf(following) : children.length, 0, cell);
  row.cells.set(column, cell);
  delete row.node.attributes.spans;
  return cell;
}
