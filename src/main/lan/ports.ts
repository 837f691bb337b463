/** The first TCP port that is tried, and the UDP port of discovery. */
export const LAN_PORT = 47_420;
export const LAST_LAN_PORT = 47_429;

export function isPort(port: unknown): port is number {
  return Number.isInteger(port) && (port as number) >= 1 && (port as number) <= 65_535;
}

/** Where a device may listen, in the order in which it tries. With port 0 the system chooses, so nobody knows. */
export function portsFrom(first: number): number[] {
  if (first === 0) return [];
  return Array.from({ length: LAST_LAN_PORT - LAN_PORT + 1 }, (_, index) => first + index).filter(isPort);
}
