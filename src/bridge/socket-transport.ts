import { eventChannel } from '../shared/ipc-channels';
import { decodeMessage, encodeMessage } from '../shared/messages';
import type { Transport } from './api';

const RECONNECT_MS = 300;
/** A call that so many connections did not survive may be what ends them. */
const MAX_SENDS = 3;

interface Call {
  message: Uint8Array<ArrayBuffer>;
  sends: number;
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

interface Event {
  channel: string;
  payload: unknown;
}

/** What the main process sends: the answer or the refusal of a call, or an event. */
type Incoming = { id: number; answer: unknown } | { id: number; refusal: string } | Event;

/**
 * Calls and events over one socket to the main process, which takes only connections that bring the ticket. The browser
 * closes the socket when the computer sleeps. Calls outlive that: those without an answer are sent again, and the main
 * process does none of them twice. Events that it sent meanwhile are lost, of which the page hears.
 */
export function connectSocket(url: string, ticket: string): Transport {
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  /** What came before the page began to listen, such as the task that its window was opened for. */
  let early: Event[] | null = [];
  let socket: WebSocket;
  let wasOpen = false;
  /** Another page has other numbers. */
  let lastId = Date.now() * 1_000;
  /** Tells the main process which answers it need not keep. */
  let received: number[] = [];

  function send(call: Call) {
    call.sends += 1;
    socket.send(call.message);
  }

  function connect() {
    socket = new WebSocket(url);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      socket.send(ticket);
      for (const call of calls.values()) send(call);
      if (wasOpen) deliver({ channel: eventChannel('connection:restored'), payload: undefined });
      wasOpen = true;
    };
    socket.onmessage = ({ data }) => receive(decodeMessage(new Uint8Array(data as ArrayBuffer)) as Incoming);
    socket.onclose = () => {
      for (const [id, call] of calls) {
        if (call.sends < MAX_SENDS) continue;
        calls.delete(id);
        call.reject(new Error('The main process is gone'));
      }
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
    received.push(message.id);
    if ('refusal' in message) call?.reject(new Error(message.refusal));
    else call?.resolve(message.answer);
  }

  connect();
  return {
    invoke: (channel, payload) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        const message = encodeMessage({ id, received, channel, payload });
        received = [];
        const call = { message, sends: 0, resolve, reject };
        calls.set(id, call);
        if (socket.readyState === WebSocket.OPEN) send(call);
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
