/*
 * Keeps report templates: a database row with name and configuration, which points to its current
 * workbook among the stored versions. Changes to a design gather in a draft, and only saving turns
 * them into a row and, if the workbook itself was edited, a new version. Work on a draft runs in
 * turn for each template and starts by reading the template afresh. New files go through one path
 * that stores the content and writes the rows together. The office engine is imported on demand
 * and does the work on the bytes: suggesting fields, finding problems, editing and filling.
 */
import { randomUUID } from 'node:crypto';
import { titleFromFileName } from '@qor/core/documents';
import { DomainError, ErrorCode, notFound } from '@qor/core/errors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { EMPTY_REPORT_CONFIG, type ReportConfig, reportConfigSchema } from '@qor/core/report-files';
import { cutText } from '@qor/core/text';
import { PERSONAL_KIND } from '@qor/core/workspaces';
import type { IpcContract, ValidPayload } from '../../../shared/ipc-contract';
import type {
  AddedReportTemplate,
  ReportTemplateDesign,
  ReportTemplateRecord,
} from '../../../shared/records/report-templates';
import { insertRecord, requireRecord, softDelete, updateRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import { sanitizeFileName } from '../../files/file-names';
import type { StoredFile } from '../../files/file-store';
import { limitedModule } from '../../office/time-limit';
import { listVersions, oldVersions, readChosenFile, removeVersions } from './file-versions';
import type { TemplateDependencies } from './template-context';
import { draftState, progressOf, type TemplateDraft, TemplateDrafts } from './template-drafts';

const LIST_LIMIT = 100;
const FILES = 'report_template_files';
/**
 * Ends inside its WHERE clause, so callers can append further conditions with AND. The joins leave
 * out a template whose workspace was deleted, which is then not found by its id either.
 */
const SELECT_TEMPLATES = `
  SELECT t.id, t.name, t.config, t.file_id AS fileId, t.updated_at AS updatedAt, f.file_name AS fileName,
    w.id AS workspaceId, w.name AS workspaceName, w.kind AS workspaceKind
  FROM report_templates t
  JOIN ${FILES} f ON f.id = t.file_id
  JOIN workspaces w ON w.id = t.workspace_id
  WHERE t.deleted_at IS NULL AND w.deleted_at IS NULL`;

type Payload<Method extends keyof IpcContract['reportTemplates']> = ValidPayload<'reportTemplates', Method>;
type DesignValues = Payload<'keepDesign'>['values'];
type Draft = TemplateDraft<DesignValues>;
/**
 * As it comes from the database, with the configuration still as JSON text. `recordOf` parses it.
 */
type Row = Omit<ReportTemplateRecord, 'config'> & { config: string };
type Dependencies = Pick<TemplateDependencies, 'db' | 'now' | 'fileStore' | 'metrics'>;

interface ById {
  id: string;
}

interface NamedFile {
  fileName: string;
  bytes: Uint8Array;
}

const loadEngine = async () => limitedModule(await import('./report-workbooks'));

/** Drafts and versions know a template by its id and its current file. */
const savedOf = ({ id, fileId }: ReportTemplateRecord) => ({ id, workbookFileId: fileId });

/**
 * Text that cannot be parsed or does not fit the schema counts as an empty configuration, so one
 * damaged row does not keep the whole list from loading.
 */
function readConfig(text: string): ReportConfig {
  try {
    return reportConfigSchema.parse(JSON.parse(text));
  } catch {
    return EMPTY_REPORT_CONFIG;
  }
}

const recordOf = (row: Row): ReportTemplateRecord => ({ ...row, config: readConfig(row.config) });

async function readWorkbook(path: string): Promise<NamedFile> {
  const bytes = await readChosenFile(path, 'The workbook is too large');
  // The description is not used. The call is there to throw on a workbook that cannot be read,
  // before anything is stored.
  (await loadEngine()).describeWorkbook(bytes);
  return { fileName: sanitizeFileName(path), bytes };
}

/** The user's own workbooks with cells that are bound to the figures of a report. The window works the figures out. */
export class ReportTemplateService {
  readonly #parts: Dependencies;
  /**
   * The first function tells whether a template still exists. The second passes each field through
   * a change, such as a move to another row, and leaves the name and the filter alone.
   */
  readonly #drafts = new TemplateDrafts<DesignValues>(
    (id) => this.#find(id) !== undefined,
    ({ config, ...values }, change) => ({
      ...values,
      config: { ...config, fields: config.fields.map(change) },
    }),
  );

  constructor(parts: Dependencies) {
    this.#parts = parts;
  }

  /** Some design would be lost by quitting. */
  get hasUnsaved(): boolean {
    return !this.#drafts.isEmpty;
  }

  list(scope?: Payload<'list'>): ReportTemplateRecord[] {
    // Without a workspace the first parameter is null, and the condition becomes `w.id = w.id`,
    // which holds for every row. The comparison with the personal kind gives 1 or 0, so descending
    // order puts personal workspaces first.
    return prepared<Row>(
      this.#parts.db,
      `${SELECT_TEMPLATES} AND w.id = coalesce(?, w.id)
       ORDER BY w.kind = ? DESC, w.name, t.name, t.id LIMIT ${LIST_LIMIT}`,
    )
      .all(scope?.workspaceId ?? null, PERSONAL_KIND)
      .map(recordOf);
  }

  async add(path: string, { workspaceId }: Payload<'add'>): Promise<AddedReportTemplate> {
    const { db, now } = this.#parts;
    requireRecord(db, 'workspaces', workspaceId);
    const { fileName, bytes: original } = await readWorkbook(path);
    const { fitWideSheets, suggestFields } = await loadEngine();
    // Comes before the suggestions, so the fields are looked for in exactly the bytes that get
    // stored.
    const { bytes, turnedSheets } = fitWideSheets(original, this.#tools());
    const fields = suggestFields(bytes, new Date(now()));
    // A list with a column for steps or for the work above them is a list of steps, so the filter
    // starts with steps only.
    const stepsOnly = fields.some(({ source }) => source === 'task.parent' || source === 'task.step');
    const config = JSON.stringify({ fields, filter: { ...EMPTY_REPORT_CONFIG.filter, stepsOnly } });
    const name = cutText(titleFromFileName(fileName), MAX_NAME_LENGTH);
    // Made up front because the two rows refer to each other: the file's row needs the id of the
    // template, and the template's row the id of the file.
    const id = randomUUID();
    await this.#store(id, { fileName, bytes }, (fileId) =>
      insertRecord(db, 'report_templates', { id, workspaceId, name, config, fileId }, now()),
    );
    return { id, fieldCount: fields.length, turnedSheets };
  }

  /** The fields go along to where their cells are in the new file. */
  async replaceFile({ id }: ById, path: string): Promise<ById> {
    const template = this.#require(id);
    const { name, config, fileId } = template;
    const file = await readWorkbook(path);
    // A damaged file can be replaced as well, and then tells nothing of its places.
    const earlier = await this.#parts.fileStore.read(fileId).catch(() => file.bytes);
    // The fields of the saved configuration are moved, not those of a draft, which is discarded
    // once the new version is stored. If storing fails, the draft is still there.
    const { fields } = (await loadEngine()).followFields(earlier, file.bytes, config.fields);
    await this.#addVersion(template, file, { name, config: { ...config, fields } });
    this.#drafts.discard(id);
    return { id };
  }

  /** For good: its files go with it. */
  async remove({ id }: ById): Promise<void> {
    // Read first, because the template is no longer found after the deletion. The files go last,
    // when nothing in the lists leads to them any more.
    const versions = this.versions({ id });
    softDelete(this.#parts.db, 'report_templates', id, this.#parts.now());
    this.#drafts.discard(id);
    await removeVersions(this.#parts, FILES, versions);
  }

  exportFile(id: string): { fileName: string } {
    return { fileName: this.#require(id).fileName };
  }

  /**
   * Exports the saved file. Edits that are still in a draft are not in it.
   */
  async saveFile(id: string, destination: string): Promise<void> {
    await this.#parts.fileStore.saveAs(this.#require(id).fileId, destination);
  }

  versions({ id }: ById) {
    return listVersions(this.#parts.db, FILES, savedOf(this.#require(id)));
  }

  restoreVersion({ id, fileId }: Payload<'restoreVersion'>): void {
    const { db } = this.#parts;
    const template = this.#require(id);
    const file = requireRecord<{ templateId: string; config: string | null }>(db, FILES, fileId);
    // Both ids come from the caller, so a file that exists may still be a version of some other
    // template.
    if (file.templateId !== id)
      throw new DomainError(ErrorCode.VALIDATION, 'The file belongs to another template');
    // The current file's row may still hold what it had when it was last left.
    const config =
      file.config === null || fileId === template.fileId ? template.config : readConfig(file.config);
    // Two rows change, that of the file being left and that of the template, and they must do so
    // together. The name stays as it is now, as only the configuration belongs to a version.
    db.transaction(() => this.#switchFile(template, fileId, { ...template, config }))();
    this.#drafts.discard(id);
  }

  async clearVersions(template: ById) {
    return removeVersions(this.#parts, FILES, oldVersions(this.versions(template)));
  }

  async design({ id }: ById): Promise<ReportTemplateDesign> {
    const saved = this.#require(id);
    const draft = this.#drafts.find(savedOf(saved));
    // Later spreads win: the values of a draft cover the saved ones, and without a draft the saved
    // ones remain.
    const design = { ...saved, ...draft?.values, ...progressOf(draft) };
    const { sheets, problems } = await this.#inspect(saved, draft);
    return { ...design, sheets: sheets.map((name) => ({ name })), problems };
  }

  keepDesign({ id, values }: Payload<'keepDesign'>) {
    return this.#writing(id, async (template) => {
      const draft = this.#drafts.open(savedOf(template));
      // Replaces the values only and leaves the bytes of the draft as they are, so keeping a
      // design does not by itself lead to a new version.
      draft.values = values;
      return { problems: (await this.#inspect(template, draft)).problems };
    });
  }

  edit({ id, sheet, edit, values }: Payload<'edit'>) {
    return this.#writing(id, async (template) => {
      const draft = this.#drafts.open(savedOf(template));
      const { editSheetFile } = await loadEngine();
      // Starts from the draft's bytes if there are any, so edits build on each other. The draft is
      // changed only after the edit has succeeded, and a refused edit leaves its file and values
      // as they were.
      const file = await this.#fileOf(template, draft);
      const edited = editSheetFile(file, sheet, edit, this.#tools());
      this.#drafts.change(draft, values, edited);
      return this.#stateOf(template, draft);
    });
  }

  undo({ id }: ById) {
    return this.#writing(id, (template) =>
      this.#stateOf(template, this.#drafts.step(savedOf(template), 'undo')),
    );
  }

  redo({ id }: ById) {
    return this.#writing(id, (template) =>
      this.#stateOf(template, this.#drafts.step(savedOf(template), 'redo')),
    );
  }

  /** Adds one version however many edits were made, and none when only the values changed. */
  save({ id, values }: Payload<'save'>): Promise<ById> {
    return this.#writing(id, async (template) => {
      const bytes = this.#drafts.find(savedOf(template))?.bytes;
      if (bytes) await this.#addVersion(template, { fileName: template.fileName, bytes }, values);
      else this.#update(id, template.fileId, values);
      // Reached only when the rows were written. After a failure the draft is kept and can be
      // saved again.
      this.#drafts.discard(id);
      return { id };
    });
  }

  discardDesign({ id }: ById): Promise<void> {
    // Waits its turn, so that an edit still running cannot write into the draft afterwards. Unlike
    // the other tasks it does not look the template up, and so also works for one that is gone.
    return this.#drafts.exclusively(id, () => this.#drafts.discard(id));
  }

  async preview({ id, sheet = '' }: Payload<'preview'>) {
    const template = this.#require(id);
    const bytes = await this.#fileOf(template, this.#drafts.find(savedOf(template)));
    return (await loadEngine()).previewSheetFile(bytes, sheet, this.#tools());
  }

  async fill(content: Payload<'render'>) {
    const { bytes, found } = await this.#filled(content);
    // Leaves out the function that draws the pages. They are only worked out when `render` asks
    // for them.
    return { bytes, found };
  }

  async render(content: Payload<'render'>) {
    return (await this.#filled(content)).render();
  }

  #find(id: string): Row | undefined {
    return prepared<Row>(this.#parts.db, `${SELECT_TEMPLATES} AND t.id = ?`).get(id);
  }

  #require(id: string): ReportTemplateRecord {
    const row = this.#find(id);
    if (!row) throw notFound('report_templates');
    return recordOf(row);
  }

  #tools() {
    return { metrics: this.#parts.metrics(), now: new Date(this.#parts.now()) };
  }

  /** The rows are written in one transaction, and the content goes again when that fails. */
  #store(templateId: string, { fileName, bytes }: NamedFile, register: (fileId: string) => void) {
    const { db, now, fileStore } = this.#parts;
    const registerFile = db.transaction((file: StoredFile) => {
      // Runs before the file has its own row, so a callback must not look the new file up. If it
      // throws, neither row is written.
      register(file.id);
      insertRecord(db, FILES, { ...file, templateId }, now());
    });
    return fileStore.addContent(fileName, bytes, registerFile);
  }

  #addVersion({ id, fileId: readFileId }: ReportTemplateRecord, file: NamedFile, values: DesignValues) {
    return this.#store(id, file, (fileId) => {
      // While this waited for the file lock, the file may have been replaced, here or on a paired computer.
      const template = this.#require(id);
      if (template.fileId !== readFileId) {
        throw new DomainError(ErrorCode.INVALID_STATE, 'The template was changed meanwhile');
      }
      this.#switchFile(template, fileId, values);
    });
  }

  /** The file that stops being current takes the configuration along, for the day when it is restored. */
  #switchFile(template: ReportTemplateRecord, fileId: string, values: DesignValues): void {
    const { db, now } = this.#parts;
    // Must see the template as it was before the update below, since this is the configuration
    // that fits the file being left.
    updateRecord(db, FILES, template.fileId, { config: JSON.stringify(template.config) }, now());
    this.#update(template.id, fileId, values);
  }

  #update(id: string, fileId: string, { name, config }: DesignValues): void {
    const { db, now } = this.#parts;
    // Writes all three columns at once. Whoever changes only the values has to pass the current
    // file id along.
    updateRecord(db, 'report_templates', id, { name, config: JSON.stringify(config), fileId }, now());
  }

  /** Runs a task in its turn, on the template as the tasks before it left it. */
  #writing<T>(id: string, task: (template: ReportTemplateRecord) => Promise<T>): Promise<T> {
    return this.#drafts.exclusively(id, () => task(this.#require(id)));
  }

  async #fileOf({ fileId }: ReportTemplateRecord, draft: Draft | null): Promise<Uint8Array> {
    // A draft in which only values changed has no bytes of its own, and the saved file is used.
    return draft?.bytes ?? this.#parts.fileStore.read(fileId);
  }

  async #inspect(template: ReportTemplateRecord, draft: Draft | null) {
    // Fields and bytes are taken from the same draft. Mixing them would check moved fields against
    // a file without the inserted row.
    const { fields } = (draft?.values ?? template).config;
    const bytes = await this.#fileOf(template, draft);
    return { fields, ...(await loadEngine()).findReportProblems(bytes, fields) };
  }

  async #stateOf(template: ReportTemplateRecord, draft: Draft) {
    const { fields, problems } = await this.#inspect(template, draft);
    return draftState(draft, fields, problems);
  }

  async #filled({ id, isDraft, ...content }: Payload<'render'>) {
    const template = this.#require(id);
    // Without `isDraft` the saved file is filled even while a draft exists. The fields come with
    // the content in both cases, so the caller has to send those that fit the chosen file.
    const bytes = await this.#fileOf(template, isDraft ? this.#drafts.find(savedOf(template)) : null);
    return (await loadEngine()).fillReport(bytes, content, this.#tools());
  }
}
