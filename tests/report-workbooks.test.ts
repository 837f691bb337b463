/*
 * Builds report sheets from a generated year of data and checks the workbooks made from them. The
 * database, the service and the May report are set up once when the module loads, and both tests
 * read them. One test looks for faults in each written workbook, the other compares the text of
 * the summary in both forms of output.
 */
import type { TableSheet } from '@qor/core/tables';
import { createFontMetrics } from '@qor/office/font-metrics';
import { readTable } from '@qor/office/tables/read-table';
import { renderTables } from '@qor/office/tables/render-tables';
import { workbookFaults } from '@qor/office/tables/test-checks';
import { writeTables } from '@qor/office/tables/write-tables';
import { expect, it } from 'vitest';
import { addYearOfPapers } from '../bench/year-of-papers';
import { makeYearOfWork } from '../bench/year-of-work';
import { openTestDatabase } from '../src/main/database/test-database';
import { ReportService } from '../src/main/modules/reports/report-service';
import { logSheet, summarySheet, workSheet } from '../src/renderer/screens/reports/period-sheets';
import { progressSheets, taskTableSheet } from '../src/renderer/screens/reports/task-sheets';
import { tables } from '../src/shared/contract/tables';

/** The whole way of a report: from the database through the window's builders and the contract to the file. */

const until = Date.parse('2026-06-17T15:20');
const MAY = { from: '2026-05-01', to: '2026-05-31' };
const META = [['Người báo cáo', 'Trần Thị Ánh']] as const;

const db = openTestDatabase();
addYearOfPapers(db, makeYearOfWork(db, { tasks: 400, focusSessions: 150, until }), { documents: 150, until });
/**
 * The service gets the same fixed moment that the data ends at, so the figures do not depend on
 * the day the tests run.
 */
const reports = new ReportService({ db, now: () => until });
const period = reports.get(MAY);
const summary = summarySheet(period, { title: 'BÁO CÁO', subtitle: 'Tháng 5', meta: META });
/**
 * At least one of these twelve must have subtasks, or the case for one piece of work has nothing
 * to build from.
 */
const chosen = period.work.items.slice(0, 12).map((task) => reports.task(task));

it.each<[string, TableSheet[]]>([
  ['a period', [summary, workSheet(period)]],
  ['the work log', [logSheet({ log: reports.log({ ...MAY, limit: 500, offset: 0 }) })]],
  ['one piece of work', progressSheets([chosen.find(({ task }) => task.subtasks.length > 0)!], META)],
  ['several pieces of work', progressSheets(chosen, META)],
  ['their steps', taskTableSheet(chosen, META)],
])('writes a valid workbook about %s', { timeout: 180_000 }, async (_, built) => {
  // The writer gets what the contract returns, not the sheets as built, so a sheet that the
  // contract refuses fails here.
  const { sheets } = tables.render.parse({ sheets: built });
  expect(await workbookFaults(writeTables(sheets))).toEqual([]);
});

it('says the same in the workbook and on paper', () => {
  // Cells are either plain strings or objects with text, and blank ones are dropped because paper
  // has no item for them to match.
  const inWorkbook = readTable(writeTables([summary]))
    .flatMap(({ rows }) => rows.flatMap(({ cells }) => cells))
    .map((cell) => (typeof cell === 'string' ? cell : (cell?.text ?? '')))
    .filter(Boolean);
  const { pages } = renderTables([summary], { metrics: createFontMetrics(() => null) });
  const onPaper = pages.flatMap(({ items }) =>
    items.flatMap((item) => (item.type === 'text' ? item.text : [])),
  );

  const { done, counted } = period.current.tasks;
  // This keeps the next check from passing on a report in which nothing was done.
  expect(done).toBeGreaterThan(0);
  expect(inWorkbook).toContain(`${done}/${counted}`);
  // Each text of the workbook must appear on paper as a whole item. Order, repetition and
  // additional text on paper are not compared.
  expect(onPaper).toEqual(expect.arrayContaining(inWorkbook));
});
