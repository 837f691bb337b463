/*
 * Checks the folding of search texts, the word search built on it, and initials.
 */
import { expect, it } from 'vitest';
import { initialsOf, matchesSearch, normalizeSearchText } from './text';

it('folds accents, đ, case and spaces', () => {
  expect(normalizeSearchText('Đơn  xin\u00a0NGHỈ phép ^')).toBe('don xin nghi phep');
});

it('finds all words in any order, or nothing', () => {
  expect(matchesSearch('phep don', ['Đơn xin', null, 'nghỉ phép'])).toBe(true);
  expect(matchesSearch('phep viec', ['Đơn xin nghỉ phép'])).toBe(false);
  // An empty query folds to one empty word, which even the empty joined text includes.
  expect(matchesSearch('', [])).toBe(true);
});

it.each([
  ['  Nguyễn Văn ân ', 'NÂ'],
  ['an', 'A'],
  ['𝒂n', '𝒂'],
  [' ', ''],
])('shortens "%s" to initials', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});
