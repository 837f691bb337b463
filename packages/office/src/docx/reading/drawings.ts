import { HEX_COLOR } from '@qor/core/hex-colors';
import { cropOf, EMU_PER_POINT } from '../../drawingml/markup';
import type { Warnings } from '../../page-items';
import type { Crop, Stroke } from '../../page-model';
import {
  attribute,
  elements,
  first,
  isNamed,
  isYes,
  localName,
  numberAttribute,
  textOf,
  type XmlElement,
} from '../../xml';
import type {
  AnchorAxis,
  AnchorPosition,
  DrawingPart,
  DrawingSource,
  FloatingDrawing,
  Size,
  TextBoxPart,
  WordDrawing,
  WrapSettings,
} from './blocks';
import type { WordTheme } from './properties';
import { type Node, pointsOf } from './values';
import { PLAIN_LINE, readVml, scaleOf, shifted, TEXT_BOX_INSETS } from './vml';

/** The presets that are drawn as a straight line from corner to corner. */
const LINE_SHAPES = new Set(['line', 'straightConnector1', 'bentConnector3', 'curvedConnector3']);
const ROUND_SHAPES = ['ellipse', 'roundRect'] as const;
const THEME_ALIASES: ReadonlyMap<string, string> = new Map([
  ['tx1', 'dk1'],
  ['tx2', 'dk2'],
  ['bg1', 'lt1'],
  ['bg2', 'lt2'],
]);
const WRAP_TYPES: ReadonlyMap<string, string> = new Map([
  ['wrapSquare', 'square'],
  ['wrapTight', 'square'],
  ['wrapThrough', 'square'],
  ['wrapTopAndBottom', 'topAndBottom'],
]);

interface DrawingOptions extends DrawingSource {
  theme: WordTheme;
  warnings: Warnings;
}

const emu = (node: Node, name: string) => pointsOf(attribute(node, name), EMU_PER_POINT);

const numberIn = (node: Node, name: string) => numberAttribute(node, name) ?? 0;

/** A position in percent comes as alternative content, whose older form gives it as a length. */
function readAxis(anchor: XmlElement, name: string): AnchorAxis {
  const older = elements(anchor, 'AlternateContent').map((content) => first(content, 'Fallback', name));
  const node = first(anchor, name) ?? older.find(Boolean);
  return {
    from: attribute(node, 'relativeFrom'),
    offset: pointsOf(textOf(first(node, 'posOffset')), EMU_PER_POINT) ?? null,
    align: textOf(first(node, 'align')) || null,
  };
}

function readAnchor(anchor: XmlElement): AnchorPosition {
  return { horizontal: readAxis(anchor, 'positionH'), vertical: readAxis(anchor, 'positionV') };
}

function readWrap(anchor: XmlElement): WrapSettings {
  const wrap = elements(anchor).find((child) => localName(child).startsWith('wrap'));
  const distance = (name: string) => emu(wrap, name) ?? emu(anchor, name) ?? 0;
  return {
    type: (wrap && WRAP_TYPES.get(localName(wrap))) ?? 'none',
    side: attribute(wrap, 'wrapText'),
    left: distance('distL'),
    right: distance('distR'),
    top: distance('distT'),
    bottom: distance('distB'),
  };
}

function readCrop(blipFill: XmlElement | undefined): Crop | null {
  const crop = cropOf(blipFill);
  return crop && Object.values(crop).some((side) => side !== 0) ? crop : null;
}

/** The colour inside a fill or a style reference. Tints and shades are not applied. */
function colorOf(holder: Node, theme: WordTheme): string | null {
  const [color] = elements(holder);
  if (!color) return null;
  const name = attribute(color, 'val') ?? '';
  const value = isNamed(color, 'schemeClr')
    ? theme.colors.get(THEME_ALIASES.get(name) ?? name)
    : (attribute(color, 'lastClr') ?? name);
  return value !== undefined && HEX_COLOR.test(value) ? value : null;
}

/** An `a:lnRef` or `a:fillRef` of a shape's style, unless its index says "none". */
function styleReference(shape: XmlElement, name: string): XmlElement | undefined {
  const reference = first(shape, 'style', name);
  return numberIn(reference, 'idx') > 0 ? reference : undefined;
}

function outlineOf(shape: XmlElement, theme: WordTheme): Stroke | null {
  const line = first(shape, 'spPr', 'ln');
  if (first(line, 'noFill')) return null;
  const points = Math.abs(emu(line, 'w') ?? PLAIN_LINE.points);
  const paint = first(line, 'solidFill') ?? styleReference(shape, 'lnRef');
  if (!paint) return line ? { ...PLAIN_LINE, points } : null;
  const isDashed = (attribute(first(line, 'prstDash'), 'val') ?? 'solid') !== 'solid';
  return { color: colorOf(paint, theme) ?? PLAIN_LINE.color, points, isDashed };
}

function fillOf(shape: XmlElement, theme: WordTheme): string | null {
  if (first(shape, 'spPr', 'noFill')) return null;
  return colorOf(first(shape, 'spPr', 'solidFill') ?? styleReference(shape, 'fillRef'), theme);
}

function textBoxFormat(body: Node): Pick<TextBoxPart, 'insets' | 'vertical'> {
  const anchor = attribute(body, 'anchor');
  return {
    insets: {
      left: emu(body, 'lIns') ?? TEXT_BOX_INSETS.left,
      right: emu(body, 'rIns') ?? TEXT_BOX_INSETS.right,
      top: emu(body, 'tIns') ?? TEXT_BOX_INSETS.top,
      bottom: emu(body, 'bIns') ?? TEXT_BOX_INSETS.bottom,
    },
    vertical: anchor === 'ctr' ? 'center' : anchor === 'b' ? 'bottom' : 'top',
  };
}

/** Reads pictures, shapes and text boxes. What a page cannot show is left out with a warning. */
export class DrawingReader {
  readonly #options: DrawingOptions;

  constructor(options: DrawingOptions) {
    this.#options = options;
  }

  /** A `w:drawing`, in DrawingML. */
  drawing(node: XmlElement): WordDrawing | FloatingDrawing | null {
    const holder = first(node, 'inline') ?? first(node, 'anchor');
    if (!holder) return null;
    const extent = first(holder, 'extent');
    const size = { width: Math.max(0, emu(extent, 'cx') ?? 0), height: Math.max(0, emu(extent, 'cy') ?? 0) };
    const parts = elements(first(holder, 'graphic', 'graphicData')).flatMap((child) =>
      this.#parts(child, size),
    );
    if (parts.length === 0) return this.#leftOut();
    if (isNamed(holder, 'inline')) return { ...size, parts };
    return {
      ...size,
      parts,
      position: readAnchor(holder),
      wrap: readWrap(holder),
      isBehind: isYes(attribute(holder, 'behindDoc')),
    };
  }

  /** A `w:pict` or `w:object`, in the older VML. */
  vml(node: XmlElement): WordDrawing | FloatingDrawing | null {
    return readVml(node, this.#options) ?? this.#leftOut();
  }

  #leftOut(): null {
    this.#options.warnings.add('shapes');
    return null;
  }

  /** The parts of an element that fills a box of that size. */
  #parts(node: XmlElement, size: Size): DrawingPart[] {
    switch (localName(node)) {
      case 'pic':
        return this.#picture(node, size);
      case 'wsp':
      case 'sp':
      case 'cxnSp':
        return this.#shape(node, size);
      case 'wgp':
      case 'grpSp':
      case 'wpc':
        return this.#group(node, size);
      default:
        return [];
    }
  }

  /** The members of a group stand in a coordinate space of its own, which is stretched over its box. A canvas has none. */
  #group(group: XmlElement, size: Size): DrawingPart[] {
    const space = first(group, 'grpSpPr', 'xfrm');
    const origin = first(space, 'chOff');
    const across = scaleOf(size.width, numberIn(first(space, 'chExt'), 'cx') || size.width * EMU_PER_POINT);
    const down = scaleOf(size.height, numberIn(first(space, 'chExt'), 'cy') || size.height * EMU_PER_POINT);
    return elements(group).flatMap((member) => {
      const transform = first(member, 'spPr', 'xfrm') ?? first(member, 'grpSpPr', 'xfrm');
      if (!transform) return [];
      const offset = first(transform, 'off');
      const extent = first(transform, 'ext');
      return shifted(
        this.#parts(member, { width: across(numberIn(extent, 'cx')), height: down(numberIn(extent, 'cy')) }),
        across(numberIn(offset, 'x') - numberIn(origin, 'x')),
        down(numberIn(offset, 'y') - numberIn(origin, 'y')),
      );
    });
  }

  #warnOfRotation(node: XmlElement): void {
    if (numberIn(first(node, 'spPr', 'xfrm'), 'rot') !== 0) this.#options.warnings.add('rotation');
  }

  #picture(node: XmlElement, size: Size): DrawingPart[] {
    const fill = first(node, 'blipFill');
    const picture = this.#options.image(attribute(first(fill, 'blip'), 'embed'));
    if (!picture) return [];
    this.#warnOfRotation(node);
    return [{ x: 0, y: 0, ...size, picture, crop: readCrop(fill) }];
  }

  #shape(node: XmlElement, size: Size): DrawingPart[] {
    const { theme, warnings, blocks } = this.#options;
    const box = { x: 0, y: 0, ...size };
    const preset = attribute(first(node, 'spPr', 'prstGeom'), 'prst') ?? 'rect';
    const outline = outlineOf(node, theme);
    if (LINE_SHAPES.has(preset)) {
      const transform = first(node, 'spPr', 'xfrm');
      const isFlipped = isYes(attribute(transform, 'flipH')) !== isYes(attribute(transform, 'flipV'));
      return [{ ...box, line: { ...(outline ?? PLAIN_LINE), isFlipped } }];
    }
    this.#warnOfRotation(node);
    const parts: DrawingPart[] = [];
    const fill = fillOf(node, theme);
    if (fill || outline) {
      const geometry = ROUND_SHAPES.find((known) => known === preset) ?? 'rect';
      if (geometry !== preset) warnings.add('shapes');
      parts.push({ ...box, shape: { fill, outline, geometry } });
    }
    const content = first(node, 'txbx', 'txbxContent');
    if (content) parts.push({ ...box, blocks: blocks(content), ...textBoxFormat(first(node, 'bodyPr')) });
    return parts;
  }
}
