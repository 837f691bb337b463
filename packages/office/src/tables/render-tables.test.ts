/*
 * Lays out small tables, figures and charts with renderTables and checks the items on the finished
 * pages: their texts, fills, places and order. No font file is found for the metrics, so the
 * layout does not depend on the machine. The helpers pick items by type, and many checks rely on
 * the order in which these were drawn.
 */
import type { TableBlock, TableChart, TableSheet } from '@qor/core/tables';
import { expect, it } from 'vitest';
import { createFontMetrics } from '../font-metrics';
import type { PageItem, RenderedPage } from '../page-model';
import { ringPath } from './page-charts';
import { renderTables } from './render-tables';

/**
 * The lowest point that the frame of a cell may reach on an upright page.
 */
const BOTTOM = 775.9;

const render = (...sheets: TableSheet[]) =>
  renderTables(sheets, { metrics: createFontMetrics(() => null), footer: 'QOR' });
const pagesOf = (...blocks: TableBlock[]) => render({ name: 'Bảng', blocks }).pages;
const itemsOf = <T extends PageItem['type']>(page: RenderedPage, type: T) =>
  page.items.filter((item): item is Extract<PageItem, { type: T }> => item.type === type);
/** Without the footer. */
const textsOf = (page: RenderedPage) =>
  itemsOf(page, 'text')
    .map(({ text }) => text)
    .slice(0, -2);
const numbered = (count: number, word: string) => Array.from({ length: count }, (_, index) => word + index);

it('begins each sheet on its own paper and numbers the pages through', () => {
  // Fifty paragraphs of two lines overflow one page. The second sheet has columns but no rows, so
  // its table is not drawn, header included, and the page holds nothing but its footer.
  const { pages, missingFonts } = render(
    { name: 'Dọc', blocks: [{ text: numbered(50, 'a\nb') }] },
    { name: 'Ngang', isLandscape: true, blocks: [{ columns: [{ header: 'Không có dòng' }] }] },
  );
  const feet = pages.map((page) => [
    page.sheet,
    page.width,
    ...itemsOf(page, 'text')
      .slice(-2)
      .map((item) => item.text),
  ]);
  expect(feet).toEqual([
    ['Dọc', 595.3, 'QOR', '1/3'],
    ['Dọc', 595.3, 'QOR', '2/3'],
    ['Ngang', 841.9, 'QOR', '3/3'],
  ]);
  expect(textsOf(pages[2]!)).toEqual([]);
  expect(missingFonts).toEqual(['Segoe UI']);
});

it('shows values in the Vietnamese manner, and a bar no longer than its track', () => {
  const kinds = ['number', 'decimal', 'date', 'date', 'text', 'progress', 'progress'] as const;
  // 30 February is no day and stays as it was given. A share of 1.3 reads 130% while its bar ends
  // with the track, and -0.2 gets a track without a bar, hence three fills for two cells.
  const [page] = pagesOf({
    columns: kinds.map((kind) => ({ header: '', kind })),
    rows: [[1_234_567, 12.5, '2024-01-31', '2024-02-30', 1234.5, 1.3, -0.2]],
  });
  expect(textsOf(page!)).toEqual(['1.234.567', '12,5', '31/01/2024', '2024-02-30', '1234.5', '130%', '-20%']);
  // The height tells bars and tracks from the frames of cells, which are rectangles too.
  const bars = itemsOf(page!, 'rect').filter(({ height }) => height === 2.2);
  expect(bars.map(({ fill }) => fill)).toEqual(['E3E8E7', '0F6B62', 'E3E8E7']);
  expect(bars[1]!.width).toBe(bars[0]!.width);
});

it('never breaks a date, however wide the other columns want to be', () => {
  // The date column asks for 10 + 2 = 12 characters against 600 for the others, about 2% of the
  // page, which is too narrow for a date.
  const wide = Array(6).fill({ header: '', width: 100 });
  const [page] = pagesOf({ columns: [{ header: '', kind: 'date' }, ...wide], rows: [['2024-12-31']] });
  expect(textsOf(page!)).toEqual(['31/12/2024']);
  const last = itemsOf(page!, 'rect').at(-1)!;
  expect(last.x + last.width).toBeCloseTo(555.3, 1);
});

it('breaks no word of a header', () => {
  const [page] = pagesOf({
    columns: [
      { header: 'STT', width: 5 },
      { header: 'Việc', width: 200 },
    ],
    rows: [[1, 'a']],
  });
  expect(textsOf(page!)).toEqual(['STT', 'Việc', '1', 'a']);
});

it('moves a row whole under a repeated header, and splits only one that no page holds', () => {
  // A page holds 40 lines under the header but not 80, and 150 fit on none. So the second row
  // moves whole, and the third starts right below it.
  const [short, tall] = [numbered(40, 'a'), numbered(150, 'c')];
  const second = numbered(40, 'b');
  const rows = [short, second, tall].map((lines) => [lines.join('\n')]);
  const pages = pagesOf({ columns: [{ header: 'Nội dung' }], rows });

  expect(textsOf(pages[0]!)).toEqual(['Nội dung', ...short]);
  expect(textsOf(pages[1]!).slice(0, 42)).toEqual(['Nội dung', ...second, 'c0']);
  expect(pages.map((page) => textsOf(page)[0])).toEqual(Array(4).fill('Nội dung'));
  // Splitting must neither lose nor repeat a line.
  expect(pages.flatMap((page) => textsOf(page).slice(1))).toEqual([...short, ...second, ...tall]);
  const frames = pages.flatMap((page) => itemsOf(page, 'rect'));
  expect(Math.max(...frames.map(({ y, height }) => y + height))).toBeLessThanOrEqual(BOTTOM);
});

it('ends a table whose header is taller than a page', () => {
  // Even the full 595.3 points would give each column just 2.8, less than its padding, so every
  // letter gets a line of its own. The header is then cut, and both rows must still appear once.
  const columns = Array(210).fill({ header: 'h'.repeat(200) });
  const pages = pagesOf({ columns, rows: [['1'], ['2']] });
  expect(pages.flatMap(textsOf).filter((text) => text !== 'h')).toEqual(['1', '2']);
});

it('takes a heading near the foot to the next page', () => {
  // After 49 paragraphs less than the 60 points that a title asks for are left.
  const pages = pagesOf({ text: numbered(49, 'a') }, { title: 'Tóm tắt', text: ['b'] });
  expect(textsOf(pages[1]!)).toEqual(['Tóm tắt', 'b']);
});

// The first text is the total. A share of 0 is listed but draws no path, and a category without a
// value counts as 0. When the total is 0, one grey ring stands in and the percentages are left
// out.
it.each([
  [
    [1, 0, 3],
    ['4', 'a', '1 (25%)', 'b', '0 (0%)', 'c', '3 (75%)'],
    ['AA0000', 'C98A12'],
  ],
  [[0, 0], ['0', 'a', '0', 'b', '0', 'c', '0'], ['E3E8E7']],
])('draws the doughnut of %j', (values, texts, fills) => {
  const series = [{ name: '', values, color: '000000' }];
  const chart: TableChart = {
    kind: 'doughnut',
    title: '',
    categories: ['a', 'b', 'c'],
    series,
    colors: ['AA0000'],
  };
  const [page] = pagesOf({ charts: [chart] });
  expect(textsOf(page!)).toEqual(texts);
  expect(itemsOf(page!, 'path').map(({ fill }) => fill)).toEqual(fills);
});

it('outlines a ring clockwise from the top, and a whole one in two arcs', () => {
  const center = { x: 56, y: 56 };
  // A quarter runs from the top (56, 0) to the right (112, 56), then back along the inner edge,
  // whose radius is 0.6 × 56 = 33.6.
  expect(ringPath(center, 56, 0, 0.25)).toBe(
    'M56.00 0.00 A56 56 0 0 1 112.00 56.00 L89.60 56.00 A33.6 33.6 0 0 0 56.00 22.40 Z',
  );
  // An SVG arc that ends where it starts draws nothing, so a full ring needs two closed halves.
  expect(ringPath(center, 56, 0, 1).match(/Z/g)).toHaveLength(2);
});

it('puts the points of a line chart on its scale, with dots while there is room for them', () => {
  const chartOf = (values: number[]) => {
    const series = [{ name: 'Xong', values, color: '1A8F64' }];
    return pagesOf({
      charts: [{ kind: 'lines', title: '', categories: numbered(values.length, 'n'), series }],
    })[0]!;
  };
  const dotsOf = (page: RenderedPage) =>
    itemsOf(page, 'rect').filter(({ geometry }) => geometry === 'ellipse');

  const single = chartOf([15]);
  expect(textsOf(single)).toEqual(['0', '5', '10', '15', 'n0', 'Xong']);
  const top = itemsOf(single, 'line').at(-1)!;
  const [dot] = dotsOf(single);
  // A dot is placed by its corner, so adding its radius of 1.8 gives the centre.
  expect(dot!.x + 1.8).toBeCloseTo((top.x1 + top.x2) / 2, 1);
  expect(dot!.y + 1.8).toBeCloseTo(top.y1, 1);
  expect([31, 40].map((count) => dotsOf(chartOf(Array(count).fill(1))).length)).toEqual([31, 0]);
});

it('sets a figure smaller rather than drop its end', () => {
  const values = ['Đang làm (quá hạn)', '-', '100%', 'Trễ 361 ngày', '1234 giờ 56 phút'];
  const [page] = pagesOf({ figures: values.map((value) => ({ label: '', value })) });
  expect(textsOf(page!)).toEqual(values);
  // Empty labels leave no text items, so index 2 is the value 100%, which is short enough to keep
  // its size.
  expect(itemsOf(page!, 'text')[2]!.font.size).toBe(16);
});
