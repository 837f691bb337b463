import type { PrintOptions } from './print-options';
import { POINTS_PER_MM } from './units';

export interface Size {
  width: number;
  height: number;
}

/** Upright sizes in points. */
export const PAPERS = Object.freeze({
  A4: Object.freeze({ width: 595.28, height: 841.89 }),
  A3: Object.freeze({ width: 841.89, height: 1190.55 }),
  A5: Object.freeze({ width: 419.53, height: 595.28 }),
  B5: Object.freeze({ width: 515.91, height: 728.5 }),
  Letter: Object.freeze({ width: 612, height: 792 }),
  Legal: Object.freeze({ width: 612, height: 1008 }),
});
export type PrintPaper = keyof typeof PAPERS;

/** "document": the size of the first printed page. */
export const PAPER_CHOICES = Object.freeze([
  'document',
  ...(Object.keys(PAPERS) as PrintPaper[]),
  'custom',
] as const);
export const ORIENTATIONS = Object.freeze(['auto', 'portrait', 'landscape'] as const);
/** "shrink" only ever makes pages smaller; "fit" fills the printable area. */
export const SCALINGS = Object.freeze(['shrink', 'actual', 'fit', 'custom'] as const);
export const DUPLEX_MODES = Object.freeze(['simplex', 'longEdge', 'shortEdge'] as const);

/** Rounded sizes differ by less than this, in points. */
const TOLERANCE = 0.75;
const MIN_PRINTABLE = 10;

const isLandscape = ({ width, height }: Size) => width > height;
const turned = ({ width, height }: Size): Size => ({ width: height, height: width });

function paperSize({ paper, customWidth, customHeight }: PrintOptions, page: Size): Size {
  if (paper === 'document') return page;
  if (paper !== 'custom') return PAPERS[paper];
  return { width: customWidth * POINTS_PER_MM, height: customHeight * POINTS_PER_MM };
}

/** The sheet in points that every page is printed on, from the first of them. */
export function sheetSize(options: PrintOptions, page: Size): Size {
  const { width, height } = paperSize(options, page);
  const upright = { width: Math.min(width, height), height: Math.max(width, height) };
  const liesAcross = options.orientation === 'auto' ? isLandscape(page) : options.orientation === 'landscape';
  return liesAcross ? turned(upright) : upright;
}

export interface Placement {
  /** The top left corner of the page's box on the sheet. */
  x: number;
  y: number;
  scale: number;
  /** Drawn a quarter turn clockwise inside its box. */
  isTurned: boolean;
  /** Part of the page falls off the sheet. */
  isCut: boolean;
}

function scaleOf(box: Size, sheet: Size, options: PrintOptions): number {
  const margins = 2 * options.margin * POINTS_PER_MM;
  const width = Math.max(MIN_PRINTABLE, sheet.width - margins);
  const height = Math.max(MIN_PRINTABLE, sheet.height - margins);
  const fitting = Math.min(width / box.width, height / box.height);
  switch (options.scaling) {
    case 'shrink':
      return box.width <= width + TOLERANCE && box.height <= height + TOLERANCE ? 1 : fitting;
    case 'fit':
      return fitting;
    case 'custom':
      return options.scalePercent / 100;
    default:
      return 1;
  }
}

/** Puts a page in the middle of its sheet and shifts it by the offsets; the margin only bounds its scale. */
export function placeOnSheet(page: Size, sheet: Size, options: PrintOptions): Placement {
  const isTurned =
    options.orientation === 'auto' && page.width !== page.height && isLandscape(page) !== isLandscape(sheet);
  const box = isTurned ? turned(page) : page;
  const scale = scaleOf(box, sheet, options);
  const width = box.width * scale;
  const height = box.height * scale;
  const x = Math.max(0, (sheet.width - width) / 2) + options.offsetX * POINTS_PER_MM;
  const y = Math.max(0, (sheet.height - height) / 2) + options.offsetY * POINTS_PER_MM;
  const isCut =
    Math.min(x, y) < -TOLERANCE ||
    x + width > sheet.width + TOLERANCE ||
    y + height > sheet.height + TOLERANCE;
  return { x, y, scale, isTurned, isCut };
}

const PAGE_RANGE = /^\s*(\d{1,5})\s*(?:-\s*(\d{1,5})\s*)?$/;

/** The chosen pages counted from 0, or null for a text that names none of them rightly. An empty text is all. */
export function parsePageRanges(text: string, count: number): number[] | null {
  if (text.trim() === '') return Array.from({ length: count }, (_, page) => page);
  const pages = new Set<number>();
  for (const item of text.split(/[,;]/)) {
    const range = PAGE_RANGE.exec(item);
    if (!range) return null;
    const first = Number(range[1]);
    const last = Number(range[2] ?? first);
    if (first < 1 || last > count || first > last) return null;
    for (let page = first; page <= last; page++) pages.add(page - 1);
  }
  return [...pages].sort((a, b) => a - b);
}
