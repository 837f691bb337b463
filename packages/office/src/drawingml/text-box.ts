import type { FontMetrics } from '../font-metrics';
import type { PageBudget } from '../page-budget';
import { lineTextItems, textItem } from '../page-items';
import type { PageRect, TextItem } from '../page-model';
import { type LayoutLine, layoutLines } from '../text-layout';
import { attribute, first, type XmlElement } from '../xml';
import { pointsAt, shareAt } from './markup';
import { onItsSide } from './outlines';
import {
  type Chain,
  nearest,
  readParagraphs,
  type Spacing,
  type TextParagraph,
  type TextStyles,
} from './paragraphs';
import { stretchedText, turned } from './placed-drawing';
import type { Theme } from './theme';

const DEFAULT_INSETS = Object.freeze({ lIns: 7.2, rIns: 7.2, tIns: 3.6, bIns: 3.6 });
const UNWRAPPED_WIDTH = 10_000;
/** The angles of `vert`. Letters that would stand upright below each other lie on their sides, too. */
const SIDEWAYS: ReadonlyMap<string, number> = new Map([
  ['vert', 90],
  ['eaVert', 90],
  ['vert270', -90],
]);
/** Of what a line's spacing adds or takes, this share is above its baseline. */
const SPACING_ABOVE = 0.8;

interface TextBoxOptions extends TextStyles {
  /** The `a:bodyPr` of the shape and of the placeholders behind it. */
  bodies: Chain;
  /** An anchor that wins over theirs. */
  vertical?: string;
}

/** The angle at which a body's lines run. */
export const sidewaysAngle = (body: XmlElement | undefined) =>
  SIDEWAYS.get(attribute(body, 'vert') ?? '') ?? 0;

/** What the body properties make of a box. */
interface Frame extends PageRect {
  wraps: boolean;
  anchor: string | undefined;
  fontScale: number;
  spacingScale: number;
}

/** A line at its distance from the top of the text. */
interface StackedLine {
  line: LayoutLine;
  paragraph: TextParagraph;
  baseline: number;
  isFirst: boolean;
  isLast: boolean;
}

function frameOf(box: PageRect, { bodies, vertical }: TextBoxOptions): Frame {
  const inset = (side: keyof typeof DEFAULT_INSETS) =>
    nearest(bodies, (body) => pointsAt(body, side)) ?? DEFAULT_INSETS[side];
  const autofit = nearest(bodies, (body) => first(body, 'normAutofit'));
  return {
    x: box.x + inset('lIns'),
    y: box.y + inset('tIns'),
    width: Math.max(1, box.width - inset('lIns') - inset('rIns')),
    height: box.height - inset('tIns') - inset('bIns'),
    wraps: nearest(bodies, (body) => attribute(body, 'wrap')) !== 'none',
    anchor: vertical ?? nearest(bodies, (body) => attribute(body, 'anchor')),
    fontScale: shareAt(autofit, 'fontScale') ?? 1,
    spacingScale: 1 - (shareAt(autofit, 'lnSpcReduction') ?? 0),
  };
}

/** The words of `textPlain` fill their box, as older WordArt does. */
function stretchedLines(paragraphs: Iterable<TextParagraph>, { x, y, width, height }: Frame): TextItem[] {
  const lines = Array.from(paragraphs, ({ parts }) => parts)
    .flat()
    .filter((runs) => runs.some(({ text }) => text.trim()));
  const pitch = height / lines.length;
  return lines.map((runs, index) => {
    const text = runs.map((run) => run.text).join('');
    return stretchedText(text, runs[0]!.font, { x, y: y + index * pitch, width, height: pitch });
  });
}

interface TextBoxParts {
  theme: Theme;
  metrics: FontMetrics;
  slideNumber: number;
  budget: PageBudget;
}

/** Lays out the texts of one slide or sheet. Nothing is clipped: a text may run out of its box, as it does there. */
export class TextBox {
  readonly #parts: TextBoxParts;

  constructor(parts: TextBoxParts) {
    this.#parts = parts;
  }

  items(body: XmlElement | undefined, box: PageRect, options: TextBoxOptions): TextItem[] {
    const angle = nearest(options.bodies, (node) => sidewaysAngle(node) || null);
    if (!angle) return this.#uprightItems(body, box, options);
    return turned(this.#uprightItems(body, onItsSide(box), options), box, angle);
  }

  #uprightItems(body: XmlElement | undefined, box: PageRect, options: TextBoxOptions): TextItem[] {
    if (!body) return [];
    const { theme, slideNumber } = this.#parts;
    const frame = frameOf(box, options);
    const paragraphs = readParagraphs(body, { ...options, theme, slideNumber, fontScale: frame.fontScale });
    const warp = nearest(options.bodies, (node) => first(node, 'prstTxWarp'));
    if (attribute(warp, 'prst') === 'textPlain') return stretchedLines(paragraphs, frame);
    const { lines, height } = this.#stack(paragraphs, frame);
    const free = frame.height - height;
    let top = frame.y;
    if (frame.anchor === 'ctr') top += free / 2;
    if (frame.anchor === 'b') top += free;
    return lines.flatMap((line) => this.#lineItems(line, frame, top));
  }

  /** How far the first line gives way to a bullet that doesn't hang far enough: it would lie on the first letter. */
  #bulletPush({ bullet, indent }: TextParagraph): number {
    return bullet
      ? Math.max(0, this.#parts.metrics.width(bullet.text, bullet.font) + Math.min(indent, 0))
      : 0;
  }

  #breakLines(paragraph: TextParagraph, frame: Frame): LayoutLine[] {
    const { parts, font, marginLeft, indent } = paragraph;
    const firstIndent = Math.max(indent, 0) + this.#bulletPush(paragraph);
    const { metrics, budget } = this.#parts;
    const width = frame.wraps ? Math.max(1, frame.width - marginLeft) : UNWRAPPED_WIDTH;
    return parts.flatMap((runs, index) => {
      const characters = runs.reduce((count, { text }) => count + text.length, 0);
      if (!budget.spendOnItems(runs.length + 1) || !budget.spendOnCharacters(characters)) return [];
      return layoutLines(runs, { width, metrics, font, firstIndent: index === 0 ? firstIndent : 0 });
    });
  }

  /** The space before the first paragraph and after the last doesn't count. */
  #stack(paragraphs: Iterable<TextParagraph>, frame: Frame): { lines: StackedLine[]; height: number } {
    const { metrics, budget } = this.#parts;
    const stacked: StackedLine[] = [];
    let y = 0;
    let after = 0;
    for (const paragraph of paragraphs) {
      if (!budget.spend(paragraph.bullet?.text.length ?? 0)) break;
      const space = ({ share, points = 0 }: Spacing) =>
        (share === undefined ? points : share * metrics.line(paragraph.font).height) * frame.spacingScale;
      if (stacked.length > 0) y += after + space(paragraph.before);
      const { share: lineShare = 1, points: exact = 0 } = paragraph.line;
      const lines = this.#breakLines(paragraph, frame);
      for (const [index, line] of lines.entries()) {
        const taken = exact > 0 ? exact : line.height * lineShare * frame.spacingScale;
        const baseline = y + SPACING_ABOVE * (taken - line.height) + line.ascent;
        stacked.push({ line, paragraph, baseline, isFirst: index === 0, isLast: index === lines.length - 1 });
        y += taken;
      }
      after = space(paragraph.after);
    }
    return { lines: stacked, height: y };
  }

  #lineItems(
    { line, paragraph, baseline, isFirst, isLast }: StackedLine,
    frame: Frame,
    top: number,
  ): TextItem[] {
    const { align, marginLeft, indent, bullet } = paragraph;
    const y = top + baseline;
    const start = frame.x + marginLeft + line.indent;
    const isCenteredOnBox = !frame.wraps && align === 'center';
    const startsLeft = frame.wraps ? align === 'justify' && isLast : !isCenteredOnBox;
    const left = isCenteredOnBox ? frame.x : start;
    const pieces = lineTextItems(line, left, frame.x + frame.width, y, startsLeft ? 'left' : align);
    const items = pieces.filter(({ text }) => text.trim());
    if (!isFirst || !bullet) return items;
    const x = Math.min((pieces[0]?.x ?? start) + Math.min(indent, 0), start) - this.#bulletPush(paragraph);
    return [
      textItem(x, y, bullet.text, this.#parts.metrics.width(bullet.text, bullet.font), bullet.font),
      ...items,
    ];
  }
}
