import type { CellAddress, CellRange } from '@qor/core/cells';
import {
  type Border,
  type ImageTable,
  joinRules,
  lineItem,
  pictureItems,
  rectItem,
  stackedTextItems,
  textItem,
} from '../../page-items';
import type { PageItem, PageRect, TextItem } from '../../page-model';
import { layoutLines } from '../../text-layout';
import type { CellBorder } from '../borders';
import { cellTextItems, scaledFont } from './cell-text';
import type { SheetDrawing } from './drawings';
import type { Band, PagePart, SheetPrintPlan } from './plan';
import type { ScaledSheet } from './printed-sheet';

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
const WORDS = /[^ \-–—]+|./gsu;
const CHARACTERS = /./gsu;
const THIN_POINTS = 0.5;
const GRID_LINE: Border = Object.freeze({ color: 'BFBFBF', points: 0.25 });
/** Printers leave this much of the paper's edge empty. */
const PAPER_EDGE = 12;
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
  texts: TextItem[];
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

function addItems<Item>({ budget }: ScaledSheet, layer: Item[], items: readonly Item[]): void {
  if (budget.spendOnItems(items.length)) for (const item of items) layer.push(item);
}

const isVisible = ({ width, height }: PageRect) => width >= MIN_SIZE && height >= MIN_SIZE;

function drawRange(scaled: ScaledSheet, block: Block, range: CellRange, layers: Layers): void {
  const box = boxOf(block, range);
  if (!isVisible(box)) return;
  const style = scaled.format(scaled.sheet.styleIndex(range.from));
  if (style.fill) {
    addItems(scaled, layers.fills, [
      rectItem(box.x, box.y, box.width, box.height, { fill: style.fill.slice(1) }),
    ]);
  }
  if (layers.grid) addItems(scaled, layers.grid, gridItems(box));
  addItems(scaled, layers.borders, borderItems(scaled, block, range));
  addItems(scaled, layers.texts, cellTextItems(scaled, range, box));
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

/** The texts that run on into the block from the columns of the pages beside it. */
function drawOverflows(scaled: ScaledSheet, block: Block, printed: Band, layers: Layers): void {
  const { sheet, budget } = scaled;
  const { x, y } = block.part;
  for (let row = y[0]; row <= y[1] && !budget.isSpent; row += 1) {
    const columns = sheet.columnsIn(row);
    budget.spend(columns.length);
    const holdsText = (column: number) =>
      column >= printed[0] && column <= printed[1] && sheet.hasContent({ row, column });
    const before = columns.findLast((column) => column < x[0] && holdsText(column));
    const after = columns.find((column) => column > x[1] && holdsText(column));
    for (const column of [before, after]) {
      if (column === undefined) continue;
      const range = sheet.range({ row, column });
      const box = boxOf(block, range);
      const isAlone = range.from.column === range.to.column && range.from.row === range.to.row;
      if (isAlone && isVisible(box)) addItems(scaled, layers.texts, cellTextItems(scaled, range, box));
    }
  }
}

/** The words or the characters of a text item, each in its share of the item's width. */
function partsOf({ metrics }: ScaledSheet, item: TextItem, parts: RegExp): TextItem[] {
  const font = { ...item.font, vertical: null };
  const stretch = item.width / metrics.width(item.text, font);
  let { x } = item;
  return Array.from(item.text.normalize('NFC').matchAll(parts), ([text]) => {
    const part = textItem(x, item.y, text, metrics.width(text, font) * stretch, font);
    x += part.width;
    return part;
  });
}

/**
 * Where a text crosses from one page to the next, each word goes to the page on which its middle lies. Only a word
 * that the margin has no room for is parted.
 */
function ownTexts(
  scaled: ScaledSheet,
  plan: SheetPrintPlan,
  { part, x }: Block,
  texts: TextItem[],
): TextItem[] {
  const { page, whole } = plan;
  const left = part.x[0] > whole.x[0] ? x(part.x[0]) : Number.NEGATIVE_INFINITY;
  const right = part.x[1] < whole.x[1] ? x(part.x[1] + 1) : Number.POSITIVE_INFINITY;
  const overhang = Math.max(0, Math.min(page.left, page.right) - PAPER_EDGE);
  const partAtEdges = (parts: RegExp, reach: number) => (item: TextItem) => {
    const crosses = (edge: number) => Math.min(edge - item.x, item.x + item.width - edge) > reach;
    return crosses(left) || crosses(right) ? partsOf(scaled, item, parts) : item;
  };
  return texts
    .flatMap(partAtEdges(WORDS, 0))
    .flatMap(partAtEdges(CHARACTERS, overhang))
    .filter((item) => item.x + item.width / 2 >= left && item.x + item.width / 2 < right);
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
  if (!drawing.text || !scaled.budget.spendOnCharacters(drawing.text.length)) return items;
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
  for (const block of titles ? [titles, body] : [body]) {
    drawCells(scaled, block, layers);
    if (plan.across > 1) drawOverflows(scaled, block, plan.whole.x, layers);
  }
  const texts = ownTexts(scaled, plan, body, layers.texts);
  const items = [...layers.fills, ...joinRules(layers.grid ?? []), ...joinRules(layers.borders), ...texts];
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
