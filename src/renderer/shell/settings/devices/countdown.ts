/*
 * Turns the clock into whole seconds for display: while it is active a timer renders the component
 * again once a second, and each render reads the time afresh.
 */
import { useEffect, useState } from 'react';

function useTicking(isActive: boolean): number {
  const [, setTicks] = useState(0);
  useEffect(() => {
    if (!isActive) return;
    const timer = setInterval(() => setTicks((ticks) => ticks + 1), 1_000);
    return () => clearInterval(timer);
  }, [isActive]);
  // The ticks only force a render. The time comes from the clock, so late ticks do not add up to
  // an error.
  return Date.now();
}

/** The whole seconds that are left until a moment. */
export function useCountdown(time: number | null): number {
  const now = useTicking(time !== null);
  return time === null ? 0 : Math.max(0, Math.round((time - now) / 1_000));
}

export function useElapsedSeconds(start: number, isActive: boolean): number {
  return Math.max(0, Math.floor((useTicking(isActive) - start) / 1_000));
}

/**
 * Expects whole seconds that are not negative: 65 gives `1:05`, and an hour gives `60:00`.
 */
export function formatMinutesSeconds(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}
