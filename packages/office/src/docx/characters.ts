import { blanksIn, extentOf, type TextRange } from '@qor/core/placement';
import {
  attribute,
  copyOf,
  elements,
  first,
  isNamed,
  localName,
  sibling,
  textOf,
  walk,
  type XmlElement,
} from '../xml';
import { endOf, type FormPlace, formPlaces, isChoice, offsetOfField, rangesIn } from './form-places';
import { IGNORED, wordNode } from './markup';
import { isSymbolFont, PRIVATE_CODES } from './symbols';

/*
 * The one count of a Word document's paragraphs and characters. Places, blanks, marks and edits all point into
 * a document by these numbers and offsets (UTF-16 code units), so whatever reads a paragraph must agree with it.
 */

/** What a paragraph's text leaves out: text boxes have paragraph numbers of their own, properties no text. */
const NESTED: ReadonlySet<string> = new Set(['p', 'txbxContent', 'drawing', 'pict', 'object', 'rPr', 'pPr']);

/** The elements that stand for one character. Any symbol counts as a square. */
const CHARACTERS: ReadonlyMap<string, string> = new Map([
  ['tab', '\t'],
  ['ptab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['noBreakHyphen', '\u2011'],
  ['sym', '□'],
]);

const REVISION_MARKS: ReadonlySet<string> = new Set(['ins', 'del', 'moveFrom', 'moveTo', 'rPrChange']);
/** Fields store the number that a blank has among these, so this can never change. */
const NUMBERED_BLANK = /(?:[._…]\s?){3,}[._…]*|…[.…]*|_{2,}|\t/g;
const PLACE = /^P(\d{1,5})(?:\.(\d{1,3}))?$/;

export interface CharacterItem {
  /** A `w:t`, `w:tab`, `w:br` or the like. */
  node: XmlElement;
  run: XmlElement | null;
  parent: XmlElement;
  text: string;
  /** The offset of its first character in the paragraph's text. */
  start: number;
  /** The "begin" of the text field (`w:textInput`) whose result it is. */
  input: XmlElement | undefined;
  /** The innermost content control (`w:sdt`) in its paragraph that holds it. */
  control: XmlElement | undefined;
}

/** A place to write in. */
export interface Blank extends TextRange {
  /** What Word or the form makes of it. Nothing for dots and the like. */
  form?: FormPlace;
}

/** "P12" or "P12.2". Both numbers count from 1; no blank means the whole paragraph. */
interface WordPlace {
  paragraph: number;
  blank: number | null;
}

/** The content control around each whole paragraph, as it was listed last: an element doesn't know its parents. */
const controlsAround = new WeakMap<XmlElement, XmlElement>();

function listNamed(
  container: XmlElement,
  name: string,
  found: XmlElement[] = [],
  control?: XmlElement,
): XmlElement[] {
  for (const child of container.children) {
    if (typeof child === 'string') continue;
    const kind = localName(child);
    if (kind === name) found.push(child);
    if (kind === 'p' && control) controlsAround.set(child, control);
    else if (kind === 'p') controlsAround.delete(child);
    const around = kind === 'sdt' ? child : kind === 'p' ? undefined : control;
    if (child.children.length > 0 && !IGNORED.has(kind)) listNamed(child, name, found, around);
  }
  return found;
}

/** In document order, those of tables and text boxes too. Paragraph n is the n-th of a body's list. */
export function listParagraphs(body: XmlElement): XmlElement[] {
  return listNamed(body, 'p');
}

/** In document order, outer tables before those in their cells. */
export function listTables(body: XmlElement): XmlElement[] {
  return listNamed(body, 'tbl');
}

/** What an element adds to the text, or nothing when it is no character element. */
function charactersOf(node: XmlElement, kind: string): string | undefined {
  if (kind === 't') return node.children.filter((child) => typeof child === 'string').join('');
  if (kind === 'br' && attribute(node, 'type') === 'page') return undefined;
  return CHARACTERS.get(kind);
}

/**
 * The characters of a paragraph, or of a part of one. A field counts its stored result, not its instruction. Tick boxes and
 * lists of form fields have none: they are items without text, at offsets of their own below 0.
 */
export function readCharacters(paragraph: XmlElement): CharacterItem[] {
  const items: CharacterItem[] = [];
  let start = 0;
  let fieldDepth = 0;
  let isInstruction = false;
  let input: XmlElement | undefined;
  let fields = 0;

  function readFieldCharacter(
    node: XmlElement,
    held: Pick<CharacterItem, 'run' | 'parent' | 'control'>,
  ): void {
    const type = attribute(node, 'fldCharType');
    if (type === 'begin') input = first(node, 'ffData', 'textInput') && node;
    if (type === 'end') input = undefined;
    if (type === 'begin' && !isInstruction && isChoice(node)) {
      items.push({ ...held, node, text: '', start: offsetOfField(fields), input });
      fields += 1;
    }
    if (type === 'begin') fieldDepth += 1;
    if (type === 'end') fieldDepth -= 1;
    if (type === 'begin' && fieldDepth > 0) isInstruction = true;
    if (type === 'separate' || type === 'end') isInstruction = false;
  }

  function read(parent: XmlElement, run: XmlElement | null, control?: XmlElement): void {
    for (const node of elements(parent)) {
      const kind = localName(node);
      if (IGNORED.has(kind) || NESTED.has(kind)) continue;
      const text = charactersOf(node, kind);
      if (kind === 'fldChar') {
        readFieldCharacter(node, { run, parent, control });
      } else if (text === undefined) {
        read(node, kind === 'r' ? node : run, kind === 'sdt' ? node : control);
      } else if (!isInstruction) {
        items.push({ node, run, parent, text, start, input, control });
        start += text.length;
      }
    }
  }

  read(paragraph, null);
  return items;
}

export function paragraphText(paragraph: XmlElement): string {
  return readCharacters(paragraph)
    .map((item) => item.text)
    .join('');
}

export function drawsLeader(paragraph: XmlElement): boolean {
  const stops = elements(first(paragraph, 'pPr', 'tabs'), 'tab');
  return stops.some((stop) => (attribute(stop, 'leader') ?? 'none') !== 'none');
}

function isUnderlined(run: XmlElement | null): boolean {
  return (attribute(first(run ?? undefined, 'rPr', 'u'), 'val') ?? 'none') !== 'none';
}

/** The text as it looks: underlined white space and tabs with a leader are lines to write on. */
export function seenText(paragraph: XmlElement): string {
  const hasLeader = drawsLeader(paragraph);
  return readCharacters(paragraph)
    .map(({ run, text }) =>
      isUnderlined(run) || (hasLeader && text === '\t')
        ? text.replace(/^[^\S\n]+$|[^\S\n]{3,}/g, (space) =>
            space === '\t' ? '…' : '_'.repeat(space.length),
          )
        : text,
    )
    .join('');
}

/** Those that touch none of the others. Both are in text order. */
function apartFrom<Range extends TextRange>(others: readonly TextRange[], ranges: readonly Range[]): Range[] {
  let next = 0;
  return ranges.filter(({ start, end }) => {
    while (next < others.length && others[next]!.end <= start) next += 1;
    return !others[next] || others[next]!.start >= end;
  });
}

/** A blank in a prompt is the whole prompt. Of other controls with blanks only the blanks are places. */
function withForms(blanks: readonly Blank[], forms: readonly FormPlace[]): Blank[] {
  const others = blanks.toSorted((one, other) => one.start - other.start);
  const apart = new Set(apartFrom(others, forms));
  const wholes = new Map<TextRange, Blank>();
  const free: Blank[] = [];
  for (const form of forms) {
    const placed = { start: form.start, end: form.end, form };
    if (form.shown || apart.has(form)) free.push(placed);
    if (!form.isCleared || apart.has(form)) continue;
    const [blank, second] = others.filter(({ start, end }) => start < form.end && form.start < end);
    if (blank && !second) wholes.set(blank, placed);
  }
  return [...blanks.map((blank) => wholes.get(blank) ?? blank), ...free];
}

/** Dots, low lines, text fields and white space. A tab is one of the first group only where it is drawn as a line. */
export function textBlanks(paragraph: XmlElement, items = readCharacters(paragraph)): TextRange[] {
  const hasLeader = drawsLeader(paragraph);
  const text = items.map((item) => item.text).join('');
  const numbered = [...text.matchAll(NUMBERED_BLANK)]
    .filter(([match]) => hasLeader || match !== '\t')
    .map(({ 0: match, index }) => {
      // Dots on both sides of a tab once were one blank, which keeps the first of them.
      const [dots = ''] = match.split('\t');
      return extentOf(text, { start: index, end: index + Math.max(1, dots.trimEnd().length) });
    });
  const inputs = apartFrom(numbered, [...rangesIn(items, ({ input }) => input).values()]);
  const others = apartFrom(inputs, apartFrom(numbered, blanksIn(seenText(paragraph))));
  return [...numbered, ...[...inputs, ...others].sort((one, other) => one.start - other.start)];
}

/**
 * The places meant to be written in, by number. Fields store these numbers, so a new kind of blank is always counted after
 * all that there were before: first dots, low lines and tabs with a leader, then text fields and other blanks, then boxes,
 * lists and content controls, each group in text order.
 */
export function findBlanks(paragraph: XmlElement): Blank[] {
  const items = readCharacters(paragraph);
  const text = items.map((item) => item.text).join('');
  const blanks = textBlanks(paragraph, items);
  return withForms(blanks, formPlaces(items, text, blanks, controlsAround.get(paragraph)));
}

/** For each blank the words between it and the blank before it, and for each box the words beside it. */
export function wordsBefore(text: string, blanks: readonly Blank[]): string[] {
  let end = 0;
  const words = new Map<TextRange, string>();
  for (const blank of blanks.toSorted((one, other) => one.start - other.start)) {
    const { start: from, end: to } = blank.form?.words ?? { start: end, end: blank.start };
    words.set(blank, text.slice(from, to));
    end = blank.end;
  }
  return blanks.map((blank) => words.get(blank)!);
}

export function parsePlace(address: string): WordPlace | null {
  const match = PLACE.exec(address.trim().toUpperCase());
  return match && { paragraph: Number(match[1]), blank: match[2] === undefined ? null : Number(match[2]) };
}

function textNode(like: XmlElement, text: string): XmlElement {
  return sibling(like, 't', { 'xml:space': 'preserve' }, [text]);
}

/** An equation has text elements of its own (`m:t`), but its breaks and tabs are the paragraph's. */
function contentOf(paragraph: XmlElement, text: string, like = paragraph): XmlElement[] {
  return text
    .split(/([\n\t])/)
    .filter(Boolean)
    .map((piece) => {
      if (piece === '\n') return wordNode(paragraph, 'br');
      return piece === '\t' ? wordNode(paragraph, 'tab') : textNode(like, piece);
    });
}

/** Appends a run in the format of the paragraph mark, which is what Word gives to text typed there. */
function addRun(paragraph: XmlElement, text: string): void {
  const formats = elements(first(paragraph, 'pPr', 'rPr')).filter(
    (node) => !REVISION_MARKS.has(localName(node)),
  );
  const properties = formats.length > 0 ? [wordNode(paragraph, 'rPr', {}, formats.map(copyOf))] : [];
  paragraph.children.push(wordNode(paragraph, 'r', {}, [...properties, ...contentOf(paragraph, text)]));
}

/** The item whose format new text takes: the first one it replaces, or the one before an insertion. */
function targetOf(items: CharacterItem[], start: number, end: number): CharacterItem {
  const held = end > start ? start : start - 1;
  const last = items.at(-1)!;
  const holder = items.find((item) => item.start <= held && held < endOf(item));
  return holder ?? (start >= endOf(last) ? last : items[0]!);
}

/** What stands in an item's place once the range is cut out of it and `content` put in. */
function cutItem(item: CharacterItem, start: number, end: number, content: XmlElement[]): XmlElement[] {
  const { node, text } = item;
  if (start >= endOf(item)) return [node, ...content];
  if (end <= item.start && start < item.start) return [...content, node];
  const kept = (part: string) => {
    if (part === '') return [];
    return [isNamed(node, 't') ? textNode(node, part) : node];
  };
  const before = text.slice(0, Math.max(0, start - item.start));
  return [...kept(before), ...content, ...kept(text.slice(end - item.start))];
}

/** A symbol font would show new text as signs: it gets a run of its own, in the font of its paragraph. */
function leaveSymbolFont(paragraph: XmlElement, run: XmlElement, content: readonly XmlElement[]): void {
  const properties = first(run, 'rPr');
  const font = attribute(first(properties, 'rFonts'), 'ascii') ?? '';
  const at = content[0] ? run.children.indexOf(content[0]) : -1;
  if (!properties || !isSymbolFont(font) || at < 0 || textOf(content[0]).search(PRIVATE_CODES) >= 0) return;
  const formats = copyOf(properties);
  formats.children = elements(formats).filter((node) => !isNamed(node, 'rFonts'));
  const behind = run.children.slice(at + content.length);
  run.children = run.children.slice(0, at);
  const runs = [run, { ...run, children: [formats, ...content] }];
  if (behind.length > 0) runs.push({ ...run, children: [copyOf(properties), ...behind] });
  walk(paragraph, (node) => {
    const place = node.children.indexOf(run);
    if (place >= 0) node.children.splice(place, 1, ...runs);
  });
}

/**
 * Replaces the characters from `start` up to `end`; all others keep their runs and formats. Offsets are those
 * before the change, so several ranges of one paragraph are replaced from the last to the first.
 */
export function replaceCharacters(paragraph: XmlElement, start: number, end: number, text: string): void {
  const items = readCharacters(paragraph).filter((item) => item.run && item.start >= 0);
  if (items.length === 0) {
    if (text !== '') addRun(paragraph, text);
    return;
  }
  const target = targetOf(items, start, end);
  // From the last on, since new text may part the run that holds them.
  for (const item of items.toReversed()) {
    if (item !== target && (endOf(item) <= start || item.start >= end)) continue;
    const content = item === target ? contentOf(paragraph, text, item.node) : [];
    const { children } = item.parent;
    const place = children.indexOf(item.node);
    item.parent.children = children
      .slice(0, place)
      .concat(cutItem(item, start, end, content), children.slice(place + 1));
    if (item === target) leaveSymbolFont(paragraph, item.run!, content);
  }
}
