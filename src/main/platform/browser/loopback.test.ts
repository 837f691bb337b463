/*
 * Drives a real loopback server through raw sockets and a WebSocket client. The first test passes
 * both gates, the cookie at the upgrade and then the ticket as first message, and records the
 * order of calls and answers. The second stays a stranger and counts the sockets that the server
 * still holds.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { encodeMessage } from '../../../shared/messages';
import type { CallEvent } from '../port';
import { COOKIE_NAME, listenOnLoopback } from './loopback';
import { answerCalls } from './page-socket';

it('answers a call before it begins the next one, however close they follow', async () => {
  const order: string[] = [];
  const handlers = new Map(['first', 'second'].map((name) => [name, async () => order.push(name)]));
  const loopback = await listenOnLoopback({
    read: () => Promise.reject(new Error('No page is asked for')),
    onPage(socket) {
      const send = socket.send.bind(socket);
      // Wrapped before answerCalls gets the socket, so that each answer lands in the same list as
      // the calls.
      socket.send = (data: Uint8Array) => {
        order.push('answer');
        send(data);
      };
      answerCalls(socket, handlers, {} as CallEvent, new Map());
    },
  });
  const { host, port } = new URL(loopback.origin);
  // Connects by number, while the Host header carries the name that the server compares.
  const socket = new WebSocket(`ws://127.0.0.1:${port}/calls`, {
    headers: { host, cookie: `${COOKIE_NAME}=${loopback.secret}` },
    origin: loopback.origin,
  });
  await once(socket, 'open');
  // The server takes the first message as the ticket and calls onPage only when it matches, so
  // this must precede the calls.
  socket.send(loopback.ticket);
  socket.send(encodeMessage({ id: 1, received: [], channel: 'first' }));
  socket.send(encodeMessage({ id: 2, received: [], channel: 'second' }));
  await once(socket, 'message');
  await expect.poll(() => order).toEqual(['first', 'answer', 'second', 'answer']);
  socket.terminate();
  loopback.close();
});

it('keeps only a few of the strangers who stay, and none that it refused', async () => {
  const loopback = await listenOnLoopback({ read: () => Promise.reject(), onPage() {} });
  const port = Number(new URL(loopback.origin).port);
  // It brings neither the right host nor a cookie or origin, so it gets the 404 and its stream is
  // destroyed.
  const UPGRADE = 'GET /calls HTTP/1.1\r\nHost: x\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n';
  const sockets = () => process.getActiveResourcesInfo().filter((kind) => kind === 'TCPSocketWrap').length;
  const visit = async (text: string) => {
    // It never closes its own half, and does not count among the sockets of this process.
    const stranger = connect({ port, host: '127.0.0.1', allowHalfOpen: true }).on('error', () => {});
    await once(stranger, 'connect');
    stranger.unref().write(text);
    return stranger;
  };
  const strangers = [];
  for (let count = 0; count < 20; count += 1) {
    strangers.push(await visit(UPGRADE));
    // This one resets its connection at once, so the server may meet an error on a stream it is
    // refusing.
    (await visit(UPGRADE)).resetAndDestroy();
  }
  await expect.poll(sockets).toBe(0);
  for (let count = 0; count < 100; count += 1) strangers.push(await visit(''));
  // Of 100 silent connections the oldest 36 are dropped, one for each arrival past the 64th.
  await expect.poll(sockets).toBe(64);
  for (const stranger of strangers) stranger.destroy();
  loopback.close();
});
