import { onAppEvent } from './events';
import { useUiStore } from './ui-state';

interface Reload {
  run(): void;
  /** How many dialogs lay below it when it appeared. */
  layer: number;
}

/** In the order in which they appeared. */
const reloads: Reload[] = [];
let unsubscribe = () => {};

function reloadAll(): void {
  for (const { run } of reloads.toSorted((one, other) => other.layer - one.layer)) run();
}

/**
 * Runs after every change of data; the answer ends that. The main process answers one call after the other, so what
 * lies on top loads first: the change was most likely made there.
 */
export function onDataChanged(run: () => void): () => void {
  if (reloads.length === 0) unsubscribe = onAppEvent('data:changed', reloadAll);
  const reload = { run, layer: useUiStore.getState().openModals.length };
  reloads.push(reload);
  return () => {
    reloads.splice(reloads.indexOf(reload), 1);
    if (reloads.length === 0) unsubscribe();
  };
}
