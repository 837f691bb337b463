/*
 * Fills a saved template with entered values, either as pages to preview or as a file that is
 * stored with its document. Both ways pick the fields of the chosen sheets, gather what patterns
 * may use, turn the values into items and pass them to the engine for the format. The preview
 * leaves out what is unfinished, while a real document is refused for unfinished fields, wrong
 * values or places that cannot be filled. The slow work comes before the database transaction,
 * which then files the result and the entered values together. Those stored values let the
 * document be opened and made again later.
 */
import type { Profile } from '@qor/core/account';
import { parseDateKey } from '@qor/core/dates';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { fieldProblem } from '@qor/core/field-checks';
import { fileNameFromTitle } from '@qor/core/file-names';
import { isSheetAdded, sheetSetting } from '@qor/core/sheet-settings';
import { sourceContext } from '@qor/core/source-context';
import type { FieldValues, TemplateField } from '@qor/core/template-fields';
import { type FillItem, previewDocument, resolveDocument } from '@qor/core/template-values';
import type { FileWarnings, RenderedPages } from '@qor/office/page-model';
import type { EnteredDocument, GeneratedDocument, TemplateRecord } from '../../../shared/records/templates';
import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';
import { loadEngine, type Payload, type TemplateContext } from './template-context';
import { requireTemplate } from './template-records';

/** Documents made from templates. It is always the saved file that is filled, never a draft. */

type GenerationInput = Payload<'render'>;

/**
 * What patterns take from the profile. A document keeps it beside what was entered: on the next computer that makes
 * it again, the profile may be empty. It has ids like those of fields, as older builds refuse all others.
 */
const AUTHOR_IDS = {
  displayName: 'a9457063-6473-4c85-99d7-d31a2db4f6d3',
  jobTitle: 'ddfe76c3-87c5-42e4-96e9-85508000d30e',
  department: '1aa08f9b-2874-430e-87c2-20c8ecd32585',
  organization: 'e479cf24-5d1b-49da-8d1a-b81b706408a9',
} as const;
const AUTHOR = Object.keys(AUTHOR_IDS) as (keyof typeof AUTHOR_IDS)[];

/**
 * All that is worked out before anything is written. The order of `columns` must match the
 * placeholders for field_values, extra_rows and sheets in both the INSERT and the UPDATE, as the
 * tuple is spread into them.
 */
interface MadeFile {
  fileName: string;
  bytes: Uint8Array;
  found: FileWarnings;
  /** What was entered, as it is stored. */
  columns: [fieldValues: string, extraRows: string, sheets: string | null];
}

/** The document as it would be made. Unfinished fields stay unfilled, and half-typed values show as typed. */
export async function render(context: TemplateContext, input: GenerationInput): Promise<RenderedPages> {
  const template = requireTemplate(context, input.id);
  // Problems are judged against all fields of the template, also those on sheets that are not
  // chosen. As `fill` gets no fields to check here, a field without a place in the file does not
  // stop the preview.
  const fields = fieldsOn(template, input.sheets).filter((field) => !fieldProblem(field, template.fields));
  const items = previewDocument(fields, input, sourcesOf(context, input, input.documentId));
  return (await fill(context, template, items, input)).render();
}

/** The document, its file and what was entered are filed in one transaction, or not at all. */
export async function generate(
  context: TemplateContext,
  input: Payload<'generate'>,
): Promise<GeneratedDocument> {
  const { db, now, fileStore, documents, documentFiles } = context;
  const template = requireTemplate(context, input.id);
  // Only new documents need a template in use; `regenerate` leaves this out, so older documents
  // can still be made again.
  if (!template.isActive) throw new DomainError(ErrorCode.INVALID_STATE, 'The template is not in use');
  const { fileName, bytes, found, columns } = await makeFile(context, template, input);
  return fileStore.addContent(
    fileName,
    bytes,
    db.transaction((file) => {
      // Making the file awaits, and the template may be changed or removed meanwhile. It is read
      // again so that the document is not filed under a template that has gone.
      const current = requireTemplate(context, input.id);
      const { id: documentId } = documents.create({
        ...documentFields(input),
        workspaceId: current.workspaceId,
        typeId: documentTypeOf(current, input.sheets),
        taskId: input.taskId,
      });
      documentFiles.register(documentId, file);
      prepared(
        db,
        `INSERT INTO generated_documents
           (document_id, template_id, template_version, field_values, extra_rows, sheets, file_id, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      ).run(documentId, current.id, current.version, ...columns, file.id, now());
      return { documentId, fileId: file.id, found };
    }),
  );
}

/** The earlier file goes only once the new one is in place. Files that were added by hand stay. */
export async function regenerate(
  context: TemplateContext,
  input: Payload<'regenerate'>,
): Promise<GeneratedDocument> {
  const { db, fileStore, documents, documentFiles } = context;
  const { id, documentId } = input;
  // This also refuses a document that was not made from a template, as `entered` then gives null.
  // It stands before `makeFile`, so no work is done for nothing.
  if (entered(db, documentId)?.templateId !== id) {
    throw new DomainError(ErrorCode.NOT_FOUND, 'The document was not made from this template');
  }
  const { fileName, bytes, found, columns } = await makeFile(
    context,
    requireTemplate(context, id),
    input,
    documentId,
  );
  const { fileId, earlier } = await fileStore.addContent(
    fileName,
    bytes,
    db.transaction((file) => {
      // The earlier file has to be found before the row points to the new one, because the mark
      // `isMade` then passes to the new file.
      const earlier = documentFiles.list({ documentId }).findLast(({ isMade }) => isMade);
      const { version } = requireTemplate(context, id);
      documents.update({ id: documentId, ...documentFields(input) });
      documentFiles.register(documentId, file);
      // The row is changed in place, so its template and its time of creation stay. A second row
      // would leave `entered` with two answers for one document.
      prepared(
        db,
        `UPDATE generated_documents SET template_version = ?, field_values = ?, extra_rows = ?, sheets = ?, file_id = ?
         WHERE document_id = ?`,
      ).run(version, ...columns, file.id, documentId);
      return { fileId: file.id, earlier };
    }),
  );
  // The removal waits until the transaction is through, so a failure before that leaves the
  // document with its earlier file. There may be no earlier file to remove, for instance when none
  // is marked as made.
  if (earlier && !input.keepsFile) await documentFiles.remove(earlier);
  return { documentId, fileId, found };
}

/**
 * Gives null for a document that was not made from a template. `sheets` is null when no choice of
 * sheets was made, which differs from an empty list.
 */
export function entered(db: Database, documentId: string): EnteredDocument | null {
  const row = prepared<{ templateId: string; fieldValues: string; extraRows: string; sheets: string | null }>(
    db,
    `SELECT template_id AS templateId, field_values AS fieldValues, extra_rows AS extraRows, sheets
     FROM generated_documents WHERE document_id = ?`,
  ).get(documentId);
  if (!row) return null;
  const values = JSON.parse(row.fieldValues);
  // The author is stored among the values under ids that belong to no field. They are taken out so
  // that callers get only what was typed.
  for (const name of AUTHOR) delete values[AUTHOR_IDS[name]];
  return {
    templateId: row.templateId,
    values,
    extraRows: JSON.parse(row.extraRows),
    sheets: row.sheets === null ? null : JSON.parse(row.sheets),
  };
}

/**
 * Writes nothing, so it can fail without leaving anything to undo. Unfinished fields are refused
 * first, then wrong values, and last the places in the file. `earlierId` is given when a document
 * is made again, so that its stored author can be used.
 */
async function makeFile(
  context: TemplateContext,
  template: TemplateRecord,
  input: GenerationInput,
  earlierId?: string,
): Promise<MadeFile> {
  const fields = fieldsOn(template, input.sheets);
  // A choice of sheets that have no fields ends here too, since it would give a document with
  // nothing filled in.
  if (fields.length === 0 || fields.some((field) => fieldProblem(field, template.fields))) {
    throw new DomainError(ErrorCode.INVALID_STATE, 'The template has unfinished fields');
  }
  const sources = sourcesOf(context, input, earlierId);
  const { items, invalid, invalidRows } = resolveDocument(fields, input, sources);
  // The set names a field once however often it is wrong. A bad amount in the first row and in two
  // extra rows gives one id, not three.
  const wrong = new Set([...invalid, ...invalidRows.flat()]);
  if (wrong.size > 0) {
    throw new DomainError(ErrorCode.TEMPLATE_VALUES, 'Some values are missing or wrong', {
      fields: [...wrong],
    });
  }
  const { bytes, found } = await fill(context, template, items, input, fields);
  const ids = new Set(fields.map(({ id }) => id));
  // Values for fields on sheets that were not chosen are dropped, so they are neither stored nor
  // handed back later. The author ids belong to no field and would be dropped as well, which is
  // why they are added after this filter.
  const used = (values: FieldValues) =>
    Object.fromEntries(Object.entries(values).filter(([id]) => ids.has(id)));
  return {
    fileName: fileNameFromTitle(input.title, `.${template.format}`),
    bytes,
    found,
    columns: [
      JSON.stringify({ ...used(input.values), ...authorOf(sources) }),
      JSON.stringify(input.extraRows.map(used)),
      input.sheets ? JSON.stringify(input.sheets) : null,
    ],
  };
}

/** `checked` are the fields for which the file must still have a place of their own. */
async function fill(
  { fileStore, metrics, now }: TemplateContext,
  { format, workbookFileId, fields, sheetSettings }: TemplateRecord,
  items: readonly FillItem[],
  { sheets, documentDate }: GenerationInput,
  checked: readonly TemplateField[] = [],
) {
  const { FORMATS } = await loadEngine();
  const bytes = await fileStore.read(workbookFileId);
  // The places are looked for in the bytes that are about to be filled, as a field can be complete
  // in the record and still have no place in the file. Without checked fields nothing is refused.
  const { problems } = FORMATS[format].inspect(bytes, checked);
  const refused = checked.find(({ id }) => problems[id]);
  if (refused) {
    const details = { fieldId: refused.id, cell: refused.cell, reason: problems[refused.id] };
    throw new DomainError(ErrorCode.TEMPLATE_CELL, 'The template has places that cannot be filled', details);
  }
  // The date of the document has a day but no time, so it takes the time of day from the clock. A
  // document dated 2026-03-05 and made at 14:30:20 gets 5 March, 14:30:20, whatever today's date
  // is.
  const [made, date] = [new Date(now()), parseDateKey(documentDate)];
  date.setHours(made.getHours(), made.getMinutes(), made.getSeconds());
  return FORMATS[format].fill(bytes, items, {
    metrics: metrics(),
    now: made,
    date,
    ...(sheets && {
      sheets: {
        chosen: sheets,
        forms: new Set(fields.map(({ sheet }) => sheet)),
        // `forms` holds the sheets with fields from the whole template, not just the chosen ones.
        // For a sheet that is not a form, the settings decide, together with whether it shows
        // entered values.
        isAdded: (sheet, showsValues) => isSheetAdded(sheetSettings, sheet, showsValues),
      },
    }),
  });
}

/**
 * A Word template has no sheets, so a choice of them is ignored there. Without a choice all fields
 * count, but an empty list leaves a workbook with none, and `makeFile` then refuses it.
 */
function fieldsOn({ format, fields }: TemplateRecord, sheets: string[] | undefined): TemplateField[] {
  return format === 'xlsx' && sheets ? fields.filter(({ sheet }) => sheets.includes(sheet)) : fields;
}

/** Where the profile says nothing, a document that is made again goes on saying what it said. */
function sourcesOf(
  { db, account, now }: TemplateContext,
  { title, number = '', documentDate }: GenerationInput,
  earlierId = '',
) {
  const sql = 'SELECT field_values FROM generated_documents WHERE document_id = ?';
  const earlier = JSON.parse(prepared<string>(db, sql).pluck().get(earlierId) ?? '{}');
  const own = account.get().profile;
  // Each part is decided by itself: a new job title in the profile is used even when the name
  // still has to come from the earlier document. An empty text counts as saying nothing, hence
  // `||` and not `??`.
  const said = (name: (typeof AUTHOR)[number]) => own[name] || earlier[AUTHOR_IDS[name]] || '';
  const profile = { ...own, ...Object.fromEntries(AUTHOR.map((name) => [name, said(name)])) };
  return sourceContext({ profile, title, number, documentDate }, new Date(now()));
}

/**
 * Takes the profile after the stored author has been merged in. Making a document again therefore
 * writes the old name back, and it is still there the next time. Empty parts are left out.
 */
const authorOf = (profile: Pick<Profile, (typeof AUTHOR)[number]>) =>
  Object.fromEntries(AUTHOR.filter((name) => profile[name]).map((name) => [AUTHOR_IDS[name], profile[name]]));

/**
 * Holds what may change when a document is made again. Workspace, type and task are set by
 * `generate` alone, so they stay as they were. A missing number becomes an empty one, while a
 * missing status is passed on as undefined.
 */
function documentFields({ title, number = '', documentDate, status, customStatusId }: Payload<'generate'>) {
  return { title, number, documentDate, status, customStatusId };
}

/**
 * The first chosen sheet that has a type decides, in the order of the choice. If the first of two
 * sheets has none, the type of the second is used; if neither has one, or no sheets were chosen,
 * that of the template.
 */
function documentTypeOf({ sheetSettings, typeId }: TemplateRecord, sheets: string[] = []): string | null {
  return sheets.map((sheet) => sheetSetting(sheetSettings, sheet).typeId).find(Boolean) ?? typeId;
}
