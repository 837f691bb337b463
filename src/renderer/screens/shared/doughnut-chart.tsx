/*
 * Draws the shares of a whole as a ring with a legend. The values are first turned into lengths
 * and offsets along the circumference, then each arc is drawn as a full circle whose dash pattern
 * shows only its own stretch. Ring and legend share one hovered key, so pointing at either fades
 * the other segments and changes the text in the middle.
 */
import { useState } from 'react';
import { classes } from '../../ui/classes';
import './charts.css';

interface DoughnutSegment {
  key: string;
  label: string;
  value: number;
  /** Any CSS colour. */
  color: string;
}

interface DoughnutArc extends DoughnutSegment {
  length: number;
  /** Where it starts, from the top and clockwise. */
  offset: number;
}

/** The drawing is 120 units wide, and the ring reaches its edge. */
const DOUGHNUT_RADIUS = 52.5;
/**
 * Half of the stroke lies outside the radius: 52.5 + 7.5 = 60, half the width of the drawing.
 */
const DOUGHNUT_STROKE = 15;
export const DOUGHNUT_CIRCUMFERENCE = 2 * Math.PI * DOUGHNUT_RADIUS;

/**
 * In units of the drawing, taken off the end of each arc.
 */
const GAP = 2;
/** However small its share, an arc can be seen. */
const MIN_LENGTH = 1;

/**
 * The arcs fill the ring only if `total` is the sum of the values. For 3, 0 and 1 the first arc
 * starts at 0 and the last at three quarters, about 247.4; the zero gets none. If all values are
 * 0, nothing is left to divide by the total.
 */
export function doughnutSegments(segments: readonly DoughnutSegment[], total: number): DoughnutArc[] {
  const drawn = segments.filter(({ value }) => value > 0);
  // A single segment closes the ring without a gap.
  const gap = drawn.length > 1 ? GAP : 0;
  let offset = 0;
  return drawn.map((segment) => {
    const share = (segment.value / total) * DOUGHNUT_CIRCUMFERENCE;
    const arc = { ...segment, length: Math.max(MIN_LENGTH, share - gap), offset };
    // Moves on by the full share, not by the drawn length, so that neither gaps nor the minimum
    // length shift the arcs that follow.
    offset += share;
    return arc;
  });
}

const CENTER = 60;
const RING = { cx: CENTER, cy: CENTER, r: DOUGHNUT_RADIUS, strokeWidth: DOUGHNUT_STROKE };

interface DoughnutChartProps {
  segments: readonly DoughnutSegment[];
  /** Names what the total counts. */
  totalLabel: string;
}

/** The shares of a whole. The segment under the pointer tells its value in the middle. */
export function DoughnutChart({ segments, totalLabel }: DoughnutChartProps) {
  const [hoveredKey, setHoveredKey] = useState<string | null>(null);
  const total = segments.reduce((sum, { value }) => sum + value, 0);
  // With nothing hovered, the total and its label stand in the middle.
  const middle = segments.find(({ key }) => key === hoveredKey) ?? { value: total, label: totalLabel };
  // Spread on the arcs and on the legend rows alike, which keeps both in step. Nothing fades while
  // no key is hovered.
  const highlight = (key: string) => ({
    className: classes(
      'doughnut__part',
      hoveredKey !== null && hoveredKey !== key && 'doughnut__part--faded',
    ),
    onPointerEnter: () => setHoveredKey(key),
    onPointerLeave: () => setHoveredKey(null),
  });

  return (
    <div className="doughnut">
      <div className="doughnut__drawing">
        <svg
          viewBox="0 0 120 120"
          role="img"
          aria-label={segments.map(({ label, value }) => `${label}: ${value}`).join(', ')}
        >
          {total === 0 && <circle {...RING} className="doughnut__empty" />}
          {doughnutSegments(segments, total).map(({ key, color, length, offset }) => (
            <circle
              key={key}
              {...RING}
              {...highlight(key)}
              stroke={color}
              strokeDasharray={`${length} ${DOUGHNUT_CIRCUMFERENCE - length}`}
              strokeDashoffset={-offset}
            />
          ))}
        </svg>
        <p className="doughnut__middle">
          <b className="doughnut__value">{middle.value}</b>
          <span>{middle.label}</span>
        </p>
      </div>
      <ul className="doughnut__legend">
        {segments.map(({ key, label, value, color }) => (
          <li key={key} {...highlight(key)}>
            <span className="doughnut__dot" style={{ background: color }} />
            <span className="doughnut__label">{label}</span>
            <b>{value}</b>
            <span className="doughnut__share">{total === 0 ? 0 : Math.round((value / total) * 100)}%</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
