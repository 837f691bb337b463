/*
 * Keeps unsaved changes to a template, its values and its file, in a draft and turns them into a
 * saved version on request. Changes pass through `writing`, which gives each template a queue and
 * reads its record when the turn comes. A sheet or Word edit then goes through `changeFile`: the
 * engine makes new bytes from the current ones, the draft takes them with the values, and the
 * caller gets the new state with the problems of its fields. `design` and `preview` read without
 * waiting for a turn.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { PlaceholderPlace } from '@qor/core/placeholders';
import type { TemplateField } from '@qor/core/template-fields';
import type { DraftState, FieldProblems } from '../../../shared/records/designs';
import type {
  TemplateDesign,
  TemplateFormat,
  TemplatePreview,
  TemplateRecord,
} from '../../../shared/records/templates';
import { type DesignValues, loadEngine, type Payload, type TemplateContext } from './template-context';
import { draftState, type EditedFile, progressOf, type TemplateDraft } from './template-drafts';
import { storeFile, switchFile, withMarks } from './template-files';
import {
  describeTemplate,
  refreshed,
  requireFile,
  requireTemplate,
  updateTemplate,
} from './template-records';

/** A template as its designer sees it: the saved one under its draft. Only `save` writes to the vault. */

type Draft = TemplateDraft<DesignValues>;
type Engine = Awaited<ReturnType<typeof loadEngine>>;

const toolsOf = ({ metrics, now }: TemplateContext) => ({ metrics: metrics(), now: new Date(now()) });

export async function design(context: TemplateContext, id: string): Promise<TemplateDesign> {
  const saved = requireTemplate(context, id);
  const draft = context.drafts.find(saved);
  const template = draft?.values ? refreshed(context, { ...saved, ...draft.values }) : saved;
  // Taken before anything is awaited, so that an edit meanwhile cannot pair it with an older file.
  const progress = progressOf(draft);
  // The progress is spread last, so it wins over what the description says.
  return { ...(await describeTemplate(context, template, await fileOf(context, saved, draft))), ...progress };
}

/**
 * Without `isDraft` the saved file is shown, even if there is a draft. Looking for a draft doesn't
 * open one.
 */
export async function preview(
  context: TemplateContext,
  { id, sheet = '', isDraft }: Payload<'preview'>,
): Promise<TemplatePreview> {
  const template = requireTemplate(context, id);
  const bytes = await fileOf(context, template, isDraft ? context.drafts.find(template) : null);
  const { FORMATS } = await loadEngine();
  return FORMATS[template.format].preview(bytes, { sheet, ...toolsOf(context) });
}

/**
 * Takes over values that were typed, without touching the bytes; a later `save` therefore adds no
 * version for them.
 */
export function keepDesign(context: TemplateContext, { id, values }: Payload<'keepDesign'>) {
  return writing(context, id, async (template) => {
    const draft = context.drafts.open(template);
    draft.values = values;
    return { problems: await findProblems(context, template, draft) };
  });
}

/**
 * The values come along because the fields may have changed since the last call, and the edit has
 * to move those.
 */
export function editSheet(context: TemplateContext, { id, sheet, edit, values }: Payload<'edit'>) {
  return changeFile(context, { id, values }, 'xlsx', ({ editSheetFile }, bytes) =>
    editSheetFile(bytes, sheet, edit, toolsOf(context)),
  );
}

export function editWord(context: TemplateContext, { id, edit, values }: Payload<'editWord'>) {
  return changeFile(context, { id, values }, 'docx', ({ editWordFile }, bytes) => editWordFile(bytes, edit));
}

export function step(context: TemplateContext, id: string, direction: 'undo' | 'redo') {
  return writing(context, id, (template) =>
    stateOf(context, template, context.drafts.step(template, direction)),
  );
}

/**
 * Adds one version however many edits were made, and none when only the values changed. Marks that were typed into the
 * file become fields.
 */
export function save(context: TemplateContext, { id, values }: Payload<'save'>): Promise<{ id: string }> {
  return writing(context, id, async (template) => {
    // A draft that only holds values has no bytes, and the file in use stays.
    const bytes = context.drafts.find(template)?.bytes;
    if (bytes) {
      const { fileName } = requireFile(context.db, template.workbookFileId);
      // Looked up before the file is stored: the callback below switches file and fields together
      // and cannot wait for anything.
      const newMarks = await newMarksIn(context, template, bytes, values.fields);
      const fields = withMarks(values.fields, newMarks);
      await storeFile(context, { fileName, bytes }, 'workbook', (fileId) => {
        switchFile(context, requireUnchanged(context, template), fileId);
        updateTemplate(context, { id, ...values, fields });
        return id;
      });
    } else updateTemplate(context, { id, ...values });
    // Reached only when the writing went through. An error above leaves the draft as it was, and
    // the save can be tried again.
    context.drafts.discard(id);
    return { id };
  });
}

/** A mark without a field is no new one if it stood in the saved file: its field was deleted. */
async function newMarksIn(
  context: TemplateContext,
  template: TemplateRecord,
  bytes: Uint8Array,
  fields: readonly TemplateField[],
) {
  const { findPlaceholders, followFields } = await loadEngine();
  // A field matches by cell and token. A repeated mark needs a repeated field, while a single mark
  // is content with either kind.
  const hasField = ({ cell, token, isRepeated = false }: PlaceholderPlace) =>
    fields.some((field) => field.cell === cell && field.token === token && (field.isRepeated || !isRepeated));
  // Also true for a file without marks. The saved file then needn't be read.
  if (findPlaceholders(bytes).every(hasField)) return [];
  // Compares the saved file, hence the null for the draft, with the edited one. No fields are
  // passed, as only the new marks are wanted.
  return followFields(await fileOf(context, template, null), bytes, []).newMarks;
}

/**
 * Waits for its turn, so that an edit under way cannot bring the draft back. The template isn't
 * looked up, so this works for a removed one too.
 */
export function discardDesign({ drafts }: TemplateContext, id: string): Promise<void> {
  return drafts.exclusively(id, () => drafts.discard(id));
}

/** Runs a task in its turn, on the template as the tasks before it left it. */
function writing<T>(context: TemplateContext, id: string, task: (template: TemplateRecord) => Promise<T>) {
  // The record is read inside the turn: read earlier, it could name a file that the task before
  // has replaced.
  return context.drafts.exclusively(id, () => task(requireTemplate(context, id)));
}

function changeFile(
  context: TemplateContext,
  { id, values }: { id: string; values: DesignValues },
  format: TemplateFormat,
  apply: (engine: Engine, bytes: Uint8Array) => EditedFile,
) {
  return writing(context, id, async (template) => {
    // Checked before a draft is opened, so that a refused call leaves none.
    if (template.format !== format)
      throw new DomainError(ErrorCode.INVALID_STATE, 'The template is of another kind');
    const draft = context.drafts.open(template);
    // The new file is worked out before `change` is called. If the engine throws, the draft keeps
    // its former bytes and values.
    context.drafts.change(draft, values, apply(await loadEngine(), await fileOf(context, template, draft)));
    return stateOf(context, template, draft);
  });
}

async function stateOf(
  context: TemplateContext,
  template: TemplateRecord,
  draft: Draft,
): Promise<DraftState<TemplateField>> {
  return draftState(draft, (draft.values ?? template).fields, await findProblems(context, template, draft));
}

/**
 * Checks the fields of the draft against the file of the draft; until values were kept, those of
 * the template stand in.
 */
async function findProblems(
  context: TemplateContext,
  template: TemplateRecord,
  draft: Draft,
): Promise<FieldProblems> {
  const { FORMATS } = await loadEngine();
  const bytes = await fileOf(context, template, draft);
  return FORMATS[template.format].inspect(bytes, (draft.values ?? template).fields).problems;
}

/**
 * A draft that was opened but not edited has no bytes yet and falls back to the saved file. Null
 * asks for the saved file outright.
 */
async function fileOf({ fileStore }: TemplateContext, template: TemplateRecord, draft: Draft | null) {
  return draft?.bytes ?? fileStore.read(template.workbookFileId);
}

/** While a save waits for the file lock, the file may be replaced or restored, here or on a paired computer. */
function requireUnchanged(context: TemplateContext, { id, workbookFileId }: TemplateRecord): TemplateRecord {
  const template = requireTemplate(context, id);
  // Only the file is compared. A template whose name alone was changed meanwhile is still saved.
  if (template.workbookFileId === workbookFileId) return template;
  throw new DomainError(ErrorCode.INVALID_STATE, 'The template was changed meanwhile');
}
