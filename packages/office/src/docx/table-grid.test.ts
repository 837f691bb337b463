/*
 * Checks how a Word table's grid is read, how ranges grow around merged cells, and how widths and
 * properties are written back. Each test parses a small piece of markup and compares either the
 * grid or the markup that results. Markup holds twips and the grid holds points, 20 twips to a
 * point.
 */
import { expect, it } from 'vitest';
import { first } from '../xml';
import { parseXml } from '../xml-reader';
import { propertiesOf, setProperty } from './markup';
import { cellAt, mergedWith, readGrid, wholeRange, writeWidths } from './table-grid';
import { cell, markupOf, row, table } from './test-file';

const span = (count: number) => `<w:gridSpan w:val="${count}"/>`;
/**
 * The type matters: a width that is not `dxa` is read as undefined.
 */
const wide = (twips: number) => cell('', `<w:tcW w:w="${twips}" w:type="dxa"/>`);
const RESTART = '<w:vMerge w:val="restart"/>';
/**
 * Without a value, `w:vMerge` continues the block above.
 */
const CONTINUE = '<w:vMerge/>';
/**
 * Returns the whole grid that was read, unlike the `gridOf` of table-grid.ts, which gives edges.
 */
const gridOf = (...content: Parameters<typeof table>) => readGrid(parseXml(table(...content)));

// In the second case two cells leave room for 61 skipped columns, and the span shrinks to 1 so
// that the last cell still gets column 63.
it.each([
  [1, 2, [2, 4], 4],
  [2_000_000_000, 2_000_000_000, [62, 63], 63],
  [0, 2_000_000_000, [1, 63], 63],
  [-5, -5, [1, 2], 2],
])('places cells after gridBefore %i and a span of %i', (before, count, columns, end) => {
  const wrapped = `<w:sdt><w:sdtContent>${cell()}</w:sdtContent></w:sdt>`;
  const grid = gridOf([], [row([cell('', span(count)), wrapped], `<w:gridBefore w:val="${before}"/>`)]);
  expect(grid.rows[0]!.cells.map(({ column }) => column)).toEqual(columns);
  expect(grid.columns).toEqual(Array(end).fill(72));
});

// The table is 300 points wide. Cells of 50, 150 and 100 fill it and win although the grid fits
// too; three of 25 do not, so the grid stays.
it.each([
  ['the cells when they fill the table', [1000, 3000, 2000], [50, 150, 100]],
  ['the grid when only it fills the table', [500, 500, 500], [100, 100, 100]],
])('takes the widths from %s', (_, cells, columns) => {
  const grid = gridOf([2000, 2000, 2000], [row(cells.map(wide))], '<w:tblW w:w="6000" w:type="dxa"/>');
  expect(grid.columns).toEqual(columns);
});

it('grows a range through merged blocks that reach into each other', () => {
  const grid = gridOf(
    [1, 1, 1],
    [
      row([cell('', RESTART), cell(), cell()]),
      row([cell('', CONTINUE), cell('', span(2) + RESTART)]),
      row([cell(), cell('', span(2) + CONTINUE)]),
      row([cell(), cell(), cell()]),
    ],
  );
  expect(mergedWith(grid, cellAt(grid, 3, 3)!).map((part) => part.row)).toEqual([2, 3]);
  // The first cell's block brings in row 2, where the wide cell's block then brings in row 3 and
  // column 3.
  expect(wholeRange(grid, { from: { row: 1, column: 1 }, to: { row: 1, column: 2 } })).toEqual({
    from: { row: 1, column: 1 },
    to: { row: 3, column: 3 },
  });
});

it('writes rounded widths to the grid, the cells and the table', () => {
  const grid = gridOf(
    [1, 1, 1],
    [row([cell('', span(2))], '<w:gridBefore w:val="1"/><w:wBefore w:w="1"/>')],
    '<w:tblW w:w="3" w:type="dxa"/>',
  );
  // In twips these round to 200, 2000 and 2000. The cell and table widths are sums of the rounded
  // numbers, so they agree with the grid.
  writeWidths(grid, [10, 100.02, 99.98]);
  expect(markupOf(grid.node).match(/\w+ w:w="\d+"/g)).toEqual([
    'tblW w:w="4200"',
    'gridCol w:w="200"',
    'gridCol w:w="2000"',
    'gridCol w:w="2000"',
    'wBefore w:w="200"',
    'tcW w:w="4000"',
  ]);
});

it('puts properties where the schema wants them', () => {
  const node = parseXml(
    '<w:tr><w:tblPrEx/><w:tc><w:tcPr><w:tcW/><w:vMerge w:val="a"/><w:shd/></w:tcPr></w:tc></w:tr>',
  );
  propertiesOf(node, 'trPr');
  const properties = first(node, 'tc', 'tcPr')!;
  propertiesOf(properties, 'tcBorders');
  // An empty set of attributes drops the old value but keeps the element in its place.
  setProperty(properties, 'vMerge', {});
  expect(markupOf(node)).toBe(
    '<w:tr><w:tblPrEx/><w:trPr/><w:tc><w:tcPr><w:tcW/><w:vMerge/><w:tcBorders/><w:shd/></w:tcPr></w:tc></w:tr>',
  );
});
