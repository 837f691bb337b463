import { eventChannel, IPC_EVENTS, IPC_METHODS, invokeChannel } from '../shared/ipc-channels';

export interface Transport {
  invoke(channel: string, payload: unknown): Promise<unknown>;
  /** Answers the function that ends the subscription. */
  listen(channel: string, listener: (payload: unknown) => void): () => void;
}

type Listener = (payload: unknown) => void;

/** The one object through which the page reaches the main process. It knows names, not rules. */
export function createApi({ invoke, listen }: Transport): Readonly<Record<string, unknown>> {
  const namespaces = Object.entries(IPC_METHODS).map(([namespace, methods]) => {
    const calls = methods.map((method) => {
      const channel = invokeChannel(namespace, method);
      return [method, (payload: unknown) => invoke(channel, payload)];
    });
    return [namespace, Object.freeze(Object.fromEntries(calls))];
  });
  const on = (name: string, listener: Listener) => {
    if (!(IPC_EVENTS as readonly string[]).includes(name)) throw new Error(`Unknown event: ${name}`);
    return listen(eventChannel(name), (payload) => listener(payload));
  };
  return Object.freeze({ ...Object.fromEntries(namespaces), on });
}
