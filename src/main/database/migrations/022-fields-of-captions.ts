import type { Migration } from './migration';

/**
 * Nothing changes in the database. But an earlier build, which knows no field for one of several captions in a place,
 * would write its value behind the first.
 */
export const fieldsOfCaptions: Migration = { version: 22, up() {} };
