/*
 * Adds a start date and a pin to tasks; existing tasks start on the local day they were created,
 * or on an earlier due date.
 */
import type { Migration } from './migration';

export const startDateAndPin: Migration = {
  version: 3,
  up(db) {
    // min() with a null gives null, so a missing due date counts as the last day of 9999.
    db.exec(`
      ALTER TABLE tasks ADD COLUMN start_date TEXT
        CHECK (start_date IS NULL OR due_date IS NULL OR start_date <= due_date);
      ALTER TABLE tasks ADD COLUMN pinned_at INTEGER;
      UPDATE tasks SET start_date =
        min(date(created_at / 1000, 'unixepoch', 'localtime'), coalesce(due_date, '9999-12-31'));`);
  },
};
