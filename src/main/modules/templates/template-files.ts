import { randomUUID } from 'node:crypto';
import { titleFromFileName } from '@qor/core/documents';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { isPlaceTaken } from '@qor/core/field-checks';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { fieldsFromPlaceholders, type PlaceholderPlace } from '@qor/core/placeholders';
import { NEW_SHEET_SETTINGS, type SheetSettings } from '@qor/core/sheet-settings';
import { fieldsSchema, MAX_FIELDS, type TemplateField } from '@qor/core/template-fields';
import { cutText } from '@qor/core/text';
import type {
  ConvertedTemplate,
  TemplateImport,
  TemplateImportResult,
  TemplateRecord,
} from '../../../shared/records/templates';
import { fileErrorCode, isDiskFull } from '../../base/file-errors';
import { type Fields, insertRecord, requireRecord, updateRecord } from '../../database/records';
import { sanitizeFileName } from '../../files/file-names';
import { readChosenFile } from './file-versions';
import { loadEngine, type Payload, type TemplateContext } from './template-context';
import type { FileTraits } from './template-engine';
import { findSource, requireFile, requireTemplate, storedFields } from './template-records';

/** How files become templates, and how a template goes on to another file or back to an earlier one. */

const COPY_SUFFIX = ' (bản sao)';

interface NamedFile {
  fileName: string;
  bytes: Uint8Array;
}

/** A file that was read and found fit to be a template. */
interface PreparedFile extends NamedFile, FileTraits {
  /** The Word document that it was converted from. */
  original?: NamedFile | undefined;
}

interface NewTemplate {
  workspaceId: string;
  typeId: string | null;
  name: string;
  sheetSettings?: SheetSettings;
  /** Made from the placeholders of the file when they are left out. */
  fields?: TemplateField[];
}

interface OfferedFile {
  fileName: string;
  read(): Uint8Array | Promise<Uint8Array>;
}

export const readTemplateFile = (path: string) =>
  readChosenFile(path, 'The document is too large for a template');

/** A file that cannot be used gets its reason, and the others go on. */
export async function importFiles(
  context: TemplateContext,
  workspaceId: string,
  files: readonly OfferedFile[],
): Promise<TemplateImport> {
  requireRecord(context.db, 'workspaces', workspaceId);
  const results: TemplateImportResult[] = [];
  for (const file of files) {
    const fileName = sanitizeFileName(file.fileName);
    try {
      const prepared = await prepare(context, { fileName, bytes: await file.read() });
      const name = cutText(titleFromFileName(fileName), MAX_NAME_LENGTH);
      const created = await createTemplate(context, prepared, { workspaceId, typeId: null, name });
      const { format, missingFonts } = prepared;
      results.push({ fileName, format, ...created, missingFonts });
    } catch (error) {
      if (error instanceof DomainError) results.push({ fileName, error: error.code });
      // The files before it are in: whoever is told only to make room and try again would have them twice.
      else if (isDiskFull(error)) results.push({ fileName, error: ErrorCode.DISK_FULL });
      else if (fileErrorCode(error) === null) throw error;
      else results.push({ fileName, error: ErrorCode.FILE_UNREADABLE });
    }
  }
  return { results };
}

/** The copy shares no file with the template, so that either can go on alone. */
export async function duplicate(context: TemplateContext, { id, name }: Payload<'duplicate'>) {
  const template = requireTemplate(context, id);
  const { sourceKind, format, warnings, fields, sheetSettings } = template;
  const source = findSource(context.db, id);
  const prepared: PreparedFile = {
    ...(await readStored(context, template.workbookFileId)),
    ...{ sourceKind, format, warnings, missingFonts: [] },
    original: source ? await readStored(context, source.id) : undefined,
  };
  const values = { ...derivedFrom(template, COPY_SUFFIX), ...(name && { name }), fields, sheetSettings };
  return { id: (await createTemplate(context, prepared, values)).id };
}

/** Makes an Excel template of a Word one, which stays as it is. */
export async function convert(context: TemplateContext, { id, wordMode }: Payload<'convert'>) {
  const template = requireTemplate(context, id);
  if (template.format !== 'docx') {
    throw new DomainError(ErrorCode.INVALID_STATE, 'Only Word templates can be converted');
  }
  const original = await readStored(context, template.workbookFileId);
  const { convertToWorkbook } = await loadEngine();
  const workbook = convertToWorkbook(original.bytes, wordMode, context.metrics());
  const prepared = { ...workbook, fileName: `${titleFromFileName(original.fileName)}.xlsx`, original };
  const created = await createTemplate(context, prepared, derivedFrom(template, ' (Excel)'));
  return laidOut(created.id, prepared);
}

/** Makes a Word template of the document that an Excel one was converted from. */
export async function useOriginal(context: TemplateContext, id: string) {
  const template = requireTemplate(context, id);
  const source = findSource(context.db, id);
  if (!source) throw new DomainError(ErrorCode.NOT_FOUND, 'There is no original');
  const prepared = await prepare(context, await readStored(context, source.id));
  const created = await createTemplate(context, prepared, derivedFrom(template, ' (Word)'));
  return laidOut(created.id, prepared);
}

/** The fields go along to where their places are in the new file, and its new marks become fields. */
export async function replaceFile(context: TemplateContext, id: string, path: string) {
  const { workbookFileId } = requireTemplate(context, id);
  const chosen = { fileName: sanitizeFileName(path), bytes: await readTemplateFile(path) };
  const prepared = await prepare(context, chosen);
  // A damaged file can be replaced as well, and then tells nothing of its places.
  const earlier = await readStored(context, workbookFileId).catch(() => prepared);
  const { followFields, findPlaceholders } = await loadEngine();
  await storeFile(context, prepared, 'workbook', (fileId) => {
    const template = requireTemplate(context, id);
    const { fields, newMarks, sheets } =
      template.format === prepared.format
        ? followFields(earlier.bytes, prepared.bytes, template.fields)
        : { fields: [], newMarks: findPlaceholders(prepared.bytes), sheets: new Map<string, string>() };
    const settings = Object.entries(template.sheetSettings).map(([sheet, setting]) => [
      sheets.get(sheet) ?? sheet,
      setting,
    ]);
    switchFile(context, template, fileId, {
      ...traitColumns(prepared),
      fields: JSON.stringify(withMarks(fields, newMarks)),
      sheetSettings: JSON.stringify(Object.fromEntries(settings)),
    });
    return id;
  });
  context.drafts.discard(id);
  return laidOut(id, prepared);
}

/** An earlier file comes back with its own fields and its own format. */
export async function restoreVersion(context: TemplateContext, { id, fileId }: Payload<'restoreVersion'>) {
  const { db, drafts } = context;
  const { templateId, role } = requireFile(db, fileId);
  requireTemplate(context, id);
  if (templateId !== id || role !== 'workbook') {
    throw new DomainError(ErrorCode.VALIDATION, 'The file belongs to another template');
  }
  const restored = await prepare(context, await readStored(context, fileId));
  db.transaction(() => {
    const template = requireTemplate(context, id);
    // What the row of the current file holds is older than the template's own fields.
    const kept = fileId === template.workbookFileId ? null : requireFile(db, fileId).fields;
    const fields = JSON.stringify(kept === null ? template.fields : storedFields(kept));
    switchFile(context, template, fileId, { ...traitColumns(traitsIn(context, template, restored)), fields });
  })();
  drafts.discard(id);
}

/**
 * Stores a file of a template. `register` runs first in the transaction that writes the file's row, and answers the
 * id of the template.
 */
export function storeFile(
  { db, now, fileStore }: TemplateContext,
  { fileName, bytes }: NamedFile,
  role: 'workbook' | 'source',
  register: (fileId: string) => string,
): Promise<string> {
  return fileStore.addContent(
    fileName,
    bytes,
    db.transaction((file) => {
      const templateId = register(file.id);
      insertRecord(db, 'template_files', { ...file, templateId, role }, now());
      return templateId;
    }),
  );
}

/** The file that stops being current takes the template's fields along, for the day when it is restored. */
export function switchFile(
  { db, now }: TemplateContext,
  template: TemplateRecord,
  workbookFileId: string,
  changes: Fields = {},
): void {
  updateRecord(
    db,
    'template_files',
    template.workbookFileId,
    { fields: JSON.stringify(template.fields) },
    now(),
  );
  updateRecord(db, 'document_templates', template.id, { ...changes, workbookFileId }, now());
}

async function prepare({ metrics }: TemplateContext, file: NamedFile): Promise<PreparedFile> {
  const { readTraits } = await loadEngine();
  return { ...file, ...readTraits(file.bytes, metrics()) };
}

async function createTemplate(context: TemplateContext, prepared: PreparedFile, values: NewTemplate) {
  const { db, now } = context;
  const { findPlaceholders } = await loadEngine();
  const marks = values.fields ? [] : findPlaceholders(prepared.bytes);
  const fields = values.fields ?? markFields(marks);
  const id = await storeFile(context, prepared, 'workbook', (workbookFileId) => {
    const columns = {
      ...values,
      ...traitColumns(prepared),
      workbookFileId,
      fields: JSON.stringify(fields),
      sheetSettings: JSON.stringify(values.sheetSettings ?? NEW_SHEET_SETTINGS),
    };
    return insertRecord(db, 'document_templates', columns, now());
  });
  if (prepared.original) await storeFile(context, prepared.original, 'source', () => id);
  return { id, fieldCount: fields.length, leavesMarks: marks.length > fields.length };
}

/** The fields for marks beside those that the template has, as many as there is room for. */
function markFields(
  marks: readonly PlaceholderPlace[],
  fields: readonly TemplateField[] = [],
): TemplateField[] {
  const isFree = (mark: PlaceholderPlace) =>
    !isPlaceTaken({ ...mark, id: '', placement: 'placeholder' }, fields);
  // Other programs write sheet names that are too long for a field; such a mark stays text.
  return fieldsFromPlaceholders(marks.filter(isFree), randomUUID, fields)
    .flatMap((field) => fieldsSchema.safeParse([field]).data ?? [])
    .slice(0, MAX_FIELDS - fields.length);
}

/** The fields of a template whose file has new marks. One that was copied down makes a list of the field it has. */
export function withMarks(fields: readonly TemplateField[], newMarks: readonly PlaceholderPlace[]) {
  const isListed = ({ sheet, cell, token }: TemplateField) =>
    newMarks.some(
      (mark) => mark.isRepeated && mark.sheet === sheet && mark.cell === cell && mark.token === token,
    );
  return [
    ...fields.map((field) => (isListed(field) ? { ...field, isRepeated: true } : field)),
    ...markFields(newMarks, fields),
  ];
}

/** A workbook does not tell that it was converted from Word, nor what was lost then: its template does. */
function traitsIn({ db }: TemplateContext, template: TemplateRecord, file: FileTraits): FileTraits {
  if (file.format !== 'xlsx' || !findSource(db, template.id)) return file;
  return { ...file, sourceKind: 'word', warnings: template.format === 'xlsx' ? template.warnings : [] };
}

async function readStored({ db, fileStore }: TemplateContext, fileId: string): Promise<NamedFile> {
  return { fileName: requireFile(db, fileId).fileName, bytes: await fileStore.read(fileId) };
}

function derivedFrom({ workspaceId, typeId, name }: TemplateRecord, suffix: string): NewTemplate {
  return { workspaceId, typeId, name: cutText(name, MAX_NAME_LENGTH - suffix.length) + suffix };
}

function traitColumns({ sourceKind, format, warnings }: FileTraits): Fields {
  return { sourceKind, format, warnings: JSON.stringify(warnings) };
}

function laidOut(id: string, { warnings, missingFonts }: FileTraits): ConvertedTemplate {
  return { id, warnings, missingFonts };
}
