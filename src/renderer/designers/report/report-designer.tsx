/*
 * Lets the user bind cells of a report template's workbook to figures, edit the workbook, and try
 * the result with the report on screen. The loader fetches the design and mounts a designer under
 * a key, so a new key throws away the local state. Inside, the design session holds name, filter
 * and bindings, while the edit session holds the chosen sheet and cell and a queue of edits.
 * Bindings are kept as typed, and a cleaned copy feeds the checks, the trial and what is saved.
 * Saving and discarding both wait for the queue first.
 */
import type { Profile } from '@qor/core/account';
import { cellName, parseCell } from '@qor/core/cells';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import {
  type ReportConfig,
  type ReportField,
  type ReportFilter,
  reportFieldProblem,
} from '@qor/core/report-files';
import { isTaskSource, type ReportSource } from '@qor/core/report-sources';
import { suggestReportSource } from '@qor/core/report-suggestions';
import {
  type KeyboardEvent,
  type Ref,
  useDeferredValue,
  useImperativeHandle,
  useMemo,
  useState,
} from 'react';
import type { ReportTemplateDesign } from '../../../shared/records/report-templates';
import type { PeriodReport } from '../../../shared/records/reports';
import type { SheetPreview } from '../../../shared/records/sheets';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useMediaQuery } from '../../client/use-media-query';
import { useQuery } from '../../client/use-query';
import { periodReportValues } from '../../screens/reports/report-values';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { TextInput } from '../../ui/inputs';
import { QueryView } from '../../ui/query-view';
import { SegmentedControl } from '../../ui/segmented-control';
import { Skeleton } from '../../ui/skeleton';
import {
  type DesignAdapter,
  type DesignControls,
  type DesignSession,
  useDesignSession,
} from '../session/design-session';
import {
  commitFocused,
  type EditSession,
  isSaveShortcut,
  useSheetEditSession,
} from '../session/edit-session';
import { DiscardButton } from '../session/leave-guard';
import { cellAt } from '../sheet/grid';
import { ChosenCellPanel, defaultReportDetail, ReportFieldRow, useClassificationNames } from './bindings';
import { ReportFilterPanel } from './filter-panel';
import { ReportPageBar, ReportResultPreview, ReportSheetView } from './views';

const texts = uiTexts.report.file;

type View = keyof typeof texts.views;

interface ReportDesignState {
  name: string;
  filter: ReportFilter;
  /** The bindings, with their cells as typed. */
  drafts: ReportField[];
}

/**
 * A cell that can't be parsed is emptied, so "5b" becomes "". The drafts themselves stay as typed.
 * The result has the same length and order as the drafts, which lets problems be matched to them
 * by index.
 */
function cleanReportFields(drafts: readonly ReportField[]): ReportField[] {
  return drafts.map((draft) => (parseCell(draft.cell) ? draft : { ...draft, cell: '' }));
}

/**
 * Tells the generic design session how to read a loaded template into editable state, and how to
 * turn that state into the values that are sent.
 */
const reportTemplateDesignAdapter: DesignAdapter<
  ReportTemplateDesign,
  ReportDesignState,
  { name: string; config: ReportConfig },
  ReportField
> = {
  source: ipcClient.reportTemplates,
  toState: ({ name, config }) => ({ name, filter: config.filter, drafts: config.fields }),
  // The name is trimmed only on the way out. Trimming it in the state would swallow a space while
  // the user is still typing the next word.
  toValues: ({ name, filter, drafts }) => ({
    name: name.trim(),
    config: { fields: cleanReportFields(drafts), filter },
  }),
};

/** What the dialog around the designer needs, to ask before a design is left. */
export type DesignerHandle = Pick<DesignControls, 'hasUnsaved' | 'canSave' | 'save' | 'discard'>;

/** The report on screen, which the template is tried with. */
export interface TrialReport {
  report: PeriodReport;
  context: { profile: Profile; scope: string };
}

interface DesignerProps extends TrialReport {
  handleRef: Ref<DesignerHandle>;
  /** The design was discarded: the designer has to start afresh. */
  onReplaced(): void;
}

/** A higher `restarts` starts the designer afresh from what the main process has. */
export function ReportTemplateLoader({
  id,
  restarts,
  ...designer
}: DesignerProps & { id: string; restarts: number }) {
  // The count travels with what was loaded for it, so that a fresh designer never starts from an older design.
  const query = useQuery(async () => {
    const template = await ipcClient.reportTemplates.design({ id });
    // With a count of 1 and sheets A and B the key is "1,A,B". The sheet names are part of it so
    // that a design loaded with other sheets also gets a fresh designer, with no sheet or binding
    // chosen from the former ones.
    return { template, key: [restarts, ...template.sheets.map(({ name }) => name)].join() };
  }, String(restarts));
  return (
    <QueryView query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
      {({ template, key }) => <ReportTemplateDesigner key={key} template={template} {...designer} />}
    </QueryView>
  );
}

function ReportTemplateDesigner(props: DesignerProps & { template: ReportTemplateDesign }) {
  const { template, report, context, handleRef, onReplaced } = props;
  const { id, fileId, sheets } = template;
  const design = useDesignSession(template, reportTemplateDesignAdapter);
  const edits = useSheetEditSession(template, design);
  const [view, setView] = useState<View>('places');
  const [activeId, setActiveId] = useState<string>();
  const isWide = useMediaQuery('(min-width: 80rem)');

  const { sheetName, isBusy } = edits;
  const { revision, canSave, hasUnsaved } = design;
  // Memoized for more than speed: a new array on each render would count as a new value in
  // `useTrial` and defeat both its deferring and its memo.
  const fields = useMemo(() => cleanReportFields(design.drafts), [design.drafts]);
  // What can be checked here comes first, and only then what the session reports for the same
  // binding. Index n belongs to draft n.
  const problems = fields.map((field) => reportFieldProblem(field, fields) ?? design.problems[field.id]);
  // A template without bindings isn't ready either, though it has no problems; `some` alone would
  // let it through.
  const isReady = fields.length > 0 && !problems.some(Boolean);
  const trial = useTrial(report, context, design.filter, fields);
  const preview = useQuery(
    () => ipcClient.reportTemplates.preview({ id, sheet: sheetName }),
    `${fileId}:${revision}:${sheetName}`,
  );
  // While another sheet loads, the query may still hold the previous one. Comparing names keeps
  // the texts of the old sheet from being taken for those of the new one.
  const sheet = preview.data?.name === sheetName ? preview.data : undefined;
  // Looks in the cleaned bindings, so a half-typed address matches no cell. Sheet and cell must
  // both match, as B4 on one sheet says nothing about B4 on another.
  const boundAt = (cell: string) => fields.find((field) => field.sheet === sheetName && field.cell === cell);

  async function save(): Promise<boolean> {
    // Edits of the sheet still in the queue have to be through before the design is saved, or the
    // save could run ahead of them.
    await edits.whenIdle();
    const isSaved = await design.save();
    if (isSaved) useUiStore.getState().showToast({ text: texts.saved });
    // The caller learns of a refusal by `false`, and the toast appears only after success.
    return isSaved;
  }

  // The order matters: queued edits finish first, so that none arrives after the discard, and
  // `onReplaced` comes last, so that the fresh designer loads what the discard has left.
  async function discard(): Promise<true> {
    await edits.whenIdle();
    await design.discard();
    onReplaced();
    return true;
  }
  // Without a list of dependencies the handle is renewed after each render. Otherwise the dialog
  // would go on calling functions that close over an old `canSave`.
  useImperativeHandle(handleRef, () => ({ hasUnsaved, canSave, save, discard }));

  function onKeyDown(event: KeyboardEvent): void {
    // The browser's own save is stopped for repeats of a held key too, while only the first press
    // saves. `hasUnsaved` is called after the queue has emptied, because the edit just committed
    // may be the only change.
    if (!isSaveShortcut(event)) return;
    event.preventDefault();
    commitFocused();
    // The edit of a cell that was just left is still in the queue.
    edits.whenIdle().then(() => hasUnsaved() && canSave && !event.repeat && save());
  }

  // One element with two possible places: a column of its own from 80rem up, and below the
  // bindings on a narrower window. The conditions exclude each other, so it is never drawn twice,
  // and while the workbook is edited it isn't drawn at all.
  const filterPanel = (
    <ReportFilterPanel
      filter={design.filter}
      data={trial.data}
      onChange={(patch) => design.change(({ filter }) => ({ filter: { ...filter, ...patch } }))}
    />
  );
  // The negative `tabIndex` lets a click on an empty part of the designer bring the focus here, so
  // the save shortcut is still heard without the element becoming a tab stop.
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that saves
    <div className="report-designer" tabIndex={-1} onKeyDown={onKeyDown}>
      <div className="report-row">
        <SegmentedControl<View>
          label={texts.title}
          items={Object.entries(texts.views) as [View, string][]}
          value={view}
          onChange={setView}
        />
        {sheets.length > 1 && view !== 'result' && (
          <SegmentedControl
            className="report-designer__sheets"
            label={uiTexts.template.sheet}
            items={sheets.map(({ name }) => [name, name])}
            value={sheetName}
            onChange={edits.setSheetName}
          />
        )}
        <ReportSaveBar design={design} isBusy={isBusy} onSave={save} onDiscard={discard} />
      </div>
      <div className="report-designer__columns">
        {view !== 'edit' && (
          <div className="report-designer__bindings">
            <Bindings
              {...{ design, edits, sheet, problems, activeId }}
              offersCell={view === 'places' && !boundAt(cellName(edits.selection.from))}
              onActivate={setActiveId}
            />
            {!isWide && filterPanel}
          </div>
        )}
        <div className="report-designer__sheet">
          {sheet && (
            <ReportPageBar sheet={sheet} isBusy={isBusy} onEdit={(edit) => edits.apply(sheetName, edit)} />
          )}
          {view !== 'result' && (
            <ReportSheetView
              {...{ edits, fields }}
              query={preview}
              isEditing={view === 'edit'}
              onChoose={(cell) => setActiveId(boundAt(cell)?.id)}
            />
          )}
          {view === 'result' && !isReady && <p className="report-warning">{texts.unfinished}</p>}
          {view === 'result' && isReady && (
            <ReportResultPreview
              {...{ id, revision, ...trial }}
              profile={context.profile}
              tasks={report.work.items}
            />
          )}
        </div>
        {view !== 'edit' && isWide && (
          <aside className="report-designer__filter" aria-label={texts.workPanel}>
            {filterPanel}
          </aside>
        )}
      </div>
    </div>
  );
}

/** The period's values for a design. Two thousand rows take longer than a key, so they follow a moment later. */
function useTrial(
  report: PeriodReport,
  { profile, scope }: TrialReport['context'],
  typedFilter: ReportFilter,
  typedFields: ReportField[],
) {
  // On a key press, React first renders with the old deferred values, for which the memo below
  // still holds, and then computes the new trial in a render that further typing can interrupt.
  // Fields and data are returned together, so the result is never made from new bindings and old
  // values.
  const [filter, fields] = [useDeferredValue(typedFilter), useDeferredValue(typedFields)];
  return useMemo(
    () => ({ fields, data: periodReportValues(report, { profile, scope, filter, fields }) }),
    [report, profile, scope, filter, fields],
  );
}

/** What an earlier report has counted: "41", "1.250", "78 %". But "1." numbers a line, and "20…" is a blank. */
const FIGURES = /^\d(?:[\d\s.,/-]*[\d%])?$/;

interface BindingsProps {
  design: DesignSession<ReportDesignState>;
  edits: EditSession;
  /** Absent while it loads. */
  sheet: SheetPreview | undefined;
  /** In the order of the bindings. */
  problems: readonly (string | undefined)[];
  activeId: string | undefined;
  /** The chosen cell can be given a binding. */
  offersCell: boolean;
  onActivate(id: string): void;
}

function Bindings({ design, edits, sheet, problems, activeId, offersCell, onActivate }: BindingsProps) {
  const classNames = useClassificationNames();
  const { drafts, changeFields } = design;
  const chosen = edits.selection.from;
  // While the sheet loads there is no content, and the cell is treated as an empty one.
  const content = sheet && cellAt(sheet, chosen);
  const [cell, text] = [cellName(chosen), content?.text ?? ''];

  // Binds the chosen cell and makes the new binding the active one. The id is made here, before
  // the change, so that it can be activated right away.
  function add(source: ReportSource): void {
    const id = crypto.randomUUID();
    // Decides whether the figure goes behind the text or replaces it. "41" and "12,5 %" match the
    // pattern and are replaced. "1." doesn't, as the pattern must end in a digit or a percent
    // sign, so it counts as words. A cell that holds a number is replaced whatever its text looks
    // like, and an empty cell has nothing to keep.
    const hasWords = text.trim() !== '' && !content?.isNumber && !FIGURES.test(text.trim());
    const keepsText = !isTaskSource(source) && hasWords;
    const detail = defaultReportDetail(source, classNames);
    // Works on the list as it is when the change is applied, rather than on the `drafts` of this
    // render.
    changeFields((others) => [...others, { id, sheet: edits.sheetName, cell, source, detail, keepsText }]);
    onActivate(id);
  }

  // Brings a binding's cell into view on the sheet. With a cell that can't be parsed the binding
  // still becomes active, but the selection stays where it was.
  function show(field: ReportField): void {
    const position = parseCell(field.cell);
    onActivate(field.id);
    if (field.sheet !== edits.sheetName) edits.setSheetName(field.sheet);
    if (position) edits.setSelection({ from: position, to: position });
  }

  // The rows are made from the drafts, not the cleaned bindings, or an address would vanish from
  // its input while it is half typed. Changes and removals find their binding by id, since an
  // index may be out of date.
  return (
    <>
      <Field label={texts.name}>
        <TextInput
          maxLength={MAX_NAME_LENGTH}
          value={design.name}
          onChange={({ target: { value } }) => design.change(() => ({ name: value }))}
        />
      </Field>
      {offersCell && (
        <ChosenCellPanel
          {...{ cell, text }}
          suggestion={suggestReportSource(sheet?.cells ?? [], chosen)}
          onAdd={add}
        />
      )}
      <h3>{texts.cells}</h3>
      {drafts.length === 0 && <p className="muted">{texts.noCells}</p>}
      <ul className="report-designer__list">
        {drafts.map((field, index) => (
          <ReportFieldRow
            key={field.id}
            {...{ field, classNames }}
            problem={problems[index]}
            isActive={field.id === activeId}
            onChange={(patch) =>
              changeFields((all) =>
                all.map((other) => (other.id === field.id ? { ...other, ...patch } : other)),
              )
            }
            onRemove={() => changeFields((all) => all.filter(({ id }) => id !== field.id))}
            onFocus={() => show(field)}
          />
        ))}
      </ul>
    </>
  );
}

interface ReportSaveBarProps {
  design: DesignControls;
  isBusy: boolean;
  onSave(): unknown;
  onDiscard(): unknown;
}

function ReportSaveBar({
  design: { isDirty, isSaving, canSave },
  isBusy,
  onSave,
  onDiscard,
}: ReportSaveBarProps) {
  // The status element stays in the page even when empty, because screen readers announce a change
  // inside a live region more reliably than a region that has just appeared. Saving needs a
  // changed design that can be saved, with neither a save nor an edit of the sheet under way.
  return (
    <div className="report-row report-row--end">
      <span role="status" className="report-warning">
        {isDirty && texts.unsaved}
      </span>
      {isDirty && <DiscardButton isSaving={isSaving} onDiscard={onDiscard} />}
      <Button title="Ctrl+S" disabled={!isDirty || !canSave || isSaving || isBusy} onClick={() => onSave()}>
        {texts.save}
      </Button>
    </div>
  );
}
