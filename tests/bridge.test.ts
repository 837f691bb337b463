/*
 * Tests the page's socket transport against a real WebSocket server on the local machine. Each
 * test decides how the server treats a connection, then uses `invoke` for calls and `listen` for
 * events. Only `setTimeout` is faked, so network traffic runs for real while waits between
 * connections pass at once.
 */
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { connectSocket } from '../src/bridge/socket-transport';
import { eventChannel } from '../src/shared/ipc-channels';
import { decodeMessage, encodeMessage } from '../src/shared/messages';

/** Like a browser's, it doesn't take a failure any further. */
class PageSocket extends WebSocket {
  constructor(address: string) {
    super(address);
    // Node throws an 'error' event that has no listener, which would fail the run when the server
    // cuts a connection.
    this.on('error', () => {});
  }
}

// A page connects again for as long as it lives, which is longer than a test.
vi.useFakeTimers({ toFake: ['setTimeout'] });
vi.stubGlobal('WebSocket', PageSocket);

let server: WebSocketServer;
let url: string;
beforeEach(async () => {
  // Port 0 lets the system pick a free one, so the address can be read only after 'listening'.
  server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  await once(server, 'listening');
  url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterEach(() => {
  // Closing the server doesn't end connections that are already open, so they are cut first.
  for (const socket of server.clients) socket.terminate();
  server.close();
});

it('brings the ticket, then the calls, and keeps events until the page listens', async () => {
  server.on('connection', (socket) => {
    // The listener for calls is added only inside this one, so the ticket is never decoded as a
    // call.
    socket.once('message', (ticket) => {
      socket.send(encodeMessage({ channel: 'opened', payload: String(ticket) }));
      socket.on('message', (data) => {
        const { id, payload } = decodeMessage(data as Buffer) as { id: number; payload: unknown };
        // A call without a payload is refused, which gives the test both outcomes from one server.
        socket.send(encodeMessage(payload ? { id, answer: payload } : { id, refusal: 'no' }));
      });
    });
  });
  const { invoke, listen } = connectSocket(url, 'a ticket');
  expect(await invoke('a', new Uint8Array([7]))).toEqual(new Uint8Array([7]));
  await expect(invoke('a', undefined)).rejects.toThrow('no');
  const heard: unknown[] = [];
  // A listener on another channel must not use up the 'opened' event that is still waiting.
  listen('other', () => {});
  listen('opened', (payload) => heard.push(payload));
  await expect.poll(() => heard).toEqual(['a ticket']);
});

it('comes back by itself, says so, and ends a call only when no connection survives it', async () => {
  let connections = 0;
  server.on('connection', (socket) => {
    connections += 1;
    socket.terminate();
  });
  const { invoke, listen } = connectSocket(url, 'a ticket');
  const restored = vi.fn();
  listen(eventChannel('connection:restored'), restored);
  // The expectation is attached before the polling starts, so the rejection has a handler whenever
  // it comes.
  const refused = expect(invoke('a', 1)).rejects.toThrow('The main process is gone');
  // `runAllTimers` returns `vi`, which is truthy, so each poll fires the waiting reconnection and
  // then yields the count.
  await expect.poll(() => vi.runAllTimers() && connections).toBeGreaterThan(3);
  await refused;
  expect(restored).toHaveBeenCalled();
});
