import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { expect, it, onTestFinished } from 'vitest';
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
  await expect
    .poll(() => Promise.all([search(true), search(false)]))
    .toEqual([[{ id: reply.id, name: 'Máy A', port: 47_421, address: '127.0.0.1' }], []]);
});

it('a search that is flooded with made-up devices takes only the first of them', async () => {
  const ids = Array.from({ length: 100 }, (_, index) => String(index + 1).padStart(64, '0'));
  const search = await searchAmong(ids.map((id) => ({ ...reply, id })));
  await expect.poll(search).toHaveLength(64);
});
