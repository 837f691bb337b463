import type { IpcResult } from '../../shared/ipc-answers';

type Subscribe = (name: string, listener: (payload: never) => void) => () => void;
type BridgeNamespace = Readonly<Record<string, (payload?: unknown) => Promise<IpcResult<never>>>>;

/** What the bridge script puts into the page. Only the call client and the events may reach for it. */
export type Bridge = { readonly on: Subscribe } & Readonly<Record<string, BridgeNamespace | undefined>>;

export function bridge(): Bridge | undefined {
  return (globalThis as { qor?: Bridge }).qor;
}
