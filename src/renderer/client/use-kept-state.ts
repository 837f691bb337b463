import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { createStore, type StoreApi, useStore } from 'zustand';
import { useAppState } from './app-state';

/** Only the lock screen takes the place of a screen that comes back with its work. */
export const isLocked = () => useAppState.getState().vault?.state === 'locked';

/** What the lock screen has covered, by the address of its screen and its name. */
const keptStates = new Map<string, StoreApi<unknown>>();

/**
 * Like `useState`, but the lock screen, which takes the place of every screen, does not end it. What is set while the
 * screen is away, by a call that was still under way, counts too.
 */
export function useKeptState<Value>(
  name: string,
  start: () => Value,
): [Value, Dispatch<SetStateAction<Value>>] {
  // The place within the program stands behind the "#". It may change below a screen that stays.
  const key = `${location.hash} ${name}`;
  const [{ store, set }] = useState(() => {
    const store = (keptStates.get(key) as StoreApi<Value> | undefined) ?? createStore(start);
    return { store, set: (next: SetStateAction<Value>) => store.setState(next, true) };
  });
  useEffect(() => {
    keptStates.delete(key);
    return () => {
      if (isLocked()) keptStates.set(key, store);
    };
  }, [key, store]);
  return [useStore(store), set];
}
