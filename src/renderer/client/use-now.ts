import { dayOf, MINUTE_MS } from '@qor/core/dates';
import { useSyncExternalStore } from 'react';

let now = Date.now();
let timer: ReturnType<typeof setTimeout>;
const listeners = new Set<() => void>();

function tick(): void {
  now = Date.now();
  timer = setTimeout(tick, MINUTE_MS - (now % MINUTE_MS));
  for (const listener of listeners) listener();
}

function subscribe(listener: () => void): () => void {
  const isFirst = listeners.size === 0;
  listeners.add(listener);
  if (isFirst) tick();
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) clearTimeout(timer);
  };
}

/** The time, told at every full minute: a window left open all day still knows what is late. */
export function useNow(): number {
  return useSyncExternalStore(subscribe, () => now);
}

/** The clock stands still while nobody listens: what then appears in the morning begins with today. */
const today = () => dayOf(listeners.size === 0 ? Date.now() : now);

/** Today's day; draws the component again only at midnight. */
export function useToday(): string {
  return useSyncExternalStore(subscribe, today);
}
