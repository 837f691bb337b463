import {
  type CellAddress,
  type CellRange,
  columnName,
  columnNumber,
  MAX_COLUMN,
  MAX_ROW,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import { PAPER_NAMES, type PaperName } from '@qor/core/editing';
import { sum } from '@qor/core/numbers';
import type { Warnings } from '../../page-items';
import { attribute, elements, first, isYes, numberAttribute, textOf } from '../../xml';
import { PAPER_SIZES } from '../page-setup';
import type { Sheet } from '../sheet';
import { MAX_COLUMNS, overflowEdge } from './cell-text';
import type { Axis, PrintedSheet } from './printed-sheet';

export const MAX_PAGES = 100;
const MAX_ROWS = 5000;

const INCH = 72;
type Sides = readonly [short: number, long: number];
const OFFERED: Readonly<Record<PaperName, Sides>> = {
  Letter: [612, 792],
  Legal: [612, 1008],
  A3: [841.9, 1190.55],
  A4: [595.3, 841.9],
  A5: [419.55, 595.3],
};
const B5 = 13;
/** By the `paperSize` of a sheet. */
const PAPER: ReadonlyMap<number, Sides> = new Map([
  ...PAPER_NAMES.map((name) => [PAPER_SIZES[name], OFFERED[name]] as const),
  [B5, [515.9, 728.5]],
]);
const MIN_SCALE = 0.1;
const SCALE_STEP = 0.01;
/** A form that is this much too tall was made to fit one page, with other fonts or another printer. */
const ONE_PAGE_TOLERANCE = 1.07;
/** A drawing may reach this far into a column or row that is not printed. */
const DRAWING_TOLERANCE = 0.5;

/** Rows or columns that are printed together. */
export type Band = readonly [first: number, last: number];

/** Some of the columns and the rows of a sheet. */
export interface SheetPart {
  x: Band;
  y: Band;
}

/** The cells of one page. */
export interface PagePart extends SheetPart {
  /** All that is printed of the area in which it lies. */
  area: SheetPart;
}

/** In points. `header` and `footer` are measured from the paper's edge. */
export interface SheetPageSetup {
  width: number;
  height: number;
  left: number;
  right: number;
  top: number;
  bottom: number;
  header: number;
  footer: number;
  scale: number;
  /** In pages; 0 is any number. */
  fit: { width: number; height: number } | null;
  isCenteredX: boolean;
  isCenteredY: boolean;
  hasGrid: boolean;
  /** The pages go across before they go down. */
  isAcrossFirst: boolean;
  /** The number that the first page shows. */
  firstNumber: number;
}

export interface SheetPrintPlan {
  page: SheetPageSetup;
  /** In printing order, no more than `MAX_PAGES`. */
  parts: PagePart[];
  scale: number;
  /** The columns that are repeated on pages to the right, and the rows that are on pages below. */
  titles: { [Axis in keyof SheetPart]: Band | null };
  /** Of the widest print area. */
  across: number;
  down: number;
}

function readPageSetup({ root }: Sheet, warnings?: Warnings): SheetPageSetup {
  const setup = first(root, 'pageSetup');
  const paper = PAPER.get(numberAttribute(setup, 'paperSize') ?? PAPER_SIZES.A4);
  if (!paper) warnings?.add('paper');
  const [short, long] = paper ?? OFFERED.A4;
  const isLandscape = attribute(setup, 'orientation') === 'landscape';
  const margin = (side: string, inches: number) =>
    (numberAttribute(first(root, 'pageMargins'), side) ?? inches) * INCH;
  const option = (name: string) => isYes(attribute(first(root, 'printOptions'), name));
  const count = (name: string) => numberAttribute(setup, name) ?? 1;
  const percent = numberAttribute(setup, 'scale') ?? 100;
  return {
    width: isLandscape ? long : short,
    height: isLandscape ? short : long,
    left: margin('left', 0.7),
    right: margin('right', 0.7),
    top: margin('top', 0.75),
    bottom: margin('bottom', 0.75),
    header: margin('header', 0.3),
    footer: margin('footer', 0.3),
    // Some programs write 0 for a scale that was never set.
    scale: percent > 0 ? percent / 100 : 1,
    fit: isYes(attribute(first(root, 'sheetPr', 'pageSetUpPr'), 'fitToPage'))
      ? { width: count('fitToWidth'), height: count('fitToHeight') }
      : null,
    isCenteredX: option('horizontalCentered'),
    isCenteredY: option('verticalCentered'),
    hasGrid: option('gridLines'),
    isAcrossFirst: attribute(setup, 'pageOrder') === 'overThenDown',
    firstNumber: isYes(attribute(setup, 'useFirstPageNumber')) ? count('firstPageNumber') : 1,
  };
}

/** The references of a name of this sheet, without quoted sheet names: those may hold commas and dollar signs. */
function definedReferences({ workbook, index }: Sheet, name: string): string {
  const node = elements(first(workbook.root, 'definedNames'), 'definedName').find(
    (entry) => attribute(entry, 'name') === name && numberAttribute(entry, 'localSheetId') === index,
  );
  return textOf(node).replace(/'[^']*'/g, '');
}

const inOrder = (a: number, b: number): Band => [Math.min(a, b), Math.max(a, b)];

const WHOLE_SHEET: CellRange = { from: { row: 1, column: 1 }, to: { row: MAX_ROW, column: MAX_COLUMN } };

/** Also of whole columns, "A:F", and whole rows, "2:7". */
function parseArea(reference: string): CellRange | null {
  const [, left, right] = /^([A-Z]+):([A-Z]+)$/.exec(reference) ?? [];
  const [, top, bottom] = /^(\d+):(\d+)$/.exec(reference) ?? [];
  if (left) return parseRange(`${left}1:${right}${MAX_ROW}`);
  return parseRange(top ? `A${top}:${columnName(MAX_COLUMN)}${bottom}` : reference);
}

/** Where a formula makes out the area, as OFFSET does, all is printed. */
function printAreas(sheet: Sheet): CellRange[] {
  const text = definedReferences(sheet, '_xlnm.Print_Area');
  const areas = (text.includes('(') ? '' : text)
    .split(',')
    .flatMap((name) => parseArea(name.slice(name.lastIndexOf('!') + 1).replaceAll('$', '')) ?? []);
  // One more than there may be pages says that some are missing.
  return areas.length > 0 ? areas.slice(0, MAX_PAGES + 1) : [WHOLE_SHEET];
}

function printTitles(sheet: Sheet): SheetPrintPlan['titles'] {
  const text = definedReferences(sheet, '_xlnm.Print_Titles');
  const bandOf = (pattern: RegExp, last: number, numberOf: (name: string) => number) => {
    const [, from, to] = pattern.exec(text) ?? [];
    const band = from && to ? inOrder(numberOf(from), numberOf(to)) : null;
    return band && band[0] >= 1 && band[1] <= last ? band : null;
  };
  return {
    x: bandOf(/\$([A-Z]+):\$([A-Z]+)/, MAX_COLUMNS, columnNumber),
    y: bandOf(/\$(\d+):\$(\d+)/, MAX_ROW, Number),
  };
}

/** The last column of a form, and the last that text may run into without being cut off or printed apart. */
export function lastColumns(sheet: Sheet): { ofForm: number; ofPage: number } {
  const area = printAreas(sheet)[0]!;
  const hasEdge = area.to.column < MAX_COLUMN;
  const ofForm = Math.min(hasEdge ? area.to.column : sheet.lastCell().column, MAX_COLUMNS);
  if (hasEdge) return { ofForm, ofPage: ofForm };
  const { width, left, right, scale } = readPageSetup(sheet);
  const widthTo = (column: number) =>
    sheet.rangeWidth({ from: { row: 1, column: 1 }, to: { row: 1, column } });
  let ofPage = ofForm;
  while (ofPage < MAX_COLUMNS && widthTo(ofPage + 1) * scale <= width - left - right) ofPage += 1;
  return { ofForm, ofPage };
}

/** The first number from `last` on, but no more than `limit`, whose far edge is at `edge` or beyond. */
function reach(axis: Axis, last: number, limit: number, edge: number): number {
  let index = last;
  while (index < limit && axis.start(index + 1) < edge - DRAWING_TOLERANCE) index += 1;
  return index;
}

/**
 * An area that ends only where the sheet does is printed up to the last thing in it that shows on paper, text that runs
 * on out of the last cell of its row included.
 */
function printedRange(printed: PrintedSheet, area: CellRange): CellRange {
  if (area.to.row < MAX_ROW && area.to.column < MAX_COLUMN) return area;
  const { sheet, drawings, columns, rows, format } = printed;
  const to = { ...area.from };
  const include = ({ row, column }: CellAddress) => {
    to.row = Math.max(to.row, row);
    to.column = Math.max(to.column, column);
  };
  for (const [address] of sheet.cells()) {
    if ((address.row <= to.row && address.column <= to.column) || !rangeContains(area, address)) continue;
    const { fill, border } = format(sheet.styleIndex(address));
    if (sheet.hasContent(address) || fill || (border && Object.values(border).some(Boolean)))
      include(address);
  }
  for (const merge of sheet.merges)
    if (sheet.rows.has(merge.to.row) && rangeContains(area, merge.from)) include(merge.to);
  for (const [row, { cells }] of sheet.rows) {
    if (row > MAX_ROWS || sheet.rowHeight(row) === 0) continue;
    const column = [...cells.keys()].findLast((column) => sheet.hasContent({ row, column }));
    if (column && rangeContains(area, { row, column }))
      to.column = reach(columns, to.column, MAX_COLUMNS, overflowEdge(printed, { row, column }));
  }
  for (const { x1, y1 } of drawings) {
    to.column = reach(columns, to.column, MAX_COLUMNS, x1);
    to.row = reach(rows, to.row, MAX_ROWS, y1);
  }
  return {
    from: area.from,
    to: { row: Math.min(to.row, area.to.row), column: Math.min(to.column, area.to.column) },
  };
}

function printedPart({ from, to }: CellRange, warnings: Warnings): SheetPart {
  const [left, right] = inOrder(from.column, to.column);
  const [top, bottom] = inOrder(from.row, to.row);
  if (right > MAX_COLUMNS || bottom > MAX_ROWS) warnings.add('truncated');
  return { x: [left, Math.min(right, MAX_COLUMNS)], y: [top, Math.min(bottom, MAX_ROWS)] };
}

/** The numbers after which a new page begins. None does in a direction in which the sheet is fitted to pages. */
function manualBreaks({ root }: Sheet, list: 'rowBreaks' | 'colBreaks', pages = 0): Set<number> {
  if (pages > 0) return new Set();
  return new Set(elements(first(root, list), 'brk').map((node) => numberAttribute(node, 'id') ?? 0));
}

/**
 * Cuts a band where the room ends and at the manual breaks. What is larger than the room gets a band of its own.
 * Titles take room only where they are repeated, which is behind them.
 */
function splitAxis(
  axis: Axis,
  [from, to]: Band,
  room: number,
  breaks: ReadonlySet<number>,
  titles: Band | null = null,
): Band[] {
  const bands: Band[] = [];
  const titleSize = titles ? axis.span(...titles) : 0;
  const roomFrom = (start: number) => (titles && start > titles[1] ? room - titleSize : room);
  let start = from;
  for (let index = from + 1; index <= to; index += 1) {
    if (axis.span(start, index) <= roomFrom(start) + 0.01 && !breaks.has(index - 1)) continue;
    bands.push([start, index - 1]);
    start = index;
  }
  return [...bands, [start, to]];
}

interface Extent {
  x: number;
  y: number;
}

function chooseScale(
  { fit, scale }: SheetPageSetup,
  room: Extent,
  total: Extent,
  hasRowBreaks: boolean,
): number {
  if (fit) {
    const byWidth = fit.width > 0 && total.x > 0 ? (room.x * fit.width) / total.x : 1;
    const byHeight = fit.height > 0 && total.y > 0 ? (room.y * fit.height) / total.y : 1;
    return Math.max(MIN_SCALE, Math.min(1, byWidth, byHeight));
  }
  const height = total.y * scale;
  const isSlightlyTall = height > room.y && height <= room.y * ONE_PAGE_TOLERANCE;
  return isSlightlyTall && !hasRowBreaks ? room.y / total.y : scale;
}

/** Decides the pages of a sheet as a spreadsheet program would print them, one print area after the other. */
export function planSheet(printed: PrintedSheet): SheetPrintPlan {
  const { sheet, columns, rows, warnings } = printed;
  const page = readPageSetup(sheet, warnings);
  const areas = printAreas(sheet).map((area) => printedPart(printedRange(printed, area), warnings));
  const room = { x: page.width - page.left - page.right, y: page.height - page.top - page.bottom };
  const rowBreaks = manualBreaks(sheet, 'rowBreaks', page.fit?.height);
  const columnBreaks = manualBreaks(sheet, 'colBreaks', page.fit?.width);
  const scales = areas.map(({ x, y }) =>
    chooseScale(page, room, { x: columns.span(...x), y: rows.span(...y) }, rowBreaks.size > 0),
  );
  let scale = Math.min(...scales);

  // Titles that fill the page would push everything else off it.
  const { x, y } = printTitles(sheet);
  const titles = {
    x: x && columns.span(...x) * scale < room.x ? x : null,
    y: y && rows.span(...y) * scale < room.y ? y : null,
  };
  const slack = page.fit ? 0.5 : 0.1;
  const cut = () =>
    areas.map((area) => ({
      area,
      across: splitAxis(columns, area.x, room.x / scale + slack, columnBreaks, titles.x),
      down: splitAxis(rows, area.y, room.y / scale + slack, rowBreaks, titles.y),
    }));
  let pages = cut();
  // Several pages hold a little less than their size: no row or column is cut, and the titles are repeated.
  const most = { across: page.fit?.width || Infinity, down: page.fit?.height || Infinity };
  const isTooLarge = () =>
    pages.some(({ across, down }) => across.length > most.across || down.length > most.down);
  while (isTooLarge() && scale > MIN_SCALE) {
    scale = Math.max(MIN_SCALE, scale - SCALE_STEP);
    pages = cut();
  }

  const parts: PagePart[] = [];
  for (const { area, across, down } of pages) {
    const count = across.length * down.length;
    if (count > MAX_PAGES - parts.length) warnings.add('truncated');
    for (let index = 0; index < count && parts.length < MAX_PAGES; index += 1) {
      const [column, row] = page.isAcrossFirst
        ? [index % across.length, Math.floor(index / across.length)]
        : [Math.floor(index / down.length), index % down.length];
      parts.push({ x: across[column]!, y: down[row]!, area });
    }
  }
  return {
    page,
    parts,
    scale,
    titles,
    across: Math.max(...pages.map(({ across }) => across.length)),
    down: sum(pages.map(({ down }) => down.length)),
  };
}
