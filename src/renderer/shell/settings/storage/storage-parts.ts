/*
 * Turns the storage summary into what the storage screens show: the parts that take up room, their
 * share of the whole, and the rows that can be cleaned up. The two detail functions translate the
 * key of a part or a row into what to open next, either a scope of files to browse or the word
 * "database". Everything here is computed from the arguments and fixed tables, without state.
 */
import type { Color } from '@qor/core/colors';
import type { StorageKind } from '@qor/core/storage';
import type { SizeCount, StorageSummary } from '../../../../shared/records/storage';
import { uiTexts } from '../../../texts/ui-texts';

const texts = uiTexts.storage;

export type StoragePartKey = keyof typeof texts.parts;
export type CleanupKey = keyof StorageSummary['unused'];

export interface StoragePart {
  key: StoragePartKey;
  color: Color;
  bytes: number;
  /** How many files it is, or else what it holds. */
  detail: string;
}

/** What the room is taken by. What is kept just in case is a part only while there is some. */
export function storageParts(summary: StorageSummary): StoragePart[] {
  const { document, task, template, report, removed } = summary.kinds;
  // Sums any number of sizes into one part: 3 templates and 2 reports show as 5 files under
  // "template".
  const counted = (key: keyof typeof texts.partCount, color: Color, ...sizes: SizeCount[]) => ({
    key,
    color,
    bytes: sumOf(sizes, 'bytes'),
    detail: texts.partCount[key](sumOf(sizes, 'count')),
  });
  const described = (key: keyof typeof texts.partHints, color: Color, bytes: number) => ({
    key,
    color,
    bytes,
    detail: texts.partHints[key],
  });
  // May be 0 while removed items without a file exist. The part is still listed then, so that they
  // can be reached.
  const keptBytes = removed.bytes + summary.earlierBytes;
  return [
    counted('document', 'blue', document),
    counted('task', 'teal', task),
    counted('template', 'violet', template, report),
    described('database', 'amber', summary.databaseBytes + summary.overheadBytes),
    counted('backup', 'rose', summary.backups),
    ...(keptBytes > 0 || summary.hasFilelessRemoved ? [described('kept', 'slate', keptBytes)] : []),
  ];
}

export function sumOf(sizes: readonly SizeCount[], figure: keyof SizeCount): number {
  return sizes.reduce((sum, size) => sum + size[figure], 0);
}

export function formatShare(bytes: number, total: number): string {
  // An empty total gives 0% instead of a division by zero. 1 of 1000 bytes is 0.1 and shows the
  // "less than one" text, while 25 of 200 is 12.5 and rounds to 13%.
  const percent = total > 0 ? (bytes / total) * 100 : 0;
  return percent > 0 && percent < 1 ? texts.lessThanOne : `${Math.round(percent)}%`;
}

/** Which stored files the user wants to look through. */
export interface StorageFileScope {
  title: string;
  /**
   * Typed as never empty, so the dialog can open with the first kind.
   */
  kinds: readonly [StorageKind, ...StorageKind[]];
  unusedOnly: boolean;
}

/** The database is no file to delete: it can only be compacted. */
export type StorageDetail = StorageFileScope | 'database';

/**
 * Has an entry for each part but the database, which partDetail answers before it looks here.
 */
const STORAGE_PART_KINDS = Object.freeze({
  document: ['document'],
  task: ['task'],
  template: ['template'],
  backup: ['backup'],
  kept: ['removed', 'earlier', 'orphan'],
} as const);

/**
 * Unused templates and backups are a selection within their kind, so those rows narrow it; the
 * other rows take their whole kind. The keys match those of the summary's unused figures.
 */
const CLEANUP_FILTERS = Object.freeze({
  removed: { kinds: ['removed'], unusedOnly: false },
  versions: { kinds: ['template'], unusedOnly: true },
  snapshots: { kinds: ['backup'], unusedOnly: true },
  earlier: { kinds: ['earlier'], unusedOnly: false },
  orphans: { kinds: ['orphan'], unusedOnly: false },
} as const);

export function partDetail(key: StoragePartKey): StorageDetail {
  return key === 'database'
    ? key
    : { title: texts.parts[key], kinds: STORAGE_PART_KINDS[key], unusedOnly: false };
}

export function cleanupDetail(key: CleanupKey): StorageDetail {
  return key === 'database' ? key : { title: texts.unusedTitles[key], ...CLEANUP_FILTERS[key] };
}

/** What can be given back, the most first. */
export function cleanupRows(unused: StorageSummary['unused']): ({ key: CleanupKey } & SizeCount)[] {
  // The database has no filter and is added by hand. Rows with 0 bytes are dropped, and equal
  // sizes keep this order because the sort is stable.
  return ([...Object.keys(CLEANUP_FILTERS), 'database'] as CleanupKey[])
    .map((key) => ({ key, ...unused[key] }))
    .filter(({ bytes }) => bytes > 0)
    .sort((one, other) => other.bytes - one.bytes);
}
