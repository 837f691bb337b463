import { PIXELS_PER_POINT } from '@qor/core/units';
import type { BorderLine } from '@qor/office/xlsx/borders';
import type { CellFont } from '@qor/office/xlsx/fonts';
import type { GridCell } from '@qor/office/xlsx/sheet-grid';
import type { CellStyle } from '@qor/office/xlsx/styles';
import type { CSSProperties } from 'react';

const THIN = '1px solid';

const GRID_BORDER_CSS = new Map([
  ['hair', '1px dotted'],
  ['dotted', '1px dotted'],
  ['dashed', '1px dashed'],
  ['dashDot', '1px dashed'],
  ['medium', '2px solid'],
  ['thick', '3px solid'],
  ['double', '3px double'],
]);

type TextAlign = 'left' | 'center' | 'right' | 'justify';

const GRID_TEXT_ALIGN = new Map<string, TextAlign>([
  ['center', 'center'],
  ['centerContinuous', 'center'],
  ['right', 'right'],
  ['justify', 'justify'],
  ['distributed', 'justify'],
]);

const AT_THE_TOP = { verticalAlign: 'top', justifyContent: 'flex-start', shareAbove: 0 };

const GRID_VERTICAL_ALIGN = new Map([
  ['center', { verticalAlign: 'middle', justifyContent: 'center', shareAbove: 0.5 }],
  ['bottom', { verticalAlign: 'bottom', justifyContent: 'flex-end', shareAbove: 1 }],
]);

const verticalOf = ({ vertical }: CellStyle) => GRID_VERTICAL_ALIGN.get(vertical) ?? AT_THE_TOP;

function borderCss(line: BorderLine | null | undefined): string | undefined {
  return line ? `${GRID_BORDER_CSS.get(line.style) ?? THIN} ${line.color}` : undefined;
}

/** The fill and the borders. A merged cell ends in the lines of its last cell, also where that has none. */
function cellBoxCss({ edge }: GridCell, { fill, border }: CellStyle): CSSProperties {
  const end = edge ?? border;
  return {
    backgroundColor: fill ?? undefined,
    // The grid lines are slow to paint, and hidden by a fill or by the cell's own lines in their place.
    boxShadow: fill || (end?.right && end.bottom) ? 'none' : undefined,
    borderTop: borderCss(border?.top),
    borderLeft: borderCss(border?.left),
    borderRight: borderCss(end?.right),
    borderBottom: borderCss(end?.bottom),
  };
}

export function fontCss({ name, size, bold, italic, underline, strike, color }: CellFont): CSSProperties {
  return {
    fontFamily: `"${name.replaceAll('"', '')}", serif`,
    fontSize: `${size * PIXELS_PER_POINT}px`,
    fontWeight: bold ? 700 : 400,
    fontStyle: italic ? 'italic' : 'normal',
    textDecoration:
      [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ') || undefined,
    color: color ?? '#000',
  };
}

const ruler = new OffscreenCanvas(1, 1).getContext('2d')!;

/** In pixels, in the font that the grid draws a cell's text in. */
export function textWidth(text: string, font: CellFont): number {
  const { fontStyle, fontWeight, fontSize, fontFamily } = fontCss(font);
  ruler.font = `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
  return ruler.measureText(text).width;
}

export const isNumeric = (cell: GridCell) => cell.isNumber && cell.text !== '';

export const wrapsText = ({ wrap, horizontal }: CellStyle) => wrap || horizontal === 'distributed';

export function textAlignOf(cell: GridCell, { horizontal }: CellStyle): TextAlign {
  return GRID_TEXT_ALIGN.get(horizontal) ?? (horizontal === 'general' && isNumeric(cell) ? 'right' : 'left');
}

/** For the cell itself. A text of one plain line needs nothing more. */
function cellTextCss(cell: GridCell, style: CellStyle): CSSProperties {
  return {
    ...fontCss(style.font),
    verticalAlign: verticalOf(style).verticalAlign,
    whiteSpace: wrapsText(style) ? 'pre-wrap' : 'pre',
    textAlign: textAlignOf(cell, style),
    textAlignLast: style.horizontal === 'distributed' ? 'justify' : undefined,
  };
}

/** A box of a given height that takes none from its row, so that no text can make a row higher than the file says. */
export const heightless = (height: number, shareAbove = 0): CSSProperties => ({
  height: `${height}px`,
  marginTop: `${-height * shareAbove}px`,
  marginBottom: `${-height * (1 - shareAbove)}px`,
});

/** For the box that fills a cell: a column of one item, so that a line too long leaves it on the proper side. */
export function textBoxCss(cell: GridCell, style: CellStyle, height: number): CSSProperties {
  const lineAlign = { left: 'start', center: 'center', right: 'end', justify: 'start' }[
    textAlignOf(cell, style)
  ];
  const { shareAbove, justifyContent } = verticalOf(style);
  const isOneLine = !wrapsText(style) && !cell.text.includes('\n');
  return {
    ...heightless(height, shareAbove),
    justifyContent,
    // On paper, too, a title keeps its accents in a row that is a little too low for it.
    overflowY: isOneLine ? 'visible' : undefined,
    alignItems: wrapsText(style) ? 'stretch' : lineAlign,
  };
}

const looks = new CSSStyleSheet();
const lookClasses = new Map<string, string>();
document.adoptedStyleSheets.push(looks);

/**
 * A class that gives an element of the grid a look; lengths need their unit. Thousands of cells have a handful of
 * looks, and setting twenty properties on each takes longer than all else that makes a cell.
 */
export function lookClass(look: CSSProperties): string {
  const key = JSON.stringify(look);
  let name = lookClasses.get(key);
  if (!name) {
    name = `look-${lookClasses.size}`;
    const rule = looks.cssRules[looks.insertRule(`.sheet-grid .${name} {}`)] as CSSStyleRule;
    // Property by property, for the name of a font comes from the file and must not end the rule.
    Object.assign(rule.style, JSON.parse(key));
    lookClasses.set(key, name);
  }
  return name;
}

/** Of each style, the class of its cells with a text and of those with a number. */
const plainClasses = new WeakMap<CellStyle, string[]>();

export function cellClass(cell: GridCell, style: CellStyle, showsRuns: boolean): string {
  const make = () =>
    lookClass({
      ...cellBoxCss(cell, style),
      ...cellTextCss(cell, style),
      ...(cell.color && { color: cell.color }),
      // A line under the cell's own font would be drawn through every run.
      ...(showsRuns && { textDecoration: undefined }),
    });
  if (cell.edge || cell.color || showsRuns) return make();
  const known = plainClasses.get(style) ?? [];
  const kind = Number(isNumeric(cell));
  known[kind] ??= make();
  plainClasses.set(style, known);
  return known[kind];
}
