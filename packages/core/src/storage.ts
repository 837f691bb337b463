/** The kinds of stored content that the storage page lists and can delete. */
export const STORAGE_KINDS = Object.freeze([
  'document',
  'task',
  'template',
  'removed',
  'backup',
  'earlier',
  'orphan',
] as const);
export type StorageKind = (typeof STORAGE_KINDS)[number];
