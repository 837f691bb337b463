import { MINUTE_MS } from '@qor/core/dates';
import type { SystemEvents } from '../platform/port';
import type { AppSession } from './session';

const IDLE_CHECK_MS = 15_000;

/** Follows the computer's sleep, its lock and its idle time for the life of the process. */
export function watchSystem(system: SystemEvents, session: AppSession, lock: () => void): void {
  system.onSuspend(() => session.services?.focus.suspend());
  system.onResume(() => session.services?.reminders.check());
  system.onScreenLock(lock);
  const timer = setInterval(async () => {
    const minutes = session.services?.settings.get().autoLockMinutes ?? 0;
    if (minutes > 0 && (await system.idleSeconds()) * 1000 >= minutes * MINUTE_MS) lock();
  }, IDLE_CHECK_MS);
  timer.unref();
}
