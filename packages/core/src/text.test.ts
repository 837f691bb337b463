import { expect, it } from 'vitest';
import { matchesSearch, normalizeSearchText } from './text';

it('folds accents, đ, case and spaces', () => {
  expect(normalizeSearchText('Đơn  xin\u00a0NGHỈ phép ^')).toBe('don xin nghi phep');
});

it('finds all words in any order, or nothing', () => {
  expect(matchesSearch('phep don', ['Đơn xin', null, 'nghỉ phép'])).toBe(true);
  expect(matchesSearch('phep viec', ['Đơn xin nghỉ phép'])).toBe(false);
  expect(matchesSearch('', [])).toBe(true);
});
