import type { Profile } from '@qor/core/account';
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { type FieldType, type FieldValues, isAsked, type TemplateField } from '@qor/core/template-fields';
import { headerColumns, normalizeBatchValue, sourceValue } from '@qor/core/template-forms';
import { cutText } from '@qor/core/text';
import type { ReadCell } from '@qor/office/tables/read-table';
import { uiTexts } from '../../../texts/ui-texts';

/** The table of a batch, in which every row is one document, and how other tables get into it. */

export const MAX_BATCH_ROWS = 200;
const STARTING_ROWS = 3;

export interface BatchRow {
  key: string;
  title: string;
  number: string;
  /** Of the cells that were changed, also of those that were emptied. */
  values: FieldValues;
}

export type BatchColumn =
  | { key: 'title' | 'number'; header: string; field?: never }
  /** `start` is what its cells show until they are changed. */
  | { key: string; header: string; field: TemplateField; start: string };

interface BatchPlace {
  row: number;
  column: number;
}

export function newBatchRow(): BatchRow {
  return { key: crypto.randomUUID(), title: '', number: '', values: {} };
}

export function startingRows(): BatchRow[] {
  return Array.from({ length: STARTING_ROWS }, newBatchRow);
}

export function isBlankBatchRow({ title, number, values }: BatchRow): boolean {
  return [title, number, ...Object.values(values)].every((text) => text.trim() === '');
}

/** Lists have no place in a table of documents. */
export function batchColumns(fields: readonly TemplateField[], profile: Profile): BatchColumn[] {
  const { title, number } = uiTexts.template.batch.columns;
  const entered = fields.filter((field) => isAsked(field) && !field.isRepeated);
  return [
    { key: 'title', header: title },
    { key: 'number', header: number },
    ...entered.map((field) => ({
      ...{ key: field.id, header: field.label, field },
      start: sourceValue(field, profile),
    })),
  ];
}

export function cellText(row: BatchRow, column: BatchColumn): string {
  return column.field ? (row.values[column.key] ?? column.start) : row[column.key];
}

export function withCell(row: BatchRow, column: BatchColumn, text: string): BatchRow {
  return column.field
    ? { ...row, values: { ...row.values, [column.key]: text } }
    : { ...row, [column.key]: text };
}

/** A row without a title is named after the first value that was entered, or else after its number. */
export function batchTitle(
  row: BatchRow,
  columns: readonly BatchColumn[],
  base: string,
  rowNumber: number,
): string {
  const value = columns
    .map(({ key, field }) => (field && field.type !== 'checkbox' ? row.values[key]?.trim() : ''))
    .find(Boolean);
  return cutText(row.title.trim() || `${base} - ${value?.split(/\r?\n/)[0] ?? rowNumber}`, MAX_TITLE_LENGTH);
}

/**
 * Writes a table from a cell on. Columns beyond the last are left out, and so are rows beyond those that a batch holds:
 * `isCut` tells whether any of them had something in it.
 */
export function pasteIntoBatch(
  rows: readonly BatchRow[],
  columns: readonly BatchColumn[],
  from: BatchPlace,
  table: readonly string[][],
): { rows: BatchRow[]; isCut: boolean } {
  const pasted = [...rows];
  const room = MAX_BATCH_ROWS - from.row;
  for (const [offset, cells] of table.slice(0, room).entries()) {
    const index = from.row + offset;
    const texts = columns.map((_, column) => cells[column - from.column]);
    pasted[index] = setBatchCells(pasted[index] ?? newBatchRow(), columns, texts);
  }
  return { rows: pasted, isCut: table.slice(room).some((cells) => cells.some((text) => text.trim())) };
}

/** The filled rows below the first row of a table that names a column, as many as fit, and the headers that it lacks. */
export function rowsFromTable(
  table: readonly ReadCell[][],
  columns: readonly BatchColumn[],
): { rows: BatchRow[]; isCut: boolean; missing: string[] } {
  const headers = columns.map(({ header }) => header);
  const columnsIn = (cells: readonly ReadCell[]) => headerColumns(cells.map(textOf), headers);
  const headerRow = table.findIndex((cells) => columnsIn(cells).size > 0);
  if (headerRow < 0) return { rows: [], isCut: false, missing: headers };
  const found = columnsIn(table[headerRow]!);
  const rows = table.slice(headerRow + 1).map((cells) => {
    const own = headers.map((header) => cells[found.get(header) ?? -1]);
    return setBatchCells(newBatchRow(), columns, own);
  });
  const filled = rows.filter((row) => !isBlankBatchRow(row));
  return {
    rows: filled.slice(0, MAX_BATCH_ROWS),
    isCut: filled.length > MAX_BATCH_ROWS,
    missing: headers.filter((header) => !found.has(header)),
  };
}

/** `cells` go by column, and a column without one stays as it is. */
function setBatchCells(
  row: BatchRow,
  columns: readonly BatchColumn[],
  cells: readonly (ReadCell | undefined)[],
): BatchRow {
  return columns.reduce((written, column, index) => {
    const cell = cells[index];
    return cell === undefined ? written : setBatchCell(written, column, cell);
  }, row);
}

const textOf = (cell: ReadCell) => (typeof cell === 'string' ? cell : cell.text);
const exactOf = (cell: ReadCell) => (typeof cell === 'string' ? cell : cell.value);

/** These take a number or a date as it is, and the others as the workbook shows it. */
const EXACT_TYPES: readonly FieldType[] = ['number', 'money', 'dateTime'];

/** A text of another program becomes a value: "x" a tick, "5/3/2026" a date. */
function setBatchCell(row: BatchRow, column: BatchColumn, cell: ReadCell): BatchRow {
  const { field } = column;
  const given = field && EXACT_TYPES.includes(field.type) ? exactOf(cell) : textOf(cell);
  // A control of one line shows its words as one where a line ended.
  const text = field?.type === 'multiline' ? given : given.replace(/\s*\n\s*/g, ' ');
  return withCell(row, column, field ? normalizeBatchValue(field, text) : text.trim());
}
