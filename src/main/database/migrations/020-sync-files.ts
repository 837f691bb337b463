/*
 * Brings templates, attachments and the files of documents into the change log that step 19
 * created. Existing rows are entered and numbered before the triggers go on.
 */
import { backfill, type CaptureTable, changeTriggers, numberBackfill } from '../sync-triggers';
import type { Migration } from './migration';

/**
 * generated_documents has neither an id nor updated_at, so it names document_id as its key and
 * created_at as its time. Report templates belong to no workspace at this step.
 */
const TABLES: readonly CaptureTable[] = [
  { name: 'document_templates', workspace: { column: 'workspace_id' } },
  { name: 'template_files', workspace: { parent: 'document_templates', by: 'template_id' } },
  { name: 'attachments', workspace: { parent: 'tasks', by: 'task_id' } },
  { name: 'document_files', workspace: { parent: 'documents', by: 'document_id' } },
  {
    name: 'generated_documents',
    key: 'document_id',
    workspace: { parent: 'documents', by: 'document_id' },
    time: 'created_at',
  },
  { name: 'report_templates', workspace: null },
  { name: 'report_template_files', workspace: null },
];

export const syncFiles: Migration = {
  version: 20,
  up(db) {
    db.exec(TABLES.map(backfill).join('') + numberBackfill + TABLES.map(changeTriggers).join(''));
  },
};
