import { readFile, stat } from 'node:fs/promises';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { MAX_TEMPLATE_BYTES } from '@qor/core/limits';
import type { TemplateVersionRecord } from '../../../shared/records/designs';
import type { Database } from '../../database/connection';
import { softDelete } from '../../database/records';
import { prepared } from '../../database/statements';
import type { FileStore } from '../../files/file-store';

/** The files that document templates and report templates have had: how one comes in, and how they go. */

const VERSION_LIMIT = 200;
/** Earlier files that clearing leaves. */
const KEPT_VERSIONS = 10;

/** Which rows of a table are versions: the Word original of a converted template is none. */
const IS_VERSION = {
  template_files: "role = 'workbook'",
  report_template_files: 'TRUE',
} as const;
type VersionTable = keyof typeof IS_VERSION;

/** A file of the user's, which is only ever read. `tooLarge` is the message of that refusal. */
export async function readChosenFile(path: string, tooLarge: string): Promise<Uint8Array> {
  const file = await stat(path);
  if (!file.isFile()) throw new DomainError(ErrorCode.VALIDATION, 'Only files can be templates');
  if (file.size > MAX_TEMPLATE_BYTES) throw new DomainError(ErrorCode.TEMPLATE_TOO_LARGE, tooLarge);
  return readFile(path);
}

/** Newest first. */
export function listVersions(
  db: Database,
  table: VersionTable,
  template: { id: string; workbookFileId: string },
): TemplateVersionRecord[] {
  return prepared<Omit<TemplateVersionRecord, 'isCurrent'>>(
    db,
    `SELECT id, file_name AS fileName, size_bytes AS sizeBytes, created_at AS createdAt FROM ${table}
     WHERE template_id = ? AND deleted_at IS NULL AND ${IS_VERSION[table]}
     ORDER BY created_at DESC, rowid DESC LIMIT ${VERSION_LIMIT}`,
  )
    .all(template.id)
    .map((file) => ({ ...file, isCurrent: file.id === template.workbookFileId }));
}

/** The versions that clearing takes away. */
export function oldVersions(versions: readonly TemplateVersionRecord[]): TemplateVersionRecord[] {
  return versions.filter(({ isCurrent }) => !isCurrent).slice(KEPT_VERSIONS);
}

/** Removes files for good, one after another. */
export async function removeVersions(
  { db, now, fileStore }: { db: Database; now: () => number; fileStore: FileStore },
  table: VersionTable,
  versions: readonly { id: string }[],
): Promise<{ removed: number }> {
  for (const { id } of versions) await fileStore.remove(id, () => softDelete(db, table, id, now()));
  return { removed: versions.length };
}
