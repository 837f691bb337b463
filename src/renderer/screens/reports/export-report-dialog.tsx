/*
 * Lets the user pick what to export, the whole period or chosen work, and the report to put it in,
 * then previews or saves the result. Both footer buttons go through `withExport`, which builds a
 * `ReportExport` from the current choices and hands it either to the preview state or to `save`.
 * The scope also decides which setting holds the remembered report, so switching it changes the
 * list of cards and the marked one. `render` keeps what a preview told under the current choice,
 * and a later `save` compares its own findings with that.
 */
import { TASK_REPORTS } from '@qor/core/settings';
import type { FileWarnings, RenderedPages } from '@qor/office/page-model';
import { useId, useState } from 'react';
import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import { untold } from '../../client/untold';
import { useBusy } from '../../client/use-busy';
import '../../ui/controls.css';
import './reports.css';
import { useUiStore } from '../../client/ui-state';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ErrorBanner } from '../../ui/error-banner';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { Modal } from '../../ui/modal';
import { RenderedPreviewDialog } from '../../ui/pages/rendered-preview-dialog';
import {
  exportPeriodReport,
  exportTaskReport,
  type PeriodReportContext,
  type ReportExport,
} from './report-exports';
import { type ChosenTask, ReportTaskChooser } from './report-task-chooser';
import { useOfferedTemplates } from './use-report-templates';

const texts = uiTexts.report.export;

/** Stands for the built-in workbook of a period among the ids of templates. */
const PERIOD_REPORT_CHOICE = '';

interface ExportReportDialogProps {
  /** At least one of the two. With a task the dialog opens on that task alone. */
  period?: PeriodReportContext;
  /**
   * Seeds the state on the first render. Without a period its title stands where the scope cards
   * would be, and the chooser is not shown.
   */
  task?: ChosenTask;
  /** Limits the templates and the search. */
  workspaceId?: string;
  onConfigure?(): void;
  onClose(): void;
}

/** Exports a whole period or chosen work, as a built-in report or in a template of the user's. */
export function ExportReportDialog({
  period,
  task,
  workspaceId,
  onConfigure,
  onClose,
}: ExportReportDialogProps) {
  // With a period and a task together the dialog starts on the task, but the scope cards still let
  // the user go over to the whole period.
  const [isOne, setIsOne] = useState(task !== undefined);
  const [chosen, setChosen] = useState<readonly ChosenTask[]>(task ? [task] : []);
  // Holds the finished export, not a flag, so the preview keeps showing the report that was built
  // when the button was pressed. Null means that no preview is open.
  const [preview, setPreview] = useState<ReportExport | null>(null);
  const [isBusy, whileBusy] = useBusy();
  const templates = useOfferedTemplates(workspaceId);
  const { choice, template, choose } = useReportChoice(isOne, templates.data ?? []);
  const templatesId = useId();
  /** By the choice of the report, what its preview told. */
  const [seen] = useState(() => new Map<string, FileWarnings>());

  // Chosen work needs at least one task, because the file name and the time of creation are taken
  // from the first report. A whole period has no such condition.
  const lacksTask = isOne && chosen.length === 0;
  // The built-in reports need no templates, so they can be had even when that list fails.
  const isReady = !lacksTask && (templates.data !== undefined || templates.error !== null);

  // Builds the export anew at each press, so it follows the latest scope, tasks and template.
  // Building and `use` both run inside `whileBusy`; awaiting `use` there makes a save count as
  // part of the busy time, not just the loading. Without a period the branch for tasks is taken
  // whatever `isOne` says.
  async function withExport(use: (made: ReportExport) => unknown): Promise<void> {
    const ids = chosen.map(({ id }) => id);
    await whileBusy(async () => {
      const made =
        period && !isOne
          ? exportPeriodReport(period, template)
          : await exportTaskReport(ids, choice, template);
      // Told before `use` runs, so the user learns of a shortened report even if the save is then
      // cancelled.
      if (made.warning) useUiStore.getState().showToast({ text: made.warning, tone: 'danger' });
      await use(made);
    });
  }

  // A cancelled save leaves the dialog open with its choices intact; a completed one shows a toast
  // and closes it.
  async function save(made: ReportExport): Promise<void> {
    const { canceled, found } = await made.save();
    if (canceled) return;
    // The lookup is by choice of report, so after a preview of one template a save in another
    // finds no entry and passes undefined. When the save found nothing, `untold` is not called at
    // all.
    const hints = found && untold([found], seen.get(choice));
    useUiStore.getState().showToast({ text: uiTexts.report.saved, found: hints });
    onClose();
  }

  // Runs when the preview dialog loads its pages. The warnings are stored after rendering
  // succeeds, so a failed preview leaves no entry behind for `save` to rely on.
  async function render(made: ReportExport): Promise<RenderedPages> {
    const rendered = await made.render();
    seen.set(choice, rendered);
    return rendered;
  }

  return (
    <Modal title={texts.title} width={640} onClose={onClose}>
      <div className="export-report">
        {period ? (
          <ScopeChoice period={period} isOne={isOne} onChange={setIsOne} />
        ) : (
          <p className="export-report__task">{task?.title}</p>
        )}
        {period && isOne && (
          <ReportTaskChooser
            items={period.report.work.items}
            workspaceId={workspaceId}
            chosen={chosen}
            onChange={setChosen}
          />
        )}
        <div role="radiogroup" aria-labelledby={templatesId} className="export-report__templates">
          <div className="export-report__heading">
            <h3 id={templatesId}>{texts.template}</h3>
            {onConfigure && (
              <button type="button" className="link-button" onClick={onConfigure}>
                {uiTexts.report.file.configure}
              </button>
            )}
          </div>
          <ReportTemplateChoice
            isOne={isOne}
            templates={templates.data ?? []}
            value={choice}
            onChange={choose}
          />
        </div>
        {templates.error && !templates.data && (
          <ErrorBanner error={templates.error} onRetry={templates.reload} />
        )}
        <footer className="export-report__footer">
          <p role="status" className="report-warning">
            {lacksTask && texts.chooseTask}
          </p>
          <Button variant="ghost" onClick={onClose}>
            {uiTexts.common.cancel}
          </Button>
          <Button variant="secondary" disabled={!isReady || isBusy} onClick={() => withExport(setPreview)}>
            <Icon name="print" />
            {uiTexts.report.print}
          </Button>
          <Button disabled={!isReady || isBusy} onClick={() => withExport(save)}>
            <Icon name="download" />
            {uiTexts.report.saveExcel}
          </Button>
        </footer>
      </div>
      {preview && (
        <RenderedPreviewDialog
          title={preview.title}
          load={() => render(preview)}
          onClose={() => setPreview(null)}
        />
      )}
    </Modal>
  );
}

/** The settings remember one report for periods and one for chosen work. One that is gone gives way to the built-in. */
function useReportChoice(isOne: boolean, templates: readonly ReportTemplateRecord[]) {
  // Nothing is written back when a stored id finds no template; the fallback lives in the returned
  // choice alone. While the list is still loading a stored template id also falls back, which is
  // why the buttons wait for the list or its error.
  const { settings, update } = useSettings();
  const stored = isOne ? settings.taskReportTemplate : settings.reportTemplateId;
  const template = templates.find(({ id }) => id === stored);
  // For chosen work the setting holds either a built-in kind or a template's id. Example: the id
  // of a deleted template matches no record and no entry of `TASK_REPORTS`, so the choice becomes
  // 'progress'.
  const builtIn = isOne ? (TASK_REPORTS.find((kind) => kind === stored) ?? 'progress') : PERIOD_REPORT_CHOICE;
  return {
    choice: template?.id ?? builtIn,
    template,
    // Updates just the setting of the current scope, so picking a report for chosen work leaves
    // the one for periods as it was.
    choose: (key: string) => update(isOne ? { taskReportTemplate: key } : { reportTemplateId: key || null }),
  };
}

function ScopeChoice(props: { period: PeriodReportContext; isOne: boolean; onChange(isOne: boolean): void }) {
  const { period, isOne, onChange } = props;
  return (
    <div role="radiogroup" aria-label={texts.what} className="export-report__scopes">
      <RadioCard
        name="export-scope"
        checked={!isOne}
        icon="list"
        title={texts.all}
        hint={texts.allHint(period.period, period.scope, period.report.work.items.length)}
        onChange={() => onChange(false)}
      />
      <RadioCard
        name="export-scope"
        checked={isOne}
        icon="subtask"
        title={texts.one}
        hint={texts.oneHint}
        onChange={() => onChange(true)}
      />
    </div>
  );
}

interface ReportTemplateChoiceProps {
  isOne: boolean;
  templates: readonly ReportTemplateRecord[];
  value: string;
  onChange(key: string): void;
}

/**
 * The keys of these cards are the values that `choose` stores and `exportTaskReport` receives as
 * `kind`. Built-in reports come first, then the user's templates in the order of the list.
 */
function ReportTemplateChoice({ isOne, templates, value, onChange }: ReportTemplateChoiceProps) {
  type Card = readonly [key: string, title: string, hint: string];
  // Each text entry spreads into title and hint behind the key, so it must hold exactly these two
  // in this order to fit `Card`.
  const builtIn: Card[] = isOne
    ? TASK_REPORTS.map((kind) => [kind, ...texts.taskReports[kind]])
    : [[PERIOD_REPORT_CHOICE, ...texts.periodReport]];
  const own = templates.map(
    ({ id, name, workspaceName }): Card => [
      id,
      name,
      `${texts.ownFile} · ${uiTexts.report.file.ofWorkspace(workspaceName)}`,
    ],
  );
  return [...builtIn, ...own].map(([key, title, hint]) => (
    <RadioCard
      key={key}
      name="export-template"
      checked={key === value}
      title={title}
      hint={hint}
      onChange={() => onChange(key)}
    />
  ));
}

interface RadioCardProps {
  name: string;
  checked: boolean;
  icon?: IconName;
  title: string;
  hint: string;
  onChange(): void;
}

/**
 * The label wraps the input, so a click on the icon or the text selects it too. Cards with the
 * same `name` form one group for the arrow keys, hence separate names for scopes and templates.
 * `checked` comes from the parent, which has to take up `onChange` for the mark to move.
 */
function RadioCard({ name, checked, icon, title, hint, onChange }: RadioCardProps) {
  return (
    <label className="export-card">
      <input type="radio" name={name} checked={checked} onChange={onChange} />
      {icon && <Icon name={icon} />}
      <span className="export-card__text">
        <b>{title}</b>
        <span className="small muted">{hint}</span>
      </span>
    </label>
  );
}
