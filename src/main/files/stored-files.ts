import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Database } from '../database/connection';
import { quote } from '../database/statements';

const STORED_FILE_ID = /^[a-z\d-]+$/i;
/** No stored file opens any more if this changes. */
const STORED_FILE_AAD = 'qor:stored-file';

export interface StoredFileReference {
  id: string;
  sha256: string;
}

/** Ids also come from the rows of other computers and of backups, and must not lead out of the files folder. */
export function storedFileName(id: string): string {
  if (!STORED_FILE_ID.test(id)) throw new DomainError(ErrorCode.VALIDATION, 'Not the id of a stored file');
  return `${id}.qorfile`;
}

/** What the content is sealed with, so that a file under another file's name does not open. */
export function storedFileAad(id: string): string {
  return STORED_FILE_AAD + id;
}

/** Every file that a live row refers to. A table of stored files is known by its column for their digest. */
export function listStoredFiles(db: Database): StoredFileReference[] {
  const tables = db.prepare<string>(
    `SELECT t.name FROM sqlite_master AS t JOIN pragma_table_info(t.name) AS column
     WHERE t.type = 'table' AND column.name = 'sha256'`,
  );
  const selections = tables
    .pluck()
    .all()
    .map((table) => `SELECT id, sha256 FROM ${quote(table)} WHERE deleted_at IS NULL`);
  if (selections.length === 0) return [];
  return db.prepare<StoredFileReference>(`${selections.join(' UNION ALL ')} ORDER BY id`).all();
}
