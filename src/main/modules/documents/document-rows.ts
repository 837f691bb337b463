/*
 * Reads whole document records, joined with the names and colours of what they refer to. One query
 * takes a list of ids and keeps their order, the other takes a single id and adds the notes. Both
 * share the same joins and columns, so a record has the same shape wherever it is read.
 */
import type { DocumentRecord, DocumentWithNotes } from '../../../shared/records/documents';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';

/**
 * The left joins keep documents that lack a type, a task or a template. The deleted_at tests of
 * task and template stand in the ON clause because in WHERE they would drop the whole document.
 */
const DOCUMENT_JOINS = `documents AS d
  JOIN workspaces AS w ON w.id = d.workspace_id
  LEFT JOIN document_statuses AS named ON named.id = d.custom_status_id
  LEFT JOIN document_types AS type ON type.id = d.type_id
  LEFT JOIN tasks AS task ON task.id = d.task_id AND task.deleted_at IS NULL
  LEFT JOIN generated_documents AS made ON made.document_id = d.id
  LEFT JOIN document_templates AS template ON template.id = made.template_id AND template.deleted_at IS NULL`;

/**
 * Usable only inside a query that calls the document d.
 */
const FILES = 'document_files AS file WHERE file.document_id = d.id AND file.deleted_at IS NULL';

/**
 * The task id is taken from the joined task and not from the document, so a deleted task reads as
 * null in id and title alike. Files created at the same moment are told apart by rowid, the latest
 * row winning.
 */
const DOCUMENT_COLUMNS = `
  d.id, d.workspace_id AS workspaceId, d.type_id AS typeId, d.status, d.custom_status_id AS customStatusId,
  d.title, d.number, d.people, d.location, d.document_date AS documentDate, d.submitted_on AS submittedOn,
  d.completed_on AS completedOn, d.expires_on AS expiresOn, d.created_at AS createdAt, d.updated_at AS updatedAt,
  named.name AS customStatusName, named.color AS customStatusColor, type.name AS typeName, type.color AS typeColor,
  w.name AS workspaceName, w.color AS workspaceColor, task.id AS taskId, task.title AS taskTitle,
  made.template_id AS templateId, template.id IS NOT NULL AS canRemake,
  (SELECT count(*) FROM ${FILES}) AS fileCount,
  (SELECT file.file_name FROM ${FILES} ORDER BY file.created_at DESC, file.rowid DESC LIMIT 1) AS fileName`;

/**
 * The key of json_each is the index in the array, which restores the order asked for. CROSS JOIN
 * makes SQLite start from the ids instead of walking through all documents. Deletion is not tested
 * here: the ids must come from a query that did.
 */
const READ_SQL = `
SELECT ${DOCUMENT_COLUMNS} FROM json_each(?) AS page CROSS JOIN ${DOCUMENT_JOINS}
WHERE d.id = page.value ORDER BY page.key`;

const FIND_SQL = `
SELECT ${DOCUMENT_COLUMNS}, d.notes FROM ${DOCUMENT_JOINS}
WHERE d.id = ? AND d.deleted_at IS NULL AND w.deleted_at IS NULL`;

/** The documents of these ids in this order. Lists choose their page of ids first and read only those in full. */
export function readDocuments(db: Database, ids: readonly string[]): DocumentRecord[] {
  // All ids travel as one JSON parameter, so one statement serves pages of any length; an empty
  // array gives no rows.
  return prepared<DocumentRecord>(db, READ_SQL).all(JSON.stringify(ids));
}

/** A live document of a live workspace, archived or not. */
export function findDocument(db: Database, id: string): DocumentWithNotes | undefined {
  return prepared<DocumentWithNotes>(db, FIND_SQL).get(id);
}
