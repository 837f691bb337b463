/*
 * Checks the arguments that a print job becomes, with a title that looks like an option and holds
 * shell syntax.
 */
import { expect, it } from 'vitest';
import { printArguments } from './cups-printers';

it('tells the printing system the size, the sides and the copies of a job', () => {
  const args = printArguments({
    printer: 'HP',
    title: '-x $(id)',
    copies: 2,
    isCollated: false,
    isColor: false,
    duplex: 'shortEdge',
    paper: { width: 182002, height: 256999 },
  });
  expect(args.slice(0, 6)).toEqual(['-d', 'HP', '-t', '-x $(id)', '-n', '2']);
  // Without each `-o`, the printer, title and copies fill the first six places and the options
  // follow.
  expect(args.filter((arg) => arg !== '-o').slice(6)).toEqual([
    'collate=false',
    'sides=two-sided-short-edge',
    'print-color-mode=monochrome',
    'media=Custom.182.002x256.999mm',
    'print-scaling=none',
  ]);
});
