import type { FocusPhase } from '@qor/core/focus-timer';

interface Reminder {
  type: 'reminder';
  id: string;
  remindAt: number;
  title: string;
  workspaceName: string;
}

export interface TaskReminder extends Reminder {
  taskId: string;
  dueDate: string | null;
  dueTime: string | null;
}

export interface DocumentReminder extends Reminder {
  documentId: string;
  expiresOn: string | null;
}

/** What services and the updater have to say to somebody who may not be looking at the window. */
export type AppNotification =
  | TaskReminder
  | DocumentReminder
  | { type: 'summary'; count: number; titles: readonly string[] }
  | { type: 'phase_end'; phase: FocusPhase; continues: boolean }
  | { type: 'focus_suspended' }
  | { type: 'update_ready'; version: string };
