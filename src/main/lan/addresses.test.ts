/*
 * Pins down which addresses count as local, how the computer's own are ordered and shown, and
 * which neighbours one has. The adapters are passed in, so no result depends on the machine
 * running the tests.
 */
import type { NetworkInterfaceInfo } from 'node:os';
import { expect, it } from 'vitest';
import { isPrivateAddress, neighbours, ownAddresses, shownAddresses } from './addresses';

it('only addresses of the own network are local', () => {
  const local = [
    '::FFFF:10.1.2.3',
    '172.16.0.1',
    '172.31.255.255',
    '192.168.1.5',
    '169.254.7.7',
    'FE80::1',
    'fd12::1',
  ];
  // 172.15 and 172.32 lie just outside the range 172.16 to 172.31, and a last byte of 256 makes no
  // IPv4 address.
  const others = [
    '172.15.0.1',
    '172.32.0.1',
    '203.0.113.7',
    '100.1.2.3',
    '10.1.2.256',
    '10.evil.example',
    '2001:db8::1',
    '',
  ];
  const loopback = ['127.0.0.1', '::1'];
  const all = [...local, ...others, ...loopback];
  expect(all.filter((address) => isPrivateAddress(address))).toEqual(local);
  expect(all.filter((address) => isPrivateAddress(address, { allowLoopback: true }))).toEqual([
    ...local,
    ...loopback,
  ]);
});

it('virtual adapters come last, and are shown only when there is no other', () => {
  const on = (address: string, netmask: string) => [
    { address, netmask, family: 'IPv4' } as NetworkInterfaceInfo,
  ];
  const own = ownAddresses({
    'vEthernet (WSL)': on('172.20.0.1', '255.255.240.0'),
    Ethernet: on('203.0.113.7', '255.255.255.0'),
    'Wi-Fi': on('192.168.1.20', '255.255.255.0'),
  });
  // The address that is not private drops out. In the virtual one, mask byte 240 leaves 15 free: 0
  // | 15 is 15, and 1 | 255 is 255.
  expect(own.map(({ broadcast }) => broadcast)).toEqual(['192.168.1.255', '172.20.15.255']);
  expect([shownAddresses(own), shownAddresses(own.slice(1))]).toEqual([['192.168.1.20'], ['172.20.0.1']]);
});

it('the neighbours of an address are the 253 others of its network', () => {
  const others = neighbours('192.168.1.20');
  // Index 19 would be .20, the address itself; with that left out it holds .21.
  expect([others.length, others[0], others[19], others.at(-1)]).toEqual([
    253,
    '192.168.1.1',
    '192.168.1.21',
    '192.168.1.254',
  ]);
});
