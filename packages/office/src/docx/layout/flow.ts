import { sum } from '@qor/core/numbers';
import type { WordBlock, WordParagraph, WordSection, WordTable } from '../reading/blocks';
import type { DocumentSection } from '../reading/sections';
import { costOfCut, cutThrough, type Halves, split, splitRow } from './cuts';
import { type Container, container, type Exclusion, lineArea, textWidthOf } from './floats';
import { append, emptyFragment, type LayoutFragment, moveItem } from './fragment';
import type { Layout } from './layout';
import { isEmptyAfterTable, spaceBetween } from './paragraph';

const MAX_PAGES = 200;
/** In points, between the column heights that are tried when columns are balanced. */
const BALANCE_STEP = 3;
const ENDLESS_PAGE = 1_000_000;
/** In points: what overshoots by no more than this fits. */
const TOLERANCE = 0.5;

/** As Word draws it. */
const COLUMN_LINE = Object.freeze({ style: 'single', points: 0.5, space: 0, color: '000000' });

/** The body of a page, from the top-left corner of its text area. `height` is how far its last column got. */
export interface BodyPage extends LayoutFragment {
  /** The one in force when the page was opened, with the margins that its header and footer leave. */
  section: WordSection;
  areaHeight: number;
  /** Shared by all columns. */
  exclusions: Exclusion[];
}

interface Column {
  x: number;
  width: number;
}

/** What is laid out and waits for room. */
interface Pending {
  fragment: LayoutFragment;
  x: number;
  /** The space over it, which the end of a column drops. */
  gap: number;
  cut(fragment: LayoutFragment, available: number): Halves | null;
  /** Called at the top of every further column with what is left; gives what is to be placed there. */
  resume(rest: LayoutFragment): LayoutFragment;
  /** Told of a line that no page is tall enough for. */
  overflow?(): void;
}

const hasColumnBreak = (block: WordBlock) =>
  block.type === 'paragraph' && block.content.some(({ kind }) => kind === 'column');

const hasBreak = ({ content }: WordParagraph) =>
  content.some(({ kind }) => kind === 'page' || kind === 'column');

/** Ctrl+Enter before a heading leaves the break in the heading's paragraph. Any later break acts after its paragraph. */
const startsWithPageBreak = ({ content }: WordParagraph) =>
  content[0]?.kind === 'page' && content.some((item) => 'font' in item);

export function hasSamePaper(one: WordSection, other: WordSection): boolean {
  return Math.abs(one.width - other.width) < TOLERANCE && Math.abs(one.height - other.height) < TOLERANCE;
}

/** A section as its page on that side of a sheet has it; the first page lies on the right. */
function onSide(section: WordSection, pageIndex: number): WordSection {
  const { isMirrored, left, right } = section;
  return isMirrored && pageIndex % 2 === 1 ? { ...section, left: right, right: left } : section;
}

/** From the section's left margin. */
function columnsOf(section: WordSection): Column[] {
  const { count, space, widths } = section.columns;
  const equal = Math.max(1, (textWidthOf(section) - space * (count - 1)) / count);
  let next = 0;
  return (widths ?? Array.from({ length: count }, () => ({ width: equal, space }))).map((column) => {
    const x = next;
    next += column.width + column.space;
    return { x, width: column.width };
  });
}

function splitAtColumnBreaks(paragraph: WordParagraph): WordParagraph[] {
  if (!hasColumnBreak(paragraph)) return [paragraph];
  const parts: WordParagraph[] = [{ ...paragraph, content: [] }];
  for (const item of paragraph.content) {
    if (item.kind !== 'column') parts.at(-1)!.content.push(item);
    else parts.push({ ...paragraph, content: [], floats: [], label: null, breakBefore: false });
  }
  return parts;
}

/**
 * Distributes blocks over columns and pages. A page is filled in bands: every section opens one, on a new page or
 * below the band before it, and its columns all begin at the band's top. The current page's `height` is the
 * position in the column being filled. Once the flow is cut off, no call changes the pages any more.
 */
class Flow {
  readonly pages: BodyPage[] = [];
  isTruncated = false;
  readonly #layout: Layout;
  readonly #maxPages: number;
  #section: WordSection;
  /** The height of balanced columns; null lets them run to the bottom of the page. */
  #limit: number | null = null;
  #regionTop = 0;
  /** The lowest point that the band's earlier columns reached. */
  #regionBottom = 0;
  #columns: Column[] = [];
  #columnIndex = 0;
  /** The column being filled. Its `originX` is measured from the margin of the page, not of the section. */
  #place: Container = container();

  /** Opens the first page, on `paper` when that is not the section's own. */
  constructor(layout: Layout, section: WordSection, maxPages: number, paper = section) {
    this.#layout = layout;
    this.#section = section;
    this.#maxPages = maxPages;
    this.#openPage(paper);
  }

  get isCutOff(): boolean {
    return this.isTruncated || this.#layout.budget.isSpent;
  }

  start(section: WordSection): void {
    this.endBand();
    this.#section = section;
    this.#limit = null;
    if (section.type === 'continuous' && hasSamePaper(section, this.#page.section)) {
      this.#openBand(this.#bandBottom);
    } else {
      this.#openNextPage();
    }
  }

  /** Draws the lines between its columns, as far down as the longest of them reaches. */
  endBand(): void {
    const edges = { y0: this.#regionTop, y1: this.#bandBottom };
    if (!this.#section.columns.hasLines || edges.y1 <= edges.y0 || this.isCutOff) return;
    const x = this.#place.originX - this.#columns[this.#columnIndex]!.x;
    for (const [index, column] of this.#columns.slice(1).entries()) {
      const before = this.#columns[index]!;
      const middle = x + (before.x + before.width + column.x) / 2;
      this.#page.frames.push({
        ...edges,
        x0: middle,
        x1: middle,
        borders: { left: COLUMN_LINE },
        fill: null,
      });
    }
  }

  blocks(blocks: readonly WordBlock[]): void {
    let previous: WordBlock | undefined;
    for (const [index, block] of blocks.entries()) {
      if (this.isCutOff) return;
      if (this.#isLeftBehind(blocks, index)) this.#advance();
      if (block.type === 'table') {
        if (previous?.type === 'paragraph') this.#page.height += previous.after ?? 0;
        this.#table(block);
      } else if (!block.section || !isEmptyAfterTable(block, previous)) {
        splitAtColumnBreaks(block).forEach((part, index) => {
          if (index > 0) this.#advance();
          this.#paragraph(part, index > 0 ? undefined : previous);
        });
      }
      previous = block;
    }
  }

  /** Finds the least column height with which the blocks stay in this band, by laying them on an endless page. */
  balance(blocks: readonly WordBlock[]): void {
    const paper = { ...this.#page.section, top: 0, bottom: 0, height: ENDLESS_PAGE };
    const attempt = (limit: number | null) => {
      const trial = new Flow(this.#layout, this.#section, 1, paper);
      trial.#limit = limit;
      trial.blocks(blocks);
      return trial;
    };
    const whole = attempt(null);
    // A page break in the section, which no height would keep on this page.
    if (whole.isCutOff) return;
    const room = this.#available;
    for (let limit = whole.#page.height / this.#columns.length; limit < room; limit += BALANCE_STEP) {
      if (this.isCutOff) return;
      if (attempt(limit).isCutOff) continue;
      this.#limit = limit;
      return;
    }
  }

  get #page(): BodyPage {
    return this.pages.at(-1)!;
  }

  get #bandBottom(): number {
    return Math.max(this.#page.height, this.#regionBottom);
  }

  get #width(): number {
    return this.#columns[this.#columnIndex]!.width;
  }

  get #available(): number {
    const { areaHeight, height } = this.#page;
    return Math.min(areaHeight, this.#limit === null ? areaHeight : this.#regionTop + this.#limit) - height;
  }

  /** The column is empty and as tall as any: moving on would not help what does not fit here. */
  get #isFresh(): boolean {
    return this.#page.height === 0 && this.#limit === null;
  }

  #fits(height: number): boolean {
    return height <= this.#available + TOLERANCE;
  }

  #isTallerThanPage({ height }: LayoutFragment): boolean {
    return height > this.#page.areaHeight + TOLERANCE;
  }

  /** Whether text lies below the page. Line spacing alone may. */
  #losesText({ boxes }: LayoutFragment): boolean {
    const bottom = this.#page.areaHeight + TOLERANCE;
    return boxes.some((box) => (box.isSingle ? box.baseline : box.visible) > bottom);
  }

  #openPage(section: WordSection): void {
    const areaHeight = section.height - section.top - section.bottom;
    const own = onSide(section, this.pages.length);
    this.pages.push({ ...emptyFragment(), section: own, areaHeight, exclusions: [] });
    this.#limit = null;
    this.#openBand(0);
  }

  #openBand(top: number): void {
    this.#regionTop = top;
    this.#regionBottom = top;
    this.#columns = columnsOf(this.#section);
    this.#enterColumn(0);
  }

  #enterColumn(index: number): void {
    const { section, exclusions } = this.#page;
    const { left } = onSide(this.#section, this.pages.length - 1);
    const x = left - section.left + this.#columns[index]!.x;
    this.#columnIndex = index;
    this.#place = {
      section,
      originX: x,
      top: section.top,
      exclusions: exclusions.map((area) => moveItem(area, -x, 0)),
    };
    this.#page.height = this.#regionTop;
  }

  #break(): void {
    this.endBand();
    this.#openNextPage();
  }

  #openNextPage(): void {
    if (this.pages.length >= this.#maxPages) this.isTruncated = true;
    if (!this.isCutOff) this.#openPage(this.#section);
  }

  #advance(): void {
    if (this.isCutOff || this.#columnIndex === this.#columns.length - 1) {
      this.#break();
      return;
    }
    this.#regionBottom = Math.max(this.#regionBottom, this.#page.height);
    this.#enterColumn(this.#columnIndex + 1);
  }

  #put(fragment: LayoutFragment, x: number): void {
    if (!this.isCutOff) this.#layout.put(this.#page, fragment, this.#place.originX + x);
  }

  /** Places something in as many columns as it takes. Every round moves on by a column, so the rounds end. */
  #pour({ fragment, x, gap, cut, resume, overflow }: Pending, isFreshAtFirst: boolean): void {
    let rest = fragment;
    let above = gap;
    let isFresh = isFreshAtFirst;
    const put = (piece: LayoutFragment) => {
      if (this.#losesText(piece)) overflow?.();
      this.#page.height += above;
      this.#put(piece, x);
    };
    while (!this.#fits(above + rest.height)) {
      const room = this.#available - above;
      const mustCut = isFresh || this.#isTallerThanPage(rest);
      const halves = cut(rest, room) ?? (mustCut ? cutThrough(rest, room, isFresh) : null);
      if (!halves && isFresh) break;
      if (halves) put(halves[0]);
      this.#layout.budget.spend(costOfCut(rest));
      this.#advance();
      if (this.isCutOff) return;
      above = 0;
      isFresh = this.#isFresh;
      rest = resume(halves?.[1] ?? rest);
    }
    put(rest);
  }

  #placeFloats(paragraph: WordParagraph): void {
    const page = this.#page;
    const { exclusions, originX } = this.#place;
    const known = exclusions.length;
    append(page, this.#layout.floats(paragraph, this.#width, page.height, this.#place), originX, 0);
    for (const area of exclusions.slice(known)) page.exclusions.push(moveItem(area, originX, 0));
  }

  /** Whether a heading (`w:keepNext`) would end the column, and what it belongs to begin the next one. */
  #isLeftBehind(blocks: readonly WordBlock[], from: number): boolean {
    const isHeading = (block: WordBlock | undefined): block is WordParagraph =>
      block?.type === 'paragraph' && block.keepNext === true && !hasBreak(block);
    if (!isHeading(blocks[from]) || this.#page.height === this.#regionTop) return false;
    let next = from;
    let block = blocks[next];
    let height = 0;
    while (isHeading(block) && height <= this.#page.areaHeight) {
      height += spaceBetween(blocks[next - 1], block) + this.#layout.paragraph(block, this.#width).height;
      next += 1;
      block = blocks[next];
    }
    // Headings that fill a page can't stay together.
    if (!block || height > this.#page.areaHeight) return false;
    const room = this.#available - height;
    if (block.type === 'table') {
      const [row] = this.#layout.table(block, this.#width, this.#place);
      return row !== undefined && row.fragment.height > room + TOLERANCE && !splitRow(row.fragment, room);
    }
    if (block.breakBefore || startsWithPageBreak(block)) return false;
    const text = this.#layout.paragraph(block, this.#width);
    const below = room - spaceBetween(blocks[next - 1], block);
    return text.height > below + TOLERANCE && !split(text, below);
  }

  /** A column drops the space over its first paragraph; only the document's very first one keeps it. */
  #gapOver(paragraph: WordParagraph, previous: WordBlock | undefined): number {
    const isFirstColumn = this.#columnIndex === 0;
    const isColumnTop = this.#page.height === this.#regionTop && (this.#regionTop === 0 || !isFirstColumn);
    const isDropped = isColumnTop && !(isFirstColumn && this.pages.length === 1);
    return isDropped ? 0 : spaceBetween(previous, paragraph);
  }

  #paragraph(paragraph: WordParagraph, previous: WordBlock | undefined): void {
    const opensPage = startsWithPageBreak(paragraph);
    if (opensPage || (paragraph.breakBefore && this.#page.height > 0)) this.#break();
    if (this.isCutOff) return;
    const isFresh = this.#isFresh;
    const lay = (gap: number) =>
      this.#layout.paragraph(paragraph, this.#width, lineArea(this.#place, this.#page.height + gap));
    let gap = this.#gapOver(paragraph, previous);
    let fragment = lay(gap);

    // Floating objects stay here with a paragraph that fits; otherwise they go along to the next column.
    let floatsWait = paragraph.floats.length > 0;
    if (floatsWait && (isFresh || this.#fits(gap + fragment.height))) {
      this.#page.height += gap;
      this.#placeFloats(paragraph);
      [floatsWait, gap, fragment] = [false, 0, lay(0)];
      // An empty line that its own picture pushes off the page is not worth a page.
      if (paragraph.content.length === 0) {
        this.#put(fragment, 0);
        return;
      }
    }
    let whole = fragment;
    const resume = (rest: LayoutFragment) => {
      if (floatsWait) this.#placeFloats(paragraph);
      floatsWait = false;
      if (rest !== whole) return rest;
      whole = lay(0);
      return whole;
    };
    const overflow = () => this.#layout.warnings.add('truncated');
    this.#pour({ fragment, x: 0, gap, cut: split, resume, overflow }, isFresh);
    if (paragraph.content.findLastIndex(({ kind }) => kind === 'page') >= (opensPage ? 1 : 0)) this.#break();
  }

  #table(table: WordTable): void {
    const headers: LayoutFragment[] = [];
    for (const { fragment, x, isHeader } of this.#layout.table(table, this.#width, this.#place)) {
      if (this.isCutOff) return;
      const resume = (rest: LayoutFragment) => {
        const repeated = !isHeader && this.#hasRoomForHeaders(headers, rest) ? headers : [];
        for (const row of repeated) this.#put(row, x);
        return rest;
      };
      if (this.#isTallerThanPage(fragment)) this.#layout.warnings.add('tallRow');
      this.#pour({ fragment, x, gap: 0, cut: splitRow, resume }, this.#isFresh);
      if (isHeader) headers.push(fragment);
    }
  }

  /** Header rows are not repeated where they would push the row off the page, or leave it less than half. */
  #hasRoomForHeaders(headers: readonly LayoutFragment[], row: LayoutFragment): boolean {
    const height = sum(headers.map((header) => header.height));
    const isCutAnyway = row.canSplit || !this.#fits(row.height);
    return this.#fits(height + row.height) || (isCutAnyway && this.#fits(2 * height));
  }
}

/** The bodies of a document's pages. `withMargins` gives a section the margins that its header and footer leave. */
export function flowSections(
  layout: Layout,
  sections: readonly DocumentSection[],
  withMargins: (section: WordSection) => WordSection,
): { pages: BodyPage[]; isTruncated: boolean } {
  const flow = new Flow(layout, withMargins(sections[0]!.section), MAX_PAGES);
  for (const [index, { section, blocks }] of sections.entries()) {
    if (index > 0) flow.start(withMargins(section));
    if (flow.isCutOff) break;
    const endsOnItsPage = sections[index + 1]?.section.type === 'continuous';
    const hasColumns = columnsOf(section).length > 1;
    if (endsOnItsPage && hasColumns && !blocks.some(hasColumnBreak)) flow.balance(blocks);
    flow.blocks(blocks);
  }
  flow.endBand();
  return { pages: flow.pages, isTruncated: flow.isCutOff };
}
