import type { SystemEvents } from '../../port';
import type { Bus } from './bus';

const IDLE_TIME = {
  destination: 'org.gnome.Mutter.IdleMonitor',
  path: '/org/gnome/Mutter/IdleMonitor/Core',
  interface: 'org.gnome.Mutter.IdleMonitor',
  member: 'GetIdletime',
};

export function createSystemEvents(session: Bus | null, system: Bus | null): SystemEvents {
  /** The system says true before it happens and false after it. */
  const onSystem = (member: string, state: boolean) => (listener: () => void) =>
    system?.listen(member, (_, isBeginning) => {
      if (isBeginning === state) listener();
    });

  return {
    onSuspend: onSystem('PrepareForSleep', true),
    onResume: onSystem('PrepareForSleep', false),
    onSessionEnd: onSystem('PrepareForShutdown', true),
    onScreenLock(listener) {
      // Every desktop has an interface of its own for it, with one name at the end.
      session?.listen('ActiveChanged', (sender, isActive) => {
        if (sender.endsWith('.ScreenSaver') && isActive === true) listener();
      });
    },
    async idleSeconds() {
      try {
        const [ms] = (await session?.call(IDLE_TIME)) ?? [];
        return Number(ms ?? 0) / 1000;
      } catch {
        return 0;
      }
    },
    close() {
      session?.messages.disconnect();
      system?.messages.disconnect();
    },
  };
}
