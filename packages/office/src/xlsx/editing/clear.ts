/*
 * Empties the contents of a range, sets its cells back to style 0, or does both, and refuses a
 * table heading before anything is written.
 */
import type { SheetEditor } from '../edit';
import { cellsOf } from '../ranges';
import { holdsHeading, readRange } from './places';
import { refuse } from './refusal';

export interface Clearing {
  range: string;
  what?: 'content' | 'formats' | 'all';
}

export function clear(editor: SheetEditor, { range: text, what = 'content' }: Clearing): void {
  const { sheet } = editor;
  const range = readRange(text);
  if (what !== 'formats') {
    if (holdsHeading(sheet, range)) refuse('table');
    const filled = [...cellsOf(range)].filter((address) => sheet.hasContent(address));
    // Only a formula among the emptied cells can upset others that share its text, so unsharing
    // waits for one.
    if (filled.some((address) => sheet.hasFormula(address))) editor.unshare();
    for (const address of filled) sheet.setRuns(address, []);
    editor.forgetCalculationOrder();
  }
  if (what !== 'content') {
    for (const address of cellsOf(range)) if (sheet.styleIndex(address) !== 0) sheet.setStyle(address, 0);
  }
}
