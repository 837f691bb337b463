import type { FontMetrics } from '../../font-metrics';
import {
  isObject,
  type LayoutLine,
  type LayoutRun,
  type LineAlignment,
  type LineArea,
  type LinePiece,
  layoutLines,
  trimmedPieces,
} from '../../text-layout';
import type { WordParagraph } from '../reading/blocks';
import type { BoxRun, LaidLine, LayoutBox, LineBox } from './fragment';
import type { Layout } from './layout';

/** How far inside its cell's edges a printed worksheet keeps the text. */
export const PADDING_LEFT = 2.6;
export const PADDING_RIGHT = 1;
/** A justified line that leaves less room than this is full. */
const FULL_LINE_SLACK = 3;
/** A line that its spacing makes this much taller has its text at the top. */
const SPACED_LINE = 1.05;

/** Spaces that a justified worksheet cell does not widen, with their widths in ems. */
const FIXED_SPACES = [
  ['\u2003', 1],
  ['\u2002', 1 / 2],
  ['\u2005', 1 / 4],
  ['\u2006', 1 / 6],
  ['\u200a', 1 / 10],
] as const;
const INDENT_TOLERANCE = 0.02;
const MAX_INDENT_EMS = 500;
/** More than all pages hold. */
const MAX_LINES = 30_000;
/** Every word and every space is kept until the pages are drawn. */
const PIECE_WORK = 12;

/** Narrows a line that lies `y` below its paragraph's top between `x0` and `x1`, or moves it down. */
export type AreaFunction = (y: number, height: number, x0: number, x1: number) => LineArea;

/** Whether the lines of a paragraph get one box for all of them. */
export type BoxRule = (lines: readonly LayoutLine[]) => boolean;

/** Where runs are broken into lines. */
export interface TextRoom {
  x0: number;
  x1: number;
  y: number;
  align: LineAlignment;
  firstIndent?: number;
  area?: AreaFunction;
  /** A box for every line, whatever the layout's rule. */
  isExact?: boolean;
}

function lineHeight({ lineRule, line }: WordParagraph, natural: number): number {
  if (line === undefined) return natural;
  if (lineRule === 'exact') return line;
  return lineRule === 'atLeast' ? Math.max(natural, line) : natural * line;
}

/** A fixed or least spacing puts its extra room over the text, a multiple under it. */
function baselineOffset({ lineRule }: WordParagraph, { ascent, full, height }: LaidLine): number {
  return lineRule === 'exact' || lineRule === 'atLeast' ? ascent + full - height : ascent;
}

export function widthOf(runs: readonly LayoutRun[], metrics: FontMetrics): number {
  return runs.reduce((sum, run) => sum + (isObject(run) ? run.width : metrics.width(run.text, run.font)), 0);
}

/** Joins neighbours that share their font record. */
export function joinPieces(pieces: readonly (LayoutRun | LinePiece)[]): BoxRun[] {
  const runs: BoxRun[] = [];
  for (const piece of pieces) {
    if (isObject(piece) || piece.text === '') continue;
    const last = runs.at(-1);
    if (last?.font === piece.font) last.text += piece.text;
    else runs.push({ text: piece.text, font: piece.font });
  }
  return runs;
}

/** Fixed-width spaces that fill an indent. At size 0 they have no width, and would never fill it. */
function indentText(indent: number, size: number): string {
  if (size <= 0) return '';
  let ems = Math.min(indent / size, MAX_INDENT_EMS);
  let text = '';
  for (const [space, width] of FIXED_SPACES) {
    for (; ems >= width - INDENT_TOLERANCE; ems -= width) text += space;
  }
  return text;
}

export const isIndentRun = (run: BoxRun) => /^[\u2000-\u200a]+$/.test(run.text);

function lineBox(
  paragraph: WordParagraph,
  line: LaidLine,
  room: TextRoom,
  top: number,
  isLast: boolean,
): LineBox {
  const pieces = trimmedPieces(line);
  const runs = joinPieces(pieces);
  const textX0 = room.x0 + line.left + line.indent;
  const textX1 = room.x1 - line.right;
  const lineAlign = room.align === 'justify' && (isLast || line.isBroken) ? 'left' : room.align;
  let align: LineBox['align'] = lineAlign;
  if (lineAlign === 'justify') {
    const used = pieces.reduce((sum, { width }) => sum + width, 0);
    align = used > textX1 - textX0 - FULL_LINE_SLACK ? 'left' : 'distributed';
  }
  return {
    isSingle: true,
    x0: textX0 - PADDING_LEFT,
    x1: textX1 + PADDING_RIGHT,
    y0: top,
    y1: top + line.full,
    textX0,
    textX1,
    baseline: top + baselineOffset(paragraph, line),
    runs,
    font: runs[0]?.font ?? paragraph.markFont,
    lineAlign,
    align,
    isTop: line.full > line.height * SPACED_LINE,
    lines: [line],
    paragraph: paragraph.number,
    cell: undefined,
  };
}

export function heightOfLines(lines: readonly LaidLine[]): number {
  return lines.reduce((sum, { skip, full }) => sum + skip + full, 0);
}

function paragraphBox(
  paragraph: WordParagraph,
  runs: readonly LayoutRun[],
  lines: LaidLine[],
  { x0, x1, y, align, firstIndent = 0 }: TextRoom,
): LayoutBox {
  const font = runs[0]?.font ?? paragraph.markFont;
  const indent = firstIndent > 1 ? indentText(firstIndent, font.size) : '';
  const y1 = y + heightOfLines(lines);
  const last = lines.at(-1)!;
  return {
    isSingle: false,
    // A cell can't let its first line hang, and all of them have room where that one begins.
    x0: x0 + Math.min(firstIndent, 0) - PADDING_LEFT,
    x1: x1 + PADDING_RIGHT,
    y0: y,
    y1,
    visible: y1 - Math.max(0, last.full - last.height),
    runs: [...(indent ? [{ text: indent, font }] : []), ...joinPieces(runs)],
    font: paragraph.markFont,
    align,
    lines,
    paragraph: paragraph.number,
    cell: undefined,
  };
}

/** Breaks runs into lines with the spacing of their paragraph. There is always at least one box. */
export function textBoxes(
  layout: Layout,
  paragraph: WordParagraph,
  runs: readonly LayoutRun[],
  room: TextRoom,
): LayoutBox[] {
  const { x0, x1, y, align, firstIndent, area, isExact } = room;
  const fullHeight = (line: LayoutLine) => lineHeight(paragraph, line.height);
  const broken = layoutLines(runs, {
    width: x1 - x0,
    firstIndent,
    metrics: layout.metrics,
    font: paragraph.markFont,
    shrink: align === 'justify' ? layout.shrink : 0,
    area: area && ((top, height) => area(y + top, height, x0, x1)),
    fullHeight,
  });
  if (broken.length > MAX_LINES) layout.warnings.add('truncated');
  layout.budget.spendOnItems(broken.length);
  layout.budget.spend(PIECE_WORK * broken.reduce((count, { pieces }) => count + pieces.length, 0));
  const lines = broken
    .slice(0, MAX_LINES)
    .map((line): LaidLine => Object.assign(line, { full: fullHeight(line) }));
  if (!isExact && lines.length > 1 && layout.sharesBox(lines))
    return [paragraphBox(paragraph, runs, lines, room)];

  let top = y;
  return lines.map((line, index) => {
    const box = lineBox(paragraph, line, room, top + line.skip, index === lines.length - 1);
    top = box.y1;
    return box;
  });
}
