/*
 * Merges the cells of a range into one and splits merged ranges again. `merge` makes its checks
 * before the first write, then moves the one filled cell to the top left, replaces merges that lie
 * inside the range and centres the cells if asked. `unmerge` only takes merges away and sets
 * neither content nor styles.
 */
import type { SheetEditor } from '../edit';
import { cellsOf, isInside, overlaps, sizeOf } from '../ranges';
import { readRange, touchesTable } from './places';
import { refuse } from './refusal';

export interface Merging {
  range: string;
  isCentered?: boolean;
}

/** Makes one cell of a range. At most one of its cells may have content, which moves to the first. */
export function merge(editor: SheetEditor, { range: text, isCentered = false }: Merging): void {
  const { sheet } = editor;
  const range = readRange(text);
  const { rows, columns } = sizeOf(range);
  const merged = sheet.merges.filter((other) => overlaps(other, range));
  if (rows * columns === 1) refuse('one');
  if (touchesTable(sheet, range.from.row, range.to.row)) refuse('table');
  // Merging A1:C1 swallows a merge A1:B1 but is refused when that one is C1:D1.
  if (!merged.every((other) => isInside(other, range))) refuse('overlap');
  const [filled, ...more] = [...cellsOf(range)].filter((address) => sheet.hasContent(address));
  if (more.length > 0) refuse('content');

  if (filled) {
    if (sheet.hasFormula(filled)) editor.unshare();
    sheet.moveContent(filled, range.from);
  }
  sheet.removeMerges(merged);
  sheet.addMerge(range);
  if (isCentered) {
    for (const address of cellsOf(range)) {
      const format = editor.formats.change(sheet.styleIndex(address), 'center', (styles, old) =>
        styles.withAlignment(old, { horizontal: 'center' }),
      );
      sheet.setStyle(address, format);
    }
  }
  sheet.markChanged();
  editor.forgetCalculationOrder();
}

export function unmerge({ sheet }: SheetEditor, { range: text }: { range: string }): void {
  const range = readRange(text);
  // The first cell decides: B2 alone splits B2:C3, while C3 finds nothing.
  const merged = sheet.merges.filter(({ from }) => isInside({ from, to: from }, range));
  if (merged.length === 0) refuse('notMerged');
  sheet.removeMerges(merged);
  sheet.markChanged();
}
