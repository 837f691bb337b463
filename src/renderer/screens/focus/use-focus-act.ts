/*
 * Gives components one function that sends a timer call by name and puts the state it answers into
 * the app store.
 */
import { useCallback } from 'react';
import type { FocusState } from '../../../shared/records/focus';
import { useAppState } from '../../client/app-state';
import { type IpcClient, ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';

type FocusCalls = IpcClient['focus'];
/** The calls that change the timer; each answers its new state. */
type TimerCall = Exclude<keyof FocusCalls, 'state' | 'queue' | 'history'>;

/**
 * The payload's type follows from the name, so a call with the wrong arguments does not compile.
 */
export type FocusAct = <Name extends TimerCall>(
  name: Name,
  ...payload: Parameters<FocusCalls[Name]>
) => Promise<unknown>;

export function useFocusAct(): FocusAct {
  const run = useAction();
  const setFocus = useAppState((state) => state.setFocus);
  // Keeps its identity while run and setFocus keep theirs, which memoized cards rely on.
  return useCallback(
    (name, ...payload) => {
      // TypeScript cannot match a spread payload to a union of calls, hence the cast.
      const call = ipcClient.focus[name] as (...payload: unknown[]) => Promise<FocusState>;
      // The store changes after the call has answered, so a rejected call leaves the old state.
      return run(async () => setFocus(await call(...payload)));
    },
    [run, setFocus],
  );
}
