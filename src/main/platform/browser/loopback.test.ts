import { once } from 'node:events';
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
      socket.send = (data: Uint8Array) => {
        order.push('answer');
        send(data);
      };
      answerCalls(socket, handlers, {} as CallEvent);
    },
  });
  const { host, port } = new URL(loopback.origin);
  const socket = new WebSocket(`ws://127.0.0.1:${port}/calls`, {
    headers: { host, cookie: `${COOKIE_NAME}=${loopback.secret}` },
    origin: loopback.origin,
  });
  await once(socket, 'open');
  socket.send(loopback.ticket);
  socket.send(encodeMessage({ id: 1, channel: 'first' }));
  socket.send(encodeMessage({ id: 2, channel: 'second' }));
  await once(socket, 'message');
  await expect.poll(() => order).toEqual(['first', 'answer', 'second', 'answer']);
  socket.terminate();
  loopback.close();
});
