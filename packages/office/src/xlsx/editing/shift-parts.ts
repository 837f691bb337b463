import type { OfficeArchive } from '../../archive';
import { first, localName, textOf, walk, type XmlElement } from '../../xml';
import type { Sheet } from '../sheet';
import type { Axis, Shift } from './shift';

/** In the anchor of a note: column, offset, row, offset of its first corner, then the same of its last. */
const ANCHOR_PLACES: Readonly<Record<Axis, readonly number[]>> = { row: [2, 6], column: [0, 4] };
/** What drawings call rows and columns, and what notes call them. */
const DRAWING_NAMES: Readonly<Record<Axis, string>> = { row: 'row', column: 'col' };
const NOTE_NAMES: Readonly<Record<Axis, string>> = { row: 'Row', column: 'Column' };

function setText(node: XmlElement, text: string): void {
  node.children = [text];
}

/** Drawings and notes count from 0. What stood on a deleted row moves to the first one after it. */
function moved(number: number, shift: Shift): number {
  const [place] = shift.span(number + 1, number + 1) ?? [shift.count > 0 ? number + 1 : shift.at];
  return place - 1;
}

/** Moves a corner by which a picture or a control is held. */
export function shiftAnchor(node: XmlElement, shift: Shift): void {
  const number = first(node, DRAWING_NAMES[shift.axis]);
  if (number) setText(number, String(moved(Number(textOf(number)), shift)));
}

function shiftDrawing(root: XmlElement, shift: Shift): void {
  walk(root, (node) => {
    if (['from', 'to'].includes(localName(node))) shiftAnchor(node, shift);
  });
}

/** Whether the cell of a note is deleted. Of the shapes only notes say in which row they belong. */
function isLostNote(shape: XmlElement, shift: Shift): boolean {
  const number = first(shape, 'ClientData', NOTE_NAMES[shift.axis]);
  const place = Number(textOf(number)) + 1;
  return number !== undefined && shift.span(place, place) === null;
}

function shiftLegacyDrawing(root: XmlElement, shift: Shift): void {
  root.children = root.children.filter((child) => typeof child === 'string' || !isLostNote(child, shift));
  walk(root, (node) => {
    const name = localName(node);
    if (name === NOTE_NAMES[shift.axis]) setText(node, String(moved(Number(textOf(node)), shift)));
    if (name !== 'Anchor') return;
    const numbers = textOf(node)
      .split(',')
      .map((item) => item.trim());
    for (const place of ANCHOR_PLACES[shift.axis]) {
      numbers[place] = String(moved(Number(numbers[place]), shift));
    }
    setText(node, numbers.join(', '));
  });
}

/** Moves the cells of notes and takes out the notes whose cells are gone. */
function shiftNotes(root: XmlElement, shift: Shift): void {
  const list = first(root, 'commentList') ?? root;
  list.children = list.children.filter((note) => {
    if (typeof note === 'string' || !note.attributes.ref) return true;
    const ref = shift.text(note.attributes.ref);
    if (ref !== null) note.attributes.ref = ref;
    return ref !== null;
  });
}

function shiftTable(root: XmlElement, shift: Shift): void {
  walk(root, ({ attributes }) => {
    if (attributes.ref) attributes.ref = shift.text(attributes.ref) ?? attributes.ref;
  });
}

/** Excel writes line breaks into these parts that no other XML reader accepts. */
export function mendLineBreaks(archive: OfficeArchive, name: string): void {
  const text = new TextDecoder().decode(archive.bytes(name));
  if (!text.includes('<br>')) return;
  archive.setBytes(name, new TextEncoder().encode(text.replaceAll('<br>', '<br/>')));
}

const SHIFTS: ReadonlyMap<string, (root: XmlElement, shift: Shift) => void> = new Map([
  ['drawing', shiftDrawing],
  ['vmlDrawing', shiftLegacyDrawing],
  ['comments', shiftNotes],
  ['threadedComment', shiftNotes],
  ['table', shiftTable],
]);

/** Moves what stands over the cells of a sheet, in parts of its own: pictures, notes and tables. */
export function shiftParts({ workbook: { archive }, partName }: Sheet, shift: Shift): void {
  for (const { type, target } of archive.relationships(partName).values()) {
    const shiftPart = SHIFTS.get(type);
    if (type === 'vmlDrawing') mendLineBreaks(archive, target);
    const root = shiftPart && archive.xml(target);
    if (!root) continue;
    shiftPart(root, shift);
    archive.markChanged(target);
  }
}
