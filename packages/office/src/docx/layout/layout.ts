import { liesOnItsSide, onItsSide } from '../../drawingml/outlines';
import type { FontMetrics } from '../../font-metrics';
import { PageBudget } from '../../page-budget';
import type { Warnings } from '../../page-items';
import type {
  FieldCode,
  TextBoxPart,
  TextFrame,
  WordBlock,
  WordDrawing,
  WordParagraph,
  WordTable,
} from '../reading/blocks';
import { type Container, container, exclude, floatPosition, lineArea } from './floats';
import {
  append,
  appendTurned,
  emptyFragment,
  itemCount,
  type LayoutFragment,
  verticalShift,
} from './fragment';
import type { AreaFunction, BoxRule } from './lines';
import { isEmptyAfterTable, layParagraph, spaceBetween } from './paragraph';
import { layTable, type TablePart, WORD_2013 } from './table';

/** The share of their width that the spaces of a justified line give up for one more word, since Word 2013. */
const MAX_SHRINK = 0.2;

/** Two hundred pages of dense tables take a little less, to lay them and again to draw them. */
export const WORD_WORK = 10_000_000;

interface LayoutOptions {
  metrics: FontMetrics;
  warnings: Warnings;
  defaultTab: number;
  /** Without one every line has a box of its own. */
  sharesBox?: BoxRule;
  fieldText?: (code: FieldCode) => string;
  compatibilityMode?: number;
}

const isHiddenEnd = (block: WordBlock, previous: WordBlock | undefined, blocks: readonly WordBlock[]) =>
  block === blocks.at(-1) && isEmptyAfterTable(block, previous);

/** Lays blocks into fragments. Paragraphs, tables and text boxes hold each other, and all come back through here. */
export class Layout {
  readonly metrics: FontMetrics;
  readonly warnings: Warnings;
  readonly defaultTab: number;
  readonly sharesBox: BoxRule;
  readonly compatibilityMode: number;
  readonly shrink: number;
  /**
   * Of one run over the document. The limit on pages does not bound the work: lines may have no height, and
   * headers and repeated rows multiply what a small file holds. Once it is spent, nothing more is laid.
   */
  budget: PageBudget;
  /** The cells of a worksheet hold upright text. */
  readonly #isForSheet: boolean;
  readonly #fieldText: (code: FieldCode) => string;
  #fieldsShown = 0;
  /** Balancing, a second pass and every page's header lay the same paragraphs again, nearly always as wide. */
  readonly #laid = new Map<WordParagraph, { width: number; fragment: LayoutFragment }>();

  constructor(options: LayoutOptions) {
    this.metrics = options.metrics;
    this.warnings = options.warnings;
    this.defaultTab = options.defaultTab;
    this.sharesBox = options.sharesBox ?? (() => false);
    this.#isForSheet = options.sharesBox !== undefined;
    this.compatibilityMode = options.compatibilityMode ?? WORD_2013;
    // Boxes are shared only on the way to a workbook, and a cell cannot narrow its spaces.
    this.shrink = options.sharesBox || this.compatibilityMode < WORD_2013 ? 0 : MAX_SHRINK;
    this.budget = new PageBudget(options.warnings, WORD_WORK);
    this.#fieldText = options.fieldText ?? (() => '1');
  }

  field(code: FieldCode): string {
    this.#fieldsShown += 1;
    return this.#fieldText(code);
  }

  paragraph(paragraph: WordParagraph, width: number, area?: AreaFunction): LayoutFragment {
    if (this.budget.isSpent) return emptyFragment();
    const known = this.#laid.get(paragraph);
    if (known?.width === width && !area) return known.fragment;
    const fieldsShown = this.#fieldsShown;
    const fragment = layParagraph(this, paragraph, width, area);
    const isLasting = !area && this.#fieldsShown === fieldsShown && !this.budget.isSpent;
    if (isLasting) this.#laid.set(paragraph, { width, fragment });
    return fragment;
  }

  table(table: WordTable, width: number, place: Container): Iterable<TablePart> {
    return this.budget.isSpent ? [] : layTable(this, table, width, place);
  }

  /** The parts of a drawing, from its top-left corner. */
  object({ parts }: WordDrawing, isBehind = false): LayoutFragment {
    const fragment = emptyFragment();
    this.budget.spendOnItems(parts.length);
    for (const part of parts) {
      const { x, y, width, height } = part;
      if ('blocks' in part) this.#textBox(fragment, part);
      else fragment.pictures.push({ ...part, x0: x, x1: x + width, y0: y, y1: y + height, isBehind });
    }
    return fragment;
  }

  /** The floating objects of a paragraph whose top lies at `y`. The container learns where they keep text away. */
  floats(paragraph: WordParagraph, width: number, y: number, place: Container): LayoutFragment {
    const fragment = emptyFragment();
    for (const object of paragraph.floats) {
      const corner = floatPosition(object, width, y, place);
      append(fragment, this.object(object, object.isBehind), corner.x, corner.y);
      exclude(place, object, corner.x, corner.y);
    }
    return fragment;
  }

  /** Blocks below each other, where no page ends: in a cell, a text box, a header or a footer. */
  stack(blocks: readonly WordBlock[], width: number, place = container()): LayoutFragment {
    const stacked = emptyFragment();
    let previous: WordBlock | undefined;
    for (const block of blocks) {
      if (this.budget.isSpent || isHiddenEnd(block, previous, blocks)) break;
      if (block.type === 'table') {
        for (const { fragment, x } of this.table(block, width, place)) this.put(stacked, fragment, x);
      } else if (block.frame && block !== blocks.at(-1)) {
        this.#textFrame(stacked, block, block.frame, width, place);
        continue;
      } else {
        stacked.height += spaceBetween(previous, block);
        if (block.floats.length > 0) append(stacked, this.floats(block, width, stacked.height, place), 0, 0);
        this.put(stacked, this.paragraph(block, width, lineArea(place, stacked.height)), 0);
      }
      previous = block;
    }
    if (previous?.type === 'paragraph') stacked.height += previous.after ?? 0;
    return stacked;
  }

  /** Adds a fragment below what the target holds. */
  put(target: LayoutFragment, fragment: LayoutFragment, x: number): void {
    if (!this.budget.spendOnItems(itemCount(fragment))) return;
    const above = target.frames.at(-1);
    append(target, fragment, x, target.height);
    target.height += fragment.height;
    if (!above || !fragment.frames.at(-1)?.isJoined) return;
    const { x0, x1, y1 } = target.frames.at(-1)!;
    if (above.x0 !== x0 || above.x1 !== x1) return;
    above.y1 = y1;
    target.frames.pop();
  }

  /** Stands a paragraph beside the text that comes next. */
  #textFrame(
    target: LayoutFragment,
    paragraph: WordParagraph,
    frame: TextFrame,
    room: number,
    place: Container,
  ): void {
    const lines = this.paragraph(paragraph, room).boxes.flatMap((box) => box.lines);
    const width = frame.width ?? lines.reduce((widest, { used }) => Math.max(widest, used), 0);
    const laid = this.paragraph(paragraph, width);
    const object = { ...frame, width, height: laid.height };
    const { x, y } = floatPosition(object, room, target.height, place);
    // The paragraphs of one frame say the same of it, and stand below each other.
    const top = y + (lineArea(place, y)?.(0, laid.height, x, x + width).skip ?? 0);
    append(target, laid, x, top);
    exclude(place, object, x, top);
  }

  #textBox(target: LayoutFragment, part: TextBoxPart): void {
    const { blocks, insets, vertical, angle = 0 } = part;
    if (angle !== 0 && this.#isForSheet) this.warnings.add('rotation');
    const { x, y, width, height } = this.#isForSheet && liesOnItsSide(angle) ? onItsSide(part) : part;
    const content = this.stack(blocks, Math.max(1, width - insets.left - insets.right));
    const shift = verticalShift(vertical, height - insets.top - insets.bottom - content.height);
    const [dx, dy] = [x + insets.left, y + insets.top + shift];
    const turn = { angle, x: x + width / 2, y: y + height / 2 };
    if (angle === 0 || this.#isForSheet) append(target, content, dx, dy);
    else appendTurned(target, content, dx, dy, turn);
  }
}
