/*
 * Gathers the looks that cells ask for and writes them as the workbook's style sheet. `format`
 * files a look's font, fill and border in lists without duplicates, joins their indexes into a
 * cell format and answers the index of that, which the cell then carries. Those indexes are
 * positions in the written lists, so entries may be added but not moved or removed, and `toXml`
 * has to come after the last call of `format`. The font functions also serve the runs of text
 * inside cells.
 */
import { clamp } from '@qor/core/numbers';
import type { Font } from '../../font-metrics';
import { SPREADSHEET_NAMESPACE } from '../../new-package';
import type { Border, FrameBorders } from '../../page-items';
import { element, type XmlElement } from '../../xml';

/** The widths of the columns are counted in digits of this font. */
const DEFAULT_FONT: Font = { name: 'Calibri', size: 12 };
/** Excel repairs a workbook that goes beyond these. */
const MAX_FONT_NAME = 31;
const MAX_FONT_SIZE = 409;

/**
 * Both elements take the same children but in different orders, and `fontNode` writes them by
 * these lists.
 */
const FONT_ORDERS = {
  font: ['b', 'i', 'strike', 'u', 'vertAlign', 'sz', 'color', 'name'],
  rPr: ['name', 'b', 'i', 'strike', 'color', 'sz', 'u', 'vertAlign'],
} as const;

export interface CellLook {
  font?: Font | undefined;
  fill?: string | undefined;
  borders: FrameBorders;
  alignment?: { horizontal: string; vertical: string; wrapText?: '1' };
}

/**
 * The format puts the opacity first: 336699 becomes FF336699.
 */
const opaque = (color: string) => ({ rgb: `FF${color}` });

/** As a `font` of the style sheet, or as the `rPr` of a run inside a cell. */
export function fontNode(font: Font, tag: keyof typeof FONT_ORDERS): XmlElement {
  const children = {
    b: font.bold && element('b'),
    i: font.italic && element('i'),
    strike: font.strike && element('strike'),
    u: font.underline && element('u'),
    vertAlign: font.vertical && element('vertAlign', { val: font.vertical }),
    sz: element('sz', { val: String(clamp(font.size, 1, MAX_FONT_SIZE)) }),
    color: font.color && element('color', opaque(font.color)),
    name: element(tag === 'font' ? 'name' : 'rFont', { val: font.name.slice(0, MAX_FONT_NAME) }),
  };
  // What the font lacks is false or undefined at this point, and the empty array makes `flatMap`
  // drop it.
  return element(
    tag,
    {},
    FONT_ORDERS[tag].flatMap((name) => children[name] || []),
  );
}

/** Equal for fonts that a cell shows alike. */
export function fontKey({ name, size, bold, italic, underline, strike, color, vertical }: Font): string {
  // The negations make a missing flag equal to false, which would otherwise split one text into
  // several runs.
  return [name, size, !bold, !italic, !underline, !strike, color, vertical].join();
}

/**
 * A named style goes before the width, so a dashed border stays dashed however thick it is. For
 * the rest the width decides: 0.5 points is thin, 1.25 is medium and 2.25 is already thick.
 */
function borderStyle({ style, points }: Border): string {
  if (style === 'double' || style === 'dotted') return style;
  if (style && /dash/i.test(style)) return /dot/i.test(style) ? 'dashDot' : 'dashed';
  if (points <= 0.25) return 'hair';
  if (points < 1.25) return 'thin';
  return points < 2.25 ? 'medium' : 'thick';
}

/**
 * A side without a border is still written, as an empty element. The fixed order of sides gives
 * equal borders equal nodes, in whatever order their keys were set.
 */
function borderNode(borders: FrameBorders): XmlElement {
  const sides = (['left', 'right', 'top', 'bottom'] as const).map((side) => {
    const border = borders[side];
    return border
      ? element(side, { style: borderStyle(border) }, [element('color', opaque(border.color))])
      : element(side);
  });
  return element('border', {}, [...sides, element('diagonal')]);
}

/**
 * In a solid pattern the foreground colour is the one that fills the cell.
 */
function fillNode(patternType: string, color?: string): XmlElement {
  return element('fill', {}, [
    element('patternFill', { patternType }, color ? [element('fgColor', opaque(color))] : []),
  ]);
}

export function countedList(name: string, nodes: XmlElement[]): XmlElement {
  return element(name, { count: String(nodes.length) }, nodes);
}

/** One list of a style sheet, which holds equal entries once. */
class UniqueList {
  readonly nodes: XmlElement[] = [];
  readonly #indexes = new Map<string, number>();

  /**
   * These nodes take the indexes from 0 on, in the order given.
   */
  constructor(...nodes: XmlElement[]) {
    for (const node of nodes) this.indexOf(node);
  }

  indexOf(node: XmlElement): number {
    // Attributes in another order would make another key, so nodes of one list should be built in
    // one way.
    const key = JSON.stringify(node);
    // `push` answers the new length, so the node's own index is one less.
    if (!this.#indexes.has(key)) this.#indexes.set(key, this.nodes.push(node) - 1);
    return this.#indexes.get(key)!;
  }
}

export class StyleTable {
  readonly #fonts = new UniqueList(fontNode(DEFAULT_FONT, 'font'));
  /** Excel takes the first two fills for these, whatever the file says. */
  readonly #fills = new UniqueList(fillNode('none'), fillNode('gray125'));
  readonly #borders = new UniqueList(borderNode({}));
  readonly #formats = new UniqueList();

  /**
   * The plain look has to come first, because a cell that names no format gets format 0, and
   * `cellNode` leaves the index out for it.
   */
  constructor() {
    this.format({ borders: {} });
  }

  /** The index of the cell format, which is added when it is new. */
  format({ font, fill, borders, alignment }: CellLook): number {
    const fontId = font ? this.#fonts.indexOf(fontNode(font, 'font')) : 0;
    // The first colour gets index 2, after the two reserved fills.
    const fillId = fill ? this.#fills.indexOf(fillNode('solid', fill)) : 0;
    const borderId = this.#borders.indexOf(borderNode(borders));
    // Index 0 is the default entry, so it counts as nothing applied; a first bold font gets index
    // 1 and sets `applyFont`.
    const applied = (value: unknown) => (value ? '1' : undefined);
    const attributes = {
      numFmtId: '0',
      fontId: String(fontId),
      fillId: String(fillId),
      borderId: String(borderId),
      xfId: '0',
      applyFont: applied(fontId),
      applyFill: applied(fillId),
      applyBorder: applied(borderId),
      applyAlignment: applied(alignment),
    };
    return this.#formats.indexOf(
      element('xf', attributes, alignment ? [element('alignment', alignment)] : []),
    );
  }

  /**
   * The schema fixes the order of these lists. The `xfId` 0 of the cell formats points to the
   * single entry of `cellStyleXfs`, which `cellStyles` names Normal.
   */
  toXml(): XmlElement {
    return element('styleSheet', { xmlns: SPREADSHEET_NAMESPACE }, [
      countedList('fonts', this.#fonts.nodes),
      countedList('fills', this.#fills.nodes),
      countedList('borders', this.#borders.nodes),
      countedList('cellStyleXfs', [
        element('xf', { numFmtId: '0', fontId: '0', fillId: '0', borderId: '0' }),
      ]),
      countedList('cellXfs', this.#formats.nodes),
      countedList('cellStyles', [element('cellStyle', { name: 'Normal', xfId: '0', builtinId: '0' })]),
    ]);
  }
}
