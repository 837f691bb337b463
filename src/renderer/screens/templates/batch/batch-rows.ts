import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { type FieldValues, isAsked, type TemplateField } from '@qor/core/template-fields';
import { headerColumns, normalizeBatchValue } from '@qor/core/template-forms';
import { cutText } from '@qor/core/text';
import { uiTexts } from '../../../texts/ui-texts';

/** The table of a batch, in which every row is one document, and how other tables get into it. */

export const MAX_BATCH_ROWS = 200;
const STARTING_ROWS = 3;

export interface BatchRow {
  key: string;
  title: string;
  number: string;
  values: FieldValues;
}

export type BatchColumn =
  | { key: 'title' | 'number'; header: string; field?: never }
  | { key: string; header: string; field: TemplateField };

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
export function batchColumns(fields: readonly TemplateField[]): BatchColumn[] {
  const { title, number } = uiTexts.template.batch.columns;
  const entered = fields.filter((field) => isAsked(field) && !field.isRepeated);
  return [
    { key: 'title', header: title },
    { key: 'number', header: number },
    ...entered.map((field) => ({ key: field.id, header: field.label, field })),
  ];
}

export function cellText(row: BatchRow, column: BatchColumn): string {
  return column.field ? (row.values[column.key] ?? '') : row[column.key];
}

export function withCell(row: BatchRow, column: BatchColumn, text: string): BatchRow {
  return column.field
    ? { ...row, values: { ...row.values, [column.key]: text } }
    : { ...row, [column.key]: text };
}

/** A row without a title is named after its first value, or else after its number. */
export function batchTitle(
  row: BatchRow,
  columns: readonly BatchColumn[],
  base: string,
  rowNumber: number,
): string {
  const value = columns
    .map((column) => (column.field && column.field.type !== 'checkbox' ? cellText(row, column).trim() : ''))
    .find(Boolean);
  return cutText(row.title.trim() || `${base} - ${value?.split(/\r?\n/)[0] ?? rowNumber}`, MAX_TITLE_LENGTH);
}

/** Writes a table from a cell on. Rows are added as far as a batch holds them; columns beyond the last are left out. */
export function pasteIntoBatch(
  rows: readonly BatchRow[],
  columns: readonly BatchColumn[],
  from: BatchPlace,
  table: readonly string[][],
): BatchRow[] {
  const pasted = [...rows];
  for (const [offset, cells] of table.slice(0, MAX_BATCH_ROWS - from.row).entries()) {
    const index = from.row + offset;
    const texts = columns.map((_, column) => cells[column - from.column]);
    pasted[index] = setBatchCells(pasted[index] ?? newBatchRow(), columns, texts);
  }
  return pasted;
}

/** The rows below the first row of a table that names a column, and the headers that it lacks. */
export function rowsFromTable(
  table: readonly string[][],
  columns: readonly BatchColumn[],
): { rows: BatchRow[]; missing: string[] } {
  const headers = columns.map(({ header }) => header);
  const headerRow = table.findIndex((cells) => headerColumns(cells, headers).size > 0);
  if (headerRow < 0) return { rows: [], missing: headers };
  const found = headerColumns(table[headerRow]!, headers);
  const rows = table.slice(headerRow + 1, headerRow + 1 + MAX_BATCH_ROWS).map((cells) => {
    const texts = headers.map((header) => cells[found.get(header) ?? -1]);
    return setBatchCells(newBatchRow(), columns, texts);
  });
  return {
    rows: rows.filter((row) => !isBlankBatchRow(row)),
    missing: headers.filter((header) => !found.has(header)),
  };
}

/** `texts` go by column, and a column without one stays as it is. */
function setBatchCells(
  row: BatchRow,
  columns: readonly BatchColumn[],
  texts: readonly (string | undefined)[],
): BatchRow {
  return columns.reduce((written, column, index) => {
    const text = texts[index];
    return text === undefined ? written : setBatchCell(written, column, text);
  }, row);
}

/** A text of another program becomes a value: "x" a tick, "5/3/2026" a date. */
function setBatchCell(row: BatchRow, column: BatchColumn, text: string): BatchRow {
  return withCell(row, column, column.field ? normalizeBatchValue(column.field, text) : text.trim());
}
