/*
 * Runs the payload schemas on sample values: the first table compares what `parse` returns, the
 * second expects a refusal, and the last test looks at error messages. What is returned may differ
 * from what went in, by trimming or by defaults.
 */
import { expect, it } from 'vitest';
import type * as z from 'zod';
import * as payloads from './payloads';

const ID = '7d444840-9dc0-41d1-b245-5ffdce74fad2';

it.each<[string, z.ZodType, unknown, unknown]>([
  ['name', payloads.name, '  Việc nhà ', 'Việc nhà'],
  ['description', payloads.description, ' giữ nguyên ', ' giữ nguyên '],
  ['rowCount', payloads.rowCount, undefined, 1],
  ['cellRange', payloads.cellRange, 'B2:D4', 'B2:D4'],
  ['hexColor', payloads.hexColor, 'ff00AA', 'ff00AA'],
  ['reminder', payloads.reminder, { offsetMinutes: 0 }, { offsetMinutes: 0 }],
  ['fontChange', payloads.fontChange, {}, {}],
  ['taskFilter', payloads.taskFilter, {}, { presence: 'counted', sort: 'due', limit: 100, offset: 0 }],
  [
    'documentFilter',
    payloads.documentFilter,
    {},
    { sort: 'date', isAscending: false, limit: 100, offset: 0 },
  ],
])('%s gives %j in its normal form', (_, schema, value, normal) => {
  expect(schema.parse(value)).toEqual(normal);
});

// A reminder with both keys fails each strict member of the union. `owner` holds a well-formed ID,
// so only the unknown key can be the reason for that refusal.
it.each<[string, z.ZodType, unknown]>([
  ['none', payloads.none, {}],
  ['none', payloads.none, null],
  ['name', payloads.name, '   '],
  ['timeKey', payloads.timeKey, '24:00'],
  ['priority', payloads.priority, 1.5],
  ['cellRange', payloads.cellRange, '$A$1'],
  ['cellRange', payloads.cellRange, 'a1'],
  ['cellRange', payloads.cellRange, 'A1:B2:C3'],
  ['hexColor', payloads.hexColor, '#FF00AA'],
  ['fontChange', payloads.fontChange, { name: 'A&B' }],
  ['recurrence', payloads.recurrence, { frequency: 'daily', interval: 0 }],
  ['reminder', payloads.reminder, { offsetMinutes: 5, remindAt: 5 }],
  ['reminder', payloads.reminder, { remindAt: 0 }],
  ['taskFilter', payloads.taskFilter, { limit: 501 }],
  ['taskFilter', payloads.taskFilter, { owner: ID }],
])('%s refuses %j', (_, schema, value) => {
  expect(schema.safeParse(value).success).toBe(false);
});

it('says what is wrong with a day and with an empty page edit', () => {
  expect(payloads.dateKey.safeParse('2026-02-30').error?.issues[0]?.message).toBe('Invalid date');
  expect(payloads.pageEdit.safeParse({ kind: 'page' }).error?.issues[0]?.message).toBe('Nothing to change');
  // 'none' is a non-empty string, so the check for a change passes: a fit of 'none' is an edit,
  // unlike a fit that is left out.
  expect(payloads.pageEdit.safeParse({ kind: 'page', fit: 'none' }).success).toBe(true);
});
