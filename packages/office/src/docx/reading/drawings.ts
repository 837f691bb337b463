/*
 * Turns the drawings inside Word paragraphs into parts placed on a box measured in points.
 * `drawing` finds the inline or anchored holder, takes its size from the extent and sends the
 * graphic content to `#parts`, which picks a reader by element name and comes back to itself for
 * groups and diagrams. Shapes and members are first laid out in a box whose corner is at zero, and
 * a group then shifts them to their place, so nested groups need not know where they stand. Older
 * VML markup goes to `readVml` instead. Where nothing usable comes out, the result is null and the
 * shared warnings get an entry.
 */
import { EMU_PER_POINT, pictureFillOf } from '../../drawingml/markup';
import {
  type Box,
  boxOf,
  liesOnItsSide,
  onItsSide,
  rectOf,
  textBoxOf,
  transformOf,
  turnedBox,
} from '../../drawingml/outlines';
import { readParagraphs } from '../../drawingml/paragraphs';
import { pictureGraphics, shapeGraphics } from '../../drawingml/shapes';
import { sidewaysAngle } from '../../drawingml/text-box';
import type { Theme } from '../../drawingml/theme';
import type { Warnings } from '../../page-items';
import { attribute, elements, first, isNamed, isYes, localName, textOf, type XmlElement } from '../../xml';
import type {
  AnchorAxis,
  AnchorPosition,
  DrawingPart,
  DrawingSource,
  FloatingDrawing,
  GraphicPart,
  Size,
  TextBoxPart,
  WordBlock,
  WordDrawing,
  WrapSettings,
} from './blocks';
import type { WordFont } from './properties';
import { type Node, pointsOf } from './values';
import { memberBox, PLAIN_LINE, placed, readVml, shifted, TEXT_BOX_INSETS } from './vml';

/**
 * Tight and through wrapping become square, so their outlines play no part. `wrapNone` and unknown
 * names are absent here and end as "none" in `readWrap`.
 */
const WRAP_TYPES: ReadonlyMap<string, string> = new Map([
  ['wrapSquare', 'square'],
  ['wrapTight', 'square'],
  ['wrapThrough', 'square'],
  ['wrapTopAndBottom', 'topAndBottom'],
]);

/**
 * `image` and `blocks` come from `DrawingSource`. The whole object is also handed on to `readVml`.
 */
interface DrawingOptions extends DrawingSource {
  theme: Theme;
  warnings: Warnings;
  /** The drawing of the diagram that a `dgm:relIds` names. */
  diagram(relIds: XmlElement): XmlElement | undefined;
}

/**
 * Undefined for an absent attribute, so that callers can chain `??` to the next source or to a
 * default.
 */
const emu = (node: Node, name: string) => pointsOf(attribute(node, name), EMU_PER_POINT);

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
  // A distance on the wrap element wins over the same one on the anchor, and 0 stands when neither
  // has it.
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

/** The paragraphs of a DrawingML text. In Word files only diagrams have such. */
function plainBlocks(body: XmlElement, theme: Theme, strong: string | null): WordBlock[] {
  const color = theme.schemeColor('tx1') ?? PLAIN_LINE.color;
  const styles = { lists: [first(body, 'lstStyle')], bases: [], color, strong };
  const paragraphs = readParagraphs(body, { ...styles, theme, slideNumber: 1, fontScale: 1 });
  return Array.from(paragraphs, ({ parts, font, align, line }) => {
    // The parts are the lines of one paragraph, and those after the first get a line break run in
    // front: A, B, C become A, break, B, break, C.
    const lines = parts.map((runs, index) => (index > 0 ? [{ text: '\n', font }, ...runs] : runs));
    return {
      type: 'paragraph',
      ...{ number: null, node: body, styleId: undefined, label: null, section: null, floats: [] },
      ...{ markFont: font, align: align === 'justify' ? 'both' : align, line: line.share },
      content: lines.flat().map((run) => ({ kind: 'text', ...run, offset: null })),
    };
  });
}

/** Gives the texts that state no colour the one of their shape's style. */
function inColor(blocks: WordBlock[], color: string | null): WordBlock[] {
  if (!color) return blocks;
  // Runs may share one font object. Keeping each copy under its original lets them go on sharing
  // after colouring, and the original stays unchanged for whatever else holds it.
  const fonts = new Map<WordFont, WordFont>();
  const colored = (font: WordFont) => {
    // A null colour counts as unstated too, so it also gives way to the style's colour.
    if (font.color) return font;
    if (!fonts.has(font)) fonts.set(font, { ...font, color });
    return fonts.get(font)!;
  };
  // The blocks are changed in place and the same array is returned. Tables are handled by
  // recursion into their cells.
  for (const block of blocks) {
    if (block.type === 'table') {
      for (const { cells } of block.rows) for (const cell of cells) inColor(cell.blocks, color);
      continue;
    }
    for (const item of block.content) if ('font' in item) item.font = colored(item.font);
    if (block.label) block.label.font = colored(block.label.font);
    block.markFont = colored(block.markFont);
  }
  return blocks;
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
    // A missing or negative extent becomes 0. At 12700 EMU to the point, a `cx` of 914400 gives
    // 72.
    const size = { width: Math.max(0, emu(extent, 'cx') ?? 0), height: Math.max(0, emu(extent, 'cy') ?? 0) };
    const content = elements(first(holder, 'graphic', 'graphicData'));
    const parts = content.flatMap((child) => this.#parts(child, size));
    // Element names that `#parts` does not know give no parts, so a drawing made up of such
    // content ends here.
    if (parts.length === 0) return this.#leftOut();
    if (isNamed(holder, 'inline')) {
      const whole = { x: 0, y: 0, ...size };
      const isOnItsSide = content.some((child) => liesOnItsSide(turnedBox(whole, transformOf(child)).angle));
      if (!isOnItsSide) return { ...size, parts };
      // The line makes room for what the drawing covers.
      const { x, y, width, height } = onItsSide(whole);
      // The parts were laid out from the corner of the upright box. Moving them by the negated
      // corner of the covered box brings that box to zero, in line with the width and height
      // returned.
      return { width, height, parts: shifted(parts, -x, -y) };
    }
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
      case 'spTree':
        return this.#group(node, size);
      case 'relIds':
        // The trees of a diagram fill the same box as the reference to it, and are read like any
        // other content.
        return elements(this.#options.diagram(node)).flatMap((tree) => this.#parts(tree, size));
      default:
        return [];
    }
  }

  /** The members of a group stand in a coordinate space of its own, which is stretched over its box. A canvas has none. */
  #group(group: XmlElement, size: Size): DrawingPart[] {
    const transform = transformOf(group);
    const outer = { x: 0, y: 0, ...size };
    // Without `chOff` and `chExt` the members are measured in the group's own box. With a child
    // space of 200 by 100 in a box of 100 by 50, a member at 100, 50 of size 40 by 20 lands at 50,
    // 25 with size 20 by 10.
    const inner = rectOf(first(transform, 'chOff'), first(transform, 'chExt')) ?? outer;
    // The group's turn is reported but not passed on: its members are placed in the upright box.
    if (turnedBox(outer, transform).angle !== 0) this.#options.warnings.add('rotation');
    return elements(group).flatMap((member) => {
      const own = boxOf(transformOf(member));
      if (!own) return [];
      const { x, y, width, height } = memberBox(own, inner, outer);
      return shifted(this.#parts(member, { width, height }), x, y);
    });
  }

  #picture(node: XmlElement, size: Size): GraphicPart[] {
    // `#shape` calls this as well, to look for a picture fill, so finding no picture is an
    // ordinary outcome and gives an empty list.
    const picture = this.#options.image(attribute(first(pictureFillOf(node), 'blip'), 'embed'));
    if (!picture) return [];
    return placed(pictureGraphics(node, picture, this.#options.theme), this.#box(node, size));
  }

  #box(node: XmlElement, size: Size): Box {
    return turnedBox({ x: 0, y: 0, ...size }, transformOf(node));
  }

  #shape(node: XmlElement, size: Size): DrawingPart[] {
    const { theme, warnings } = this.#options;
    const box = this.#box(node, size);
    const pictures = this.#picture(node, size);
    const source = { theme, warnings, plainLine: PLAIN_LINE.color };
    const drawn = pictures.length > 0 ? pictures : placed(shapeGraphics(node, box, source), box);
    // Graphics that hold a `line` are returned as they are, with no text box added.
    if (drawn.some(({ line }) => line)) return drawn;
    const color = theme.color(first(node, 'style', 'fontRef'));
    const content = first(node, 'txbx', 'txbxContent');
    // Word content is read first and coloured afterwards, while DrawingML text takes the style's
    // colour during reading. If a shape has both, the Word content wins.
    if (content) return [...drawn, this.#textBox(node, inColor(this.#options.blocks(content), color), box)];
    const plain = first(node, 'txBody');
    return plain ? [...drawn, this.#textBox(node, plainBlocks(plain, theme, color), box)] : drawn;
  }

  #textBox(shape: XmlElement, blocks: WordBlock[], box: Box): TextBoxPart {
    const body = first(shape, 'bodyPr') ?? first(shape, 'txBody', 'bodyPr');
    const sideways = sidewaysAngle(body);
    const room = textBoxOf(shape, box);
    const { x, y, width, height } = sideways ? onItsSide(room) : room;
    // The turn of the text adds to that of the shape. A sum of 0 leaves `angle` out, since
    // spreading 0 adds no field.
    const angle = room.angle + sideways;
    return {
      ...{ x, y, width, height, ...(angle && { angle }) },
      blocks,
      ...textBoxFormat(body),
    };
  }
}
