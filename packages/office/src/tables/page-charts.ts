/*
 * Draws charts onto pages as paths, lines, rectangles and text. drawCharts shares the width of the
 * page among the charts, gives each a box under its title and then moves the writing position
 * below the row. A doughnut turns the values of its first series into pieces of a ring with a
 * legend beside it; a line chart maps values through a common axis onto a plot with labels and
 * legend underneath. Lengths are on the scale of the page, with y growing downwards.
 */
import { clamp, sum } from '@qor/core/numbers';
import type { TableChart } from '@qor/core/tables';
import type { Font } from '../font-metrics';
import { lineItem, pathItem, rectItem } from '../page-items';
import type { PageRect } from '../page-model';
import { besideEachOther, GRID_COLOR, sliceColor, valueAxis } from './chart-rules';
import { FONTS, MARGIN, shown, TABLE_LINE, type TablePages } from './table-pages';

const CHART_GAP = 18;
const TITLE_HEIGHT = 22;
const BOX_HEIGHT = 128;
const DOUGHNUT = 112;
/**
 * Share of the radius that stays open in the middle, where the total is written.
 */
const HOLE = 0.6;
/**
 * Measured from the left of the box: the ring takes 112, which leaves a gap of 16.
 */
const LEGEND_LEFT = 128;
const LEGEND_ROW = 20;
const VALUE_FONT: Font = Object.freeze({ ...FONTS.body, bold: true });
/** More points than a month has days would run into each other. */
const MAX_DOTS = 31;
const DOT = 3.6;
/** How far a centred text may reach into the margins. */
const OVERHANG = 8;

interface Point {
  x: number;
  y: number;
}

/** The outline of a piece of a ring. `from` and `to` are shares of a turn, clockwise from the top. */
export function ringPath(center: Point, radius: number, from: number, to: number): string {
  // An arc that ends where it starts is not drawn at all.
  if (to - from > 0.999) return `${ringPath(center, radius, 0, 0.5)} ${ringPath(center, radius, 0.5, 0.998)}`;
  // A share of 0 lies straight above the centre and 0.25 to its right: the quarter turn taken off
  // moves the start from the right to the top.
  const point = (share: number, distance: number) => {
    const angle = share * 2 * Math.PI - Math.PI / 2;
    const [x, y] = [center.x + distance * Math.cos(angle), center.y + distance * Math.sin(angle)];
    return `${x.toFixed(2)} ${y.toFixed(2)}`;
  };
  const inner = radius * HOLE;
  // Two arcs join the same two points on a circle. Beyond half a turn the flag has to pick the
  // long one, or a slice of 70% would be drawn as one of 30%.
  const isLarge = to - from > 0.5 ? 1 : 0;
  // Clockwise along the outer edge, straight in to the hole, then back against the clock along the
  // inner edge.
  return [
    `M${point(from, radius)} A${radius} ${radius} 0 ${isLarge} 1 ${point(to, radius)}`,
    `L${point(to, inner)} A${inner} ${inner} 0 ${isLarge} 0 ${point(from, inner)} Z`,
  ].join(' ');
}

function centred(pages: TablePages, text: string, font: Font, center: number, top: number): void {
  const width = pages.metrics.width(text, font);
  // Furthest left edge at which the text still ends within the overhang on the right.
  const rightmost = MARGIN + pages.room - width + OVERHANG;
  const left = clamp(center - width / 2, MARGIN - OVERHANG, rightmost);
  pages.write(text, font, left, top, width + 2);
}

function doughnut(pages: TablePages, chart: TableChart, { x, y, width }: PageRect): void {
  // Indexed by category, so that values, colours and legend rows stay in step; a missing value
  // counts as 0.
  const values = chart.categories.map((_, index) => chart.series[0]?.values[index] ?? 0);
  const total = sum(values);
  const radius = DOUGHNUT / 2;
  const center = { x: x + radius, y: y + radius };

  // Nothing to divide up: a grey full ring stands in for the slices.
  if (total <= 0) pages.put(pathItem(ringPath(center, radius, 0, 1), GRID_COLOR));
  // Where the next slice starts. Values 1 and 3 give slices from 0 to 0.25 and from 0.25 to 1.
  // Skipped values draw nothing and leave it where it is.
  let from = 0;
  values.forEach((value, index) => {
    if (total <= 0 || value <= 0) return;
    const to = from + value / total;
    pages.put(pathItem(ringPath(center, radius, from, to), sliceColor(chart, index)));
    from = to;
  });
  centred(pages, shown(total, 'number'), FONTS.figure, center.x, center.y - 13);

  const left = x + LEGEND_LEFT;
  const room = Math.max(40, width - LEGEND_LEFT);
  // Categories without a slice are listed as well, still under their own colour. The share is left
  // out when the total is not above 0, which also avoids dividing by it.
  values.forEach((value, index) => {
    const top = y + 14 + LEGEND_ROW * index;
    const share = total > 0 ? ` (${shown(value / total, 'percent')})` : '';
    pages.fill(left, top + 2.5, 8, 8, sliceColor(chart, index));
    pages.writeLine(chart.categories[index]!, FONTS.body, left + 14, top, room - 64);
    pages.writeFigure(shown(value, 'number') + share, VALUE_FONT, left + room - 60, top, 60, 'right');
  });
}

function categoryLabels(pages: TablePages, { categories }: TableChart, plot: PageRect): void {
  const widest = Math.max(...categories.map((text) => pages.metrics.width(text, FONTS.small)));
  // The widest label plus a gap of 14, measured in distances between neighbouring points. With 31
  // categories over 300 the points are 10 apart, so a label 26 wide needs 40 and every 4th is
  // written. The inner maximum keeps a single category from dividing by zero.
  const every = Math.max(1, Math.ceil((widest + 14) / (plot.width / Math.max(1, categories.length - 1))));
  categories.forEach((text, index) => {
    if (index % every !== 0) return;
    centred(pages, text, FONTS.small, xOf(plot, index, categories.length), plot.y + plot.height + 3);
  });
}

/**
 * The first point lies on the left edge of the plot and the last on the right. A lone point goes
 * to the middle, as 0 / 0 would give it no place.
 */
const xOf = (plot: PageRect, index: number, count: number) =>
  plot.x + plot.width * (count === 1 ? 0.5 : index / (count - 1));

/**
 * Straight pieces, each drawn from the point before; the first point has none, so a series of one
 * value shows only its dot.
 */
function curve(pages: TablePages, points: readonly Point[], color: string, hasDots: boolean): void {
  points.forEach(({ x, y }, index) => {
    const before = points[index - 1];
    if (before) pages.put(lineItem(before.x, before.y, x, y, { color, points: 1.6 }));
    if (hasDots)
      pages.put(rectItem(x - DOT / 2, y - DOT / 2, DOT, DOT, { fill: color, geometry: 'ellipse' }));
  });
}

/**
 * Entries stand in one row that does not wrap. The text begins 16 after the mark, so a step of
 * width + 34 leaves 18 before the next entry.
 */
function seriesLegend(pages: TablePages, { series }: TableChart, x: number, top: number): void {
  let left = x;
  for (const { name, color } of series) {
    const width = pages.metrics.width(name, FONTS.small);
    pages.fill(left, top + 4, 12, 2.5, color);
    pages.write(name, FONTS.small, left + 16, top, width + 2);
    left += width + 34;
  }
}

function lines(pages: TablePages, chart: TableChart, box: PageRect): void {
  // Leaves 26 on the left for the value labels, 4 on the right, and 34 below for the category
  // labels and the legend.
  const plot = { x: box.x + 26, y: box.y, width: box.width - 30, height: box.height - 34 };
  const { step, count } = valueAxis(chart.series);
  // Takes a height in steps, not in values. For a largest value of 37 the axis has 4 steps of 10,
  // so 37 is 3.7 steps and lies 7.5% of the height below the top.
  const yOf = (steps: number) => plot.y + plot.height * (1 - steps / count);

  for (let steps = 0; steps <= count; steps += 1) {
    const y = yOf(steps);
    pages.put(lineItem(plot.x, y, plot.x + plot.width, y, TABLE_LINE));
    // A long number reaches out to the left rather than break in two.
    const label = pages.lines(shown(steps * step, 'number'), FONTS.small, pages.room);
    // Aligned right in a strip of 22, so the numbers end 4 before the plot.
    pages.draw(label, box.x, y - 6, 22, 'right');
  }
  categoryLabels(pages, chart, plot);

  const { length } = chart.categories;
  for (const { values, color } of chart.series) {
    // Values beyond the last category are cut off; they would land to the right of the plot.
    const points = values
      .slice(0, length)
      .map((value, index) => ({ x: xOf(plot, index, length), y: yOf(value / step) }));
    curve(pages, points, color, length <= MAX_DOTS);
  }
  seriesLegend(pages, chart, plot.x, box.y + box.height - 14);
}

/** Charts side by side across the page. */
export function drawCharts(pages: TablePages, charts: readonly TableChart[]): void {
  // Asked for once for the whole row and before pages.y is read, so that the charts share one top.
  // Title and box take 150 of it.
  pages.ensure(180);
  for (const { chart, left, width } of besideEachOther(charts, pages.room, CHART_GAP)) {
    const box = { x: MARGIN + left, y: pages.y + TITLE_HEIGHT, width, height: BOX_HEIGHT };
    pages.write(chart.title, FONTS.chart, box.x, pages.y, width);
    (chart.kind === 'doughnut' ? doughnut : lines)(pages, chart, box);
  }
  // Title 22, box 128 and a gap of 12 before whatever follows; a change to either height has to be
  // carried over here.
  pages.y += 162;
}
