import { onAppEvent } from './events';

/** In the order in which they appeared. */
const reloads: (() => void)[] = [];
let unsubscribe = () => {};

function reloadAll(): void {
  for (const reload of reloads.toReversed()) reload();
}

/**
 * Runs after every change of data; the answer ends that. The main process answers one call after the other, so what
 * appeared last loads first: it lies on top, and the change was most likely made there.
 */
export function onDataChanged(reload: () => void): () => void {
  if (reloads.length === 0) unsubscribe = onAppEvent('data:changed', reloadAll);
  reloads.push(reload);
  return () => {
    reloads.splice(reloads.indexOf(reload), 1);
    if (reloads.length === 0) unsubscribe();
  };
}
