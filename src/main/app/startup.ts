/*
 * Keeps one login entry in step with the settings. apply compares the settings with the ones it
 * last received, then reads the entry and writes it when the change calls for it; status reads the
 * entry afresh. Both leave the entry alone where isSupported is false.
 */
import type { Settings } from '@qor/core/settings';
import type { StartupStatus } from '../../shared/records/app';
import type { LoginItem, LoginItems } from '../platform/port';

const ENTRY_NAME = 'QOR';
export const HIDDEN_FLAG = '--hidden';

type StartupSettings = Pick<Settings, 'openAtLogin' | 'startMinimized'>;

export interface Startup {
  apply(settings: StartupSettings, change: { isUserChange: boolean }): void;
  status(): StartupStatus;
}

export interface StartupOptions {
  app: LoginItems;
  execPath: string;
  isSupported: boolean;
}

const argsOf = ({ startMinimized }: StartupSettings) => (startMinimized ? [HIDDEN_FLAG] : []);

/**
 * The length check is needed because every() on an empty list is true: [] would otherwise match
 * ['--hidden'].
 */
const isSameProgram = (a: LoginItem, b: Omit<LoginItem, 'isEnabled'>) =>
  a.path === b.path && a.args.length === b.args.length && a.args.every((arg, index) => arg === b.args[index]);

/** The entry that starts the program with the system, for the current user. */
export function createStartup({ app, execPath, isSupported }: StartupOptions): Startup {
  let applied: StartupSettings | null = null;

  return {
    apply({ openAtLogin, startMinimized }, { isUserChange }) {
      // On the first call applied is null, so undefined is compared with a boolean and the call
      // goes on.
      const isKnown = applied?.openAtLogin === openAtLogin && applied.startMinimized === startMinimized;
      applied = { openAtLogin, startMinimized };
      if (!isSupported || isKnown) return;
      const wanted = { path: execPath, args: argsOf(applied) };
      const entry = app.get(ENTRY_NAME);
      if (!openAtLogin) {
        if (entry) app.set(ENTRY_NAME, { ...wanted, isEnabled: false });
        return;
      }
      // Somebody who switched the entry off in the system's own list keeps that until they ask for it here again.
      if (isUserChange || !entry) app.set(ENTRY_NAME, { ...wanted, isEnabled: true });
      else if (!isSameProgram(entry, wanted)) {
        // A new path or flag is written, but isEnabled comes from the existing entry, so one that
        // was switched off stays off.
        app.set(ENTRY_NAME, { ...wanted, isEnabled: entry.isEnabled });
      }
    },
    status() {
      const entry = isSupported ? app.get(ENTRY_NAME) : null;
      return { isSupported, isBlocked: entry ? !entry.isEnabled : false };
    },
  };
}
