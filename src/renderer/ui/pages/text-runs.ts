/**
 * What keeps the text of a page cheap. Chromium lays out, paints and prints a text with a `textLength` letter by
 * letter, and every element has its price too: word by word at given lengths, a page costs twenty times as much.
 */
import { substituteFor } from '@qor/office/font-metrics';
import type { PageFont, PageItem, TextItem } from '@qor/office/page-model';

/** In points. Items are rounded to hundredths, so gaps that were equal differ by so much. */
const GAP_TOLERANCE = 0.035;
/** In points: less than a dot of a printer. */
const WIDTH_TOLERANCE = 0.1;
/** Large, so that no measure is rounded to pixels. */
const MEASURED_SIZE = 100;
/** With at most one space behind it. `word-spacing` would widen a no-break space too. */
const WORD = /^[^ \u00a0]+ ?$/;

/** One text element. `widening` is what its spaces add to their own widths, all together; `width` includes it. */
export interface TextRun extends TextItem {
  wordSpacing?: number;
  widening?: number;
}

const isWord = (item: PageItem | undefined): item is TextItem =>
  item?.type === 'text' &&
  !(item.turn || item.isStretched || item.font.underline || item.font.strike) &&
  WORD.test(item.text);

const looksTheSame = (one: PageFont, other: PageFont) =>
  one.name === other.name &&
  one.size === other.size &&
  one.bold === other.bold &&
  one.italic === other.italic &&
  one.color === other.color;

const gapBetween = (word: TextItem, next: TextItem) => next.x - word.x - word.width;

/** The words from `start` on that follow each other on one baseline at equal gaps. */
function wordsFrom(items: readonly PageItem[], start: number): TextItem[] {
  const words: TextItem[] = [];
  for (let next = items[start]; isWord(next); next = items[start + words.length]) {
    const last = words.at(-1);
    if (last && !(last.text.endsWith(' ') && last.y === next.y && looksTheSame(last.font, next.font))) break;
    if (words[1] && Math.abs(gapBetween(last!, next) - gapBetween(words[0]!, words[1])) > GAP_TOLERANCE)
      break;
    words.push(next);
  }
  return words;
}

function runOf(words: readonly TextItem[]): TextRun {
  const [first, last] = [words[0]!, words.at(-1)!];
  const span = last.x + last.width - first.x;
  const wordSpacing = (span - words.reduce((sum, { width }) => sum + width, 0)) / (words.length - 1);
  // A space at the end is widened like the others.
  const trailing = last.text.endsWith(' ') ? wordSpacing : 0;
  const widening = wordSpacing * (words.length - 1) + trailing;
  return {
    ...first,
    text: words.map(({ text }) => text).join(''),
    width: span + trailing,
    wordSpacing,
    widening,
  };
}

/** The items, with the words of each justified line as one run. */
export function joinWords(items: readonly PageItem[]): (PageItem | TextRun)[] {
  const joined: (PageItem | TextRun)[] = [];
  for (let index = 0; index < items.length; ) {
    const words = wordsFrom(items, index);
    joined.push(words.length > 1 ? runOf(words) : items[index]!);
    index += Math.max(1, words.length);
  }
  return joined;
}

export const fontFamilyOf = ({ name }: PageFont) =>
  `"${name.replace(/["\\]/g, '')}", "${substituteFor(name)}", serif`;

const rulers = new Map<string, OffscreenCanvasRenderingContext2D>();

/** Measures as the style sheet draws: without kerning, ligatures and hinting. */
function rulerOf(font: PageFont): OffscreenCanvasRenderingContext2D {
  const name = `${font.italic ? 'italic' : 'normal'} ${font.bold ? 700 : 400} ${MEASURED_SIZE}px ${fontFamilyOf(font)}`;
  const known = rulers.get(name);
  if (known) return known;
  const ruler = new OffscreenCanvas(1, 1).getContext('2d')!;
  ruler.font = name;
  ruler.fontKerning = 'none';
  ruler.textRendering = 'geometricPrecision';
  // A canvas has no other way to turn ligatures off.
  ruler.letterSpacing = '0.0001px';
  rulers.set(name, ruler);
  return ruler;
}

/** Whether the font that the window has draws a text wider or narrower than the layout measured it. */
export function needsStretching({ text, width, font, widening = 0 }: TextRun): boolean {
  if (width <= 0 || !text.trim()) return false;
  const natural = (rulerOf(font).measureText(text).width * font.size) / MEASURED_SIZE;
  return Math.abs(natural + widening - width) > WIDTH_TOLERANCE;
}
