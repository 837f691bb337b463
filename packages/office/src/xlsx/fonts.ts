import { type Font, shortFontName } from '../font-metrics';
import { attribute, elements, first, localName, sibling, type XmlElement } from '../xml';
import { readColor } from './colors';

export type CellFont = Required<Omit<Font, 'vertical' | 'spacing'>> & Pick<Font, 'vertical'>;

export const DEFAULT_FONT: CellFont = {
  name: 'Calibri',
  size: 11,
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  color: null,
};

/** The element with the font's name: a font of the workbook has another than a run of rich text. */
export type NameTag = 'name' | 'rFont';

/** The order in which each of the two holds its children; programs call a file damaged that has another. */
const FONT_ORDER: Readonly<Record<NameTag, readonly string[]>> = {
  name: 'b i strike condense extend outline shadow u vertAlign sz color name family charset scheme'.split(
    ' ',
  ),
  rFont: 'rFont charset family b i strike outline shadow condense extend color sz u vertAlign scheme'.split(
    ' ',
  ),
};
/** What ties a font to its old name. */
const NAME_COMPANIONS = ['scheme', 'family', 'charset'];

/** Only what is given changes. The colour is six hexadecimal digits. */
export interface FontChanges {
  name?: string;
  size?: number;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  color?: string;
}

function isOn(node: XmlElement | undefined): boolean {
  const value = attribute(node, 'val');
  return node !== undefined && value !== '0' && value !== 'false';
}

export function readFont(node: XmlElement | null | undefined, theme: readonly string[]): CellFont {
  const underline = first(node, 'u');
  const vertical = attribute(first(node, 'vertAlign'), 'val');
  return {
    name: shortFontName(attribute(first(node, 'name') ?? first(node, 'rFont'), 'val') ?? DEFAULT_FONT.name),
    size: Number(attribute(first(node, 'sz'), 'val') ?? DEFAULT_FONT.size),
    bold: isOn(first(node, 'b')),
    italic: isOn(first(node, 'i')),
    underline: underline !== undefined && attribute(underline, 'val') !== 'none',
    strike: isOn(first(node, 'strike')),
    color: readColor(first(node, 'color'), theme),
    ...((vertical === 'superscript' || vertical === 'subscript') && { vertical }),
  };
}

/** A changed copy of a font or of a run's properties. */
export function patchFont(font: XmlElement, changes: FontChanges, nameTag: NameTag): XmlElement {
  const wanted: [string, FontChanges[keyof FontChanges]][] = [
    ['b', changes.bold],
    ['i', changes.italic],
    ['u', changes.underline],
    ['strike', changes.strike],
    ['sz', changes.size],
    ['color', changes.color],
    [nameTag, changes.name],
  ];
  let children = elements(font);
  for (const [tag, value] of wanted) {
    if (value === undefined) continue;
    const replaced = tag === nameTag ? [tag, ...NAME_COMPANIONS] : [tag];
    children = children.filter((child) => !replaced.includes(localName(child)));
    if (value === true) children.push(sibling(font, tag));
    else if (tag === 'color') children.push(sibling(font, tag, { rgb: `FF${value}` }));
    else if (value !== false) children.push(sibling(font, tag, { val: String(value) }));
  }
  const placeOf = (child: XmlElement) => FONT_ORDER[nameTag].indexOf(localName(child));
  children.sort((a, b) => placeOf(a) - placeOf(b));
  return { name: font.name, attributes: { ...font.attributes }, children };
}
