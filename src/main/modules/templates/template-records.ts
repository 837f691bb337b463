/*
 * Reads templates from the database and writes the changes that do not touch their files. A row
 * from the shared query has its JSON columns parsed, then its choice lists and document types are
 * brought up to date, and the result is the record that the other template code works with. Stored
 * JSON that does not parse gives empty values, so one damaged row cannot stop a whole list.
 * Changes check the template and what it names in the same transaction that writes them. Removal
 * only marks the row, which is what makes a later return possible.
 */
import { notFound } from '@qor/core/errors';
import { readySheets } from '@qor/core/field-checks';
import {
  isSheetAdded,
  type SheetSettings,
  sheetSetting,
  sheetSettingsSchema,
} from '@qor/core/sheet-settings';
import { parseJson } from '@qor/core/stored-record';
import { fieldsSchema, type TemplateField, withChoiceLists } from '@qor/core/template-fields';
import type { WarningCode } from '@qor/office/page-model';
import type { TemplateDetails, TemplateListItem, TemplateRecord } from '../../../shared/records/templates';
import type { Database } from '../../database/connection';
import {
  type AuditedRecord,
  camelRow,
  requireRecord,
  softDelete,
  updateRecord,
} from '../../database/records';
import { prepared } from '../../database/statements';
import { requireOwned } from '../workspaces/owned-records';
import { loadEngine, type Payload, type TemplateContext } from './template-context';

/**
 * Templates after the first 500 by name are left out of a list, without a sign that there are
 * more.
 */
const LIST_LIMIT = 500;

/**
 * Ends inside its WHERE clause, so that callers can add conditions with AND. The inner join hides
 * the templates of a removed workspace. The left join keeps a template whose type was removed, and
 * since `typeId` is read from the joined type, it is null then. Documents that were removed are
 * not counted.
 */
const SELECT_SQL = `
SELECT template.id, template.workspace_id AS workspaceId, type.id AS typeId, template.name,
  template.source_kind AS sourceKind, template.format, template.workbook_file_id AS workbookFileId,
  template.fields, template.warnings, template.sheet_settings AS sheetSettings, template.is_active AS isActive,
  template.version, template.created_at AS createdAt, template.updated_at AS updatedAt,
  type.name AS typeName, type.color AS typeColor,
  (SELECT count(*) FROM generated_documents AS made JOIN documents AS document ON document.id = made.document_id
   WHERE made.template_id = template.id AND document.deleted_at IS NULL) AS documentCount
FROM document_templates AS template
JOIN workspaces AS workspace ON workspace.id = template.workspace_id AND workspace.deleted_at IS NULL
LEFT JOIN document_types AS type ON type.id = template.type_id AND type.deleted_at IS NULL
WHERE template.deleted_at IS NULL`;

type JsonColumn = 'fields' | 'warnings' | 'sheetSettings';
/**
 * The row as SQLite gives it: JSON as text and `isActive` as a number. `recordOf` turns it into a
 * record.
 */
type TemplateRow = Omit<TemplateRecord, JsonColumn | 'isActive'> &
  Record<JsonColumn, string> & { isActive: number };

interface TemplateFileRow extends AuditedRecord {
  templateId: string;
  /** A "workbook" is a version of the template's file, also of a Word one. */
  role: 'workbook' | 'source';
  fileName: string;
  /** The template's fields when the file stopped being its current one. */
  fields: string | null;
}

/**
 * Finds nothing for a template that was removed or whose workspace was, just as for an unknown id.
 * The columns are still unparsed.
 */
export function findTemplateRow(db: Database, id: string): TemplateRow | undefined {
  return prepared<TemplateRow>(db, `${SELECT_SQL} AND template.id = ?`).get(id);
}

export function requireTemplate(context: TemplateContext, id: string): TemplateRecord {
  const row = findTemplateRow(context.db, id);
  if (!row) throw notFound('template');
  return refreshed(context, recordOf(row));
}

export function listTemplates(context: TemplateContext, workspaceId: string): TemplateListItem[] {
  // The id decides between equal names, so that the order, and what the limit cuts off, stays the
  // same from call to call.
  const sql = `${SELECT_SQL} AND template.workspace_id = ? ORDER BY template.name, template.id LIMIT ${LIST_LIMIT}`;
  return prepared<TemplateRow>(context.db, sql)
    .all(workspaceId)
    .map((row) => {
      const template = refreshed(context, recordOf(row));
      // A list carries the number of fields instead of the fields. Whether the template is ready
      // is worked out from the full record.
      const { fields, ...item } = template;
      return { ...item, fieldCount: fields.length, isReady: isReady(template) };
    });
}

/**
 * A template names choice lists and document types that change without it. It is read with the items that the
 * lists have now, and without the types that are gone, which no later save would accept.
 */
export function refreshed({ db, choiceLists }: TemplateContext, template: TemplateRecord): TemplateRecord {
  const { workspaceId, fields, sheetSettings, typeId } = template;
  // The lists of the workspace are read only if a field names one, which spares a query for the
  // other templates in a list.
  const usesLists = fields.some(({ listId }) => listId !== null);
  const settings = Object.entries(sheetSettings).map(([sheet, setting]) => [
    sheet,
    { ...setting, typeId: liveType(db, setting.typeId) },
  ]);
  // A new record, and nothing is written: the stored columns keep the old ids until a save
  // replaces them.
  return {
    ...template,
    typeId: liveType(db, typeId),
    fields: usesLists ? withChoiceLists(fields, choiceLists.listForFields(workspaceId)) : fields,
    sheetSettings: Object.fromEntries(settings),
  };
}

/** The template with what its file says about it. */
export async function describeTemplate(
  context: TemplateContext,
  template: TemplateRecord,
  bytes: Uint8Array,
): Promise<TemplateDetails> {
  const { FORMATS } = await loadEngine();
  // `bytes` has to be the template's current file, because its format chooses the reader and its
  // fields are checked against the sheets found there.
  const { sheets, problems, formsOf } = FORMATS[template.format].inspect(bytes, template.fields);
  // `hasOriginal` asks for the format first: a Word template answers false even if a source
  // document is stored for it.
  return {
    ...template,
    isReady: isReady(template),
    sheets: sheets.map((name) => {
      const forms = formsOf(name);
      // A sheet that is among its own forms is used in any case. For the others the settings
      // decide, together with whether the sheet has forms at all.
      const isUsed = forms.includes(name) || isSheetAdded(template.sheetSettings, name, forms.length > 0);
      return { name, forms, ...sheetSetting(template.sheetSettings, name, isUsed) };
    }),
    problems,
    hasOriginal: template.format === 'xlsx' && findSource(context.db, template.id) !== null,
    profile: context.account.get().profile,
    fileName: requireFile(context.db, template.workbookFileId).fileName,
  };
}

/**
 * Writes the given changes alone, whereas fields and settings are replaced as a whole. The files
 * of the template are not touched.
 */
export function updateTemplate(context: TemplateContext, { id, ...changes }: Payload<'update'>): void {
  const { db, now } = context;
  const { typeId, fields, sheetSettings } = changes;
  // The checks and the write share a transaction: a type that is refused throws before anything is
  // written, and no other change comes between.
  db.transaction(() => {
    const { workspaceId } = requireTemplate(context, id);
    // Collects the type of the template and those of its sheets. Null clears a type and undefined
    // leaves it out, so neither is looked up.
    for (const named of [typeId, ...Object.values(sheetSettings ?? {}).map((setting) => setting.typeId)]) {
      if (named) requireOwned(db, 'document_types', named, workspaceId);
    }
    // A part that was left out stays undefined and does not become JSON. An empty list is not the
    // same: `[]` is truthy and is stored, which removes all fields.
    const columns = {
      ...changes,
      fields: fields && JSON.stringify(fields),
      sheetSettings: sheetSettings && JSON.stringify(sheetSettings),
    };
    updateRecord(db, 'document_templates', id, columns, now());
  })();
}

/** Its files stay, for it can come back, and so do the documents made from it. */
export function removeTemplate(context: TemplateContext, id: string): void {
  // Throws for a template that is already gone, before the row or its draft is touched.
  requireTemplate(context, id);
  softDelete(context.db, 'document_templates', id, context.now());
  // Unsaved design work is given up here, so a template that comes back has its saved state.
  context.drafts.discard(id);
}

export function restoreTemplate({ db, now }: TemplateContext, id: string): void {
  db.transaction(() => {
    // Cannot go through `requireTemplate`, which sees no removed rows. `pluck` makes `get` answer
    // the bare id instead of a row.
    const workspaceId = prepared<string>(
      db,
      'SELECT workspace_id FROM document_templates WHERE id = ? AND deleted_at IS NOT NULL',
    )
      .pluck()
      .get(id);
    if (!workspaceId) throw notFound('template');
    // Without a living workspace the template would come back to a place where the shared query
    // still hides it.
    requireRecord(db, 'workspaces', workspaceId);
    // The version goes up here as well, since this statement does not pass through `updateRecord`.
    prepared(
      db,
      'UPDATE document_templates SET deleted_at = NULL, updated_at = ?, version = version + 1 WHERE id = ?',
    ).run(now(), id);
  })();
}

export function requireFile(db: Database, fileId: string): TemplateFileRow {
  return requireRecord<TemplateFileRow>(db, 'template_files', fileId);
}

/** The Word document that a template was converted from. */
export function findSource(db: Database, templateId: string): TemplateFileRow | null {
  // Takes the newest source document. Rows written at the same moment are told apart by `rowid`,
  // where the later one wins.
  const row = prepared<object>(
    db,
    `SELECT * FROM template_files WHERE template_id = ? AND role = 'source' AND deleted_at IS NULL
     ORDER BY created_at DESC, rowid DESC LIMIT 1`,
  ).get(templateId);
  // Callers compare the answer with null, so a template without a source must not give undefined.
  return camelRow<TemplateFileRow>(row);
}

/**
 * All or nothing: a single field that does not fit the schema leaves the template with none. The
 * fields kept with an earlier file are read this way too.
 */
export function storedFields(json: string): TemplateField[] {
  return fieldsSchema.safeParse(parseJson(json)).data ?? [];
}

function storedSettings(json: string): SheetSettings {
  return sheetSettingsSchema.safeParse(parseJson(json)).data ?? {};
}

/**
 * Checks that there is a list, not what is in it: a stored `7` gives an empty list, while unknown
 * codes pass through.
 */
function storedWarnings(json: string): WarningCode[] {
  const warnings = parseJson(json);
  return Array.isArray(warnings) ? warnings : [];
}

function recordOf(row: TemplateRow): TemplateRecord {
  return {
    ...row,
    fields: storedFields(row.fields),
    warnings: storedWarnings(row.warnings),
    sheetSettings: storedSettings(row.sheetSettings),
    isActive: row.isActive === 1,
  };
}

/**
 * Null for a type that was removed and for an id that names none, so the caller need not tell them
 * apart. A null id costs no query.
 */
function liveType(db: Database, typeId: string | null): string | null {
  const sql = 'SELECT 1 FROM document_types WHERE id = ? AND deleted_at IS NULL';
  return typeId !== null && prepared(db, sql).get(typeId) ? typeId : null;
}

/**
 * Ready means that at least one sheet is, judged by fields and settings and without opening the
 * file.
 */
function isReady({ fields, sheetSettings }: TemplateRecord): boolean {
  return readySheets(fields, sheetSettings).length > 0;
}
