import type { CellAddress } from '@qor/core/cells';
import { CellError, type SingleValue } from '../../formula/values';
import { first, textOf } from '../../xml';
import { writtenDate } from '../cell-texts';
import { unescaped } from '../escapes';
import type { Sheet } from '../sheet';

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
  if (type === 'str') return unescaped(text);
  if (type === 'b') return text === '1';
  if (type === 'e') return new CellError(text);
  if (text === '') return null;
  const number = type === 'd' ? writtenDate(text, sheet.workbook.uses1904) : Number(text);
  // What is no number stands as the text that it is.
  return Number.isNaN(number) ? text : number;
}
