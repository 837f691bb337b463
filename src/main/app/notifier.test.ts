/*
 * Checks the wording of notifications apart from their delivery. The first tests call `contentOf`
 * directly and compare bodies. The last one sends notifications through `createNotifier` under a
 * faked clock, and looks at what was shown and what a click hands back.
 */
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { AppNotification } from '../base/notification';
import type { DesktopNotification } from '../platform/port';
import { contentOf, createNotifier } from './notifier';

const task: AppNotification = {
  type: 'reminder',
  id: 'r',
  remindAt: 0,
  title: 'Nộp báo cáo',
  workspaceName: 'Cá nhân',
  taskId: 't',
  dueDate: '2026-03-09',
  dueTime: '14:30',
};
const document: AppNotification = {
  type: 'reminder',
  id: 'r',
  remindAt: 0,
  title: 'Hợp đồng',
  workspaceName: 'Cá nhân',
  documentId: 'd',
  expiresOn: '2026-03-09',
};

// The rows without a time or an expiry date show that a missing part takes its separator with it.
// In the last row `continues` outweighs the phase.
it.each([
  [task, 'Hạn: 09/03/2026 14:30 · Cá nhân'],
  [{ ...task, dueTime: null }, 'Hạn: 09/03/2026 · Cá nhân'],
  [document, 'Hết hiệu lực: 09/03/2026 · Cá nhân'],
  [{ ...document, expiresOn: null }, 'Cá nhân'],
  [
    { type: 'summary', count: 4, titles: ['Nộp báo cáo', 'Ký hợp đồng', 'Gọi khách', 'Họp'] },
    'Bạn có 4 lời nhắc: Nộp báo cáo; Ký hợp đồng; Gọi khách; Họp',
  ],
  [
    { type: 'phase_end', phase: 'focus', continues: true },
    'Phiên tập trung cho giai đoạn tiếp theo đã bắt đầu.',
  ],
] satisfies [AppNotification, string][])('says when something is due and where', (notification, body) => {
  expect(contentOf(notification, false).body).toBe(body);
});

it('names as many reminders at once as Windows shows', () => {
  const titles = Array.from({ length: 30 }, (_, index) => `${index + 1}. Nộp tờ khai thuế giá trị gia tăng`);
  const { body } = contentOf({ type: 'summary', count: 30, titles }, false);
  // Ten titles fit, as 200 / (18 + 2) = 10, and each may have 200 / 10 - 2 = 18 characters: 17 of
  // its own and the ellipsis. The other 20 are only counted.
  expect(body).toMatch(/^Bạn có 30 lời nhắc: 1\. Nộp tờ khai th…; .*; 10\. Nộp .*… và 20 lời nhắc khác$/);
  expect(body.length).toBeLessThan(256);
});

// Fake timers replace Date as well, so the notifier's `new Date()` gives the time that a test
// sets.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it('shows a notification unless it is unwanted, and nothing private while the screen is locked', () => {
  const shown: DesktopNotification[] = [];
  const opened: AppNotification[] = [];
  // The notifier asks through a function on every call, so the screen can be locked halfway
  // through the test.
  let isScreenLocked = false;
  const notify = createNotifier({
    notifications: { isSupported: () => true, show: (notification) => shown.push(notification) },
    icon: 'icon.png',
    isScreenLocked: () => isScreenLocked,
    onOpen: (notification) => opened.push(notification),
  });
  const quiet = { ...DEFAULT_SETTINGS, dndEnabled: true };

  // Months count from zero: 2 is March. At 23:59 the default quiet hours apply, and at 7:00 they
  // no longer do.
  vi.setSystemTime(new Date(2026, 2, 9, 23, 59));
  notify(task, quiet);
  notify(task, { ...DEFAULT_SETTINGS, notificationsEnabled: false });
  expect(shown).toEqual([]);

  vi.setSystemTime(new Date(2026, 2, 10, 7, 0));
  notify(task, quiet);
  isScreenLocked = true;
  notify(task, quiet);
  // A locked screen withholds the titles but not their number.
  notify({ type: 'summary', count: 4, titles: ['Lương', 'Thuế', 'Họp', 'Nợ'] }, quiet);
  expect(shown.map(({ title, body }) => [title, body])).toEqual([
    ['Nộp báo cáo', 'Hạn: 09/03/2026 14:30 · Cá nhân'],
    ['QOR', 'Bạn có một lời nhắc công việc.'],
    ['QOR', 'Bạn có 4 lời nhắc.'],
  ]);
  // The click returns the whole notification, not the text that was shown, so its ids are still
  // there to open the task.
  shown[0]!.onClick();
  expect(opened).toEqual([task]);
});
