/** Pictures, shapes and lines at their places, whichever notation and kind of file they come from, as page items. */
import type { Font } from '../font-metrics';
import {
  type Border,
  type ImageTable,
  imageItem,
  lineItem,
  type Picture,
  pathItem,
  rectItem,
  textItem,
} from '../page-items';
import type { Crop, PageItem, PageRect, RectItem, Stroke, TextItem } from '../page-model';

/** Across and down, in shares of a box. */
export type Corner = readonly [x: number, y: number];

/** An SVG command with its points. */
export type PathStep = readonly [command: string, ...points: Corner[]];

export interface Shape {
  fill: string | null;
  /** Of the fill, from 0 to 1. */
  opacity?: number;
  outline: Stroke | null;
  /** Where there is a path, what stands in for it in a file that has none. */
  geometry: RectItem['geometry'];
  path?: readonly PathStep[];
  /** The `prst` that the path is drawn for. */
  preset?: string;
  /** Letters that are stretched over the box, as in a watermark. */
  letters?: { text: string; font: Font };
}

/** A line from the top-left to the bottom-right corner of its box; a flipped one joins the other two corners. */
interface Diagonal extends Border, ArrowHeads {
  isFlipped?: boolean;
  /** How it really runs, where it has bends or arrow heads. */
  path?: readonly PathStep[];
}

interface ArrowHeads {
  hasStartHead?: boolean;
  hasEndHead?: boolean;
}

/** What a part of a drawing shows. It has exactly one of `picture`, `shape` and `line`. */
export interface Graphic {
  picture?: Picture | null;
  crop?: Crop | null;
  /** Of the picture, from 0 to 1. */
  opacity?: number;
  /** One colour of the picture, nearly always its white ground, is see-through. */
  isInk?: boolean;
  shape?: Shape | null;
  line?: Diagonal | null;
  /** Degrees, clockwise, about the middle of the box. */
  angle?: number;
}

export interface PlacedDrawing extends Graphic {
  x0: number;
  y0: number;
  width: number;
  height: number;
  isBehind?: boolean;
}

/** The length of an arrow head and its width, in widths of the line, which count as two points at least. */
const HEAD_SIZE = 3;
const MIN_HEAD_LINE = 2;
/** Letters of this share of the box's height fill it from their feet to the marks over capitals. */
const LETTERS_OF_BOX = 0.88;
const BASELINE_OF_BOX = 0.82;

/** Turns items with the box that they stand in. */
export function turned<Item extends PageItem>(
  items: Item[],
  { x, y, width, height }: PageRect,
  angle: number | undefined,
): Item[] {
  if (!angle) return items;
  const middle = { x: x + width / 2, y: y + height / 2 };
  return items.map((item) => ({ ...item, turn: { angle: angle + (item.turn?.angle ?? 0), ...middle } }));
}

/** Whether a `prstDash` interrupts its line. */
const isDashed = (style: string | null | undefined) => (style ?? 'solid') !== 'solid';

/** A border as the outline of a shape. */
export const strokeOf = ({ color, points, style }: Border): Stroke => ({
  color,
  points,
  ...(isDashed(style) && { isDashed: true }),
});

/** A line or connector that runs along a path through its box. */
export function lineAlong(path: readonly PathStep[], border: Border, heads: ArrowHeads): Diagonal {
  const corners = path.flatMap(([, ...points]) => points);
  const [[x1, y1], [x2, y2]] = [corners[0]!, corners.at(-1)!];
  const isPlain = corners.length === 2 && !heads.hasStartHead && !heads.hasEndHead;
  return { ...border, isFlipped: x1 < x2 !== y1 < y2, ...(!isPlain && { path, ...heads }) };
}

const pointIn = ({ x, y, width, height }: PageRect, [across, down]: Corner): [x: number, y: number] => [
  x + across * width,
  y + down * height,
];

const svgPoint = (point: readonly number[]) => point.map((value) => value.toFixed(2)).join(' ');

function svgPath(path: readonly PathStep[], box: PageRect): string {
  const written = (corner: Corner) => svgPoint(pointIn(box, corner));
  return path.map(([command, ...points]) => [command, ...points.map(written)].join(' ')).join(' ');
}

/** Letters as tall and as wide as their box. */
export function stretchedText(text: string, font: Font, { x, y, width, height }: PageRect): TextItem {
  const baseline = y + height * BASELINE_OF_BOX;
  const fitting = { ...font, size: height * LETTERS_OF_BOX };
  return { ...textItem(x, baseline, text, width, fitting), isStretched: true };
}

function shapeItem(shape: Shape, box: PageRect, isBehind: boolean | undefined): PageItem {
  const { fill, opacity, outline, geometry, path, letters } = shape;
  const { x, y, width, height } = box;
  if (letters) return stretchedText(letters.text, letters.font, box);
  if (!path) return rectItem(x, y, width, height, { fill, opacity, stroke: outline, geometry, isBehind });
  const item = pathItem(svgPath(path, box), fill, outline);
  return opacity === undefined ? item : { ...item, opacity };
}

/** The head of an arrow that comes along `points`, the last of which is its tip. */
function headItems(
  points: readonly (readonly [number, number])[],
  { color, points: width }: Diagonal,
): PageItem[] {
  const [x, y] = points.at(-1)!;
  const from = points.findLast((point) => Math.hypot(x - point[0], y - point[1]) > 0.01);
  if (!from) return [];
  const length = HEAD_SIZE * Math.max(width, MIN_HEAD_LINE);
  const distance = Math.hypot(x - from[0], y - from[1]);
  const [dx, dy] = [((x - from[0]) / distance) * length, ((y - from[1]) / distance) * length];
  const corners = [
    [x, y],
    [x - dx - dy / 2, y - dy + dx / 2],
    [x - dx + dy / 2, y - dy - dx / 2],
  ];
  return [pathItem(`M ${corners.map(svgPoint).join(' L ')} Z`, color)];
}

function lineItems(line: Diagonal, box: PageRect, isBehind: boolean | undefined): PageItem[] {
  const { isFlipped, path, hasStartHead, hasEndHead } = line;
  const { x, y } = box;
  const [y1, y2] = isFlipped ? [y + box.height, y] : [y, y + box.height];
  const straight = { ...lineItem(x, y1, x + box.width, y2, line), isBehind };
  if (!path) return [straight];
  const points = path.flatMap(([, ...corners]) => corners.map((corner) => pointIn(box, corner)));
  const hasBends = points.length > 2;
  return [
    hasBends ? pathItem(svgPath(path, box), null, strokeOf(line)) : straight,
    ...(hasStartHead ? headItems(points.toReversed(), line) : []),
    ...(hasEndHead ? headItems(points, line) : []),
  ];
}

/** The items of what stands in a box; none for a picture that a page cannot show. */
export function graphicItems(
  graphic: Graphic & Pick<PlacedDrawing, 'isBehind'>,
  box: PageRect,
  images: ImageTable,
): PageItem[] {
  const { isBehind, picture, crop, opacity, isInk, shape, line, angle } = graphic;
  if (picture) {
    const id = images.add(picture);
    if (id === null) return [];
    const item = imageItem(box.x, box.y, box.width, box.height, id, { crop, isBehind });
    if (opacity !== undefined) item.opacity = opacity;
    if (isInk) item.isInk = true;
    return turned([item], box, angle);
  }
  if (shape) return turned([shapeItem(shape, box, isBehind)], box, angle);
  return line ? turned(lineItems(line, box, isBehind), box, angle) : [];
}

/** The items of a placed drawing, moved by `dx` and `dy`. */
export function pictureItems(placed: PlacedDrawing, dx: number, dy: number, images: ImageTable): PageItem[] {
  const { x0, y0, width, height } = placed;
  return graphicItems(placed, { x: x0 + dx, y: y0 + dy, width, height }, images);
}
