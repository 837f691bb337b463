import type { Migration } from './migration';

/**
 * Nothing changes in the database. But an earlier build leaves the sheets without fields out of all documents, where now only
 * the settings of new templates say so: a paper that it makes again would lack the sheet that is printed.
 */
export const followingSheets: Migration = { version: 23, up() {} };
