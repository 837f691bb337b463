import type { CellAddress } from '@qor/core/cells';
import type { Sheet } from '../xlsx/sheet';
import { first, textOf } from '../xml';
import { CellError, type SingleValue } from './values';

/** What is no number stands as the text that it is. */
function numberOrText(text: string): SingleValue {
  if (text === '') return null;
  const number = Number(text);
  return Number.isNaN(number) ? text : number;
}

/** The value that the file holds in a cell, for a formula its last result. */
export function storedValue(sheet: Sheet, address: CellAddress): SingleValue {
  const cell = sheet.cell(address);
  if (!cell) return null;
  const type = cell.attributes.t;
  if (type === 's' || type === 'inlineStr') {
    return sheet
      .runs(address)
      .map((run) => run.text)
      .join('');
  }
  const value = first(cell, 'v');
  if (!value) return null;
  const text = textOf(value);
  if (type === 'str') return text;
  if (type === 'b') return text === '1';
  return type === 'e' ? new CellError(text) : numberOrText(text);
}
