/*
 * Lays the interactive shapes over the drawn pages of a Word document and translates pointer
 * events on them. The selectable rectangles carry their paragraph number or cell key in data
 * attributes, which `targetOfEvent` reads back to tell what was hit. If no paragraph was hit, it
 * converts the pointer's position to page coordinates and looks for a paragraph near it. The
 * resize handles measure a drag in screen pixels but report the new size in points.
 */
import { lastCellOf } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import type { PageRect, TableCellPlace } from '@qor/office/page-model';
import { type MouseEvent, type PointerEvent, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { toQuarter } from '../ribbon/controls';
import {
  cellCovering,
  paragraphNear,
  paragraphOfTarget,
  touches,
  type WordSelection,
  type WordTarget,
  type WordView,
} from './selection';

/** All in points. */
const HANDLE_THICKNESS = 3;
const MIN_DRAG = 1;
const MIN_DRAGGED_SIZE = 8;
export const MAX_SIZE = 1500;

type Axis = 'row' | 'column';

/**
 * `targetOfEvent` splits this key again in the same order: "2:1:3" is table 2, row 1, column 3.
 */
const keyOf = ({ table, row, column }: TableCellPlace) => `${table}:${row}:${column}`;
const boxOf = ({ x, y, width, height }: PageRect) => ({ x, y, width, height });

/** What a mouse event in the column of pages means; null for one in the open editor or on the scroll bar. */
export function targetOfEvent(view: WordView, event: MouseEvent<HTMLElement>): WordTarget | null {
  const { currentTarget: region, clientX, clientY } = event;
  const under = event.target as Element;
  // `clientWidth` leaves out the vertical scroll bar, so an offset at or past it lies on the bar.
  // The offset counts from the region's own edge only when the region itself is the event's
  // target, hence the first condition.
  const isOnScrollBar = under === region && event.nativeEvent.offsetX >= region.clientWidth;
  if (isOnScrollBar || under instanceof HTMLTextAreaElement) return null;
  const marked = under.closest<SVGElement>('[data-paragraph], [data-cell]');
  if (marked?.dataset.paragraph) return { paragraph: Number(marked.dataset.paragraph) };
  const [table, row, column] = (marked?.dataset.cell ?? '').split(':').map(Number);
  const cell = cellCovering(view, table!, { row: row!, column: column! });

  const papers = [...region.querySelectorAll<SVGSVGElement>('svg.paper')];
  // The first page whose bottom is below the pointer is taken, so a press in the gap between two
  // pages counts for the lower one. Below the last page nothing is found, and the last page is
  // used.
  const found = papers.findIndex((paper) => clientY < paper.getBoundingClientRect().bottom);
  const page = found < 0 ? papers.length - 1 : found;
  // The inverse of the screen matrix takes scrolling and zoom out of the client position, leaving
  // the page's own units, in which `paragraphNear` compares.
  const place = new DOMPoint(clientX, clientY).matrixTransform(papers[page]!.getScreenCTM()!.inverse());
  return { cell, paragraph: paragraphNear(view, page, place, cell) };
}

interface PageOverlayProps {
  view: WordView;
  pageIndex: number;
}

/** What can be selected on a page. Later shapes take the pointer: inner tables over outer ones, paragraphs over both. */
export function WordTargetsOverlay({
  view,
  pageIndex,
  selection,
}: PageOverlayProps & { selection: WordSelection | null }) {
  // `filter` has already made a new array, so sorting it leaves the order of `view.cells` alone.
  const cells = (view.cells ?? [])
    .filter(({ page }) => page === pageIndex)
    .sort((one, other) => one.table - other.table);
  const targets = view.targets.filter(({ page, kind }) => page === pageIndex && kind === 'paragraph');
  return (
    <>
      {cells.map((cell, index) => (
        <rect
          // biome-ignore lint/suspicious/noArrayIndexKey: a cell can stand in two columns of one page
          key={index}
          {...boxOf(cell)}
          data-cell={keyOf(cell)}
          className={classes(
            'word-target',
            selection?.table === cell.table && touches(cell, selection) && 'word-target--selected',
          )}
        />
      ))}
      {targets.map((target) => {
        const number = paragraphOfTarget(target);
        // Inside a table the cells show the selection, so a paragraph is marked only when the
        // selection has no table.
        const isSelected = !selection?.table && selection?.paragraph === number;
        return (
          <g
            key={number}
            data-paragraph={number}
            className={classes('word-target', isSelected && 'word-target--selected')}
          >
            {target.rects.map((rect, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines have nothing else to go by
              <rect key={index} {...boxOf(rect)} />
            ))}
          </g>
        );
      })}
    </>
  );
}

interface ResizeHandleProps {
  cell: TableCellPlace;
  axis: Axis;
  /** Of the row or the column, in points. */
  size: number;
  onResize(size: number): void;
}

/** Lies on a cell's bottom or right edge and follows the pointer while it is dragged. */
function ResizeHandle({ cell: { x, y, width, height }, axis, size, onResize }: ResizeHandleProps) {
  // Null while nothing is dragged. `start` is in client pixels, `scale` is pixels per point, and
  // `distance` is in points.
  const [drag, setDrag] = useState<{ start: number; scale: number; distance: number } | null>(null);
  const along = (event: PointerEvent) => (axis === 'row' ? event.clientY : event.clientX);
  // Half the thickness is taken off to centre the strip on the edge: with a cell's bottom at 120
  // it reaches from 118.5 to 121.5, and a drag of 10 points moves it to 128.5.
  const shift = (drag?.distance ?? 0) - HANDLE_THICKNESS / 2;
  const box =
    axis === 'row'
      ? { x, y: y + height + shift, width, height: HANDLE_THICKNESS }
      : { x: x + width + shift, y, width: HANDLE_THICKNESS, height };

  function begin(event: PointerEvent<SVGRectElement>): void {
    if (event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    // The strip is only 3 points thick, so the pointer soon leaves it. Capture keeps the move and
    // release events coming here, and losing it clears the drag, also when no release arrives.
    event.currentTarget.setPointerCapture(event.pointerId);
    const page = event.currentTarget.ownerSVGElement!;
    setDrag({
      start: along(event),
      scale: page.getBoundingClientRect().width / page.viewBox.baseVal.width,
      distance: 0,
    });
  }

  function end(event: PointerEvent): void {
    // Measured anew from the release itself, not from the last move. At a scale of 1.5, 45 pixels
    // are 30 points, so a size of 50 becomes 80.
    const distance = drag ? (along(event) - drag.start) / drag.scale : 0;
    // A plain click or a slight tremble, less than a point either way, leaves the size untouched.
    if (Math.abs(distance) < MIN_DRAG) return;
    onResize(toQuarter(clamp(size + distance, MIN_DRAGGED_SIZE, MAX_SIZE)));
  }

  return (
    <rect
      {...box}
      className={`word-handle word-handle--${axis}`}
      onPointerDown={begin}
      onPointerMove={(event) =>
        drag && setDrag({ ...drag, distance: (along(event) - drag.start) / drag.scale })
      }
      onPointerUp={end}
      onLostPointerCapture={() => setDrag(null)}
    >
      <title>{axis === 'row' ? uiTexts.sheet.resizeRow : uiTexts.sheet.resizeColumn}</title>
    </rect>
  );
}

interface TableResizeHandlesProps extends PageOverlayProps {
  table: number;
  onResize(axis: Axis, index: number, size: number): void;
}

export function TableResizeHandles({ view, table, pageIndex, onResize }: TableResizeHandlesProps) {
  const widths = view.tables?.find(({ number }) => number === table)?.columns ?? [];
  const cells = (view.cells ?? []).filter((cell) => cell.table === table && cell.page === pageIndex);
  return cells.map((cell, index) => {
    // The right edge of a merged cell belongs to the last column it covers. A cell over columns 2
    // and 3 therefore resizes column 3, starting from `widths[2]`, as columns count from 1; its
    // own width would be that of both and serves only when no width is listed. Rows have no such
    // list, so a row handle appears only on cells of one row, where the cell's height can stand
    // for the row's.
    const { column } = lastCellOf(cell);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a cell can stand in two columns of one page
      <g key={index}>
        <ResizeHandle
          cell={cell}
          axis="column"
          size={widths[column - 1] ?? cell.width}
          onResize={(size) => onResize('column', column, size)}
        />
        {cell.rowSpan === 1 && (
          <ResizeHandle
            cell={cell}
            axis="row"
            size={cell.height}
            onResize={(size) => onResize('row', cell.row, size)}
          />
        )}
      </g>
    );
  });
}
