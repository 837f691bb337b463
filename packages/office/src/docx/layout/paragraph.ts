import { isObject, type LayoutRun, type LineAlignment, placePieces } from '../../text-layout';
import type { ContentItem, WordBlock, WordDrawing, WordParagraph } from '../reading/blocks';
import type { Side } from '../reading/properties';
import { withReadableSymbols } from '../symbols';
import { append, bottomOf, emptyFragment, type LayoutBox, type LayoutFragment } from './fragment';
import type { Layout } from './layout';
import { type AreaFunction, PADDING_LEFT, PADDING_RIGHT, textBoxes } from './lines';
import { type Tab, tabbed } from './tabs';

/** Some 100 pages of text. A paragraph is laid whole before any of it is placed, so more is not worth laying. */
const MAX_CHARACTERS = 300_000;
/** What a tab or an object counts for among them: each gets a box of its own. */
const BOX_CHARACTERS = 20;

const ALIGNMENTS: ReadonlyMap<string | undefined, LineAlignment> = new Map([
  ['both', 'justify'],
  ['distribute', 'justify'],
  ['center', 'center'],
  ['right', 'right'],
  ['end', 'right'],
]);

function labelItems({ label }: WordParagraph): (LayoutRun | Tab)[] {
  if (!label) return [];
  const { text, suffix, font } = label;
  if (suffix === 'tab') {
    return [
      { text, font, offset: null },
      { isTab: true, font, offset: null },
    ];
  }
  return [{ text: suffix === 'space' ? `${text} ` : text, font, offset: null }];
}

function toItem(layout: Layout, item: ContentItem): LayoutRun | Tab | null {
  switch (item.kind) {
    case 'text':
      return item;
    case 'tab':
      return { isTab: true, font: item.font, offset: item.offset };
    case 'field':
      return { text: layout.field(item.code), font: item.font, offset: null };
    case 'object':
      return { object: item, width: item.width, height: item.height, font: item.font };
    default:
      return null;
  }
}

/** What stands in the paragraph's lines, label first. */
function toRuns(layout: Layout, paragraph: WordParagraph): (LayoutRun | Tab)[] {
  const items = labelItems(paragraph);
  let count = 0;
  for (const content of paragraph.content) {
    const item = toItem(layout, content);
    if (!item) continue;
    const room = MAX_CHARACTERS - count;
    count += 'text' in item ? item.text.length : BOX_CHARACTERS;
    if (count > MAX_CHARACTERS) {
      if ('text' in item) items.push({ ...item, text: item.text.slice(0, room) });
      layout.warnings.add('truncated');
      break;
    }
    items.push(item);
  }
  layout.budget.spend(Math.min(count, MAX_CHARACTERS) + (paragraph.label?.text.length ?? 0));
  return items.map((item) => ('text' in item ? withReadableSymbols(item, layout.metrics) : item));
}

/** Without a leader a tab that only ends a line shows nothing, and the text before it is running text like any other. */
function withoutClosingTabs(items: (LayoutRun | Tab)[], { tabs = [] }: WordParagraph): (LayoutRun | Tab)[] {
  if (tabs.some(({ leader = 'none' }) => leader !== 'none')) return items;
  return items.filter((item, index) => {
    const next = items[index + 1];
    return !('isTab' in item && next && 'text' in next && next.text.startsWith('\n'));
  });
}

/** Stands the objects of every line on its baseline. */
function inlineObjects(layout: Layout, fragment: LayoutFragment, boxes: readonly LayoutBox[]): void {
  for (const box of boxes) {
    if (!box.lines.some((line) => line.pieces.some(isObject))) continue;
    if (!box.isSingle) {
      layout.warnings.add('inlineImages');
      continue;
    }
    fragment.isText = false;
    for (const { piece, x } of placePieces(box.lines[0]!, box.textX0, box.textX1, box.lineAlign)) {
      if (isObject(piece))
        append(fragment, layout.object(piece.object as WordDrawing), x, box.baseline - piece.height);
    }
  }
}

const roomOf = (border: Side) => (border ? border.space + border.points : 0);

/** From the text to the middle of a border's line. */
const reachOf = (border: Side, without: number) => (border ? border.space + border.points / 2 : without);

/** Frames content that lies between `x0` and `x1` with the borders and the shading of its paragraph. */
function decorate(content: LayoutFragment, paragraph: WordParagraph, x0: number, x1: number): LayoutFragment {
  const {
    borderTop: top,
    borderBottom: bottom,
    borderLeft: left,
    borderRight: right,
    fill = null,
    isFramedWithAbove: isJoined,
    isFramedWithBelow,
  } = paragraph;
  if (!(top || bottom || left || right || fill)) return content;
  const above = isJoined ? 0 : roomOf(top);
  const below = isFramedWithBelow ? 0 : roomOf(bottom);
  const framed = { ...emptyFragment(), height: above + content.height + below };
  append(framed, content, 0, above);
  framed.frames.push({
    x0: x0 - reachOf(left, PADDING_LEFT),
    x1: x1 + reachOf(right, PADDING_RIGHT),
    y0: (top?.points ?? 0) / 2,
    y1: framed.height - (bottom?.points ?? 0) / 2,
    borders: { top, bottom, left, right },
    fill,
    isJoined,
  });
  return framed;
}

export function layParagraph(
  layout: Layout,
  paragraph: WordParagraph,
  width: number,
  area: AreaFunction | undefined,
): LayoutFragment {
  const { left = 0, right = 0, first = 0 } = paragraph;
  const x1 = Math.max(left + 1, width - right);
  const room = { x0: left, x1, y: 0, align: ALIGNMENTS.get(paragraph.align) ?? 'left', area };
  const items = withoutClosingTabs(toRuns(layout, paragraph), paragraph);
  const isText = !paragraph.label && items.every((item): item is LayoutRun => !('isTab' in item));
  const boxes = isText
    ? textBoxes(layout, paragraph, items, { ...room, firstIndent: first })
    : tabbed(layout, paragraph, items, room);
  const fragment = { height: bottomOf(boxes), boxes: [...boxes], frames: [], pictures: [], isText };
  inlineObjects(layout, fragment, boxes);
  return decorate(fragment, paragraph, left + Math.min(first, 0), x1);
}

/**
 * As in Word, the larger of the space after one paragraph and the space before the next. Contextual spacing drops
 * either within a style.
 */
export function spaceBetween(previous: WordBlock | undefined, next: WordParagraph): number {
  if (previous?.type !== 'paragraph') return next.before ?? 0;
  const isSameStyle = previous.styleId === next.styleId;
  const after = isSameStyle && previous.contextual ? 0 : (previous.after ?? 0);
  const before = isSameStyle && next.contextual ? 0 : (next.before ?? 0);
  return Math.max(after, before);
}

/** Word ends a table with a paragraph where a cell or a section ends too. An empty one there takes no room. */
export function isEmptyAfterTable(block: WordBlock, previous: WordBlock | undefined): boolean {
  const isEmpty = block.type === 'paragraph' && block.content.length === 0 && block.floats.length === 0;
  return isEmpty && previous?.type === 'table';
}
