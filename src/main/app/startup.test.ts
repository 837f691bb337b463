/*
 * Drives createStartup against an in-memory login entry. The fake app reads and overwrites one
 * shared `entry` and counts calls to set in `writes`; both are reset before each test. The tests
 * apply settings either as a program start or as a user's change, then check the entry, the count
 * or the status.
 */
import { beforeEach, expect, it } from 'vitest';
import type { LoginItem, LoginItems } from '../platform/port';
import { createStartup } from './startup';

let entry: LoginItem | null;
let writes: number;
const app: LoginItems = {
  get: () => entry,
  set(_, item) {
    entry = item;
    writes += 1;
  },
};
const start = (execPath = 'C:\\QOR.exe', isSupported = true) => createStartup({ app, execPath, isSupported });
const byUser = { isUserChange: true };
const atStart = { isUserChange: false };

beforeEach(() => {
  entry = null;
  writes = 0;
});

it('follows the settings and writes only what changed', () => {
  const startup = start();
  startup.apply({ openAtLogin: true, startMinimized: false }, atStart);
  // Repeating the same settings returns before the entry is read, so the count stays at 1 even
  // though this is a user's change.
  startup.apply({ openAtLogin: true, startMinimized: false }, byUser);
  expect([entry, writes]).toEqual([{ path: 'C:\\QOR.exe', args: [], isEnabled: true }, 1]);
  startup.apply({ openAtLogin: true, startMinimized: true }, byUser);
  expect(entry).toEqual({ path: 'C:\\QOR.exe', args: ['--hidden'], isEnabled: true });
  startup.apply({ openAtLogin: false, startMinimized: true }, byUser);
  expect(startup.status()).toEqual({ isSupported: true, isBlocked: true });
});

it('keeps an entry switched off that the user switched off in the system, until they ask for it here', () => {
  entry = { path: 'C:\\old\\QOR.exe', args: [], isEnabled: false };
  const startup = start();
  startup.apply({ openAtLogin: true, startMinimized: true }, atStart);
  expect(entry).toEqual({ path: 'C:\\QOR.exe', args: ['--hidden'], isEnabled: false });
  // Switching off first matters: the settings of the next call would otherwise equal those applied
  // at the start and be skipped.
  startup.apply({ openAtLogin: false, startMinimized: true }, byUser);
  startup.apply({ openAtLogin: true, startMinimized: true }, byUser);
  expect(startup.status().isBlocked).toBe(false);
});

it('touches nothing where the program does not start with the system', () => {
  const startup = start('node', false);
  startup.apply({ openAtLogin: true, startMinimized: false }, byUser);
  expect([writes, startup.status()]).toEqual([0, { isSupported: false, isBlocked: false }]);
});
