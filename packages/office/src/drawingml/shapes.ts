/** What shapes and pictures look like by their DrawingML, on slides, in sheets and in Word documents. */
import type { Border, Picture, Warnings } from '../page-items';
import { attribute, elements, first, numberAttribute, type XmlElement } from '../xml';
import { cropOf, DEFAULT_LINE_POINTS, pictureFillOf, pointsAt, shareAt } from './markup';
import { type Box, connectorPath, outlineOf } from './outlines';
import { type Chain, nearest } from './paragraphs';
import { type Graphic, lineAlong, type Shape, strokeOf } from './placed-drawing';
import { fillOpacity, type Theme } from './theme';

const BLACK = '000000';
const FILL_KINDS = ['noFill', 'solidFill', 'gradFill', 'pattFill', 'blipFill', 'grpFill'];
/** In points: what a line of the width 0 is drawn with. */
const HAIRLINE = 0.5;
/** Of the ends of a line; the others are round or missing. */
const ARROW_HEADS = new Set(['triangle', 'stealth', 'arrow']);

interface ShapeSource {
  theme: Theme;
  warnings: Warnings;
  /** The shape's counterparts on the layout and the master of its slide, nearest first. */
  inherited?: Chain;
  /** Of a line whose colour is neither stated nor known; without one it isn't drawn. */
  plainLine?: string;
}

/** A reference to the theme's styles, such as `a:fillRef`, whose index 0 means none. */
function styleReference(shape: XmlElement, name: string): XmlElement | undefined {
  const reference = first(shape, 'style', name);
  return (numberAttribute(reference, 'idx') ?? 0) > 0 ? reference : undefined;
}

function lineOf(shape: XmlElement, { theme, plainLine }: Omit<ShapeSource, 'warnings'>): Border | null {
  const line = first(shape, 'spPr', 'ln');
  if (first(line, 'noFill')) return null;
  const reference = styleReference(shape, 'lnRef');
  const color = theme.fill(line) ?? theme.color(reference) ?? ((line || reference) && plainLine);
  if (!color) return null;
  const points =
    pointsAt(line, 'w') ?? theme.lineWidth(numberAttribute(reference, 'idx') ?? 0) ?? DEFAULT_LINE_POINTS;
  return {
    color,
    points: Math.max(Math.abs(points), HAIRLINE),
    style: attribute(first(line, 'prstDash'), 'val'),
  };
}

function fillOf(shape: XmlElement, { theme, inherited = [] }: ShapeSource): Pick<Shape, 'fill' | 'opacity'> {
  const properties = first(shape, 'spPr');
  if (first(properties, 'noFill')) return { fill: null };
  const isStated = FILL_KINDS.some((kind) => first(properties, kind));
  const own = isStated ? theme.fill(properties) : theme.color(styleReference(shape, 'fillRef'));
  const fill = own ?? nearest(inherited, (link) => theme.fill(first(link, 'spPr'))) ?? null;
  return { fill, opacity: own && isStated ? fillOpacity(properties) : undefined };
}

/** What a shape shows beside its text and pictures; nothing for one without a fill and an outline. */
export function shapeGraphics(shape: XmlElement, box: Box, source: ShapeSource): Graphic[] {
  const line = lineOf(shape, source);
  const path = connectorPath(shape, box);
  if (path) {
    const hasHead = (end: string) =>
      ARROW_HEADS.has(attribute(first(shape, 'spPr', 'ln', end), 'type') ?? '');
    const heads = { hasStartHead: hasHead('headEnd'), hasEndHead: hasHead('tailEnd') };
    return [{ line: lineAlong(path, line ?? { color: BLACK, points: DEFAULT_LINE_POINTS }, heads) }];
  }
  const { fill, opacity } = fillOf(shape, source);
  if (!fill && !line) return [];
  const { isGuess, ...outline } = outlineOf(first(shape, 'spPr'), box);
  if (isGuess) source.warnings.add('shapes');
  return [{ shape: { fill, opacity, outline: line && strokeOf(line), ...outline } }];
}

/** A picture in its frame, as the `a:blip` changes it: cropped, faded, or with one colour see-through. */
export function pictureGraphics(node: XmlElement, picture: Picture, theme: Theme): Graphic[] {
  const fill = pictureFillOf(node);
  const frame = lineOf(node, { theme });
  const shown = { picture, crop: cropOf(fill), ...inkOf(first(fill, 'blip')) };
  return frame ? [shown, { shape: { fill: null, outline: strokeOf(frame), geometry: 'rect' } }] : [shown];
}

function inkOf(blip: XmlElement | undefined): Pick<Graphic, 'opacity' | 'isInk'> {
  const light = first(blip, 'lum');
  const contrast = shareAt(light, 'contrast') ?? 0;
  // A washed-out picture is brighter by what it lost in contrast.
  const washed = (shareAt(light, 'bright') ?? 0) > 0 && contrast < 0 ? 1 + contrast : undefined;
  const opacity = shareAt(first(blip, 'alphaModFix'), 'amt') ?? washed;
  const [cleared] = elements(first(blip, 'clrChange', 'clrTo'));
  return {
    ...(opacity !== undefined && { opacity }),
    ...(shareAt(first(cleared, 'alpha'), 'val') === 0 && { isInk: true }),
  };
}
