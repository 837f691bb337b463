import { useState } from 'react';
import { createStore, type StoreApi, useStore } from 'zustand';

/** By name. What is in here holds text. */
const drafts = new Map<string, StoreApi<object>>();

/** Whether somebody has typed what is stored nowhere yet, also where its dialog is closed or the screen locked. */
export const holdsDraft = (name?: string) => (name ? drafts.has(name) : drafts.size > 0);

interface Draft<Fields> {
  fields: Fields;
  change(fields: Partial<Fields>): void;
  /** What the fields are now, for code that has waited. */
  latest(): Fields;
  /** It was sent or given up. */
  drop(): void;
}

/**
 * The fields of something new. Once one of its `texts` is typed they outlive their dialog or screen, however it goes,
 * and are there again in the next one. `asked` is what that one was opened for, and counts over them.
 */
export function useDraft<Fields extends object>(
  name: string,
  texts: readonly (keyof Fields)[],
  start: () => Fields,
  asked: Partial<Fields> = {},
): Draft<Fields> {
  const [store] = useState(() => {
    const kept = drafts.get(name) as StoreApi<Fields> | undefined;
    kept?.setState(asked);
    return kept ?? createStore<Fields>(() => ({ ...start(), ...asked }));
  });
  return {
    fields: useStore(store),
    change(fields) {
      store.setState(fields);
      const isTyped = texts.some((text) => String(store.getState()[text]).trim());
      if (isTyped) drafts.set(name, store as unknown as StoreApi<object>);
      else drafts.delete(name);
    },
    latest: store.getState,
    drop() {
      drafts.delete(name);
      store.setState(start(), true);
    },
  };
}
