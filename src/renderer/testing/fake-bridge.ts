import type { ErrorCode, ErrorDetails } from '@qor/core/errors';
import type { IpcAnswers, IpcError, IpcEvents, IpcResult } from '../../shared/ipc-answers';
import { IPC_EVENTS, IPC_METHODS, type IpcNamespace } from '../../shared/ipc-channels';
import type { IpcPayload, ipcContract } from '../../shared/ipc-contract';

type Method<N extends IpcNamespace> = keyof IpcAnswers[N] & keyof (typeof ipcContract)[N];

/** What each call gives back: `{ tasks: { get: ({ id }) => ... } }`. */
export type FakeAnswers = {
  [N in IpcNamespace]?: {
    [M in Method<N>]?: (payload: IpcPayload<N, M>) => IpcAnswers[N][M] | Promise<IpcAnswers[N][M]>;
  };
};

export interface FakeBridge {
  /** Every call so far: its name, as in "tasks.get", and its payload. */
  readonly calls: [name: string, payload: unknown][];
  /** The payloads of one call's runs. */
  sent(name: string): unknown[];
  /** Adds answers, or replaces some. */
  answer(answers: FakeAnswers): void;
  /** Pushes an event, as the main process does. */
  push<Name extends keyof IpcEvents>(name: Name, payload?: IpcEvents[Name]): void;
}

class Refusal extends Error {
  readonly error: IpcError;

  constructor(error: IpcError) {
    super(error.message);
    this.error = error;
  }
}

/** Inside an answer: the main process refuses the call. */
export function refuse(code: ErrorCode, details?: ErrorDetails): never {
  throw new Refusal({ code, message: `${code} in a test`, ...(details && { details }) });
}

/** Puts a bridge into the page that answers as the test says. Data is copied on its way, as between processes. */
export function installFakeBridge(answers: FakeAnswers = {}): FakeBridge {
  type AnyAnswer = (payload: unknown) => unknown;
  const known = new Map<string, AnyAnswer>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const calls: FakeBridge['calls'] = [];

  function answer(more: FakeAnswers): void {
    for (const [namespace, methods] of Object.entries(more)) {
      for (const [method, run] of Object.entries(methods)) {
        known.set(`${namespace}.${method}`, run as AnyAnswer);
      }
    }
  }

  async function call(name: string, payload: unknown): Promise<IpcResult> {
    const sent = structuredClone(payload);
    calls.push([name, sent]);
    const run = known.get(name);
    if (!run) throw new Error(`The test gives no answer to ${name}`);
    try {
      return { ok: true, data: structuredClone(await run(sent)) };
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, error: error.error };
      throw error;
    }
  }

  function on(name: string, listener: (payload: unknown) => void): () => void {
    if (!(IPC_EVENTS as readonly string[]).includes(name)) throw new Error(`Unknown event: ${name}`);
    const handler = (payload: unknown) => listener(payload);
    const handlers = listeners.get(name) ?? new Set();
    listeners.set(name, handlers.add(handler));
    return () => handlers.delete(handler);
  }

  const namespaces = Object.entries(IPC_METHODS).map(([namespace, methods]) => [
    namespace,
    Object.fromEntries(
      methods.map((method) => [method, (payload: unknown) => call(`${namespace}.${method}`, payload)]),
    ),
  ]);
  Object.assign(globalThis, { qor: { ...Object.fromEntries(namespaces), on } });
  answer(answers);

  return {
    calls,
    sent: (name) => calls.filter(([called]) => called === name).map(([, payload]) => payload),
    answer,
    push(name, payload) {
      for (const listener of [...(listeners.get(name) ?? [])]) listener(structuredClone(payload));
    },
  };
}
