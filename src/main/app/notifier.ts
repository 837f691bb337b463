/*
 * Decides whether a notification is shown, and puts it into words. The notifier first checks the
 * user's settings and the quiet hours, then has `contentOf` choose title and body by the
 * notification's type. Private details are left out when the settings ask for it or the screen is
 * locked. A click passes the original notification on, whatever was shown of it.
 */
import type { FocusPhase } from '@qor/core/focus-timer';
import { formatDay } from '@qor/core/formats';
import { isWithinDoNotDisturb } from '@qor/core/notifications';
import type { Settings } from '@qor/core/settings';
import { cutText } from '@qor/core/text';
import type { AppNotification, DocumentReminder, TaskReminder } from '../base/notification';
import type { Notifications } from '../platform/port';
import { APP_NAME } from './build';

export interface NotificationContent {
  title: string;
  body: string;
}

/**
 * The Record type demands a text for each phase, so a new phase does not compile until it has one.
 */
const PHASE_END_TEXT: Readonly<Record<FocusPhase, NotificationContent>> = {
  focus: { title: 'Hoàn thành phiên tập trung', body: 'Đã đến lúc nghỉ ngơi một chút.' },
  short_break: { title: 'Hết giờ nghỉ', body: 'Sẵn sàng cho phiên tập trung tiếp theo?' },
  long_break: { title: 'Hết giờ nghỉ dài', body: 'Sẵn sàng cho phiên tập trung tiếp theo?' },
};
/**
 * Used in place of the phase's own text, whichever phase has ended, when the notification says
 * that the timer continues.
 */
const CONTINUES_TEXT: Readonly<NotificationContent> = {
  title: 'Hết giờ nghỉ',
  body: 'Phiên tập trung cho giai đoạn tiếp theo đã bắt đầu.',
};

/**
 * Gives an empty text when there is no date, which the caller then drops. A time without a date is
 * not shown either.
 */
function dueText(reminder: TaskReminder | DocumentReminder): string {
  // Tells the two kinds apart by the presence of the key, not its value: a task's reminder must
  // not carry `documentId`, even as undefined.
  if ('documentId' in reminder) {
    return reminder.expiresOn ? `Hết hiệu lực: ${formatDay(reminder.expiresOn)}` : '';
  }
  const { dueDate, dueTime } = reminder;
  if (!dueDate) return '';
  return `Hạn: ${formatDay(dueDate)}${dueTime ? ` ${dueTime}` : ''}`;
}

function reminderContent(
  reminder: TaskReminder | DocumentReminder,
  hideContent: boolean,
): NotificationContent {
  // Hidden content reveals only whether a task or a document is meant: no title, date or
  // workspace.
  if (hideContent) {
    const isOfDocument = 'documentId' in reminder;
    const body = isOfDocument ? 'Bạn có một lời nhắc giấy tờ.' : 'Bạn có một lời nhắc công việc.';
    return { title: APP_NAME, body };
  }
  // Without the filter, a reminder that has no date would begin with the separator.
  const body = [dueText(reminder), reminder.workspaceName].filter(Boolean).join(' · ');
  return { title: reminder.title, body };
}

/** Windows shows 255 characters. Each title gets its share of them, and is cut to no less than can be recognised. */
const TITLES_LENGTH = 200;
/**
 * Counts the ellipsis too: a title that is cut to 18 keeps at most 17 characters of its own.
 */
const MIN_TITLE_LENGTH = 18;
const BETWEEN_TITLES = '; ';

/**
 * Names as many titles as fit and counts the rest. The fewer there are, the longer each may be:
 * four get 200 / 4 - 2 = 48 characters each, ten get 18.
 */
function summaryText(count: number, titles: readonly string[]): string {
  const text = `Bạn có ${count} lời nhắc`;
  const named = titles.slice(0, Math.floor(TITLES_LENGTH / (MIN_TITLE_LENGTH + BETWEEN_TITLES.length)));
  // Hidden content comes here with no titles. Returning now also keeps the next line from dividing
  // by zero.
  if (named.length === 0) return `${text}.`;
  const share = Math.floor(TITLES_LENGTH / named.length) - BETWEEN_TITLES.length;
  const list = named.map((title) => (title.length > share ? `${cutText(title, share - 1)}…` : title));
  // Measured against `count`, not the titles given: 30 reminders with 10 named leave 20 others.
  const others = count > named.length ? ` và ${count - named.length} lời nhắc khác` : '';
  return `${text}: ${list.join(BETWEEN_TITLES)}${others}`;
}

/** Only reminders say anything private. */
export function contentOf(notification: AppNotification, hideContent: boolean): NotificationContent {
  switch (notification.type) {
    case 'reminder':
      return reminderContent(notification, hideContent);
    case 'summary':
      return {
        title: APP_NAME,
        body: summaryText(notification.count, hideContent ? [] : notification.titles),
      };
    case 'phase_end':
      return notification.continues ? CONTINUES_TEXT : PHASE_END_TEXT[notification.phase];
    case 'focus_suspended':
      return {
        title: 'Đã tạm dừng phiên tập trung',
        body: 'Thiết bị vừa ngủ nên bộ đếm được tạm dừng.',
      };
    case 'update_ready':
      return {
        title: 'Có phiên bản QOR mới',
        body: `Bản ${notification.version} đã tải xong. Mở QOR để xem có gì mới và cài đặt.`,
      };
    default:
      // Reached only by a type that has no case above; the cast is needed because the compiler
      // sees no type left here.
      throw new Error(`Unknown notification type: ${(notification as { type: unknown }).type}`);
  }
}

export interface NotifierOptions {
  notifications: Notifications;
  icon: string;
  /**
   * Asked anew for every notification that gets as far as being worded, as the answer changes
   * while the program runs.
   */
  isScreenLocked(): boolean;
  onOpen(notification: AppNotification): void;
}

export type Notifier = (notification: AppNotification, settings: Settings) => void;

/** Shows what services have to say, unless the user wants to be left alone. */
export function createNotifier({ notifications, icon, isScreenLocked, onOpen }: NotifierOptions): Notifier {
  // Settings come with each call, so a change applies to the very next notification. One that is
  // held back is dropped, not kept for later.
  return (notification, settings) => {
    if (!settings.notificationsEnabled || !notifications.isSupported()) return;
    if (isWithinDoNotDisturb(settings, new Date())) return;
    const content = contentOf(notification, settings.hideNotificationContent || isScreenLocked());
    notifications.show({ ...content, icon, onClick: () => onOpen(notification) });
  };
}
