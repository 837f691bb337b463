import { lastCellOf } from '@qor/core/cells';
import { PIXELS_PER_POINT } from '@qor/core/units';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import {
  type ComponentProps,
  type CSSProperties,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  type SyntheticEvent,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import './sheet.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { toQuarter } from '../ribbon/controls';
import {
  boxOf,
  HEADER_COLUMN_WIDTH,
  type LineEdges,
  scrollToCell,
  useFitWidthZoom,
  useLineEdges,
} from './geometry';
import { type Axis, cellCovering, indexGridCells, type PlaceMarks } from './grid';
import { type CellSelection, cellInRange } from './selection';
import { SheetBody, SheetHead } from './sheet-rows';

/** The least that a drag leaves of a row, in points, or of a column, in pixels. */
const MIN_LINE_SIZE = 6;

const NO_MARKS = new Map<string, never>();

export interface HeaderHandlers {
  onSelect(axis: Axis, index: number, isMore: boolean): void;
  onSelectAll(): void;
  onResize(axis: Axis, index: number, size: number): void;
}

/** Any other property, `ref` too, goes to the container that scrolls. */
interface SheetGridViewProps extends Omit<ComponentProps<'div'>, 'onSelect' | 'children'> {
  sheet: SheetGrid;
  marks?: PlaceMarks;
  /** Texts shown instead of the cells' own, by cell name. */
  overrides?: ReadonlyMap<string, string>;
  selection?: CellSelection;
  /** The cells that were copied or cut. */
  clip?: CellSelection | null;
  isPainting?: boolean;
  /** Laid over the active cell. */
  editor?: ReactNode;
  /** Without them the headers are plain labels. */
  header?: HeaderHandlers;
  label?: string;
  /** On a wide window it stays in view while the page scrolls. */
  isFixed?: boolean;
  /** A click on a cell. */
  onPick?(name: string, event: MouseEvent): void;
  /** A press on a cell, and every cell that the pointer is then dragged over. */
  onSelect?(name: string, isMore: boolean): void;
}

export function cellRefOfEvent({ target }: SyntheticEvent): string | undefined {
  return (target as Element).closest<HTMLElement>('[data-cell]')?.dataset.cell;
}

/** Scrolls as little as it takes, once the frame is drawn. */
export function revealCell(container: HTMLElement | null, name: string): void {
  requestAnimationFrame(() => {
    const table = container?.querySelector('table');
    if (table) scrollToCell(table, name);
  });
}

/** A worksheet as a table that looks like it. It changes nothing: its owner hears of what the pointer does. */
export function SheetGridView({
  sheet,
  marks = NO_MARKS,
  overrides = NO_MARKS,
  selection,
  clip,
  isPainting = false,
  editor,
  header,
  label = uiTexts.template.preview,
  isFixed = true,
  onPick,
  onSelect,
  className,
  ref,
  ...rest
}: SheetGridViewProps) {
  const width = sheet.columns.reduce((sum, column) => sum + column, HEADER_COLUMN_WIDTH);
  const { containerRef, container, zoom } = useFitWidthZoom(width);
  useImperativeHandle(ref, () => containerRef.current!);
  const { tableRef, edges } = useLineEdges(sheet, zoom);
  const { hovered, handlers } = useGridPointer({ sheet, zoom, header, onPick, onSelect });
  const isResizable = header !== undefined;

  return (
    <div className={classes('sheet-grid', isFixed && 'sheet-grid--fixed', className)}>
      <div ref={containerRef} className="sheet-grid__scroll" tabIndex={-1} {...rest}>
        <div className="sheet-grid__paper" style={{ '--zoom': zoom } as CSSProperties}>
          <table
            ref={tableRef}
            aria-label={label}
            className={classes(
              'sheet-grid__table',
              sheet.showsGrid && 'sheet-grid__table--lines',
              onPick && 'sheet-grid__table--picking',
              isPainting && 'sheet-grid__table--painting',
            )}
            style={{ width, zoom }}
            {...handlers}
          >
            <ColumnWidths widths={sheet.columns} />
            <SheetHead
              {...{ sheet, isResizable }}
              firstSelected={selection?.from.column}
              lastSelected={selection?.to.column}
            />
            <SheetBody
              {...{ sheet, marks, overrides, container, zoom, isResizable }}
              firstSelected={selection?.from.row}
              lastSelected={selection?.to.row}
            />
          </table>
          {clip && <div className="sheet-grid__clip" style={boxOf(edges, clip)} />}
          {selection && <SelectionFrame sheet={sheet} edges={edges} selection={selection} editor={editor} />}
        </div>
      </div>
      <p className="sheet-grid__status">
        {hovered && <span>{uiTexts.template.hovered(hovered)}</span>}
        {sheet.hasPictures && <span>{uiTexts.template.noPictures}</span>}
        {sheet.isTruncated && <span>{uiTexts.template.truncated}</span>}
      </p>
    </div>
  );
}

function ColumnWidths({ widths }: { widths: readonly number[] }) {
  return useMemo(
    () => (
      <colgroup>
        {[HEADER_COLUMN_WIDTH, ...widths].map((width, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its number
          <col key={index} style={{ width }} />
        ))}
      </colgroup>
    ),
    [widths],
  );
}

interface SelectionFrameProps {
  sheet: SheetGrid;
  edges: LineEdges;
  selection: CellSelection;
  editor: ReactNode;
}

/** Drawn over the table, so that moving a selection draws no cell again, however many it holds. */
function SelectionFrame({ sheet, edges, selection, editor }: SelectionFrameProps) {
  const { from, to } = selection;
  const first = cellCovering(sheet, from);
  const active = first ? { from: first, to: lastCellOf(first) } : { from, to: from };
  const isOneCell = active.to.row >= to.row && active.to.column >= to.column;
  const cutMerges = indexGridCells(sheet).merged.filter((cell) => {
    const last = lastCellOf(cell);
    const isInside =
      cell.row >= from.row && cell.column >= from.column && last.row <= to.row && last.column <= to.column;
    return !isInside && cellInRange(selection, cell);
  });
  return (
    <>
      {cutMerges.map((cell) => (
        <div
          key={cell.ref}
          className="sheet-grid__tint"
          style={boxOf(edges, { from: cell, to: lastCellOf(cell) })}
        />
      ))}
      <div
        className={classes('sheet-grid__selection', !isOneCell && 'sheet-grid__tint')}
        style={boxOf(edges, selection)}
      />
      <div className="sheet-grid__active" style={boxOf(edges, active)}>
        {editor}
      </div>
    </>
  );
}

function headerOfEvent({ target }: SyntheticEvent): { axis: Axis; index: number } | undefined {
  const header = (target as Element).closest<HTMLElement>('[data-axis]');
  return header ? { axis: header.dataset.axis as Axis, index: Number(header.dataset.index) } : undefined;
}

const isOn = ({ target }: SyntheticEvent, selector: string) => (target as Element).matches(selector);

const pointerOn = (event: PointerEvent, axis: Axis) => (axis === 'row' ? event.clientY : event.clientX);

type GridPointerParts = Pick<SheetGridViewProps, 'sheet' | 'header' | 'onPick' | 'onSelect'> & {
  zoom: number;
};

/** The one set of handlers of the table: no cell and no header has its own. */
function useGridPointer({ sheet, zoom, header, onPick, onSelect }: GridPointerParts) {
  const [hovered, setHovered] = useState<string>();
  /** A button that went down anywhere else, on a scroll bar or in the editor, selects nothing. */
  const isDragging = useRef(false);
  const resizeStart = useRef<number>(undefined);

  function pressHeader(event: MouseEvent, { onSelect: selectLine, onSelectAll }: HeaderHandlers): void {
    event.preventDefault();
    const line = headerOfEvent(event);
    if (isOn(event, '[data-corner]')) onSelectAll();
    else if (line && !isOn(event, '[data-resize]')) selectLine(line.axis, line.index, event.shiftKey);
  }

  const handlers = {
    onClick(event: MouseEvent) {
      const name = cellRefOfEvent(event);
      if (name) onPick?.(name, event);
    },
    onMouseDown(event: MouseEvent) {
      if (event.button !== 0) return;
      const name = cellRefOfEvent(event);
      if (!name && header) pressHeader(event, header);
      if (!name || !onSelect) return;
      event.preventDefault();
      isDragging.current = true;
      const stop = () => {
        isDragging.current = false;
      };
      window.addEventListener('mouseup', stop, { once: true, capture: true });
      onSelect(name, event.shiftKey);
    },
    onMouseOver(event: MouseEvent) {
      const name = cellRefOfEvent(event);
      setHovered(name);
      // React would render this later, and a handler of "mouseup" would still find the selection before it.
      if (name && isDragging.current && event.buttons === 1) flushSync(() => onSelect?.(name, true));
    },
    onMouseLeave: () => setHovered(undefined),
    onPointerDown(event: PointerEvent) {
      resizeStart.current = undefined;
      if (event.button !== 0 || !isOn(event, '[data-resize]')) return;
      (event.target as Element).setPointerCapture(event.pointerId);
      resizeStart.current = pointerOn(event, headerOfEvent(event)!.axis);
    },
    onPointerUp(event: PointerEvent) {
      const [start, line] = [resizeStart.current, headerOfEvent(event)];
      resizeStart.current = undefined;
      if (start === undefined || !line) return;
      const { axis, index } = line;
      const before = (axis === 'row' ? sheet.rows : sheet.columns)[index - 1]!;
      const travel = (pointerOn(event, axis) - start) / zoom / (axis === 'row' ? PIXELS_PER_POINT : 1);
      const size = toQuarter(Math.max(MIN_LINE_SIZE, before + travel));
      if (travel !== 0 && Math.abs(size - before) >= 1) header?.onResize(axis, index, size);
    },
  };
  return { hovered, handlers };
}
