import { cellName, MAX_COLUMN } from '@qor/core/cells';
import { elements, first, isYes, sibling, type XmlElement } from '../xml';
import type { Sheet } from './sheet';
import { claim, type Span } from './spans';

const DEFAULT_CHARACTERS = 8;
/** What a column without a width of its own has beside its characters, and the step in which it grows. */
const PADDING_PIXELS = 5;
const STEP_PIXELS = 8;
/** The file keeps widths in parts of a character. */
const PARTS_OF_CHARACTER = 256;

/** An insert or delete: where a run of row or column numbers goes, null when nothing is left of it. */
export interface Renumbering {
  axis: 'row' | 'column';
  span(from: number, to: number): readonly [from: number, to: number] | null;
}

export function indexColumns(sheet: Sheet): Span<XmlElement>[] {
  const spans: Span<XmlElement>[] = [];
  for (const node of elements(first(sheet.root, 'cols'), 'col')) {
    // `claim` counts in whole numbers: between two fractions it would never come to an end.
    const from = Math.max(Math.ceil(Number(node.attributes.min)), 1);
    claim(spans, from, Math.min(Math.floor(Number(node.attributes.max)), MAX_COLUMN), node);
  }
  return spans;
}

/** An entry that speaks for this column alone, cut out of the one that covered it. */
function ownColumnNode(sheet: Sheet, column: number): XmlElement {
  let list = first(sheet.root, 'cols');
  if (!list) {
    list = sibling(sheet.root, 'cols');
    sheet.root.children.splice(sheet.root.children.indexOf(sheet.data), 0, list);
  }
  const covering = sheet.columnNode(column);
  const part = (min: number, max: number) =>
    sibling(list, 'col', { ...covering?.attributes, min: String(min), max: String(max) });
  const own = part(column, column);
  const parts = [own];
  if (covering) {
    const min = Number(covering.attributes.min);
    const max = Number(covering.attributes.max);
    if (min < column) parts.push(part(min, column - 1));
    if (max > column) parts.push(part(column + 1, max));
  }
  const others = elements(list).filter((node) => node !== covering);
  list.children = [...others, ...parts].sort((a, b) => Number(a.attributes.min) - Number(b.attributes.min));
  return own;
}

const isHidden = (node: XmlElement | undefined) => isYes(node?.attributes.hidden);

/** In characters, as the file states it for the column or for the whole sheet. */
function statedWidth(sheet: Sheet, column: number): string | null | undefined {
  return (
    sheet.columnNode(column)?.attributes.width ??
    first(sheet.root, 'sheetFormatPr')?.attributes.defaultColWidth
  );
}

/** In whole pixels. */
export function widthOf(sheet: Sheet, column: number): number {
  if (isHidden(sheet.columnNode(column))) return 0;
  const { digitWidth } = sheet.workbook;
  const stated = statedWidth(sheet, column);
  if (stated) return Math.round(Number(stated) * digitWidth);
  const characters = Number(
    first(sheet.root, 'sheetFormatPr')?.attributes.baseColWidth ?? DEFAULT_CHARACTERS,
  );
  return Math.ceil((characters * digitWidth + PADDING_PIXELS) / STEP_PIXELS) * STEP_PIXELS;
}

/** In characters. */
export function unitsOf(sheet: Sheet, column: number): number {
  if (isHidden(sheet.columnNode(column))) return 0;
  const stated = statedWidth(sheet, column);
  return stated ? Number(stated) : widthOf(sheet, column) / sheet.workbook.digitWidth;
}

export function writeWidth(sheet: Sheet, column: number, pixels: number): void {
  const { attributes } = ownColumnNode(sheet, column);
  const characters = pixels / sheet.workbook.digitWidth;
  attributes.width = String(Math.round(characters * PARTS_OF_CHARACTER) / PARTS_OF_CHARACTER);
  attributes.customWidth = '1';
  delete attributes.hidden;
  sheet.markChanged();
}

/** Gives a column the width and the look of another. */
export function copyLook(sheet: Sheet, from: number, to: number): void {
  const source = sheet.columnNode(from);
  if (!source) return;
  const { width, style, customWidth } = source.attributes;
  Object.assign(ownColumnNode(sheet, to).attributes, { width, style, customWidth });
}

function renumberCells(sheet: Sheet, shift: Renumbering): void {
  for (const [row, { node, cells }] of sheet.rows) {
    const gone = new Set<XmlElement>();
    for (const [column, cell] of cells) {
      const moved = shift.span(column, column);
      if (moved) cell.attributes.r = cellName({ column: moved[0], row });
      else gone.add(cell);
    }
    if (gone.size > 0)
      node.children = node.children.filter((child) => typeof child === 'string' || !gone.has(child));
    delete node.attributes.spans;
  }
}

/** Renames every cell and moves the entries of the columns. What has no column left is marked as gone. */
export function renumberColumns(sheet: Sheet, shift: Renumbering): void {
  renumberCells(sheet, shift);
  for (const node of elements(first(sheet.root, 'cols'), 'col')) {
    const max = Number(node.attributes.max);
    const [from, to] = shift.span(Number(node.attributes.min), max) ?? [Number.POSITIVE_INFINITY, 0];
    if (from > MAX_COLUMN) {
      node.isGone = true;
      continue;
    }
    node.attributes.min = String(from);
    node.attributes.max = String(max === MAX_COLUMN ? MAX_COLUMN : Math.min(to, MAX_COLUMN));
  }
}
