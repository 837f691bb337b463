import type { CellAddress, CellRange } from '@qor/core/cells';
import type { Font } from '../../font-metrics';
import { formatNumber, isDateCode } from '../../formula/format';
import { lineTextItems, roundPoints } from '../../page-items';
import type { PageRect, TextItem } from '../../page-model';
import {
  type LayoutLine,
  type LineAlignment,
  type LinePiece,
  layoutLines,
  placePieces,
  splitPieces,
  type TextPiece,
  type TextRun,
} from '../../text-layout';
import { first, textOf } from '../../xml';
import { storedValue } from '../calculation/stored-value';
import { numberFormatColor } from '../colors';
import { DEFAULT_FONT } from '../fonts';
import type { CellStyle } from '../styles';
import type { MeasuredCells } from './printed-sheet';

/** The last column that is printed. */
export const MAX_COLUMNS = 256;

const PADDING_LEFT = 2.6;
const PADDING_RIGHT = 2.4;
export const INDENT_POINTS = 6.75;
/** Of the lines of a cell that has several. */
export const LINE_PITCH = 1.09;
/** A line of the usual fonts is no taller than this many times their size. */
const LINE_OF_SIZE = 1.25;
/** How far a text may pass its room before it is cut. */
const OVERFLOW_TOLERANCE = 2;
/** A text that is this much too wide fitted with other fonts or another printer: it is set closer, not cut. */
const SQUEEZE_TOLERANCE = 1.05;
/** The least share of its size that a date shrinks to: "5/29/2014" needs less room than "29/05/2014". */
const MIN_DATE_SHARE = 0.85;
/** The most that a spreadsheet program keeps in a cell. */
const MAX_CHARACTERS = 32_767;
/** The most that the General format shows. */
const MAX_DECIMALS = 10;

/** The values of a cell's `t` that are not numbers or dates. */
const TEXT_TYPES = new Set(['s', 'inlineStr', 'str', 'e', 'b']);
const ALIGNMENTS: ReadonlyMap<string, LineAlignment> = new Map([
  ['center', 'center'],
  ['centerContinuous', 'center'],
  ['right', 'right'],
  ['justify', 'justify'],
  ['distributed', 'justify'],
]);

/** The rotations of a text that reads upwards, of one that reads downwards, and of letters under each other. */
const UPWARDS = 90;
const DOWNWARDS = 180;
const STACKED = 255;

interface ScaledCells extends MeasuredCells {
  scale: number;
}

/** The text of a cell or merged range, and the room that it has on the page. */
interface CellText {
  range: CellRange;
  box: PageRect;
  style: CellStyle;
  text: string;
  font: Font;
  align: LineAlignment;
  vertical: string;
  wraps: boolean;
  isNumber: boolean;
  /** The edges of the text area. */
  left: number;
  right: number;
}

/** The cells of one style share their font, as the items of their page then do. */
const scaledFonts = new WeakMap<Font, Font>();

export function scaledFont(font: Font, scale: number): Font {
  const size = (font.size > 0 && Number.isFinite(font.size) ? font.size : DEFAULT_FONT.size) * scale;
  if (scaledFonts.get(font)?.size !== size) scaledFonts.set(font, { ...font, size });
  return scaledFonts.get(font)!;
}

/** By the font of a style, the same one in the colours that number formats give. */
const coloredFonts = new WeakMap<Font, Map<string, Font>>();

function coloredFont(font: Font, color: string | null): Font {
  if (!color) return font;
  const known = coloredFonts.get(font) ?? new Map<string, Font>();
  if (!known.has(color)) coloredFonts.set(font, known.set(color, { ...font, color }));
  return known.get(color)!;
}

const isTurned = ({ rotation }: CellStyle) => rotation === UPWARDS || rotation === DOWNWARDS;

function runsOf({ sheet, scale }: ScaledCells, { range, text, font, style }: CellText): TextRun[] {
  const runs = sheet.runs(range.from);
  const isPlain = text.length === MAX_CHARACTERS || style.rotation === STACKED;
  if (isPlain || !runs.some(({ properties }) => properties)) return [{ text, font }];
  return runs.map((run) => ({
    text: run.text,
    font: run.properties ? scaledFont(sheet.workbook.styles.font(run.properties), scale) : font,
  }));
}

function wrappedLines(
  { metrics }: ScaledCells,
  { left, right, font }: CellText,
  runs: TextRun[],
): LayoutLine[] {
  return layoutLines(runs, { width: Math.max(1, right - left), metrics, font });
}

function singleLine({ metrics }: ScaledCells, runs: readonly TextRun[]): LayoutLine {
  const joined = runs.map((run) => ({ ...run, text: run.text.replace(/\r?\n/g, ' ') }));
  return layoutLines(joined, { width: Number.POSITIVE_INFINITY, metrics })[0]!;
}

/** The text area and the empty neighbours that a text of that width runs on into. */
function overflowRoom(
  scaled: ScaledCells,
  { range, box, style, align, left, right }: CellText,
  width: number,
): number {
  const { sheet, columns, scale } = scaled;
  let room = right - left;
  const isAlone = range.from.column === range.to.column && right <= box.x + box.width;
  if (!isAlone || isTurned(style)) return room;
  const isFree = (address: CellAddress) =>
    address.column >= 1 &&
    address.column <= MAX_COLUMNS &&
    sheet.anchor(address).column === address.column &&
    sheet.displayText(address) === '';
  const { row } = range.from;
  for (const step of align === 'center' ? [1, -1] : [align === 'right' ? -1 : 1]) {
    for (let column = range.from.column + step; room < width && isFree({ row, column }); column += step) {
      room += columns.sizeOf(column) * scale;
    }
  }
  return room;
}

/** How many of the pieces fit into the room, and what they leave of it. */
function takeFitting(pieces: readonly LinePiece[], room: number): { count: number; rest: number } {
  let count = 0;
  let rest = room;
  for (; count < pieces.length && pieces[count]!.width <= rest; count += 1) rest -= pieces[count]!.width;
  return { count, rest };
}

/** The line up to the last character that ends within the room. */
function cutLine({ metrics }: ScaledCells, line: LayoutLine, room: number): LayoutLine {
  const whole = takeFitting(line.pieces, room + OVERFLOW_TOLERANCE);
  const split = line.pieces[whole.count] as TextPiece | undefined;
  if (!split) return line;
  const characters = splitPieces([split], metrics) as TextPiece[];
  const { count, rest } = takeFitting(characters, whole.rest);
  const text = characters
    .slice(0, count)
    .map((character) => character.text)
    .join('');
  return {
    ...line,
    pieces: [...line.pieces.slice(0, whole.count), { ...split, text, width: whole.rest - rest }],
  };
}

function fitLine(scaled: ScaledCells, line: LayoutLine, room: number): LayoutLine {
  const share = (room + OVERFLOW_TOLERANCE) / line.used;
  if (share >= 1) return line;
  if (share * SQUEEZE_TOLERANCE < 1) return cutLine(scaled, line, room);
  return { ...line, pieces: line.pieces.map((piece) => ({ ...piece, width: piece.width * share })) };
}

function textLines(scaled: ScaledCells, cell: CellText): LayoutLine[] {
  const runs = runsOf(scaled, cell);
  if (cell.wraps) return wrappedLines(scaled, cell, runs);
  const line = singleLine(scaled, runs);
  return [fitLine(scaled, line, overflowRoom(scaled, cell, line.used))];
}

/** The share of its size at which the text of a cell fits on one line. */
function fittingShare(scaled: ScaledCells, cell: CellText): number {
  return Math.min(1, Math.max(1, cell.right - cell.left) / singleLine(scaled, runsOf(scaled, cell)).used);
}

function shrunkLine(scaled: ScaledCells, cell: CellText): LayoutLine {
  const runs = runsOf(scaled, cell);
  const share = fittingShare(scaled, cell);
  return singleLine(
    scaled,
    runs.map((run) => ({ ...run, font: scaledFont(run.font, share) })),
  );
}

const pitchOf = (lines: readonly LayoutLine[]) => (lines.length > 1 ? LINE_PITCH : 1);

const heightOfLines = (lines: readonly LayoutLine[]) =>
  lines.reduce((sum, { height }) => sum + height, 0) * pitchOf(lines);

/** The top of each line. The lines of a cell that is too low reach out of its box. */
function lineTops(lines: readonly LayoutLine[], { box, vertical }: CellText): number[] {
  const hasSeveral = lines.length > 1;
  const free = box.height - heightOfLines(lines);
  const isSpread = vertical === 'justify' || vertical === 'distributed';
  const gap = isSpread && hasSeveral ? Math.max(0, free) / (lines.length - 1) : 0;
  let y = box.y;
  if (vertical === 'center' || (isSpread && !hasSeveral)) y += free / 2;
  else if (vertical !== 'top' && !isSpread) y += free;
  return lines.map(({ height }) => {
    const top = y;
    y += height * pitchOf(lines) + gap;
    return top;
  });
}

function isInBox({ height }: LayoutLine, top: number, box: PageRect): boolean {
  const middle = top + height / 2;
  return middle > box.y && middle < box.y + box.height;
}

/** A number in the General format with fewer and fewer decimals. */
function* roundedForms({ sheet }: ScaledCells, { range, style }: CellText): Generator<string> {
  const value = Number(textOf(first(sheet.cell(range.from), 'v')));
  if (style.numberFormat !== 'General' || !Number.isFinite(value)) return;
  for (let decimals = MAX_DECIMALS; decimals >= 0; decimals -= 1)
    yield String(Number(value.toFixed(decimals)));
}

/** Whether a wrapped number or date shows whole, broken only between its words ("ngày 2 tháng 9 năm 2025"). */
function showsWhole(lines: readonly LayoutLine[], cell: CellText): boolean {
  const tops = lineTops(lines, cell);
  const endsWord = (line: LayoutLine) => (line.pieces.at(-1) as TextPiece | undefined)?.text.startsWith(' ');
  return (
    lines.slice(0, -1).every(endsWord) && lines.every((line, index) => isInBox(line, tops[index]!, cell.box))
  );
}

/** A number that lost digits would read as another number: where it doesn't fit, it gives way to "#" signs. */
function numberLines(scaled: ScaledCells, cell: CellText): LayoutLine[] {
  const { font } = cell;
  const room = cell.right - cell.left + OVERFLOW_TOLERANCE;
  const fits = (text: string) => scaled.metrics.width(text.trim(), font) <= room;
  const lineOf = (text: string) => [singleLine(scaled, [{ text, font }])];
  if (fits(cell.text)) return lineOf(cell.text);
  for (const text of roundedForms(scaled, cell)) if (fits(text)) return lineOf(text);
  const wrapped = cell.wraps && wrappedLines(scaled, cell, [{ text: cell.text, font }]);
  if (wrapped && showsWhole(wrapped, cell)) return wrapped;
  if (isDateCode(cell.style.numberFormat) && fittingShare(scaled, cell) >= MIN_DATE_SHARE)
    return [shrunkLine(scaled, cell)];
  const count = Math.floor(room / scaled.metrics.width('#', font));
  return lineOf('#'.repeat(Math.min(Math.max(count, 1), cell.text.length)));
}

/** "Center Across Selection": the width of the empty cells to the right that the text is centred over too. */
function centeredAcross({ sheet, columns, format, scale }: ScaledCells, { from, to }: CellRange): number {
  const isAcross = (column: number) =>
    format(sheet.styleIndex({ row: from.row, column })).horizontal === 'centerContinuous';
  if (!isAcross(from.column)) return 0;
  let last = to.column;
  while (last < MAX_COLUMNS && isAcross(last + 1) && !sheet.hasContent({ row: from.row, column: last + 1 }))
    last += 1;
  return columns.span(to.column + 1, last) * scale;
}

/** As the sheet shows it, but for the zeros that it hides and the number formats that its rules give. */
function shownText(
  { sheet, format, hidesZeros }: MeasuredCells,
  address: CellAddress,
  { numberFormat, rotation }: CellStyle,
): string {
  const isReformatted = numberFormat !== format(sheet.styleIndex(address)).numberFormat;
  const value = hidesZeros || isReformatted ? storedValue(sheet, address) : null;
  if (hidesZeros && value === 0) return '';
  const { uses1904 } = sheet.workbook;
  const text =
    isReformatted && typeof value === 'number'
      ? formatNumber(value, numberFormat, { uses1904 })
      : sheet.displayText(address);
  const shown = text.slice(0, MAX_CHARACTERS);
  return rotation === STACKED ? [...shown.normalize('NFC')].join('\n') : shown;
}

/** A text along the height of its cell is laid out as if it lay flat, from the corner at which it begins. */
function laidFlat(cell: CellText, scale: number): CellText {
  const { box, style } = cell;
  const isUpwards = style.rotation === UPWARDS;
  const isAtEnd = (style.vertical === 'top') === isUpwards;
  const isAtTop = style.horizontal === (isUpwards ? 'left' : 'right');
  return {
    ...cell,
    box: { x: 0, y: 0, width: box.height, height: box.width },
    align: style.vertical === 'center' ? 'center' : isAtEnd ? 'right' : 'left',
    vertical: cell.align === 'center' ? 'center' : isAtTop ? 'top' : 'bottom',
    left: PADDING_LEFT * scale,
    right: box.height - PADDING_RIGHT * scale,
  };
}

/** Puts a piece of a text that was laid flat at its place in the cell. */
function turned(item: TextItem, { rotation }: CellStyle, { x, y, width, height }: PageRect): TextItem {
  const isUpwards = rotation === UPWARDS;
  const start = {
    x: roundPoints(isUpwards ? x + item.y : x + width - item.y),
    y: roundPoints(isUpwards ? y + height - item.x : y + item.x),
  };
  return { ...item, ...start, turn: { ...start, angle: isUpwards ? -90 : 90 } };
}

/** Null when the range shows nothing. */
function readText(scaled: ScaledCells, range: CellRange, box: PageRect): CellText | null {
  const { sheet, scale } = scaled;
  const node = sheet.cell(range.from);
  if (!node || node.children.length === 0) return null;
  const style = scaled.styleOf(range.from);
  const text = shownText(scaled, range.from, style);
  if (text === '' || !scaled.budget.spendOnCharacters(text.length)) return null;
  const isStacked = style.rotation === STACKED;
  const isNumber = !isStacked && !TEXT_TYPES.has(node.attributes.t ?? '');
  const plainAlign = isStacked ? 'center' : isNumber ? 'right' : 'left';
  const align = ALIGNMENTS.get(style.horizontal) ?? (style.horizontal === 'general' ? plainAlign : 'left');
  // The colour of a number format counts more than those of the cell and of its rules.
  const color = numberFormatColor(storedValue(sheet, range.from), style.numberFormat);
  const indent = (style.indent || 0) * INDENT_POINTS;
  const cell = {
    range,
    box,
    style,
    text,
    font: scaledFont(coloredFont(style.font, color), scale),
    align,
    vertical: style.vertical,
    wraps: style.wrap || isStacked || align === 'justify',
    isNumber,
    left: box.x + (PADDING_LEFT + (align === 'left' ? indent : 0)) * scale,
    right:
      box.x +
      box.width +
      centeredAcross(scaled, range) -
      (PADDING_RIGHT + (align === 'right' ? indent : 0)) * scale,
  };
  return isTurned(style) ? laidFlat(cell, scale) : cell;
}

function linesOf(scaled: ScaledCells, cell: CellText): LayoutLine[] {
  if (cell.style.shrinks && !cell.wraps) return [shrunkLine(scaled, cell)];
  return cell.isNumber ? numberLines(scaled, cell) : textLines(scaled, cell);
}

/** The text of a cell or merged range in its box: aligned, and wrapped or run on into empty neighbours and cut. */
export function cellTextItems(scaled: ScaledCells, range: CellRange, box: PageRect): TextItem[] {
  const cell = readText(scaled, range, box);
  if (!cell) return [];
  const { style } = cell;
  if (style.rotation && !isTurned(style) && style.rotation !== STACKED) scaled.warnings.add('rotation');
  const lines = linesOf(scaled, cell);
  const tops = lineTops(lines, cell);
  const items = lines.flatMap((line, index) => {
    const top = tops[index]!;
    if (lines.length > 1 && !isInBox(line, top, cell.box)) return [];
    const endsParagraph = line.isBroken || index === lines.length - 1;
    const isRagged = style.horizontal === 'justify' && endsParagraph;
    return lineTextItems(line, cell.left, cell.right, top + line.ascent, isRagged ? 'left' : cell.align);
  });
  return isTurned(style) ? items.map((item) => turned(item, style, box)) : items;
}

const isAcross = ({ from, to }: CellRange) => from.column < to.column;

/** The text of a cell at full size, in sheet points. Ranges of several rows and hidden columns size nothing. */
function ownText(cells: MeasuredCells, address: CellAddress): CellText | null {
  const { sheet, columns } = cells;
  const range = sheet.range(address);
  const { from, to } = range;
  if (from.row !== to.row || from.column !== address.column || to.column > MAX_COLUMNS) return null;
  const box = { x: columns.start(from.column), y: 0, width: columns.span(from.column, to.column), height: 0 };
  return box.width > 0 ? readText({ ...cells, scale: 1, budget: cells.sizing }, range, box) : null;
}

/** The height, `least` or more, at which a row shows all lines of its cells. */
export function fittingHeight(cells: MeasuredCells, row: number, least: number): number {
  const { sheet, metrics } = cells;
  let height = least;
  for (const column of sheet.columnsIn(row)) {
    const { wrap, horizontal, font, rotation } = cells.format(sheet.styleIndex({ row, column }));
    const mayGrow =
      wrap || rotation || ALIGNMENTS.get(horizontal) === 'justify' || font.size > least / LINE_OF_SIZE;
    const cell = mayGrow && ownText(cells, { row, column });
    if (!cell) continue;
    const scaled = { ...cells, scale: 1 };
    if (isTurned(cell.style)) {
      height = Math.max(height, singleLine(scaled, runsOf(scaled, cell)).used + PADDING_LEFT + PADDING_RIGHT);
      continue;
    }
    // A title over several columns counts with one line, as in the program that opens the file.
    const isFitted = cell.wraps && !isAcross(cell.range) && !cell.isNumber;
    const lines = isFitted && textLines(scaled, cell);
    height = Math.max(height, lines ? heightOfLines(lines) : metrics.line(cell.font).height);
  }
  return height;
}

/** In sheet points, how far right the text of a cell reaches when nothing stops it; 0 for one that can't run on. */
export function overflowEdge(cells: MeasuredCells, address: CellAddress): number {
  const cell = ownText(cells, address);
  if (!cell || isAcross(cell.range) || cell.isNumber) return 0;
  if (cell.wraps || cell.style.shrinks || cell.align === 'right' || isTurned(cell.style)) return 0;
  const scaled = { ...cells, scale: 1 };
  const last = placePieces(singleLine(scaled, runsOf(scaled, cell)), cell.left, cell.right, cell.align).at(
    -1,
  );
  return last ? last.x + last.width - OVERFLOW_TOLERANCE : 0;
}
