/*
 * Checks that new list names avoid taken ones in any letter case, fall back to a default and are
 * shortened before numbering.
 */
import { expect, it } from 'vitest';
import { uniqueListName } from './list-items';

it.each([
  ['Phòng ban', ['phòng ban'], 'Phòng ban 2'],
  ['Phòng ban', ['Phòng ban', 'PHÒNG BAN 2'], 'Phòng ban 3'],
  ['', [], 'Danh sách'],
  ['a'.repeat(80), ['a'.repeat(70)], `${'a'.repeat(70)} 2`],
])('names a list after "%s" beside %j', (label, taken, name) => {
  expect(
    uniqueListName(
      label,
      taken.map((other) => ({ name: other })),
    ),
  ).toBe(name);
});
