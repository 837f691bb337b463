/*
 * Checks the items that a page is drawn from: how texts, lines and frames become plain numbers and
 * colours, how pictures are shared through one table, and how touching lines are joined. Items are
 * made by the real builders and compared as data, without drawing anything.
 */
import { expect, it } from 'vitest';
import { pictureItems } from './drawingml/placed-drawing';
import {
  type Border,
  frameLines,
  ImageTable,
  joinRules,
  lineItem,
  rectItem,
  textItem,
  Warnings,
} from './page-items';
import type { LineItem } from './page-model';

const box = { x0: 4, y0: 12, width: 100, height: 50, isBehind: true };

it('rounds places to hundredths with halves going up, and leaves sizes of fonts and lines alone', () => {
  // Both places are exact halves in binary: 112.5 hundredths go up to 113, and -112.5 go up to
  // -112.
  expect(
    textItem(1.125, -1.125, 'a', 2.004, { name: 'Arial', size: 10.125, color: '#C00000' }),
  ).toMatchObject({
    x: 1.13,
    y: -1.12,
    width: 2,
    font: { size: 10.125, color: 'C00000', bold: false },
  });
  expect(textItem(0, 0, 'a', 0, { name: 'Arial', size: 9, color: '' }).font.color).toBe('000000');
  expect(lineItem(0, 0, 1, 1, { color: '000000', points: 0.125 }).width).toBe(0.125);
});

it.each([
  ['double', null, true],
  ['dashDot', 'dot', false],
  ['mediumDashed', 'dash', false],
  [undefined, null, false],
])('draws the border style %s', (style, dash, isDouble) => {
  expect(lineItem(0, 0, 1, 0, { color: '000000', points: 1, style })).toMatchObject({ dash, isDouble });
});

it('draws the sides that a frame has', () => {
  const side = { color: '000000', points: 1 };
  // A side that is null and one that is left out, like the bottom here, both give no line.
  expect(frameLines(1, 2, 3, 4, { left: side, top: side, right: null })).toMatchObject([
    { x1: 1, y1: 2, x2: 3, y2: 2 },
    { x1: 1, y1: 2, x2: 1, y2: 4 },
  ]);
});

it('carries a picture once, and counts a refused one in the ids', () => {
  const images = new ImageTable(new Warnings());
  const place = (name: string) =>
    pictureItems({ ...box, picture: { name, bytes: Uint8Array.of(1) } }, 6, 8, images);
  // The refused picture takes "i1" once, though it is placed twice, so the next one is "i2". Its
  // warning is listed once too.
  expect([...place('a.emf'), ...place('a.emf')]).toEqual([]);
  expect([...place('B.PNG'), ...place('B.PNG')]).toMatchObject([
    { image: 'i2', x: 10, y: 20 },
    { image: 'i2' },
  ]);
  expect(images.images).toEqual({ i2: 'data:image/png;base64,AQ==' });
  expect(images.warnings.list()).toEqual(['imageFormat']);
});

it('runs a flipped line upwards through its box', () => {
  const line = { color: 'FF0000', points: 2, isFlipped: true, style: 'dash' };
  // The box moves by 6 and 8: x runs from 4 + 6 to 104 + 6, y from the lower edge 62 + 8 up to 12
  // + 8.
  expect(pictureItems({ ...box, line }, 6, 8, new ImageTable(new Warnings()))).toMatchObject([
    { x1: 10, y1: 70, x2: 110, y2: 20, dash: 'dash', isBehind: true },
  ]);
});

const BLACK = { color: '000000', points: 1 };
const across = (x1: number, x2: number, border: Border = BLACK) => lineItem(x1, 5, x2, 5, border);

it('joins the sides of neighbouring cells into whole rules', () => {
  const sides = { top: BLACK, bottom: BLACK, left: BLACK, right: BLACK };
  // Four cells of 10 by 5 give 16 sides, and those between neighbours come twice. Six rules
  // remain, each at the place of its first piece.
  const cells = [0, 5].flatMap((y) => [0, 10].flatMap((x) => frameLines(x, y, x + 10, y + 5, sides)));
  const rules = joinRules(cells) as LineItem[];
  expect(rules.map(({ x1, y1, x2, y2 }) => `${x1},${y1}-${x2},${y2}`).join(' ')).toBe(
    '0,0-20,0 0,5-20,5 0,0-0,10 10,0-10,10 20,0-20,10 0,10-20,10',
  );
});

// Items are painted in order. Where something lies over 5 to 9 before the last line comes, joining
// that line to the first would put it underneath.
it.each([
  ['a gap', [across(0, 5), across(6, 9)]],
  ['dashes', [across(0, 5, { ...BLACK, style: 'dashed' }), across(5, 9, { ...BLACK, style: 'dashed' })]],
  [
    'a line that the second covers',
    [across(0, 5), across(5, 9, { ...BLACK, color: 'FF0000' }), across(5, 9)],
  ],
  ['a fill that the second covers', [across(0, 5), rectItem(5, 0, 4, 9, { fill: 'FF0000' }), across(5, 9)]],
])('keeps rules apart for %s', (_name, items) => {
  expect(joinRules(items)).toEqual(items);
});

it('holds ordinary numbers whatever sizes a file states', () => {
  const item = lineItem(1e308, Number.NaN, Number.NEGATIVE_INFINITY, 0, { color: '000000', points: 1 });
  // JSON turns NaN and the infinities into null, so only finite numbers come back equal. Even
  // 1e308 would overflow if it were multiplied by 100 for rounding.
  expect(JSON.parse(JSON.stringify(item))).toEqual(item);
});
