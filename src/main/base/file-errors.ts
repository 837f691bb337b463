/** How the file system and the database say it. SQLITE_IOERR_SHMSIZE: no room for the index of the write-ahead log. */
const DISK_FULL_CODES: ReadonlySet<unknown> = new Set(['ENOSPC', 'SQLITE_FULL', 'SQLITE_IOERR_SHMSIZE']);
/** NOTADB is what an encrypted database says of a first page that cannot be decrypted. */
const DAMAGED_CODES: ReadonlySet<unknown> = new Set(['SQLITE_CORRUPT', 'SQLITE_NOTADB']);

/** The code of a failure of the file system, such as "ENOENT"; null for every other failure. */
export function fileErrorCode(error: unknown): string | null {
  const { code, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  return typeof code === 'string' && typeof syscall === 'string' ? code : null;
}

export function isDatabaseDamaged(error: unknown): boolean {
  return DAMAGED_CODES.has((error as { code?: unknown } | null | undefined)?.code);
}

export function isDiskFull(error: unknown): boolean {
  return DISK_FULL_CODES.has((error as { code?: unknown } | null | undefined)?.code);
}
