import type { FileDialogOptions, Question } from '../../port';
import type { FileChoice } from '../file-dialogs';

/** What the main process asks a dialog program, which shows one thing and ends. */
export type DialogRequest =
  | { kind: 'choose'; choice: FileChoice; options: FileDialogOptions }
  | { kind: 'ask'; question: Question }
  | { kind: 'error'; title: string; text: string }
  | { kind: 'open'; target: string }
  | { kind: 'timeZone' };

/** Before the window of that process, if there is one. */
export type PlacedRequest = DialogRequest & { windowProcess: number | null };

export type DialogAnswer = { value: unknown } | { failure: string };

export interface WindowIdentity {
  appId: string;
  name: string;
  /** The path of the executable. */
  program: string;
}

/** What the main process tells the program that stays with it. A menu holds labels, and null for a line. */
export type SystemRequest =
  | { kind: 'tray'; icon: string; tooltip: string; menu: (string | null)[] }
  | { kind: 'removeTray' }
  | { kind: 'identify'; windowProcess: number | null; identity: WindowIdentity }
  | { kind: 'notify'; id: number; icon: string; title: string; body: string };

export type SystemEvent =
  | { kind: 'opened'; window: number }
  | { kind: 'trayClick' }
  | { kind: 'trayChange'; isShown: boolean }
  | { kind: 'menuClick'; index: number }
  | { kind: 'notificationShown' | 'notificationClick'; id: number }
  | { kind: 'timeChange' | 'suspend' | 'resume' | 'screenLock' | 'sessionEnd' };
