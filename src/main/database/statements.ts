import type { Database, Statement } from './connection';

/** Far more than the program's own statements; only filters put together in many ways come near it. */
const MAX_STATEMENTS = 500;

const statements = new WeakMap<Database, Map<string, Statement<unknown>>>();

/**
 * A statement that is compiled once per connection. Preparing one costs more than running it, for the triggers
 * of the change log are compiled into every write.
 */
export function prepared<Row>(db: Database, sql: string): Statement<Row> {
  const known = statements.get(db) ?? new Map<string, Statement<unknown>>();
  statements.set(db, known);
  let statement = known.get(sql);
  if (!statement) {
    statement = db.prepare(sql);
    if (known.size >= MAX_STATEMENTS) known.delete(known.keys().next().value!);
    known.set(sql, statement);
  }
  return statement as Statement<Row>;
}

/** For the names of tables and columns that a database itself gives, which need not be ours. */
export const quote = (name: string) => `"${name.replaceAll('"', '""')}"`;
