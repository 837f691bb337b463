import type { Database } from './connection';

/** Small values of this device, each kept as JSON under a key. Whoever owns a key checks what it reads. */
export class AppStateStore {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  get(key: string): unknown {
    const value = this.#db.prepare<string>('SELECT value FROM app_state WHERE key = ?').pluck().get(key);
    return value === undefined ? null : JSON.parse(value);
  }

  set(key: string, value: unknown): void {
    this.#db
      .prepare(
        'INSERT INTO app_state (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      )
      .run(key, JSON.stringify(value));
  }
}
