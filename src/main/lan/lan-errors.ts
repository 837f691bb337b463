import { DomainError, ErrorCode, type ErrorDetails } from '@qor/core/errors';

/** A failure of the local network. Its code says all there is to say. */
export class LanError extends DomainError {
  constructor(code: ErrorCode, details?: ErrorDetails) {
    super(code, code, details);
  }
}

/** "LAN_BUSY" is sent by no device of this version; the window shows its general text for it. */
const REMOTE_CODES: ReadonlySet<unknown> = new Set<ErrorCode | 'LAN_BUSY'>([
  'LAN_WRONG_CODE',
  'LAN_REJECTED',
  'LAN_NOT_PAIRABLE',
  'LAN_LOCKED_OUT',
  'LAN_NOT_TRUSTED',
  'LAN_NOT_RECEIVING',
  'LAN_BUSY',
  'LAN_TIMEOUT',
  'LAN_TOO_LARGE',
  'LAN_VERSION',
  'LOCKED',
  'DISK_FULL',
  'BACKUP_INVALID',
]);

/** The code that another device sent, if it is one that it may make this device show. */
export function remoteCode(code: unknown): ErrorCode {
  return REMOTE_CODES.has(code) ? (code as ErrorCode) : ErrorCode.LAN_PROTOCOL;
}
