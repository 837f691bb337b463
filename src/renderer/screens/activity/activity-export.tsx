/*
 * Turns the activity history into a workbook that is either saved or previewed for printing.
 * Nothing is fetched until a menu item is chosen; then the history is read in one call and, if the
 * filter leaves it whole, the work log follows page by page. The history has to come first,
 * because without a period its oldest entry decides how far back the log is read. Both results
 * become sheets of one export object, which the menu saves at once or keeps while the preview
 * dialog is open.
 */
import { addDays, type DateRange, dayOf, laterDay } from '@qor/core/dates';
import { formatDay, formatTime } from '@qor/core/formats';
import { MAX_ACTIVITY, MAX_PAGE_SIZE, MAX_RANGE_DAYS } from '@qor/core/limits';
import type { TableSheet } from '@qor/core/tables';
import { useState } from 'react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { ActivityEntry, ActivityList } from '../../../shared/records/activity';
import type { WorkLog } from '../../../shared/records/reports';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { useToday } from '../../client/use-now';
import { uiTexts } from '../../texts/ui-texts';
import { RenderedPreviewDialog } from '../../ui/pages/rendered-preview-dialog';
import { logSheet } from '../reports/period-sheets';
import { type ReportExport, workbookExport } from '../reports/report-exports';
import { column, cutCellText, metaText, rowsByDay, rowsOrEmpty } from '../reports/report-format';
import { describeActivity } from '../shared/history-texts';
import { MoreMenu } from '../shared/more-menu';

/**
 * The history is read in one call with this limit, not in pages. When entries remain beyond it,
 * the sheet says how many it holds.
 */
const ACTIVITY_EXPORT_LIMIT = MAX_ACTIVITY;
const WHOLE_LOG_PAGE = MAX_PAGE_SIZE;

const texts = uiTexts.activity;

/**
 * The limit is left out because the screen and the export each add their own to the same filter.
 */
export type ActivityFilter = Omit<IpcPayload<'activity', 'list'>, 'limit'>;

type WholeLog = Pick<WorkLog, 'items' | 'isTruncated'>;

/** Without a period the work log reaches as far back as the listed entries, and no further than a report may. */
function activityExportRange(
  entries: readonly ActivityEntry[],
  period: DateRange | undefined,
  today: string,
): DateRange {
  if (period) return period;
  // Relies on the entries coming newest first, so that the last is the oldest. An empty list gives
  // undefined, and the range shrinks to today alone.
  const oldest = entries.at(-1);
  // The later day wins. If the oldest entry is 10 days old, the log starts 10 days ago; if it is
  // 1500 days old, it starts MAX_RANGE_DAYS before today.
  const from = laterDay(oldest ? dayOf(oldest.createdAt) : today, addDays(today, -MAX_RANGE_DAYS));
  return { from, to: today };
}

/** Oldest first. The main process ends the paging, and says then whether it left entries out. */
async function loadWholeLog(range: DateRange & { workspaceId?: string }): Promise<WholeLog> {
  const items: WorkLog['items'] = [];
  for (;;) {
    // The offset is the number of entries gathered so far, so a page that comes back shorter than
    // the limit leaves no gap before the next.
    const page = await ipcClient.reports.log({ ...range, limit: WHOLE_LOG_PAGE, offset: items.length });
    items.push(...page.items);
    // Pages arrive newest first, so one reversal at the end orders the whole log. Whether entries
    // were left out is taken from the last page.
    if (!page.hasMore) return { items: items.reverse(), isTruncated: page.isTruncated };
  }
}

function activityLogSheets(
  { items, hasMore, report }: ActivityList & { report: WholeLog | null },
  note: string,
): TableSheet[] {
  const { time, subject, title, action, workspace } = texts.logColumns;
  // Rows are grouped by day through `at`, which is why createdAt is copied to that name. The cells
  // must keep the order of the columns declared in the block below.
  const rows = rowsByDay(
    items.map((entry) => ({ ...entry, at: entry.createdAt })),
    (entry) => [
      formatTime(entry.at),
      texts.subjects[entry.subject],
      entry.title,
      cutCellText(describeActivity(entry)),
      entry.workspaceName,
    ],
  );
  const block = {
    text: hasMore ? [texts.logTruncated(items.length)] : [],
    columns: [
      column(time, 12),
      column(subject, 14),
      column(title, 50),
      column(action, 50),
      column(workspace, 24),
    ],
    rows: rowsOrEmpty(rows, texts.empty),
  };
  const sheet = { name: texts.logSheet, title: texts.logHeading, note, isLandscape: true, blocks: [block] };
  // Null means the log was not asked for, and drops the sheet. A log that was read but is empty
  // still gets its own.
  return report ? [sheet, logSheet({ log: report })] : [sheet];
}

async function exportActivity(filter: ActivityFilter, scope: string, today: string): Promise<ReportExport> {
  const { workspaceId, period } = filter;
  const list = await ipcClient.activity.list({ ...filter, limit: ACTIVITY_EXPORT_LIMIT });
  // The work log knows none of these filters: beside a narrowed history it would tell of other things.
  const isNarrowed = Boolean(filter.subject || filter.group || filter.search);
  // Waits for the list, since the range is worked out from its entries. An undefined workspaceId
  // leaves the log open to all workspaces.
  const report = isNarrowed
    ? null
    : await loadWholeLog({ ...activityExportRange(list.items, period, today), workspaceId });
  const days = period ? `${formatDay(period.from)} – ${formatDay(period.to)}` : texts.allTime;
  return workbookExport(
    texts.logFile(scope),
    activityLogSheets({ ...list, report }, metaText([], scope, days)),
  );
}

/** `scope` names the workspace, or all of them. */
export function ActivityExportMenu({ filter, scope }: { filter: ActivityFilter; scope: string }) {
  const showToast = useUiStore((state) => state.showToast);
  const run = useAction();
  const today = useToday();
  const [previewed, setPreviewed] = useState<ReportExport | null>(null);
  const build = () => exportActivity(filter, scope, today);

  async function save(): Promise<void> {
    // Building and saving are both awaited, so the toast appears after the file is done, and not
    // when the user cancels.
    const { canceled } = await (await build()).save();
    if (!canceled) showToast({ text: texts.exported });
  }

  return (
    <>
      <MoreMenu
        label={texts.exportLog}
        text={texts.exportLog}
        items={[
          { label: texts.exportExcel, icon: 'download', onSelect: () => run(save) },
          {
            label: texts.exportPrint,
            icon: 'print',
            // The preview opens once the export is built; if building fails, the state is not set
            // and no dialog appears.
            onSelect: () => run(async () => setPreviewed(await build())),
          },
        ]}
      />
      {previewed && (
        <RenderedPreviewDialog
          title={previewed.title}
          load={previewed.render}
          onClose={() => setPreviewed(null)}
        />
      )}
    </>
  );
}
