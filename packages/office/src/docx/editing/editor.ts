import { DomainError, ErrorCode } from '@qor/core/errors';
import { elements, localName, walk, type XmlElement } from '../../xml';
import { listParagraphs, listTables } from '../characters';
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

/** The number that each paragraph has after an edit, by the one it had before; nothing for one that is gone. */
export type MovedParagraphs = ReadonlyMap<number, number | undefined>;

export interface EditedDocument {
  bytes: Uint8Array;
  moved: MovedParagraphs;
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

  save(): EditedDocument {
    const numbers = new Map(listParagraphs(this.body).map((paragraph, index) => [paragraph, index + 1]));
    const moved = new Map(this.before.map((paragraph, index) => [index + 1, numbers.get(paragraph)]));
    return { bytes: this.#document.save(), moved };
  }
}
