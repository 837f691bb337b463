/*
 * Checks the box and angle at which a shape's text stands: each row becomes a small shape in XML,
 * whose own box is read first and then handed to `textBoxOf`.
 */
import { expect, it } from 'vitest';
import { parseXml } from '../xml-reader';
import { boxOf, textBoxOf, transformOf } from './outlines';

/**
 * A right angle in 60,000ths of a degree: 5,400,000 / 60,000 = 90.
 */
const QUARTER = 5_400_000;
const place = (x: number, y: number, width: number, height: number) =>
  `<a:off x="${x * 12_700}" y="${y * 12_700}"/><a:ext cx="${width * 12_700}" cy="${height * 12_700}"/>`;

// For the upright text the 100 by 50 box is laid on its side about its middle: x = (100 - 50) / 2
// = 25, y = -25.
it.each([
  ['turned', 'rot="10800000"', '', { angle: 180, x: 0, width: 100 }],
  ['flipped to the left', 'flipH="1"', '', { angle: 0 }],
  ['flipped upside down', 'flipV="1"', '', { angle: 180 }],
  ['turned and flipped upside down', 'rot="10800000" flipV="1"', '', { angle: 0 }],
  ['flipped upside down, with its text turned back', 'flipV="1"', '<a:bodyPr rot="10800000"/>', { angle: 0 }],
  [
    'turned, but for its upright text',
    `rot="${QUARTER}"`,
    '<a:bodyPr upright="1"/>',
    { angle: 0, x: 25, y: -25, width: 50, height: 100 },
  ],
  [
    'turned in a diagram that turns the text back',
    `rot="${QUARTER}"`,
    `<dsp:txXfrm rot="${-QUARTER}">${place(30, -20, 40, 80)}</dsp:txXfrm>`,
    { angle: 0, x: 30, y: -20, width: 40, height: 80 },
  ],
])('finds where the text of a shape stands that is %s', (_, turn, more, expected) => {
  const shape = parseXml(`<sp><spPr><a:xfrm ${turn}>${place(0, 0, 100, 50)}</a:xfrm></spPr>${more}</sp>`);
  expect(textBoxOf(shape, boxOf(transformOf(shape))!)).toMatchObject(expected);
});
