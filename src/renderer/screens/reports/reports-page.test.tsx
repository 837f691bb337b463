/*
 * Drives the reports page in a browser against a fake bridge, checking both what the user sees and
 * which requests leave the page. Each test starts with openReports, which opens the vault,
 * installs the bridge, renders the page in a memory router and waits for a heading before it hands
 * the bridge back. The bridge records the requests sent, so a test can prove that a wrong input
 * caused none. Address sits beside the page in the same router and prints its query string, which
 * makes changes of the address visible to the assertions.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { MemoryRouter, useLocation } from 'react-router';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { PeriodReport, WorkLogEntry } from '../../../shared/records/reports';
import { installFakeBridge, refuse } from '../../testing/fake-bridge';
import { button } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { ReportsPage } from './reports-page';
import { NOW, periodReportOf, stepOf, workOf } from './test-reports';

/**
 * The brackets make an empty query string testable: "[]" is a definite text, while an empty string
 * would be found in anything.
 */
const Address = () => <output data-testid="address">{`[${useLocation().search}]`}</output>;

/**
 * The defaults give an empty report, no log events and no templates, so a test names only what it
 * is about.
 */
async function openReports(
  report: Partial<PeriodReport> = {},
  { address = '/reports', events = 0, list = (): never[] => [] } = {},
) {
  openVault();
  const event: WorkLogEntry = { kind: 'done', at: NOW, title: 'Việc', parentTitle: null, workspaceName: '' };
  const bridge = installFakeBridge({
    account: { get: () => ({ profile: DEFAULT_PROFILE }) },
    reportTemplates: { list },
    reports: {
      // The answer echoes the dates that were asked for, as a label built from the report needs
      // them. The overrides are spread last and win.
      get: ({ from, to }) => periodReportOf([], { from, to, ...report }),
      // Behaves like a log with the given number of events: with 401 events, a limit of 400 gives
      // 400 items and hasMore is true.
      log: ({ limit = 0 }) => ({
        items: Array(Math.min(limit, events)).fill(event),
        hasMore: limit < events,
        isTruncated: false,
      }),
    },
  });
  await render(
    <MemoryRouter initialEntries={[address]}>
      <ReportsPage />
      <Address />
    </MemoryRouter>,
  );
  await expect.element(page.getByRole('heading', { name: 'Giấy tờ trong kỳ' })).toBeVisible();
  return bridge;
}

it('opens on the workspace that the address names, and cleans the address', async () => {
  const bridge = await openReports({}, { address: '/reports?workspace=company' });
  await expect.element(page.getByTestId('address')).toHaveTextContent('[]');
  // The request carries the workspace although the address is already empty, so the choice must
  // outlive the cleaning.
  expect(bridge.sent('reports.get')).toMatchObject([{ workspaceId: 'company' }]);
});

it('keeps an open designer in the address, for the screen that a lock brings back', async () => {
  await openReports({}, { address: '/reports?workspace=company' });
  await button('Cấu hình mẫu xuất').click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
  // An empty configure still counts as an open designer; only a missing one means closed.
  await expect.element(page.getByTestId('address')).toHaveTextContent('[?workspace=company&configure=]');
  await button('Đóng').click();
  await expect.element(page.getByTestId('address')).toHaveTextContent('[]');
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

it('says why the templates cannot be configured, and opens them once their list loads', async () => {
  const bridge = await openReports({}, { list: () => refuse('INTERNAL') });
  await button('Cấu hình mẫu xuất').click();
  await expect.element(page.getByRole('dialog').getByRole('alert')).toBeVisible();
  // Replaces the refusal, so that the retry gets an empty list. An empty list is enough to open
  // the designer.
  bridge.answer({ reportTemplates: { list: () => [] } });
  await button('Thử lại').click();
  await expect.element(page.getByText('Chưa có tệp nào')).toBeVisible();
});

it('asks only for ranges that can be reported on, each with the one before it', async () => {
  const bridge = await openReports();
  const last = () => bridge.sent('reports.get').at(-1);
  await button('Tùy chọn').click();
  await page.getByLabelText('Từ ngày').fill('2020-03-01');
  await page.getByLabelText('Đến ngày').fill('2020-03-10');
  await userEvent.keyboard('{Enter}');
  // The chosen range has ten days, both ends included, and so has the one before it, which ends on
  // the leap day 29 February 2020.
  const valid = { from: '2020-03-01', to: '2020-03-10', before: { from: '2020-02-20', to: '2020-02-29' } };
  // toEqual ignores keys that are undefined, so a workspaceId without a value doesn't matter here.
  await expect.poll(last).toEqual(valid);

  await page.getByLabelText('Đến ngày').fill('2020-02-29');
  await userEvent.keyboard('{Enter}');
  await expect
    .element(page.getByRole('alert'))
    .toHaveTextContent('Ngày kết thúc phải từ ngày bắt đầu trở đi.');
  await page.getByLabelText('Đến ngày').fill('2023-03-05');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Khoảng thời gian dài nhất là 3 năm.');
  // Neither the reversed range nor the one that is a day too long has reached the bridge. The next
  // step moves the end back by one day, to the last one allowed.
  expect(last()).toEqual(valid);
  await page.getByLabelText('Đến ngày').fill('2023-03-04');
  await userEvent.keyboard('{Enter}');
  await expect.poll(last).toMatchObject({ to: '2023-03-04' });
});

it('folds steps beyond the fourth, counts all work of a workspace, and exports one piece', async () => {
  const stepsOf = (count: number) =>
    Array.from({ length: count }, (_, index) => stepOf(`Bước ${count}.${index + 1}`));
  // With the two pieces that have steps, these make 300. The heading must count them all, although
  // the last, number 297, isn't in the page yet.
  const more = Array.from({ length: 298 }, (_, index) => workOf(`Việc ${index}`));
  const items = [workOf('Bốn', { subtasks: stepsOf(4) }), workOf('Năm', { subtasks: stepsOf(5) }), ...more];
  await openReports({ work: { items, isTruncated: false } });

  await expect.element(page.getByRole('heading', { name: 'Cá nhân' })).toHaveTextContent('300 công việc');
  expect(page.getByText('Việc 297').query()).toBeNull();
  // Four steps of the first piece and four of the second. The fifth step of the second waits
  // behind the button.
  expect(page.getByText(/↳ Bước/).elements()).toHaveLength(8);
  await button('Xem thêm 1 việc con').click();
  await expect.element(page.getByText('↳ Bước 5.5')).toBeVisible();

  // The window of the tests is half a screen wide.
  expect(button('Bốn').element().clientHeight).toBeLessThan(30);
  await button('Xuất chi tiết: Bốn').click();
  await expect.element(page.getByRole('checkbox', { checked: true })).toHaveAccessibleName(/^Bốn/);
});

it.each([
  [400, '400 hoạt động, mới nhất ở trên'],
  [401, 'Chỉ xem 400 hoạt động mới nhất ở đây.'],
])('reads a log of %i events page by page as it is scrolled, up to its bound', async (events, end) => {
  const bridge = await openReports({}, { events });
  const scrolled = () => {
    // Scrolling to the log and then to its button, when there is one, sets off the loading. The
    // poll repeats this until the closing text appears.
    page.getByRole('heading', { name: 'Nhật ký làm việc' }).element().scrollIntoView();
    button('Tải thêm').query()?.scrollIntoView();
    return document.body.textContent;
  };
  await expect.poll(scrolled).toContain(end);
  // The limit grows by 40 with each request: 40, 80, up to 400. Matching the whole array also
  // proves that no eleventh request follows, even with 401 events.
  const limits = Array.from({ length: 10 }, (_, index) => ({ limit: 40 * (index + 1) }));
  expect(bridge.sent('reports.log')).toMatchObject(limits);
});

it('tells the sums of the trend, and the values of each point that the keys walk to', async () => {
  const point = (key: string, completed: number) => ({
    key,
    completed,
    created: 1,
    documents: 0,
    focusMs: 90_000,
  });
  const points = [point('2026-01-01', 3), point('2026-02-01', 4), point('2026-03-01', 5)];
  await openReports({ series: { step: 'month', points } });
  const legend = () => document.querySelector('.line-chart [aria-live]')!.textContent;
  expect(legend()).toBe('Cả kỳHoàn thành12Tạo mới3Giấy tờ0');

  (page.getByRole('application').element() as HTMLElement).focus();
  await userEvent.keyboard('{Home}');
  await expect.poll(legend).toMatch(/^tháng 3.*Hoàn thành5/);
  // March is the last point, so ArrowRight stays there and ArrowLeft then leads to February.
  await userEvent.keyboard('{ArrowRight}{ArrowLeft}');
  await expect.poll(legend).toMatch(/^tháng 2.*Hoàn thành4/);

  await button('Tập trung').click();
  // Each point has 90,000 ms, or 1.5 minutes, which is rounded to 2 before the sum: 3 × 2 = 6.
  // Rounding the sum of 4.5 minutes couldn't give 6.
  await expect.poll(legend).toBe('Cả kỳPhút tập trung6');
});
