/*
 * Puts the template operations behind one class, whose methods mostly hand a shared context, with
 * an id or a payload, to functions of the neighbouring modules. The context is made once in the
 * constructor from the given dependencies and a store of drafts, so the design calls and the
 * unsaved check look at the same drafts. Methods that need the row itself fetch it with
 * requireTemplate first. Imports from paths and from dropped bytes are brought into one shape
 * before importFiles takes them.
 */
import { fileNameFromTitle } from '@qor/core/file-names';
import {
  design,
  discardDesign,
  editSheet,
  editWord,
  keepDesign,
  preview,
  save,
  step,
} from './design-session';
import { listVersions, oldVersions, removeVersions } from './file-versions';
import { entered, generate, regenerate, render } from './generation';
import type { DesignValues, Payload, TemplateContext, TemplateDependencies } from './template-context';
import { TemplateDrafts } from './template-drafts';
import {
  convert,
  duplicate,
  importFiles,
  readTemplateFile,
  replaceFile,
  restoreVersion,
  useOriginal,
} from './template-files';
import {
  describeTemplate,
  findTemplateRow,
  listTemplates,
  removeTemplate,
  requireTemplate,
  restoreTemplate,
  updateTemplate,
} from './template-records';

interface ById {
  id: string;
}

/** The user's own Excel and Word forms, with the places in them that documents fill. */
export class TemplateService {
  readonly #context: TemplateContext;

  constructor(dependencies: TemplateDependencies) {
    // Looks the row up again at each call, so the drafts can ask later whether a template is still
    // there and don't rely on what was true at construction.
    const exists = (id: string) => findTemplateRow(dependencies.db, id) !== undefined;
    // The draft store is generic and can't know where the fields sit in its values. This callback
    // answers new values with the change applied to each field, without writing to the object or
    // the array it was given.
    const drafts = new TemplateDrafts<DesignValues>(exists, (values, change) => ({
      ...values,
      fields: values.fields.map(change),
    }));
    this.#context = { ...dependencies, drafts };
  }

  /** Some design would be lost by quitting. */
  get hasUnsaved(): boolean {
    return !this.#context.drafts.isEmpty;
  }

  list({ workspaceId }: Payload<'list'>) {
    return listTemplates(this.#context, workspaceId);
  }

  /**
   * The row has to come before the read, because it holds the id of the file. The description is
   * made from both the row and the bytes.
   */
  async get({ id }: ById) {
    const template = requireTemplate(this.#context, id);
    return describeTemplate(
      this.#context,
      template,
      await this.#context.fileStore.read(template.workbookFileId),
    );
  }

  preview(payload: Payload<'preview'>) {
    return preview(this.#context, payload);
  }

  update(payload: Payload<'update'>): void {
    updateTemplate(this.#context, payload);
  }

  remove({ id }: ById): void {
    removeTemplate(this.#context, id);
  }

  restore({ id }: ById): void {
    restoreTemplate(this.#context, id);
  }

  /**
   * The stored file is known by its id, so the name for the user is built from the template's
   * title with its format as the extension: a format of xlsx gives .xlsx.
   */
  exportFile(id: string): { fileId: string; fileName: string } {
    const { workbookFileId, name, format } = requireTemplate(this.#context, id);
    return { fileId: workbookFileId, fileName: fileNameFromTitle(name, `.${format}`) };
  }

  /**
   * Takes only the file id from exportFile. The destination is used as the caller gives it, and
   * the suggested name plays no part.
   */
  async saveAs(id: string, destination: string): Promise<void> {
    await this.#context.fileStore.saveAs(this.exportFile(id).fileId, destination);
  }

  /**
   * Nothing is read while this list is built: each file goes over as a name and a read function,
   * and importFiles calls that when it needs the bytes. The fileName here is the whole path.
   */
  importPaths({ workspaceId }: Payload<'importFiles'>, paths: readonly string[]) {
    const files = paths.map((path) => ({ fileName: path, read: () => readTemplateFile(path) }));
    return importFiles(this.#context, workspaceId, files);
  }

  /**
   * Builds the same shape as importPaths, but the bytes are already in memory and read just hands
   * them over.
   */
  importDropped({ workspaceId, files }: Payload<'importDropped'>) {
    const dropped = files.map(({ fileName, bytes }) => ({ fileName, read: () => bytes }));
    return importFiles(this.#context, workspaceId, dropped);
  }

  duplicate(payload: Payload<'duplicate'>) {
    return duplicate(this.#context, payload);
  }

  convert(payload: Payload<'convert'>) {
    return convert(this.#context, payload);
  }

  useOriginal({ id }: ById) {
    return useOriginal(this.#context, id);
  }

  replaceFile({ id }: ById, path: string) {
    return replaceFile(this.#context, id, path);
  }

  /**
   * The table name must be the same as in clearVersions, or that method would remove from another
   * history than the one listed here.
   */
  versions({ id }: ById) {
    return listVersions(this.#context.db, 'template_files', requireTemplate(this.#context, id));
  }

  restoreVersion(payload: Payload<'restoreVersion'>) {
    return restoreVersion(this.#context, payload);
  }

  /**
   * Lists the versions at the moment of the call and passes on only what oldVersions selects from
   * them. As the method is async, an error while listing becomes a rejected promise, whereas
   * versions throws it straight at its caller.
   */
  async clearVersions(template: ById) {
    return removeVersions(this.#context, 'template_files', oldVersions(this.versions(template)));
  }

  design({ id }: ById) {
    return design(this.#context, id);
  }

  keepDesign(payload: Payload<'keepDesign'>) {
    return keepDesign(this.#context, payload);
  }

  edit(payload: Payload<'edit'>) {
    return editSheet(this.#context, payload);
  }

  editWord(payload: Payload<'editWord'>) {
    return editWord(this.#context, payload);
  }

  /**
   * Undo and redo share one function and differ only in the direction they pass.
   */
  undo({ id }: ById) {
    return step(this.#context, id, 'undo');
  }

  redo({ id }: ById) {
    return step(this.#context, id, 'redo');
  }

  save(payload: Payload<'save'>) {
    return save(this.#context, payload);
  }

  discardDesign({ id }: ById) {
    return discardDesign(this.#context, id);
  }

  render(payload: Payload<'render'>) {
    return render(this.#context, payload);
  }

  generate(payload: Payload<'generate'>) {
    return generate(this.#context, payload);
  }

  regenerate(payload: Payload<'regenerate'>) {
    return regenerate(this.#context, payload);
  }

  /**
   * Gets the database alone instead of the context, so it can reach neither the drafts nor the
   * file store.
   */
  entered({ documentId }: Payload<'entered'>) {
    return entered(this.#context.db, documentId);
  }
}
