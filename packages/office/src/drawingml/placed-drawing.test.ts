/*
 * Draws connectors and a turned shape as page items: routes in shares of a box become lines, which
 * `pictureItems` scales and moves into place.
 */
import { expect, it } from 'vitest';
import { ImageTable, Warnings } from '../page-items';
import { presetConnector, turnedBox } from './outlines';
import { lineAlong, pictureItems } from './placed-drawing';

const box = { x: 0, y: 0, width: 100, height: 50 };
const flips = (attributes: Record<string, string>) =>
  turnedBox(box, { name: 'xfrm', attributes, children: [] });
const BLACK = { color: '000000', points: 1 };

/**
 * The box starts at (10, 20), so a corner at the shares (0.5, 1) lands on (60, 70).
 */
function drawn(preset: string, transform: Record<string, string>, heads = {}) {
  const line = lineAlong(presetConnector(preset, flips(transform))!, BLACK, heads);
  return pictureItems({ x0: 10, y0: 20, width: 100, height: 50, line }, 0, 0, new ImageTable(new Warnings()));
}

it('runs connectors round their corners, whichever way they are flipped', () => {
  // The flip mirrors x to 1 - x, so the route starts on the right.
  expect(drawn('bentConnector3', { flipH: '1' })).toMatchObject([
    { type: 'path', d: 'M 110.00 20.00 L 60.00 20.00 L 60.00 70.00 L 10.00 70.00', fill: null },
  ]);
  // Three corners after the first make one cubic curve.
  expect(drawn('curvedConnector3', {})).toMatchObject([
    { d: 'M 10.00 20.00 C 60.00 20.00 60.00 70.00 110.00 70.00' },
  ]);
});

it('points an arrow the way that its line runs', () => {
  const [line, head] = drawn('line', { flipH: '1', flipV: '1' }, { hasEndHead: true });
  // The plain line is written from the top left though its path starts at the bottom right; only
  // the head follows the path.
  expect(line).toMatchObject({ type: 'line', x1: 10, y1: 20, x2: 110, y2: 70 });
  expect(head).toMatchObject({ type: 'path', fill: '000000', d: expect.stringMatching(/^M 10.00 20.00 L/) });
});

it('turns a drawing about its middle', () => {
  const shape = { fill: 'FF0000', opacity: 0.5, outline: null, geometry: 'rect' as const };
  const placed = { x0: 10, y0: 20, width: 100, height: 50, angle: 30, shape };
  // The shift by 5 moves the middle too: 15 + 100 / 2 = 65.
  expect(pictureItems(placed, 5, 0, new ImageTable(new Warnings()))).toMatchObject([
    { x: 15, opacity: 0.5, turn: { angle: 30, x: 65, y: 45 } },
  ]);
});
