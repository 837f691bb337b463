import { lastCellOf } from '@qor/core/cells';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { cellCovering, isBlank, styleOf } from '../sheet/grid';

/* What a table calls the column of a cell, however its headings look. */

/** No number or letter of a line, no label that a value follows, no mark. */
export const isHeading = (text = '') =>
  /\p{L}{2}/u.test(text) && !/^\s*[IVX]+[.)]?\s*$|:(?!\d)|\{\{/.test(text);

/** Cells of a row that touch each other and hold something. */
interface Run {
  row: number;
  from: number;
  to: number;
  /** How many of them may name a column. */
  headings: number;
  hasBoldHeading: boolean;
}

export interface ColumnHeading {
  text: string;
  /** The row of headings, and the columns that have one. */
  run: Run;
}

function runAt(view: SheetGrid, row: number, column: number): Run {
  const cellOn = (place: number) => cellCovering(view, { row, column: place });
  const isFilled = (place: number) => !isBlank(cellOn(place)?.text);
  const run = { row, from: column, to: column };
  while (isFilled(run.from - 1)) run.from -= 1;
  while (isFilled(run.to + 1)) run.to += 1;
  const cells = new Set<GridCell | undefined>();
  for (let place = run.from; place <= run.to; place += 1) cells.add(cellOn(place));
  const headings = [...cells].filter((cell) => isHeading(cell?.text));
  const hasBoldHeading = headings.some((cell) => cell!.row === row && styleOf(view, cell).font.bold);
  return { ...run, headings: headings.length, hasBoldHeading };
}

const isFramed = (view: SheetGrid, cell: GridCell | undefined) =>
  Object.values(styleOf(view, cell).border ?? {}).some(Boolean);

/**
 * The row above a cell that has the most headings, and the upper one of two alike: the other is a line of the table. The
 * title of a group stands alone in its row. A row that is empty and not framed ends the table: the next words above it are
 * the headings, unless the cell lies below the table, as those do in which people sign.
 */
function headingRow(view: SheetGrid, { row, column }: GridCell): Run | undefined {
  let found: Run | undefined;
  let isApart = false;
  for (let above = row - 1; above > 0; above -= 1) {
    const cell = cellCovering(view, { row: above, column });
    if (!isBlank(cell?.text)) {
      const run = runAt(view, above, column);
      // Beside bold labels, what isn't bold is a value: "**Đại diện** Ông An".
      if (run.hasBoldHeading && !styleOf(view, cell).font.bold) continue;
      if (isApart) return run.headings > 1 && run.headings * 2 > run.to - run.from + 1 ? run : undefined;
      const isLike = found?.headings === run.headings && found.from === run.from && found.to === run.to;
      if (run.headings > (found?.headings ?? 1) || isLike) found = run;
    } else if (!isFramed(view, cell) && !view.cells.some((other) => other.row === above && other.text)) {
      if (found) return found;
      isApart = true;
    } else if (found) {
      // Below a place to write in, bold headings are those of the next places.
      const heading = cellCovering(view, { row: found.row, column });
      if (isHeading(heading?.text) && styleOf(view, heading).font.bold) return found;
    }
  }
  return found;
}

/** A heading alone: the nearest bold text above a line that has a number. */
function boldHeaderAbove(view: SheetGrid, { row, column }: GridCell): ColumnHeading | undefined {
  for (let above = row - 1; above > 0; above -= 1) {
    const cell = cellCovering(view, { row: above, column });
    if (cell && isHeading(cell.text) && styleOf(view, cell).font.bold)
      return {
        text: cell.text,
        run: { row: above, from: column, to: column, headings: 1, hasBoldHeading: true },
      };
  }
  return undefined;
}

/** The heading above a cell. Where one names several columns, it comes before that of the cell's own: "Điện (kWh), cũ". */
export function columnHeading(
  view: SheetGrid,
  cell: GridCell,
  isNumbered: boolean,
): ColumnHeading | undefined {
  const run = headingRow(view, cell);
  if (!run) return isNumbered ? boldHeaderAbove(view, cell) : undefined;
  const cellOn = (row: number, column = cell.column) => cellCovering(view, { row, column });
  const own = cellOn(run.row)!;
  const [above, below] = [cellOn(own.row - 1), cellOn(own.row + own.rowSpan)];

  /** Of two rows of headings, the upper one has some that have nothing below them: "STT". */
  const isPair = (upper: number) => {
    for (let column = Math.max(1, run.from - 1); column <= run.to; column += 1) {
      const [heading, lower] = [cellOn(upper, column), cellOn(upper + 1, column)];
      const isSole = heading === lower || isBlank(lower?.text);
      if (heading !== cellOn(upper) && isHeading(heading?.text) && isSole) return true;
    }
    return false;
  };
  const isWide = own.columnSpan > cell.columnSpan && below && below.row < cell.row && below.text.trim();
  const headings =
    isWide && isPair(own.row)
      ? [own, below]
      : above && isHeading(above.text) && isPair(own.row - 1)
        ? [above, own]
        : [own];
  return { text: headings.map(({ text }) => text.trim()).join(', '), run };
}

/** The nearest words above a cell, which tell who signs there: "Người nhận". */
export function captionAbove(view: SheetGrid, { row, column }: GridCell): string {
  const above = view.cells.findLast(
    (cell) =>
      cell.row < row &&
      cell.column <= column &&
      lastCellOf(cell).column >= column &&
      /^[^(]*[\p{L}\d]/u.test(cell.text),
  );
  return above && isHeading(above.text) ? above.text : '';
}
