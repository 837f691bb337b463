/*
 * Checks how laid out pages become a sheet, at two depths. The cases about edges and fills call
 * `arrange` alone and compare its result, while the others run `buildWorkbook` and open the bytes
 * again, so they see what was really written. Pages are put together from small pieces that take
 * pixels and turn them into the points of a layout.
 */
import { describe, expect, it } from 'vitest';
import { OfficeArchive } from '../../archive';
import { Warnings } from '../../page-items';
import { workbookFaults } from '../../tables/test-checks';
import { elements, first, textOf } from '../../xml';
import {
  type Edges,
  emptyFragment,
  type LayoutBox,
  type LayoutFragment,
  type LayoutFrame,
} from '../layout/fragment';
import { markupOf } from '../test-file';
import { buildWorkbook } from './build';
import { arrange } from './geometry';

type Pixels = [left: number, top: number, right: number, bottom: number];

const FONT = { name: 'Arial', size: 10 };
const LINE = { style: 'single', points: 0.5, space: 0, color: '000000' };
const A4 = {
  width: 595,
  height: 842,
  left: 72,
  right: 72,
  top: 72,
  bottom: 72,
  headerDistance: 36,
  footerDistance: 36,
};

/**
 * A pixel is 0.75 points, 96 to the inch against 72, so 40 pixels become 30 points.
 */
function edges(pixels: Pixels): Edges {
  const [x0, y0, x1, y1] = pixels.map((value) => value * 0.75) as Pixels;
  return { x0, y0, x1, y1 };
}

/**
 * One run of left-aligned text, with `visible` at the bottom edge of the box. `runs` is a new
 * array on each call, so a test may push further runs onto it.
 */
function box(text: string, ...pixels: Pixels): LayoutBox {
  const content = { runs: [{ text, font: FONT }], font: FONT, lines: [], paragraph: null, cell: undefined };
  return { ...content, ...edges(pixels), isSingle: false, align: 'left', visible: edges(pixels).y1 };
}

function frame(...pixels: Pixels): LayoutFrame {
  return { ...edges(pixels), fill: 'FFFF00', borders: { top: LINE, bottom: LINE, left: LINE, right: LINE } };
}

/**
 * The height of 30 points is 40 pixels, which is why 40 can be a row edge where no box ends.
 * `content` comes last so that a test can replace the height.
 */
const pageOf = (content: Partial<LayoutFragment>) => ({ ...emptyFragment(), height: 30, ...content });

function build(pages: Partial<LayoutFragment>[], section = A4) {
  const warnings = new Warnings();
  const bytes = buildWorkbook({ pages: pages.map(pageOf), section, header: '', footer: '', warnings });
  const archive = OfficeArchive.open(bytes);
  return { bytes, archive, sheet: archive.xml('xl/worksheets/sheet1.xml')!, warnings: warnings.list() };
}

describe('the edges of the sheet', () => {
  // Each case holds a name, the boxes, the frames and the expected column and row edges. In the
  // first, everything moves right by 4 pixels: -3.2 lands at 0.8, rounded to 1, and 50 lands at
  // 54. Edges at 50 and 51 become one. The last box is 546 pixels tall, one more than a row takes
  // here, so its rows end at 1090 and 1091.
  it.each<[string, LayoutBox[], LayoutFrame[], number[], number[]]>([
    ['begin at what hangs into the margin', [box('a', -3.2, 0, 50, 40)], [], [0, 1, 54], [0, 40]],
    ['keep text inside its borders', [box('a', 7, 0, 53, 40)], [frame(10, 0, 50, 40)], [0, 10, 50], [0, 40]],
    [
      'keep away from borders',
      [box('a', 0, 0, 48, 20)],
      [frame(50, 20, 90, 40)],
      [0, 46, 50, 90],
      [0, 20, 40],
    ],
    ['are shared when close', [box('a', 0, 0, 50, 20), box('b', 0, 20, 51, 40)], [], [0, 50], [0, 20, 40]],
    ['part boxes side by side', [box('a', 0, 0, 58, 40), box('b', 50, 0, 90, 40)], [], [0, 50, 90], [0, 40]],
    [
      'part boxes above each other',
      [box('a', 0, 0, 50, 24), box('b', 0, 20, 50, 40)],
      [],
      [0, 50],
      [0, 20, 40],
    ],
    [
      'ignore an empty line behind text',
      [box(' ', 0, 0, 90, 20), box('a', 0, 10, 50, 40)],
      [],
      [0, 50],
      [0, 10, 40],
    ],
    [
      'divide what is too tall for a row',
      [box('a', 0, 545, 50, 1091)],
      [],
      [0, 50],
      [0, 40, 545, 1090, 1091],
    ],
  ])('%s', (_, boxes, frames, columns, rows) => {
    expect(arrange([pageOf({ boxes, frames })])).toMatchObject({ columns, rows });
  });

  // Cut into rows of 545 pixels, this length would need more than a billion of them.
  it('stay few whatever lengths a file names', () => {
    expect(arrange([pageOf({ height: 1e12, boxes: [box('a', 0, 0, 1e12, 1e12)] })]).rows.length).toBeLessThan(
      50,
    );
  });
});

// Drawings lie above the cells of a sheet, so a fill under text has to leave its shape. The dark
// one becomes a frame that colours the cells, the white one needs none, and the red one has no
// text on it and stays as it is.
it('lets no shape hide the text on it', () => {
  const filled = (fill: string, ...pixels: Pixels) => ({
    ...{ ...edges(pixels), x: 0, y: 0, width: 1, height: 1, isBehind: false },
    shape: { fill, outline: null, geometry: 'rect' as const },
  });
  const shapes = [
    filled('FFFFFF', 0, 0, 60, 30),
    filled('002060', 0, 0, 60, 30),
    filled('FF0000', 70, 0, 90, 30),
  ];
  const { pictures, frames } = arrange([pageOf({ boxes: [box('a', 5, 5, 55, 25)], pictures: shapes })]);
  expect(pictures.map(({ shape }) => shape!.fill)).toEqual([null, null, 'FF0000']);
  expect(frames.map(({ fill }) => fill)).toEqual(['002060']);
});

// The boxes overlap in both directions, so no edge can part them. The first one keeps its cells.
it('leaves out text whose cells are taken, and says so', () => {
  const { sheet, warnings } = build([{ boxes: [box('a', 0, 0, 50, 20), box('b', 20, 10, 70, 30)] }]);
  expect([textOf(sheet), warnings]).toEqual(['a', ['overlap']]);
});

// Margins of 72 and 58 points leave 620 pixels on A4. A width of 500 fits; 680 with one percent of
// slack gives 0.902, so 90; 800 gives 0.767, too small to shrink to, and stays at full size. A
// height of 900 matches no paper, which falls back to A4 with a warning.
it.each([
  [A4, 500, { paperSize: '9', orientation: 'portrait' }, []],
  [A4, 680, { paperSize: '9', scale: '90', orientation: 'portrait' }, []],
  [A4, 800, { paperSize: '9', orientation: 'portrait' }, []],
  [{ ...A4, width: 792, height: 612 }, 500, { paperSize: '1', orientation: 'landscape' }, []],
  [{ ...A4, height: 900 }, 500, { paperSize: '9', orientation: 'portrait' }, ['paper']],
])('chooses the paper and the scale (%#)', (section, width, setup, codes) => {
  const { sheet, warnings } = build([{ boxes: [box('a', 0, 0, width, 20)] }], section);
  expect([first(sheet, 'pageSetup')!.attributes, warnings]).toEqual([setup, codes]);
});

// The picture is 6 points wide, 8 pixels. From 500 it ends at 508, within the text's 600; from 610
// it ends at 618 and needs a second column.
it.each([
  [500, '$A:$A'],
  [610, '$A:$B'],
])('prints the columns of the text and of a picture at %i', (left, area) => {
  const line = { color: '000000', points: 1, isFlipped: false };
  const picture = {
    ...edges([left, 0, left + 8, 8]),
    x: 0,
    y: 0,
    width: 6,
    height: 6,
    isBehind: false,
    line,
  };
  const { archive } = build([{ boxes: [box('a', 0, 0, 600, 20)], pictures: [picture] }]);
  expect(textOf(first(archive.xml('xl/workbook.xml'), 'definedNames'))).toBe(`'Mẫu'!${area}`);
});

it('writes pages with frames and drawings that Excel need not repair', async () => {
  const place = { ...edges([60, 10, 80, 30]), x: 0, y: 0, width: 15, height: 15, isBehind: false };
  const file = (name: string) => ({ name, bytes: Uint8Array.of(1) });
  const mixed = box('a', 0, 0, 90, 20);
  mixed.runs.push({
    text: '2',
    font: { ...FONT, bold: true, underline: true, color: 'FF0000', vertical: 'superscript' },
  });
  const page: Partial<LayoutFragment> = {
    boxes: [mixed],
    frames: [frame(50, 20, 90, 40)],
    pictures: [
      { ...place, picture: file('logo.PNG'), crop: { left: 0.25, top: 0, right: 0, bottom: 0 } },
      { ...place, picture: file('other.svg') },
      { ...place, shape: { fill: null, outline: { color: '000000', points: 1 }, geometry: 'ellipse' } },
      { ...place, line: { color: '000000', points: 1, isFlipped: true } },
    ],
  };
  // The same page twice shows what is shared and what repeats: merges and anchors come again lower
  // down, but the logo is stored once.
  const { bytes, archive, sheet, warnings } = build([page, page]);
  expect(await workbookFaults(bytes)).toEqual([]);
  expect(warnings).toEqual(['shapes']);
  expect(elements(first(sheet, 'mergeCells')).map(({ attributes }) => attributes.ref)).toEqual([
    'A1:B1',
    'A3:B3',
  ]);
  // The second page begins below two rows, at 40 pixels.
  expect(first(sheet, 'rowBreaks', 'brk')!.attributes.id).toBe('2');
  expect([...archive.parts.keys()].filter((name) => name.includes('media'))).toEqual(['xl/media/image1.png']);
  // The SVG is not drawn, so each page has three anchors and index 3 is the logo on the second
  // page. It starts 10 pixels into its column and its row, at 9525 units a pixel, and a crop of
  // 0.25 is written as 25000.
  const anchor = elements(archive.xml('xl/drawings/drawing1.xml'))[3];
  expect(elements(first(anchor, 'from')).map(textOf)).toEqual(['1', '95250', '2', '95250']);
  expect(markupOf(anchor)).toContain('l="25000"');
});
