/*
 * Runs `TableService` on real files in a temporary folder made anew for each test. The file
 * written beforehand serves both tests: the first saves over it, the second stretches it to a size
 * around the limit.
 */
import { mkdtemp, readdir, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createFontMetrics } from '@qor/office/font-metrics';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { TableService } from './table-service';

/**
 * Only `render` asks for metrics, so no font is looked up here.
 */
const tables = new TableService({ metrics: () => createFontMetrics(() => null) });
let folder: string;
let path: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'qor-tables-'));
  path = join(folder, 'Danh sách.xlsx');
  await writeFile(path, 'an older file');
});

afterEach(() => rm(folder, { recursive: true }));

it('saves over a file, and reads back what it saved', async () => {
  const columns = [{ header: 'Họ tên' }, { header: 'Ngày', kind: 'date' as const }];
  await tables.save(path, [{ name: 'Mẫu', blocks: [{ columns, rows: [['Trần Thị Ánh', '2026-03-05']] }] }]);

  // Anything the write left beside the workbook would show up here.
  expect(await readdir(folder)).toEqual(['Danh sách.xlsx']);
  const [sheet] = await tables.read(path);
  // The header comes back as an ordinary row, and a date as its shown text with the ISO value.
  expect(sheet!.rows.map(({ cells }) => cells)).toEqual([
    ['Họ tên', 'Ngày'],
    ['Trần Thị Ánh', { text: '05/03/2026', value: '2026-03-05' }],
  ]);
});

it.each([
  [10_485_760, 'TEMPLATE_INVALID'],
  [10_485_761, 'TEMPLATE_TOO_LARGE'],
])('answers a file of %i bytes that is no workbook with %s', async (size, code) => {
  // Fills the file up with zero bytes. Exactly 10 MiB passes the size check and fails as a
  // workbook; one byte more is refused before it is read.
  await truncate(path, size);
  await expect(tables.read(path)).rejects.toMatchObject({ code });
});
