/** Passwords of the vault, passphrases of backups. */
export const MIN_SECRET_LENGTH = 8;
export const MAX_SECRET_LENGTH = 256;

/** The texts of the user's profile. */
export const PROFILE_FIELD_LIMITS = Object.freeze({
  displayName: 80,
  email: 254,
  phone: 30,
  organization: 120,
  department: 120,
  jobTitle: 120,
} as const);

export const MAX_NOTES_LENGTH = 50_000;
export const MAX_CLASSIFICATIONS = 20;
/** 366 days. */
export const MAX_REMINDER_OFFSET_MINUTES = 527_040;

/** The last instant that a date can name. */
export const MAX_INSTANT = 8.64e15;
export const MAX_EPOCH_MS = MAX_INSTANT;

/** The name of a workspace, a label or a template. */
export const MAX_NAME_LENGTH = 80;

export const MAX_SEARCH_LENGTH = 200;
export const MAX_PAGE_SIZE = 500;
/** Documents whose files one call copies into a folder. */
export const MAX_EXPORTED_DOCUMENTS = 100_000;
/** History entries read at once. */
export const MAX_ACTIVITY = 3000;
/** Work-log entries in one full export. */
export const MAX_LOG = 2000;
/** The longest period of a report: three years and the days around them. */
export const MAX_RANGE_DAYS = 1098;

export const MAX_EDIT_ROWS = 100;
export const MAX_PASTED_ROWS = 500;
export const MAX_PASTED_COLUMNS = 50;
export const MAX_CELL_LENGTH = 8000;

export const MAX_WORD_COLUMNS = 63;
export const MAX_WORD_PARAGRAPHS = 5000;
/** Columns of a table that is inserted into a Word document. */
export const MAX_NEW_COLUMNS = 20;

/** A file that is to become a template. */
export const MAX_TEMPLATE_BYTES = 10 * 1024 * 1024;
export const MAX_DROPPED_BYTES = 12 * 1024 * 1024;
export const MAX_DROPPED_FILES = 30;

export const MAX_TABLE_ROWS = 5000;
export const MAX_TABLE_SHEETS = 60;
export const MAX_CHART_POINTS = 400;
