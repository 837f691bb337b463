/*
 * Prepares period and task reports for preview and saving, and gives both the same `ReportExport`
 * shape so that the caller need not know which kind it holds. Each path settles a title and then
 * splits: with a template the values go to the template calls, without one finished sheets go to
 * the table calls. A period report is already at hand and is prepared at once, while task reports
 * and the profile are first fetched over IPC. Rendering and saving happen when the returned
 * functions are called.
 */
import type { Profile } from '@qor/core/account';
import { dayOf } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import type { ReportPeriodUnit } from '@qor/core/periods';
import type { TableSheet } from '@qor/core/tables';
import { cutText } from '@qor/core/text';
import type { RenderedPages } from '@qor/office/page-model';
import type { SaveResult } from '../../../shared/records/dialogs';
import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import type { PeriodReport, TaskReport } from '../../../shared/records/reports';
import { ipcClient } from '../../client/ipc-client';
import { uiTexts } from '../../texts/ui-texts';
import { summarySheet, workSheet } from './period-sheets';
import { instantText, type MetaLines } from './report-format';
import { periodReportValues, type ReportValues, taskReportValues } from './report-values';
import { progressSheets, taskTableSheet } from './task-sheets';

/**
 * Counted before `fileName` adds its own words and the date, so the finished title can be longer.
 */
const MAX_NAME_IN_TITLE = 100;

/** A report that is ready to leave the program, whether as a built-in workbook or in a template of the user's. */
export interface ReportExport {
  /** The file's name is made from it. */
  title: string;
  /** What the file itself has no place to say. */
  warning?: string;
  render(): Promise<RenderedPages>;
  save(): Promise<SaveResult>;
}

/** The report on screen, with the words that name its workspaces and its period. */
export interface PeriodReportContext {
  report: PeriodReport;
  profile: Profile;
  unit: ReportPeriodUnit;
  scope: string;
  period: string;
}

/**
 * Both functions close over the same `sheets`, so the preview and the saved file are made from
 * identical content.
 */
export function workbookExport(title: string, sheets: TableSheet[]): ReportExport {
  return {
    title,
    render: () => ipcClient.tables.render({ sheets }),
    save: () => ipcClient.tables.save({ title, sheets }),
  };
}

function templateExport(
  title: string,
  template: ReportTemplateRecord,
  { values, rows, isTruncated }: ReportValues,
): ReportExport {
  // Built once and used for both calls. Only the template's id and fields go along; the file
  // itself is not part of this message.
  const content = { id: template.id, fields: template.config.fields, values, rows };
  return {
    title,
    ...(isTruncated && { warning: uiTexts.report.truncated(rows.length) }),
    render: () => ipcClient.reportTemplates.render(content),
    save: () => ipcClient.reportTemplates.exportReport({ title, ...content }),
  };
}

/**
 * Lines without a value are left out, so a profile with no department gives no empty entry. Task
 * reports pass no scope and rely on the default.
 */
function reportMetaLines({ createdAt }: { createdAt: number }, profile: Profile, scope = ''): MetaLines {
  const { meta } = uiTexts.report;
  const lines: MetaLines = [
    [meta.name, profile.displayName],
    [meta.jobTitle, profile.jobTitle],
    [meta.department, profile.department],
    [meta.organization, profile.organization],
    [meta.scope, scope],
    [meta.createdAt, instantText(createdAt)],
  ];
  return lines.filter(([, value]) => value);
}

function periodSheets({ report, profile, unit, scope }: PeriodReportContext): TableSheet[] {
  const summary = summarySheet(report, {
    title: uiTexts.report.heading[unit],
    subtitle: uiTexts.report.subtitle(formatDay(report.from), formatDay(report.to)),
    meta: reportMetaLines(report, profile, scope),
  });
  return [summary, workSheet(report)];
}

export function exportPeriodReport(
  context: PeriodReportContext,
  template?: ReportTemplateRecord,
): ReportExport {
  const { report, profile, scope, period } = context;
  const title = uiTexts.report.fileName(period, scope);
  // The context goes to the sheets whole because they need `unit` for the heading; the template
  // path does without it.
  if (!template) return workbookExport(title, periodSheets(context));
  return templateExport(title, template, periodReportValues(report, { profile, scope, ...template.config }));
}

/**
 * Needs at least one report. A single one lends its own title, cut to the limit, while several are
 * named by their count. The slashes of the formatted day become hyphens, as a slash would separate
 * folders in a file name.
 */
function taskReportFileName(reports: readonly TaskReport[]): string {
  const { task, createdAt } = reports[0]!;
  const { fileName, workCount } = uiTexts.taskReport;
  const name = reports.length === 1 ? cutText(task.title, MAX_NAME_IN_TITLE) : workCount(reports.length);
  return fileName(name, formatDay(dayOf(createdAt)).replaceAll('/', '-'));
}

/** The moment of the first answer stands for all: midnight may pass between two of them. */
async function loadTaskReports(taskIds: readonly string[]): Promise<TaskReport[]> {
  const reports: TaskReport[] = [];
  // Fetched one after another, so the reports keep the order of the ids and the first answer is
  // there when later ones look for its time. If one request fails, the whole export fails.
  for (const id of taskIds) {
    const report = await ipcClient.reports.task({ id });
    // Example: answers made at 23:59 and 00:01 both carry 23:59, so the file name and the sheets
    // speak of one day.
    reports.push({ ...report, createdAt: reports[0]?.createdAt ?? report.createdAt });
  }
  return reports;
}

/** `kind` is one of `TASK_REPORTS`; it counts only without a template. */
export async function exportTaskReport(
  taskIds: readonly string[],
  kind: string,
  template?: ReportTemplateRecord,
): Promise<ReportExport> {
  const { profile } = await ipcClient.account.get();
  const reports = await loadTaskReports(taskIds);
  const title = taskReportFileName(reports);
  if (template) {
    return templateExport(
      title,
      template,
      taskReportValues(reports, { profile, fields: template.config.fields }),
    );
  }
  // A kind other than 'steps' gets the progress sheets, so a new built-in report needs its own
  // case here.
  const sheetsOf = kind === 'steps' ? taskTableSheet : progressSheets;
  return workbookExport(title, sheetsOf(reports, reportMetaLines(reports[0]!, profile)));
}
