import { columnName, parseCell } from '@qor/core/cells';
import { PIXELS_PER_POINT } from '@qor/core/units';
import { isDateCode } from '@qor/office/formula/format';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { CellStyle } from '@qor/office/xlsx/styles';
import { memo, type ReactNode, useMemo } from 'react';
import { keepUnchanged } from '../../client/keep-unchanged';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import {
  cellClass,
  fontCss,
  heightless,
  isNumeric,
  lookClass,
  textAlignOf,
  textBoxCss,
  textWidth,
  wrapsText,
} from './cell-css';
import { type LineSpan, useDrawnColumns } from './drawn-columns';
import {
  type Axis,
  blankCell,
  cellCovering,
  indexGridCells,
  isMerged,
  type PlaceMark,
  type PlaceMarks,
  styleOf,
} from './grid';

/** A cell with all that drawing it takes. Sizes are in pixels and include what it spans. */
interface DrawnCell {
  cell: GridCell;
  style: CellStyle;
  width: number;
  height: number;
}

/** What the grid's owner puts on the cells of one row, by cell name. */
type RowNotes = Record<string, { mark?: PlaceMark; override?: string }>;

function sumOf(sizes: readonly number[], first: number, count: number): number {
  let sum = 0;
  for (let line = first; line < first + count; line += 1) sum += sizes[line - 1] ?? 0;
  return sum;
}

/** The table cells of a row: none for a position that a merged cell covers. */
function layOutRow(sheet: SheetGrid, row: number): DrawnCell[] {
  const cells: DrawnCell[] = [];
  for (let column = 1; column <= sheet.columns.length; column += 1) {
    const cell = cellCovering(sheet, { row, column }) ?? blankCell({ row, column });
    if (cell.row !== row || cell.column !== column) continue;
    const width = sumOf(sheet.columns, column, cell.columnSpan);
    const height = sumOf(sheet.rows, row, cell.rowSpan) * PIXELS_PER_POINT;
    cells.push({ cell, style: styleOf(sheet, cell), width, height });
  }
  return cells;
}

const NO_CELLS: DrawnCell[] = [];

/** Lays a row out when it is first needed: near the view, or far from it for a merged cell that reaches down. */
function rowLayouts(sheet: SheetGrid): (row: number, isNear: boolean) => DrawnCell[] {
  const rows: DrawnCell[][] = [];
  for (const { row, rowSpan } of indexGridCells(sheet).merged) {
    if (rowSpan > 1) rows[row] ??= layOutRow(sheet, row);
  }
  return (row, isNear) => {
    if (isNear) rows[row] ??= layOutRow(sheet, row);
    return rows[row] ?? NO_CELLS;
  };
}

function notesByRow(marks: PlaceMarks, overrides: ReadonlyMap<string, string>): Map<number, RowNotes> {
  const rows = new Map<number, RowNotes>();
  for (const name of new Set([...marks.keys(), ...overrides.keys()])) {
    const row = parseCell(name)?.row;
    const note = { mark: marks.get(name), override: overrides.get(name) };
    if (row) rows.set(row, { ...rows.get(row), [name]: note });
  }
  return rows;
}

/** The selected lines are plain numbers, so that a step along one axis leaves the other's lines alone. */
interface LinesProps {
  sheet: SheetGrid;
  firstSelected?: number;
  lastSelected?: number;
  isResizable: boolean;
}

const isSelectedLine = ({ firstSelected = 0, lastSelected = 0 }: LinesProps, line: number) =>
  line >= firstSelected && line <= lastSelected;

export const SheetHead = memo(function SheetHead(props: LinesProps) {
  const { sheet, isResizable } = props;
  return (
    <thead>
      <tr>
        <td
          className="sheet-grid__header"
          title={isResizable ? uiTexts.sheet.selectAll : undefined}
          data-corner
        />
        {sheet.columns.map((_, index) => (
          <SheetHeaderCell
            // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its number
            key={index}
            axis="column"
            index={index + 1}
            isSelected={isSelectedLine(props, index + 1)}
            isResizable={isResizable}
          />
        ))}
      </tr>
    </thead>
  );
});

interface SheetBodyProps extends LinesProps {
  marks: PlaceMarks;
  overrides: ReadonlyMap<string, string>;
  /** The element that scrolls. */
  container: Element | null;
  zoom: number;
}

export const SheetBody = memo(function SheetBody(props: SheetBodyProps) {
  const { sheet, marks, overrides, container, zoom, isResizable } = props;
  const drawnColumnsOf = useDrawnColumns(container, sheet, zoom);
  const cellsOf = useMemo(() => rowLayouts(sheet), [sheet]);
  const notes = useMemo(() => notesByRow(marks, overrides), [marks, overrides]);
  return (
    <tbody>
      {sheet.rows.map((height, index) => {
        const row = index + 1;
        const near = drawnColumnsOf(row);
        return (
          <SheetRow
            key={row}
            row={row}
            height={height}
            cells={cellsOf(row, near !== undefined)}
            notes={notes.get(row)}
            near={near}
            isSelected={near !== undefined && isSelectedLine(props, row)}
            isResizable={isResizable}
          />
        );
      })}
    </tbody>
  );
});

interface SheetHeaderCellProps {
  axis: Axis;
  index: number;
  /** Of a row, in pixels. */
  height?: number;
  isSelected: boolean;
  isResizable: boolean;
}

const SheetHeaderCell = memo(function SheetHeaderCell({
  axis,
  index,
  height,
  isSelected,
  isResizable,
}: SheetHeaderCellProps) {
  const isRow = axis === 'row';
  return (
    <th
      scope={isRow ? 'row' : 'col'}
      className={classes('sheet-grid__header', isSelected && 'sheet-grid__header--selected')}
      data-axis={axis}
      data-index={index}
    >
      <div className="sheet-grid__label" style={height === undefined ? undefined : heightless(height)}>
        {isRow ? index : columnName(index)}
      </div>
      {isResizable && (
        <div
          className="sheet-grid__resize"
          title={isRow ? uiTexts.sheet.resizeRow : uiTexts.sheet.resizeColumn}
          data-resize
        />
      )}
    </th>
  );
});

interface RowCellsProps {
  cells: readonly DrawnCell[];
  notes: RowNotes | undefined;
  /** The columns whose cells are drawn; none in a row that is far from the view. */
  near: LineSpan | undefined;
}

interface SheetRowProps extends RowCellsProps {
  row: number;
  /** In points. */
  height: number;
  isSelected: boolean;
  isResizable: boolean;
}

/** Every row is there, and as high as it should be, so the table has its full size however little of it is drawn. */
const SheetRow = memo(function SheetRow({ row, height, cells, notes, near, ...header }: SheetRowProps) {
  const pixels = height * PIXELS_PER_POINT;
  return (
    <tr style={{ height: pixels }}>
      {near ? <SheetHeaderCell axis="row" index={row} height={pixels} {...header} /> : <td />}
      <RowCells cells={cells} notes={notes} near={near} />
    </tr>
  );
});

/** An edit brings the whole sheet anew: only the rows that it changed are drawn again. */
const RowCells = memo(
  function RowCells({ cells, notes, near }: RowCellsProps) {
    const isRowNear = near !== undefined;
    // React passes over the elements that it has seen before, which makes a sideways scroll cheap.
    const elements = useMemo(() => cellElements(cells, notes, isRowNear), [cells, notes, isRowNear]);
    const drawn: ReactNode[] = [];
    // Neighbours that aren't drawn share one empty table cell. Those at the row's end need none.
    let gap: { column: number; span: number } | undefined;
    for (const { cell, element, reachesOut } of elements) {
      const { column, columnSpan } = cell;
      const isDrawn = reachesOut || (near && column <= near[1] && column + columnSpan > near[0]);
      if (gap && (isDrawn || gap.column + gap.span !== column)) {
        drawn.push(<td key={-gap.column} colSpan={gap.span} />);
        gap = undefined;
      }
      if (isDrawn) drawn.push(element);
      else if (gap) gap.span += columnSpan;
      else gap = { column, span: columnSpan };
    }
    return drawn;
  },
  (before, after) => keepUnchanged(before, after) === before,
);

function cellElements(cells: readonly DrawnCell[], notes: RowNotes | undefined, isRowNear: boolean) {
  const texts = cells.map(({ cell }) => notes?.[cell.ref]?.override ?? cell.text);
  return cells.map((drawn, index) => {
    const { cell } = drawn;
    const spill =
      isRowNear && texts[index] && !surelyFits(texts[index], drawn) ? spillOf(cells, texts, index) : NO_SPILL;
    // What reaches into other rows or over its neighbours may show although it starts far from the view.
    const reachesOut = cell.rowSpan > 1 || spill.left + spill.right > 0;
    const element = (isRowNear || reachesOut) && (
      <SheetCell key={cell.column} drawn={drawn} {...notes?.[cell.ref]} {...spill} />
    );
    return { cell, element, reachesOut };
  });
}

/** Pixels beyond a cell's own edges. */
interface Spill {
  left: number;
  right: number;
}

const NO_SPILL: Spill = { left: 0, right: 0 };

/** A text on one line runs on over empty neighbours, as in a spreadsheet; the titles of most forms rely on it. */
function spillOf(cells: readonly DrawnCell[], texts: readonly string[], index: number): Spill {
  const { cell, style } = cells[index]!;
  if (wrapsText(style) || isMerged(cell) || isNumeric(cell)) return NO_SPILL;

  function freeWidth(step: 1 | -1): number {
    let width = 0;
    for (let distance = step; texts[index + distance] === ''; distance += step) {
      const next = cells[index + distance]!;
      if (isMerged(next.cell) || next.cell.column !== cell.column + distance) break;
      width += next.width;
    }
    return width;
  }

  const align = textAlignOf(cell, style);
  if (align === 'right') return { left: freeWidth(-1), right: 0 };
  if (align !== 'center') return { left: 0, right: freeWidth(1) };
  const each = Math.min(freeWidth(-1), freeWidth(1));
  return { left: each, right: each };
}

/** No letter is much wider than this share of its font's size. */
const WIDE_LETTER = 0.75;
/** As the style sheet has it. */
const LINE_HEIGHT = 1.15;
/** The most pixels of a row's height that its borders take. */
const BORDER_ROOM = 3;

/** Most texts are plainly too short to leave their cell or to make its row higher, and so need no box of their own. */
function surelyFits(text: string, { cell, style: { font }, width, height }: DrawnCell): boolean {
  const size = font.size * PIXELS_PER_POINT;
  const isOneLine = !cell.runs && !text.includes('\n') && text.length * size * WIDE_LETTER <= width;
  return isOneLine && size * LINE_HEIGHT + BORDER_ROOM <= height;
}

/** What the style sheet keeps free beside a text, less a pixel by which the drawn line may differ. */
const SIDE_ROOM = 3;
const MAX_DECIMALS = 9;

/** A number that lost its first digits would read as another one: where it doesn't fit, "#" signs stand for it. */
function wholeNumber({ cell, style: { font, numberFormat, shrinks }, width }: DrawnCell): string {
  const { text } = cell;
  const fits = (shown: string) => textWidth(shown, font) <= width - SIDE_ROOM;
  if (!isNumeric(cell) || shrinks || isDateCode(numberFormat) || fits(text)) return text;
  const isRounded = numberFormat === 'General' && Number.isFinite(Number(text));
  for (let decimals = isRounded ? MAX_DECIMALS : -1; decimals >= 0; decimals -= 1) {
    const rounded = String(Number(Number(text).toFixed(decimals)));
    if (fits(rounded)) return rounded;
  }
  return '#'.repeat(Math.max(1, Math.floor((width - SIDE_ROOM) / textWidth('#', font))));
}

interface SheetCellProps extends Spill {
  drawn: DrawnCell;
  mark?: PlaceMark;
  override?: string;
}

function SheetCell({ drawn, mark, override, left, right }: SheetCellProps) {
  const { cell, style, width, height } = drawn;
  const full = width > 0 && height > 0 ? (override ?? cell.text) : '';
  const runs = override === undefined ? cell.runs : undefined;
  const isBoxed = full !== '' && !surelyFits(full, drawn);
  const text = isBoxed && override === undefined ? wholeNumber(drawn) : full;
  return (
    <td
      data-cell={cell.ref}
      rowSpan={cell.rowSpan > 1 ? cell.rowSpan : undefined}
      colSpan={cell.columnSpan > 1 ? cell.columnSpan : undefined}
      className={classes(
        cellClass(cell, style, runs !== undefined),
        text && !isBoxed && 'sheet-grid__line',
        mark && 'sheet-grid__marked',
      )}
      title={mark?.label}
      aria-current={mark?.isActive || undefined}
    >
      {!isBoxed ? (
        text
      ) : (
        <div
          className={classes('sheet-grid__text', lookClass(textBoxCss(cell, style, height)))}
          style={left + right > 0 ? { marginLeft: -left, marginRight: -right } : undefined}
        >
          {runs ? <TextRuns runs={runs} style={style} /> : text}
        </div>
      )}
    </td>
  );
}

function TextRuns({ runs, style }: { runs: NonNullable<GridCell['runs']>; style: CellStyle }) {
  return (
    <div>
      {runs.map(({ text, font }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place only
        <span key={index} style={fontCss(font ?? style.font)}>
          {text}
        </span>
      ))}
    </div>
  );
}
