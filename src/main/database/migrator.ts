import { DomainError, ErrorCode } from '@qor/core/errors';
import { type Database, schemaVersion } from './connection';
import { initialSchema } from './migrations/001-initial-schema';
import { singlePersonalWorkspace } from './migrations/002-single-personal-workspace';
import { startDateAndPin } from './migrations/003-start-date-and-pin';
import { checklistResultAndNote } from './migrations/004-checklist-result-and-note';
import { classifications } from './migrations/005-classifications';
import { documents } from './migrations/006-documents';
import { templates } from './migrations/007-templates';
import { wordTemplates } from './migrations/008-word-templates';
import { activityIndexes } from './migrations/009-activity-indexes';
import { checklistsToSubtasks } from './migrations/010-checklists-to-subtasks';
import { documentRows } from './migrations/011-document-rows';
import { sheetSettings } from './migrations/012-sheet-settings';
import { templateState } from './migrations/013-template-state';
import { phaseTwo } from './migrations/014-phase-two';
import { reportTemplates } from './migrations/015-report-templates';
import { reportTemplateFiles } from './migrations/016-report-template-files';
import { generatedFile } from './migrations/017-generated-file';
import { choiceLists } from './migrations/018-choice-lists';
import { sync } from './migrations/019-sync';
import { syncFiles } from './migrations/020-sync-files';
import { reportTemplatesOfWorkspaces } from './migrations/021-report-templates-of-workspaces';
import { fieldsOfCaptions } from './migrations/022-fields-of-captions';
import { followingSheets } from './migrations/023-following-sheets';
import type { Migration } from './migrations/migration';

export const migrations: readonly Migration[] = [
  initialSchema,
  singlePersonalWorkspace,
  startDateAndPin,
  checklistResultAndNote,
  classifications,
  documents,
  templates,
  wordTemplates,
  activityIndexes,
  checklistsToSubtasks,
  documentRows,
  sheetSettings,
  templateState,
  phaseTwo,
  reportTemplates,
  reportTemplateFiles,
  generatedFile,
  choiceLists,
  sync,
  syncFiles,
  reportTemplatesOfWorkspaces,
  fieldsOfCaptions,
  followingSheets,
];

/**
 * Paired computers exchange data only while their versions are the same. So whatever an older build can't read needs a
 * migration, even an empty one: a new kind of field, a new value in a stored record, a new message of the sync. Without
 * it, that build would read such a template as one without fields, and save it so.
 */
export const CURRENT_SCHEMA_VERSION = migrations.at(-1)!.version;

export interface MigrateOptions {
  /** Runs once before an existing database changes, to copy it. */
  beforeMigrate?: (fromVersion: number) => void;
}

/** Brings a database to the current schema. Each step and its version number are written together or not at all. */
export function migrate(db: Database, { beforeMigrate }: MigrateOptions = {}): void {
  const from = schemaVersion(db);
  if (from > CURRENT_SCHEMA_VERSION) {
    throw new DomainError(ErrorCode.INVALID_STATE, 'This data needs a newer version of QOR');
  }
  const pending = migrations.filter(({ version }) => version > from);
  if (pending.length === 0) return;
  if (from > 0) beforeMigrate?.(from);
  for (const migration of pending) db.transaction(runStep).immediate(db, migration);
}

function runStep(db: Database, { version, up }: Migration): void {
  up(db);
  if ((db.pragma('foreign_key_check') as unknown[]).length > 0) {
    throw new Error(`Migration ${version} violates foreign keys`);
  }
  db.pragma(`user_version = ${version}`);
}
