import { isObject, type LayoutRun, type LineAlignment } from '../../text-layout';
import type { WordParagraph } from '../reading/blocks';
import type { TabStop, WordFont } from '../reading/properties';
import { bottomOf, type LayoutBox } from './fragment';
import type { Layout } from './layout';
import { type TextRoom, textBoxes, widthOf } from './lines';

/** Room around a part that keeps to one line, so that its worksheet cell shows all of it. */
const SLACK = 2;
/** A stop no further ahead than this has been reached already. */
const REACHED = 0.5;
/** How far a paragraph's own stops may take text into the right margin. */
const MARGIN_ROOM = 54;
const MAX_LEADER = 1000;

const DOT_LEADERS: ReadonlyMap<string | undefined, string> = new Map(
  Object.entries({ dot: '.', hyphen: '-', underscore: '_', middleDot: '·', heavy: '_' }),
);
const STOP_ALIGNMENTS: ReadonlyMap<string, LineAlignment> = new Map([
  ['right', 'right'],
  ['end', 'right'],
  ['center', 'center'],
]);
/** The kind of the stops that lie at every multiple of the document's default distance. */
const DEFAULT_STOP = 'default';

export interface Tab {
  isTab: true;
  font: WordFont;
  offset: number | null;
}

/** What stands between two tabs, with the tab that leads to it. */
interface Part {
  tab: Tab | null;
  runs: LayoutRun[];
}

/** Rows end at line breaks, parts at tabs. */
function sortIntoRows(items: readonly (LayoutRun | Tab)[]): Part[][] {
  let part: Part = { tab: null, runs: [] };
  const rows = [[part]];
  for (const item of items) {
    if ('isTab' in item) {
      part = { tab: item, runs: [] };
      rows.at(-1)!.push(part);
      continue;
    }
    if (isObject(item)) {
      part.runs.push(item);
      continue;
    }
    let offset = item.offset ?? null;
    item.text.split('\n').forEach((text, index) => {
      if (index > 0) {
        part = { tab: null, runs: [] };
        rows.push([part]);
      }
      if (text !== '') part.runs.push({ text, font: item.font, offset });
      if (offset !== null) offset += text.length + 1;
    });
  }
  return rows;
}

/** The stops that text can go to, from left to right. A hanging indent is one of them. */
function stopsOf({ tabs = [], left = 0, first = 0 }: WordParagraph): TabStop[] {
  const own = tabs.filter(({ kind }) => kind !== 'clear' && kind !== 'bar');
  const stops = first < 0 ? [{ kind: 'left', position: left }, ...own] : own;
  return stops.sort((one, other) => one.position - other.position);
}

/**
 * Sets the parts of a paragraph with tabs like a typewriter: `#x` moves right along the line whose top is `#y`.
 * Every part gets a box of its own, and the boxes of a line share their baseline. What would pass the right edge
 * goes on in the next line.
 */
class TabSetter {
  readonly boxes: LayoutBox[] = [];
  readonly #layout: Layout;
  readonly #paragraph: WordParagraph;
  readonly #room: TextRoom;
  readonly #stops: TabStop[];
  #x = 0;
  #y = 0;
  /** The edges of the present line: the room's, or narrower beside a floating object. */
  #x0 = 0;
  #x1 = 0;
  #line: LayoutBox[] = [];

  constructor(layout: Layout, paragraph: WordParagraph, room: TextRoom) {
    this.#layout = layout;
    this.#paragraph = paragraph;
    this.#room = room;
    this.#stops = stopsOf(paragraph);
    this.#startLine(0, paragraph.first ?? 0);
  }

  tabRow(parts: readonly Part[], align: LineAlignment): void {
    const lastText = parts.findLastIndex(({ runs }) => runs.length > 0);
    parts.forEach((part, index) => {
      if (this.#layout.budget.isSpent) return;
      // Tabs that lead to no more text may as well run into the margin.
      const stop = part.tab && this.#nextStop(index <= lastText);
      this.#part(part, stop, align, index === parts.length - 1);
    });
    this.#newLine();
  }

  #stopAfter(x: number): TabStop {
    const distance = this.#layout.defaultTab;
    return (
      this.#stops.find(({ position }) => position > x + REACHED) ?? {
        kind: DEFAULT_STOP,
        position: (Math.floor(x / distance + 0.01) + 1) * distance,
      }
    );
  }

  #nextStop(staysInside: boolean): TabStop {
    const stop = this.#stopAfter(this.#x);
    if (stop.position <= this.#x1) return stop;
    if (stop.kind !== DEFAULT_STOP) return this.#x1 < this.#room.x1 ? { ...stop, position: this.#x1 } : stop;
    if (!staysInside || this.#x <= this.#x0) return stop;
    this.#newLine();
    return this.#stopAfter(this.#x);
  }

  #part({ tab, runs }: Part, stop: TabStop | null, rowAlign: LineAlignment, isLast: boolean): void {
    const [x0, x1] = [this.#x0, this.#x1];
    const width = widthOf(runs, this.#layout.metrics);
    const align = (stop && STOP_ALIGNMENTS.get(stop.kind)) ?? 'left';
    const before = align === 'left' ? 0 : width / (align === 'center' ? 2 : 1);
    const start = stop ? Math.max(this.#x, stop.position - before) : this.#x;
    if (tab && stop) this.#leader(tab, stop, start);

    const isAtEdge = start >= x1 - REACHED;
    const isHeldByStop = stop?.kind !== DEFAULT_STOP && start > this.#x && (isAtEdge || align !== 'left');
    const fits = start + width <= x1 + (isHeldByStop ? MARGIN_ROOM : SLACK);
    const isRunningText = isLast && align === 'left' && start >= x0 && !isAtEdge;
    this.#x = start;
    if (runs.length === 0) return;
    if (isRunningText || !fits) {
      this.#wrap(runs, isRunningText || rowAlign === 'justify' ? rowAlign : 'left', isLast);
      return;
    }
    const [left, right] = align === 'left' ? [0, SLACK] : [SLACK / 2, SLACK / 2];
    this.#add(runs, { x0: start - left, x1: start + width + right, y: this.#y, align });
    this.#x = start + width;
  }

  /** An underlined tab is a line to write on, as a leader is. */
  #leader({ font: own, offset }: Tab, { leader }: TabStop, end: number): void {
    const character = DOT_LEADERS.get(leader) ?? (own.underline ? '_' : undefined);
    if (!character) return;
    const font = own.underline ? { ...own, underline: false } : own;
    const x0 = this.#x + SLACK;
    const x1 = end - SLACK;
    const step = this.#layout.metrics.width(character, font);
    const count = step > 0 ? Math.min(Math.floor((x1 - x0) / step), MAX_LEADER) : 0;
    if (count < 1) return;
    this.#layout.budget.spend(count);
    const run = { text: character.repeat(count), font, offset, isLeader: true };
    this.#add([run], { x0, x1, y: this.#y, align: 'left' });
  }

  /** Running text from the present position, with further lines from the left indent. */
  #wrap(runs: readonly LayoutRun[], align: LineAlignment, isLast: boolean): void {
    const { x0, x1, area } = this.#room;
    if (this.#isBetterOnNextLine(runs[0]!)) this.#newLine();
    // A following part goes on where the last line ends, so that line needs a box of its own.
    const isExact = isLast ? undefined : true;
    const room = { x0, x1, y: this.#y, align, firstIndent: this.#x - this.#x0, area, isExact };
    const [top, ...rest] = textBoxes(this.#layout, this.#paragraph, runs, room);
    this.#line.push(top!);
    for (const box of rest) {
      this.#closeLine();
      this.#line.push(box);
      this.#y = box.y0;
    }
    const { left, right, used } = this.#line.at(-1)!.lines.at(-1)!;
    [this.#x0, this.#x1] = [x0 + left, x1 - right];
    this.#x = this.#x0 + used;
  }

  /** A word is cut apart only when no line could hold it. */
  #isBetterOnNextLine(run: LayoutRun): boolean {
    const [x0, x1] = [this.#x0, this.#x1];
    if (this.#x <= x0) return false;
    const word = isObject(run) ? run : { ...run, text: /^[^ \-–—]*/.exec(run.text)![0] };
    const width = widthOf([word], this.#layout.metrics);
    return this.#x >= x1 || (this.#x + width > x1 && x0 + width <= x1);
  }

  #add(runs: readonly LayoutRun[], room: TextRoom): void {
    for (const box of textBoxes(this.#layout, this.#paragraph, runs, room)) this.#line.push(box);
  }

  #closeLine(): void {
    const atTop = this.#line.flatMap((box) => (box.isSingle && box.y0 === this.#y ? box : []));
    const baseline = atTop.reduce((lowest, box) => Math.max(lowest, box.baseline), Number.NEGATIVE_INFINITY);
    for (const box of atTop) box.baseline = baseline;
    for (const box of this.#line) this.boxes.push(box);
    this.#line = [];
  }

  #newLine(): void {
    const { x0, x1 } = this.#room;
    if (this.#line.length === 0) this.#add([], { x0, x1, y: this.#y, align: 'left' });
    const bottom = bottomOf(this.#line);
    this.#closeLine();
    this.#startLine(bottom, 0);
  }

  #startLine(y: number, indent: number): void {
    const { x0, x1, area } = this.#room;
    const { height } = this.#layout.metrics.line(this.#paragraph.markFont);
    const { left = 0, right = 0, skip = 0 } = area?.(y, height, x0 + Math.min(indent, 0), x1) ?? {};
    this.#x0 = x0 + left;
    this.#x1 = x1 - right;
    this.#x = this.#x0 + indent;
    this.#y = y + skip;
  }
}

/** The boxes of a paragraph that holds tabs or a list label. Only its last row takes the room's alignment. */
export function tabbed(
  layout: Layout,
  paragraph: WordParagraph,
  items: readonly (LayoutRun | Tab)[],
  room: TextRoom,
): LayoutBox[] {
  const setter = new TabSetter(layout, paragraph, room);
  const rows = sortIntoRows(items);
  for (const parts of rows) {
    if (layout.budget.isSpent) break;
    setter.tabRow(parts, parts === rows.at(-1) ? room.align : 'left');
  }
  return setter.boxes;
}
