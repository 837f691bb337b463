import { first, isNamed, walk, type XmlElement, type XmlNode } from '../xml';

/* Word's fields. Each has an instruction, such as "MERGEFIELD Họ_tên", and the text that Word last had for its result. */

interface Piece {
  node: XmlElement;
  parent: XmlElement;
}

/** A field that begins in a paragraph. */
export interface WordField {
  /** Its "begin" (`w:fldChar`), or the whole of a `w:fldSimple`. */
  node: XmlElement;
  instruction: string;
  /** All that stands before its result, and its "end". */
  marks: Piece[];
  /** The one in which it stands. */
  outer: WordField | undefined;
  /** While the instruction is read, nothing in it is text of the paragraph. */
  isInstruction: boolean;
  /** Whether it also ends there. A table of contents goes on. */
  isClosed: boolean;
}

const MERGE = /^\s*(?:MERGEFIELD\s+(?:"([^"]*)"|(\S+))|(ADDRESSBLOCK|GREETINGLINE)\b)/i;
/** What only says how a letter is merged with the next line of its list. */
const MERGE_RULE = /^\s*(?:NEXT|NEXTIF|SKIPIF)\b/i;
const REFERENCE = /^\s*(?:REF\s+)?"?([\p{L}_][\p{L}\p{M}\p{N}_]*)"?\s*(?:$|\\)/iu;
/** A reference may ask for the number or the place of a paragraph in place of its words. */
const OTHER_THAN_WORDS = /\\[fnprtw]\b/i;
/** Form fields, tables of contents and links within the file stay what they are, whatever their text says. */
const KEEPS_TEXT = /^\s*(?:FORM\w+|TOC|HYPERLINK\s+\\l)\b/i;

export const isLink = ({ instruction }: WordField) => /^\s*HYPERLINK\b/i.test(instruction);

export function* withOuter(field: WordField | undefined): Generator<WordField> {
  for (let found = field; found; found = found.outer) yield found;
}

/** The column of a list that a mail merge puts there; nothing for other fields. */
export function mergedColumn({ instruction }: WordField): string | undefined {
  const [, quoted, bare, block] = MERGE.exec(instruction) ?? [];
  return quoted ?? bare ?? block;
}

export const isMergeRule = ({ instruction }: WordField) => MERGE_RULE.test(instruction);

/** The bookmark whose text a field repeats. */
export function referredBookmark({ instruction }: WordField): string | undefined {
  return OTHER_THAN_WORDS.test(instruction) ? undefined : REFERENCE.exec(instruction)?.[1];
}

/** Word works out the result of most fields again, which would take typed text away. */
export const keepsTypedText = ({ node, instruction, isClosed }: WordField) =>
  !isClosed || Boolean(first(node, 'ffData')) || KEEPS_TEXT.test(instruction);

/** Puts others in the place of a node, wherever in the paragraph that is: an element doesn't know its parent. */
export function replaceNode(paragraph: XmlElement, replaced: XmlElement, nodes: readonly XmlNode[]): void {
  walk(paragraph, ({ children }) => {
    const at = children.indexOf(replaced);
    if (at >= 0) children.splice(at, 1, ...nodes);
  });
}

/** The link (`w:hyperlink`) or field leaves its content where it was. */
export const unwrap = (paragraph: XmlElement, wrapper: XmlElement) =>
  replaceNode(paragraph, wrapper, wrapper.children);

/** The result of a field becomes text of its own. */
export function settleField(paragraph: XmlElement, { node, marks }: WordField): void {
  if (isNamed(node, 'fldSimple')) unwrap(paragraph, node);
  for (const mark of marks)
    mark.parent.children = mark.parent.children.filter((child) => child !== mark.node);
}
