import type { PageOrientation } from '@qor/core/editing';
import { attribute, elements, first, localName, prefixOf, type XmlElement } from '../../xml';
import { numberAt, wordNode } from '../markup';
import { refuse, type WordEditor } from './editor';

/** All lengths here are twips. */
const A4 = { w: 11_906, h: 16_838 };
const DEFAULT_MARGIN = 1440;
const DEFAULT_COLUMN_SPACE = 720;
const MIN_TEXT_WIDTH = 1440;

const BEFORE_PAGE_SIZE = ['headerReference', 'footerReference', 'footnotePr', 'endnotePr', 'type'];
const CLOCKWISE = ['top', 'right', 'bottom', 'left'];

/** The `w:sectPr` of the sections that end with one of these paragraphs. */
function sectionsOf(paragraphs: readonly XmlElement[]): XmlElement[] {
  return paragraphs.flatMap((paragraph) => first(paragraph, 'pPr', 'sectPr') ?? []);
}

/** The width of the column of text that a paragraph of the body stands in. */
export function textWidthAt(editor: WordEditor, paragraph: number): number {
  const section = sectionsOf(editor.before.slice(paragraph - 1))[0] ?? first(editor.body, 'sectPr');
  const margin = (side: string) => numberAt(first(section, 'pgMar'), side) ?? DEFAULT_MARGIN;
  const width = (numberAt(first(section, 'pgSz'), 'w') ?? A4.w) - margin('left') - margin('right');
  const columns = Math.max(1, numberAt(first(section, 'cols'), 'num') ?? 1);
  const space = numberAt(first(section, 'cols'), 'space') ?? DEFAULT_COLUMN_SPACE;
  return Math.max(MIN_TEXT_WIDTH, (width - (columns - 1) * space) / columns);
}

/** An attribute that is there keeps its prefix; no value takes it away. */
function setAttribute(node: XmlElement, name: string, value: string | undefined): void {
  const written = Object.keys(node.attributes).find((key) => key === name || key.endsWith(`:${name}`));
  node.attributes[written ?? prefixOf(node) + name] = value;
}

function pageSizeOf(section: XmlElement): XmlElement {
  const found = first(section, 'pgSz');
  if (found) return found;
  const made = wordNode(section, 'pgSz', A4);
  const children = elements(section);
  const place = children.findLastIndex((child) => BEFORE_PAGE_SIZE.includes(localName(child))) + 1;
  section.children = children.toSpliced(place, 0, made);
  return made;
}

function turnMargins(margins: XmlElement, orientation: PageOrientation): void {
  // Only the top and the bottom may be negative, which means that a tall header does not push them.
  const old = CLOCKWISE.map((side) => attribute(margins, side)?.replace(/^-/, ''));
  const step = orientation === 'landscape' ? -1 : 1;
  for (const [index, side] of CLOCKWISE.entries()) {
    setAttribute(margins, side, old.at((index + step) % CLOCKWISE.length));
  }
}

function turnPage(section: XmlElement, orientation: PageOrientation): void {
  const size = pageSizeOf(section);
  const width = attribute(size, 'w') ?? String(A4.w);
  const height = attribute(size, 'h') ?? String(A4.h);
  setAttribute(size, 'orient', orientation);
  // Sizes may carry a unit ("21cm").
  const isLandscape = Number.parseFloat(width) > Number.parseFloat(height);
  if (isLandscape === (orientation === 'landscape')) return;
  setAttribute(size, 'w', height);
  setAttribute(size, 'h', width);
  const margins = first(section, 'pgMar');
  if (margins) turnMargins(margins, orientation);
}

/** The orientation is all that a document takes from the page edit, which it shares with sheets. */
export function page(editor: WordEditor, { orientation }: { orientation?: PageOrientation }): void {
  if (!orientation) refuse('range');
  const { body } = editor;
  if (!first(body, 'sectPr')) body.children.push(wordNode(body, 'sectPr'));
  for (const section of [...sectionsOf(editor.before), first(body, 'sectPr')!])
    turnPage(section, orientation);
}
