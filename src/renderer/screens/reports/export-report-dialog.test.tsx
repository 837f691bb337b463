/*
 * Runs the export dialog in a real browser over a fake bridge and checks which report is chosen,
 * what is sent for saving and when the dialog closes. openDialog seeds the settings, installs
 * default answers, lets a test override some of them and mounts the dialog with a week's report of
 * 60 pieces of work. The tests click by visible label and then read the sent payloads. Since
 * exports run asynchronously, results are polled for before the exact content is compared.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { ErrorCode } from '@qor/core/errors';
import { EMPTY_REPORT_CONFIG } from '@qor/core/report-files';
import { DEFAULT_SETTINGS, type Settings } from '@qor/core/settings';
import type { TableSheet } from '@qor/core/tables';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import { type FakeAnswers, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { button, lastToast, toasts } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { taskDetails } from '../../testing/task-details';
import { ExportReportDialog } from './export-report-dialog';
import { at, periodReportOf, taskReportOf, workOf } from './test-reports';

/**
 * Belongs to a personal workspace, which is why it is offered for the report of any workspace that
 * these tests open.
 */
const OWN: ReportTemplateRecord = {
  id: 'own',
  name: 'Báo cáo tuần của phòng',
  config: EMPTY_REPORT_CONFIG,
  fileId: 'file',
  updatedAt: 0,
  fileName: 'tuan.xlsx',
  workspaceId: 'personal',
  workspaceName: 'Cá nhân',
  workspaceKind: 'personal',
};
/**
 * Sixty is more than the fifty that one export of chosen work may hold, so the limit can be
 * reached.
 */
const WORK = Array.from({ length: 60 }, (_, index) => workOf(`Việc ${index + 1}`));

const NO_PAGES = { pages: [], images: {}, targets: [], missingFonts: [] };

/**
 * stored replaces single settings, and answers replaces single bridge calls. Without workspaceId
 * the dialog gets undefined for it.
 */
async function openDialog(stored: Partial<Settings> = {}, answers: FakeAnswers = {}, workspaceId?: string) {
  // Reassigned by the fake settings.update, so that each answer holds all changes made so far, as
  // a real store would.
  let settings = { ...DEFAULT_SETTINGS, ...stored };
  openVault({ settings });
  const bridge = installFakeBridge({
    account: { get: () => ({ profile: DEFAULT_PROFILE }) },
    settings: { update: (patch) => (settings = { ...settings, ...(patch as Partial<Settings>) }) },
    reports: { task: ({ id }) => taskReportOf(workOf(id)) },
    reportTemplates: { list: () => [OWN], exportReport: () => ({ canceled: false }) },
    tables: { save: () => ({ canceled: false }) },
  });
  // Comes after the defaults are installed, so that a test's own answers win over them.
  bridge.answer(answers);
  const onClose = vi.fn();
  const context = { profile: DEFAULT_PROFILE, unit: 'week', scope: 'Cá nhân', period: 'Tuần 11' } as const;
  await render(
    <ExportReportDialog
      period={{ ...context, report: periodReportOf(WORK) }}
      {...{ workspaceId, onClose }}
    />,
  );
  // A function and not a value, because it has to read the calls sent up to the moment it is
  // called; expect.poll calls it repeatedly.
  const saved = () => bridge.sent('tables.save') as { title: string; sheets: TableSheet[] }[];
  return { bridge, onClose, saved };
}

const card = (name: string) => page.getByRole('radio', { name });
/**
 * The non-digit after the title keeps 'Việc 5' from matching 'Việc 50'. It also means that the
 * accessible name must go on after the title.
 */
const task = (title: string) => page.getByRole('checkbox', { name: new RegExp(`^${title}\\D`) });

it('exports the built-in report in place of a template that is gone, and stays open until a file is saved', async () => {
  const { bridge, onClose, saved } = await openDialog(
    { reportTemplateId: 'gone' },
    { tables: { save: () => ({ canceled: true }) } },
  );
  // The stored id 'gone' is not in the list, which holds 'own' alone, so the built-in report is
  // checked instead.
  await expect.element(card('Mẫu của QOR')).toBeChecked();
  await button('Lưu ra Excel').click();
  // The first save was canceled and this one is refused. Exactly one toast is expected after both,
  // so canceling counts as no error and says nothing.
  bridge.answer({ tables: { save: () => refuse(ErrorCode.DISK_FULL) } });
  await button('Lưu ra Excel').click();
  await expect.poll(toasts).toHaveLength(1);
  expect(onClose).not.toHaveBeenCalled();

  bridge.answer({ tables: { save: () => ({ canceled: false }) } });
  await button('Lưu ra Excel').click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  expect(toasts()).toContain('Đã lưu báo cáo');
  // Index 2 is the third attempt, after the canceled and the refused one; all three were sent.
  const { title, sheets } = saved()[2]!;
  expect([title, ...sheets.map((sheet) => sheet.title)]).toEqual([
    'Báo cáo công việc - Tuần 11 - Cá nhân',
    'BÁO CÁO CÔNG VIỆC TUẦN',
    'Nội dung công việc',
  ]);
});

it("offers the templates of the report's workspace, and the user's own", async () => {
  // Builds a company template whose workspace has the same id as the template, so 'w1' names both.
  const of = (id: string, name: string) =>
    ({ ...OWN, id, name, workspaceId: id, workspaceName: id, workspaceKind: 'company' }) as const;
  const list = () => [OWN, of('w1', 'Mẫu An Phát'), of('w2', 'Mẫu Bình Minh')];
  // The report belongs to w1. The template of w1 and the personal one are shown, while that of w2
  // must be absent.
  await openDialog({}, { reportTemplates: { list } }, 'w1');
  await expect.element(card('Mẫu An Phát')).toBeVisible();
  await expect.element(card(OWN.name)).toBeVisible();
  // Checked last: the visible cards above prove that the list has loaded, so a missing card is not
  // merely one that has yet to appear.
  expect(card('Mẫu Bình Minh').query()).toBeNull();
});

it('remembers one report for periods and another for chosen work, and fills the chosen template', async () => {
  // The period report starts without a stored template, while the report for chosen work has
  // 'steps' stored, so the two choices can be told apart.
  const { bridge } = await openDialog({ taskReportTemplate: 'steps' });
  await card(OWN.name).click();
  await expect.element(card(OWN.name)).toBeChecked();
  await card('Chi tiết công việc đã chọn').click();
  // The choice just made for periods does not carry over; the report for chosen work shows its own
  // stored value.
  await expect.element(card('Bảng theo dõi từng bước')).toBeChecked();
  await expect.element(page.getByText('Hãy chọn ít nhất một công việc.')).toBeVisible();
  // No work has been chosen yet, so there is nothing to save.
  await expect.element(button('Lưu ra Excel')).toBeDisabled();

  // Back at the whole period the own template is still chosen, and the export gets all 60 rows.
  await card('Toàn bộ công việc').click();
  await button('Lưu ra Excel').click();
  await expect
    .poll(() => bridge.sent('reportTemplates.exportReport'))
    .toMatchObject([{ id: 'own', values: { 'report.scope': 'Cá nhân' }, rows: { length: 60 } }]);
  await card('Mẫu của QOR').click();
  // Two clicks on report cards give two updates. Switching between periods and chosen work stores
  // nothing, and the built-in report is stored as null.
  expect(bridge.sent('settings.update')).toEqual([{ reportTemplateId: 'own' }, { reportTemplateId: null }]);
});

it('tells what a saved report lacks, but not what its preview has told already', async () => {
  // What the export itself finds: one warning, with the place in the file that it is about.
  const found = { warnings: ['otherPeriod' as const], warningPlaces: { otherPeriod: ['THÁNG 11'] } };
  const { onClose } = await openDialog(
    { reportTemplateId: 'own' },
    {
      reportTemplates: {
        exportReport: () => ({ canceled: false, found }),
        // The preview reports the export's warning and one more, so it covers everything that the
        // later export will find.
        render: () => ({ ...NO_PAGES, ...found, warnings: ['otherPeriod', 'charts'] }),
      },
    },
  );
  await button('Lưu ra Excel').click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(1);
  // Nothing has been previewed so far, so the toast carries the full finding.
  expect(lastToast()).toMatchObject({ text: 'Đã lưu báo cáo', found });

  await button('Xem, in, lưu PDF').click();
  await expect.element(page.getByText('“THÁNG 11”')).toBeVisible();
  // Closes the preview, so that the button of the dialog can be reached again.
  await userEvent.keyboard('{Escape}');
  await button('Lưu ra Excel').click();
  await expect.poll(() => onClose.mock.calls).toHaveLength(2);
  // The second export finds the same warning, but the preview has shown it in the meantime, so the
  // toast leaves it out.
  expect(lastToast()).not.toHaveProperty('found.warnings');
});

it('runs one export at a time, and keeps the focus on its button meanwhile', async () => {
  // Does nothing until save is called; then it settles that call as canceled. The test thus
  // decides how long the export lasts.
  let cancel = () => {};
  const save = () =>
    new Promise<{ canceled: boolean }>((resolve) => (cancel = () => resolve({ canceled: true })));
  const { saved } = await openDialog({}, { tables: { save } });
  await button('Lưu ra Excel').click();
  await expect.element(button('Xem, in, lưu PDF')).toBeDisabled();
  // Focus is still on the save button, so Enter would start a second export if the running one did
  // not block it.
  await userEvent.keyboard('{Enter}');
  cancel();
  await expect.element(button('Lưu ra Excel')).toBeEnabled();
  // A button that gets the disabled attribute can lose the focus, so this checks that a keyboard
  // user is still in place afterwards.
  await expect.element(button('Lưu ra Excel')).toHaveFocus();
  // Counted after the first export has ended, so a second one that was merely put off would show
  // up too.
  expect(saved()).toHaveLength(1);
});

it('still exports when the templates cannot be listed', async () => {
  // A failed list raises an alert, and the built-in report, which needs no template from the list,
  // can still be saved.
  const { saved } = await openDialog({}, { reportTemplates: { list: () => refuse(ErrorCode.INTERNAL) } });
  await expect.element(page.getByRole('alert')).toBeVisible();
  await button('Lưu ra Excel').click();
  await expect.poll(saved).toHaveLength(1);
});

it('exports work in the order in which it was chosen, all as of one moment', async () => {
  // The two reports are made one second apart on either side of midnight, so they would disagree
  // on what is late if each used its own moment.
  const moments = [at('2026-03-10T23:59:59'), at('2026-03-11T00:00')];
  const { saved } = await openDialog(
    {},
    {
      reports: {
        // Each call takes the next moment from the list. Both tasks are due on 10 March: on time
        // at the first moment, one day late at the second.
        task: ({ id }) =>
          taskReportOf(workOf(id, { dueDate: '2026-03-10' }), { createdAt: moments.shift()! }),
      },
      tasks: { list: () => ({ items: [taskDetails({ id: 'Hồ sơ cũ', title: 'Hồ sơ cũ' })], total: 1 }) },
    },
  );
  await card('Chi tiết công việc đã chọn').click();
  await task('Việc 3').click();
  // 'Hồ sơ cũ' is not among the 60 pieces of work in the period; it comes from the answer of
  // tasks.list to the search.
  await page.getByRole('searchbox').fill('hồ sơ');
  await task('Hồ sơ cũ').click();
  // The work chosen before the search stays listed and checked, although its title does not match
  // the search.
  expect(page.getByRole('checkbox', { checked: true }).elements()).toHaveLength(2);

  await button('Lưu ra Excel').click();
  await expect.poll(saved).toHaveLength(1);
  const { title, sheets } = saved()[0]!;
  expect(title).toBe('Báo cáo tiến độ - 2 công việc - 10-03-2026');
  // The sheet numbers follow the order of choosing, after one summary sheet.
  expect(sheets.map(({ name }) => name)).toEqual(['Tổng hợp', '1. Việc 3', '2. Hồ sơ cũ']);
  // The second report was created on 11 March, yet it must be judged by the first moment, the same
  // that gives the title its date.
  expect(JSON.stringify(sheets)).not.toContain('Trễ 1 ngày');
});

it('takes no more than fifty pieces of work', async () => {
  await openDialog();
  await card('Chi tiết công việc đã chọn').click();
  // Choosing all stops at the limit: the first 50 of the 60 are taken, and the notice explains why
  // the rest are not.
  await button('Chọn tất cả').click();
  await expect.element(page.getByText('Mỗi lần xuất tối đa 50 công việc.')).toBeVisible();
  // Brings the end of the list into view before the boxes around the limit are looked up.
  page.getByRole('list').element().lastElementChild!.scrollIntoView();
  await expect.element(task('Việc 51')).toBeDisabled();

  // Unchecks one piece of work, which leaves 49 and makes room for another.
  await task('Việc 50').click();
  // The free place can go to any piece of work, not just to the next in the list.
  await task('Việc 60').click();
  // With 'Việc 60' the count is 50 again, so the one just dropped cannot be taken back. The limit
  // goes by count and not by position.
  await expect.element(task('Việc 50')).toBeDisabled();
});
