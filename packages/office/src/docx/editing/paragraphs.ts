import type { FontChange } from '@qor/core/payloads';
import { elements, first, isNamed, localName, prefixOf, type XmlElement } from '../../xml';
import { listParagraphs, paragraphText, replaceCharacters } from '../characters';
import { propertiesOf, setProperty, type WordAttributes, wordNode } from '../markup';
import { blocksIn, refuse, type WordEditor } from './editor';

/** What may stand in a document only once: bookmarks, comment anchors, section breaks and revision marks. */
const NOT_COPIED: ReadonlySet<string> = new Set(
  `bookmarkStart bookmarkEnd commentRangeStart commentRangeEnd sectPr pPrChange rPrChange tcPrChange trPrChange
  tblPrExChange numberingChange ins del moveFrom moveTo cellIns cellDel cellMerge`.split(/\s+/),
);
const IDENTITY = /(?:^|:)(?:paraId$|textId$|rsid)/;
const FIRST_HALF = /[\uD800-\uDBFF]/;
const SECOND_HALF = /[\uDC00-\uDFFF]/;

function copyOf({ name, attributes, children }: XmlElement): XmlElement {
  return {
    name,
    attributes: Object.fromEntries(Object.entries(attributes).filter(([key]) => !IDENTITY.test(key))),
    children: children
      .filter((child) => typeof child === 'string' || !NOT_COPIED.has(localName(child)))
      .map((child) => (typeof child === 'string' ? child : copyOf(child))),
  };
}

/** A new element like this one, which holds nothing but copies of the named properties. */
export function shellOf(node: XmlElement, ...names: string[]): XmlElement {
  const properties = names.flatMap((name) => first(node, name) ?? []);
  return wordNode(node, localName(node), {}, properties.map(copyOf));
}

/** A paragraph's own runs. Those of an equation (`m:r`) have properties of another kind and are left alone. */
function runsOf(paragraph: XmlElement, container = paragraph): XmlElement[] {
  return elements(container).flatMap((child) => {
    if (isNamed(child, 'r')) return prefixOf(child) === prefixOf(paragraph) ? child : [];
    return isNamed(child, 'pPr') || isNamed(child, 'txbxContent') ? [] : runsOf(paragraph, child);
  });
}

/** An empty paragraph in which text will look like this one's first text. */
export function emptyLike(paragraph: XmlElement): XmlElement {
  const empty = shellOf(paragraph, 'pPr');
  const formats = first(runsOf(paragraph)[0], 'rPr');
  if (formats) setProperty(propertiesOf(empty, 'pPr'), 'rPr', {}, copyOf(formats).children);
  return empty;
}

/** An empty paragraph with only the font and spacing of this one; a bare one for any other element. */
export function plainLike(node: XmlElement): XmlElement {
  if (!isNamed(node, 'p')) return wordNode(node, 'p');
  const plain = emptyLike(node);
  const properties = first(plain, 'pPr');
  if (properties) {
    properties.children = elements(properties).filter((kept) => ['spacing', 'rPr'].includes(localName(kept)));
  }
  return plain;
}

/** Replaces only what lies between the common beginning and the common end, so that the rest keeps its formats. */
export function writeText(editor: WordEditor, paragraph: XmlElement, value: string): void {
  const text = paragraphText(paragraph);
  if (text === value) return;
  editor.rememberBlanks(paragraph);
  const shorter = Math.min(text.length, value.length);
  let head = 0;
  while (head < shorter && text[head] === value[head]) head += 1;
  let tail = 0;
  while (head + tail < shorter && text.at(-1 - tail) === value.at(-1 - tail)) tail += 1;
  // Half a surrogate pair in a text element of its own could not be written.
  if (FIRST_HALF.test(text.charAt(head - 1))) head -= 1;
  if (SECOND_HALF.test(text.charAt(text.length - tail))) tail -= 1;
  replaceCharacters(paragraph, head, text.length - tail, value.slice(head, value.length - tail));
}

export function setText(
  editor: WordEditor,
  { paragraph, value }: { paragraph: number; value: string },
): void {
  writeText(editor, editor.paragraph(paragraph), value);
}

interface Paragraphs {
  paragraphs: readonly number[];
}

export function clear(editor: WordEditor, { paragraphs }: Paragraphs): void {
  for (const number of paragraphs) writeText(editor, editor.paragraph(number), '');
}

/** Each format is set for complex scripts too (`w:szCs`, `w:bCs`), as Word's own buttons do. */
function runProperties({
  name,
  size,
  bold,
  italic,
  underline,
  color,
}: FontChange): Map<string, WordAttributes> {
  const properties = new Map<string, WordAttributes>();
  const toggle = (isOn: boolean): WordAttributes => (isOn ? {} : { val: 0 });
  if (name !== undefined) properties.set('rFonts', { ascii: name, hAnsi: name, eastAsia: name, cs: name });
  if (size !== undefined)
    for (const key of ['sz', 'szCs']) properties.set(key, { val: Math.round(size * 2) });
  if (bold !== undefined) for (const key of ['b', 'bCs']) properties.set(key, toggle(bold));
  if (italic !== undefined) for (const key of ['i', 'iCs']) properties.set(key, toggle(italic));
  if (underline !== undefined) properties.set('u', { val: underline ? 'single' : 'none' });
  if (color !== undefined) properties.set('color', { val: color });
  return properties;
}

interface Formatting extends Paragraphs {
  font?: FontChange;
  align?: 'left' | 'center' | 'right' | 'justify';
}

export function format(editor: WordEditor, { paragraphs, font = {}, align }: Formatting): void {
  const properties = runProperties(font);
  for (const number of paragraphs) {
    const paragraph = editor.paragraph(number);
    const holders = properties.size > 0 ? [...runsOf(paragraph), propertiesOf(paragraph, 'pPr')] : [];
    for (const holder of holders) {
      for (const [name, attributes] of properties) setProperty(propertiesOf(holder, 'rPr'), name, attributes);
    }
    if (align)
      setProperty(propertiesOf(paragraph, 'pPr'), 'jc', { val: align === 'justify' ? 'both' : align });
  }
}

export function insertParagraph(editor: WordEditor, edit: { paragraph: number; isBefore?: boolean }): void {
  const paragraph = editor.paragraph(edit.paragraph);
  editor.insert([emptyLike(paragraph)], edit.isBefore ? 'before' : 'after', paragraph);
}

/** Word joins two tables that touch, and calls a file damaged whose cell ends in a table. */
export function partsTables(editor: WordEditor, block: XmlElement): boolean {
  const [previous, next] = editor.neighboursOf(block);
  return previous !== undefined && isNamed(previous, 'tbl') && (!next || isNamed(next, 'tbl'));
}

export function isOnlyBlock(editor: WordEditor, block: XmlElement): boolean {
  return blocksIn(editor.parentOf(block)).length === 1;
}

export function deleteParagraphs(editor: WordEditor, { paragraphs }: Paragraphs): void {
  const gone = new Set<XmlElement>();
  for (const number of paragraphs) {
    const paragraph = editor.paragraph(number);
    if (gone.has(paragraph)) continue;
    if (first(paragraph, 'pPr', 'sectPr')) refuse('section');
    if (partsTables(editor, paragraph)) refuse('between');
    if (isOnlyBlock(editor, paragraph)) refuse('lastParagraph');
    editor.remove(paragraph);
    // The paragraphs of its text boxes are removed with it.
    for (const node of [paragraph, ...listParagraphs(paragraph)]) gone.add(node);
  }
}
