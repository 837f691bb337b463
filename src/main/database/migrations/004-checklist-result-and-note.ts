/*
 * Gives checklist items a note and a second result that excludes `is_done`; existing items get an
 * empty note and 0.
 */
import type { Migration } from './migration';

export const checklistResultAndNote: Migration = {
  version: 4,
  up(db) {
    db.exec(`
      ALTER TABLE checklist_items ADD COLUMN is_not_done INTEGER NOT NULL DEFAULT 0
        CHECK (is_not_done IN (0, 1) AND NOT (is_done = 1 AND is_not_done = 1));
      ALTER TABLE checklist_items ADD COLUMN note TEXT NOT NULL DEFAULT '';`);
  },
};
