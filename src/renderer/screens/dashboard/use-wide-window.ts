/*
 * Tells a component whether the window is at least 1152px wide, and renders it again when that
 * changes.
 */
import { useSyncExternalStore } from 'react';

/** Room for two columns beside the sidebar. */
const wide = matchMedia('(min-width: 1152px)');

function subscribe(listener: () => void): () => void {
  wide.addEventListener('change', listener);
  return () => wide.removeEventListener('change', listener);
}

export function useWideWindow(): boolean {
  return useSyncExternalStore(subscribe, () => wide.matches);
}
