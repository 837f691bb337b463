/*
 * Checks how runs of text and objects are broken into lines, measured and placed. The made-up
 * `metrics` replace real fonts with plain arithmetic: at size 10 a character is one point wide, so
 * widths in the tests can be read as numbers of characters. `breakText` lays out a single run in a
 * line of ten characters unless a test gives other options, and `textsOf` shows the resulting
 * pieces.
 */
import { describe, expect, it } from 'vitest';
import type { Font, FontMetrics } from './font-metrics';
import {
  isObject,
  type LayoutLine,
  type LayoutOptions,
  type LayoutRun,
  layoutLines,
  placePieces,
} from './text-layout';

/** Every character is as wide as a tenth of its font size; a line is as high as the size, a fifth below the baseline. */
const metrics: FontMetrics = {
  missing: new Set(),
  // `Array.from` counts code points, so an emoji is one character wide although it takes two
  // places in the string.
  width: (text, { size }) => (Array.from(text).length * size) / 10,
  line: ({ size }) => ({ height: size, ascent: size * 0.8 }),
};
const font: Font = { name: 'Thử', size: 10 };
const picture = (width: number, height: number): LayoutRun => ({ object: 'hình', width, height });
const breakText = (text: string, options: Partial<LayoutOptions> = {}) =>
  layoutLines([{ text, font }], { width: 10, metrics, ...options });
/**
 * Pieces are joined by "|" and an object shows as "#", so the expected texts also pin where a line
 * is cut into pieces.
 */
const textsOf = (lines: LayoutLine[]) =>
  lines.map(({ pieces }) => pieces.map((piece) => (isObject(piece) ? '#' : piece.text)).join('|'));

describe('line breaking', () => {
  // Spaces may hang past the edge, as in the first case, where "ba" ends at 10 and the space at
  // 11. A width of 9.995 still takes ten characters, thanks to the tolerance of 0.01. In the last
  // two cases the line would be 12 wide in a room of 11: its four spaces give up 0.8 at a shrink
  // of 0.2, which is too little, and exactly 1 at 0.25.
  it.each<[string, string[], Partial<LayoutOptions>?]>([
    ['một hai ba bốn', ['một| |hai| |ba| ', 'bốn']],
    ['12345 6789', ['12345| |6789']],
    ['12345   67890', ['12345|   ', '67890']],
    ['1234567890    ', ['1234567890|    ']],
    ['1234567890', ['1234567890'], { width: 9.995 }],
    ['một hai-ba–tư', ['một| |hai|-', 'ba|–|tư']],
    ['a 123456789012', ['a| ', '1|2|3|4|5|6|7|8|9|0', '1|2']],
    ['ab', ['a', 'b'], { width: 0.5 }],
    ['12345 6789', ['12345| ', '6789'], { firstIndent: 1 }],
    ['12345 6789 12', ['12345| |6789| ', '12'], { firstIndent: -1 }],
    ['ab\n\ncd\n', ['ab', '', 'cd', '']],
    ['', ['']],
    ['12 45  89 12', ['12| |45|  |89| ', '12'], { width: 11, shrink: 0.2 }],
    ['12 45  89 12', ['12| |45|  |89| |12'], { width: 11, shrink: 0.25 }],
  ])('breaks %j into %j', (text, expected, options) => {
    expect(textsOf(breakText(text, options))).toEqual(expected);
  });

  it('keeps words together across runs and knows the place of every piece', () => {
    const runs: LayoutRun[] = [
      { text: 'một h', font, offset: 10 },
      { text: 'ai😀😀😀', font: { ...font, size: 20 }, offset: 15 },
      { text: 'x y', font, offset: null },
    ];
    const lines = layoutLines(runs, { width: 9, metrics });
    // "hai😀😀😀x" is one word over three runs and 12 wide, so it is cut into characters. The first
    // five reach 1 + 4 × 2 = 9 and fill the line; the third emoji starts the next.
    expect(textsOf(lines)).toEqual(['một| ', 'h|a|i|😀|😀', '😀|x| |y']);
    // Offsets count UTF-16 units, so they rise by 2 after an emoji. A run without an offset gives
    // null for all its pieces.
    expect(lines.map(({ pieces }) => pieces.map(({ offset }) => offset))).toEqual([
      [10, 13],
      [14, 15, 16, 17, 19],
      [21, null, null, null],
    ]);
  });

  it('never breaks a leader', () => {
    // The leader is 3 wide in a line of 2 and still comes back whole.
    const lines = layoutLines([{ text: '---', font, offset: 4, isLeader: true }], { width: 2, metrics });
    expect(lines.map(({ pieces }) => pieces)).toEqual([
      [{ text: '---', font, offset: 4, isLeader: true, width: 3 }],
    ]);
  });

  it('makes lines as high as their fonts and objects', () => {
    const large = { ...font, size: 20 };
    const sizes = (...runs: LayoutRun[]) =>
      layoutLines(runs, { width: 100, metrics, font: large }).map(({ height, ascent }) => [height, ascent]);
    expect(sizes()).toEqual([[20, 16]]);
    expect(sizes({ text: '', font })).toEqual([[10, 8]]);
    // The second line takes its height from the font of its own line feed. The empty line after
    // the last feed has none and falls back to the font of the first run.
    expect(sizes({ text: 'a\n', font }, { text: '\n', font: large })).toEqual([
      [10, 8],
      [20, 16],
      [10, 8],
    ]);
    // The picture raises the ascent to 40, and the text adds its descent below: 4 at size 20, 2 at
    // size 10.
    expect(sizes({ text: 'a', font: large }, picture(5, 40))).toEqual([[44, 40]]);
    expect(sizes(picture(5, 40), { text: 'a', font })).toEqual([[42, 40]]);
  });

  it('asks for the room of every line', () => {
    const asked: number[][] = [];
    const area = (y: number, height: number) => {
      asked.push([y, height]);
      return y === 0 ? { left: 3, right: 2, skip: 7 } : { left: 0, right: 0, skip: 0 };
    };
    const lines = breakText('một hai ba', { area, fullHeight: ({ height }) => height * 2 });
    expect(textsOf(lines)).toEqual(['một| ', 'hai| |ba']);
    // The room is 10 - 3 - 2 = 5, so "hai" no longer fits behind "một ".
    expect(lines[0]).toMatchObject({ left: 3, right: 2, skip: 7, width: 5 });
    // The second line starts at 27: the skip of 7 and twice the height of 10. The area is asked
    // once more after the last line, hence the slice.
    expect(asked.slice(0, 2)).toEqual([
      [0, 10],
      [27, 10],
    ]);
  });

  it.each([
    ['left', [0, 1, 2, 3, 4]],
    ['right', [6, 7, 8, 9, 10]],
    ['center', [3, 4, 5, 6, 7]],
    ['justify', [0, 1, 5, 6, 10]],
  ] as const)('places the pieces of a line: %s', (align, expected) => {
    // The two spaces at the end do not count, so the text is 5 wide and 6 are free. Justifying
    // gives 3 to each of the two inner spaces, which puts "b" at 5 and "c" at 10.
    const [line] = breakText('a b c  ', { width: 11 });
    expect(placePieces(line!, 0, 11, align).map(({ x }) => x)).toEqual(expected);
  });
});
