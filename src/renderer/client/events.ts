import type { IpcEvents } from '../../shared/ipc-answers';
import { bridge } from './bridge';

/** Listens to one event of the main process; the answer ends the subscription. */
export function onAppEvent<Name extends keyof IpcEvents>(
  name: Name,
  listener: (payload: IpcEvents[Name]) => void,
): () => void {
  return bridge()!.on(name, listener);
}
