import { DEFAULT_LINE_POINTS, pointsAt } from '../drawingml/markup';
import type { TextStyles } from '../drawingml/paragraphs';
import type { TextBox } from '../drawingml/text-box';
import { type Theme, tinted } from '../drawingml/theme';
import type { PageBudget } from '../page-budget';
import { type Border, lineItem, rectItem } from '../page-items';
import type { PageItem, PageRect } from '../page-model';
import { attribute, element, elements, first, isYes, numberAttribute, type XmlElement } from '../xml';

const WHITE = 'FFFFFF';
/** The look that stands in for every table style: the accent, paler in the rows, with white lines between. */
const DEFAULT_ACCENT = '4472C4';
const BAND_TINT = 0.4;
const ROW_TINT = 0.2;
const STYLED_SIDE: Border = Object.freeze({ color: WHITE, points: DEFAULT_LINE_POINTS });

interface TableParts {
  theme: Theme;
  text: TextBox;
  /** Of text that stands in no placeholder. */
  styles: TextStyles;
}

/** What a table style gives the cells of one row. */
interface RowLook {
  fill: string;
  isHeader: boolean;
}

export function hasTableStyle(table: XmlElement): boolean {
  return first(table, 'tblPr', 'tableStyleId') !== undefined;
}

function rowLook(properties: XmlElement | undefined, row: number, theme: Theme): RowLook {
  const accent = theme.schemeColor('accent1') ?? DEFAULT_ACCENT;
  if (row === 0 && isYes(attribute(properties, 'firstRow'))) return { fill: accent, isHeader: true };
  const isBand = row % 2 === 1 && isYes(attribute(properties, 'bandRow'));
  return { fill: tinted(accent, isBand ? BAND_TINT : ROW_TINT).toLowerCase(), isHeader: false };
}

/** Where each column or row begins; behind the last one, where that ends. */
function edgesOf(start: number, nodes: readonly XmlElement[], size: 'w' | 'h'): (index: number) => number {
  const edges = [start];
  for (const node of nodes) edges.push(edges.at(-1)! + (pointsAt(node, size) ?? 0));
  return (index) => edges[Math.min(index, nodes.length)]!;
}

function sideItems(
  properties: XmlElement | undefined,
  box: PageRect,
  theme: Theme,
  isStyled: boolean,
): PageItem[] {
  const { x, y } = box;
  const right = x + box.width;
  const bottom = y + box.height;
  const sides = [
    ['lnL', x, y, x, bottom],
    ['lnR', right, y, right, bottom],
    ['lnT', x, y, right, y],
    ['lnB', x, bottom, right, bottom],
  ] as const;
  return sides.flatMap(([name, x1, y1, x2, y2]) => {
    const side = first(properties, name);
    if (!side) return isStyled ? lineItem(x1, y1, x2, y2, STYLED_SIDE) : [];
    const color = theme.fill(side);
    return color
      ? lineItem(x1, y1, x2, y2, { color, points: pointsAt(side, 'w') ?? DEFAULT_LINE_POINTS })
      : [];
  });
}

/** The fill, the sides and the text of a cell. */
function cellLayers(
  cell: XmlElement,
  box: PageRect,
  look: RowLook | null,
  { theme, text, styles }: TableParts,
) {
  const properties = first(cell, 'tcPr');
  const fill = first(properties, 'noFill') ? null : (theme.fill(properties) ?? look?.fill);
  const [lIns, rIns, tIns, bIns] = ['marL', 'marR', 'marT', 'marB'].map((name) =>
    attribute(properties, name),
  );
  return {
    fills: fill ? [rectItem(box.x, box.y, box.width, box.height, { fill })] : [],
    sides: sideItems(properties, box, theme, look !== null),
    texts: text.items(first(cell, 'txBody'), box, {
      ...styles,
      bodies: [element('bodyPr', { lIns, rIns, tIns, bIns })],
      vertical: attribute(properties, 'anchor'),
      ...(look?.isHeader && { strong: WHITE, isBold: true }),
    }),
  };
}

/**
 * An `a:tbl` from the corner of its frame. Rows keep the heights that they state, so a text may reach into the next
 * row: all fills come first, or they would hide it.
 */
export function tableItems(
  table: XmlElement,
  corner: PageRect,
  parts: TableParts,
  budget: PageBudget,
): PageItem[] {
  const rows = elements(table, 'tr');
  const left = edgesOf(corner.x, elements(first(table, 'tblGrid'), 'gridCol'), 'w');
  const top = edgesOf(corner.y, rows, 'h');
  const properties = first(table, 'tblPr');
  const isStyled = hasTableStyle(table);
  const cells = rows.flatMap((node, row) => {
    const look = isStyled ? rowLook(properties, row, parts.theme) : null;
    return elements(node, 'tc').flatMap((cell, column) => {
      if (isYes(attribute(cell, 'hMerge')) || isYes(attribute(cell, 'vMerge')) || !budget.spendOnShape())
        return [];
      const span = (name: string) => Math.max(1, Math.trunc(numberAttribute(cell, name) ?? 1));
      const [x, y] = [left(column), top(row)];
      const box = {
        x,
        y,
        width: left(column + span('gridSpan')) - x,
        height: top(row + span('rowSpan')) - y,
      };
      return cellLayers(cell, box, look, parts);
    });
  });
  return (['fills', 'sides', 'texts'] as const).flatMap((layer) =>
    cells.flatMap((cell): PageItem[] => cell[layer]),
  );
}
