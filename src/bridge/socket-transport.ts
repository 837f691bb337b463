import { decodeMessage, encodeMessage } from '../shared/messages';
import type { Transport } from './api';

const RECONNECT_MS = 300;

interface Call {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

interface Event {
  channel: string;
  payload: unknown;
}

/** What the main process sends: the answer or the refusal of a call, or an event. */
type Incoming = { id: number; answer: unknown } | { id: number; refusal: string } | Event;

/** Calls and events over one socket to the main process, which takes only connections that bring the ticket. */
export function connectSocket(url: string, ticket: string): Transport {
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  /** What came before the page began to listen, such as the task that its window was opened for. */
  let early: Event[] | null = [];
  /** Calls made before the socket is open. */
  let waiting: Uint8Array<ArrayBuffer>[] = [];
  let socket: WebSocket;
  let lastId = 0;

  function connect() {
    socket = new WebSocket(url);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      socket.send(ticket);
      for (const message of waiting) socket.send(message);
      waiting = [];
    };
    socket.onmessage = ({ data }) => receive(decodeMessage(new Uint8Array(data as ArrayBuffer)) as Incoming);
    socket.onclose = () => {
      for (const call of calls.values()) call.reject(new Error('The main process is gone'));
      calls.clear();
      waiting = [];
      setTimeout(connect, RECONNECT_MS);
    };
  }

  function deliver({ channel, payload }: Event) {
    for (const listener of [...(listeners.get(channel) ?? [])]) listener(payload);
  }

  function receive(message: Incoming) {
    if ('channel' in message) {
      if (early) early.push(message);
      else deliver(message);
      return;
    }
    const call = calls.get(message.id);
    calls.delete(message.id);
    if ('refusal' in message) call?.reject(new Error(message.refusal));
    else call?.resolve(message.answer);
  }

  connect();
  return {
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const message = encodeMessage({ id, channel, payload });
        calls.set(id, { resolve, reject });
        if (socket.readyState === WebSocket.OPEN) socket.send(message);
        else waiting.push(message);
      }),
    listen(channel, listener) {
      const subscribed = listeners.get(channel) ?? new Set();
      listeners.set(channel, subscribed.add(listener));
      const events = early ?? [];
      early = null;
      // The page subscribes to everything at once.
      queueMicrotask(() => events.forEach(deliver));
      return () => void subscribed.delete(listener);
    },
  };
}
