import { describe, expect, it } from 'vitest';
import { parseExactNumber, parseNumber } from './typed-numbers';

describe('typed numbers', () => {
  it.each<[string, number | null]>([
    ['1.234', 1234],
    ['1,234', 1234],
    ['1.23', 1.23],
    ['1.2345', 1.2345],
    ['0.123', 0.123],
    ['-0,123', -0.123],
    ['1,234,567.5', 1234567.5],
    ['1.234.567,5', 1234567.5],
    ['1234567.5', 1234567.5],
    [',5', 0.5],
    ['5,', 5],
    ['50%', 50],
    ['1.000 đ', 1000],
    ['+1 000₫', 1000],
    ['-2,5', -2.5],
    ['1234.567', null],
    ['12.34,5', null],
    ['1.2.3', null],
    ['1-2', null],
    ['abc', null],
    ['.', null],
    ['', null],
    ['9'.repeat(400), null],
  ])('reads %s as %s', (text, number) => {
    expect(parseNumber(text)).toBe(number);
  });

  it('does not take a long account number for a number that a cell can hold', () => {
    expect(parseExactNumber('9704366812345679')).toBeNull();
    expect(parseExactNumber('19036825672019')).toBe(19036825672019);
    expect(parseExactNumber('2.000.000.000.000.000')).toBe(2e15);
  });
});
