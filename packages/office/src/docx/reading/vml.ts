import { HEX_COLOR } from '@qor/core/hex-colors';
import type { Stroke } from '../../page-model';
import { attribute, elements, first, isNamed, localName, type XmlElement } from '../../xml';
import type {
  DrawingPart,
  DrawingSource,
  FloatingDrawing,
  Insets,
  PartBox,
  Size,
  WordDrawing,
} from './blocks';
import { limited, numberOf } from './values';

export const PLAIN_LINE: Stroke = Object.freeze({ color: '000000', points: 0.75 });
export const TEXT_BOX_INSETS: Insets = Object.freeze({ left: 7.2, right: 7.2, top: 3.6, bottom: 3.6 });

const SHAPES = new Set(['shape', 'rect', 'roundrect', 'oval', 'line', 'group']);
const BOXES = new Set(['rect', 'roundrect', 'oval']);
const CONNECTOR_TYPE = '#_x0000_t32';
const TEXT_BOX_TYPE = '#_x0000_t202';
const OFF = new Set(['f', 'false', '0']);
const ALIGNMENTS = new Set(['left', 'center', 'right']);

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

/** Turns lengths of a group's own coordinate space, `units` long, into points of its box. */
export function scaleOf(points: number, units: number): (value: number) => number {
  return (value) => limited((value * points) / (units || 1)) || 0;
}

export function shifted(parts: DrawingPart[], dx: number, dy: number): DrawingPart[] {
  return parts.map((part) => ({ ...part, x: part.x + dx, y: part.y + dy }));
}

/** A CSS length in points. */
function length(value = ''): number {
  const [, digits, unit = ''] = /^(-?[\d.]+) *([a-z]*)/i.exec(value.trim()) ?? [];
  return limited((numberOf(digits) ?? 0) * (UNITS.get(unit.toLowerCase()) ?? PIXEL));
}

function readStyle(node: XmlElement): Style {
  const style = new Map<string, string>();
  for (const entry of (attribute(node, 'style') ?? '').split(';')) {
    const [key, value, more] = entry.split(':');
    if (value !== undefined && more === undefined) style.set(key!.trim(), value.trim());
  }
  return style;
}

/** Word writes a hint after the colour: "#f00 [3213]". */
function colorOf(value = ''): string | null {
  const word = value.split(' ', 1)[0]!.replace('#', '');
  if (/^[\da-f]{3}$/i.test(word)) return word.replace(/./g, '$&$&');
  return HEX_COLOR.test(word) ? word : (COLOR_NAMES.get(word.toLowerCase()) ?? null);
}

const isOff = (node: XmlElement, name: string) => OFF.has(attribute(node, name) ?? '');

/** The box between the two ends of a `v:line`. */
function readVmlLine(line: XmlElement): PartBox {
  const end = (name: string) => (attribute(line, name) ?? '').split(',', 2).map((value) => length(value));
  const [x1 = 0, y1 = 0] = end('from');
  const [x2 = 0, y2 = 0] = end('to');
  return { x: Math.min(x1, x2), y: Math.min(y1, y2), width: Math.abs(x2 - x1), height: Math.abs(y2 - y1) };
}

function outlineOf(shape: XmlElement): Stroke | null {
  if (isOff(shape, 'stroked')) return null;
  return {
    color: colorOf(attribute(shape, 'strokecolor')) ?? PLAIN_LINE.color,
    points: Math.abs(length(attribute(shape, 'strokeweight'))) || PLAIN_LINE.points,
  };
}

function shapeParts(shape: XmlElement, { width, height }: Size, source: DrawingSource): DrawingPart[] {
  const box = { x: 0, y: 0, width, height };
  const data = first(shape, 'imagedata');
  const picture = source.image(attribute(data, 'id') ?? attribute(data, 'relid'));
  if (picture) return [{ ...box, picture, crop: null }];

  const kind = localName(shape);
  const type = attribute(shape, 'type');
  const outline = outlineOf(shape);
  if (kind === 'line' || type === CONNECTOR_TYPE) return [{ ...box, line: outline ?? PLAIN_LINE }];

  const parts: DrawingPart[] = [];
  if (BOXES.has(kind) || type === TEXT_BOX_TYPE) {
    const fill = isOff(shape, 'filled') ? null : (colorOf(attribute(shape, 'fillcolor')) ?? 'FFFFFF');
    const geometry = kind === 'oval' ? 'ellipse' : 'rect';
    if (fill || outline) parts.push({ ...box, shape: { fill, outline, geometry } });
  }
  const content = first(shape, 'textbox', 'txbxContent');
  if (content)
    parts.push({ ...box, blocks: source.blocks(content), insets: TEXT_BOX_INSETS, vertical: 'top' });
  return parts;
}

function groupParts(group: XmlElement, size: Size, source: DrawingSource): DrawingPart[] {
  const pair = (name: string, absent: string) =>
    (attribute(group, name) ?? absent).split(/[ ,]+/, 2).map((value) => numberOf(value) ?? 0);
  const [left = 0, top = 0] = pair('coordorigin', '0,0');
  const [columns = 0, rows = 0] = pair('coordsize', '1000,1000');
  const across = scaleOf(size.width, columns);
  const down = scaleOf(size.height, rows);
  return elements(group).flatMap((member) => {
    const style = readStyle(member);
    if (!style.has('width')) return [];
    const units = (name: string) => numberOf(style.get(name)) ?? 0;
    const parts = shapeParts(
      member,
      { width: across(units('width')), height: down(units('height')) },
      source,
    );
    return shifted(parts, across(units('left') - left), down(units('top') - top));
  });
}

/** `text` is what a position is measured from when it is neither the page nor its margins. */
function originOf(relative: string | undefined, text: string): string {
  if (relative === 'page' || relative === 'left-margin-area') return 'page';
  return relative === 'margin' ? 'margin' : text;
}

function boxOf(style: Style): PartBox {
  return {
    x: length(style.get('margin-left') ?? style.get('left')),
    y: length(style.get('margin-top') ?? style.get('top')),
    width: Math.max(0, length(style.get('width'))),
    height: Math.max(0, length(style.get('height'))),
  };
}

/** The drawing of a `w:pict` or `w:object`; null when nothing of it can be shown. */
export function readVml(node: XmlElement, source: DrawingSource): WordDrawing | FloatingDrawing | null {
  const shape = elements(node).find((child) => SHAPES.has(localName(child)));
  if (!shape) return null;
  const style = readStyle(shape);
  const isLine = isNamed(shape, 'line');
  const { x, y, ...size } = isLine ? readVmlLine(shape) : boxOf(style);
  const parts = (isNamed(shape, 'group') ? groupParts : shapeParts)(shape, size, source);
  if (parts.length === 0) return null;
  if (!isLine && style.get('position') !== 'absolute') return { ...size, parts };

  const align = style.get('mso-position-horizontal') ?? '';
  return {
    ...size,
    parts,
    position: {
      horizontal: {
        from: originOf(style.get('mso-position-horizontal-relative'), 'column'),
        offset: x,
        align: ALIGNMENTS.has(align) ? align : null,
      },
      vertical: {
        from: originOf(style.get('mso-position-vertical-relative'), 'paragraph'),
        offset: y,
        align: null,
      },
    },
    wrap: { type: attribute(first(shape, 'wrap'), 'type') ?? 'none' },
    isBehind: Number(style.get('z-index')) < 0,
  };
}
