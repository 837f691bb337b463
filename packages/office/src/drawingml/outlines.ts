import type { PageRect, RectItem } from '../page-model';
import {
  attribute,
  elements,
  first,
  isNamed,
  isYes,
  localName,
  numberAttribute,
  type XmlElement,
} from '../xml';
import { EMU_PER_POINT, pointsAt, WHOLE } from './markup';
import type { Corner, PathStep } from './placed-drawing';

const UNITS_PER_DEGREE = 60_000;

/** Where a shape stands before it is turned about its middle by `angle` degrees. */
export interface Box extends PageRect {
  angle: number;
  isFlippedX: boolean;
  isFlippedY: boolean;
}

/** `isGuess`: the rectangle stands in for a geometry that is not known. */
interface Outline {
  geometry: RectItem['geometry'];
  path?: readonly PathStep[];
  preset?: string;
  isGuess?: true;
}

const GEOMETRIES: ReadonlyMap<string, RectItem['geometry']> = new Map([
  ['rect', 'rect'],
  ['flowChartProcess', 'rect'],
  ['snip1Rect', 'rect'],
  ['round1Rect', 'rect'],
  ['round2SameRect', 'rect'],
  ['ellipse', 'ellipse'],
  ['flowChartConnector', 'ellipse'],
  ['roundRect', 'roundRect'],
  ['flowChartAlternateProcess', 'roundRect'],
]);

const DIAMOND: readonly Corner[] = [
  [0.5, 0],
  [1, 0.5],
  [0.5, 1],
  [0, 0.5],
];

// biome-ignore format: a polygon to a line
const POLYGONS = new Map<string, readonly Corner[]>([
  ['triangle', [[0.5, 0], [1, 1], [0, 1]]],
  ['rtTriangle', [[0, 0], [1, 1], [0, 1]]],
  ['diamond', DIAMOND],
  ['flowChartDecision', DIAMOND],
  ['parallelogram', [[0.25, 0], [1, 0], [0.75, 1], [0, 1]]],
  ['flowChartInputOutput', [[0.2, 0], [1, 0], [0.8, 1], [0, 1]]],
  ['trapezoid', [[0.25, 0], [0.75, 0], [1, 1], [0, 1]]],
  ['flowChartManualOperation', [[0, 0], [1, 0], [0.8, 1], [0.2, 1]]],
  ['hexagon', [[0.25, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0.25, 1], [0, 0.5]]],
  ['flowChartPreparation', [[0.2, 0], [0.8, 0], [1, 0.5], [0.8, 1], [0.2, 1], [0, 0.5]]],
  ['pentagon', [[0.5, 0], [1, 0.38], [0.81, 1], [0.19, 1], [0, 0.38]]],
  ['homePlate', [[0, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0, 1]]],
  ['chevron', [[0, 0], [0.75, 0], [1, 0.5], [0.75, 1], [0, 1], [0.25, 0.5]]],
]);

/** Such a brace opens to the left. */
const BRACE: readonly PathStep[] = [
  ['M', [0, 0]],
  ['Q', [0.5, 0], [0.5, 0.08]],
  ['L', [0.5, 0.42]],
  ['Q', [0.5, 0.5], [1, 0.5]],
  ['Q', [0.5, 0.5], [0.5, 0.58]],
  ['L', [0.5, 0.92]],
  ['Q', [0.5, 1], [0, 1]],
];
const BRACKET: readonly PathStep[] = [
  ['M', [0, 0]],
  ['Q', [1, 0], [1, 0.08]],
  ['L', [1, 0.92]],
  ['Q', [1, 1], [0, 1]],
];
const SHEET_OF_PAPER: readonly PathStep[] = [
  ['M', [0, 0]],
  ['L', [1, 0]],
  ['L', [1, 0.8]],
  ['C', [0.5, 0.8], [0.5, 1.07], [0, 0.93]],
  ['Z'],
];
const PILL: readonly PathStep[] = [
  ['M', [0.16, 0]],
  ['L', [0.84, 0]],
  ['C', [0.93, 0], [1, 0.22], [1, 0.5]],
  ['C', [1, 0.78], [0.93, 1], [0.84, 1]],
  ['L', [0.16, 1]],
  ['C', [0.07, 1], [0, 0.78], [0, 0.5]],
  ['C', [0, 0.22], [0.07, 0], [0.16, 0]],
  ['Z'],
];
const CURVED: ReadonlyMap<string, { steps: readonly PathStep[]; isReversed?: true }> = new Map([
  ['rightBrace', { steps: BRACE }],
  ['leftBrace', { steps: BRACE, isReversed: true }],
  ['rightBracket', { steps: BRACKET }],
  ['leftBracket', { steps: BRACKET, isReversed: true }],
  ['flowChartDocument', { steps: SHEET_OF_PAPER }],
  ['flowChartTerminator', { steps: PILL }],
]);

const ARROWS = new Map([
  ['rightArrow', { isUpright: false, isReversed: false }],
  ['leftArrow', { isUpright: false, isReversed: true }],
  ['downArrow', { isUpright: true, isReversed: false }],
  ['upArrow', { isUpright: true, isReversed: true }],
]);

/** What a text keeps away from on all sides, in shares of the box: the corners that the shape doesn't have. */
const TEXT_MARGINS: ReadonlyMap<string, number> = new Map([
  ['ellipse', 0.146],
  ['flowChartConnector', 0.146],
  ['diamond', 0.25],
  ['flowChartDecision', 0.25],
]);

const STRAIGHT: readonly Corner[] = [
  [0, 0],
  [1, 1],
];
/** How connectors run, by their adjustments: in turn how far across and how far down they bend. */
const CONNECTORS = new Map<string, (across: number, down: number, back: number) => readonly Corner[]>([
  ['line', () => STRAIGHT],
  ['straightConnector1', () => STRAIGHT],
  [
    'Connector2',
    () => [
      [0, 0],
      [1, 0],
      [1, 1],
    ],
  ],
  [
    'Connector3',
    (x) => [
      [0, 0],
      [x, 0],
      [x, 1],
      [1, 1],
    ],
  ],
  [
    'Connector4',
    (x, y) => [
      [0, 0],
      [x, 0],
      [x, y],
      [1, y],
      [1, 1],
    ],
  ],
  [
    'Connector5',
    (x, y, back) => [
      [0, 0],
      [x, 0],
      [x, y],
      [back, y],
      [back, 1],
      [1, 1],
    ],
  ],
]);
/** The commands of curves, by the number of corners after the first. */
const CURVES: ReadonlyMap<number, string> = new Map([
  [2, 'Q'],
  [3, 'C'],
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

/** The `xfrm` of a shape, a group or a frame. */
export const transformOf = (node: XmlElement) =>
  first(node, 'spPr', 'xfrm') ?? first(node, 'grpSpPr', 'xfrm') ?? first(node, 'xfrm');

/** A box as the `xfrm` of its shape turns and flips it. */
export function turnedBox(rect: PageRect, transform: XmlElement | undefined): Box {
  return {
    ...rect,
    angle: (numberAttribute(transform, 'rot') ?? 0) / UNITS_PER_DEGREE,
    isFlippedX: isYes(attribute(transform, 'flipH')),
    isFlippedY: isYes(attribute(transform, 'flipV')),
  };
}

/** Of an `xfrm`. */
export function boxOf(transform: XmlElement | undefined): Box | undefined {
  const rect = rectOf(first(transform, 'off'), first(transform, 'ext'));
  return rect && turnedBox(rect, transform);
}

/** A box after a quarter turn about its middle. */
export function onItsSide<Rect extends PageRect>({ x, y, width, height, ...rest }: Rect): Rect {
  const turned = { x: x + (width - height) / 2, y: y + (height - width) / 2, width: height, height: width };
  return { ...rest, ...turned } as Rect;
}

/** Whether a shape is nearer to lying on its side. Its file then places it by the box that it has after a quarter turn. */
export const liesOnItsSide = (angle: number) => Math.round(angle / 90) % 2 !== 0;

/** The members of a group have coordinates of their own: the group's `inner` rectangle is stretched onto `outer`. */
export function stretch(box: Box, inner: PageRect, outer: PageRect): Box {
  const scaleX = inner.width === 0 ? 1 : outer.width / inner.width;
  const scaleY = inner.height === 0 ? 1 : outer.height / inner.height;
  return {
    ...box,
    x: outer.x + (box.x - inner.x) * scaleX,
    y: outer.y + (box.y - inner.y) * scaleY,
    width: box.width * scaleX,
    height: box.height * scaleY,
  };
}

/** A flipped arrow points the other way. */
const flipped = (box: Box, [x, y]: Corner): Corner => [
  box.isFlippedX ? 1 - x : x,
  box.isFlippedY ? 1 - y : y,
];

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
function pathSteps(path: XmlElement, box: Box): PathStep[] {
  const size = (name: string, points: number) => {
    const own = numberAttribute(path, name) ?? 0;
    // Without a size of its own the path is in EMU.
    return own > 0 ? own : Math.max(points, 1) * EMU_PER_POINT;
  };
  const width = size('w', box.width);
  const height = size('h', box.height);
  return elements(path).flatMap((step): PathStep[] => {
    const command = PATH_COMMANDS.get(localName(step));
    const points = elements(step, 'pt').map((point) => [
      numberAttribute(point, 'x'),
      numberAttribute(point, 'y'),
    ]);
    if (!command || points.flat().includes(undefined)) return [];
    return [[command, ...points.map(([x, y]) => flipped(box, [x! / width, y! / height]))]];
  });
}

/** The outline of a `prst` in its box. */
export function presetOutline(preset: string, box: Box): Outline {
  const geometry = GEOMETRIES.get(preset);
  if (geometry) return { geometry };
  const curved = CURVED.get(preset);
  if (curved) {
    const isFlippedX = box.isFlippedX !== (curved.isReversed ?? false);
    const path = curved.steps.map(
      ([command, ...corners]): PathStep => [
        command,
        ...corners.map((corner) => flipped({ ...box, isFlippedX }, corner)),
      ],
    );
    return { geometry: 'rect', path, preset };
  }
  const corners = POLYGONS.get(preset) ?? arrowCorners(preset, box);
  if (!corners) return STAND_IN;
  const path = corners.map((corner, index): PathStep => [index === 0 ? 'M' : 'L', flipped(box, corner)]);
  return { geometry: 'rect', path: [...path, ['Z']], preset };
}

const presetOf = (properties: XmlElement | undefined) =>
  attribute(first(properties, 'prstGeom'), 'prst') ?? 'rect';

/** The outline that the `spPr` of a shape gives it in its box. */
export function outlineOf(properties: XmlElement | undefined, box: Box): Outline {
  const custom = first(properties, 'custGeom');
  if (!custom) return presetOutline(presetOf(properties), box);
  const path = elements(first(custom, 'pathLst'), 'path').flatMap((node) => pathSteps(node, box));
  return path[0]?.[0] === 'M' ? { geometry: 'rect', path } : STAND_IN;
}

/** A text turns with its shape and stands on its head in one that is flipped upside down, unless it is `upright`. */
export function turnedText(box: Box, isUpright: boolean): Box {
  if (isUpright) return { ...(liesOnItsSide(box.angle) ? onItsSide(box) : box), angle: 0 };
  return { ...box, angle: (box.angle + (box.isFlippedY ? 180 : 0)) % 360 };
}

/** The part of a shape's box that its text has, turned as the text is. */
export function textBoxOf(shape: XmlElement, box: Box): Box {
  const body = first(shape, 'bodyPr') ?? first(shape, 'txBody', 'bodyPr');
  const isUpright = isYes(attribute(body, 'upright'));
  const turned = turnedText(box, isUpright);
  // Converted files turn the text of a flipped shape back.
  if (!isUpright)
    turned.angle = (turned.angle + (numberAttribute(body, 'rot') ?? 0) / UNITS_PER_DEGREE) % 360;
  const [own, stated] = [boxOf(first(shape, 'spPr', 'xfrm')), boxOf(first(shape, 'txXfrm'))];
  // Of a shape in a diagram.
  if (own && stated) return { ...stretch(stated, own, box), angle: (turned.angle + stated.angle) % 360 };
  const share = TEXT_MARGINS.get(presetOf(first(shape, 'spPr')));
  if (share === undefined) return turned;
  const [across, down] = [turned.width * share, turned.height * share];
  return {
    ...turned,
    x: turned.x + across,
    y: turned.y + down,
    width: turned.width - 2 * across,
    height: turned.height - 2 * down,
  };
}

/** How a line or connector runs through its box, by its adjustments in shares; nothing for any other `prst`. */
export function presetConnector(
  preset: string,
  box: Box,
  adjustments: readonly number[] = [],
): PathStep[] | undefined {
  const route = CONNECTORS.get(preset.replace(/^(bent|curved)/, ''));
  if (!route) return undefined;
  const [across = 0.5, down = 0.5, back = 0.5] = adjustments;
  const [start, ...others] = route(across, down, back).map((corner) => flipped(box, corner));
  const curve = preset.startsWith('curved') && CURVES.get(others.length);
  if (curve)
    return [
      ['M', start!],
      [curve, ...others],
    ];
  return [['M', start!], ...others.map((corner): PathStep => ['L', corner])];
}

export function connectorPath(shape: XmlElement, box: Box): PathStep[] | undefined {
  const geometry = first(shape, 'spPr', 'prstGeom');
  const adjustments = elements(first(geometry, 'avLst'), 'gd').map((guide) => {
    const [, value] = /^val (-?\d+)$/.exec(attribute(guide, 'fmla') ?? '') ?? [];
    return value === undefined ? 0.5 : Number(value) / WHOLE;
  });
  const path = presetConnector(attribute(geometry, 'prst') ?? '', box, adjustments);
  return path ?? (isNamed(shape, 'cxnSp') ? presetConnector('line', box) : undefined);
}
