/*
 * Shows the screen on which a document is made from a template or an earlier one is edited. An
 * outer component decides when to start afresh, the next holds the one `Generation` that the parts
 * below read and change, and a third picks between a notice, the choice of sheets and the form.
 * The form sends its request, delayed, for a preview, and on submit the same request goes out with
 * the status and, where there is one, the id of the task or the document. Preview and entries are
 * tied by keys: an active entry highlights its mark, and a clicked mark focuses its entry.
 */
import { MAX_NUMBER_LENGTH, MAX_TITLE_LENGTH } from '@qor/core/documents';
import type { RenderedPages } from '@qor/office/page-model';
import { type FormEvent, useCallback, useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import type { TemplateDetails } from '../../../../shared/records/templates';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { AppError } from '../../../client/app-error';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { untold } from '../../../client/untold';
import { useAction } from '../../../client/use-action';
import { useBusy } from '../../../client/use-busy';
import { useDebounced } from '../../../client/use-debounced';
import { useQuery } from '../../../client/use-query';
import { entryOf } from '../../../texts/entry-of';
import { uiTexts } from '../../../texts/ui-texts';
import { Button, ButtonLink } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { DateInput } from '../../../ui/date-input';
import { EmptyState } from '../../../ui/empty-state';
import { Field } from '../../../ui/field';
import { Icon } from '../../../ui/icon';
import { TextInput } from '../../../ui/inputs';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { Skeleton } from '../../../ui/skeleton';
import { DocumentStatusSelect } from '../../documents/document-fields';
import { focusFirstInvalid } from '../field-input';
import { templatesPath } from '../template-actions';
import { FILED, UnsentWorkGuard } from '../unsent-work';
import { beginSheet, FieldEntriesCard, focusEntry, goOnWithEnter } from './field-entries';
import { GeneratePreview } from './generate-preview';
import { FollowingSheets, SheetChooser, SheetStepsNav } from './sheet-choice';
import { fieldsOn, hasSeveralSheets, type SheetStep } from './sheets';
import { type Generation, type GenerationSource, useGeneration } from './use-generation';

const texts = uiTexts.template;

/**
 * Milliseconds handed to `useDebounced`, so that a run of keystrokes leads to one rendering
 * instead of one for each key.
 */
const PREVIEW_DELAY_MS = 250;
/**
 * One map for the whole module, so that the entries card gets the same object on each render while
 * nothing is to be marked.
 */
const NOTHING_MARKED: Generation['invalid'] = new Map();

interface GenerateDocumentFormProps {
  workspace: WorkspaceDetails;
  source: GenerationSource;
  /** The one to start with. */
  sheet: string | null;
}

/** Starts again when another computer changes the document and nothing is entered here: sending would undo that change. */
export function GenerateDocumentForm(props: GenerateDocumentFormProps) {
  const { entered, edited } = props.source;
  // Compared as text, not by identity: data that is fetched again with equal content gives the
  // same string and leaves the form alone.
  const loaded = JSON.stringify([entered, edited]);
  const [started, setStarted] = useState(loaded);
  const [isInUse, setInUse] = useState(false);
  // Setting state while rendering makes React render again at once with the new key. It cannot
  // loop, since both strings are equal afterwards. While the form is in use the old key stays, and
  // a change that arrived meanwhile restarts the form as soon as the use ends.
  if (started !== loaded && !isInUse) setStarted(loaded);
  return <OpenForm key={started} {...props} onUse={setInUse} />;
}

interface OpenFormProps extends GenerateDocumentFormProps {
  onUse(isInUse: boolean): void;
}

/** Holds what is entered, also while the form itself gives way to the choice of sheets or to a notice. */
function OpenForm({ workspace, source, sheet, onUse }: OpenFormProps) {
  const generation = useGeneration(source, sheet);
  const { isInUse } = generation;
  // Runs after mounting too, so a form that was started again replaces the flag its predecessor
  // left in the parent. `onUse` is a state setter with a stable identity, so otherwise only a
  // change of `isInUse` triggers it.
  useEffect(() => onUse(isInUse), [onUse, isInUse]);
  return (
    <>
      <FormOrChoice workspace={workspace} source={source} generation={generation} />
      <UnsentWorkGuard hasUnsent={generation.isTouched} />
    </>
  );
}

interface FormProps extends Omit<GenerateDocumentFormProps, 'sheet'> {
  generation: Generation;
}

/**
 * The order of the checks matters: a stopped template comes first, then one with no sheet ready,
 * then the choice of sheets. What remains is a form that has something to fill. A template with a
 * single sheet skips both checks on sheets.
 */
function FormOrChoice({ workspace, source, generation }: FormProps) {
  const { template, edited } = source;
  const { offered, chosen, day } = generation;
  const [isChoosing, setIsChoosing] = useState(false);

  // Stopping a template only bars new documents. One that was already made from it can still be
  // edited.
  if (!template.isActive && !edited) return <StoppedTemplateNotice template={template} />;
  if (hasSeveralSheets(template) && offered.length === 0) {
    return (
      <EmptyState title={texts.notReady}>
        <ButtonLink to={`${templatesPath(workspace.id)}/${template.id}`}>{texts.complete}</ButtonLink>
      </EmptyState>
    );
  }
  // The chooser opens on request or because nothing is chosen yet. Both conditions must end for
  // the form to appear, which is why `onDone` sets the choice and resets `isChoosing` together.
  if (hasSeveralSheets(template) && (isChoosing || chosen.length === 0)) {
    const onDone = (sheets: string[]) =>
      beginSheet(() => {
        generation.choose(sheets);
        setIsChoosing(false);
      });
    return (
      <SheetChooser template={template} offered={offered} start={chosen} documentDate={day} onDone={onDone} />
    );
  }
  const onChoose = offered.length > 1 ? () => setIsChoosing(true) : undefined;
  return <FormAndPreview workspace={workspace} source={source} generation={generation} onChoose={onChoose} />;
}

interface FormAndPreviewProps extends FormProps {
  onChoose: (() => void) | undefined;
}

function FormAndPreview({ workspace, source, generation, onChoose }: FormAndPreviewProps) {
  const { template, edited } = source;
  const { chosen, current, setCurrent, fields, steps, info } = generation;
  const [activeKey, setActiveKey] = useState<string | null>(null);
  // Is -1 when no step bears the current name, and `entriesTitle` then falls back to its general
  // title. The same position also indexes `chosen` for the buttons, so `steps` and `chosen` must
  // keep the same order: with A, B, C and B current it is 1, and the buttons lead to `chosen[0]`
  // and `chosen[2]`.
  const position = steps.findIndex(({ name }) => name === current);

  // A string can be compared by content, so it serves as the debounced value and as the key of the
  // query, where a new object on each render would count as a change. For a new document
  // `documentId` is undefined, and `JSON.stringify` leaves it out.
  const wanted = JSON.stringify({ ...generation.request, documentId: edited?.id });
  const request = useDebounced(wanted, PREVIEW_DELAY_MS);
  const preview = useQuery(() => ipcClient.templates.render(JSON.parse(request)), request);
  const { isBusy, submit } = useSubmit(workspace.id, source, generation, preview.data);

  // The active key belongs to an entry of the sheet being left, whose card is replaced, so its
  // highlight in the preview has to go as well.
  function goTo(sheet: string): void {
    setCurrent(sheet);
    setActiveKey(null);
  }

  // `GeneratePreview` is memoised. A callback with a new identity on each render would make it
  // draw all its pages again.
  const pick = useCallback(
    (key: string) => {
      // The key of a list entry is the id of its field, a colon and the line, as in `abc:2`, so
      // the field is found by the start of the key.
      const field = fields.find(({ id }) => key.startsWith(id));
      // The card holds only the entries of the current sheet. A mark on another sheet has no entry
      // to focus until that sheet is made current.
      if (field) setCurrent(field.sheet);
      focusEntry(key);
    },
    [fields, setCurrent],
  );

  // Reading `chosen` before its start or past its end gives undefined, so the first sheet gets no
  // button back and the last none onward.
  const stepButton = (sheet: string | undefined, label: string) =>
    sheet !== undefined && (
      <Button variant="secondary" onClick={() => beginSheet(() => goTo(sheet))}>
        {label}
      </Button>
    );

  // Only a blank title, which includes one of mere spaces, a missing date or a running submit
  // disables the submit button. Missing values leave it enabled, because submitting is what marks
  // them and leads to them.
  return (
    <>
      <Heading source={source} />
      {hasSeveralSheets(template) && (
        <SheetStepsNav steps={steps} value={current} onChange={goTo} onChoose={onChoose} />
      )}
      <FollowingSheets template={template} chosen={chosen} />
      <div className="generation">
        <form className="generation__form" noValidate onSubmit={submit} onKeyDown={goOnWithEnter}>
          <PlaceProblems
            template={template}
            generation={generation}
            refusal={preview.data && preview.error}
          />
          <FieldEntriesCard
            key={current}
            title={entriesTitle(steps, position)}
            fields={fieldsOn(template, current === undefined ? [] : [current])}
            entries={generation.entries}
            invalid={generation.showsInvalid ? generation.invalid : NOTHING_MARKED}
            onActivate={setActiveKey}
          />
          <DocumentInfoCard generation={generation} ownStatuses={workspace.documentStatuses} />
          {edited && (
            <Checkbox
              label={texts.keepsFile}
              hint={texts.keepsFileHint}
              checked={generation.keepsFile}
              onChange={({ target }) => generation.setKeepsFile(target.checked)}
            />
          )}
          <footer className="generation-bar">
            {stepButton(chosen[position - 1], texts.sheets.previous)}
            {stepButton(chosen[position + 1], texts.sheets.next)}
            <Button type="submit" disabled={isBusy || !info.title.trim() || !info.documentDate}>
              <Icon name={edited ? 'check' : 'document'} />
              {isBusy ? texts.generating : edited ? texts.saveChanges : texts.generate}
            </Button>
          </footer>
        </form>
        <section className="generation__preview" aria-label={texts.preview}>
          <QueryView query={preview} skeleton={<Skeleton />}>
            {(rendered) => (
              <GeneratePreview
                title={generation.request.title}
                rendered={rendered}
                sheet={current}
                fields={fields}
                activeKey={activeKey}
                onPick={pick}
              />
            )}
          </QueryView>
        </section>
      </div>
    </>
  );
}

/**
 * Provides the submit handler and the busy flag. `preview` is never sent; it only serves to tell
 * which findings the user has already had in view.
 */
function useSubmit(
  workspaceId: string,
  { task, edited }: GenerationSource,
  generation: Generation,
  preview: RenderedPages | undefined,
) {
  const navigate = useNavigate();
  const showToast = useUiStore((state) => state.showToast);
  const openDocument = useUiStore((state) => state.openDocument);
  const [isBusy, whileBusy] = useBusy();
  const { request, status, isStatusChanged, keepsFile, steps, current } = generation;

  function send() {
    // A new document always takes the status along. Spreading an absent `task` adds nothing, so
    // `taskId` is sent only when there is a task.
    if (!edited)
      return ipcClient.templates.generate({ ...request, ...status, ...(task && { taskId: task.id }) });
    // A status that is sent again would take the document's own name for it away.
    return ipcClient.templates.regenerate({
      ...request,
      ...(isStatusChanged && status),
      documentId: edited.id,
      keepsFile,
    });
  }

  function refuse(): void {
    const unfinished = steps.filter(({ missing }) => missing > 0).map(({ name }) => name);
    // Leaves the current sheet only if nothing is missing on it. With A complete, B and C
    // unfinished, submitting from A leads to B, while submitting from C stays on C. If no step
    // misses anything, the sheet stays as it is.
    if (unfinished[0] !== undefined && !unfinished.includes(current!)) generation.setCurrent(unfinished[0]);
    showToast({ text: uiTexts.errors.TEMPLATE_VALUES, tone: 'danger' });
    focusFirstInvalid();
  }

  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault();
    // Equal tops mean that form and preview stand side by side. The preview section must therefore
    // remain the next sibling of the form. Both are read before anything asynchronous starts,
    // since React clears `currentTarget` once the handler has returned.
    const { offsetTop, nextElementSibling } = event.currentTarget;
    // Below the form, as on a narrow window, nobody may have seen it.
    const seen = offsetTop === (nextElementSibling as HTMLElement).offsetTop ? preview : undefined;
    // Until this call the card is given the empty map, so nobody sees marks on fields they have
    // not reached yet. It comes before the check so that a refused submit shows them.
    generation.showInvalid();
    if (generation.hasProblems) refuse();
    else {
      void whileBusy(async () => {
        // If sending fails, nothing below runs: the user stays on the form, with no message of
        // success and no change of page.
        const { documentId, found } = await send();
        showToast({ text: edited ? texts.regenerated : texts.generated, found: untold([found], seen) });
        // Replaces the form in the history, so that going back does not lead to a form already
        // sent. The document is opened only after the navigation has finished.
        await navigate(`/w/${workspaceId}/documents`, { replace: true, state: FILED });
        openDocument(documentId);
      });
    }
  }

  return { isBusy, submit };
}

/**
 * Position 1 of three steps is told as 2 of 3, followed by the title of the sheet or, if that is
 * empty, its name.
 */
function entriesTitle(steps: readonly SheetStep[], position: number): string {
  const step = steps[position];
  if (!step || steps.length === 1) return texts.values;
  return `${texts.sheets.position(position + 1, steps.length)}: ${step.title || step.name}`;
}

function Heading({ source: { template, task, edited } }: { source: GenerationSource }) {
  const openTask = useUiStore((state) => state.openTask);
  const title = edited ? texts.editing(edited.title) : template.name;
  return (
    <header className="generation-heading">
      <h2 className="one-line" title={title}>
        {title}
      </h2>
      {task && (
        <p className="muted one-line">
          {uiTexts.document.forTask}:{' '}
          <button type="button" className="generation-heading__task" onClick={() => openTask(task.id)}>
            {task.title}
          </button>
        </p>
      )}
    </header>
  );
}

/** A place of the file that cannot be filled stops the preview and the document alike. This tells which, and why. */
function PlaceProblems({
  template: { problems },
  generation,
  refusal,
}: {
  template: TemplateDetails;
  generation: Generation;
  /** Of the preview, which goes on showing the document as it was before. */
  refusal: Error | null | undefined;
}) {
  const refused = generation.fields.filter(({ id }) => id in problems);
  // Only this reason is told here. A preview refused for another one adds no line.
  const isListRefused = refusal instanceof AppError && refusal.details?.reason === 'listFormula';
  if (refused.length === 0 && !isListRefused) return null;
  return (
    <ul className="generation__problems">
      {isListRefused && <li>{refusal.message}</li>}
      {refused.map(({ id, label, cell }) => (
        <li key={id}>
          {label} ({cell}): {entryOf(texts.problems, problems[id]) ?? uiTexts.errors.TEMPLATE_CELL}
        </li>
      ))}
    </ul>
  );
}

interface DocumentInfoCardProps {
  generation: Generation;
  ownStatuses: WorkspaceDetails['documentStatuses'];
}

function DocumentInfoCard({
  generation: { info, setInfo, status, setStatus },
  ownStatuses,
}: DocumentInfoCardProps) {
  // Each change copies `info`, so the other values survive. An empty string stands for no date,
  // and a date that cannot be read is stored as that too: the submit button is then disabled
  // instead of sending the date entered before.
  return (
    <Section title={texts.generalInfo}>
      <div className="document-info">
        <Field label={texts.documentTitle}>
          <TextInput
            required
            maxLength={MAX_TITLE_LENGTH}
            value={info.title}
            onChange={({ target }) => setInfo({ ...info, title: target.value })}
          />
        </Field>
        <Field label={texts.documentNumber}>
          <TextInput
            maxLength={MAX_NUMBER_LENGTH}
            value={info.number}
            onChange={({ target }) => setInfo({ ...info, number: target.value })}
          />
        </Field>
        <Field label={texts.documentDate}>
          <DateInput
            required
            kind="document"
            value={info.documentDate || null}
            onChange={(day) => setInfo({ ...info, documentDate: day ?? '' })}
            onUnread={() => setInfo({ ...info, documentDate: '' })}
          />
        </Field>
        <Field label={texts.status}>
          <DocumentStatusSelect
            value={{ status: 'draft', ...status }}
            ownStatuses={ownStatuses}
            onChange={setStatus}
          />
        </Field>
      </div>
    </Section>
  );
}

/**
 * Gives way once `source` brings the template as active. That flag is not part of the text that
 * restarts the form, so what `OpenForm` holds is kept.
 */
function StoppedTemplateNotice({ template: { id, name } }: { template: TemplateDetails }) {
  const run = useAction();
  return (
    <EmptyState title={texts.stoppedTitle(name)} hint={texts.stoppedHint}>
      <Button onClick={() => run(() => ipcClient.templates.update({ id, isActive: true }))}>
        {texts.useAgain}
      </Button>
    </EmptyState>
  );
}
