/*
 * Shows a report on the work of a chosen period and workspace, and opens the dialogs that export
 * it or configure its templates. ReportsPage holds the choices and loads a report whenever they
 * change; what comes back is bundled with the choices it was loaded for and handed to ReportsView,
 * which takes its labels from that bundle. The view paints the overview first and the long lists
 * afterwards. Whether the template designer is open is kept in the address alone, while the export
 * dialog is local state. A custom range reaches the page only after the picker has found no
 * problem in it.
 */
import type { Profile } from '@qor/core/account';
import { type DateRange, daysBetween, isValidDateKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import { MAX_RANGE_DAYS } from '@qor/core/limits';
import { RELATIVE_RANGES, REPORT_PERIOD_UNITS, type ReportPeriodUnit } from '@qor/core/periods';
import { Fragment, lazy, memo, Suspense, useCallback, useDeferredValue, useEffect, useState } from 'react';
import { useSearchParams } from 'react-router';
import type { PeriodReport, ReportWorkItem } from '../../../shared/records/reports';
import './reports.css';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { previousPeriod, relativeRange } from '../../client/periods';
import { useKeptState } from '../../client/use-kept-state';
import { useQuery } from '../../client/use-query';
import { useSettings } from '../../client/use-settings';
import { periodLabel } from '../../texts/period-label';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { DateInput } from '../../ui/date-input';
import { ErrorBanner } from '../../ui/error-banner';
import { Field } from '../../ui/field';
import { FilterSelect } from '../../ui/filter-select';
import { Icon } from '../../ui/icon';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { PeriodPicker } from '../shared/period-picker';
import { usePeriod } from '../shared/use-period';
import { ExportReportDialog } from './export-report-dialog';
import { ReportLogCard } from './report-log';
import { ReportOverview } from './report-overview';
import { ReportDocumentsTable, ReportWorkTable } from './report-tables';
import { useOfferedTemplates } from './use-report-templates';

const texts = uiTexts.report;

/**
 * The designer's code is loaded when it is first rendered. lazy expects a default export, so the
 * named one is wrapped as such.
 */
const ReportTemplatesDialog = lazy(async () => ({
  default: (await import('../../designers/report/report-templates-dialog')).ReportTemplatesDialog,
}));

const UNIT_CHOICES = REPORT_PERIOD_UNITS.map((unit) => [unit, uiTexts.period.units[unit]] as const);

/** A report with what it was asked for. It stays on screen while the next one loads, and must keep its own labels. */
interface LoadedReport {
  report: PeriodReport;
  profile: Profile;
  unit: ReportPeriodUnit;
  /**
   * Undefined stands for all workspaces.
   */
  workspaceId: string | undefined;
}

/**
 * Loads the profile and the report together, and fails if either call fails. The report also
 * covers the period before, for comparison: for the custom range 2020-03-01 to 2020-03-10 that is
 * 2020-02-20 to 2020-02-29.
 */
async function loadReport(
  unit: ReportPeriodUnit,
  range: DateRange,
  workspaceId?: string,
): Promise<LoadedReport> {
  // Calls are answered in turn, so the short one goes first.
  const [{ profile }, report] = await Promise.all([
    ipcClient.account.get(),
    ipcClient.reports.get({ ...range, before: previousPeriod(unit, range), workspaceId }),
  ]);
  return { report, profile, unit, workspaceId };
}

/**
 * The search parameters that the screen was opened with. They leave the address, so that going back doesn't repeat
 * them. Only an open designer stays in it: its unsaved design is there again after a lock or a closed window.
 */
function useOpeningParams(): URLSearchParams {
  const [params, setParams] = useSearchParams();
  // useState takes its argument on the first render only, so this stays as it was when the address
  // is cleaned.
  const [opening] = useState(params);
  useEffect(() => {
    // The size check stops the effect from navigating again once the address is empty. Replacing
    // the entry keeps the old address out of the history.
    if (params.size > 0 && !params.has('configure')) setParams({}, { replace: true });
  }, [params, setParams]);
  return opening;
}

/** Sums up the user's work over a period. */
export function ReportsPage() {
  const opening = useOpeningParams();
  const workspaces = useAppState((state) => state.workspaces);
  const period = usePeriod<ReportPeriodUnit>('week');
  const [custom, setCustom] = useKeptState<DateRange | null>('range', () => null);
  // An empty string means all workspaces, both in the filter and here. It becomes undefined before
  // it is sent.
  const [workspaceId, setWorkspaceId] = useKeptState('workspace', () => opening.get('workspace') ?? '');

  const { unit, today } = period;
  // The bounds of the period picker come first. A unit without bounds uses the range picked by
  // hand, and until there is one, the last30 preset.
  const range = period.bounds ?? custom ?? relativeRange('last30', today);
  const query = useQuery(
    () => loadReport(unit, range, workspaceId || undefined),
    JSON.stringify([unit, range, workspaceId]),
  );

  return (
    <div className="reports">
      <header>
        <h1>{texts.title}</h1>
        <p className="muted">{texts.intro}</p>
      </header>
      <div className="reports__bar">
        <PeriodPicker period={period} units={UNIT_CHOICES} />
        <FilterSelect
          label={texts.allWorkspaces}
          value={workspaceId}
          options={workspaces.map(({ id, name }) => [id, name])}
          onChange={setWorkspaceId}
        />
      </div>
      {unit === 'custom' && <ReportRangePicker value={range} today={today} onChange={setCustom} />}
      <QueryView query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
        {(loaded) => <ReportsView loaded={loaded} />}
      </QueryView>
    </div>
  );
}

/** Null for a range that can be reported on. A missing day is a problem without a message. */
function rangeProblem({ from, to }: DateRange): string | null {
  // The empty string isn't null, so the range is held back, but it is falsy, so no alert is shown
  // while a day is still missing.
  if (!isValidDateKey(from) || !isValidDateKey(to)) return '';
  // Valid day keys are written year first with fixed widths, so comparing them as text follows the
  // calendar. A range of a single day passes.
  if (from > to) return texts.range.wrongOrder;
  return daysBetween(from, to) > MAX_RANGE_DAYS ? texts.range.tooLong : null;
}

interface ReportRangePickerProps {
  value: DateRange;
  today: string;
  /** Hears only of ranges without a problem. */
  onChange(range: DateRange): void;
}

function ReportRangePicker({ value, today, onChange }: ReportRangePickerProps) {
  // Null until the first edit. After that the fields show this range rather than the value from
  // the page, so a rejected input stays visible and can be corrected.
  const [edited, setRange] = useState<DateRange | null>(null);
  const range = edited ?? value;
  const problem = rangeProblem(range);

  // Each edit is stored, but only a range without a problem is passed on. If the end is moved to
  // before the start, the fields and the alert show it while the page keeps its last good report.
  function change(next: DateRange): void {
    setRange(next);
    if (rangeProblem(next) === null) onChange(next);
  }

  return (
    <fieldset aria-label={texts.range.title} className="report-range">
      {(['from', 'to'] as const).map((end) => (
        <Field key={end} label={texts.range[end]}>
          <DateInput
            kind="finished"
            value={range[end] || null}
            onChange={(day) => change({ ...range, [end]: day ?? '' })}
            onUnread={() => change({ ...range, [end]: '' })}
          />
        </Field>
      ))}
      {RELATIVE_RANGES.map((preset) => (
        <Button key={preset} variant="secondary" onClick={() => change(relativeRange(preset, today))}>
          {texts.range.presets[preset]}
        </Button>
      ))}
      {problem && (
        <p role="alert" className="report-range__problem">
          {problem}
        </p>
      )}
    </fieldset>
  );
}

/**
 * A range of one day is written as that day alone, not as the same day twice.
 */
function rangeLabel({ from, to }: DateRange): string {
  return from === to ? formatDay(from) : `${formatDay(from)} – ${formatDay(to)}`;
}

/**
 * Everything shown here comes from the loaded bundle, not from the current choices of the page.
 * Otherwise an old report would carry the labels of the new choice while that is still loading.
 */
function ReportsView({ loaded }: { loaded: LoadedReport }) {
  const { report, profile, unit, workspaceId } = loaded;
  // The lists begin below the edge of the window, so the overview is painted without waiting for them.
  const listed = useDeferredValue<LoadedReport | null>(loaded, null);
  const workspaces = useAppState((state) => state.workspaces);
  // Null is a closed dialog, an empty object exports the whole period, and an object with a task
  // starts the export from that piece of work.
  const [exported, setExported] = useState<{ task?: ReportWorkItem } | null>(null);
  // The callback keeps its identity, so that the memoized lists aren't rendered again when a
  // dialog opens or the address changes.
  const exportTask = useCallback((task: ReportWorkItem) => setExported({ task }), []);
  const [params, setParams] = useSearchParams();
  // Three cases: null when the parameter is missing and the designer is closed, an empty string
  // when it is open without a chosen template, and otherwise the id of the template.
  const configured = params.get('configure');
  const templates = useOfferedTemplates(workspaceId);
  const { settings, update } = useSettings();

  // Writes the workspace next to the template, because the page reads it from the address when it
  // is opened anew. Nulls become empty strings, since a parameter must be present to count as
  // open.
  function showDesigner(id: string | null): void {
    setParams({ workspace: workspaceId ?? '', configure: id ?? '' }, { replace: true });
  }

  const closeDesigner = () => setParams({}, { replace: true });

  // Also called from within the export dialog, which is closed first so that the two dialogs don't
  // lie over each other.
  function configure(): void {
    setExported(null);
    showDesigner(settings.reportTemplateId);
  }

  // Without a workspaceId nothing is found, and the label for all workspaces is used.
  const scope = workspaces.find(({ id }) => id === workspaceId)?.name ?? texts.allWorkspaces;
  // The dates come from the report itself, so the label fits the figures shown.
  const period = unit === 'custom' ? rangeLabel(report) : periodLabel(unit, report.from);

  return (
    <>
      <div className="reports__bar">
        <p className="reports__export-hint muted">{texts.export.intro}</p>
        <Button variant="secondary" onClick={configure}>
          <Icon name="settings" />
          {texts.file.configure}
        </Button>
        <Button onClick={() => setExported({})}>
          <Icon name="download" />
          {texts.export.open}
        </Button>
      </div>
      <ReportOverview report={report} />
      {listed && <ReportLists loaded={listed} onExport={exportTask} />}
      {exported && (
        <ExportReportDialog
          period={{ report, profile, unit, scope, period }}
          task={exported.task}
          workspaceId={workspaceId}
          onConfigure={configure}
          onClose={() => setExported(null)}
        />
      )}
      {configured !== null && !templates.data && templates.error && (
        <Modal title={texts.file.title} onClose={closeDesigner}>
          <ErrorBanner error={templates.error} onRetry={templates.reload} />
        </Modal>
      )}
      {configured !== null && templates.data && (
        <Suspense>
          <ReportTemplatesDialog
            templates={templates.data}
            workspaceId={workspaceId}
            workspaces={workspaces}
            value={configured}
            report={report}
            context={{ profile, scope }}
            onSelect={(id: string | null) => {
              // The address switches the designer at once; saving the choice as a setting for the
              // next time isn't waited for.
              showDesigner(id);
              void update({ reportTemplateId: id });
            }}
            onClose={closeDesigner}
          />
        </Suspense>
      )}
    </>
  );
}

interface ReportListsProps {
  loaded: LoadedReport;
  onExport(task: ReportWorkItem): void;
}

/**
 * While a new report is loading into the overview, the deferred bundle is still the old object, so
 * memo can skip the lists in that first, urgent render.
 */
const ReportLists = memo(function ReportLists({ loaded, onExport }: ReportListsProps) {
  const { from, to, work, documents } = loaded.report;
  // Serves as the key of the lists and as the query of the log. Reloading the same dates and
  // workspace keeps the lists as they were unfolded; a change in one of the three mounts them
  // anew.
  const range = { from, to, workspaceId: loaded.workspaceId };
  // Another period begins with short lists again, at their tops.
  return (
    <Fragment key={JSON.stringify(range)}>
      <ReportWorkTable work={work} onExport={onExport} />
      <ReportLogCard range={range} />
      <ReportDocumentsTable documents={documents} />
    </Fragment>
  );
});
