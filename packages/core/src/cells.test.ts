/*
 * Checks that cell names, column letters and ranges convert both ways and stop at the limits of a
 * sheet.
 */
import { describe, expect, it } from 'vitest';
import { cellName, columnName, parseCell, parseRange, rangeContains } from './cells';

describe('cell addresses', () => {
  it.each([
    [' b$12 ', 'B12'],
    ['$A$1', 'A1'],
    ['XFD1048576', 'XFD1048576'],
  ])('reads %s as %s', (text, name) => {
    expect(cellName(parseCell(text)!)).toBe(name);
  });

  // XFE is column 16385 and A1048577 row 1048577, each one past the last.
  it.each(['A0', 'A01', '1A', 'AAAA1', 'XFE1', 'A1048577', 'A 1', ''])('refuses "%s"', (text) => {
    expect(parseCell(text)).toBeNull();
  });

  it('names columns without a zero letter', () => {
    // 26 must give Z and 702 ZZ: letters run from 1 to 26, so 27 carries over to AA.
    expect([1, 26, 27, 702, 703, 16384].map(columnName)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA', 'XFD']);
  });

  it('reads ranges as written', () => {
    const range = parseRange('B2:D4')!;
    expect(rangeContains(range, { column: 3, row: 3 })).toBe(true);
    expect(rangeContains(range, { column: 5, row: 4 })).toBe(false);
    expect(parseRange('B2')).toEqual({ from: { column: 2, row: 2 }, to: { column: 2, row: 2 } });
    // The part behind the colon is empty, not absent, so the start does not stand in for it.
    expect(parseRange('B2:')).toBeNull();
  });
});
