import { type ChangeLog, type LogEntry, type SyncChange, yielding } from './change-log';
import { isLive } from './row-writer';
import { ORDER, PERSONAL, SYNC_TABLE, type SyncTableSpec, WORKSPACE_COLUMNS } from './sync-tables';

export const BATCH_ROWS = 200;
const BATCH_BYTES = 4 * 1024 * 1024;

export interface BatchLimits {
  /** How many entries of the log are looked at. */
  maxRows?: number;
  /** The size at which no further entry is taken. */
  maxBytes?: number;
  /** The versions that the receiver is known to have, under their `versionName`: they are left out. */
  known?: ReadonlySet<string>;
}

export const versionName = ({ table, key, hlc }: Pick<SyncChange, 'table' | 'key' | 'hlc'>) =>
  `${table} ${key} ${hlc}`;

/**
 * The changes after number `from`, as many as make one batch.
 *
 * A device that has everything up to `from` can write the batch by itself: whatever a change points at either has
 * a number up to `from` or is put into the batch ahead of its turn.
 */
export function collectChanges(
  log: ChangeLog,
  from: number,
  { maxRows = BATCH_ROWS, maxBytes = BATCH_BYTES, known }: BatchLimits,
): { rows: SyncChange[]; upTo: number } {
  const unshared = log.unshared();
  const removed = log.removed();
  const personalId = log.personalId();
  const seen = new Set<string>();
  const rows: SyncChange[] = [];
  let bytes = 0;

  /** Whether this pair was not seen before in this batch. Marks it as seen. */
  function isFirst(table: string, key: string | null): boolean {
    const { size } = seen;
    return seen.add(`${table} ${key}`).size > size;
  }

  function add(entry: LogEntry): void {
    const table = SYNC_TABLE.get(entry.table);
    // A workspace's own row always travels: it carries the switch to the other devices.
    if (!table || (table.name !== 'workspaces' && unshared.has(entry.workspaceId ?? ''))) return;
    const change = known?.has(versionName(entry)) ? null : readChange(log, table, entry, personalId);
    if (!change) return;
    const isInRemoved = table.name !== 'workspaces' && removed.has(entry.workspaceId ?? '');
    if (isInRemoved && !isLive(change.row)) change.hlc = yielding(change.hlc);
    // The rows that a change refers to go first, so the receiver can write every row as it comes.
    for (const [needed, key] of needs(log, change, entry)) addIfPending(needed, key);
    rows.push(change);
    bytes += Buffer.byteLength(JSON.stringify(change));
    // Two rows may have exchanged their names. A receiver that gets only one of them would take them for twins and
    // merge them.
    if (table.naturalKey && isFirst(`every ${table.name} of`, entry.workspaceId)) {
      for (const sibling of log.siblingsAfter(from, entry)) addOnce(sibling);
    }
  }

  function addOnce(entry: LogEntry): void {
    if (isFirst(entry.table, entry.key)) add(entry);
  }

  function addIfPending(table: string, key: string): void {
    const entry = isFirst(table, key) ? log.entry(table, key) : undefined;
    if (entry && entry.seq > from) add(entry);
  }

  let upTo = from;
  for (const entry of log.entriesAfter(from, maxRows)) {
    if (rows.length > 0 && bytes >= maxBytes) break;
    addOnce(entry);
    upTo = entry.seq;
  }
  return { rows: rows.sort((a, b) => ORDER.get(a.table)! - ORDER.get(b.table)!), upTo };
}

/** The tables and keys of the rows without which a change cannot be written. */
function* needs(log: ChangeLog, change: SyncChange, { workspaceId }: LogEntry): Generator<[string, string]> {
  if (workspaceId !== null) yield ['workspaces', workspaceId];
  for (const { table, column } of log.pointers(change.table)) {
    const key = change.row[column];
    if (typeof key === 'string') yield [table, key];
  }
  for (const tag of change.parts?.tags ?? []) yield ['tags', tag];
  for (const option of change.parts?.options ?? []) yield ['classification_options', option.option_id];
}

function readChange(
  log: ChangeLog,
  table: SyncTableSpec,
  { key, hlc }: LogEntry,
  personalId: string | null,
): SyncChange | null {
  const row = log.row(table, key);
  if (!row) return null;
  if (table.name === 'workspaces' && key === personalId) {
    return { table: table.name, key: PERSONAL, hlc, row: { ...row, id: PERSONAL } };
  }
  for (const column of WORKSPACE_COLUMNS) {
    if (personalId !== null && row[column] === personalId) row[column] = PERSONAL;
  }
  return { table: table.name, key, hlc, row, ...(table.parts && { parts: log.parts(key) }) };
}
