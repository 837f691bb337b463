/*
 * Runs payloads through the real schemas of `ipcContract`, looked up by a name such as
 * `tasks.create`. One table holds payloads that must pass, many of them right at a limit, and the
 * other holds payloads that must fail with the path of the field at fault. Small builders keep the
 * rest of each payload valid, so that a refusal can only come from the part under test. The last
 * test looks at the parsed output instead.
 */
import { describe, expect, it } from 'vitest';
import { type IpcContract, type IpcPayload, ipcContract } from './ipc-contract';

const id = '4f0c2b1e-6a51-4b7e-9d0a-3f2f6f1c7a11';
/**
 * The empty name is deliberate: `templates.keepDesign` accepts these values, while
 * `templates.save` refuses them at `values.name`.
 */
const values = { name: '', typeId: null, isActive: true, fields: [], sheetSettings: {} };
/**
 * A row of 210 cells passes and one of 211 is refused.
 */
const cells = (count: number) => Array.from({ length: count }, () => 'x');
/**
 * Wraps one block, which is why the expected paths begin with `sheets.0.blocks.0`.
 */
const sheets = (block: object) => ({ title: 'Báo cáo', sheets: [{ name: 'Sheet', blocks: [block] }] });
/**
 * Six series pass, seven are refused.
 */
const chart = (series: number) => ({
  kind: 'lines',
  title: '',
  categories: ['1'],
  series: Array.from({ length: series }, () => ({ name: '', values: [1], color: '0A0b0c' })),
});
/**
 * Exactly 12 × 1024 × 1024 bytes pass; a single byte more is refused at `files.0.bytes`.
 */
const dropped = (length: number) => ({ fileName: 'Đơn.docx', bytes: new Uint8Array(length) });
const sheetEdit = (edit: object) => ({ id, sheet: 'Sheet1', edit, values });
const wordEdit = (edit: object) => ({ id, edit, values });

/**
 * `'templates.edit'` becomes namespace `templates` and method `edit`. A misspelt name finds no
 * schema and throws, so it cannot pass for a refusal.
 */
function parse(name: string, payload: unknown) {
  const [namespace = '', method = ''] = name.split('.');
  // The cast gives all schemas one type, since the name is known only at run time and the payload
  // is `unknown` anyway.
  const schemas = ipcContract[namespace as keyof IpcContract] as Record<string, typeof ipcContract.app.info>;
  return schemas[method]!.safeParse(payload);
}

// The longest period here spans 1,098 days from first to last date; the table of refusals has the
// same start with an end one day later.
describe('accepts', () => {
  it.each<[string, unknown]>([
    ['app.info', undefined],
    ['settings.update', {}],
    ['reports.get', { from: '2024-01-01', to: '2027-01-03' }],
    ['backup.exportTo', {}],
    ['print.pdf', { title: 'Nhãn 50 × 30 mm', width: 141.73, height: 85.04 }],
    ['print.pdf', { title: 'Băng rôn 4 m', width: 11_339, height: 2268 }],
    ['reportTemplates.list', undefined],
    ['reportTemplates.list', {}],
    ['templates.keepDesign', { id, values }],
    ['templates.importDropped', { workspaceId: id, files: [dropped(12 * 1024 * 1024)] }],
    [
      'tables.save',
      sheets({ rows: [cells(210), { kind: 'sub', cells: [null, 1, { value: 2, tone: 'bad' }] }] }),
    ],
    ['tables.save', sheets({ charts: [chart(6)] })],
    ['templates.edit', sheetEdit({ kind: 'paste', cell: 'A1', rows: [[]] })],
    ['templates.edit', sheetEdit({ kind: 'format', range: 'A1:B2', fill: null })],
    ['templates.editWord', wordEdit({ kind: 'deleteRows', table: 1, row: 1, count: 101 })],
  ])('%s %#', (name, payload) => {
    // Comparing the error, not a success flag, makes a failing case show its issues.
    expect(parse(name, payload).error).toBeUndefined();
  });
});

// The third column is the path joined with dots. It is empty where the payload as a whole is
// refused, as with a period that ends before it starts.
describe('refuses, naming the field', () => {
  it.each<[string, unknown, string]>([
    ['app.info', {}, ''],
    ['app.info', null, ''],
    ['tasks.create', { workspaceId: id, title: '   ' }, 'title'],
    ['tasks.create', { workspaceId: id, title: '😀'.repeat(151) }, 'title'],
    ['documents.create', { workspaceId: id }, 'title'],
    ['classifications.update', { id }, 'name'],
    ['reports.get', { from: '2026-01-02', to: '2026-01-01' }, ''],
    ['reports.get', { from: '2024-01-01', to: '2027-01-04' }, ''],
    ['vault.unlock', { password: '' }, 'password'],
    ['backup.exportTo', { passphrase: '1234567' }, 'passphrase'],
    ['lan.forget', { id: 'A'.repeat(64) }, 'id'],
    ['lan.probe', { address: '::1' }, 'address'],
    ['templates.save', { id, values }, 'values.name'],
    ['templates.preview', { id, sheet: 'x'.repeat(32) }, 'sheet'],
    ['templates.importDropped', { workspaceId: id, files: [dropped(12 * 1024 * 1024 + 1)] }, 'files.0.bytes'],
    ['tables.save', sheets({ rows: [[1], cells(211)] }), 'sheets.0.blocks.0.rows.1'],
    ['tables.save', sheets({ rows: [[{ value: 1, tone: 'bad', note: '' }]] }), 'sheets.0.blocks.0.rows.0'],
    ['tables.save', sheets({ rows: [['x'.repeat(8001)]] }), 'sheets.0.blocks.0.rows.0'],
    ['tables.save', sheets({ rows: [[Number.NaN]] }), 'sheets.0.blocks.0.rows.0'],
    ['tables.save', sheets({ rows: [{ kind: 'total', cells: [] }] }), 'sheets.0.blocks.0.rows.0'],
    ['tables.save', sheets({ charts: [chart(7)] }), 'sheets.0.blocks.0.charts.0.series'],
    ['templates.edit', sheetEdit({ kind: 'insertRows', row: 1, count: 101 }), 'edit.count'],
    ['templates.edit', sheetEdit({ kind: 'explode' }), 'edit.kind'],
    ['templates.edit', sheetEdit({ kind: 'page' }), 'edit'],
    [
      'templates.editWord',
      wordEdit({ kind: 'paste', table: 1, row: 1, column: 1, rows: [[]] }),
      'edit.rows.0',
    ],
    ['templates.editWord', wordEdit({ kind: 'insertColumns', table: 1, column: 1, count: 64 }), 'edit.count'],
  ])('%s %#', (name, payload, field) => {
    // The list must match entirely, so a second issue fails the test as much as a wrong path does.
    expect(parse(name, payload).error?.issues.map(({ path }) => path.join('.'))).toEqual([field]);
  });
});

it('hands on what was meant: trimmed texts and filled-in defaults', () => {
  // The code stays text, so its leading zero survives the trimming.
  expect(ipcContract.lan.pair.parse({ address: '192.168.1.7', code: ' 012345 ' }).code).toBe('012345');
  expect(ipcContract.storage.files.parse({ kind: 'task' })).toEqual({
    kind: 'task',
    unusedOnly: false,
    sort: 'size',
    limit: 50,
    offset: 0,
  });
  // Typed as what the window sends, so this also proves to the compiler that `extraRows` may be
  // left out.
  const made: IpcPayload<'templates', 'generate'> = {
    id,
    title: ' Tờ trình ',
    documentDate: '2026-03-09',
    values: {},
  };
  expect(ipcContract.templates.generate.parse(made)).toMatchObject({ title: 'Tờ trình', extraRows: [] });
});
