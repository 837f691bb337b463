import { HOUR_MS, MINUTE_MS } from '@qor/core/dates';
import type { FoundDevice, ScanReport } from '../../shared/records/lan';
import { neighbours, networkOf, shownAddresses } from './addresses';
import { type DialledPeer, hangUp, isRefusal, QUICK, type Times } from './connections';
import type { Discovery } from './discovery';
import type { LanContext } from './lan-context';

const SEARCH_MS = 1_500;
/** Short, since behind most addresses there is nobody. */
const SCAN: Times = { connectMs: 700, stepMs: 2_000 };
const SCAN_PARALLEL = 32;
const SCAN_TOTAL_MS = 45_000;
/** The pause between two searches for a missing device doubles up to this. */
const LONGEST_PAUSE_MS = HOUR_MS;

export function foundDevice(
  { store }: LanContext,
  { id, name, address, port, pairable }: DialledPeer,
): FoundDevice {
  const known = store.find(id);
  return { id, name, address, port, pairable, isTrusted: known !== null && known.trustsUs !== false };
}

/** Greets the device at one place and leaves again. Finding a device never makes it trusted. */
export async function probe(
  lan: LanContext,
  address: string,
  port: number,
  times?: Times,
): Promise<FoundDevice> {
  const { socket, peer } = await lan.connections.connect(address, port, times);
  hangUp(socket);
  await lan.seen(peer);
  return foundDevice(lan, peer);
}

export async function discover(lan: LanContext, discovery: Discovery): Promise<FoundDevice[]> {
  const answers = await discovery.search(SEARCH_MS);
  const probes = answers.map(({ address, port }) => probe(lan, address, port, QUICK).catch(() => null));
  return listed(await Promise.all(probes));
}

/** Each device once, where it was found first; the paired ones on top. */
function listed(found: (FoundDevice | null)[]): FoundDevice[] {
  return found
    .filter((device) => device !== null)
    .filter(({ id }, index, all) => all.findIndex((device) => device.id === id) === index)
    .sort((a, b) => Number(b.isTrusted) - Number(a.isTrusted) || a.name.localeCompare(b.name));
}

/** Asks every address of the own networks, for networks that drop the datagrams of a search. One scan at a time. */
export class Scanner {
  readonly #lan: LanContext;
  readonly #ports: readonly number[];
  readonly #targets: readonly string[] | undefined;
  #running: { isCancelled: boolean } | null = null;
  /** The last search for a missing device: from which own addresses, and the pause after it. */
  #lastLook: { at: number; from: readonly string[]; pauseMs: number } = { at: 0, from: [], pauseMs: 0 };

  /** With `targets` only those are asked. */
  constructor(lan: LanContext, ports: readonly number[], targets: readonly string[] | undefined) {
    this.#lan = lan;
    this.#ports = ports;
    this.#targets = targets;
  }

  scan(): Promise<ScanReport> {
    this.cancel();
    this.#running = { isCancelled: false };
    return this.#scan(this.#running, this.#own());
  }

  /**
   * A scan that the user neither sees nor stops: at once from a new address or after a long time, then ever more
   * rarely. The missing device may get there later than this one, but most are switched off, and whoever calls a whole
   * network again and again looks like an attacker. Answers whether it scanned.
   */
  async lookAround(): Promise<boolean> {
    const own = this.#own();
    const at = this.#lan.now();
    const { from, pauseMs } = this.#lastLook;
    // A clock that was set back must not make the pause last for years. After a long time nobody was missing, or this
    // computer slept.
    const sinceMs = Math.abs(at - this.#lastLook.at);
    const isAnew = own.some((address) => !from.includes(address)) || sinceMs > 2 * LONGEST_PAUSE_MS;
    if (own.length === 0 || (!isAnew && sinceMs < pauseMs)) return false;
    this.#lastLook = { at, from: own, pauseMs: isAnew ? MINUTE_MS : Math.min(2 * pauseMs, LONGEST_PAUSE_MS) };
    await this.#scan({ isCancelled: false }, own);
    return true;
  }

  #own(): readonly string[] {
    return this.#targets ?? shownAddresses();
  }

  async #scan(scan: { isCancelled: boolean }, own: readonly string[]): Promise<ScanReport> {
    const { now, emit } = this.#lan;
    const hosts = this.#targets ?? [...new Set(own.flatMap(neighbours))];
    const found: (FoundDevice | null)[] = [];

    const report = (isDone: boolean): ScanReport => {
      const latest = {
        networks: [...new Set(own.map(networkOf))],
        limitMs: SCAN_TOTAL_MS,
        total: hosts.length,
        scanned: found.length,
        devices: listed(found),
        isDone,
        isCancelled: scan.isCancelled,
        isTimedOut: isDone && !scan.isCancelled && found.length < hosts.length,
      };
      if (this.#running === scan) emit('lan:scan', latest);
      return latest;
    };

    const end = now() + SCAN_TOTAL_MS;
    report(false);
    while (found.length < hosts.length && !scan.isCancelled && now() < end) {
      const group = hosts.slice(found.length, found.length + SCAN_PARALLEL);
      found.push(...(await Promise.all(group.map((host) => this.#ask(host)))));
      report(false);
    }
    return report(true);
  }

  /** The addresses that are being asked still get their time. */
  cancel(): void {
    if (this.#running) this.#running.isCancelled = true;
  }

  async #ask(host: string): Promise<FoundDevice | null> {
    for (const port of this.#ports) {
      try {
        return await probe(this.#lan, host, port, SCAN);
      } catch (error) {
        if (!isRefusal(error)) break;
      }
    }
    return null;
  }
}
