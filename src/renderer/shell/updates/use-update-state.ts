import { useEffect, useState } from 'react';
import type { UpdateState } from '../../../shared/records/updates';
import { ipcClient, onAppEvent } from '../../client/ipc-client';

/** What the main process says about updates; null until it has said anything. */
export function useUpdateState(): UpdateState | null {
  const [state, setState] = useState<UpdateState | null>(null);
  useEffect(() => {
    const load = () => ipcClient.update.state().then(setState, () => undefined);
    const subscriptions = [onAppEvent('update:changed', setState), onAppEvent('connection:restored', load)];
    ipcClient.update.state().then(
      // Anything pushed in the meantime is newer.
      (answer) => setState((pushed) => pushed ?? answer),
      () => undefined,
    );
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);
  return state;
}
