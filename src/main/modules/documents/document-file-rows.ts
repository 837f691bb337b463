import type { DocumentFileRecord } from '../../../shared/records/files';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';

/** Older records of a made document do not name its file, which was written at the same moment. */
const SAME_MOMENT_MS = 1000;

const LIST_SQL = `
SELECT file.id, file.file_name AS fileName, file.size_bytes AS sizeBytes, file.created_at AS createdAt,
  made.document_id IS NOT NULL AND CASE WHEN made.file_id IS NULL
    THEN abs(file.created_at - made.created_at) <= ${SAME_MOMENT_MS}
    ELSE made.file_id = file.id END AS isMade
FROM document_files AS file LEFT JOIN generated_documents AS made ON made.document_id = file.document_id
WHERE file.document_id = ? AND file.deleted_at IS NULL
ORDER BY file.created_at DESC, file.rowid DESC`;

type StoredDocumentFile = Omit<DocumentFileRecord, 'isMade'> & { isMade: number };

/** The files of a document, newest first. */
export function listDocumentFiles(db: Database, documentId: string): DocumentFileRecord[] {
  return prepared<StoredDocumentFile>(db, LIST_SQL)
    .all(documentId)
    .map((file) => ({ ...file, isMade: file.isMade === 1 }));
}
