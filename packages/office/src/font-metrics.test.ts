/*
 * Checks `createFontMetrics` with loaders written in the tests, so no result depends on the fonts
 * of the machine. One loader finds nothing, which leaves the built-in estimate; the others know a
 * single family, which shows what stands in for a missing font.
 */
import { describe, expect, it, vi } from 'vitest';
import { createFontMetrics, type FontLoader } from './font-metrics';

const nothing = () => createFontMetrics(() => null);
const font = { name: 'Thử', size: 10 };

describe('text measurement', () => {
  it('measures roughly without any font', () => {
    const metrics = nothing();
    expect(metrics.width('', font)).toBe(0);
    expect(metrics.width('AB', font)).toBeCloseTo(13.6);
    expect(metrics.width('AB', { ...font, spacing: 1 })).toBeCloseTo(15.6);
    expect(metrics.width('AB', { ...font, vertical: 'superscript' })).toBeCloseTo(8.84);
    // Spacing is not scaled down with the text: 13.6 × 0.65 + 2 × 1 = 10.84.
    expect(metrics.width('AB', { ...font, vertical: 'subscript', spacing: 1 })).toBeCloseTo(10.84);
    // "e" and its accent are composed to one character, and the emoji's two code units count once:
    // (0.46 + 0.25 + 0.46) × 10 = 11.7.
    expect(metrics.width('e\u0301 😀', font)).toBeCloseTo(11.7);
    expect(metrics.line(font).height).toBeCloseTo(11.49);
    expect(metrics.line(font).ascent).toBeCloseTo(9.33);
  });

  it('loads every face once, also the one that all missing fonts are measured with', () => {
    const face = { advance: () => 1, ascent: 1, descent: 0, leading: 0 };
    const load = vi.fn<FontLoader>((family) => (family === 'Times New Roman' ? face : null));
    const metrics = createFontMetrics(load);
    for (const name of ['Lạ', 'LẠ', 'lạ', 'Khác']) expect(metrics.width('a', { name, size: 10 })).toBe(10);
    metrics.width('a', { name: 'lạ', size: 10, bold: true });
    // The spellings differ only in case and share one family, while bold needs a face of its own.
    expect(load.mock.calls).toEqual([
      ['Lạ', false, false],
      ['Times New Roman', false, false],
      ['Khác', false, false],
      ['lạ', true, false],
      ['Times New Roman', true, false],
    ]);
    expect([...metrics.missing]).toEqual(['Lạ', 'Khác']);
  });

  it('keeps the typeface of reports without serifs where it is missing', () => {
    const face = { advance: () => 1, ascent: 1, descent: 0, leading: 0 };
    const metrics = createFontMetrics((family) => (family === 'Arial' ? face : null));
    expect(metrics.width('a', { name: 'Segoe UI', size: 10 })).toBe(10);
  });
});
