import { POINTS_PER_PIXEL } from '@qor/core/units';
import { isObject } from '../../text-layout';
import type { LayoutBox, LayoutFragment, LayoutFrame, LayoutPicture } from '../layout/fragment';

/*
 * From laid-out pages to the rectangles of one sheet, whose columns and rows will lie between their edges. Every
 * length here is a whole number of pixels. The passes change the boxes in place and build on each other in the
 * order of `arrange`; a frame never moves.
 */

/** Excel's tallest row. */
const MAX_ROW_PIXELS = 545;
/** Nothing is placed further from its page's corner, so no number in a file can exhaust a sheet's columns or rows. */
const MAX_PIXELS = 16_000;
/** The narrowest column that an edge of text may make beside a border. */
const MIN_COLUMN_PIXELS = 4;
/** Edges of text that are closer become one. */
const SAME_EDGE_PIXELS = 2;
/** The most that is cut off a box so that it no longer overlaps another. */
const MAX_TRIMMED_WIDTH = 8;
const MAX_TRIMMED_HEIGHT = 4;
/** How many of the following boxes one is compared with, which keeps trimming linear. */
const TRIM_REACH = 39;
const BAND_PIXELS = 64;
const PAPER_COLOR = 'FFFFFF';

export interface Rectangle {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export type PlacedBox = LayoutBox & Rectangle;
export type PlacedFrame = LayoutFrame & Rectangle;
export type PlacedPicture = LayoutPicture & Pick<Rectangle, 'left' | 'top'>;

interface FlatPages {
  boxes: PlacedBox[];
  frames: PlacedFrame[];
  pictures: PlacedPicture[];
  /** Where each page but the first begins. */
  breaks: number[];
  bottom: number;
}

export interface Arrangement extends FlatPages {
  /** In points, how far the sheet begins left of the text area. */
  overhang: number;
  /** The edges, ascending. */
  columns: number[];
  rows: number[];
}

export function hasText(box: LayoutBox): boolean {
  return box.runs.some((run) => /\S/.test(run.text));
}

function pixels(points: number): number {
  return Math.min(MAX_PIXELS, Math.round(points / POINTS_PER_PIXEL));
}

/**
 * Excel draws every shape over the cells, so the ground of a text box would hide its own text. A shape with text
 * on it keeps only its outline, and its colour goes to the cells.
 */
function withTextUncovered(page: LayoutFragment): LayoutFragment {
  const frames = [...page.frames];
  const pictures = page.pictures.map((picture) => {
    const { x0, x1, y0, y1, shape } = picture;
    const isUnder = (box: LayoutBox) => {
      const [x, y] = [(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2];
      return x0 < x && x < x1 && y0 < y && y < y1 && hasText(box);
    };
    if (!shape?.fill || !page.boxes.some(isUnder)) return picture;
    if (shape.fill.toUpperCase() !== PAPER_COLOR)
      frames.unshift({ x0, x1, y0, y1, fill: shape.fill, borders: {} });
    return { ...picture, shape: { ...shape, fill: null } };
  });
  return { ...page, frames, pictures };
}

/** A cell has no room for a picture in its line: the text begins behind those at its start, which would hide it. */
function behindInlinePictures(box: LayoutBox): LayoutBox {
  if (!box.isSingle) return box;
  const { pieces } = box.lines[0]!;
  const textStart = pieces.findIndex((piece) => !isObject(piece));
  const width = pieces.slice(0, Math.max(0, textStart)).reduce((sum, piece) => sum + piece.width, 0);
  return width > 0 ? { ...box, x0: box.x0 + width } : box;
}

function leftOverhang(pages: readonly LayoutFragment[]): number {
  const items = pages.flatMap(({ boxes, frames }) => [...boxes, ...frames]);
  const overhang = items.reduce((most, { x0 }) => Math.max(most, -x0), 0);
  return Math.ceil(overhang / POINTS_PER_PIXEL) * POINTS_PER_PIXEL;
}

/** Stacks the pages. Only pictures may begin left of or above theirs. */
function flatten(pages: readonly LayoutFragment[], origin: number): FlatPages {
  const flat: FlatPages = { boxes: [], frames: [], pictures: [], breaks: [], bottom: 0 };
  for (const page of pages) {
    const top = flat.bottom;
    const placeOf = ({ x0, x1, y0, y1 }: LayoutBox | LayoutFrame, bottom = y1): Rectangle => ({
      left: Math.max(0, pixels(x0 + origin)),
      right: Math.max(MIN_COLUMN_PIXELS, pixels(x1 + origin)),
      top: top + Math.max(0, pixels(y0)),
      bottom: top + Math.max(1, pixels(bottom)),
    });
    for (const box of page.boxes.map(behindInlinePictures))
      flat.boxes.push({ ...box, ...placeOf(box, box.visible) });
    for (const frame of page.frames) flat.frames.push({ ...frame, ...placeOf(frame) });
    for (const picture of page.pictures) {
      flat.pictures.push({ ...picture, left: pixels(picture.x0 + origin), top: top + pixels(picture.y0) });
    }
    if (top > 0) flat.breaks.push(top);
    flat.bottom += Math.max(1, pixels(page.height));
  }
  return flat;
}

/** An index by height: the function that it gives finds the items, in order, that may lie between `top` and `bottom`. */
function byHeight<Item extends Rectangle>(items: readonly Item[]): (top: number, bottom: number) => Item[] {
  const bandOf = (y: number) => Math.floor(y / BAND_PIXELS);
  const bands: Item[][] = [];
  for (const item of items) {
    for (let band = bandOf(item.top); band <= bandOf(item.bottom); band += 1) {
      bands[band] ??= [];
      bands[band]!.push(item);
    }
  }
  return (top, bottom) => bands.slice(bandOf(top), bandOf(bottom) + 1).flat();
}

function overlapOf(one: Rectangle, other: Rectangle): { width: number; height: number } | null {
  const width = Math.min(one.right, other.right) - Math.max(one.left, other.left);
  const height = Math.min(one.bottom, other.bottom) - Math.max(one.top, other.top);
  return width > 0 && height > 0 ? { width, height } : null;
}

/** An empty line behind a text box would take the cells that the text needs. */
function withoutHiddenLines(boxes: PlacedBox[]): PlacedBox[] {
  const textsAt = byHeight(boxes.filter(hasText));
  return boxes.filter(
    (box) => hasText(box) || !textsAt(box.top, box.bottom).some((text) => overlapOf(box, text)),
  );
}

/** A merged cell that reached over a border would swallow it. */
function keepInFrames(boxes: PlacedBox[], frames: readonly PlacedFrame[]): void {
  const framesAt = byHeight(frames);
  const areaOf = ({ left, right, top, bottom }: Rectangle) => (right - left) * (bottom - top);
  for (const box of boxes) {
    const x = (box.left + box.right) / 2;
    const y = (box.top + box.bottom) / 2;
    const [frame] = framesAt(y, y)
      .filter(({ left, right, top, bottom }) => left <= x && x <= right && top <= y && y <= bottom)
      .sort((one, other) => areaOf(one) - areaOf(other));
    if (!frame || frame.right - frame.left < MIN_COLUMN_PIXELS) continue;
    if (frame.borders.left) box.left = Math.max(box.left, frame.left);
    if (frame.borders.right) box.right = Math.min(box.right, frame.right);
  }
}

function edgesOf(positions: readonly number[]): number[] {
  return [...new Set(positions)].sort((one, other) => one - other);
}

/** Excel cannot keep a column of a pixel or two, so edges of text keep their distance from borders and each other. */
function spreadEdges(boxes: PlacedBox[], frames: readonly PlacedFrame[]): void {
  const fixed = edgesOf(frames.flatMap(({ left, right }) => [left, right]));
  const placed: number[] = [];
  function place(position: number): number {
    if (fixed.includes(position)) return position;
    const near = fixed.find((edge) => Math.abs(edge - position) < MIN_COLUMN_PIXELS);
    const wanted = near === undefined ? position : near + Math.sign(position - near) * MIN_COLUMN_PIXELS;
    const earlier = placed.find((edge) => Math.abs(edge - wanted) < SAME_EDGE_PIXELS);
    if (earlier === undefined) placed.push(wanted);
    return earlier ?? wanted;
  }
  for (const box of boxes) {
    box.left = place(box.left);
    box.right = Math.max(box.left + MIN_COLUMN_PIXELS, place(box.right));
  }
}

/** Cuts apart boxes that overlap only by their padding or by rounding. Answers them in reading order. */
function trimOverlaps(boxes: PlacedBox[]): PlacedBox[] {
  const sorted = boxes.toSorted((one, other) => one.top - other.top || one.left - other.left);
  for (const [index, box] of sorted.entries()) {
    for (const other of sorted.slice(index + 1, index + 1 + TRIM_REACH)) {
      const overlap = overlapOf(box, other);
      if (!overlap) continue;
      const [first, second] = box.left <= other.left ? [box, other] : [other, box];
      if (overlap.width <= MAX_TRIMMED_WIDTH && second.left > first.left) first.right = second.left;
      else if (overlap.height <= MAX_TRIMMED_HEIGHT) box.bottom = other.top;
    }
  }
  return sorted;
}

function withoutTallGaps(positions: readonly number[]): number[] {
  const edges: number[] = [];
  for (const position of edgesOf(positions)) {
    while (edges.length > 0 && position - edges.at(-1)! > MAX_ROW_PIXELS)
      edges.push(edges.at(-1)! + MAX_ROW_PIXELS);
    edges.push(position);
  }
  return edges;
}

export function arrange(pages: readonly LayoutFragment[]): Arrangement {
  const overhang = leftOverhang(pages);
  const flat = flatten(pages.map(withTextUncovered), overhang);
  const shown = withoutHiddenLines(flat.boxes);
  keepInFrames(shown, flat.frames);
  spreadEdges(shown, flat.frames);
  const boxes = trimOverlaps(shown);
  const items = [...boxes, ...flat.frames];
  const columns = edgesOf([0, ...items.flatMap(({ left, right }) => [left, right])]);
  const rows = withoutTallGaps([
    0,
    flat.bottom,
    ...flat.breaks,
    ...items.flatMap(({ top, bottom }) => [top, bottom]),
  ]);
  return { ...flat, boxes, overhang, columns, rows };
}
