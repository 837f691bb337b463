/*
 * Checks that a missing or unknown bullet falls back to "+", and that "1." counts the lines.
 */
import { expect, it } from 'vitest';
import { bulletList } from './report-sources';

it.each([
  [undefined, 'Hồ sơ\n+ Soạn\n+ Ký'],
  ['•', 'Hồ sơ\n• Soạn\n• Ký'],
  ['1.', 'Hồ sơ\n1. Soạn\n2. Ký'],
  ['*', 'Hồ sơ\n+ Soạn\n+ Ký'],
])('lists steps with the bullet %s', (bullet, expected) => {
  expect(bulletList('Hồ sơ', ['Soạn', 'Ký'], bullet)).toBe(expected);
});
