/*
 * Checks the record functions and the app state store against a test database. One company
 * workspace is inserted before each test, and its id is shared through `id`. The cases write
 * through `insertRecord`, `updateRecord` and `softDelete` and read back with `requireRecord`, or
 * with plain SQL where a deleted row has to be seen. Times are passed in as fixed numbers, so
 * stamps can be compared exactly.
 */
import { ErrorCode } from '@qor/core/errors';
import { beforeEach, describe, expect, it } from 'vitest';
import { AppStateStore } from './app-state-store';
import type { Database } from './connection';
import {
  camelRow,
  insertRecord,
  nextSortOrder,
  requireRecord,
  softDelete,
  toCamel,
  toSnake,
  updateRecord,
} from './records';
import { openTestDatabase } from './test-database';

const LATER = 2_000;

let db: Database;
let id: string;
beforeEach(() => {
  db = openTestDatabase();
  id = insertRecord(
    db,
    'workspaces',
    { name: 'Công ty', kind: 'company', color: 'blue', sortOrder: 2.5 },
    1_000,
  );
});

/**
 * `softDelete` writes through `updateRecord`, so both refuse a row that is not live with the error
 * that `requireRecord` throws.
 */
const refused = expect.objectContaining({ code: ErrorCode.NOT_FOUND, message: 'workspaces not found' });

describe('records', () => {
  it('are made with an id of their own or the one that they bring', () => {
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
    // The whole row is compared, so a new column in this table has to be added here too.
    expect(requireRecord(db, 'workspaces', id)).toEqual({
      id,
      name: 'Công ty',
      kind: 'company',
      color: 'blue',
      description: '',
      syncEnabled: 0,
      isArchived: 0,
      sortOrder: 2.5,
      createdAt: 1_000,
      updatedAt: 1_000,
      version: 1,
      deletedAt: null,
    });
    const brought = { id: 'brought', name: 'B', kind: 'custom', color: 'blue', sortOrder: 1 };
    expect(insertRecord(db, 'workspaces', brought, 1_000)).toBe('brought');
    expect(requireRecord(db, 'workspaces', 'brought')).toMatchObject({ name: 'B' });
  });

  it('change only in the fields that are present, and get a new version', () => {
    updateRecord(db, 'workspaces', id, { isArchived: true, name: undefined }, LATER);
    expect(requireRecord(db, 'workspaces', id)).toMatchObject({
      name: 'Công ty',
      isArchived: 1,
      createdAt: 1_000,
      updatedAt: LATER,
      version: 2,
    });
    // With only undefined values no column is left to set, and the function returns before any
    // statement. That is also why the unknown id on the next line does not throw.
    updateRecord(db, 'workspaces', id, { name: undefined }, LATER + 1);
    updateRecord(db, 'workspaces', 'nobody', {}, LATER);
    expect(requireRecord(db, 'workspaces', id)).toMatchObject({ updatedAt: LATER, version: 2 });
  });

  it('are out of reach once they are deleted', () => {
    softDelete(db, 'workspaces', id, LATER);
    expect(() => requireRecord(db, 'workspaces', id)).toThrow(refused);
    expect(() => updateRecord(db, 'workspaces', id, { name: 'X' }, LATER + 1)).toThrow(refused);
    expect(() => softDelete(db, 'workspaces', id, LATER + 1)).toThrow(refused);
    // `requireRecord` hides deleted rows, hence the plain query. Version 2 shows that the two
    // refused writes changed nothing.
    expect(camelRow(db.prepare<object>('SELECT * FROM workspaces').get())).toMatchObject({
      name: 'Công ty',
      updatedAt: LATER,
      deletedAt: LATER,
      version: 2,
    });
  });

  it('go after all others of their kind', () => {
    // The greatest place is 2.5, so the next is 3.5. Without a matching row the maximum is null,
    // which counts as 0 and gives 1.
    expect(nextSortOrder(db, 'workspaces', 'kind = ?', 'company')).toBe(3.5);
    expect(nextSortOrder(db, 'workspaces', 'kind = ?', 'project')).toBe(1);
  });

  it('find every column of the schema under its field name', () => {
    const columns = db
      .prepare<string>(
        `SELECT DISTINCT info.name FROM sqlite_master AS tables, pragma_table_info(tables.name) AS info
         WHERE tables.type = 'table'`,
      )
      .pluck()
      .all();
    // An empty list would pass the comparison below, so one known column must be there.
    expect(columns).toContain('workspace_id');
    // A column named `fileID` would fail here: it has no underscore to convert and would come back
    // as `file_i_d`.
    expect(columns.map((column) => toSnake(toCamel(column)))).toEqual(columns);
    expect(toCamel('workspace_id')).toBe('workspaceId');
    expect(camelRow(undefined)).toBeNull();
  });
});

describe('the app state', () => {
  it('keeps the last value of a key', () => {
    const store = new AppStateStore(db);
    expect(store.get('settings')).toBeNull();
    store.set('settings', { theme: 'dark' });
    store.set('settings', { theme: 'light', days: [1, 2] });
    expect(store.get('settings')).toEqual({ theme: 'light', days: [1, 2] });
  });
});
