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
  type XmlElement,
} from '../xml';
import {
  isLink,
  keepsTypedText,
  replaceNode,
  settleField,
  unwrap,
  type WordField,
  withOuter,
} from './fields';
import {
  endOf,
  type FormPlace,
  formPlaces,
  isChoice,
  laterPlaces,
  offsetOfField,
  rangesIn,
} from './form-places';
import { IGNORED, setProperty, wordNode } from './markup';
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
  /** The innermost field whose result it is. */
  field: WordField | undefined;
  /** The innermost content control (`w:sdt`) in its paragraph that holds it. */
  control: XmlElement | undefined;
  /** The `w:hyperlink` that it stands in. */
  link: XmlElement | undefined;
}

export interface ParagraphReading {
  items: CharacterItem[];
  /** In the order in which they begin. */
  fields: WordField[];
  bookmarks: Bookmark[];
}

/** What lies in a paragraph of a bookmark that begins there. */
export interface Bookmark extends TextRange {
  name: string | undefined;
  /** The offset of the form field around which it lies, if that has no characters. */
  choice?: number;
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
export const controlsAround = new WeakMap<XmlElement, XmlElement>();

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

type Holders = Pick<CharacterItem, 'run' | 'control' | 'link'>;

/**
 * The characters of a paragraph, or of a part of one. A field counts its stored result, not its instruction. Tick boxes and
 * lists of form fields have none: they are items without text, at offsets of their own below 0.
 */
export function readParagraph(paragraph: XmlElement): ParagraphReading {
  const items: CharacterItem[] = [];
  const fields: WordField[] = [];
  const bookmarks: (Bookmark & { id: string | undefined })[] = [];
  let start = 0;
  let choices = 0;
  let field: WordField | undefined;

  const isHidden = () =>
    field !== undefined && [...withOuter(field)].some(({ isInstruction }) => isInstruction);

  function begin(node: XmlElement, instruction = ''): WordField {
    field = { node, instruction, marks: [], outer: field, isInstruction: true, isClosed: false };
    fields.push(field);
    return field;
  }

  /** What stands in an instruction goes with every field that it belongs to. */
  function mark(node: XmlElement, parent: XmlElement): void {
    for (const own of withOuter(field)) {
      if (own === field || own.isInstruction) own.marks.push({ node, parent });
    }
  }

  function readFieldCharacter(node: XmlElement, parent: XmlElement, holders: Holders): void {
    const type = attribute(node, 'fldCharType');
    if (type === 'begin') {
      if (isChoice(node) && !isHidden()) {
        const choice = offsetOfField(choices);
        items.push({ ...holders, node, parent, text: '', start: choice, field });
        for (const bookmark of bookmarks)
          if (bookmark.start === start && bookmark.end > start) bookmark.choice ??= choice;
        choices += 1;
      }
      begin(node);
    }
    if (!field) return;
    mark(node, parent);
    if (type === 'separate' || type === 'end') field.isInstruction = false;
    if (type !== 'end') return;
    field.isClosed = true;
    field = field.outer;
  }

  function readBookmark(node: XmlElement, kind: string): void {
    const id = attribute(node, 'id');
    if (kind === 'bookmarkStart') {
      bookmarks.push({ name: attribute(node, 'name'), id, start, end: Number.POSITIVE_INFINITY });
    } else {
      const open = bookmarks.find((bookmark) => bookmark.id === id);
      if (open) open.end = start;
    }
  }

  function read(parent: XmlElement, holders: Holders): void {
    for (const node of elements(parent)) {
      const kind = localName(node);
      if (IGNORED.has(kind) || NESTED.has(kind)) continue;
      const text = charactersOf(node, kind);
      if (text !== undefined) {
        if (isHidden()) {
          for (const own of withOuter(field)) if (own.isInstruction) own.marks.push({ node, parent });
          continue;
        }
        const { run, control, link } = holders;
        items.push({ node, run, parent, text, start, field, control, link });
        start += text.length;
      } else if (kind === 'r') {
        read(node, { run: node, control: holders.control, link: holders.link });
      } else if (kind === 'fldChar') {
        readFieldCharacter(node, parent, holders);
      } else if (kind === 'instrText') {
        if (field) field.instruction += textOf(node);
        mark(node, parent);
      } else if (kind === 'fldSimple') {
        const simple = begin(node, attribute(node, 'instr'));
        simple.isInstruction = false;
        read(node, holders);
        simple.isClosed = true;
        field = simple.outer;
      } else if (kind === 'bookmarkStart' || kind === 'bookmarkEnd') {
        readBookmark(node, kind);
      } else if (kind === 'sdt') {
        read(node, { ...holders, control: node });
      } else {
        read(node, kind === 'hyperlink' ? { ...holders, link: node } : holders);
      }
    }
  }

  read(paragraph, { run: null, control: undefined, link: undefined });
  for (const bookmark of bookmarks) bookmark.end = Math.min(bookmark.end, start);
  return { items, fields, bookmarks };
}

export function readCharacters(paragraph: XmlElement): CharacterItem[] {
  return readParagraph(paragraph).items;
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
export function seenText(paragraph: XmlElement, items = readCharacters(paragraph)): string {
  const hasLeader = drawsLeader(paragraph);
  return items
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
    if (!form.isPrompt || apart.has(form)) continue;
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
  const fields = rangesIn(items, ({ field }) =>
    first(field?.node, 'ffData', 'textInput') ? field : undefined,
  );
  const inputs = apartFrom(numbered, [...fields.values()]);
  const others = apartFrom(inputs, apartFrom(numbered, blanksIn(seenText(paragraph, items))));
  return [...numbered, ...[...inputs, ...others].sort((one, other) => one.start - other.start)];
}

/**
 * The places meant to be written in, by number. Fields store these numbers, so a new kind of blank is always counted after
 * all that there were before: first dots, low lines and tabs with a leader, then text fields and other blanks, then boxes,
 * lists and content controls, then merge fields and answers in rich text, each group in text order.
 */
export function findBlanks(paragraph: XmlElement): Blank[] {
  const items = readCharacters(paragraph);
  const text = items.map((item) => item.text).join('');
  const blanks = textBlanks(paragraph, items);
  const places = withForms(blanks, formPlaces(items, text, blanks, controlsAround.get(paragraph)));
  const later = laterPlaces(items, text);
  if (later.length === 0) return places;
  const others = places.toSorted((one, other) => one.start - other.start);
  return [...places, ...apartFrom(others, later).map((form) => ({ start: form.start, end: form.end, form }))];
}

/** What a merge or a content control has put into the text: an earlier value, whose end is known there. */
export const answersIn = (paragraph: XmlElement): TextRange[] =>
  findBlanks(paragraph).filter(({ start, end, form }) => {
    const isText = form?.kind === 'text' && form.control !== undefined;
    return (form?.isCleared || isText) && end > start;
  });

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

/** The item whose run and format new text takes: the first one it replaces, or the one before an insertion. */
function targetOf(items: CharacterItem[], start: number, end: number): CharacterItem {
  const held = end > start ? start : start - 1;
  const last = items.at(-1)!;
  const holder = items.find((item) => item.start <= held && held < endOf(item));
  return holder ?? (start >= endOf(last) ? last : items[0]!);
}

/** The item that holds most of a range. */
function mostOf(items: readonly CharacterItem[], { start, end }: TextRange): CharacterItem | undefined {
  const shareOf = (item: CharacterItem) => Math.min(endOf(item), end) - Math.max(item.start, start);
  let most: CharacterItem | undefined;
  for (const item of items) if (shareOf(item) > (most ? shareOf(most) : 0)) most = item;
  return most;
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
  replaceNode(paragraph, run, runs);
}

/**
 * Typed text is no result of a field, which Word would work out again, and a link led to what the words before it said.
 * Links within the file go on.
 */
function settleAround(paragraph: XmlElement, changed: readonly CharacterItem[]): void {
  const settled = new Set(
    changed.flatMap(({ field }) => [...withOuter(field)].filter((own) => !keepsTypedText(own))),
  );
  const links = new Set(changed.flatMap(({ link }) => (link && attribute(link, 'id') ? link : [])));
  if (settled.size === 0 && links.size === 0) return;
  const linked = new Set([...links, ...[...settled].filter(isLink).map(({ node }) => node)]);
  for (const { run, field, link } of readCharacters(paragraph)) {
    const isLinked = [link, ...Array.from(withOuter(field), ({ node }) => node)].some(
      (node) => node && linked.has(node),
    );
    const properties = isLinked && first(run, 'rPr');
    // The style of links.
    if (properties) setProperty(properties, 'rStyle', null);
  }
  for (const field of settled) settleField(paragraph, field);
  for (const link of links) unwrap(paragraph, link);
}

/** Text that is typed behind a link or a result, and so outside of it, gets a run of its own there. */
function writeBehind(paragraph: XmlElement, item: CharacterItem, text: string): boolean {
  const field = [...withOuter(item.field)].findLast((own) => !keepsTypedText(own));
  const link = item.link && attribute(item.link, 'id') ? item.link : undefined;
  const last = link ?? (field?.marks.at(-1)?.parent || field?.node);
  if (!last || !item.run) return false;
  const formats = elements(first(item.run, 'rPr')).filter((node) => !isNamed(node, 'rStyle'));
  const properties = wordNode(paragraph, 'rPr', {}, formats.map(copyOf));
  const run = wordNode(paragraph, 'r', {}, [properties, ...contentOf(paragraph, text)]);
  replaceNode(paragraph, last, [last, run]);
  return true;
}

interface Replacing {
  /** Most of this gives the new text its format. */
  like?: TextRange;
  /** The text is what a field or a link there says now. */
  isResult?: boolean;
}

/**
 * Replaces the characters from `start` up to `end`; all others keep their runs and formats. Offsets are those
 * before the change, so several ranges of one paragraph are replaced from the last to the first.
 */
export function replaceCharacters(
  paragraph: XmlElement,
  start: number,
  end: number,
  text: string,
  { like, isResult = false }: Replacing = {},
): void {
  const items = readCharacters(paragraph).filter((item) => item.run && item.start >= 0);
  if (items.length === 0) {
    if (text !== '') addRun(paragraph, text);
    return;
  }
  const isReplaced = (item: CharacterItem) => endOf(item) > start && item.start < end;
  const target = (like && mostOf(items.filter(isReplaced), like)) ?? targetOf(items, start, end);
  const next = items[items.indexOf(target) + 1];
  const isBehind = start === end && start === endOf(target);
  const isLast = next?.field !== target.field || next?.link !== target.link;
  if (isBehind && isLast && writeBehind(paragraph, target, text)) return;
  const changed = items.filter((item) => item === target || isReplaced(item));
  // From the last on, since new text may part the run that holds them.
  for (const item of changed.toReversed()) {
    const content = item === target ? contentOf(paragraph, text, item.node) : [];
    const { children } = item.parent;
    const place = children.indexOf(item.node);
    item.parent.children = children
      .slice(0, place)
      .concat(cutItem(item, start, end, content), children.slice(place + 1));
    if (item === target) leaveSymbolFont(paragraph, item.run!, content);
  }
  if (!isResult) settleAround(paragraph, changed);
}
