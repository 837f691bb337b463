import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { onAppEvent } from './ipc-client';
import { keepUnchanged } from './keep-unchanged';
import { beginLoad, endLoad } from './loads-under-way';
import { newestRun } from './newest-run';
import { useUiStore } from './ui-state';
import { useLatest } from './use-latest';
import { useToday } from './use-now';

interface Reload {
  run(): void;
  /** How many dialogs lay below it when it appeared. */
  layer: number;
}

/** In the order in which they appeared. */
const reloads: Reload[] = [];
let unsubscribe = () => {};

export function reloadAll(): void {
  for (const { run } of reloads.toSorted((one, other) => other.layer - one.layer)) run();
}

/**
 * Runs after every change of data; the answer ends that. The main process answers one call after the other, so what
 * lies on top loads first: the change was most likely made there.
 */
function onDataChanged(run: () => void): () => void {
  if (reloads.length === 0) unsubscribe = onAppEvent('data:changed', reloadAll);
  const reload = { run, layer: useUiStore.getState().openModals.length };
  reloads.push(reload);
  return () => {
    reloads.splice(reloads.indexOf(reload), 1);
    if (reloads.length === 0) unsubscribe();
  };
}

interface Loaded<Data> {
  /** Absent until the first answer. Old data stays while new data is on its way, and after a failure. */
  data?: Data;
  /** The failure of the last load. */
  error: Error | null;
}

export interface Query<Data> extends Loaded<Data> {
  reload(): Promise<void>;
}

/**
 * Loads data when the component appears, when the key changes, whenever any data may have changed, and on the next day:
 * what is late, expires or lies in a period is another then. The key names what is loaded: a fixed text, an id, or the
 * JSON text of the payload.
 */
export function useQuery<Data>(load: () => Promise<Data>, key: string): Query<Data> {
  const [loaded, setLoaded] = useState<Loaded<Data>>({ error: null });
  const [runs] = useState(newestRun);
  const latest = useLatest(load);
  const today = useToday();

  const reload = useCallback(async () => {
    const isNewest = runs.start();
    beginLoad(runs);
    try {
      const answer = await latest.current();
      if (!isNewest()) return;
      setLoaded((before) => {
        const data = keepUnchanged(before.data, answer);
        return data === before.data && !before.error ? before : { data, error: null };
      });
    } catch (error) {
      if (isNewest()) setLoaded((before) => ({ ...before, error: error as Error }));
    } finally {
      if (isNewest()) endLoad(runs);
    }
  }, [runs, latest]);

  // Before the paint, so that the main process works on the answer meanwhile.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key asks for other data, and so does a new day
  useLayoutEffect(() => {
    void reload();
    return runs.drop;
  }, [key, today, reload, runs]);

  useLayoutEffect(() => onDataChanged(reload), [reload]);
  useEffect(() => () => endLoad(runs), [runs]);

  return { ...loaded, reload };
}
