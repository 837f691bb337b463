/** Reads the paragraphs of a text body: each format is the nearest one along the chain that the shape inherits. */
import { clamp } from '@qor/core/numbers';
import type { Font } from '../font-metrics';
import type { LineAlignment, TextRun } from '../text-layout';
import {
  attribute,
  elements,
  first,
  isYes,
  localName,
  numberAttribute,
  textOf,
  type XmlElement,
} from '../xml';
import { pointsAt, shareAt } from './markup';
import type { Theme } from './theme';

const DEFAULT_POINTS = 18;
/** Sizes of fonts and spacings in points are written in hundredths. */
const HUNDREDTHS = 100;
/** The bounds of `lvl` and `startAt` in the schema. */
const DEEPEST_LEVEL = 8;
const MAX_START = 32_767;
const ALIGNMENTS: ReadonlyMap<string, LineAlignment> = new Map([
  ['ctr', 'center'],
  ['r', 'right'],
  ['just', 'justify'],
  ['dist', 'justify'],
]);
const BULLET_KINDS = new Set(['buNone', 'buChar', 'buAutoNum', 'buBlip']);
/** Their signs sit on the codes of ordinary letters, which is what another font would show. */
const SYMBOL_FONT = /wingdings|symbol|webdings/i;
const BULLET = '•';
const ROMAN_ONES = ['', 'I', 'II', 'III', 'IV', 'V', 'VI', 'VII', 'VIII', 'IX'];
const LETTERS = 'abcdefghijklmnopqrstuvwxyz';

const arabicPeriod = (number: number) => `${number}.`;
const letter = (number: number) => LETTERS[(number - 1) % LETTERS.length]!;
const roman = (number: number) => 'X'.repeat(Math.floor(number / 10)) + ROMAN_ONES[number % 10];

const NUMBER_FORMATS = new Map<string, (number: number) => string>([
  ['arabicPeriod', arabicPeriod],
  ['arabicParenR', (number) => `${number})`],
  ['alphaLcPeriod', (number) => `${letter(number)}.`],
  ['alphaLcParenR', (number) => `${letter(number)})`],
  ['alphaUcPeriod', (number) => `${letter(number).toUpperCase()}.`],
  ['romanUcPeriod', (number) => `${roman(number)}.`],
  ['romanLcPeriod', (number) => `${roman(number).toLowerCase()}.`],
]);

/** Nearest first; a link that a shape doesn't have is absent. */
export type Chain = readonly (XmlElement | undefined)[];

/** What the paragraphs of one text body inherit. */
export interface TextStyles {
  /** The `a:lstStyle` of the shape and of the placeholders behind it. */
  lists: Chain;
  /** The master's text style and the presentation's. */
  bases: Chain;
  /** Where no format states a colour. */
  color: string;
  /** Wins over the colours of the bases, not over those of the lists. */
  strong: string | null;
  isBold?: boolean;
  /** The size where no format states one. */
  points?: number;
}

interface TextContext extends TextStyles {
  theme: Theme;
  slideNumber: number;
  /** The shrinking that the file recorded for a text that had to fit its box. */
  fontScale: number;
}

/** A share of a line's height, or points. */
export interface Spacing {
  share?: number;
  points?: number;
}

export interface TextParagraph {
  /** The runs between its line breaks. */
  parts: TextRun[][];
  font: Font;
  align: LineAlignment;
  marginLeft: number;
  /** Of the first line; negative where the bullet hangs. */
  indent: number;
  bullet: TextRun | null;
  line: Spacing;
  before: Spacing;
  after: Spacing;
}

/** The first value that a link of the chain gives. */
export function nearest<Value>(
  chain: Chain,
  read: (node: XmlElement) => Value | null | undefined,
): Value | undefined {
  for (const node of chain) {
    const value = node && read(node);
    if (value != null) return value;
  }
  return undefined;
}

const nearestAttribute = (chain: Chain, name: string) => nearest(chain, (node) => attribute(node, name));

/** `own` are the run properties that the slide and its placeholders state, `bases` those behind them. */
function fontOf(own: Chain, bases: Chain, context: TextContext): Font {
  const { theme } = context;
  const all = [...own, ...bases];
  const fill = (node: XmlElement) => theme.fill(node);
  const bold = nearestAttribute(all, 'b');
  const hundredths =
    nearest(all, (node) => numberAttribute(node, 'sz')) ?? (context.points ?? DEFAULT_POINTS) * HUNDREDTHS;
  const baseline = nearest(all, (node) => shareAt(node, 'baseline')) ?? 0;
  const script = baseline > 0 ? 'superscript' : 'subscript';
  return {
    name: theme.font(nearest(all, (node) => attribute(first(node, 'latin'), 'typeface') || null) ?? '+mn-lt'),
    size: (hundredths / HUNDREDTHS) * context.fontScale,
    bold: bold === undefined ? (context.isBold ?? false) : isYes(bold),
    italic: isYes(nearestAttribute(all, 'i')),
    underline: (nearestAttribute(all, 'u') ?? 'none') !== 'none',
    strike: (nearestAttribute(all, 'strike') ?? 'noStrike') !== 'noStrike',
    vertical: baseline === 0 ? null : script,
    color: nearest(own, fill) ?? context.strong ?? nearest(bases, fill) ?? context.color,
  };
}

function runText(run: XmlElement, slideNumber: number): string {
  const text = textOf(first(run, 't'));
  if (localName(run) === 'fld') return attribute(run, 'type') === 'slidenum' ? String(slideNumber) : text;
  return attribute(first(run, 'rPr'), 'cap') === 'all' ? text.toUpperCase() : text;
}

function spacingOf(styles: Chain, name: 'lnSpc' | 'spcBef' | 'spcAft'): Spacing {
  const node = nearest(styles, (style) => first(style, name));
  const hundredths = numberAttribute(first(node, 'spcPts'), 'val');
  return { share: shareAt(first(node, 'spcPct'), 'val'), points: hundredths && hundredths / HUNDREDTHS };
}

/** The sign or number before a paragraph. `counters` holds the last number of each level, and is brought up to date. */
function bulletText(styles: Chain, level: number, counters: number[]): string | null {
  const bullet = nearest(styles, (style) =>
    elements(style).find((child) => BULLET_KINDS.has(localName(child))),
  );
  const kind = bullet ? localName(bullet) : 'buNone';
  const last = counters[level];
  counters.length = level;
  if (kind === 'buAutoNum') {
    const start = clamp(Math.trunc(numberAttribute(bullet, 'startAt') ?? 1), 1, MAX_START);
    const number = last === undefined ? start : last + 1;
    counters[level] = number;
    return (NUMBER_FORMATS.get(attribute(bullet, 'type') ?? '') ?? arabicPeriod)(number);
  }
  if (kind === 'buNone') return null;
  const typeface = nearest(styles, (style) => attribute(first(style, 'buFont'), 'typeface') || null) ?? '';
  return kind === 'buBlip' || SYMBOL_FONT.test(typeface) ? BULLET : attribute(bullet, 'char') || BULLET;
}

function readParagraph(node: XmlElement, context: TextContext, counters: number[]): TextParagraph {
  const properties = first(node, 'pPr');
  const level = clamp(Math.trunc(numberAttribute(properties, 'lvl') ?? 0), 0, DEEPEST_LEVEL);
  const ofLevel = (chain: Chain) => chain.map((list) => first(list, `lvl${level + 1}pPr`));
  const own = [properties, ...ofLevel(context.lists)];
  const bases = ofLevel(context.bases);
  const styles = [...own, ...bases];
  const [ownRuns, baseRuns] = [own, bases].map((chain) => chain.map((style) => first(style, 'defRPr')));
  const fontWith = (runProperties: XmlElement | undefined) =>
    fontOf([runProperties, ...ownRuns!], baseRuns!, context);

  const parts: TextRun[][] = [[]];
  for (const child of elements(node)) {
    const kind = localName(child);
    if (kind === 'br') parts.push([]);
    if (kind !== 'r' && kind !== 'fld') continue;
    parts.at(-1)!.push({ text: runText(child, context.slideNumber), font: fontWith(first(child, 'rPr')) });
  }
  const runs = parts.flat();
  const font = runs[0]?.font ?? fontWith(first(node, 'endParaRPr'));
  // A blank paragraph has no bullet, and ends the numbering of its level like any other without one.
  const bullet = bulletText(runs.some(({ text }) => text.trim()) ? styles : [], level, counters);
  const color = context.theme.color(nearest(styles, (style) => first(style, 'buClr'))) ?? font.color;
  return {
    parts,
    font,
    align: ALIGNMENTS.get(nearestAttribute(styles, 'algn') ?? '') ?? 'left',
    marginLeft: nearest(styles, (style) => pointsAt(style, 'marL')) ?? 0,
    indent: nearest(styles, (style) => pointsAt(style, 'indent')) ?? 0,
    bullet:
      bullet === null ? null : { text: bullet, font: { ...font, underline: false, strike: false, color } },
    line: spacingOf(styles, 'lnSpc'),
    before: spacingOf(styles, 'spcBef'),
    after: spacingOf(styles, 'spcAft'),
  };
}

/** One at a time, so that a caller may stop. */
export function* readParagraphs(body: XmlElement, context: TextContext): Generator<TextParagraph> {
  const counters: number[] = [];
  for (const node of elements(body, 'p')) yield readParagraph(node, context, counters);
}
