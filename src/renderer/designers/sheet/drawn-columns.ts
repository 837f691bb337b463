import { PIXELS_PER_POINT } from '@qor/core/units';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { watchSize } from './geometry';

/*
 * Of a large sheet only the cells near the view are drawn: a browser takes a third of a second to paint 30,000. Even
 * those are thousands, so what is drawn follows a scroll a few rows at a time, and no frame does more than its share
 * however far the view has jumped.
 */

/** A sheet of no more positions than this, as nearly every form is, is drawn whole. */
const MAX_WHOLE_SHEET = 2500;
/** Screen pixels around the view that are drawn ahead of a scroll. */
const NEAR_MARGIN = 80;
/** A row adds and removes its cells in bricks of so many columns. */
const BRICK_COLUMNS = 4;
/** The most cells that one frame adds, and the most that it drops. No row has as many. */
const CELLS_PER_FRAME = 220;

/** The first and the last line. */
export type LineSpan = readonly [first: number, last: number];

/** By row, the columns whose cells are drawn. A row that is far from the view has no entry. */
type DrawnColumns = ReadonlyMap<number, LineSpan>;

const ALL_LINES: LineSpan = [1, Number.POSITIVE_INFINITY];
const NO_LINES: LineSpan = [1, 0];

/** The lines near a stretch of screen pixels; `scale` turns their sizes into such pixels. */
function linesNear(sizes: readonly number[], scale: number, start: number, length: number): LineSpan {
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
 * The rows near the view from the middle outwards, each with its columns widened to whole bricks. Like those of a
 * wall they are staggered from row to row, so that a scroll by one column changes only a few of the rows.
 */
function nearColumns(view: Element, rows: readonly number[], columns: readonly number[], zoom: number) {
  const [top, bottom] = linesNear(rows, zoom * PIXELS_PER_POINT, view.scrollTop, view.clientHeight);
  const [left, right] = linesNear(columns, zoom, view.scrollLeft, view.clientWidth);
  const offCentre = (row: number) => Math.abs(2 * row - top - bottom);
  const near = Array.from({ length: bottom - top + 1 }, (_, index) => top + index);
  return new Map(
    near
      .sort((one, other) => offCentre(one) - offCentre(other))
      .map((row): [number, LineSpan] => {
        const brickStart = (column: number) => column - ((column + row) % BRICK_COLUMNS);
        const last = Math.min(brickStart(right) + BRICK_COLUMNS - 1, columns.length);
        return [row, [Math.max(1, brickStart(left)), last]];
      }),
  );
}

/** How many lines of one span the other lacks. */
function linesBeyond([first, last]: LineSpan = NO_LINES, [from, to]: LineSpan = NO_LINES): number {
  return last - first + 1 - Math.max(0, Math.min(last, to) - Math.max(first, from) + 1);
}

/** As many rows brought up to date as the limit allows; `drawn` itself when all of them are. */
function catchUp(drawn: DrawnColumns, wanted: DrawnColumns, limit: number): DrawnColumns {
  const next = new Map(drawn);
  let [added, dropped] = [0, 0];
  for (const row of new Set([...wanted.keys(), ...drawn.keys()])) {
    const [before, after] = [drawn.get(row), wanted.get(row)];
    const [adds, drops] = [linesBeyond(after, before), linesBeyond(before, after)];
    if (adds + drops === 0 || added + adds > limit || dropped + drops > limit) continue;
    added += adds;
    dropped += drops;
    if (after) next.set(row, after);
    else next.delete(row);
  }
  return added + dropped > 0 ? next : drawn;
}

/** Gives for each row the columns to draw in the element that scrolls, or none. */
export function useDrawnColumns(
  view: Element | null,
  { rows, columns }: SheetGrid,
  zoom: number,
): (row: number) => LineSpan | undefined {
  const isWhole = rows.length * columns.length <= MAX_WHOLE_SHEET;
  const [drawn, setDrawn] = useState<DrawnColumns>(new Map());
  const latest = useRef(drawn);

  useLayoutEffect(() => {
    if (isWhole || !view) return;
    let frame = 0;
    /** Answers whether there was anything to do. */
    function draw(limit: number): boolean {
      const before = latest.current;
      latest.current = catchUp(before, nearColumns(view!, rows, columns, zoom), limit);
      setDrawn(latest.current);
      return latest.current !== before;
    }
    function drawEachFrame(): void {
      cancelAnimationFrame(frame);
      // At once, so that the frame which shows a scroll also shows its cells.
      frame = requestAnimationFrame(() => flushSync(() => draw(CELLS_PER_FRAME)) && drawEachFrame());
    }
    const stopWatching = watchSize(view, () => draw(Number.POSITIVE_INFINITY));
    view.addEventListener('scroll', drawEachFrame);
    return () => {
      stopWatching();
      view.removeEventListener('scroll', drawEachFrame);
      cancelAnimationFrame(frame);
    };
  }, [view, isWhole, rows, columns, zoom]);

  return (row) => (isWhole ? ALL_LINES : drawn.get(row));
}
