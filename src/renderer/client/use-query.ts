import { useCallback, useEffect, useRef, useState } from 'react';
import { onDataChanged } from './data-changes';
import { keepUnchanged } from './keep-unchanged';
import { beginLoad, endLoad } from './loads-under-way';
import { newestRun } from './newest-run';
import { useLatest } from './use-latest';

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
 * Loads data when the component appears, when the key changes and whenever any data may have changed. The key
 * names what is loaded: a fixed text, an id, or the JSON text of the payload. A long load may hand over a first part,
 * which is shown until the whole has come for the first time.
 */
export function useQuery<Data>(
  load: (showPart: (part: Data) => void) => Promise<Data>,
  key: string,
): Query<Data> {
  const [loaded, setLoaded] = useState<Loaded<Data>>({ error: null });
  const [runs] = useState(newestRun);
  const latest = useLatest({ load, key });
  const loadedKey = useRef<string>(undefined);

  const reload = useCallback(async () => {
    const isNewest = runs.start();
    const { load, key } = latest.current;
    const showPart = (data: Data) => {
      if (isNewest() && loadedKey.current !== key) setLoaded({ data, error: null });
    };
    beginLoad(runs);
    try {
      const answer = await load(showPart);
      if (!isNewest()) return;
      loadedKey.current = key;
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

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new key asks for other data
  useEffect(() => {
    void reload();
    return runs.drop;
  }, [key, reload, runs]);

  useEffect(() => onDataChanged(reload), [reload]);
  useEffect(() => () => endLoad(runs), [runs]);

  return { ...loaded, reload };
}
