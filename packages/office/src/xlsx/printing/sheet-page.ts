import { type CellAddress, type CellRange, MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import { type Border, type ImageTable, joinRules, lineItem, rectItem, textItem } from '../../page-items';
import type { PageItem, PageRect, TextItem } from '../../page-model';
import type { BorderLine, CellBorder } from '../borders';
import { cellTextItems } from './cell-text';
import { drawingItems, type SheetDrawing } from './drawings';
import type { PagePart, SheetPageSetup, SheetPart, SheetPrintPlan } from './plan';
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

/** Cells at their place on a page: its own, or titles above them and to their left. */
interface Block {
  part: SheetPart;
  /** All that is printed on this page and those around it. */
  area: SheetPart;
  /** Where a column or a row begins on the page, also one outside the part. */
  x(column: number): number;
  y(row: number): number;
}

/** Each lies over those before it, so that no fill hides a neighbour's border or the text that runs on into it. */
interface Layers {
  fills: PageItem[];
  grid: PageItem[] | null;
  borders: PageItem[];
  diagonals: PageItem[];
  texts: TextItem[];
}

/** The page's own cells come last. Titles are repeated only behind the pages on which they stand anyway. */
function placeBlocks(
  { columns, rows, scale }: ScaledSheet,
  { page, titles }: SheetPrintPlan,
  part: PagePart,
): Block[] {
  const x = titles.x && part.x[0] > titles.x[1] ? titles.x : null;
  const y = titles.y && part.y[0] > titles.y[1] ? titles.y : null;
  const width = x ? columns.span(...x) * scale : 0;
  const height = y ? rows.span(...y) * scale : 0;
  const freeX = page.width - page.left - page.right - columns.span(...part.x) * scale - width;
  const freeY = page.height - page.top - page.bottom - rows.span(...part.y) * scale - height;
  const left = page.left + (page.isCenteredX ? freeX / 2 : 0);
  const top = page.top + (page.isCenteredY ? freeY / 2 : 0);
  const blockAt = (own: SheetPart, start: number, above: number): Block => ({
    part: own,
    area: part.area,
    x: (column) => start + (columns.start(column) - columns.start(own.x[0])) * scale,
    y: (row) => above + (rows.start(row) - rows.start(own.y[0])) * scale,
  });
  const blocks: Block[] = [];
  if (x && y) blocks.push(blockAt({ x, y }, left, top));
  if (y) blocks.push(blockAt({ x: part.x, y }, left + width, top));
  if (x) blocks.push(blockAt({ x, y: part.y }, left, top + height));
  return [...blocks, blockAt(part, left + width, top + height)];
}

function boxOf(block: Block, { from, to }: CellRange): PageRect {
  const x = block.x(from.column);
  const y = block.y(from.row);
  return { x, y, width: block.x(to.column + 1) - x, height: block.y(to.row + 1) - y };
}

function borderOf({ style, color }: BorderLine, scale: number): Border {
  const points = (BORDER_POINTS.get(style) ?? THIN_POINTS) * Math.min(scale, 1);
  return { color: color.slice(1), points, style };
}

/** What a part of the sheet holds of a range that reaches into it. */
function shownRange({ from, to }: CellRange, { x, y }: SheetPart): CellRange {
  return {
    from: { row: Math.max(from.row, y[0]), column: Math.max(from.column, x[0]) },
    to: { row: Math.min(to.row, y[1]), column: Math.min(to.column, x[1]) },
  };
}

/** How far the ranges of a block reach. Those that go on behind all that is printed are drawn up to their end. */
function reachOf({ part: { x, y }, area }: Block): SheetPart {
  return {
    x: [x[0], x[1] < area.x[1] ? x[1] : MAX_COLUMN],
    y: [y[0], y[1] < area.y[1] ? y[1] : MAX_ROW],
  };
}

/** Along the edges of a range, each stretch as the cell beside it has it. */
function borderItems(
  { styleOf, scale }: ScaledSheet,
  { part, x, y }: Block,
  { from, to }: CellRange,
): PageItem[] {
  const items: PageItem[] = [];
  function draw(
    side: 'left' | 'right' | 'top' | 'bottom',
    address: CellAddress,
    x1: number,
    y1: number,
    x2: number,
    y2: number,
  ): void {
    const line = styleOf(address).border?.[side];
    if (line) items.push(lineItem(x1, y1, x2, y2, borderOf(line, scale)));
  }
  const [left, right, top, bottom] = [x(from.column), x(to.column + 1), y(from.row), y(to.row + 1)];
  for (let { column } = from; column <= Math.min(to.column, part.x[1]); column += 1) {
    draw('top', { row: from.row, column }, x(column), top, x(column + 1), top);
    draw('bottom', { row: to.row, column }, x(column), bottom, x(column + 1), bottom);
  }
  for (let { row } = from; row <= Math.min(to.row, part.y[1]); row += 1) {
    draw('left', { row, column: from.column }, left, y(row), left, y(row + 1));
    draw('right', { row, column: to.column }, right, y(row), right, y(row + 1));
  }
  return items;
}

function diagonalItems(border: CellBorder, scale: number, { x, y, width, height }: PageRect): PageItem[] {
  const { diagonalUp: up, diagonalDown: down } = border;
  const items: PageItem[] = [];
  if (up) items.push(lineItem(x, y + height, x + width, y, borderOf(up, scale)));
  if (down) items.push(lineItem(x, y, x + width, y + height, borderOf(down, scale)));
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

/** Where a text stands, for those that could stand on two pages. */
const middleOf = ({ x, y, width, turn }: TextItem) =>
  turn ? { x, y: y + (Math.sign(turn.angle) * width) / 2 } : { x: x + width / 2, y };

/** Of a merged range that goes on on another page each line of text stands on one of them. */
function drawRange(scaled: ScaledSheet, block: Block, whole: CellRange, layers: Layers): void {
  const range = shownRange(whole, reachOf(block));
  const box = boxOf(block, range);
  if (!isVisible(box)) return;
  const style = scaled.styleOf(whole.from);
  if (style.fill) {
    addItems(scaled, layers.fills, [
      rectItem(box.x, box.y, box.width, box.height, { fill: style.fill.slice(1) }),
    ]);
  }
  if (layers.grid) addItems(scaled, layers.grid, gridItems(box));
  addItems(scaled, layers.borders, borderItems(scaled, block, range));
  if (style.border) addItems(scaled, layers.diagonals, diagonalItems(style.border, scaled.scale, box));
  const texts = cellTextItems(scaled, whole, boxOf(block, whole));
  const top = range.from.row > whole.from.row ? box.y : Number.NEGATIVE_INFINITY;
  const bottom = range.to.row < whole.to.row ? box.y + box.height : Number.POSITIVE_INFINITY;
  const isHere = (item: TextItem) => middleOf(item).y > top && middleOf(item).y <= bottom;
  addItems(scaled, layers.texts, texts.filter(isHere));
}

/** A merged range is drawn once, also when it began on another page. */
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
function drawOverflows(scaled: ScaledSheet, block: Block, layers: Layers): void {
  const { sheet, budget } = scaled;
  const { x, y } = block.part;
  const printed = block.area.x;
  if (x[0] <= printed[0] && x[1] >= printed[1]) return;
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
  page: SheetPageSetup,
  { part, area, x }: Block,
  texts: TextItem[],
): TextItem[] {
  const left = part.x[0] > area.x[0] ? x(part.x[0]) : Number.NEGATIVE_INFINITY;
  const right = part.x[1] < area.x[1] ? x(part.x[1] + 1) : Number.POSITIVE_INFINITY;
  const overhang = Math.max(0, Math.min(page.left, page.right) - PAPER_EDGE);
  const partAtEdges = (parts: RegExp, reach: number) => (item: TextItem) => {
    const crosses = (edge: number) =>
      !item.turn && Math.min(edge - item.x, item.x + item.width - edge) > reach;
    return crosses(left) || crosses(right) ? partsOf(scaled, item, parts) : item;
  };
  return texts
    .flatMap(partAtEdges(WORDS, 0))
    .flatMap(partAtEdges(CHARACTERS, overhang))
    .filter((item) => middleOf(item).x >= left && middleOf(item).x < right);
}

function overlaps({ columns, rows }: ScaledSheet, { x, y }: PagePart, drawing: SheetDrawing): boolean {
  return (
    drawing.x0 < columns.start(x[1] + 1) &&
    drawing.x1 > columns.start(x[0]) &&
    drawing.y0 < rows.start(y[1] + 1) &&
    drawing.y1 > rows.start(y[0])
  );
}

/** The cells and drawings of one page, with the titles that it repeats. */
export function sheetPageItems(
  scaled: ScaledSheet,
  plan: SheetPrintPlan,
  part: PagePart,
  images: ImageTable,
): PageItem[] {
  const grid: PageItem[] | null = plan.page.hasGrid ? [] : null;
  const layers = { fills: [], grid, borders: [], diagonals: [] };
  const texts: TextItem[] = [];
  const blocks = placeBlocks(scaled, plan, part);
  for (const block of blocks) {
    const own = { ...layers, texts: [] };
    drawCells(scaled, block, own);
    drawOverflows(scaled, block, own);
    for (const item of ownTexts(scaled, plan.page, block, own.texts)) texts.push(item);
  }
  const body = blocks.at(-1)!;
  const { fills, borders, diagonals } = layers;
  const items = [...fills, ...joinRules(grid ?? []), ...joinRules(borders), ...diagonals, ...texts];
  for (const drawing of scaled.drawings) {
    if (!scaled.budget.spend(1)) break;
    if (overlaps(scaled, part, drawing))
      addItems(scaled, items, drawingItems(drawing, body.x(1), body.y(1), scaled.scale, images));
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
  const { from, to } = shownRange(scaled.sheet.range(address), part);
  if (from.row > to.row || from.column > to.column) return null;
  return boxOf(placeBlocks(scaled, plan, part).at(-1)!, { from, to });
}
