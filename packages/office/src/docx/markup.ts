import {
  elements,
  first,
  isNamed,
  localName,
  numberAttribute,
  prefixOf,
  type XmlElement,
  type XmlNode,
} from '../xml';

/** Word counts most lengths in twentieths of a point. */
export const TWIPS = 20;

/** Never entered: the older copy of alternative content, deleted text and text that was moved away. */
export const IGNORED: ReadonlySet<string> = new Set(['Fallback', 'del', 'moveFrom']);

/** Wrappers whose content counts as their container's own. */
export const TRANSPARENT: ReadonlySet<string> = new Set([
  'hyperlink',
  'smartTag',
  'ins',
  'moveTo',
  'fldSimple',
  'dir',
  'bdo',
  'customXml',
]);

function orderOf(names: string): ReadonlyMap<string, number> {
  return new Map(names.split(/\s+/).map((name, index) => [name, index]));
}

/** The schema's order of each kind of properties. Word calls a file damaged in which they stand otherwise. */
const ORDERS: Readonly<Record<string, ReadonlyMap<string, number>>> = {
  tcPr: orderOf(`cnfStyle tcW gridSpan hMerge vMerge tcBorders shd noWrap tcMar textDirection tcFitText vAlign
    hideMark`),
  tblPr: orderOf(`tblStyle tblpPr tblOverlap bidiVisual tblStyleRowBandSize tblStyleColBandSize tblW jc
    tblCellSpacing tblInd tblBorders shd tblLayout tblCellMar tblLook tblCaption tblDescription`),
  trPr: orderOf(`cnfStyle divId gridBefore gridAfter wBefore wAfter cantSplit trHeight tblHeader
    tblCellSpacing jc hidden`),
  pPr: orderOf(`pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr
    shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi
    adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection
    textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange`),
  // The revision marks of a paragraph mark stand before its formats.
  rPr: orderOf(`ins del moveFrom moveTo rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow
    emboss imprint noProof snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect
    bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath`),
  tcBorders: orderOf('top start left bottom end right insideH insideV tl2br tr2bl'),
  checkBox: orderOf('size sizeAuto default checked'),
  ddList: orderOf('result default listEntry'),
};

export type WordAttributes = Readonly<Record<string, string | number>>;

/** A new element. Unlike a workbook's, Word's attributes carry the prefix of their element too. */
export function wordNode(
  like: XmlElement,
  name: string,
  attributes: WordAttributes = {},
  children: XmlNode[] = [],
): XmlElement {
  const prefix = prefixOf(like);
  const written = Object.entries(attributes).map(([key, value]) => [prefix + key, String(value)]);
  return { name: prefix + name, attributes: Object.fromEntries(written), children };
}

/** An attribute as a number; nothing when it is absent or no number. */
export function numberAt(node: XmlElement | undefined, name = 'val'): number | undefined {
  return numberAttribute(node, name);
}

/** The rows of a table or the cells of a row, also those inside content controls and other wrappers. */
export function throughWrappers(container: XmlElement | undefined, name: string): XmlElement[] {
  return elements(container).flatMap((child) => {
    const kind = localName(child);
    if (kind === name) return child;
    if (kind === 'sdt') return throughWrappers(first(child, 'sdtContent'), name);
    return TRANSPARENT.has(kind) ? throughWrappers(child, name) : [];
  });
}

function insertInOrder(properties: XmlElement, property: XmlElement): void {
  const order = ORDERS[localName(properties)];
  const prefix = prefixOf(properties);
  // Extensions come last, also those that share a name with a listed property (`w14:shadow`).
  const rankOf = (node: XmlElement) =>
    (prefixOf(node) === prefix ? order?.get(localName(node)) : undefined) ?? Number.POSITIVE_INFINITY;
  const rank = rankOf(property);
  const { children } = properties;
  const next = children.findIndex((child) => typeof child !== 'string' && rankOf(child) > rank);
  children.splice(next < 0 ? children.length : next, 0, property);
}

/** Replaces a property in its schema place. Null removes it, and no attributes write a bare element. */
export function setProperty(
  properties: XmlElement,
  name: string,
  attributes: WordAttributes | null,
  children?: XmlNode[],
): void {
  properties.children = properties.children.filter(
    (child) => typeof child === 'string' || !isNamed(child, name),
  );
  if (attributes) insertInOrder(properties, wordNode(properties, name, attributes, children));
}

/** The properties of an element, or properties within properties such as `w:tcBorders`; made when missing. */
export function propertiesOf(node: XmlElement, name: string): XmlElement {
  const found = first(node, name);
  if (found) return found;
  const made = wordNode(node, name);
  if (Object.hasOwn(ORDERS, localName(node))) {
    insertInOrder(node, made);
  } else {
    const exceptions = name === 'trPr' ? first(node, 'tblPrEx') : undefined;
    node.children.splice(exceptions ? node.children.indexOf(exceptions) + 1 : 0, 0, made);
  }
  return made;
}
