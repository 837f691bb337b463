import type { FontMetrics } from '../../font-metrics';
import { isYes } from '../../xml';
import type { SheetEdit } from '../edit';
import { measureSheet } from '../printing/printed-sheet';
import { toolsOf } from '../printing/render';
import { sizeOf } from '../ranges';
import type { Sheet } from '../sheet';
import { readRange } from './places';

/** The rows in which an edit may have put more text than there was, or larger text. */
function writtenRows(edit: SheetEdit): [first: number, last: number] | null {
  const place = 'cell' in edit ? edit.cell : 'range' in edit && edit.range;
  if (!place) return null;
  const { from, to } = readRange(place);
  let count = 1;
  if (edit.kind === 'paste') count = edit.rows.length;
  if (edit.kind === 'pasteCells') count = sizeOf(readRange(edit.source)).rows;
  return [from.row, Math.max(to.row, from.row + count - 1)];
}

/**
 * Most files store the height that a row was fitted to, and a spreadsheet program fits it anew only when it makes the
 * edit itself. A height that somebody has chosen stays.
 */
export function growWrittenRows(sheet: Sheet, edit: SheetEdit, metrics: FontMetrics): void {
  const [first, last] = writtenRows(edit) ?? [1, 0];
  const fitted = [...sheet.rows].filter(([row, { node }]) => {
    const { ht, customHeight, hidden } = node.attributes;
    return row >= first && row <= last && ht && !isYes(customHeight) && !isYes(hidden);
  });
  if (fitted.length === 0) return;
  const { rows } = measureSheet(sheet, toolsOf(metrics));
  for (const [row, { node }] of fitted) {
    const { ht } = node.attributes;
    delete node.attributes.ht;
    const height = rows.sizeOf(row);
    node.attributes.ht = height > Number(ht) ? String(height) : ht;
  }
}
