import { DomainError, ErrorCode } from '@qor/core/errors';
import { fileErrorCode, isDiskFull } from '../base/file-errors';

export function backupInvalid(): DomainError {
  return new DomainError(ErrorCode.BACKUP_INVALID, 'The backup file is damaged or is not an QOR backup');
}

export function backupTooNew(): DomainError {
  return new DomainError(ErrorCode.BACKUP_TOO_NEW, 'The backup needs a newer version of QOR');
}

/** What goes wrong while a backup is read is the fault of its content, unless the disk or the reader says so. */
export function asBackupError(error: unknown): unknown {
  const isOfDisk = fileErrorCode(error) !== null || isDiskFull(error);
  return error instanceof DomainError || isOfDisk ? error : backupInvalid();
}
