/*
 * Draws the middle of the report designer in three parts: the sheet with its bound fields marked,
 * the bar for the page setup, and a preview of the finished report. In the sheet, a press or an
 * arrow key moves the selection of the shared edit session and reports the cell to the parent. The
 * page bar keeps no state and turns each change into one edit for its caller. The preview gathers
 * the values of the period or of one task, has the main side render them, and runs these renders
 * one after another.
 */
import type { Profile } from '@qor/core/account';
import { cellName, parseCell } from '@qor/core/cells';
import { PAGE_FITS, PAGE_ORIENTATIONS, PAPER_NAMES, type PageFit, type PaperName } from '@qor/core/editing';
import { insertionRange } from '@qor/core/insertion';
import { placedAmongWords, type ReportField, reportFieldsOf } from '@qor/core/report-files';
import { periodChanges } from '@qor/core/told-periods';
import { type KeyboardEvent, useMemo, useRef, useState } from 'react';
import type { ReportWorkItem } from '../../../shared/records/reports';
import type { SheetPreview } from '../../../shared/records/sheets';
import { ipcClient } from '../../client/ipc-client';
import { newestRun } from '../../client/newest-run';
import { type Query, useQuery } from '../../client/use-query';
import { type ReportValues, taskReportValues } from '../../screens/reports/report-values';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ErrorBanner } from '../../ui/error-banner';
import { Icon } from '../../ui/icon';
import { Select } from '../../ui/inputs';
import { PageViewer, viewerItems } from '../../ui/pages/page-viewer';
import { RenderWarnings } from '../../ui/pages/render-warnings';
import { QueryView } from '../../ui/query-view';
import { SegmentedControl } from '../../ui/segmented-control';
import { Skeleton } from '../../ui/skeleton';
import type { SheetEditObject } from '../session/design-session';
import type { EditSession } from '../session/edit-session';
import { cellAt, withSpareCells } from '../sheet/grid';
import { extendSelection, isArrowKey, stepCell } from '../sheet/selection';
import { SheetEditPane } from '../sheet/sheet-edit-pane';
import { revealCell, SheetGridView } from '../sheet/sheet-grid-view';

/** The middle of the report designer: the sheet, how it prints, and what a report makes of it. */

const texts = uiTexts.report.file;
/**
 * One element for both waiting states, the sheet's and the preview's.
 */
const SKELETON = <Skeleton style={{ height: '60vh' }} />;

interface MarksProps {
  fields: readonly ReportField[];
  edits: EditSession;
  onChoose(cell: string): void;
}

/**
 * The `key` is the sheet's name, so either pane starts afresh when another sheet is shown. While
 * editing, only `edits` is used; the fields and `onChoose` serve the marked view.
 */
export function ReportSheetView({
  query,
  isEditing,
  ...marks
}: MarksProps & { query: Query<SheetPreview>; isEditing: boolean }) {
  return (
    <QueryView query={query} skeleton={SKELETON}>
      {(view) =>
        isEditing ? (
          <SheetEditPane key={view.name} view={view} edits={marks.edits} />
        ) : (
          <ReportSheetMarks key={view.name} view={view} {...marks} />
        )
      }
    </QueryView>
  );
}

function ReportSheetMarks({ view, fields, edits, onChoose }: MarksProps & { view: SheetPreview }) {
  // Takes the keyboard focus for the whole grid and is what `revealCell` works on.
  const container = useRef<HTMLDivElement>(null);
  // Spare cells are for showing and moving about. The texts below are looked up in `view`, the
  // sheet as it was loaded.
  const grid = useMemo(() => withSpareCells(view), [view]);
  const { selection } = edits;
  const chosenCell = cellName(selection.from);
  // Both maps are keyed by cell name. If two fields name the same cell, the later one in `fields`
  // wins in each map, so mark and text stay in agreement.
  const shown = useMemo(() => {
    // Drops the fields of other sheets and those not bound yet, whose empty cell name has no
    // position to look up.
    const bound = fields.filter(({ sheet, cell }) => sheet === view.name && cell !== '');
    // Gives the cell's text with the field's label where the value will go. A cell that is not in
    // the sheet counts as empty text.
    const textOf = (field: ReportField) => {
      const text = cellAt(view, parseCell(field.cell)!)?.text ?? '';
      const label = `[${texts.sources[field.source]}]`;
      const isOfPeriod = field.source === 'report.period' && field.keepsText;
      // Only the first change found is used, and of it only its place. With start 4 and end 7 in
      // "for May", the text becomes "for " followed by the label. Where nothing is found, or the
      // field is of another kind, the general placing below takes over.
      const [period] = isOfPeriod ? periodChanges(text, label, { from: '', to: '' }) : [];
      if (period) return text.slice(0, period.start) + label + text.slice(period.end);
      const placed = placedAmongWords(reportFieldsOf([field])[0]!, text);
      // The stretch from `start` to `end` gives way to gap, value and trailer; where both are
      // equal, the text is kept whole and the label goes in between.
      const { start, end, gap, value, trailer } = insertionRange(placed, text, label);
      return text.slice(0, start) + gap + value + trailer + text.slice(end);
    };
    return {
      marks: new Map(
        bound.map(({ cell, source }) => [
          cell,
          { label: texts.sources[source], isActive: cell === chosenCell },
        ]),
      ),
      overrides: new Map(bound.map((field) => [field.cell, textOf(field)])),
    };
  }, [view, fields, chosenCell]);

  function choose(cell: string): void {
    edits.setSelection(extendSelection(grid, selection, cell, false));
    onChoose(cell);
  }

  // Focus goes to the container first, so that the arrow keys work after a press; `preventScroll`
  // keeps the page from jumping. A press with `isMore` only takes the focus and leaves the chosen
  // cell alone.
  function press(cell: string, isMore: boolean): void {
    container.current!.focus({ preventScroll: true });
    if (!isMore) choose(cell);
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Other keys keep their usual effect. For arrows the default is stopped, as the browser would
    // scroll as well.
    if (!isArrowKey(event.key)) return;
    event.preventDefault();
    const cell = stepCell(grid, selection, event.key);
    choose(cell);
    // `cell` is passed on directly, because `selection` in this render still holds the old
    // position.
    revealCell(container.current, cell);
  }

  return (
    <SheetGridView
      ref={container}
      role="application"
      aria-label={texts.sheet}
      tabIndex={0}
      sheet={grid}
      label={texts.sheet}
      isFixed={false}
      {...{ ...shown, selection, onKeyDown }}
      onSelect={press}
    />
  );
}

interface ReportPageBarProps {
  sheet: SheetPreview;
  isBusy: boolean;
  onEdit(edit: SheetEditObject): void;
}

export function ReportPageBar({
  sheet: { page, orientation, paper, fit },
  isBusy,
  onEdit,
}: ReportPageBarProps) {
  const labels = texts.page;
  // Really disabled, a control would lose the focus at each change.
  const change = (setup: Omit<Extract<SheetEditObject, { kind: 'page' }>, 'kind'>) => {
    // A change made while busy is dropped, not queued. The selects take their value from `sheet`,
    // so they go on showing the setup in force.
    if (!isBusy) onEdit({ kind: 'page', ...setup });
  };
  // A missing paper is shown as A4, but nothing is sent until the user picks one. The warning
  // needs both conditions: 2 pages across with fit "none" shows it, while 2 across with another
  // fit shows just the page counts. Its button sends orientation and fit as a single edit.
  return (
    <fieldset className="report-row" aria-label={labels.title} aria-disabled={isBusy}>
      <Icon name="print" />
      <SegmentedControl
        label={labels.orientation}
        items={PAGE_ORIENTATIONS.map((name) => [name, labels.orientations[name]])}
        value={orientation}
        onChange={(chosen) => change({ orientation: chosen })}
      />
      <Select
        aria-label={labels.paper}
        value={paper ?? 'A4'}
        onChange={({ target }) => change({ paper: target.value as PaperName })}
      >
        {PAPER_NAMES.map((name) => (
          <option key={name}>{name}</option>
        ))}
      </Select>
      <Select
        aria-label={labels.fit}
        value={fit}
        onChange={({ target }) => change({ fit: target.value as PageFit })}
      >
        {PAGE_FITS.map((name) => (
          <option key={name} value={name}>
            {labels.fits[name]}
          </option>
        ))}
      </Select>
      {page.across > 1 && fit === 'none' ? (
        <>
          <span role="status" className="report-warning" title={labels.cut(page.across)}>
            {labels.cutShort(page.across)}
          </span>
          <Button variant="secondary" onClick={() => change({ orientation: 'landscape', fit: 'width' })}>
            {labels.fix}
          </Button>
        </>
      ) : (
        <span role="status" className="muted small" title={labels.hint}>
          {labels.pages(page.across, page.down, page.scale)}
        </span>
      )}
    </fieldset>
  );
}

/** Runs one load at a time. Of those that wait only the latest runs: the answers of the others are not wanted. */
function latestOnly() {
  const runs = newestRun();
  // Starts out resolved, so the first load does not wait for anything.
  let underWay: Promise<unknown> = Promise.resolve();
  return <Data,>(load: () => Promise<Data>): Promise<Data | undefined> => {
    const isNewest = runs.start();
    // Whether a load is still the newest is decided when its turn comes, not when it is asked for.
    // If A runs while B and then C arrive, B resolves to undefined without loading, and C runs
    // after A.
    const loaded = underWay.then(() => (isNewest() ? load() : undefined));
    // The chain swallows a failure so that the next load still gets its turn; the caller sees it
    // through `loaded`.
    underWay = loaded.catch(() => {});
    return loaded;
  };
}

interface ReportResultPreviewProps {
  id: string;
  /**
   * Not sent with the render. It is part of the key, so that a new revision leads to a new
   * preview.
   */
  revision: number;
  fields: ReportField[];
  /** The values of the whole period. */
  data: ReportValues;
  profile: Profile;
  /**
   * Fills the list only; the task that is picked is fetched in full before rendering.
   */
  tasks: readonly ReportWorkItem[];
}

export function ReportResultPreview({
  id,
  revision,
  fields,
  data,
  profile,
  tasks,
}: ReportResultPreviewProps) {
  // An empty string stands for the whole period and matches the first option's value.
  const [taskId, setTaskId] = useState('');
  // Passed as an initializer, so React keeps one queue for the component's lifetime. A new queue
  // at each render could not hold back the loads of the previous one.
  const [inTurn] = useState(latestOnly);
  // Written out as text, the key compares by content: new arrays with equal fields give the same
  // key and no new render of the report.
  const key = useMemo(
    () => JSON.stringify([id, revision, taskId, fields, data]),
    [id, revision, taskId, fields, data],
  );

  async function render() {
    const { values, rows } = taskId
      ? taskReportValues([await ipcClient.reports.task({ id: taskId })], { profile, fields })
      : data;
    return ipcClient.reportTemplates.render({ id, fields, values, rows, isDraft: true });
  }
  const { data: rendered, error, reload } = useQuery(() => inTurn(render), key);

  // Pages and error are tested separately: pages still at hand stay visible below the banner, and
  // the skeleton appears only when there is neither.
  return (
    <>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the control is the select */}
      <label className="report-row">
        {texts.previewWith}
        <Select value={taskId} onChange={({ target }) => setTaskId(target.value)}>
          <option value="">{texts.previewAll}</option>
          <optgroup label={uiTexts.report.export.one}>
            {tasks.map((task) => (
              <option key={task.id} value={task.id}>
                {task.title}
              </option>
            ))}
          </optgroup>
        </Select>
      </label>
      {error && <ErrorBanner error={error} onRetry={reload} />}
      {rendered ? (
        <>
          <RenderWarnings rendered={rendered} />
          <PageViewer items={viewerItems(rendered.pages)} images={rendered.images} />
        </>
      ) : (
        !error && SKELETON
      )}
    </>
  );
}
