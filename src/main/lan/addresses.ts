import { isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';

/** Adapters of virtual machines and containers, which no other computer of the network reaches. */
const VIRTUAL_ADAPTER = /vethernet|hyper-v|wsl|vmware|virtualbox|vbox|docker|loopback|pseudo/i;
/** 10/8, 172.16/12 and 192.168/16 of RFC 1918, and the link-local 169.254/16. */
const LOCAL_IPV4 = /^(10|172\.(1[6-9]|2\d|3[01])|192\.168|169\.254)\./;
/** Link-local fe80::/10 and unique-local fc00::/7. */
const LOCAL_IPV6 = /^(fe[89ab][\da-f]|f[cd][\da-f]{2}):/i;

interface OwnAddress {
  address: string;
  netmask: string;
  broadcast: string;
  isVirtual: boolean;
}

/** A listener on both IP versions sees an IPv4 address as an IPv4-mapped one. */
export function normalizeAddress(address: string): string {
  return address.replace(/^::ffff:/i, '');
}

export function isPrivateAddress(address: string, { allowLoopback = false } = {}): boolean {
  const plain = normalizeAddress(address);
  if (!isIPv4(plain)) return plain === '::1' ? allowLoopback : LOCAL_IPV6.test(plain);
  return plain.startsWith('127.') ? allowLoopback : LOCAL_IPV4.test(plain);
}

/** The local IPv4 addresses of this computer, those of real adapters first. */
export function ownAddresses(adapters = networkInterfaces()): OwnAddress[] {
  return Object.entries(adapters)
    .flatMap(([name, addresses = []]) =>
      addresses
        .filter(
          ({ family, internal, address }) => family === 'IPv4' && !internal && isPrivateAddress(address),
        )
        .map(({ address, netmask }) => ({
          address,
          netmask,
          broadcast: broadcastOf(address, netmask),
          isVirtual: VIRTUAL_ADAPTER.test(name),
        })),
    )
    .sort((a, b) => Number(a.isVirtual) - Number(b.isVirtual));
}

function broadcastOf(address: string, netmask: string): string {
  const mask = netmask.split('.').map(Number);
  return address
    .split('.')
    .map((part, index) => (Number(part) | ~mask[index]!) & 0xff)
    .join('.');
}

/** What the user can type on the other device. */
export function shownAddresses(own = ownAddresses()): string[] {
  const real = own.filter(({ isVirtual }) => !isVirtual);
  return (real.length > 0 ? real : own).map(({ address }) => address);
}

const prefixOf = (address: string) => address.slice(0, address.lastIndexOf('.'));

export const networkOf = (address: string) => `${prefixOf(address)}.0/24`;

/** The other addresses of an address's /24 network. */
export function neighbours(address: string): string[] {
  if (!isIPv4(address)) return [];
  const all = Array.from({ length: 254 }, (_, index) => `${prefixOf(address)}.${index + 1}`);
  return all.filter((other) => other !== address);
}
