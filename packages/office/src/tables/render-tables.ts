/*
 * Lays out sheets of titles, paragraphs, figures, charts and tables on pages, from the top down.
 * One TablePages goes through all the drawing functions, and its y is the shared cursor: whatever
 * is drawn starts there and moves it on. Pieces that must stay together call ensure before they
 * draw, as a page may end there. Table cells are broken into lines first, because the height of a
 * row must be known before it is placed. The pages are finished after the last sheet, when their
 * total is known.
 */
import { clamp, sum } from '@qor/core/numbers';
import {
  bandsOf,
  cellOf,
  cellsOf,
  isGroup,
  isSpecial,
  type TableBlock,
  type TableColumn,
  type TableFigure,
  type TableRow,
  type TableSheet,
  type TableTone,
} from '@qor/core/tables';
import type { Font, FontMetrics } from '../font-metrics';
import { rectItem } from '../page-items';
import type { RenderedPages } from '../page-model';
import type { LayoutLine } from '../text-layout';
import { GRID_COLOR } from './chart-rules';
import { drawCharts } from './page-charts';
import { COLORS } from './style-sheet';
import { type Alignment, FONTS, heightOf, MARGIN, shown, TABLE_LINE, TablePages } from './table-pages';

/** Inside a table cell and a figure tile. */
const PADDING = 4;
const TILE_HEIGHT = 46;
const TILE_GAP = 8;
/** What must fit under a header, or the table begins on the next page. */
const FIRST_ROWS = 40;
/**
 * The tests find the bars by this height.
 */
const BAR_HEIGHT = 2.2;
/** In characters, which only set the proportions of the columns. */
const MIN_WIDTH = 8;
/**
 * Limits only a width guessed from the content; one that the column gives is taken as it is.
 */
const MAX_WIDTH = 60;
const DAY = '00/00/0000';

interface PaperCell {
  /**
   * Belongs to this cell alone, since takeLines removes lines from it.
   */
  lines: LayoutLine[];
  /**
   * Includes the padding on both sides.
   */
  width: number;
  align: Alignment;
  /** The share, from 0 to 1, that a progress bar shows. */
  bar?: number | undefined;
}

/**
 * Has one cell for each column, or a single one across the page for a group.
 */
interface PaperRow {
  cells: PaperCell[];
  fill: string | null;
}

/**
 * The tallest cell sets the height for the whole row. There must be at least one cell, or the
 * maximum is minus infinity.
 */
const rowHeight = ({ cells }: PaperRow) =>
  Math.max(...cells.map(({ lines }) => heightOf(lines))) + 2 * PADDING;

function wantedWidth({ header, width }: TableColumn, index: number, rows: readonly TableRow[]): number {
  if (width !== undefined) return width;
  let longest = header.length;
  for (const row of rows) longest = Math.max(longest, String(cellOf(cellsOf(row)[index]).value ?? '').length);
  return clamp(longest + 2, MIN_WIDTH, MAX_WIDTH);
}

/** The width at which neither a date nor a word of the header is broken in two. */
function neededWidth({ metrics }: TablePages, { header, kind }: TableColumn): number {
  const words = header.split(/\s+/).map((word) => metrics.width(word, FONTS.header));
  return Math.max(kind === 'date' ? metrics.width(DAY, FONTS.body) : 0, ...words) + 2 * PADDING + 1;
}

/** The columns share the page in proportion to what they want; one that would get too little gets what it needs. */
function widthsOf(pages: TablePages, columns: readonly TableColumn[], rows: readonly TableRow[]): number[] {
  const wanted = columns.map((column, index) => wantedWidth(column, index, rows));
  const needs = columns.map((column) => neededWidth(pages, column));
  const isTight = columns.map(() => false);
  let widths = wanted.map((width) => (width / sum(wanted)) * pages.room);
  // When the needs alone fill the page, the plain shares stay and words may break.
  if (sum(needs) >= pages.room) return widths;
  // What the tight columns take can make further ones tight.
  while (widths.some((width, index) => !isTight[index] && width < needs[index]!)) {
    for (const [index, width] of widths.entries()) isTight[index] ||= width < needs[index]!;
    const rest = pages.room - sum(needs.filter((_, index) => isTight[index]));
    const others = sum(wanted.filter((_, index) => !isTight[index]));
    widths = wanted.map((width, index) => (isTight[index] ? needs[index]! : (width / others) * rest));
  }
  return widths;
}

function tonedFont(font: Font, tone: TableTone | undefined): Font {
  // Copies the font, because the ones in FONTS are shared by all cells.
  return tone ? { ...font, color: COLORS[tone], bold: tone !== 'quiet' } : font;
}

/** Takes as many whole lines from the front of every cell as fit a row of that height. */
function takeLines({ cells, fill }: PaperRow, height: number): PaperRow {
  const taken = cells.map(({ lines, width, align }) => {
    let left = height - 2 * PADDING;
    let count = 0;
    while (count < lines.length && lines[count]!.height <= left) left -= lines[count++]!.height;
    return { lines: lines.splice(0, count), width, align };
  });
  return { cells: taken, fill };
}

/** One table on its way down the pages, each of which begins with its header. */
class PaperTable {
  readonly #pages: TablePages;
  readonly #columns: readonly TableColumn[];
  readonly #widths: readonly number[];
  readonly #header: PaperRow;

  constructor(pages: TablePages, columns: readonly TableColumn[], rows: readonly TableRow[]) {
    this.#pages = pages;
    this.#columns = columns;
    // Must come before the header cells, whose text is broken to these widths.
    this.#widths = widthsOf(pages, columns, rows);
    const cells = columns.map(({ header }, index) =>
      this.#cell(header, FONTS.header, this.#widths[index]!, 'center'),
    );
    const header = { cells, fill: COLORS.accent };
    // A header that leaves no room for rows is cut, or the table would never end.
    const isTooTall = rowHeight(header) + FIRST_ROWS > pages.fullHeight;
    // The lines beyond half a page are dropped, so that every page keeps room for rows under the
    // header.
    this.#header = isTooTall ? takeLines(header, pages.fullHeight / 2) : header;
  }

  draw(rows: readonly TableRow[]): void {
    // Keeps the header from standing alone at the foot of a page.
    this.#pages.ensure(rowHeight(this.#header) + FIRST_ROWS);
    this.#drawRow(this.#header);
    const bands = bandsOf(rows);
    for (const [index, row] of rows.entries()) this.#place(this.#prepare(row, bands[index]!));
    this.#pages.y += 8;
  }

  #cell(text: string, font: Font, width: number, align: Alignment): PaperCell {
    // The text gets the same inner width here as in #drawRow, or lines would not fit their cell.
    return { lines: this.#pages.lines(text, font, width - 2 * PADDING), width, align };
  }

  #prepare(row: TableRow, isBand: boolean): PaperRow {
    const given = cellsOf(row);
    // A group shows its first cell alone, as a caption over the full width.
    if (isGroup(row)) {
      const caption = this.#cell(shown(cellOf(given[0]).value), FONTS.group, this.#pages.room, 'left');
      return { cells: [caption], fill: COLORS.soft };
    }
    const font = isSpecial(row) ? FONTS.sub : FONTS.body;
    // Goes by the columns rather than the cells, so a row with fewer cells still gets a frame for
    // each column.
    const cells = this.#columns.map(({ kind = 'text' }, index) => {
      const { value, tone } = cellOf(given[index]);
      const align = kind === 'text' ? 'left' : 'center';
      const cell = this.#cell(shown(value, kind), tonedFont(font, tone), this.#widths[index]!, align);
      // The text keeps the real share while the bar stays within its track: 1.3 reads 130% and
      // fills it. A value that is no number gets no bar.
      if (kind === 'progress' && typeof value === 'number') cell.bar = clamp(value, 0, 1);
      return cell;
    });
    return { cells, fill: isBand ? COLORS.band : null };
  }

  /** A row is split only when no page could hold it whole. */
  #place(row: PaperRow): void {
    const pages = this.#pages;
    // Measured against an empty page less its header, before any lines are taken away.
    const isSplit = rowHeight(row) > pages.fullHeight - rowHeight(this.#header);
    while (rowHeight(row) > pages.bottom - pages.y) {
      const part = isSplit ? takeLines(row, pages.bottom - pages.y) : null;
      // If not even one line fits in what is left of the page, drawing the part would leave an
      // empty frame.
      if (part?.cells.some(({ lines }) => lines.length > 0)) this.#drawRow(part);
      pages.newPage();
      this.#drawRow(this.#header);
      // A row that is not split fits under the header of a new page, so one move is enough.
      if (!isSplit) break;
    }
    // Draws the whole row, or what is left of a split one.
    this.#drawRow(row);
  }

  #drawRow(row: PaperRow): void {
    const pages = this.#pages;
    const height = rowHeight(row);
    let x = MARGIN;
    for (const { lines, width, align, bar } of row.cells) {
      const inner = width - 2 * PADDING;
      pages.put(rectItem(x, pages.y, width, height, { fill: row.fill, stroke: TABLE_LINE }));
      if (bar !== undefined && inner > 0) {
        // Puts the bar just below the first line of text. In a low row it starts 3 above the lower
        // edge, which leaves 0.8 under its height of 2.2.
        const top = pages.y + Math.min(height - 3, PADDING + FONTS.body.size * 1.25);
        pages.fill(x + PADDING, top, inner, BAR_HEIGHT, GRID_COLOR);
        if (bar > 0) pages.fill(x + PADDING, top, inner * bar, BAR_HEIGHT, COLORS.accent);
      }
      pages.draw(lines, x + PADDING, pages.y + PADDING, inner, align);
      x += width;
    }
    // Moves on only after the last cell, as all of them start at the same y.
    pages.y += height;
  }
}

function drawFigures(pages: TablePages, figures: readonly TableFigure[]): void {
  pages.y += 6;
  pages.ensure(TILE_HEIGHT);
  // All tiles share one line: five in a room of 512 have 4 gaps of 8 between them and get 96 each.
  // The list must not be empty, which drawBlock checks.
  const width = (pages.room - TILE_GAP * (figures.length - 1)) / figures.length;
  const inner = width - 2 * PADDING;
  figures.forEach(({ label, value }, index) => {
    const x = MARGIN + index * (width + TILE_GAP);
    pages.put(rectItem(x, pages.y, width, TILE_HEIGHT, { fill: COLORS.band, stroke: TABLE_LINE }));
    pages.write(label, FONTS.small, x + PADDING, pages.y + 6, inner, 'center');
    // Unlike a label, a value that is too wide is set in a smaller size, so that its end is not
    // lost.
    pages.writeFigure(value, FONTS.figure, x + PADDING, pages.y + 18, inner, 'center');
  });
  pages.y += TILE_HEIGHT + 12;
}

function drawBlock(pages: TablePages, block: TableBlock): void {
  const { title, text = [], figures = [], charts = [], columns = [], rows = [] } = block;
  if (title) {
    // Asks for more than the title needs, so that it does not stand at the foot without what
    // follows.
    pages.ensure(60);
    pages.y += 4;
    pages.text(title, FONTS.heading, 4);
  }
  for (const paragraph of text) pages.text(paragraph, FONTS.body, 3);
  if (figures.length > 0) drawFigures(pages, figures);
  if (charts.length > 0) drawCharts(pages, charts);
  // The rows are passed twice: first to measure the columns, then to be drawn. Without rows not
  // even the header appears.
  if (columns.length > 0 && rows.length > 0) new PaperTable(pages, columns, rows).draw(rows);
}

function drawSheet(pages: TablePages, sheet: TableSheet): void {
  // Must come first, as it starts the new page on the paper that this sheet asks for.
  pages.begin(sheet);
  if (sheet.title) pages.text(sheet.title, FONTS.title, 2);
  if (sheet.note) pages.text(sheet.note, FONTS.note, 6);
  if (sheet.title) {
    pages.fill(MARGIN, pages.y, pages.room, 2, COLORS.accent);
    pages.y += 12;
  }
  for (const block of sheet.blocks) drawBlock(pages, block);
}

/** The sheets as numbered A4 pages, each sheet from a new page on. */
export function renderTables(
  sheets: readonly TableSheet[],
  { metrics, footer = '' }: { metrics: FontMetrics; footer?: string },
): RenderedPages {
  // One writer serves all sheets, so that page numbers run on from one to the next.
  const writer = new TablePages({ metrics, footer });
  for (const sheet of sheets) drawSheet(writer, sheet);
  const pages = writer.finish();
  return { pages, images: {}, targets: [], marks: [], warnings: [], missingFonts: [...metrics.missing] };
}
