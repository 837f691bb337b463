import type { CellAddress, CellRange } from '@qor/core/cells';
import type { LineStyle, SheetBorderKind } from '@qor/core/editing';

export type Side = 'top' | 'bottom' | 'left' | 'right';

export interface Line {
  style: LineStyle;
  /** Six hexadecimal digits; a line without it has the automatic colour. */
  color?: string;
}

/** The sides of a cell that change: they get a line or, where it is false, lose theirs. */
export type BorderSides = Partial<Record<Side, Line | false>>;

const SIDES: readonly Side[] = ['top', 'bottom', 'left', 'right'];

/** The kinds that draw lines of their own. What people know as a thick border is a line of the style "medium". */
const EDGE_LINES: Partial<Record<SheetBorderKind, Partial<Record<Side, LineStyle>>>> = {
  thickOutside: { top: 'medium', bottom: 'medium', left: 'medium', right: 'medium' },
  thickBottom: { bottom: 'medium' },
  doubleBottom: { bottom: 'double' },
  topThickBottom: { top: 'thin', bottom: 'medium' },
  topDoubleBottom: { top: 'thin', bottom: 'double' },
};

/** Which sides each other kind draws, on the edges of the range or inside it. */
const DRAWN: Partial<Record<SheetBorderKind, { edges?: readonly Side[]; inside?: readonly Side[] }>> = {
  all: { edges: SIDES, inside: SIDES },
  outside: { edges: SIDES },
  inside: { inside: SIDES },
  horizontal: { inside: ['top', 'bottom'] },
  vertical: { inside: ['left', 'right'] },
  topBottom: { edges: ['top', 'bottom'] },
  top: { edges: ['top'] },
  bottom: { edges: ['bottom'] },
  left: { edges: ['left'] },
  right: { edges: ['right'] },
};

function edgesOf({ from, to }: CellRange, { row, column }: CellAddress): Record<Side, boolean> {
  return {
    top: row === from.row,
    bottom: row === to.row,
    left: column === from.column,
    right: column === to.column,
  };
}

/** What a border around or within a range means for one of its cells. */
export function bordersOf(
  border: SheetBorderKind,
  range: CellRange,
  cell: CellAddress,
  chosen: Partial<Line> = {},
): BorderSides {
  const edges = edgesOf(range, cell);
  const line: Line = { style: 'thin', ...chosen };
  const sides: BorderSides = {};
  for (const side of SIDES) {
    const style = EDGE_LINES[border]?.[side];
    const drawn = DRAWN[border]?.[edges[side] ? 'edges' : 'inside'];
    if (border === 'none') sides[side] = false;
    else if (style && edges[side]) sides[side] = { ...line, style };
    else if (drawn?.includes(side)) sides[side] = line;
  }
  return sides;
}
