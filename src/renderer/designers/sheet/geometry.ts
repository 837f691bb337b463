import { type CellRange, parseCell } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import { PIXELS_PER_POINT } from '@qor/core/units';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type CSSProperties, type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { keepUnchanged } from '../../client/keep-unchanged';
import type { Axis } from './grid';

export const HEADER_COLUMN_WIDTH = 32;
const MIN_ZOOM = 0.4;
/** Pixels left free beside a table that is shrunk to fit, for the borders at its edges. */
const FIT_MARGIN = 4;
/** A sheet of no more positions than this, as nearly every form is, is drawn whole. */
const MAX_WHOLE_SHEET = 2500;
/** Screen pixels around the view that are drawn ahead of a scroll. */
const NEAR_MARGIN = 80;
/** What is drawn follows the view in steps of so many pixels, for each step lays the table out anew. */
const NEAR_STEP = 16;
/** A row takes on and drops its cells so many at a time. */
const BRICK_COLUMNS = 4;

/** Measures now, and again whenever the element's size changes. Gives the function that stops it. */
function watchSize(element: RefObject<Element | null>, measure: () => void): () => void {
  measure();
  const observer = new ResizeObserver(measure);
  observer.observe(element.current!);
  return () => observer.disconnect();
}

/** A wide sheet shrinks to its container; a narrow one is never enlarged. */
export function useFitWidthZoom(tableWidth: number) {
  const containerRef = useRef<HTMLDivElement>(null);
  const [zoom, setZoom] = useState(1);
  useLayoutEffect(
    () =>
      watchSize(containerRef, () => {
        const room = containerRef.current?.clientWidth;
        if (room) setZoom(clamp((room - FIT_MARGIN) / tableWidth, MIN_ZOOM, 1));
      }),
    [tableWidth],
  );
  return { containerRef, zoom };
}

/** Where each line ends, in screen pixels from the table's corner. The header is line 0. */
export type LineEdges = Record<Axis, number[]>;

/** Read from the table, not added up: borders and zoom round sizes, and a frame must lie where the pointer hits. */
export function useLineEdges(sheet: SheetGrid, zoom: number) {
  const tableRef = useRef<HTMLTableElement>(null);
  const [edges, setEdges] = useState<LineEdges>({ row: [], column: [] });
  // biome-ignore lint/correctness/useExhaustiveDependencies: they are what the table was drawn from
  useLayoutEffect(
    () =>
      watchSize(tableRef, () => {
        const table = tableRef.current;
        if (!table) return;
        const { left, top } = table.getBoundingClientRect();
        const body = table.tBodies[0]!;
        // The headers stick while the sheet scrolls; the rows and the columns themselves don't.
        const bottoms = [...body.rows].map((row) => row.getBoundingClientRect().bottom - top);
        const lefts = [...table.rows[0]!.cells]
          .slice(1)
          .map((cell) => cell.getBoundingClientRect().left - left);
        const { top: firstTop, right: lastRight } = body.getBoundingClientRect();
        const measured = { row: [firstTop - top, ...bottoms], column: [...lefts, lastRight - left] };
        setEdges((before) => keepUnchanged(before, measured));
      }),
    [sheet, zoom],
  );
  return { tableRef, edges };
}

/** A range that reaches beyond the table ends with it. */
export function boxOf(edges: LineEdges, { from, to }: CellRange): CSSProperties {
  const edge = (axis: Axis, line: number) => edges[axis][Math.min(line, edges[axis].length - 1)] ?? 0;
  const [left, top] = [edge('column', from.column - 1), edge('row', from.row - 1)];
  return { left, top, width: edge('column', to.column) - left, height: edge('row', to.row) - top };
}

/** The first and the last line to draw. */
type LineSpan = readonly [first: number, last: number];

const ALL_LINES: LineSpan = [1, Number.POSITIVE_INFINITY];

/** The lines near a stretch of screen pixels; `scale` turns their sizes into such pixels. */
function linesNear(sizes: readonly number[], scale: number, scrolled: number, length: number): LineSpan {
  const start = Math.round(scrolled / NEAR_STEP) * NEAR_STEP;
  let [first, last, edge] = [1, 0, 0];
  for (const size of sizes) {
    if (edge > start + length + NEAR_MARGIN) break;
    edge += size * scale;
    last += 1;
    if (edge < start - NEAR_MARGIN) first += 1;
  }
  return [first, last];
}

/**
 * The columns widened to whole bricks, once for each way in which a row's bricks may be shifted. Like those of a
 * wall they are staggered from row to row, so that a scroll by one column changes only a few of the rows.
 */
function staggered([first, last]: LineSpan): LineSpan[] {
  return Array.from({ length: BRICK_COLUMNS }, (_, shift) => {
    const brickStart = (column: number) => column - ((column + shift) % BRICK_COLUMNS);
    return [brickStart(first), brickStart(last) + BRICK_COLUMNS - 1];
  });
}

/**
 * Gives for each row the columns to draw, or none. Of a large sheet only the cells near the view are drawn: a
 * browser takes a third of a second to paint 30,000.
 */
export function useNearColumns(
  containerRef: RefObject<HTMLElement | null>,
  { rows, columns }: SheetGrid,
  zoom: number,
): (row: number) => LineSpan | undefined {
  const isWhole = rows.length * columns.length <= MAX_WHOLE_SHEET;
  const [near, setNear] = useState<{ rows: LineSpan; columns: LineSpan[] }>({ rows: [0, 0], columns: [] });
  useLayoutEffect(() => {
    if (isWhole) return;
    const container = containerRef.current!;
    function measure(): void {
      const measured = {
        rows: linesNear(rows, zoom * PIXELS_PER_POINT, container.scrollTop, container.clientHeight),
        columns: staggered(linesNear(columns, zoom, container.scrollLeft, container.clientWidth)),
      };
      // Not a transition: each repeat of a held key would start it anew, and the view would stay blank.
      setNear((before) => keepUnchanged(before, measured));
    }
    const stopWatching = watchSize(containerRef, measure);
    container.addEventListener('scroll', measure);
    return () => {
      stopWatching();
      container.removeEventListener('scroll', measure);
    };
  }, [containerRef, isWhole, rows, columns, zoom]);
  if (isWhole) return () => ALL_LINES;
  return (row) =>
    row >= near.rows[0] && row <= near.rows[1] ? near.columns[row % BRICK_COLUMNS] : undefined;
}

/** A cell that isn't drawn yet is found where its row meets the header of its column. */
export function scrollToCell(table: HTMLTableElement, name: string): void {
  const nearest = { block: 'nearest', inline: 'nearest' } as const;
  const { row, column } = parseCell(name)!;
  const [down, across] = [table.rows[row], table.rows[0]!.cells[column]];
  const drawn = down?.querySelector(`[data-cell="${name}"]`);
  drawn?.scrollIntoView(nearest);
  if (drawn || !down || !across) return;

  const corner = table.getBoundingClientRect();
  const [{ top, height }, { left, width }] = [down.getBoundingClientRect(), across.getBoundingClientRect()];
  const marker = table.parentElement!.appendChild(document.createElement('div'));
  const place = { top: top - corner.top, left: left - corner.left, width, height };
  marker.style.position = 'absolute';
  for (const [side, pixels] of Object.entries(place)) marker.style.setProperty(side, `${pixels}px`);
  marker.scrollIntoView(nearest);
  marker.remove();
}
