/*
 * Checks that the schema itself refuses inconsistent rows, whatever code writes them. Two
 * workspaces, `a` and `b`, are filled once with matching rows, and every case then runs raw SQL
 * against them. `attempt` undoes each change, so the cases share one database and don't depend on
 * their order. Most cases move or link a row of `b` into `a`, or add a task to `a`.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import type { Database } from './connection';
import { openTestDatabase } from './test-database';

/**
 * Every insert that uses these columns has to end its fixed values with two numbers for them.
 */
const AUDIT = 'created_at, updated_at';

let db: Database;
beforeAll(() => {
  db = openTestDatabase();
  // Only one of the two may be personal, since a second live personal workspace is refused. The
  // names inside them are the same on purpose: they may repeat across workspaces, and collide as
  // soon as a case moves a row from `b` to `a`.
  for (const [workspace, kind] of [
    ['a', 'personal'],
    ['b', 'company'],
  ]) {
    // Parents come before the rows that refer to them, because foreign keys are checked as each
    // statement ends. Each task already holds option `one` of its classification and each document
    // is already generated from a template; the cases about a second option and a second
    // generation build on that.
    db.exec(`
      INSERT INTO workspaces (id, name, kind, color, sort_order, ${AUDIT})
        VALUES ('${workspace}', 'W', '${kind}', 'blue', 1, 0, 0);
      INSERT INTO task_statuses (id, workspace_id, name, category, color, sort_order, ${AUDIT})
        VALUES ('status-${workspace}', '${workspace}', 'S', 'todo', 'blue', 1, 0, 0);
      INSERT INTO tags (id, workspace_id, name, name_key, color, ${AUDIT})
        VALUES ('tag-${workspace}', '${workspace}', 'Gấp', 'gấp', 'blue', 0, 0);
      INSERT INTO classifications (id, workspace_id, name, name_key, sort_order, ${AUDIT})
        VALUES ('class-${workspace}', '${workspace}', 'C', 'c', 1, 0, 0);
      INSERT INTO classification_options (id, classification_id, workspace_id, name, name_key, color, sort_order, ${AUDIT})
        VALUES ('one-${workspace}', 'class-${workspace}', '${workspace}', '1', '1', 'blue', 1, 0, 0),
          ('two-${workspace}', 'class-${workspace}', '${workspace}', '2', '2', 'blue', 2, 0, 0);
      INSERT INTO document_types (id, workspace_id, name, name_key, color, sort_order, ${AUDIT})
        VALUES ('type-${workspace}', '${workspace}', 'Báo cáo', 'báo cáo', 'blue', 1, 0, 0);
      INSERT INTO tasks (id, workspace_id, status_id, title, sort_order, search_text, ${AUDIT})
        VALUES ('task-${workspace}', '${workspace}', 'status-${workspace}', 'T', 1, 't', 0, 0);
      INSERT INTO task_options VALUES ('task-${workspace}', 'class-${workspace}', 'one-${workspace}', '${workspace}');
      INSERT INTO documents (id, workspace_id, status, title, document_date, search_text, ${AUDIT})
        VALUES ('doc-${workspace}', '${workspace}', 'draft', 'D', '2026-01-01', 'd', 0, 0);
      INSERT INTO document_templates (id, workspace_id, name, source_kind, workbook_file_id, ${AUDIT})
        VALUES ('template-${workspace}', '${workspace}', 'M', 'excel', 'f', 0, 0);
      INSERT INTO generated_documents (document_id, template_id, template_version, field_values, created_at)
        VALUES ('doc-${workspace}', 'template-${workspace}', 1, '{}', 0);`);
  }
});

/** Runs a change and takes it back, so that every case meets the same rows. */
function attempt(sql: string): void {
  // While the savepoint is open, a deferred foreign key would not be reported by the statement
  // that breaks it. The cases therefore count on keys that are checked at once.
  db.exec('SAVEPOINT attempt');
  try {
    db.exec(sql);
  } finally {
    // ROLLBACK TO undoes the change but leaves the savepoint open, so RELEASE has to close it. In
    // `finally` this also happens after a refused statement, whose error still reaches the caller.
    db.exec('ROLLBACK TO attempt; RELEASE attempt');
  }
}

/**
 * The fixed part is a valid task of workspace `a`, so a refusal can only come from the added
 * columns. Both arguments are pasted in as SQL: texts bring their own quotes, and several columns
 * go in one string, separated by commas.
 */
const newTask = (columns: string, values: string) =>
  `INSERT INTO tasks (id, workspace_id, status_id, title, sort_order, search_text, ${AUDIT}, ${columns})
   VALUES ('new', 'a', 'status-a', 'T', 1, 't', 0, 0, ${values})`;

describe('the schema', () => {
  // Each case names the kind of constraint, what it refuses and the SQL. In the cases about
  // another workspace the row referred to does exist: `status-b` is a real status, so a key on the
  // id alone would let `task-a` take it, and the workspace has to be part of the key. Likewise
  // `two-a` is a valid option, refused only because `task-a` already has one for `class-a`. The
  // DATATYPE case needs a STRICT table, as SQLite would otherwise store the text in the number
  // column.
  it.each([
    ['UNIQUE', 'a second live personal workspace', `UPDATE workspaces SET kind = 'personal'`],
    ['UNIQUE', 'a tag whose name differs only in case', `UPDATE tags SET workspace_id = 'a'`],
    [
      'FOREIGNKEY',
      'a status of another workspace',
      `UPDATE tasks SET status_id = 'status-b' WHERE id = 'task-a'`,
    ],
    ['FOREIGNKEY', 'a tag of another workspace', `INSERT INTO task_tags VALUES ('task-a', 'tag-b', 'a')`],
    [
      'PRIMARYKEY',
      'a second option of one classification',
      `INSERT INTO task_options VALUES ('task-a', 'class-a', 'two-a', 'a')`,
    ],
    [
      'FOREIGNKEY',
      'an option of another classification',
      `UPDATE task_options SET option_id = 'two-b' WHERE task_id = 'task-a'`,
    ],
    ['CHECK', 'a task under itself', `UPDATE tasks SET parent_id = id`],
    ['CHECK', 'a due time without a due day', newTask('due_time', `'09:00'`)],
    ['CHECK', 'a recurrence without a due day', newTask('recurrence', `'{}'`)],
    ['CHECK', 'a start after the due day', newTask('start_date, due_date', `'2026-02-02', '2026-02-01'`)],
    ['CHECK', 'an unknown priority', newTask('priority', '4')],
    [
      'CHECK',
      'a checklist item that is done and not done',
      `INSERT INTO checklist_items (id, task_id, title, is_done, is_not_done, sort_order, ${AUDIT})
       VALUES ('i', 'task-a', 'I', 1, 1, 1, 0, 0)`,
    ],
    ['UNIQUE', 'two document types of one name', `UPDATE document_types SET workspace_id = 'a'`],
    [
      'FOREIGNKEY',
      'a document type of another workspace',
      `UPDATE documents SET type_id = 'type-b' WHERE id = 'doc-a'`,
    ],
    [
      'FOREIGNKEY',
      'a task of another workspace',
      `UPDATE documents SET task_id = 'task-b' WHERE id = 'doc-a'`,
    ],
    [
      'PRIMARYKEY',
      'a document that was generated twice',
      `UPDATE generated_documents SET document_id = 'doc-a'`,
    ],
    ['CHECK', 'a template in an unknown format', `UPDATE document_templates SET format = 'pdf'`],
    [
      'CHECK',
      'a template file in an unknown role',
      `INSERT INTO template_files (id, template_id, role, file_name, size_bytes, sha256, ${AUDIT})
       VALUES ('f', 'template-a', 'other', 'f', 1, 'x', 0, 0)`,
    ],
    ['DATATYPE', 'a text in place of a number', `UPDATE tasks SET created_at = 'today'`],
    ['FOREIGNKEY', 'the removal of a row that others name', `DELETE FROM task_statuses`],
  ])('by its %s rule refuses %s', (rule, _, sql) => {
    // The full code is compared, so a case can't pass through a mistake in its SQL or through a
    // different kind of constraint.
    expect(() => attempt(sql)).toThrow(expect.objectContaining({ code: `SQLITE_CONSTRAINT_${rule}` }));
  });

  // The counterparts of refused cases, which keep the rules from being too strict. In the first
  // two the order of the statements matters: the row in `a` is marked as deleted first, and only
  // then may the one from `b` take its place, so uniqueness must count live rows only.
  it.each([
    [
      'a personal workspace after the first was deleted',
      `UPDATE workspaces SET deleted_at = 1 WHERE id = 'a'; UPDATE workspaces SET kind = 'personal' WHERE id = 'b'`,
    ],
    [
      'the name of a deleted tag',
      `UPDATE tags SET deleted_at = 1 WHERE id = 'tag-a'; UPDATE tags SET workspace_id = 'a' WHERE id = 'tag-b'`,
    ],
    ['a start without a due day', newTask('start_date', `'2026-02-02'`)],
    ['a subtask', newTask('parent_id', `'task-a'`)],
  ])('accepts %s', (_, sql) => expect(() => attempt(sql)).not.toThrow());
});
