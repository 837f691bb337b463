import { type CellRange, parseCell } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { keepUnchanged } from '../../client/keep-unchanged';
import type { Axis } from './grid';

export const HEADER_COLUMN_WIDTH = 32;
const MIN_ZOOM = 0.4;
/** Pixels left free beside a table that is shrunk to fit, for the borders at its edges. */
const FIT_MARGIN = 4;

/** Measures now, and again whenever the element's size changes. Gives the function that stops it. */
export function watchSize(element: Element, measure: () => void): () => void {
  measure();
  const observer = new ResizeObserver(measure);
  observer.observe(element);
  return () => observer.disconnect();
}

/** A wide sheet shrinks to its container; a narrow one is never enlarged. `container` is null until it was measured. */
export function useFitWidthZoom(tableWidth: number) {
  const containerRef = useRef<HTMLDivElement>(null);
  const [fitted, setFitted] = useState<{ container: Element | null; zoom: number }>({
    container: null,
    zoom: 1,
  });
  useLayoutEffect(() => {
    const container = containerRef.current!;
    return watchSize(container, () => {
      if (!container.clientWidth) return;
      const zoom = clamp((container.clientWidth - FIT_MARGIN) / tableWidth, MIN_ZOOM, 1);
      setFitted((before) => keepUnchanged(before, { container, zoom }));
    });
  }, [tableWidth]);
  return { containerRef, ...fitted };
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
      watchSize(tableRef.current!, () => {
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
