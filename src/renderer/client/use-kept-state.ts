import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';
import { createPath, useLocation } from 'react-router';
import { createStore, type StoreApi, useStore } from 'zustand';
import { useAppState } from './app-state';

/** Only the lock screen takes the place of a screen that comes back with its work. */
export const isLocked = () => useAppState.getState().vault?.state === 'locked';

/** By the address of their screen and their name. */
const keptStates = new Map<string, StoreApi<unknown>>();

/**
 * Like `useState`, but the lock screen, which takes the place of every screen, does not end it. What is set while the
 * screen is away, by a call that was still under way, counts too.
 */
export function useKeptState<Value>(
  name: string,
  start: () => Value,
): [Value, Dispatch<SetStateAction<Value>>] {
  const address = createPath(useLocation());
  const [{ key, store, set }] = useState(() => {
    const key = `${address} ${name}`;
    const store = (keptStates.get(key) as StoreApi<Value> | undefined) ?? createStore(start);
    return { key, store, set: (next: SetStateAction<Value>) => store.setState(next, true) };
  });
  useEffect(() => {
    keptStates.set(key, store);
    return () => {
      if (!isLocked()) keptStates.delete(key);
    };
  }, [key, store]);
  return [useStore(store), set];
}
