import { DomainError, ErrorCode } from '@qor/core/errors';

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

const OUT_OF_REACH: ReadonlySet<string | null> = new Set(['ENOENT', 'EBUSY', 'EPERM', 'EACCES', 'EROFS']);

/** What is wrong with the file or folder that the user chose. Every other failure stays what it is. */
export function choiceError(error: unknown, chosen: string): unknown {
  const code = fileErrorCode(error);
  const { path, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  if (!path?.startsWith(chosen) || !OUT_OF_REACH.has(code)) return error;
  const fail = (reason: ErrorCode) => new DomainError(reason, `${code} at the chosen place`);
  // Only reading touches the file itself: what is written lies beside it until it is whole.
  if (path === chosen) return fail(ErrorCode.FILE_UNREADABLE);
  if (code === 'ENOENT') return fail(ErrorCode.FOLDER_MISSING);
  // Only the renaming touches a file that is already there.
  return fail(syscall === 'rename' ? ErrorCode.FILE_IN_USE : ErrorCode.FOLDER_READ_ONLY);
}
