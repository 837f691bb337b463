import type { CellAddress, CellRange } from '@qor/core/cells';
import type { Font } from '../../font-metrics';
import type { PageBudget } from '../../page-budget';
import { lineTextItems } from '../../page-items';
import type { PageRect, TextItem } from '../../page-model';
import {
  type LayoutLine,
  type LineAlignment,
  type LinePiece,
  layoutLines,
  splitPieces,
  type TextPiece,
  type TextRun,
} from '../../text-layout';
import { first, textOf } from '../../xml';
import type { CellStyle } from '../styles';
import { MAX_COLUMNS } from './plan';
import { type PrintedSheet, scaledFont } from './printed-sheet';

const PADDING_LEFT = 2.6;
const PADDING_RIGHT = 2.4;
const INDENT_POINTS = 6.75;
/** Of the lines of a cell that has several. */
export const LINE_PITCH = 1.09;
/** How far a text may pass its room before it is cut. */
const OVERFLOW_TOLERANCE = 2;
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

/** A sheet at the scale of its pages. */
export interface ScaledSheet extends PrintedSheet {
  scale: number;
  budget: PageBudget;
}

/** The text of a cell or merged range, and the room that it has on the page. */
interface CellText {
  range: CellRange;
  box: PageRect;
  style: CellStyle;
  text: string;
  font: Font;
  align: LineAlignment;
  wraps: boolean;
  /** The edges of the text area. */
  left: number;
  right: number;
}

function runsOf({ sheet, scale }: ScaledSheet, { range, text, font }: CellText): TextRun[] {
  const runs = sheet.runs(range.from);
  if (!runs.some(({ properties }) => properties)) return [{ text, font }];
  return runs.map((run) => ({
    text: run.text,
    font: run.properties ? scaledFont(sheet.workbook.styles.font(run.properties), scale) : font,
  }));
}

function wrappedLines(
  { metrics }: ScaledSheet,
  { left, right, font }: CellText,
  runs: TextRun[],
): LayoutLine[] {
  return layoutLines(runs, { width: Math.max(1, right - left), metrics, font });
}

function singleLine({ metrics }: ScaledSheet, runs: readonly TextRun[]): LayoutLine {
  const joined = runs.map((run) => ({ ...run, text: run.text.replace(/\r?\n/g, ' ') }));
  return layoutLines(joined, { width: Number.POSITIVE_INFINITY, metrics })[0]!;
}

/** The text area and the empty neighbours that a text of that width runs on into. */
function overflowRoom(scaled: ScaledSheet, { range, align, left, right }: CellText, width: number): number {
  const { sheet, columns, scale } = scaled;
  let room = right - left;
  if (range.from.column !== range.to.column) return room;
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
function cutLine({ metrics }: ScaledSheet, line: LayoutLine, room: number): LayoutLine {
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

function textLines(scaled: ScaledSheet, cell: CellText): LayoutLine[] {
  const runs = runsOf(scaled, cell);
  if (cell.wraps) return wrappedLines(scaled, cell, runs);
  const line = singleLine(scaled, runs);
  return [cutLine(scaled, line, overflowRoom(scaled, cell, line.used))];
}

/** The top of each line. The lines of a cell that is too low reach out of its box. */
function lineTops(lines: readonly LayoutLine[], { box, style: { vertical } }: CellText): number[] {
  const hasSeveral = lines.length > 1;
  const pitch = hasSeveral ? LINE_PITCH : 1;
  const free = box.height - lines.reduce((sum, { height }) => sum + height * pitch, 0);
  const isSpread = vertical === 'justify' || vertical === 'distributed';
  const gap = isSpread && hasSeveral ? Math.max(0, free) / (lines.length - 1) : 0;
  let y = box.y;
  if (vertical === 'center' || (isSpread && !hasSeveral)) y += free / 2;
  else if (vertical !== 'top' && !isSpread) y += free;
  return lines.map(({ height }) => {
    const top = y;
    y += height * pitch + gap;
    return top;
  });
}

function isInBox({ height }: LayoutLine, top: number, box: PageRect): boolean {
  const middle = top + height / 2;
  return middle > box.y && middle < box.y + box.height;
}

/** A number in the General format with fewer and fewer decimals. */
function* roundedForms({ sheet }: ScaledSheet, { range, style }: CellText): Generator<string> {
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
function numberLines(scaled: ScaledSheet, cell: CellText): LayoutLine[] {
  const { font } = cell;
  const room = cell.right - cell.left + OVERFLOW_TOLERANCE;
  const fits = (text: string) => scaled.metrics.width(text.trim(), font) <= room;
  const lineOf = (text: string) => [singleLine(scaled, [{ text, font }])];
  if (fits(cell.text)) return lineOf(cell.text);
  for (const text of roundedForms(scaled, cell)) if (fits(text)) return lineOf(text);
  const wrapped = cell.wraps && wrappedLines(scaled, cell, [{ text: cell.text, font }]);
  if (wrapped && showsWhole(wrapped, cell)) return wrapped;
  const count = Math.floor(room / scaled.metrics.width('#', font));
  return lineOf('#'.repeat(Math.min(Math.max(count, 1), cell.text.length)));
}

/** The text of a cell or merged range in its box: aligned, and wrapped or run on into empty neighbours and cut. */
export function cellTextItems(
  scaled: ScaledSheet,
  range: CellRange,
  box: PageRect,
  style: CellStyle,
): TextItem[] {
  const { sheet, scale } = scaled;
  const text = sheet.displayText(range.from);
  if (text === '' || !scaled.budget.spend(text.length)) return [];
  if (style.isRotated) scaled.warnings.add('rotation');

  const isNumber = !TEXT_TYPES.has(sheet.cell(range.from)!.attributes.t ?? '');
  const align =
    ALIGNMENTS.get(style.horizontal) ?? (isNumber && style.horizontal === 'general' ? 'right' : 'left');
  const indent = (style.indent || 0) * INDENT_POINTS;
  const cell: CellText = {
    range,
    box,
    style,
    text,
    font: scaledFont(style.font, scale),
    align,
    wraps: style.wrap || align === 'justify',
    left: box.x + (PADDING_LEFT + (align === 'left' ? indent : 0)) * scale,
    right: box.x + box.width - (PADDING_RIGHT + (align === 'right' ? indent : 0)) * scale,
  };

  const lines = isNumber ? numberLines(scaled, cell) : textLines(scaled, cell);
  const tops = lineTops(lines, cell);
  return lines.flatMap((line, index) => {
    const top = tops[index]!;
    if (lines.length > 1 && !isInBox(line, top, box)) return [];
    const endsParagraph = line.isBroken || index === lines.length - 1;
    const isRagged = style.horizontal === 'justify' && endsParagraph;
    return lineTextItems(line, cell.left, cell.right, top + line.ascent, isRagged ? 'left' : align);
  });
}
