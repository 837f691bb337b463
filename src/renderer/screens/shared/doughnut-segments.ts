export interface DoughnutSegment {
  key: string;
  label: string;
  value: number;
  /** Any CSS colour. */
  color: string;
}

export interface DoughnutArc extends DoughnutSegment {
  length: number;
  /** Where it starts, from the top and clockwise. */
  offset: number;
}

/** The drawing is 120 units wide, and the ring reaches its edge. */
export const DOUGHNUT_RADIUS = 52.5;
export const DOUGHNUT_STROKE = 15;
export const DOUGHNUT_CIRCUMFERENCE = 2 * Math.PI * DOUGHNUT_RADIUS;

const GAP = 2;
/** However small its share, an arc can be seen. */
const MIN_LENGTH = 1;

export function doughnutSegments(segments: readonly DoughnutSegment[], total: number): DoughnutArc[] {
  const drawn = segments.filter(({ value }) => value > 0);
  const gap = drawn.length > 1 ? GAP : 0;
  let offset = 0;
  return drawn.map((segment) => {
    const share = (segment.value / total) * DOUGHNUT_CIRCUMFERENCE;
    const arc = { ...segment, length: Math.max(MIN_LENGTH, share - gap), offset };
    offset += share;
    return arc;
  });
}
