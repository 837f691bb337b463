/*
 * Runs Discovery over real UDP sockets on the loopback address. For searches, a helper socket
 * answers each query with prepared datagrams, and the search collects what it accepts until its
 * time is up. For listening, the sending of replies is held back, so that the limit on waiting
 * answers is reached.
 */
import { createSocket, Socket } from 'node:dgram';
import { once } from 'node:events';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Discovery } from './discovery';

const self = { id: '0'.repeat(64), name: 'Tôi', port: 1 };
const reply = { qor: 1, type: 'reply', id: 'a'.repeat(64), name: 'Máy A', port: 47_420, address: '10.9.9.9' };

/** A search on a network that answers with these datagrams. */
async function searchAmong(replies: unknown[]) {
  const others = createSocket('udp4').on('message', (_, { port, address }) => {
    for (const datagram of replies) others.send(JSON.stringify(datagram), port, address);
  });
  onTestFinished(() => void others.close());
  await once(others.bind(0, '127.0.0.1'), 'listening');
  const options = {
    port: others.address().port,
    self: () => self,
    targets: ['127.0.0.1'],
    asksNetwork: false,
  };
  return (allowLoopback = true) => new Discovery({ ...options, allowLoopback }).search(300);
}

it('a search lists each device once, where its datagram came from, and nothing that is malformed', async () => {
  // Each entry spoils one thing in an otherwise valid reply. The last is well-formed but carries
  // the searcher's own id, so it is dropped by the search and not by the parser.
  const spoilt = [
    { qor: 2 },
    { type: 'x' },
    { id: 'B'.repeat(64) },
    { port: 0 },
    { port: 65_536 },
    { name: 'x'.repeat(61) },
    { more: 'x'.repeat(1_024) },
    self,
  ];
  const search = await searchAmong([
    reply,
    null,
    ...spoilt.map((fields) => ({ ...reply, id: 'b'.repeat(64), ...fields })),
    { ...reply, type: 'announce', port: 47_421 },
  ]);
  // The later announcement replaces the entry of the same id, hence port 47421, and the sender's
  // address stands in place of the claimed 10.9.9.9. Polling repeats both searches, since UDP may
  // lose datagrams.
  await expect
    .poll(() => Promise.all([search(true), search(false)]))
    .toEqual([[{ id: reply.id, name: 'Máy A', port: 47_421, address: '127.0.0.1' }], []]);
});

it('a search that is flooded with made-up devices takes only the first of them', async () => {
  // Counting from 1 keeps every id different from the searcher's own, which is all zeros.
  const ids = Array.from({ length: 100 }, (_, index) => String(index + 1).padStart(64, '0'));
  const search = await searchAmong(ids.map((id) => ({ ...reply, id })));
  await expect.poll(search).toHaveLength(64);
});

it('a flood of queries whose answers do not get away is not answered to the end', async () => {
  const asker = createSocket('udp4');
  const port = await once(asker.bind(0), 'listening').then(() => asker.address().port);
  const discovery = new Discovery({
    port: port + 1,
    self: () => self,
    allowLoopback: true,
    asksNetwork: false,
  });
  const send = Socket.prototype.send as (...parts: unknown[]) => void;
  let waiting = 0;
  const held = vi.spyOn(Socket.prototype, 'send').mockImplementation(function (
    this: Socket,
    ...parts: unknown[]
  ) {
    // The callback of a held reply is not called, so its place among the waiting ones stays taken:
    // 32 queries fill them, and the listener drops the other 68.
    if (String(parts[0]).includes('reply')) waiting += 1;
    else send.apply(this, parts);
  });
  onTestFinished(() => {
    // The spy sits on the prototype that all sockets share, so it would outlast this test.
    held.mockRestore();
    discovery.close();
    asker.close();
  });
  expect(await discovery.listen()).toBe(true);
  for (let count = 0; count < 100; count++) {
    asker.send('{"qor":1,"type":"query"}', port + 1, '127.0.0.1');
    // Gives the listener a turn to read, so that the datagrams do not pile up in the socket's
    // buffer.
    await nextTurn();
  }
  await expect.poll(() => waiting).toBe(32);
});
