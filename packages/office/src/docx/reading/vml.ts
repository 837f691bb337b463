/*
 * Reads the first VML shape of a picture or object element and turns it into parts with boxes in
 * points. `readVml` takes the shape's place from its CSS-like style, and `shapeParts` makes a
 * picture, a preset outline, a connector or letters of it, followed by its text box. Groups
 * recurse: each member's box is mapped from the group's coordinates onto the group's own box, and
 * that result is the outer box for the next level. Images and text content come from the `source`,
 * which also collects the warnings. The result either stands in the line or floats with a
 * position, depending on the style.
 */
import { HEX_COLOR } from '@qor/core/hex-colors';
import {
  type Box,
  onItsSide,
  presetConnector,
  presetOutline,
  stretch,
  turnedText,
} from '../../drawingml/outlines';
import { type Graphic, lineAlong, strokeOf } from '../../drawingml/placed-drawing';
import { tinted } from '../../drawingml/theme';
import type { Border, Warnings } from '../../page-items';
import type { PageRect } from '../../page-model';
import { attribute, elements, first, isNamed, localName, type XmlElement } from '../../xml';
import type { DrawingPart, DrawingSource, FloatingDrawing, GraphicPart, Insets, WordDrawing } from './blocks';
import { limited, numberOf } from './values';

/**
 * Fills in for a missing colour or weight, and for the whole line of a connector without an
 * outline. It is shared, hence frozen.
 */
export const PLAIN_LINE: Border = Object.freeze({ color: '000000', points: 0.75 });
/**
 * A tenth of an inch at the sides and half of that above and below, each used when the `inset`
 * attribute leaves its side out.
 */
export const TEXT_BOX_INSETS: Insets = Object.freeze({ left: 7.2, right: 7.2, top: 3.6, bottom: 3.6 });

/**
 * Only these count as drawable, both at the top and within groups. A `shapetype` definition in
 * front of the shape is passed over for that reason.
 */
const SHAPES = new Set(['shape', 'rect', 'roundrect', 'oval', 'line', 'group']);
/** The presets of DrawingML for elements, and for the numbers of shape types (`o:spt`). */
const PRESETS: ReadonlyMap<string, string> = new Map([
  ['rect', 'rect'],
  ['roundrect', 'roundRect'],
  ['oval', 'ellipse'],
  ['line', 'line'],
  ['1', 'rect'],
  ['2', 'roundRect'],
  ['3', 'ellipse'],
  ['4', 'diamond'],
  ['5', 'triangle'],
  ['6', 'rtTriangle'],
  ['7', 'parallelogram'],
  ['9', 'hexagon'],
  ['13', 'rightArrow'],
  ['15', 'homePlate'],
  ['20', 'line'],
  ['32', 'straightConnector1'],
  ['33', 'bentConnector2'],
  ['34', 'bentConnector3'],
  ['35', 'bentConnector4'],
  ['36', 'bentConnector5'],
  ['37', 'curvedConnector2'],
  ['38', 'curvedConnector3'],
  ['55', 'chevron'],
  ['56', 'pentagon'],
  ['66', 'leftArrow'],
  ['67', 'downArrow'],
  ['68', 'upArrow'],
  ['85', 'leftBracket'],
  ['86', 'rightBracket'],
  ['87', 'leftBrace'],
  ['88', 'rightBrace'],
  ['109', 'flowChartProcess'],
  ['110', 'flowChartDecision'],
  ['111', 'flowChartInputOutput'],
  ['114', 'flowChartDocument'],
  ['116', 'flowChartTerminator'],
  ['117', 'flowChartPreparation'],
  ['119', 'flowChartManualOperation'],
  ['120', 'flowChartConnector'],
  ['176', 'flowChartAlternateProcess'],
  ['202', 'rect'],
]);
/** In these units a shape counts its adjustments. */
const ADJUSTMENT_UNITS = 21_600;
/** A number with an "f" behind it counts these. */
const FRACTIONS = 65_536;
/**
 * A missing attribute is looked up as an empty string, which is not in this set, so strokes and
 * fills are on by default.
 */
const OFF = new Set(['f', 'false', '0']);
const ALIGNMENTS = new Set(['left', 'center', 'right', 'top', 'bottom']);
/** What a position is measured from, by the names that DrawingML has for it. */
const ORIGINS: ReadonlyMap<string, string> = new Map([
  ['page', 'page'],
  ['margin', 'margin'],
  ['left-margin-area', 'leftMargin'],
  ['right-margin-area', 'rightMargin'],
  ['inner-margin-area', 'insideMargin'],
  ['outer-margin-area', 'outsideMargin'],
  ['top-margin-area', 'topMargin'],
  ['bottom-margin-area', 'bottomMargin'],
]);

/**
 * An inch has 96 CSS pixels and 72 points. Numbers with no unit or an unknown one are counted as
 * pixels.
 */
const PIXEL = 0.75;
const UNITS: ReadonlyMap<string, number> = new Map(
  Object.entries({ pt: 1, in: 72, cm: 28.3465, mm: 2.83465, px: PIXEL, pc: 12 }),
);
const COLOR_NAMES: ReadonlyMap<string, string> = new Map(
  Object.entries({
    black: '000000',
    white: 'FFFFFF',
    red: 'FF0000',
    blue: '0000FF',
    green: '008000',
    yellow: 'FFFF00',
    gray: '808080',
    silver: 'C0C0C0',
    navy: '000080',
  }),
);

type Style = ReadonlyMap<string, string>;

interface VmlSource extends DrawingSource {
  warnings: Warnings;
}

/** Graphics that fill a box. */
export const placed = (graphics: readonly Graphic[], { x, y, width, height, angle }: Box): GraphicPart[] =>
  graphics.map((graphic) => ({ x, y, width, height, ...graphic, ...(angle && { angle }) }));

/** Where a member of a group stands: its `own` box, in the group's coordinates, as they are stretched onto `outer`. */
export function memberBox(own: Box, inner: PageRect, outer: PageRect): Box {
  // The limits are applied again after stretching, because a tiny `coordsize` enlarges its members
  // by a huge factor, and nested groups multiply such factors.
  const { x, y, width, height, ...turn } = stretch(own, inner, outer);
  return { ...turn, x: limited(x), y: limited(y), width: limited(width), height: limited(height) };
}

export function shifted(parts: DrawingPart[], dx: number, dy: number): DrawingPart[] {
  return parts.map((part) => ({ ...part, x: part.x + dx, y: part.y + dy }));
}

/** A CSS length in points. */
function length(value = ''): number {
  // "1in" gives 72, a bare "10" gives 7.5, and text without a leading number gives 0. The pattern
  // is open at its end, so whatever follows the unit is ignored.
  const [, digits, unit = ''] = /^(-?[\d.]+) *([a-z]*)/i.exec(value.trim()) ?? [];
  return limited((numberOf(digits) ?? 0) * (UNITS.get(unit.toLowerCase()) ?? PIXEL));
}

function readStyle(node: XmlElement): Style {
  const style = new Map<string, string>();
  for (const entry of (attribute(node, 'style') ?? '').split(';')) {
    const [key, value, more] = entry.split(':');
    // Entries without a colon, such as the empty one behind a final semicolon, and entries with
    // more than one are left out. Of a key that is given twice the last value stays.
    if (value !== undefined && more === undefined) style.set(key!.trim(), value.trim());
  }
  return style;
}

/** Word writes a hint after the colour: "#f00 [3213]". */
function colorOf(value = ''): string | null {
  // "#f00 [3213]" is cut at the space to "f00" and doubled to "ff0000". An unknown name gives
  // null, and the callers choose the default colour.
  const word = value.split(' ', 1)[0]!.replace('#', '');
  if (/^[\da-f]{3}$/i.test(word)) return word.replace(/./g, '$&$&');
  return HEX_COLOR.test(word) ? word : (COLOR_NAMES.get(word.toLowerCase()) ?? null);
}

const isOff = (node: XmlElement | undefined, name: string) => OFF.has(attribute(node, name) ?? '');

/** ".5" and "32768f" are the same. */
function fractionAt(node: XmlElement | undefined, name: string): number | undefined {
  // Text in any other form, such as a percentage, counts as absent, which lets callers tell "not
  // stated" from 0.
  const [, digits, unit] = /^(-?[\d.]+)(f?)$/.exec(attribute(node, name) ?? '') ?? [];
  const value = numberOf(digits);
  return value === undefined ? undefined : value / (unit ? FRACTIONS : 1);
}

/**
 * Degrees are written plainly or in 65536ths with "fd" behind them: "45" and "2949120fd" both give
 * 45.
 */
function turnOf(style: Style): Omit<Box, keyof PageRect> {
  const [, digits, unit] = /^(-?[\d.]+)(fd)?$/.exec(style.get('rotation') ?? '') ?? [];
  const flip = style.get('flip') ?? '';
  return {
    angle: (numberOf(digits) ?? 0) / (unit ? FRACTIONS : 1),
    isFlippedX: flip.includes('x'),
    isFlippedY: flip.includes('y'),
  };
}

/** The box between the two ends of a `v:line`. Word names its left and its upper end first and flips it in its style. */
function lineBox(line: XmlElement, lengthOf: (value: string) => number): Box {
  const end = (name: string) => (attribute(line, name) ?? '').split(',', 2).map(lengthOf);
  const [x1 = 0, y1 = 0] = end('from');
  const [x2 = 0, y2 = 0] = end('to');
  const turn = turnOf(readStyle(line));
  // From "10,40" to "30,10" gives a box at 10,10 of 20 by 30, flipped vertically since the second
  // end is higher. The comparison binds before `!==`, so a flip in the style and one from the
  // order of the ends cancel each other.
  return {
    x: Math.min(x1, x2),
    y: Math.min(y1, y2),
    width: Math.abs(x2 - x1),
    height: Math.abs(y2 - y1),
    ...turn,
    isFlippedX: turn.isFlippedX !== x2 < x1,
    isFlippedY: turn.isFlippedY !== y2 < y1,
  };
}

function outlineOf(shape: XmlElement): Border | null {
  const stroke = first(shape, 'stroke');
  if (isOff(shape, 'stroked') || isOff(stroke, 'on')) return null;
  // The weight uses `||`, so zero and unreadable values also fall back to the plain line.
  return {
    color: colorOf(attribute(shape, 'strokecolor')) ?? PLAIN_LINE.color,
    points: Math.abs(length(attribute(shape, 'strokeweight'))) || PLAIN_LINE.points,
    style: attribute(stroke, 'dashstyle'),
  };
}

const hasArrow = (shape: XmlElement, name: string) =>
  (attribute(first(shape, 'stroke'), name) ?? 'none') !== 'none';

/** A picture; a washed-out one is as much brighter as it lost in contrast. */
function pictureGraphic(shape: XmlElement, source: VmlSource): Graphic | null {
  const data = first(shape, 'imagedata');
  // Without a picture the result is null, and `shapeParts` goes on to draw the element as an
  // ordinary shape.
  const picture = source.image(attribute(data, 'id') ?? attribute(data, 'relid'));
  if (!picture) return null;
  const side = (name: string) => fractionAt(data, name) ?? 0;
  const crop = {
    left: side('cropleft'),
    top: side('croptop'),
    right: side('cropright'),
    bottom: side('cropbottom'),
  };
  // Gain lowers contrast and a raised black level brightens. On white paper, painting with that
  // gain as opacity has a similar effect: a gain of 0.3 leaves three tenths of the ink. Gain
  // without a raised black level is ignored.
  const gain = side('blacklevel') > 0 ? fractionAt(data, 'gain') : undefined;
  return {
    picture,
    crop: Object.values(crop).some(Boolean) ? crop : null,
    ...(gain !== undefined && gain < 1 && { opacity: gain }),
    ...(attribute(data, 'chromakey') && { isInk: true }),
  };
}

/** The letters of a `v:textpath` fill the box of their shape, as those of a watermark do. */
function lettersGraphic(shape: XmlElement, text: string): Graphic {
  // The caller found its text on this very element, so it is there.
  const style = readStyle(first(shape, 'textpath')!);
  const color = colorOf(attribute(shape, 'fillcolor')) ?? 'FFFFFF';
  const font = {
    name: (style.get('font-family') ?? 'Times New Roman').replaceAll(/["']/g, ''),
    size: 1,
    bold: style.get('font-weight') === 'bold',
    italic: style.get('font-style') === 'italic',
    // Paler by what shows through it, as it lies on white paper.
    color: tinted(color, fractionAt(first(shape, 'fill'), 'opacity') ?? 1),
  };
  return { shape: { fill: null, outline: null, geometry: 'rect', letters: { text, font } } };
}

function shapeGraphic(shape: XmlElement, box: Box, warnings: Warnings): Graphic | null {
  // Letters are looked for before any preset, so a shape with a text path needs no known shape
  // type and raises no warning.
  const text = attribute(first(shape, 'textpath'), 'string');
  if (text) return lettersGraphic(shape, text);
  const kind = localName(shape);
  // A general `v:shape` names its kind by reference, so "#_x0000_t202" becomes "202" and then a
  // rectangle. Other elements are looked up by their own name.
  const preset = PRESETS.get(
    kind === 'shape' ? (attribute(shape, 'type') ?? '').replace('#_x0000_t', '') : kind,
  );
  if (!preset) {
    // A shape without a path has nothing but its text.
    if (attribute(shape, 'path') ?? attribute(shape, 'type')) warnings.add('shapes');
    return null;
  }
  const outline = outlineOf(shape);
  // An empty entry means the middle, 0.5, while one that is no number means 0: "5400,,x" gives
  // 0.25, 0.5 and 0. No attribute at all gives a single 0.5.
  const adjustments = (attribute(shape, 'adj') ?? '')
    .split(',')
    .map((value) => (value ? (numberOf(value) ?? 0) / ADJUSTMENT_UNITS : 0.5));
  const path = presetConnector(preset, box, adjustments);
  if (path) {
    const heads = { hasStartHead: hasArrow(shape, 'startarrow'), hasEndHead: hasArrow(shape, 'endarrow') };
    return { line: lineAlong(path, outline ?? PLAIN_LINE, heads) };
  }
  const fillNode = first(shape, 'fill');
  const isFilled = !isOff(shape, 'filled') && !isOff(fillNode, 'on');
  const fill = isFilled ? (colorOf(attribute(shape, 'fillcolor')) ?? 'FFFFFF') : null;
  // Nothing would be visible. The text box is still read, as `shapeParts` handles it separately.
  if (!fill && !outline) return null;
  const opacity = fractionAt(fillNode, 'opacity');
  return {
    shape: {
      ...presetOutline(preset, box),
      fill,
      outline: outline && strokeOf(outline),
      ...(opacity !== undefined && { opacity }),
    },
  };
}

function textBoxPart(shape: XmlElement, content: XmlElement, box: Box, source: VmlSource): DrawingPart {
  const textBox = first(shape, 'textbox')!;
  const flow = readStyle(textBox);
  const isUpwards = flow.get('mso-layout-flow-alt') === 'bottom-to-top';
  const sideways = flow.get('layout-flow')?.startsWith('vertical') ? (isUpwards ? -90 : 90) : 0;
  const room = turnedText(box, flow.get('mso-rotate-with-shape') !== 't');
  // For sideways text the box is laid on its side and the quarter turn is added to the angle, so
  // lines are broken along the side on which the text runs.
  const { x, y, width, height } = sideways ? onItsSide(room) : room;
  const angle = room.angle + sideways;
  // The order is left, top, right, bottom, and an empty side is not zero: "0,,0" gives 0 at both
  // sides and the default 3.6 above and below.
  const [left, top, right, bottom] = (attribute(textBox, 'inset') ?? '').split(',');
  const inset = (value: string | undefined, side: keyof Insets) =>
    value?.trim() ? length(value) : TEXT_BOX_INSETS[side];
  const anchor = readStyle(shape).get('v-text-anchor');
  return {
    ...{ x, y, width, height, ...(angle && { angle }) },
    blocks: source.blocks(content),
    insets: {
      left: inset(left, 'left'),
      top: inset(top, 'top'),
      right: inset(right, 'right'),
      bottom: inset(bottom, 'bottom'),
    },
    vertical: anchor === 'middle' ? 'center' : anchor === 'bottom' ? 'bottom' : 'top',
  };
}

function shapeParts(shape: XmlElement, box: Box, source: VmlSource): DrawingPart[] {
  if (isNamed(shape, 'group')) return groupParts(shape, box, source);
  const graphic = pictureGraphic(shape, source) ?? shapeGraphic(shape, box, source.warnings);
  const parts: DrawingPart[] = placed(graphic ? [graphic] : [], box);
  const content = first(shape, 'textbox', 'txbxContent');
  // The text comes after the graphic in the list. When the shape shows a picture, its text box is
  // not read at all.
  if (content && !graphic?.picture) parts.push(textBoxPart(shape, content, box, source));
  return parts;
}

/** The members of a group stand in a coordinate space of its own. */
function groupParts(group: XmlElement, outer: Box, source: VmlSource): DrawingPart[] {
  // Numbers may be parted by commas or spaces. An unreadable or missing second number becomes 0.
  const pair = (name: string, absent: string) =>
    (attribute(group, name) ?? absent).split(/[ ,]+/, 2).map((value) => numberOf(value) ?? 0);
  const [x = 0, y = 0] = pair('coordorigin', '0,0');
  const [width = 0, height = 0] = pair('coordsize', '1000,1000');
  return elements(group).flatMap((member) => {
    // A line has its place in `from` and `to`; any other member without a width in its style is
    // skipped.
    const hasPlace = isNamed(member, 'line') || readStyle(member).has('width');
    if (!SHAPES.has(localName(member)) || !hasPlace) return [];
    // Within a group, lengths are bare numbers in the group's coordinates. One with a unit, such
    // as "9pt", is no number here and becomes 0.
    const own = boxOf(member, (value) => numberOf(value) ?? 0);
    return shapeParts(member, memberBox(own, { x, y, width, height }, outer), source);
  });
}

/** Where a shape stands, its lengths read by `lengthOf`. */
function boxOf(shape: XmlElement, lengthOf: (value: string) => number): Box {
  if (isNamed(shape, 'line')) return lineBox(shape, lengthOf);
  const style = readStyle(shape);
  // The first name with a value that is not empty wins, so `margin-left` goes before `left`.
  const at = (...names: string[]) => lengthOf(names.map((name) => style.get(name)).find(Boolean) ?? '');
  return {
    x: at('margin-left', 'left'),
    y: at('margin-top', 'top'),
    width: Math.max(0, at('width')),
    height: Math.max(0, at('height')),
    ...turnOf(style),
  };
}

/** `text` is what a position is measured from when it is neither the page nor its margins. */
function originOf(relative = '', text: string): string {
  return ORIGINS.get(relative) ?? text;
}

/** The drawing of a `w:pict` or `w:object`; null when nothing of it can be shown. */
export function readVml(node: XmlElement, source: VmlSource): WordDrawing | FloatingDrawing | null {
  const shape = elements(node).find((child) => SHAPES.has(localName(child)));
  if (!shape) return null;
  const style = readStyle(shape);
  const isLine = isNamed(shape, 'line');
  // The offset is split off: parts are placed from 0,0 within the drawing, and `x` and `y` are
  // used only for the position of a floating one.
  const { x, y, ...box } = boxOf(shape, length);
  const size = { width: box.width, height: box.height };
  const parts = shapeParts(shape, { x: 0, y: 0, ...box }, source);
  if (parts.length === 0) return null;
  // A line floats even when its style does not say so, because its ends are coordinates and would
  // mean nothing within a line of text.
  if (!isLine && style.get('position') !== 'absolute') return { ...size, parts };

  const alignment = (name: string) => {
    const align = style.get(name) ?? '';
    return ALIGNMENTS.has(align) ? align : null;
  };
  // Without a `z-index` the comparison is with NaN and therefore false, so the drawing lies in
  // front.
  return {
    ...size,
    parts,
    position: {
      horizontal: {
        from: originOf(style.get('mso-position-horizontal-relative'), 'column'),
        offset: x,
        align: alignment('mso-position-horizontal'),
      },
      vertical: {
        from: originOf(style.get('mso-position-vertical-relative'), 'paragraph'),
        offset: y,
        align: alignment('mso-position-vertical'),
      },
    },
    wrap: { type: attribute(first(shape, 'wrap'), 'type') ?? 'none' },
    isBehind: Number(style.get('z-index')) < 0,
  };
}
