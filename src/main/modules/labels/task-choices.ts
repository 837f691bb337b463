import type { Database } from '../../database/connection';
import { prepared } from '../../database/statements';

/** Takes a removed classification or option from every task that has it; those tasks count as changed. */
export function detachFromTasks(
  db: Database,
  column: 'classification_id' | 'option_id',
  id: string,
  now: number,
): void {
  prepared(
    db,
    `UPDATE tasks SET updated_at = ?, version = version + 1
     WHERE id IN (SELECT task_id FROM task_options WHERE ${column} = ?)`,
  ).run(now, id);
  prepared(db, `DELETE FROM task_options WHERE ${column} = ?`).run(id);
}
