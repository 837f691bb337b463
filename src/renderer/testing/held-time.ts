import { vi } from 'vitest';

/**
 * For the rest of the test, no pause in typing ends and no toast expires however long a busy machine takes between two
 * keys. Time passes by `vi.advanceTimersByTime`, and while `expect.poll` or `expect.element` waits.
 */
export function holdTime(): void {
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] });
}
