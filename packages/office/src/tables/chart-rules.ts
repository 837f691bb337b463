import type { TableChart } from '@qor/core/tables';

/** What the charts in a workbook, on paper and on screen have in common. */

const SHARES = Object.freeze({ doughnut: 2, lines: 3 });
const GRID_LINES = 4;
/** For slices that came without a colour: neighbours can still be told apart. */
const SPARE_COLORS = ['0F6B62', '2F6FB5', 'C98A12', '7B5CB8', 'B3261E', '8A9694'];

export const GRID_COLOR = 'E3E8E7';

/** Lays charts out in one row that fills the room exactly. */
export function besideEachOther(
  charts: readonly TableChart[],
  room: number,
  gap: number,
): { chart: TableChart; left: number; width: number }[] {
  const shares = charts.reduce((sum, { kind }) => sum + SHARES[kind], 0);
  const unit = (room - gap * (charts.length - 1)) / shares;
  let next = 0;
  return charts.map((chart) => {
    const placed = { chart, left: next, width: SHARES[chart.kind] * unit };
    next += placed.width + gap;
    return placed;
  });
}

/** The next of 1, 2, 5, 10, 20 and so on. Never below 1: the charts count whole things. */
export function niceStep(wanted: number): number {
  const power = 10 ** Math.floor(Math.log10(Math.max(1, wanted)));
  return power * ([1, 2, 5].find((factor) => factor * power >= wanted) ?? 10);
}

/** The value axis of a line chart: `count` steps from 0 reach its largest value. */
export function valueAxis(series: readonly { values: readonly number[] }[]): { step: number; count: number } {
  const largest = Math.max(1, ...series.flatMap(({ values }) => values));
  const step = niceStep(largest / GRID_LINES);
  return { step, count: Math.ceil(largest / step) };
}

export function sliceColor({ colors }: TableChart, index: number): string {
  return colors?.[index] ?? SPARE_COLORS[index % SPARE_COLORS.length]!;
}
