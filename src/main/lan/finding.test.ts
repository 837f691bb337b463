/*
 * Drives Scanner without a network or real time: connect answers from a table and notes each place
 * asked, and the clock moves only when a test moves it. Scans run in groups of 32 out of 100
 * hosts, so a scan that stops early has counted exactly one group.
 */
import { HOUR_MS, MINUTE_MS } from '@qor/core/dates';
import { expect, it } from 'vitest';
import type { ScanReport } from '../../shared/records/lan';
import { Scanner } from './finding';
import type { LanContext } from './lan-context';
import { LanError } from './lan-errors';
import { streamPair } from './test-streams';

const HOSTS = Array.from({ length: 100 }, (_, index) => `10.0.0.${index + 1}`);
/** Who listens where; "Yến" is paired and has two addresses. Behind 10.0.0.9 is a computer without the program. */
const DEVICES: Record<string, string> = { '10.0.0.1:2': 'An', '10.0.0.2:1': 'Yến', '10.0.0.40:1': 'Yến' };

function network(onReport: (report: ScanReport) => void = () => {}) {
  const clock = { ms: 0 };
  const asked: string[] = [];
  async function connect(address: string, port: number) {
    asked.push(`${address}:${port}`);
    const name = DEVICES[`${address}:${port}`];
    if (name) return { socket: streamPair()[0], peer: { id: name, name, address, port, pairable: true } };
    throw new LanError('LAN_UNREACHABLE', { isRefused: ['10.0.0.1', '10.0.0.9'].includes(address) });
  }
  const lan = {
    now: () => clock.ms,
    emit: (_: string, report: ScanReport) => onReport(report),
    seen: async () => {},
    store: { find: (id: string) => (id === 'Yến' ? {} : null) },
    connections: { connect },
  };
  return { clock, asked, scanner: new Scanner(lan as unknown as LanContext, [1, 2, 3], HOSTS) };
}

it('a scan tries further ports only where a computer refuses, and lists each device once, the paired first', async () => {
  const { scanner, asked } = network();
  expect(await scanner.scan()).toMatchObject({
    networks: ['10.0.0.0/24'],
    scanned: 100,
    devices: [
      { name: 'Yến', address: '10.0.0.2' },
      { name: 'An', port: 2 },
    ],
  });
  expect(asked.filter((place) => !place.endsWith(':1')).sort()).toEqual([
    '10.0.0.1:2',
    '10.0.0.9:2',
    '10.0.0.9:3',
  ]);
});

it('a scan ends after the group in which its time runs out, it is stopped, or a newer one begins', async () => {
  const reports: ScanReport[] = [];
  const { scanner, clock } = network((report) => reports.push(report));
  const late = scanner.scan();
  // The scan has already run up to its first await, with its end fixed at 45000 and the first
  // group under way. That group finishes, and then the time is up.
  clock.ms += 45_000;
  expect(await late).toMatchObject({ scanned: 32, isDone: true, isTimedOut: true });

  reports.length = 0;
  const scans = [scanner.scan(), scanner.scan()];
  scanner.cancel();
  for (const scan of scans)
    expect(await scan).toMatchObject({ scanned: 32, isCancelled: true, isTimedOut: false });
  // Starting the second scan cancels the first, which still returns its report but no longer emits
  // it, as it is not the running one.
  expect(reports.filter(({ isDone }) => isDone)).toHaveLength(1);
});

it('a missing device is looked for ever more rarely, and anew after a long time or a change of the clock', async () => {
  const { scanner, clock } = network();
  const minutesOfLooks = async (hours: number) => {
    const start = clock.ms;
    const minutes: number[] = [];
    for (; clock.ms < start + hours * HOUR_MS; clock.ms += MINUTE_MS / 4)
      if (await scanner.lookAround()) minutes.push((clock.ms - start) / MINUTE_MS);
    return minutes;
  };
  // The pauses are 1, 2, 4, 8, 16 and 32 minutes, then 60 instead of 64, and 60 again. The next
  // look, at 243, falls outside the four hours.
  const looks = [0, 1, 3, 7, 15, 31, 63, 123, 183];
  clock.ms = Date.UTC(2030, 0, 1);
  expect(await minutesOfLooks(4)).toEqual(looks);
  clock.ms += 10 * HOUR_MS;
  expect(await minutesOfLooks(4)).toEqual(looks);
  // The distance to the last look counts without its sign, so years backwards are a long time too.
  // A negative one would stay below the pause until the clock caught up.
  clock.ms = Date.UTC(2026, 0, 1);
  expect(await minutesOfLooks(4)).toEqual(looks);
});
