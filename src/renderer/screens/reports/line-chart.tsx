/*
 * Draws several series over the same points as an SVG line chart with a legend that reacts to
 * pointer and keyboard. The measured width feeds `scaleOf`, whose functions turn indexes and
 * values into pixels and pointer positions back into indexes; axes, cursor and curves share that
 * one scale and therefore line up. `LineChart` holds two pieces of state, the chosen point and the
 * emphasised line. The point moves the cursor and switches the legend from sums to single values,
 * while the line decides which curves are dimmed.
 */
import { sum } from '@qor/core/numbers';
import { valueAxis } from '@qor/office/tables/chart-rules';
import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';

/** In pixels. */
const LINE_CHART_HEIGHT = 240;
const LINE_CHART_MARGINS = Object.freeze({ left: 36, right: 12, top: 10, bottom: 26 });
/**
 * Room reserved for one label under the axis; `Axes` skips labels when the points stand closer
 * than this.
 */
const LINE_CHART_LABEL_WIDTH = 64;
/** With more points only the one that is looked at has dots. */
const LINE_CHART_DOT_LIMIT = 31;
const LINE_CHART_DIM = 0.2;
/** How near the pointer must come to a line. */
const REACH = 14;

const { left: LEFT, top: TOP } = LINE_CHART_MARGINS;
/**
 * 240 less 10 above and 26 below leaves 204 pixels between the top and bottom grid lines.
 */
const PLOT_HEIGHT = LINE_CHART_HEIGHT - TOP - LINE_CHART_MARGINS.bottom;

export interface ChartLine {
  key: string;
  label: string;
  color: string;
}

interface ChartPoint {
  key: string;
  label: string;
  /** Under the axis. */
  shortLabel: string;
  /** By the keys of the lines. */
  values: Readonly<Record<string, number>>;
}

interface LineChartProps {
  title: string;
  series: readonly ChartLine[];
  points: readonly ChartPoint[];
}

type Line = ChartLine & { values: number[] };

/**
 * The width is 0 during the first render and is measured before the browser paints. The effect
 * runs once, so the element that takes the ref must be there from the first render and stay
 * mounted.
 */
function useElementWidth() {
  const ref = useRef<HTMLDivElement>(null);
  const [width, setWidth] = useState(0);
  useLayoutEffect(() => {
    // The observer's first word comes too late for the first paint.
    setWidth(ref.current!.clientWidth);
    const observer = new ResizeObserver(([entry]) => setWidth(entry!.contentRect.width));
    observer.observe(ref.current!);
    return () => observer.disconnect();
  }, []);
  return [ref, width] as const;
}

/** Where points and values stand in a chart of that width. */
function scaleOf(lines: readonly Line[], count: number, chartWidth: number) {
  // An unmeasured chart would give 0 - 36 - 12 = -48; the floor of 1 keeps the divisions in
  // `indexAt` and `Axes` finite and positive.
  const width = Math.max(1, chartWidth - LEFT - LINE_CHART_MARGINS.right);
  const { step, count: steps } = valueAxis(lines);
  return {
    width,
    grid: Array.from({ length: steps + 1 }, (_, index) => index * step),
    // A lone point stands in the middle, since dividing by `count - 1` would divide by zero.
    // Example: a chart 412 wide has 364 for the plot, so the second of five points is at 36 + 364
    // / 4 = 127.
    x: (index: number) => LEFT + width * (count === 1 ? 0.5 : index / (count - 1)),
    // SVG counts downwards, hence the `1 -`. With four steps of 5 the value 20 lies at 10, the
    // value 5 at 10 + 204 * 0.75 = 163 and zero at 214.
    y: (value: number) => TOP + PLOT_HEIGHT * (1 - value / (steps * step)),
    // The reverse of `x`, rounded to the nearest point. In the chart 412 wide with five points,
    // 200 gives 164 / 364 * 4 = 1.8 and so index 2. Clamping lets the margins count as the first
    // or last point.
    indexAt: (x: number) => Math.min(count - 1, Math.max(0, Math.round(((x - LEFT) / width) * (count - 1)))),
  };
}

type Scale = ReturnType<typeof scaleOf>;

/** Where two lines are equally near, neither is meant. */
function lineAt(lines: readonly Line[], scale: Scale, index: number, y: number): string | null {
  // Compares vertical distances at the one chosen index, not distances to the slanted segments
  // between points.
  const [nearest, next] = lines
    .map(({ key, values }) => ({ key, distance: Math.abs(scale.y(values[index]!) - y) }))
    .sort((one, other) => one.distance - other.distance);
  // Distances of 6 and 9 pick the nearer line, 6 and 6 pick none, and exactly 14 is already too
  // far. With a single line `next` is undefined and cannot tie.
  return nearest && nearest.distance < REACH && nearest.distance !== next?.distance ? nearest.key : null;
}

/** Null for a key that is not the chart's. The first key of all goes to the newest point. */
function indexAfterKey(key: string, index: number | null, last: number): number | null {
  const from = index ?? last;
  const targets: Record<string, number> = { ArrowLeft: from - 1, ArrowRight: from + 1, Home: 0, End: last };
  const target = targets[key];
  if (target === undefined) return null;
  // While nothing is chosen even Home leads to the last point. Afterwards the ends hold:
  // ArrowRight at the last index stays there instead of wrapping round.
  return index === null ? last : Math.min(last, Math.max(0, target));
}

/** Figures over time. The legend gives their sums, or their values at the point that the pointer or the keys chose. */
export function LineChart({ title, series, points }: LineChartProps) {
  const [area, width] = useElementWidth();
  const [hovered, setHovered] = useState<number | null>(null);
  const [highlighted, setHighlighted] = useState<string | null>(null);
  // The values are laid out in the order of `points`, so one index serves all lines. A point
  // without a value for a line counts as 0, in the curve as well as in the sum.
  const lines = series.map((line) => ({
    ...line,
    values: points.map(({ values }) => values[line.key] ?? 0),
  }));
  const scale = scaleOf(lines, points.length, width);

  // Measures from `currentTarget`, the area with the handler, because the event may start on a
  // circle or a line inside the SVG.
  function point({ clientX, clientY, currentTarget }: MouseEvent): void {
    const box = currentTarget.getBoundingClientRect();
    const index = scale.indexAt(clientX - box.left);
    setHovered(index);
    setHighlighted(lineAt(lines, scale, index, clientY - box.top));
  }

  // The default action is stopped for handled keys alone, so Home and End do not scroll the page
  // while Tab still moves the focus.
  function step(event: KeyboardEvent): void {
    const index = indexAfterKey(event.key, hovered, points.length - 1);
    if (index === null) return;
    event.preventDefault();
    setHovered(index);
  }

  // Serves both the pointer leaving and the loss of focus, so either one returns the legend to the
  // sums, even if the other had chosen the point.
  function leave(): void {
    setHovered(null);
    setHighlighted(null);
  }

  return (
    <div className="line-chart">
      <div
        ref={area}
        role="application"
        aria-label={`${title}. ${uiTexts.report.lineHint}`}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the arrow keys walk along its points
        tabIndex={0}
        className="line-chart__area"
        onMouseMove={point}
        onMouseLeave={leave}
        onKeyDown={step}
        onBlur={leave}
      >
        <svg width="100%" height={LINE_CHART_HEIGHT} aria-hidden="true">
          <Axes scale={scale} points={points} />
          {hovered !== null && (
            <line
              className="line-chart__cursor"
              x1={scale.x(hovered)}
              x2={scale.x(hovered)}
              y1={TOP}
              y2={TOP + PLOT_HEIGHT}
            />
          )}
          {lines.map((line) => (
            <Curve key={line.key} line={line} scale={scale} hovered={hovered} highlighted={highlighted} />
          ))}
        </svg>
      </div>
      <div className="line-chart__legend">
        <div aria-live="polite" aria-atomic="true">
          <h3>{hovered === null ? uiTexts.report.total : points[hovered]?.label}</h3>
          <ul>
            {lines.map(({ key, label, color, values }) => (
              <li
                key={key}
                onMouseEnter={() => setHighlighted(key)}
                onMouseLeave={() => setHighlighted(null)}
              >
                <span className="line-chart__swatch" style={{ background: color }} />
                <span>{label}</span>
                <b>{hovered === null ? sum(values) : values[hovered]}</b>
              </li>
            ))}
          </ul>
        </div>
        <p className="small muted">{uiTexts.report.lineHint}</p>
      </div>
    </div>
  );
}

function Axes({ scale, points }: { scale: Scale; points: readonly ChartPoint[] }) {
  // Example: 30 points need 30 * 64 = 1920 pixels; with 364 at hand that is 5.3, rounded up to 6,
  // so indexes 0, 6, 12, 18 and 24 get labels. The minimum of 1 keeps the remainder below defined.
  const every = Math.max(1, Math.ceil((points.length * LINE_CHART_LABEL_WIDTH) / scale.width));
  return (
    <g className="line-chart__axes">
      {scale.grid.map((value) => (
        <g key={value}>
          <line x1={LEFT} x2={LEFT + scale.width} y1={scale.y(value)} y2={scale.y(value)} />
          <text x={LEFT - 8} y={scale.y(value) + 4} textAnchor="end">
            {value}
          </text>
        </g>
      ))}
      {points.map(
        ({ key, shortLabel }, index) =>
          index % every === 0 && (
            <text
              key={key}
              x={scale.x(index)}
              y={LINE_CHART_HEIGHT - 8}
              textAnchor={index === 0 ? 'start' : 'middle'}
            >
              {shortLabel}
            </text>
          ),
      )}
    </g>
  );
}

interface CurveProps {
  line: Line;
  scale: Scale;
  hovered: number | null;
  highlighted: string | null;
}

function Curve({ line: { key, color, values }, scale, hovered, highlighted }: CurveProps) {
  const places = values.map((value, index) => ({ index, x: scale.x(index), y: scale.y(value) }));
  // The original index travels with each place, because after filtering the position in `dots` no
  // longer tells which point it is. Above the limit and with nothing chosen there are no dots.
  const dots =
    places.length <= LINE_CHART_DOT_LIMIT ? places : places.filter(({ index }) => index === hovered);
  // With no line emphasised all stay at full strength; otherwise the others fade.
  const isDimmed = highlighted !== null && highlighted !== key;
  return (
    <g className="line-chart__curve" style={{ color, opacity: isDimmed ? LINE_CHART_DIM : 1 }}>
      <polyline
        points={places.map(({ x, y }) => `${x},${y}`).join(' ')}
        strokeWidth={highlighted === key ? 3 : 2}
      />
      {dots.map(({ index, x, y }) => (
        <circle key={index} cx={x} cy={y} r={index === hovered ? 5 : 3} />
      ))}
    </g>
  );
}
