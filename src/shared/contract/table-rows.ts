/*
 * Checks rows of a table without building a schema for each cell. `isTableRow` takes a bare list
 * of cells or an object with `kind` and `cells`; both end in `isCellList`, which tests cell by
 * cell and stops at the first bad one.
 */
import { MAX_CELL_LENGTH } from '@qor/core/limits';
import type { TableCell, TableRow, TableTone, TableValue } from '@qor/core/tables';

export const MAX_TABLE_COLUMNS = 210;

/**
 * Typed as `unknown[]` so that `includes` accepts an unchecked value; `satisfies` still compares
 * the entries with `TableTone`.
 */
const TONES: readonly unknown[] = ['good', 'bad', 'quiet'] satisfies TableTone[];
const ROW_KINDS: readonly unknown[] = ['group', 'sub'];

/**
 * `Number.isFinite` doesn't convert its argument, so besides NaN and the infinities it turns away
 * booleans, undefined and objects.
 */
function isValue(value: unknown): value is TableValue {
  if (typeof value === 'string') return value.length <= MAX_CELL_LENGTH;
  return value === null || Number.isFinite(value);
}

/**
 * Refuses foreign keys but not missing ones. The callers catch those: `{ value: 5 }` passes here,
 * then fails in `isCell` because an undefined tone is not in `TONES`.
 */
function isRecordOf(value: unknown, first: string, second: string): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return false;
  for (const key in value) if (key !== first && key !== second) return false;
  return true;
}

function isCell(cell: unknown): cell is TableCell {
  if (isValue(cell)) return true;
  return isRecordOf(cell, 'value', 'tone') && isValue(cell.value) && TONES.includes(cell.tone);
}

function isCellList(cells: unknown): cells is TableCell[] {
  return Array.isArray(cells) && cells.length <= MAX_TABLE_COLUMNS && cells.every(isCell);
}

/** Written by hand: a report holds up to a million cells, and a schema for each takes a hundred times as long. */
export function isTableRow(row: unknown): row is TableRow {
  if (Array.isArray(row)) return isCellList(row);
  return isRecordOf(row, 'kind', 'cells') && ROW_KINDS.includes(row.kind) && isCellList(row.cells);
}
