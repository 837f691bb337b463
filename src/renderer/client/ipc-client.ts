import type { IpcAnswers, IpcEvents, IpcResult } from '../../shared/ipc-answers';
import { IPC_METHODS, type IpcNamespace } from '../../shared/ipc-channels';
import type { IpcPayload, ipcContract } from '../../shared/ipc-contract';
import { AppError } from './app-error';

type Subscribe = (name: string, listener: (payload: never) => void) => () => void;
type BridgeNamespace = Readonly<Record<string, (payload?: unknown) => Promise<IpcResult<never>>>>;

/** What the bridge script puts into the page. Only the call client and the events may reach for it. */
type Bridge = { readonly on: Subscribe } & Readonly<Record<string, BridgeNamespace | undefined>>;

function bridge(): Bridge | undefined {
  return (globalThis as { qor?: Bridge }).qor;
}

type Method<N extends IpcNamespace> = keyof IpcAnswers[N] & keyof (typeof ipcContract)[N];

/**
 * A call without payload takes no argument at all, or the main process refuses it: as a listener it has to be
 * wrapped, which `undefined` makes the compiler ask for.
 */
type Call<Sent, Answer> = undefined extends Sent
  ? (payload?: Sent) => Promise<Answer>
  : (payload: Sent) => Promise<Answer>;

export type IpcClient = {
  readonly [N in IpcNamespace]: {
    readonly [M in Method<N>]: Call<IpcPayload<N, M>, IpcAnswers[N][M]>;
  };
};

async function unwrapResult<Answer>(reply: Promise<IpcResult<Answer>>): Promise<Answer> {
  const result = await reply;
  if (!result.ok) throw new AppError(result.error);
  return result.data;
}

/** Looks the call up each time, so that a bridge older than this window fails with a clear text. */
async function callApi(namespace: string, method: string, payload?: unknown): Promise<unknown> {
  const call = bridge()?.[namespace]?.[method];
  if (!call) throw new AppError({ code: 'RESTART_REQUIRED' });
  return unwrapResult(call(payload));
}

function namespaceClient(namespace: string, methods: readonly string[]) {
  return Object.fromEntries(
    methods.map((method) => [method, (payload?: unknown) => callApi(namespace, method, payload)]),
  );
}

/** Every call to the main process: `ipcClient.<namespace>.<method>(payload)` gives its answer or an AppError. */
export const ipcClient = Object.fromEntries(
  Object.entries(IPC_METHODS).map(([namespace, methods]) => [namespace, namespaceClient(namespace, methods)]),
) as unknown as IpcClient;

/** Listens to one event of the main process; the answer ends the subscription. */
export function onAppEvent<Name extends keyof IpcEvents>(
  name: Name,
  listener: (payload: IpcEvents[Name]) => void,
): () => void {
  return bridge()!.on(name, listener);
}
