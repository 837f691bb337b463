import { DomainError, ErrorCode } from '@qor/core/errors';
import { elements, localName, walk, type XmlElement } from '../../xml';
import { findBlanks, listParagraphs, listTables, paragraphText, wordsBefore } from '../characters';
import { openForWriting, type WritableDocument } from '../document';
import { TRANSPARENT, throughWrappers } from '../markup';
import { readGrid, type WordTableGrid } from '../table-grid';

/** Why a document cannot be changed as asked. The window has a text for each. */
type RefusalReason =
  | 'range'
  | 'section'
  | 'between'
  | 'lastParagraph'
  | 'nested'
  | 'rows'
  | 'columns'
  | 'overlap'
  | 'one'
  | 'notMerged'
  | 'pasteWidth';

export function refuse(reason: RefusalReason): never {
  throw new DomainError(ErrorCode.SHEET_EDIT, 'The document cannot be changed like this', { reason });
}

interface MovedParagraph {
  number: number;
  /** The new number of each blank; null for one that is gone. Absent where the text is what it was. */
  blanks?: (number | null)[];
}

/** Where paragraphs are on the other side of an edit, by their numbers on this one. Those that are gone have no entry. */
export type MovedParagraphs = ReadonlyMap<number, MovedParagraph>;

export interface EditedDocument {
  bytes: Uint8Array;
  /** From before the edit to after it. */
  moved: MovedParagraphs;
  /** From after the edit to before it. */
  origins: MovedParagraphs;
}

/** What tells which blank it is when the text has changed. */
interface BlankLabel {
  /** Those before it, or beside a box. */
  words: string;
  isInForm: boolean;
}

function blankLabels(paragraph: XmlElement): BlankLabel[] {
  const blanks = findBlanks(paragraph);
  const words = wordsBefore(paragraphText(paragraph), blanks);
  return blanks.map(({ form }, index) => ({ words: words[index]!.trim(), isInForm: form !== undefined }));
}

/**
 * For each blank of a text its number in another version of that text: the blank with the same words before it or, where
 * they don't tell, the one in the same place of as many. A box or the like is none of the dots.
 */
function matchBlanks(from: readonly BlankLabel[], to: readonly BlankLabel[]): (number | null)[] {
  const numbers = new Map(to.map((label, index) => [label, index + 1]));
  return from.map((label) => {
    const [before, after] = [from, to].map((labels) =>
      labels.filter(({ isInForm }) => isInForm === label.isInForm),
    ) as [BlankLabel[], BlankLabel[]];
    const tells = ({ words }: BlankLabel) =>
      [before, after].every((labels) => labels.filter((other) => other.words === words).length === 1);
    if (tells(label)) return numbers.get(after.find(({ words }) => words === label.words)!)!;
    const found = before.length === after.length ? after[before.indexOf(label)]! : undefined;
    return found && !tells(found) ? numbers.get(found)! : null;
  });
}

function isWrapper(node: XmlElement): boolean {
  const kind = localName(node);
  return kind === 'sdt' || kind === 'sdtContent' || TRANSPARENT.has(kind);
}

/** The paragraphs and tables of a body, cell or text box as a reader meets them, content controls opened. */
export function blocksIn(container: XmlElement): XmlElement[] {
  return elements(container).flatMap((child) => {
    if (isWrapper(child)) return blocksIn(child);
    return ['p', 'tbl'].includes(localName(child)) ? child : [];
  });
}

/**
 * A document opened for one edit, which changes its tree in place. Paragraphs and tables keep the numbers that
 * they had when it was opened. A refused edit is never saved, so it may stop half-way.
 */
export class WordEditor {
  readonly body: XmlElement;
  readonly before: readonly XmlElement[];
  readonly #document: WritableDocument;
  readonly #parents = new Map<XmlElement, XmlElement>();
  /** Of the paragraphs whose text was written, as it was before. */
  readonly #labels = new Map<XmlElement, BlankLabel[]>();

  constructor(bytes: Uint8Array) {
    this.#document = openForWriting(bytes);
    this.body = this.#document.body;
    this.before = listParagraphs(this.body);
  }

  paragraph(number: number): XmlElement {
    return this.before[number - 1] ?? refuse('range');
  }

  grid(table: number): WordTableGrid {
    return readGrid(listTables(this.body)[table - 1] ?? refuse('range'));
  }

  parentOf(node: XmlElement): XmlElement {
    if (!this.#parents.has(node)) {
      walk(this.body, (parent) => {
        for (const child of parent.children) if (typeof child !== 'string') this.#parents.set(child, parent);
      });
    }
    return this.#parents.get(node)!;
  }

  /** The blocks before and after a paragraph or table in its body, cell or text box. */
  neighboursOf(block: XmlElement): [XmlElement | undefined, XmlElement | undefined] {
    let container = this.parentOf(block);
    while (isWrapper(container)) container = this.parentOf(container);
    const blocks = blocksIn(container);
    const place = blocks.indexOf(block);
    return [blocks[place - 1], blocks[place + 1]];
  }

  /** A row or cell together with the content controls that hold it alone: they come and go as one. */
  withWrappers(node: XmlElement): XmlElement {
    let outer = node;
    for (;;) {
      const parent = this.parentOf(outer);
      if (!isWrapper(parent) || throughWrappers(parent, localName(node)).length > 1) return outer;
      outer = parent;
    }
  }

  insert(nodes: XmlElement[], side: 'before' | 'after', reference: XmlElement): void {
    this.replace(reference, side === 'before' ? [...nodes, reference] : [reference, ...nodes]);
  }

  replace(node: XmlElement, nodes: XmlElement[]): void {
    const { children } = this.parentOf(node);
    children.splice(children.indexOf(node), 1, ...nodes);
  }

  remove(node: XmlElement): void {
    this.replace(node, []);
  }

  /** Comes before the text of a paragraph is written: its blanks may get other numbers. */
  rememberBlanks(paragraph: XmlElement): void {
    this.#labels.set(paragraph, blankLabels(paragraph));
  }

  save(): EditedDocument {
    const numbers = new Map(listParagraphs(this.body).map((paragraph, index) => [paragraph, index + 1]));
    const moved = new Map<number, MovedParagraph>();
    const origins = new Map<number, MovedParagraph>();
    for (const [index, paragraph] of this.before.entries()) {
      const number = numbers.get(paragraph);
      if (!number) continue;
      const labels = this.#labels.get(paragraph);
      const written = labels && blankLabels(paragraph);
      // A paragraph may be emptied to be typed anew: until it has as many blanks again, their places stay as they are.
      const blanks =
        written &&
        matchBlanks(labels, written).map((blank, at) => blank ?? (at < written.length ? null : at + 1));
      moved.set(index + 1, { number, blanks });
      origins.set(number, { number: index + 1, blanks: written && matchBlanks(written, labels) });
    }
    return { bytes: this.#document.save(), moved, origins };
  }
}
