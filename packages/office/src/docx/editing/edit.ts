import { parsePlace } from '../characters';
import { formatCells, merge, paste, unmerge } from './cells';
import { type EditedDocument, type MovedParagraphs, refuse, WordEditor } from './editor';
import { clear, deleteParagraphs, format, insertParagraph, setText } from './paragraphs';
import { page } from './sections';
import {
  deleteColumns,
  deleteRows,
  deleteTable,
  insertColumns,
  insertRows,
  insertTable,
  resize,
} from './tables';

const EDITS = {
  setText,
  clear,
  format,
  insertParagraph,
  deleteParagraphs,
  page,
  insertTable,
  deleteTable,
  insertRows,
  deleteRows,
  insertColumns,
  deleteColumns,
  resize,
  merge,
  unmerge,
  formatCells,
  paste,
};

type Edits = typeof EDITS;

/** One change of a Word document. Its numbers refer to the document as it is before the change. */
export type DocumentEdit = {
  [Kind in keyof Edits]: { kind: Kind } & Parameters<Edits[Kind]>[1];
}[keyof Edits];

/** Makes one edit, whole or not at all. Only the main part of the file changes. */
export function editWord(bytes: Uint8Array, edit: DocumentEdit): EditedDocument {
  if (!Object.hasOwn(EDITS, edit.kind)) refuse('range');
  const editor = new WordEditor(bytes);
  EDITS[edit.kind](editor, edit as never);
  return editor.save();
}

/** The place of a field on the other side of an edit; null when it isn't there. */
export function movedPlace(address: string, moved: MovedParagraphs): string | null {
  const place = parsePlace(address);
  const paragraph = place && moved.get(place.paragraph);
  if (!paragraph) return null;
  if (place.blank === null) return `P${paragraph.number}`;
  const blank = paragraph.blanks?.[place.blank - 1];
  return blank === null ? null : `P${paragraph.number}.${blank ?? place.blank}`;
}
