import { isValidDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import type { ColumnKind, TableSheet, TableValue } from '@qor/core/tables';
import { A4 } from '@qor/core/units';
import type { Font, FontMetrics } from '../font-metrics';
import { rectItem, stackedTextItems } from '../page-items';
import type { PageItem, RenderedPage } from '../page-model';
import { type LayoutLine, layoutLines } from '../text-layout';
import { COLORS, TYPEFACE } from './style-sheet';

export const MARGIN = 40;
/** Kept free above the bottom margin. */
const FOOTER_BAND = 26;
const FOOTER_TOP = 36;
/** In points: the least that is still read with ease. */
const MIN_FIGURE_SIZE = 7;

export const TABLE_LINE = Object.freeze({ color: COLORS.line, points: 0.5 });

const font = (size: number, color: string, look: Partial<Font> = {}): Font =>
  Object.freeze({ name: TYPEFACE, size, color, ...look });

export const FONTS = Object.freeze({
  body: font(9.5, COLORS.ink),
  title: font(18, COLORS.accent, { bold: true }),
  note: font(9.5, COLORS.quiet),
  heading: font(12, COLORS.accent, { bold: true }),
  header: font(9, COLORS.white, { bold: true }),
  group: font(9.5, COLORS.accent, { bold: true }),
  chart: font(10, COLORS.ink, { bold: true }),
  figure: font(16, COLORS.accent, { bold: true }),
  sub: font(8.5, COLORS.quiet, { italic: true }),
  small: font(8, COLORS.quiet),
});

const decimals = (digits: number) =>
  new Intl.NumberFormat('vi-VN', { minimumFractionDigits: digits, maximumFractionDigits: digits });
const WHOLE = decimals(0);
const TENTHS = decimals(1);

/** A value as the workbook's number format for its kind shows it to a Vietnamese reader. */
export function shown(value: TableValue, kind: ColumnKind = 'text'): string {
  if (typeof value === 'number') {
    if (kind === 'number') return WHOLE.format(value);
    if (kind === 'decimal') return TENTHS.format(value);
    if (kind === 'percent' || kind === 'progress') return `${Math.round(value * 100)}%`;
  }
  const text = String(value ?? '');
  return kind === 'date' && isValidDateKey(text) ? formatDay(text) : text;
}

export type Alignment = 'left' | 'center' | 'right';

export const heightOf = (lines: readonly LayoutLine[]) => lines.reduce((sum, { height }) => sum + height, 0);

/** A4 pages that are filled from top to bottom. Lengths are points; `y` is the top of the free space. */
export class TablePages {
  readonly metrics: FontMetrics;
  readonly #footer: string;
  readonly #pages: RenderedPage[] = [];
  #page: RenderedPage = { ...A4, items: [] };
  y = MARGIN;

  constructor({ metrics, footer }: { metrics: FontMetrics; footer: string }) {
    this.metrics = metrics;
    this.#footer = footer;
  }

  get room(): number {
    return this.#page.width - 2 * MARGIN;
  }

  get bottom(): number {
    return this.#page.height - MARGIN - FOOTER_BAND;
  }

  get fullHeight(): number {
    return this.bottom - MARGIN;
  }

  begin({ name, isLandscape }: TableSheet): void {
    const size = isLandscape ? { width: A4.height, height: A4.width } : A4;
    this.#page = { ...size, sheet: name, items: [] };
    this.newPage();
  }

  newPage(): void {
    this.#page = { ...this.#page, items: [] };
    this.#pages.push(this.#page);
    this.y = MARGIN;
  }

  /** Turns the page when that much no longer fits, but never an empty one. */
  ensure(height: number): void {
    if (this.y + height > this.bottom && this.y > MARGIN) this.newPage();
  }

  put(item: PageItem): void {
    this.#page.items.push(item);
  }

  fill(x: number, y: number, width: number, height: number, color: string): void {
    this.put(rectItem(x, y, width, height, { fill: color }));
  }

  lines(text: string, font: Font, width: number): LayoutLine[] {
    const runs = [{ text: text.replaceAll('\r', ''), font }];
    return layoutLines(runs, { width: Math.max(1, width), metrics: this.metrics, font });
  }

  draw(lines: readonly LayoutLine[], x: number, y: number, width: number, align: Alignment = 'left'): void {
    for (const item of stackedTextItems(lines, x, x + width, y, align)) this.put(item);
  }

  /** A text within a width, at a place of the caller's choice. */
  write(text: string, font: Font, x: number, y: number, width: number, align?: Alignment): void {
    this.draw(this.lines(text, font, width), x, y, width, align);
  }

  /** The same, of which only as much is shown as fits one line. */
  writeLine(text: string, font: Font, x: number, y: number, width: number, align?: Alignment): void {
    this.draw(this.lines(text, font, width).slice(0, 1), x, y, width, align);
  }

  /** One line in type small enough for all of it: a figure that loses its end says something else. */
  writeFigure(text: string, font: Font, x: number, y: number, width: number, align: Alignment): void {
    let fitted = font;
    while (fitted.size > MIN_FIGURE_SIZE && this.metrics.width(text, fitted) > width) {
      fitted = { ...font, size: fitted.size - 0.5 };
    }
    // It stays on the baseline of the figures beside it.
    this.writeLine(text, fitted, x, y + font.size - fitted.size, width, align);
  }

  /** A paragraph across the page, which may go on on the next one. */
  text(text: string, font: Font, after: number): void {
    for (const line of this.lines(text, font, this.room)) {
      this.ensure(line.height);
      this.draw([line], MARGIN, this.y, this.room);
      this.y += line.height;
    }
    this.y += after;
  }

  /** Writes the footers, for which the count of pages must be known. */
  finish(): RenderedPage[] {
    this.#pages.forEach((page, index) => {
      this.#page = page;
      const top = page.height - FOOTER_TOP;
      this.write(this.#footer, FONTS.small, MARGIN, top, this.room);
      this.write(`${index + 1}/${this.#pages.length}`, FONTS.small, MARGIN, top, this.room, 'right');
    });
    return this.#pages;
  }
}
