import type { IpcEvents } from '../../shared/ipc-answers';
import type { Connections } from './connections';
import type { LanStore, Peer } from './identity';
import type { Questions } from './questions';

export type Emit = <Name extends keyof IpcEvents>(event: Name, payload: IpcEvents[Name]) => void;

/** What pairing, finding, links and transfers all need of the service around them. */
export interface LanContext {
  store: LanStore;
  connections: Connections;
  questions: Questions;
  now(): number;
  emit: Emit;
  /** Tells the window that the state of the service has changed. */
  changed(): void;
  /** Notes the name and place of a device, if it is a paired one. */
  seen(peer: Peer): Promise<void>;
}
