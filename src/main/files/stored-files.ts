import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Database } from '../database/connection';

/** Also the name of a table that only databases of earlier versions, met in old backups, keep files in. */
const FILE_TABLES = [
  'attachments',
  'document_files',
  'template_files',
  'report_templates',
  'report_template_files',
] as const;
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

/** Every file that a live row of the database refers to. */
export function listStoredFiles(db: Database): StoredFileReference[] {
  const hasDigest = db.prepare("SELECT 1 FROM pragma_table_info(?) WHERE name = 'sha256'");
  const selections = FILE_TABLES.filter((table) => hasDigest.get(table)).map(
    (table) => `SELECT id, sha256 FROM ${table} WHERE deleted_at IS NULL`,
  );
  if (selections.length === 0) return [];
  return db.prepare<StoredFileReference>(`${selections.join(' UNION ALL ')} ORDER BY id`).all();
}
