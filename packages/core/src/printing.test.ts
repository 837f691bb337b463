/*
 * Checks how stored print options are read, how a sheet is sized, how a page is placed on it and
 * how page ranges are parsed. Cases start from the default options and override just the fields
 * under test. Pages are placed on an upright A4 sheet unless a case brings its own.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULT_PRINT_OPTIONS, type PrintOptions, readPrintOptions } from './print-options';
import { PAPERS, parsePageRanges, placeOnSheet, type Size, sheetSize } from './printing';

const upright: Size = PAPERS.A4;
const landscape: Size = { width: 841.89, height: 595.28 };
const options = (changes: Partial<PrintOptions> = {}) => ({ ...DEFAULT_PRINT_OPTIONS, ...changes });
const place = (page: Size, changes?: Partial<PrintOptions>) => placeOnSheet(page, upright, options(changes));

it('keeps the valid ones of stored print options', () => {
  const stored = { paper: 'A6', scalePercent: 5, margin: 12.5, printer: 'left over' };
  expect(readPrintOptions(stored)).toEqual(options({ margin: 12.5 }));
});

it('lays the sheet as the first page lies, or as asked', () => {
  const odd = { width: 300, height: 200 };
  expect(sheetSize(options(), odd)).toEqual(odd);
  // The page is wider than high, so "auto" lays the A4 sheet across too.
  expect(sheetSize(options({ paper: 'A4' }), odd)).toEqual(landscape);
  expect(sheetSize(options({ paper: 'A4', orientation: 'portrait' }), odd)).toEqual(upright);
  const custom = sheetSize(options({ paper: 'custom', customWidth: 254, customHeight: 127 }), upright);
  // 254 mm is 10 inches or 720 points, and 127 mm is 360. The larger side becomes the height
  // because the first page is upright, although it was given as the width.
  expect([custom.width, custom.height].map(Math.round)).toEqual([360, 720]);
});

describe('a page on its sheet', () => {
  it('is turned when it lies the other way', () => {
    expect(place(landscape)).toEqual({ x: 0, y: 0, scale: 1, isTurned: true, isCut: false });
    expect(place(landscape, { orientation: 'portrait' }).isTurned).toBe(false);
    expect(place({ width: 700, height: 700 }).isTurned).toBe(false);
  });

  it('shrinks only when it is really larger', () => {
    const wider = (points: number) => ({ width: upright.width + points, height: upright.height });
    expect(place(wider(0.5)).scale).toBe(1);
    // One point exceeds the 0.75 tolerance, so the page is scaled; half a point is not enough.
    expect(place(wider(1)).scale).toBeCloseTo(upright.width / (upright.width + 1), 10);
    expect(place({ width: 297.64, height: 420 }).scale).toBe(1);
    // The width allows 595.28 / 297.64 = 2 and the height slightly more, so the smaller factor
    // wins.
    expect(place({ width: 297.64, height: 420 }, { scaling: 'fit' }).scale).toBeCloseTo(2, 10);
  });

  it('keeps ten points to print on between wide margins', () => {
    const sheet = { width: 113, height: 113 };
    const page = { width: 100, height: 50 };
    // Two 50 mm margins exceed the 113 points of the sheet, so both printable sides are held at
    // 10. The long side then decides: 10 / 100 = 0.1.
    expect(placeOnSheet(page, sheet, options({ margin: 50, orientation: 'landscape' })).scale).toBe(0.1);
  });

  it('is cut when it passes the edge by more than the tolerance', () => {
    // Offsets are in millimetres, so the points are converted here and placeOnSheet turns them
    // back.
    const shiftedBy = (points: number) => place(upright, { offsetX: (points * 25.4) / 72 }).isCut;
    expect([0.5, 1, -0.5, -1].map(shiftedBy)).toEqual([false, true, false, true]);
    expect(place(upright, { scaling: 'custom', scalePercent: 101 }).isCut).toBe(true);
  });
});

// Ranges may overlap or come unsorted, and the result is still ascending without duplicates. A
// trailing comma leaves an empty item, which voids the whole text.
it.each([
  ['  ', [0, 1, 2]],
  ['3, 1-2', [0, 1, 2]],
  ['1 ; 3;1 - 1', [0, 2]],
  ['2-1', null],
  ['0', null],
  ['4', null],
  ['1,,2', null],
  ['1,', null],
  ['1-2-3', null],
])('reads the pages "%s" of three', (text, pages) => {
  expect(parsePageRanges(text, 3)).toEqual(pages);
});
