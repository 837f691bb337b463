import type { CellAddress, CellRange } from '@qor/core/cells';
import {
  type Border,
  type ImageTable,
  lineItem,
  pictureItems,
  rectItem,
  stackedTextItems,
} from '../../page-items';
import type { PageItem, PageRect } from '../../page-model';
import { layoutLines } from '../../text-layout';
import type { CellBorder } from '../borders';
import { cellTextItems, type ScaledSheet } from './cell-text';
import type { SheetDrawing } from './drawings';
import type { Band, PagePart, SheetPrintPlan } from './plan';
import { scaledFont } from './printed-sheet';

/** Looked at for one band of a page. */
const MAX_CELLS = 200_000;
/** The box of hidden rows or columns is smaller. */
const MIN_SIZE = 0.01;
const BORDER_POINTS: ReadonlyMap<string, number> = new Map([
  ['hair', 0.25],
  ['medium', 1.5],
  ['thick', 2.25],
  ['double', 1.5],
]);
const THIN_POINTS = 0.5;
const GRID_LINE: Border = Object.freeze({ color: 'BFBFBF', points: 0.25 });
const SHAPE_INSET = Object.freeze({ x: 5, y: 4 });

/** Cells at their place on a page: its own, or the title rows above them. */
interface Block {
  part: PagePart;
  /** Where a column or a row begins on the page, also one outside the part. */
  x(column: number): number;
  y(row: number): number;
}

/** Each lies over those before it, so that no fill hides a neighbour's border or the text that runs on into it. */
interface Layers {
  fills: PageItem[];
  grid: PageItem[] | null;
  borders: PageItem[];
  texts: PageItem[];
}

function blockAt({ columns, rows, scale }: ScaledSheet, part: PagePart, left: number, top: number): Block {
  return {
    part,
    x: (column) => left + (columns.start(column) - columns.start(part.x[0])) * scale,
    y: (row) => top + (rows.start(row) - rows.start(part.y[0])) * scale,
  };
}

function placeBlocks(scaled: ScaledSheet, { page, titleRows }: SheetPrintPlan, part: PagePart) {
  const { columns, rows, scale } = scaled;
  const freeX = page.width - page.left - page.right - columns.span(...part.x) * scale;
  const freeY = page.height - page.top - page.bottom - rows.span(...part.y) * scale;
  const left = page.left + (page.isCenteredX ? freeX / 2 : 0);
  const top = page.top + (page.isCenteredY ? freeY / 2 : 0);
  if (!titleRows || part.y[0] <= titleRows[1])
    return { titles: null, body: blockAt(scaled, part, left, top) };
  return {
    titles: blockAt(scaled, { x: part.x, y: titleRows }, left, top),
    body: blockAt(scaled, part, left, top + rows.span(...titleRows) * scale),
  };
}

function boxOf(block: Block, { from, to }: CellRange): PageRect {
  const x = block.x(from.column);
  const y = block.y(from.row);
  return { x, y, width: block.x(to.column + 1) - x, height: block.y(to.row + 1) - y };
}

/** The columns or rows of a range up to the end of the band, without those that lie before the paper's edge. */
function onPaper(from: number, to: number, band: Band, startOf: (index: number) => number): Band {
  let first = Math.max(from, band[0]);
  while (first > from && startOf(first) > 0) first -= 1;
  return [first, Math.min(to, band[1])];
}

/** Along the edges of a range, each stretch as the cell beside it has it. */
function borderItems(
  { sheet, format, scale }: ScaledSheet,
  block: Block,
  { from, to }: CellRange,
): PageItem[] {
  const items: PageItem[] = [];
  const { x, y, part } = block;
  function draw(
    side: keyof CellBorder,
    address: CellAddress,
    x1: number,
    y1: number,
    x2: number,
    y2: number,
  ): void {
    const line = format(sheet.styleIndex(address)).border?.[side];
    if (!line) return;
    const points = (BORDER_POINTS.get(line.style) ?? THIN_POINTS) * Math.min(scale, 1);
    items.push(lineItem(x1, y1, x2, y2, { color: line.color.slice(1), points, style: line.style }));
  }
  const [left, right, top, bottom] = [x(from.column), x(to.column + 1), y(from.row), y(to.row + 1)];
  const columns = onPaper(from.column, to.column, part.x, x);
  for (let column = columns[0]; column <= columns[1]; column += 1) {
    draw('top', { row: from.row, column }, x(column), top, x(column + 1), top);
    draw('bottom', { row: to.row, column }, x(column), bottom, x(column + 1), bottom);
  }
  const rows = onPaper(from.row, to.row, part.y, y);
  for (let row = rows[0]; row <= rows[1]; row += 1) {
    draw('left', { row, column: from.column }, left, y(row), left, y(row + 1));
    draw('right', { row, column: to.column }, right, y(row), right, y(row + 1));
  }
  return items;
}

function gridItems({ x, y, width, height }: PageRect): PageItem[] {
  const right = x + width;
  const bottom = y + height;
  return [
    lineItem(x, bottom, right, bottom, GRID_LINE),
    lineItem(right, y, right, bottom, GRID_LINE),
    lineItem(x, y, right, y, GRID_LINE),
    lineItem(x, y, x, bottom, GRID_LINE),
  ];
}

function addItems({ budget }: ScaledSheet, layer: PageItem[], items: readonly PageItem[]): void {
  if (budget.spendOnItems(items.length)) for (const item of items) layer.push(item);
}

function drawRange(scaled: ScaledSheet, block: Block, range: CellRange, layers: Layers): void {
  const box = boxOf(block, range);
  if (box.width < MIN_SIZE || box.height < MIN_SIZE) return;
  const style = scaled.format(scaled.sheet.styleIndex(range.from));
  if (style.fill) {
    addItems(scaled, layers.fills, [
      rectItem(box.x, box.y, box.width, box.height, { fill: style.fill.slice(1) }),
    ]);
  }
  if (layers.grid) addItems(scaled, layers.grid, gridItems(box));
  addItems(scaled, layers.borders, borderItems(scaled, block, range));
  addItems(scaled, layers.texts, cellTextItems(scaled, range, box, style));
}

/** A merged range is drawn once, and whole, also when it began on another page. */
function drawCells(scaled: ScaledSheet, block: Block, layers: Layers): void {
  const [left, right] = block.part.x;
  const [top, bottom] = block.part.y;
  let count = 0;
  for (let row = top; row <= bottom; row += 1) {
    for (let column = left; column <= right; column += 1) {
      count += 1;
      if (count > MAX_CELLS || !scaled.budget.spend(1)) {
        scaled.warnings.add('truncated');
        return;
      }
      const range = scaled.sheet.range({ row, column });
      const isFirst = row === Math.max(range.from.row, top) && column === Math.max(range.from.column, left);
      if (isFirst) drawRange(scaled, block, range, layers);
    }
  }
}

function drawingItems(
  scaled: ScaledSheet,
  block: Block,
  drawing: SheetDrawing,
  images: ImageTable,
): PageItem[] {
  const { scale, metrics } = scaled;
  const x0 = block.x(1) + drawing.x0 * scale;
  const y0 = block.y(1) + drawing.y0 * scale;
  const width = drawing.width * scale;
  const items = pictureItems({ ...drawing, x0, y0, width, height: drawing.height * scale }, 0, 0, images);
  if (!drawing.text || !scaled.budget.spend(drawing.text.length)) return items;
  const room = width - 2 * SHAPE_INSET.x;
  const lines = layoutLines([{ text: drawing.text, font: scaledFont(scaled.normal, scale) }], {
    width: room,
    metrics,
  });
  const left = x0 + SHAPE_INSET.x;
  return [...items, ...stackedTextItems(lines, left, left + room, y0 + SHAPE_INSET.y, 'left')];
}

function overlaps({ columns, rows }: ScaledSheet, { x, y }: PagePart, drawing: SheetDrawing): boolean {
  return (
    drawing.x0 < columns.start(x[1] + 1) &&
    drawing.x1 > columns.start(x[0]) &&
    drawing.y0 < rows.start(y[1] + 1) &&
    drawing.y1 > rows.start(y[0])
  );
}

/** The cells and drawings of one page, below the title rows where it repeats them. */
export function sheetPageItems(
  scaled: ScaledSheet,
  plan: SheetPrintPlan,
  part: PagePart,
  images: ImageTable,
): PageItem[] {
  const { titles, body } = placeBlocks(scaled, plan, part);
  const layers: Layers = { fills: [], grid: plan.page.hasGrid ? [] : null, borders: [], texts: [] };
  if (titles) drawCells(scaled, titles, layers);
  drawCells(scaled, body, layers);
  const items = [...layers.fills, ...(layers.grid ?? []), ...layers.borders, ...layers.texts];
  for (const drawing of scaled.drawings) {
    if (!scaled.budget.spend(1)) break;
    if (overlaps(scaled, part, drawing)) addItems(scaled, items, drawingItems(scaled, body, drawing, images));
  }
  return items;
}

/** What a page shows of a cell or of its merged range; nothing when it lies on other pages. */
export function placeOnPage(
  scaled: ScaledSheet,
  plan: SheetPrintPlan,
  part: PagePart,
  address: CellAddress,
): PageRect | null {
  const range = scaled.sheet.range(address);
  const from = { row: Math.max(range.from.row, part.y[0]), column: Math.max(range.from.column, part.x[0]) };
  const to = { row: Math.min(range.to.row, part.y[1]), column: Math.min(range.to.column, part.x[1]) };
  if (from.row > to.row || from.column > to.column) return null;
  return boxOf(placeBlocks(scaled, plan, part).body, { from, to });
}
