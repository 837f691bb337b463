import { useEffect, useState } from 'react';
import type { FocusState } from '../../shared/records/focus';

const REDRAW_MS = 250;

/** The milliseconds left of the current phase, counted down between two messages of the main process. */
export function useFocusRemaining(focus: FocusState | null): number {
  const isRunning = focus?.status === 'running';
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!isRunning) return;
    const timer = setInterval(() => setNow(Date.now()), REDRAW_MS);
    return () => clearInterval(timer);
  }, [isRunning]);

  if (!focus) return 0;
  if (!isRunning) return focus.remainingMs;
  return Math.max(0, focus.remainingMs - Math.max(0, now - focus.measuredAt));
}
