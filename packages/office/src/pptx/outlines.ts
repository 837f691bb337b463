import { EMU_PER_POINT, pointsAt } from '../drawingml/markup';
import type { PageRect, RectItem } from '../page-model';
import { attribute, elements, first, isYes, localName, numberAttribute, type XmlElement } from '../xml';

const UNITS_PER_DEGREE = 60_000;

/** Where a shape stands before it is turned about its middle by `angle` degrees. */
export interface Box extends PageRect {
  angle: number;
  isFlippedX: boolean;
  isFlippedY: boolean;
}

/** `isGuess`: the rectangle stands in for a geometry that is not known. A path is in the points of the slide. */
type Outline = { geometry: RectItem['geometry']; isGuess?: true } | { path: string };

/** Across and down, in shares of a box. */
type Corner = readonly [number, number];

const GEOMETRIES: ReadonlyMap<string, RectItem['geometry']> = new Map([
  ['rect', 'rect'],
  ['flowChartProcess', 'rect'],
  ['snip1Rect', 'rect'],
  ['round1Rect', 'rect'],
  ['round2SameRect', 'rect'],
  ['ellipse', 'ellipse'],
  ['flowChartConnector', 'ellipse'],
  ['roundRect', 'roundRect'],
]);

// biome-ignore format: a polygon to a line
const POLYGONS = new Map<string, readonly Corner[]>([
  ['triangle', [[0.5, 0], [1, 1], [0, 1]]],
  ['rtTriangle', [[0, 0], [1, 1], [0, 1]]],
  ['diamond', [[0.5, 0], [1, 0.5], [0.5, 1], [0, 0.5]]],
  ['parallelogram', [[0.25, 0], [1, 0], [0.75, 1], [0, 1]]],
  ['trapezoid', [[0.25, 0], [0.75, 0], [1, 1], [0, 1]]],
  ['hexagon', [[0.25, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0.25, 1], [0, 0.5]]],
  ['pentagon', [[0.5, 0], [1, 0.38], [0.81, 1], [0.19, 1], [0, 0.38]]],
  ['homePlate', [[0, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0, 1]]],
  ['chevron', [[0, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0, 1], [0.25, 0.5]]],
]);

const ARROWS = new Map([
  ['rightArrow', { isUpright: false, isReversed: false }],
  ['leftArrow', { isUpright: false, isReversed: true }],
  ['downArrow', { isUpright: true, isReversed: false }],
  ['upArrow', { isUpright: true, isReversed: true }],
]);

const PATH_COMMANDS: ReadonlyMap<string, string> = new Map([
  ['moveTo', 'M'],
  ['lnTo', 'L'],
  ['cubicBezTo', 'C'],
  ['quadBezTo', 'Q'],
  ['close', 'Z'],
]);

const STAND_IN: Outline = Object.freeze({ geometry: 'rect', isGuess: true });

/** A pair such as `a:off` and `a:ext`, in points; nothing unless both are there. */
export function rectOf(offset: XmlElement | undefined, extent: XmlElement | undefined): PageRect | undefined {
  if (!offset || !extent) return undefined;
  return {
    x: pointsAt(offset, 'x') ?? 0,
    y: pointsAt(offset, 'y') ?? 0,
    width: pointsAt(extent, 'cx') ?? 0,
    height: pointsAt(extent, 'cy') ?? 0,
  };
}

/** Of an `xfrm`. */
export function boxOf(transform: XmlElement | undefined): Box | undefined {
  const rect = rectOf(first(transform, 'off'), first(transform, 'ext'));
  if (!rect) return undefined;
  return {
    ...rect,
    angle: (numberAttribute(transform, 'rot') ?? 0) / UNITS_PER_DEGREE,
    isFlippedX: isYes(attribute(transform, 'flipH')),
    isFlippedY: isYes(attribute(transform, 'flipV')),
  };
}

/** A point of the box, given from its top-left corner, as a path writes it. A flipped arrow points the other way. */
function pathPoint(box: Box, x: number, y: number): string {
  const across = box.x + (box.isFlippedX ? box.width - x : x);
  const down = box.y + (box.isFlippedY ? box.height - y : y);
  return `${across.toFixed(2)} ${down.toFixed(2)}`;
}

/** A shaft half as thick as the arrow, and a head as long as half its thickness. */
function arrowCorners(preset: string, { width, height }: Box): Corner[] | undefined {
  const arrow = ARROWS.get(preset);
  if (!arrow) return undefined;
  const [length, thickness] = arrow.isUpright ? [height, width] : [width, height];
  const neck = length > 0 ? Math.max(0, 1 - thickness / 2 / length) : 0;
  const along = [0, neck, neck, 1, neck, neck, 0].map((share) => (arrow.isReversed ? 1 - share : share));
  const across = [0.25, 0.25, 0, 0.5, 1, 0.75, 0.75];
  return along.map((share, index) => (arrow.isUpright ? [across[index]!, share] : [share, across[index]!]));
}

/** The commands of one `a:path`. Arcs, and steps that name a guide in place of a number, are left out. */
function pathCommands(path: XmlElement, box: Box): string[] {
  const factor = (name: string, size: number) => {
    const own = numberAttribute(path, name) ?? 0;
    // Without a size of its own the path is in EMU.
    return own > 0 ? size / own : 1 / EMU_PER_POINT;
  };
  const scaleX = factor('w', box.width);
  const scaleY = factor('h', box.height);
  return elements(path).flatMap((step) => {
    const command = PATH_COMMANDS.get(localName(step));
    const points = elements(step, 'pt').map((point) => [
      numberAttribute(point, 'x'),
      numberAttribute(point, 'y'),
    ]);
    if (!command || points.flat().includes(undefined)) return [];
    return [command, ...points.map(([x, y]) => pathPoint(box, x! * scaleX, y! * scaleY))].join(' ');
  });
}

function customPath(geometry: XmlElement, box: Box): string | null {
  const paths = elements(first(geometry, 'pathLst'), 'path');
  const path = paths.flatMap((node) => pathCommands(node, box)).join(' ');
  return path.startsWith('M') ? path : null;
}

/** The outline that the `spPr` of a shape gives it in its box. */
export function outlineOf(properties: XmlElement | undefined, box: Box): Outline {
  const custom = first(properties, 'custGeom');
  if (custom) {
    const path = customPath(custom, box);
    return path ? { path } : STAND_IN;
  }
  const preset = attribute(first(properties, 'prstGeom'), 'prst') ?? 'rect';
  const geometry = GEOMETRIES.get(preset);
  if (geometry) return { geometry };
  const corners = POLYGONS.get(preset) ?? arrowCorners(preset, box);
  if (!corners) return STAND_IN;
  return {
    path: `M ${corners.map(([x, y]) => pathPoint(box, x * box.width, y * box.height)).join(' L ')} Z`,
  };
}
