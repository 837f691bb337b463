import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Database } from '../../database/connection';
import { type RecordTable, requireRecord } from '../../database/records';

/** A live row that must belong to the workspace of the record that is to refer to it. */
export function requireOwned<Row extends { workspaceId: string }>(
  db: Database,
  table: RecordTable,
  id: string,
  workspaceId: string,
): Row {
  const row = requireRecord<Row>(db, table, id);
  if (row.workspaceId !== workspaceId) {
    throw new DomainError(ErrorCode.VALIDATION, 'The record belongs to another workspace');
  }
  return row;
}
