import { markName } from '@qor/core/placeholders';
import { pressStarts, type TextRange } from '@qor/core/placement';
import type { FontMetrics } from '../font-metrics';
import type {
  FillTarget,
  PageRect,
  ParagraphLook,
  ParagraphPlace,
  TableCellPlace,
  TableGrid,
  TextMark,
  Turn,
  ValueMark,
} from '../page-model';
import { isObject, placePieces, type TextPiece } from '../text-layout';
import { first, isNamed, textOf, walk } from '../xml';
import { type Blank, drawsLeader, findBlanks, paragraphText, seenText } from './characters';
import { type FormPlace, fieldIn } from './form-places';
import { type LayoutBox, type LineBox, movedTurn } from './layout/fragment';
import type { LayoutPage } from './layout/pages';
import type { WordParagraph } from './reading/blocks';
import type { WordReader } from './reading/reader';
import { valOf } from './reading/values';
import { readGrid } from './table-grid';

/* Where the paragraphs, blanks, values and cells of a document's body lie on its pages, for the window's overlays. */

const MAX_TEXT = 300;
const MAX_BEFORE = 200;
/** A place names its blank with three digits. */
const MAX_BLANKS = 999;
/** Five hundred on every page of the longest document. */
const MAX_TARGETS = 100_000;
/** In points, so that what is empty can still be seen and clicked. */
const MIN_TARGET_WIDTH = 8;
const MIN_MARK_WIDTH = 24;
/** What Word keeps in a text field that nobody has filled. Alone in a line it shows nothing to click on. */
const EMPTY_FIELD = /^\u2002+$/;
/** About as wide as a tab. */
const TAB_ROOM = ' '.repeat(12);

const LOOK_ALIGNMENTS: ReadonlyMap<string | undefined, ParagraphLook['align']> = new Map([
  ['center', 'center'],
  ['right', 'right'],
  ['end', 'right'],
  ['both', 'justify'],
]);

/** A line box with its page's index and the corner of that page's text area. */
interface PageLine {
  box: LineBox;
  /** What a tab leads to in the same line. */
  next: LayoutBox | undefined;
  page: number;
  left: number;
  top: number;
}

/** A piece of a line with the range of the paragraph's text that it shows. */
interface Span extends TextRange {
  x: number;
  width: number;
  piece: TextPiece;
}

interface Target extends TextRange, Pick<FillTarget, 'address' | 'kind' | 'before' | 'field'> {
  /** What a click on it finds: itself, and with a box its words. */
  shown: TextRange[];
  /** White space that no line or leader is drawn for. */
  isBare: boolean;
}

/** A paragraph as filling sees it. */
interface Fillable {
  address: string;
  text: string;
  /** With its drawn lines, as a click on the paragraph reads it. */
  seen: string;
  /** In text order. */
  blanks: Target[];
}

/** The lines of the numbered paragraphs, in the order in which the pages show them. */
function* linesOf(pages: readonly LayoutPage[]): Generator<[paragraph: number, line: PageLine]> {
  for (const [page, { boxes, section }] of pages.entries()) {
    for (const [index, box] of boxes.entries()) {
      if (!box.isSingle || box.paragraph === null) continue;
      const after = boxes[index + 1];
      const next = after?.paragraph === box.paragraph && after.y0 === box.y0 ? after : undefined;
      yield [box.paragraph, { box, next, page, left: section.left, top: section.top }];
    }
  }
}

/** What a rectangle covers after a turn about a point. */
function turnedRect({ x, y, width, height }: PageRect, turn: Turn): PageRect {
  const angle = (turn.angle * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [dx, dy] = [x + width / 2 - turn.x, y + height / 2 - turn.y];
  const across = Math.abs(width * cos) + Math.abs(height * sin);
  const down = Math.abs(width * sin) + Math.abs(height * cos);
  return {
    x: turn.x + dx * cos - dy * sin - across / 2,
    y: turn.y + dx * sin + dy * cos - down / 2,
    width: across,
    height: down,
  };
}

function rectOf({ box, left, top }: PageLine, x: number, width: number): PageRect {
  const rect = { x: x + left, y: box.y0 + top, width, height: box.y1 - box.y0 };
  return box.turn ? turnedRect(rect, movedTurn(box.turn, left, top)) : rect;
}

function wholeLine(line: PageLine, leastWidth: number): PageRect {
  const { textX0, textX1 } = line.box;
  return rectOf(line, textX0, Math.max(leastWidth, textX1 - textX0));
}

/** A leader stands for its one tab, however many dots it has. */
function spansOf({ box }: PageLine): Span[] {
  return placePieces(box.lines[0]!, box.textX0, box.textX1, box.lineAlign).flatMap(({ piece, x, width }) => {
    if (isObject(piece) || piece.offset === null) return [];
    return {
      start: piece.offset,
      end: piece.offset + (piece.isLeader ? 1 : piece.text.length),
      x,
      width,
      piece,
    };
  });
}

/** Where an offset lies in a span. Measured, because the dots of "Tên:……" are not as wide as its letters. */
function xOf({ start, end, x, width, piece }: Span, offset: number, metrics: FontMetrics): number {
  if (offset <= start || piece.width === 0) return x;
  if (offset >= end) return x + width;
  return x + (width * metrics.width(piece.text.slice(0, offset - start), piece.font)) / piece.width;
}

/** One rectangle for every line. */
function joinLines(rects: readonly PageRect[]): PageRect[] {
  const lines = new Map<number, PageRect>();
  for (const rect of rects) {
    const known = lines.get(rect.y) ?? rect;
    const x = Math.min(known.x, rect.x);
    lines.set(rect.y, { ...known, x, width: Math.max(known.x + known.width, rect.x + rect.width) - x });
  }
  return [...lines.values()];
}

/** One rectangle for every span that shows some of a range. */
function overlaps(
  line: PageLine,
  spans: readonly Span[],
  range: TextRange,
  metrics: FontMetrics,
): PageRect[] {
  return spans
    .filter((span) => Math.max(range.start, span.start) < Math.min(range.end, span.end))
    .map((span) => {
      const x = xOf(span, range.start, metrics);
      return rectOf(line, x, xOf(span, range.end, metrics) - x);
    });
}

/** The room behind the last words of a line: the layout keeps no white space there. */
function roomBehind(
  line: PageLine,
  last: Span,
  { text }: Fillable,
  blank: Target,
  metrics: FontMetrics,
): PageRect[] {
  if (!blank.isBare || !/^\s{0,3}$/.test(text.slice(last.end, blank.start))) return [];
  const x = last.x + last.width;
  const white = text.slice(blank.start, blank.end).replaceAll('\t', TAB_ROOM);
  const width = line.next ? line.next.x0 - x : metrics.width(white, last.piece.font);
  return [rectOf(line, x, Math.max(MIN_TARGET_WIDTH, width))];
}

/** The targets in one line: its paragraph, and the blanks that it shows some of. */
function targetsOf(line: PageLine, fillable: Fillable, metrics: FontMetrics): FillTarget[] {
  const { page } = line;
  const text = fillable.text.slice(0, MAX_TEXT);
  const rects = [wholeLine(line, MIN_TARGET_WIDTH)];
  const targets: FillTarget[] = [
    {
      address: fillable.address,
      kind: 'paragraph',
      text: fillable.seen.slice(0, MAX_TEXT),
      before: '',
      page,
      rects,
    },
  ];
  const starts = pressStarts(fillable.seen.slice(0, MAX_TEXT));
  if (fillable.blanks.length === 0 && starts.length < 2) return targets;
  const spans = spansOf(line);
  targets[0]!.pressStarts = starts.flatMap((start) =>
    overlaps(line, spans, { start, end: start + 1 }, metrics).map((rect) => ({ start, ...rect })),
  );
  const last = spans.findLast(({ start }) => start >= 0);
  for (const blank of fillable.blanks) {
    const { address, kind, before, field } = blank;
    const shown = joinLines(blank.shown.flatMap((range) => overlaps(line, spans, range, metrics)));
    const isBehind = shown.length === 0 && last && last.end <= blank.start;
    const found = isBehind ? roomBehind(line, last, fillable, blank, metrics) : shown;
    if (EMPTY_FIELD.test(fillable.text)) found.push(...rects);
    if (found.length > 0) targets.push({ address, kind, text, before, field, page, rects: found });
  }
  return targets;
}

/** A line of a table of contents, whose dots lead to a page number. */
function isOfContents({ node, styleId }: WordParagraph, { styles }: WordReader): boolean {
  const [style] = styles.style(styleId).bases;
  let isFound = /^toc \d/i.test(valOf(style, 'name') ?? '');
  walk(node, (child) => {
    if (isNamed(child, 'instrText') && /\bPAGEREF\b/.test(textOf(child))) isFound = true;
  });
  return isFound;
}

/** From the words on that say what a blank is for: the month of "sinh ngày …/…" has none of its own. */
function leadTo({ start }: TextRange, text: string, ranges: readonly TextRange[]): string {
  const first = Math.max(0, start - MAX_BEFORE);
  const lastLetter = text.slice(first, start).search(/\p{L}\P{L}*$/u);
  const limit = lastLetter < 0 ? start : first + lastLetter;
  const ends = ranges.map(({ end }) => end).filter((end) => end <= limit);
  return text.slice(Math.max(first, ...ends), start);
}

/** A control without words of its own before it goes by its title or its prompt. */
function beforeOf(blank: Blank, text: string, taken: readonly TextRange[]): string {
  const { start, end, form } = blank;
  if (form?.words) return text.slice(form.words.start, form.words.end);
  if (form?.column) return form.column.replaceAll('_', ' ');
  const lead = leadTo(blank, text, taken);
  if (!form?.control || form.kind === 'box') return lead;
  const ends = taken.map((other) => other.end).filter((other) => other <= start);
  const title = valOf(first(form.control, 'sdtPr'), 'alias') ?? text.slice(start, end);
  const hasWords = (words: string) => /\p{L}/u.test(words);
  return hasWords(title) && !hasWords(text.slice(Math.max(0, ...ends), start)) ? title : lead;
}

/** The words that belong to a box alone, unless a blank or a colon follows: "□ Khác (ghi rõ): ……". */
function ownWords({ words, start }: FormPlace, text: string): TextRange | undefined {
  const isLabel = words && words.end > start && /^\s?[:.…_]/.test(text.slice(words.end));
  return isLabel ? undefined : words;
}

/** `columns` are those of the merge fields before it: a letter says the same wherever it names one again. */
function readFillable(number: number, reader: WordReader, columns: Set<string>): Fillable {
  const model = reader.models.get(number)!;
  const { node } = model;
  const address = `P${number}`;
  const text = paragraphText(node);
  const ranges = findBlanks(node).slice(0, MAX_BLANKS);
  if (ranges.length === 0 || isOfContents(model, reader)) return { address, text, seen: text, blanks: [] };
  const hasLeader = drawsLeader(node);
  // The words of a box say nothing of the blank behind them.
  const taken = ranges.map(({ start, end, form }) => {
    const words = form && ownWords(form, text);
    return { start, end: Math.max(end, words?.end ?? 0), words };
  });
  const blanks = ranges.flatMap((range, index): Target | [] => {
    const { start, end, form } = range;
    // Between white space, a list is also numbered as that blank.
    const isListed = ranges.slice(0, index).some((other) => other.form?.shown && other.form === form);
    if (isListed) return [];
    if (form?.column) {
      const name = markName(form.column);
      if (columns.has(name)) return [];
      columns.add(name);
    }
    const white = text.slice(start, end);
    const { words } = taken[index]!;
    return {
      start,
      end,
      address: `${address}.${index + 1}`,
      kind: form?.kind === 'box' ? 'box' : 'blank',
      before: beforeOf(range, text, taken),
      field: form && fieldIn(form, white),
      shown: [form?.shown ?? range, ...(words ? [words] : [])],
      isBare: white.trim() === '' && !(hasLeader && white === '\t'),
    };
  });
  return {
    address,
    text,
    seen: seenText(node),
    blanks: blanks.sort((one, other) => one.start - other.start),
  };
}

/** Every paragraph and every blank, with its rectangles on the first page that shows it. */
export function collectTargets(
  pages: readonly LayoutPage[],
  reader: WordReader,
  metrics: FontMetrics,
): FillTarget[] {
  const targets = new Map<string, FillTarget>();
  const paragraphs = new Map<number, Fillable>();
  const columns = new Set<string>();
  for (const [number, line] of linesOf(pages)) {
    if (targets.size >= MAX_TARGETS) break;
    if (!paragraphs.has(number)) paragraphs.set(number, readFillable(number, reader, columns));
    for (const found of targetsOf(line, paragraphs.get(number)!, metrics)) {
      const known = targets.get(found.address);
      if (!known) targets.set(found.address, found);
      else if (known.page === found.page) {
        for (const rect of found.rects) known.rects.push(rect);
        known.pressStarts?.push(...(found.pressStarts ?? []));
      }
    }
  }
  return [...targets.values()];
}

/** Where a range of a paragraph lies, on the page where it begins. An empty range takes the first line. */
function rectsOf(lines: readonly PageLine[], range: TextRange, metrics: FontMetrics): Omit<ValueMark, 'key'> {
  const found = lines
    .map((line) => ({ page: line.page, rects: overlaps(line, spansOf(line), range, metrics) }))
    .filter(({ rects }) => rects.length > 0);
  const page = found[0]?.page;
  if (page === undefined) return { page: lines[0]!.page, rects: [wholeLine(lines[0]!, MIN_MARK_WIDTH)] };
  return { page, rects: joinLines(found.flatMap((line) => (line.page === page ? line.rects : []))) };
}

/** A mark whose paragraph is on no page is left out. */
export function placeMarks(
  pages: readonly LayoutPage[],
  marks: readonly TextMark[],
  metrics: FontMetrics,
): ValueMark[] {
  if (marks.length === 0) return [];
  const byParagraph = new Map(marks.map(({ paragraph }): [number, PageLine[]] => [paragraph, []]));
  for (const [number, line] of linesOf(pages)) byParagraph.get(number)?.push(line);
  return marks.flatMap((mark) => {
    const lines = byParagraph.get(mark.paragraph)!;
    return lines.length > 0 ? { key: mark.key, ...rectsOf(lines, mark, metrics) } : [];
  });
}

/** A cell is listed once for every page that shows some of it. */
export function collectCells(pages: readonly LayoutPage[]): TableCellPlace[] {
  return pages.flatMap(({ frames, section }, page) =>
    frames.flatMap(({ place, fill, x0, x1, y0, y1 }) => {
      if (!place || place.table === null) return [];
      const { table, row, column, rowSpan, columnSpan, vertical, paragraphs } = place;
      const [x, y, width, height] = [x0 + section.left, y0 + section.top, x1 - x0, y1 - y0];
      return {
        table,
        row,
        column,
        rowSpan,
        columnSpan,
        vertical,
        paragraphs,
        fill,
        page,
        x,
        y,
        width,
        height,
      };
    }),
  );
}

function lookOf({ content, markFont, align }: WordParagraph): ParagraphLook {
  const font = content.find((item) => 'font' in item)?.font ?? markFont;
  const { name, size, bold = false, italic = false, underline = false } = font;
  const color = font.color?.replace('#', '') ?? '000000';
  return { name, size, bold, italic, underline, color, align: LOOK_ALIGNMENTS.get(align) ?? 'left' };
}

export function collectParagraphs({ models }: WordReader): ParagraphPlace[] {
  return Array.from(models, ([number, model]) => ({
    number,
    text: paragraphText(model.node),
    look: lookOf(model),
  }));
}

export function collectTables({ tableNumbers }: WordReader): TableGrid[] {
  return Array.from(tableNumbers, ([node, number]) => {
    const { rows, columns } = readGrid(node);
    return { number, rows: rows.length, columns };
  });
}
