/** Every code travels to the window as a plain text, and the window has a text of its own for each. */
export const ErrorCode = Object.freeze({
  VALIDATION: 'VALIDATION',
  NOT_FOUND: 'NOT_FOUND',
  START_AFTER_DUE: 'START_AFTER_DUE',
  CONFLICT: 'CONFLICT',
  LOCKED: 'LOCKED',
  INVALID_STATE: 'INVALID_STATE',
  WRONG_SECRET: 'WRONG_SECRET',
  TOO_MANY_ATTEMPTS: 'TOO_MANY_ATTEMPTS',
  BACKUP_INVALID: 'BACKUP_INVALID',
  BACKUP_TOO_NEW: 'BACKUP_TOO_NEW',
  FILE_TOO_LARGE: 'FILE_TOO_LARGE',
  FILE_UNREADABLE: 'FILE_UNREADABLE',
  FILE_CORRUPTED: 'FILE_CORRUPTED',
  DISK_FULL: 'DISK_FULL',
  DATABASE_DAMAGED: 'DATABASE_DAMAGED',
  KEY_NOT_SAVED: 'KEY_NOT_SAVED',
  PRINT_FAILED: 'PRINT_FAILED',
  PRINTER_MISSING: 'PRINTER_MISSING',
  SHEET_EDIT: 'SHEET_EDIT',
  TEMPLATE_OLD_FORMAT: 'TEMPLATE_OLD_FORMAT',
  TEMPLATE_INVALID: 'TEMPLATE_INVALID',
  TEMPLATE_UNSUPPORTED: 'TEMPLATE_UNSUPPORTED',
  TEMPLATE_TOO_LARGE: 'TEMPLATE_TOO_LARGE',
  TEMPLATE_TOO_SLOW: 'TEMPLATE_TOO_SLOW',
  TEMPLATE_CELL: 'TEMPLATE_CELL',
  TEMPLATE_VALUES: 'TEMPLATE_VALUES',
  LAN_UNAVAILABLE: 'LAN_UNAVAILABLE',
  LAN_UNREACHABLE: 'LAN_UNREACHABLE',
  LAN_NOT_LOCAL: 'LAN_NOT_LOCAL',
  LAN_NOT_PAIRABLE: 'LAN_NOT_PAIRABLE',
  LAN_WRONG_CODE: 'LAN_WRONG_CODE',
  LAN_LOCKED_OUT: 'LAN_LOCKED_OUT',
  LAN_REJECTED: 'LAN_REJECTED',
  LAN_NOT_TRUSTED: 'LAN_NOT_TRUSTED',
  LAN_NOT_RECEIVING: 'LAN_NOT_RECEIVING',
  LAN_CHANGED_DEVICE: 'LAN_CHANGED_DEVICE',
  LAN_TOO_LARGE: 'LAN_TOO_LARGE',
  LAN_TOO_MANY: 'LAN_TOO_MANY',
  LAN_VERSION: 'LAN_VERSION',
  LAN_TIMEOUT: 'LAN_TIMEOUT',
  LAN_PROTOCOL: 'LAN_PROTOCOL',
  UPDATE_UNAVAILABLE: 'UPDATE_UNAVAILABLE',
  UPDATE_OFFLINE: 'UPDATE_OFFLINE',
  UPDATE_INVALID: 'UPDATE_INVALID',
  UPDATE_NOT_READY: 'UPDATE_NOT_READY',
  UPDATE_BACKUP_FAILED: 'UPDATE_BACKUP_FAILED',
  ACCOUNT_OFFLINE: 'ACCOUNT_OFFLINE',
  ACCOUNT_UNAVAILABLE: 'ACCOUNT_UNAVAILABLE',
  INTERNAL: 'INTERNAL',
} as const);
/**
 * The union of the values above. It shares the object's name, so one import serves both as a value
 * and as a type.
 */
export type ErrorCode = (typeof ErrorCode)[keyof typeof ErrorCode];

/**
 * The values are unknown, so a reader has to check their type before using them.
 */
export type ErrorDetails = Readonly<Record<string, unknown>>;

/** A failure that the program expects. The message is English and meant for the log; nobody is shown it. */
export class DomainError extends Error {
  /**
   * `Error` puts this name before the message when it is turned into text. As a literal it stays
   * the same even if a bundler renames the class.
   */
  override readonly name = 'DomainError';
  /**
   * Tell failures apart by this code, not by the message, which is free text.
   */
  readonly code: ErrorCode;
  /**
   * `declare` makes this a type only and creates no field. An ordinary field could put `details:
   * undefined` on errors that were given none.
   */
  declare readonly details?: ErrorDetails;

  constructor(code: ErrorCode, message: string, details?: ErrorDetails) {
    super(message);
    this.code = code;
    // The object is kept as passed, not copied, so later changes by the caller would show here.
    if (details) this.details = details;
  }
}

/**
 * Returns the error without throwing it; that is left to the caller. `notFound('Task')` reads
 * "Task not found".
 */
export function notFound(entity: string): DomainError {
  return new DomainError(ErrorCode.NOT_FOUND, `${entity} not found`);
}
