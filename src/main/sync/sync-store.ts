import { randomUUID } from 'node:crypto';
import { type ClockStamp, HybridClock, parseStamp } from '../base/hlc';
import type { AppStateStore } from '../database/app-state-store';
import { type Database, inBulk, setSyncClock, withoutCapture } from '../database/connection';
import { prepared } from '../database/statements';
import { ChangeLog, type SyncBatch, type SyncChange, type SyncCursor } from './change-log';
import { type AppliedBatch, applyChanges, isChange } from './incoming-batch';
import { BATCH_ROWS, type BatchLimits, collectChanges } from './outgoing-batch';
import { FILE_TABLES, PERSONAL } from './sync-tables';

const EPOCH_KEY = 'sync.epoch';
/** Followed by a device id: the workspaces of which changes of that device were passed over. */
const REFUSED_KEY = 'sync.refused.';
const MARK_KEY = 'sync.clockMark';
const MAX_UNMARKED = 1_000;

/** No entry up to `seq` is later than `stamp`. Without it every start would read the whole log to set the clock. */
interface ClockMark {
  seq: number;
  stamp: ClockStamp;
}

interface SyncStoreOptions {
  db: Database;
  stateStore: AppStateStore;
  now: () => number;
  /** The name of this device in its stamps. */
  node: string;
}

/** For a database that goes back in time: opened without an epoch it gets a new one, and is read from its start. */
export function forgetEpoch(db: Database): void {
  db.prepare('DELETE FROM app_state WHERE key = ?').run(EPOCH_KEY);
}

/** This device's side of the replication of rows: what it has to give, and what it has received from whom. */
export class SyncStore {
  readonly clock: HybridClock;
  readonly #db: Database;
  readonly #log: ChangeLog;
  readonly #stateStore: AppStateStore;
  readonly #now: () => number;
  #hasNewEpoch = false;

  constructor({ db, stateStore, now, node }: SyncStoreOptions) {
    this.#db = db;
    this.#log = new ChangeLog(db);
    this.#stateStore = stateStore;
    this.#now = now;
    if (typeof this.epoch !== 'string') this.renewEpoch();
    const mark = (stateStore.get(MARK_KEY) as ClockMark | null) ?? { seq: 0, stamp: '' };
    // Another device, or this one before its data was restored, may amend the same version in another way. There is
    // room for three characters, in which hexadecimal digits would too often be alike.
    const signature = Number.parseInt(this.epoch.slice(0, 8), 16).toString(36).slice(-3);
    this.clock = new HybridClock({ node, now, signature, last: mark.stamp });
    this.clock.adopt(this.#log.lastStampAfter(mark.seq));
    if (this.maxSeq() - mark.seq > MAX_UNMARKED) this.#markClock();
    setSyncClock(db, this.clock);
  }

  get epoch(): string {
    return this.#stateStore.get(EPOCH_KEY) as string;
  }

  /**
   * For a log whose numbers began again without a restore, since the user copied the data folder back by hand. It
   * shows when another device asks for more than there is, or brings what was written here.
   */
  renewEpoch(): void {
    this.#stateStore.set(EPOCH_KEY, randomUUID());
    this.#hasNewEpoch = true;
  }

  maxSeq(): number {
    return this.#log.maxSeq();
  }

  /** The id that this device's personal workspace has in place of "personal". */
  personalId(): string | null {
    return this.#log.personalId();
  }

  /** A text that changes when a workspace is shared again or comes back, even if it was off for only a moment. */
  sharing(): string {
    const sql = `SELECT group_concat(id || ':' || version) FROM workspaces
      WHERE sync_enabled = 1 AND deleted_at IS NULL`;
    return prepared<string | null>(this.#db, sql).pluck().get() ?? '';
  }

  yieldRow(table: string, key: string): void {
    this.#log.yieldRow(table, key);
  }

  /** Whether the row of a stored file was last written by another device. */
  isFromElsewhere(fileId: string): boolean {
    const entry = FILE_TABLES.map((table) => this.#log.entry(table, fileId)).find(Boolean);
    return entry !== undefined && !parseStamp(entry.hlc)?.node.startsWith(this.clock.node);
  }

  /** Where the next pull begins: at the very start when something was passed over that is shared again by now. */
  received(deviceId: string): SyncCursor {
    const unshared = this.#log.unshared();
    if (this.#refused(deviceId).some((workspaceId) => !unshared.has(workspaceId))) this.#rewind(deviceId);
    const sql = 'SELECT epoch, received_seq AS since FROM sync_peers WHERE device_id = ?';
    return prepared<SyncCursor>(this.#db, sql).get(deviceId) ?? { epoch: '', since: 0 };
  }

  syncedAt(deviceId: string): number | null {
    const sql = 'SELECT synced_at FROM sync_peers WHERE device_id = ?';
    return prepared<number | null>(this.#db, sql).pluck().get(deviceId) ?? null;
  }

  forget(deviceId: string): void {
    prepared(this.#db, 'DELETE FROM sync_peers WHERE device_id = ?').run(deviceId);
    this.#stateStore.set(REFUSED_KEY + deviceId, []);
  }

  changesSince({ since = 0, epoch = '' }: Partial<SyncCursor>, limits: BatchLimits = {}): SyncBatch {
    if (epoch === this.epoch && since > this.maxSeq()) this.renewEpoch();
    const ownEpoch = this.epoch;
    const { rows, upTo } = collectChanges(this.#log, epoch === ownEpoch ? since : 0, limits);
    return { epoch: ownEpoch, rows, upTo, more: upTo < this.maxSeq() };
  }

  /** Writes the batch and moves the sender's cursor, both or neither. */
  apply(
    deviceId: string,
    { epoch, rows, upTo }: { epoch?: unknown; rows?: unknown; upTo?: unknown },
  ): AppliedBatch {
    if (!Array.isArray(rows) || !Number.isInteger(upTo) || typeof epoch !== 'string')
      throw new Error('Not a batch');
    const write = this.#db.transaction(() => {
      this.#db.pragma('defer_foreign_keys = ON');
      const now = this.#now();
      if (!this.#hasNewEpoch && rows.filter(isChange).some(this.#isLost)) this.renewEpoch();
      const refusedBefore = this.#refused(deviceId);
      const refused = new Set(refusedBefore);
      const forgotten = new Set<string>();
      const result = applyChanges({ log: this.#log, clock: this.clock, now, refused, forgotten }, rows);
      if (forgotten.size > 0) this.#readAgain(forgotten, deviceId);
      if (refused.size > refusedBefore.length) this.#stateStore.set(REFUSED_KEY + deviceId, [...refused]);
      prepared(
        this.#db,
        'INSERT OR REPLACE INTO sync_peers (device_id, epoch, received_seq, synced_at) VALUES (?, ?, ?, ?)',
      ).run(deviceId, epoch, upTo as number, now);
      if (result.applied > 0) this.#markClock();
      return result;
    });
    const commit = () => withoutCapture(this.#db, () => write.immediate());
    return rows.length > BATCH_ROWS ? inBulk(this.#db, commit) : commit();
  }

  /** Whether this device once made the change and no longer knows of it. */
  readonly #isLost = ({ table, key, hlc }: SyncChange): boolean => {
    if (parseStamp(hlc)!.node !== this.clock.node) return false;
    const known = this.#log.entry(table, key === PERSONAL ? this.personalId()! : key);
    return hlc > (known?.hlc ?? '');
  };

  #markClock(): void {
    this.#stateStore.set(MARK_KEY, { seq: this.maxSeq(), stamp: this.clock.stamp() } satisfies ClockMark);
  }

  #refused(deviceId: string): string[] {
    const stored = this.#stateStore.get(REFUSED_KEY + deviceId);
    return Array.isArray(stored) ? stored : [];
  }

  /**
   * Their rows have to come again once they are shared. The device that told of the switch numbers them anew by then;
   * the others may never have seen it.
   */
  #readAgain(forgotten: ReadonlySet<string>, exceptDevice: string): void {
    const others = prepared<string>(
      this.#db,
      'SELECT device_id FROM sync_peers WHERE device_id <> ?',
    ).pluck();
    for (const id of others.all(exceptDevice))
      this.#stateStore.set(REFUSED_KEY + id, [...new Set([...this.#refused(id), ...forgotten])]);
  }

  #rewind(deviceId: string): void {
    this.#db.transaction(() => {
      prepared(this.#db, 'UPDATE sync_peers SET received_seq = 0 WHERE device_id = ?').run(deviceId);
      this.#stateStore.set(REFUSED_KEY + deviceId, []);
    })();
  }
}
