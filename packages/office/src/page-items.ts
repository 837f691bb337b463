import { type Font, SCRIPT_SCALE, shortFontName } from './font-metrics';
import type {
  Crop,
  ImageItem,
  LineItem,
  PageFont,
  PageItem,
  PathItem,
  RectItem,
  Stroke,
  TextItem,
  WarningCode,
  WarningPlaces,
} from './page-model';
import { type LayoutLine, type LineAlignment, placeTexts } from './text-layout';

/** The media types of the pictures that a window can draw, by extension. */
const IMAGE_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['bmp', 'image/bmp'],
  ['webp', 'image/webp'],
]);

/** The share of the font size by which raised and lowered text moves. */
const RAISE = Object.freeze({ superscript: 0.33, subscript: -0.14 });

/** One side of a frame. `style` is the file's own name for it: "dashed", "dotDash", "double". */
export interface Border {
  color: string;
  points: number;
  style?: string | null;
}

export type FrameBorders = { [Side in 'top' | 'bottom' | 'left' | 'right']?: Border | null };

/** A picture inside a package; `name` is its part name. */
export interface Picture {
  name: string;
  bytes: Uint8Array;
}

/** What one rendering could show only approximately: each code once, in the order of its first raising. */
export class Warnings {
  readonly #places = new Map<WarningCode, string[]>();

  /** `place` is where the file has it, for whoever may change it there. */
  add(code: WarningCode, place?: string): void {
    const places = this.#places.get(code) ?? [];
    this.#places.set(code, place ? [...places, place] : places);
  }

  list(): WarningCode[] {
    return [...this.#places.keys()];
  }

  places(): WarningPlaces {
    return Object.fromEntries([...this.#places].filter(([, places]) => places.length > 0));
  }
}

/** The media type by the name's extension, if a window can draw such pictures. */
export function imageType(name: string): string | undefined {
  return IMAGE_TYPES.get(name.slice(name.lastIndexOf('.') + 1).toLowerCase());
}

export function dataUrl(mediaType: string, bytes: Uint8Array): string {
  const base64 = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64');
  return `data:${mediaType};base64,${base64}`;
}

/** The pictures of one rendering. Each is encoded once, on however many pages it stands. */
export class ImageTable {
  readonly warnings: Warnings;
  /** By part name; null for a picture that was refused. */
  readonly ids = new Map<string, string | null>();
  /** Data addresses by id. */
  readonly images: Record<string, string> = {};

  constructor(warnings: Warnings) {
    this.warnings = warnings;
  }

  /** The picture's id, or null when a page cannot show its format. */
  add({ name, bytes }: Picture): string | null {
    const known = this.ids.get(name);
    if (known !== undefined) return known;
    const mediaType = imageType(name);
    if (!mediaType) {
      this.warnings.add('imageFormat');
      this.ids.set(name, null);
      return null;
    }
    const id = `i${this.ids.size + 1}`;
    this.ids.set(name, id);
    this.images[id] = dataUrl(mediaType, bytes);
    return id;
  }
}

/** Stands for a length that absurd sizes in a file have made no number. */
const OFF_PAGE = 1_000_000;

/** To hundredths of a point: finer than any printer, and the pages stay short on their way to the window. */
export function roundPoints(value: number): number {
  const rounded = Math.round(value * 100) / 100;
  return Number.isFinite(rounded) ? rounded : OFF_PAGE;
}

/** The items of one font share its record, which then crosses to the window once for a page. */
const pageFonts = new WeakMap<Font, PageFont>();

function pageFontOf(font: Font): PageFont {
  const known = pageFonts.get(font);
  if (known) return known;
  const pageFont: PageFont = {
    name: shortFontName(font.name),
    size: font.size,
    bold: font.bold ?? false,
    italic: font.italic ?? false,
    underline: font.underline ?? false,
    strike: font.strike ?? false,
    color: font.color ? font.color.replace('#', '') : '000000',
    vertical: font.vertical ?? null,
    spacing: font.spacing ?? 0,
  };
  pageFonts.set(font, pageFont);
  return pageFont;
}

export function textItem(x: number, y: number, text: string, width: number, font: Font): TextItem {
  return {
    type: 'text',
    x: roundPoints(x),
    y: roundPoints(y),
    text,
    width: roundPoints(width),
    font: pageFontOf(font),
  };
}

/** A piece of a line. The window draws every text as it is told, so a superscript is made small and raised here. */
export function pieceItem(x: number, baseline: number, text: string, width: number, font: Font): TextItem {
  if (!font.vertical) return textItem(x, baseline, text, width, font);
  const small = { ...font, size: font.size * SCRIPT_SCALE, vertical: null };
  return textItem(x, baseline - RAISE[font.vertical] * font.size, text, width, small);
}

/** A laid-out line of text between two edges. */
export function lineTextItems(
  line: LayoutLine,
  x0: number,
  x1: number,
  baseline: number,
  align: LineAlignment,
): TextItem[] {
  return placeTexts(line, x0, x1, align).map(({ text, font, x, width }) =>
    pieceItem(x, baseline, text, width, font),
  );
}

/** Lines under each other from `top` down, each at its own height. */
export function stackedTextItems(
  lines: readonly LayoutLine[],
  x0: number,
  x1: number,
  top: number,
  align: LineAlignment,
): TextItem[] {
  let y = top;
  return lines.flatMap((line) => {
    const baseline = y + line.ascent;
    y += line.height;
    return lineTextItems(line, x0, x1, baseline, align);
  });
}

function roundBox(x: number, y: number, width: number, height: number) {
  return { x: roundPoints(x), y: roundPoints(y), width: roundPoints(width), height: roundPoints(height) };
}

export function rectItem(
  x: number,
  y: number,
  width: number,
  height: number,
  options: Partial<Pick<RectItem, 'fill' | 'opacity' | 'stroke' | 'geometry' | 'isBehind'>> = {},
): RectItem {
  const { fill = null, opacity, stroke = null, geometry = 'rect', isBehind } = options;
  const item: RectItem = { type: 'rect', ...roundBox(x, y, width, height), fill, stroke, geometry };
  if (isBehind !== undefined) item.isBehind = isBehind;
  if (opacity !== undefined) item.opacity = opacity;
  return item;
}

function dashOf(style: string): LineItem['dash'] {
  if (/dot/i.test(style)) return 'dot';
  return /dash/i.test(style) ? 'dash' : null;
}

export function lineItem(x1: number, y1: number, x2: number, y2: number, border: Border): LineItem {
  return {
    type: 'line',
    x1: roundPoints(x1),
    y1: roundPoints(y1),
    x2: roundPoints(x2),
    y2: roundPoints(y2),
    color: border.color,
    width: border.points,
    dash: dashOf(border.style ?? ''),
    isDouble: border.style === 'double',
  };
}

export function pathItem(d: string, fill: string | null, stroke: Stroke | null = null): PathItem {
  return stroke ? { type: 'path', d, fill, stroke } : { type: 'path', d, fill };
}

export function imageItem(
  x: number,
  y: number,
  width: number,
  height: number,
  image: string,
  { crop = null, isBehind = false }: { crop?: Crop | null; isBehind?: boolean } = {},
): ImageItem {
  return { type: 'image', ...roundBox(x, y, width, height), image, crop, isBehind };
}

export function frameLines(
  x0: number,
  y0: number,
  x1: number,
  y1: number,
  borders: FrameBorders,
): LineItem[] {
  const lines: LineItem[] = [];
  if (borders.top) lines.push(lineItem(x0, y0, x1, y0, borders.top));
  if (borders.bottom) lines.push(lineItem(x0, y1, x1, y1, borders.bottom));
  if (borders.left) lines.push(lineItem(x0, y0, x0, y1, borders.left));
  if (borders.right) lines.push(lineItem(x1, y0, x1, y1, borders.right));
  return lines;
}

/** Whether `next` begins on a solid line or at its end, and looks the same. Both lie on one track. */
function continues(line: LineItem, next: LineItem): boolean {
  const isTouching = next.x1 >= line.x1 && next.x1 <= line.x2 && next.y1 >= line.y1 && next.y1 <= line.y2;
  const isOnward = next.x2 >= next.x1 && next.y2 >= next.y1;
  const isAlike = next.color === line.color && next.width === line.width && next.isDouble === line.isDouble;
  return isTouching && isOnward && isAlike && !line.dash && !next.dash;
}

/**
 * Every cell draws its four sides; this makes one line of those along a row or a column. A line only joins the last
 * one on its track, and none from before an item of another kind, so what lay over another still does.
 */
export function joinRules(items: readonly PageItem[]): PageItem[] {
  const joined: PageItem[] = [];
  const rows = new Map<number, LineItem>();
  const columns = new Map<number, LineItem>();
  for (const item of items) {
    if (item.type !== 'line' || item.turn || (item.x1 !== item.x2 && item.y1 !== item.y2)) {
      if (rows.size > 0) rows.clear();
      if (columns.size > 0) columns.clear();
      joined.push(item);
      continue;
    }
    const [tracks, track] = item.y1 === item.y2 ? [rows, item.y1] : [columns, item.x1];
    const last = tracks.get(track);
    if (last && continues(last, item)) {
      last.x2 = Math.max(last.x2, item.x2);
      last.y2 = Math.max(last.y2, item.y2);
    } else {
      const line = { ...item };
      tracks.set(track, line);
      joined.push(line);
    }
  }
  return joined;
}
