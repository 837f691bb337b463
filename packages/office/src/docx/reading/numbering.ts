import { attribute, elements, first, type XmlElement } from '../../xml';
import {
  type ParagraphFormat,
  type RunFormat,
  readParagraphProperties,
  readRunProperties,
  type WordTheme,
} from './properties';
import { type Node, numberOf, valOf } from './values';

export interface ListLabel {
  text: string;
  /** What follows the label: "tab", "space" or "nothing". */
  suffix: string;
  paragraph: ParagraphFormat;
  run: RunFormat;
}

/** A `w:lvl`. Its text holds "%1" to "%9" for the counts of the levels. */
interface Level extends ListLabel {
  start: number;
  /** The list begins anew here (`w:startOverride`), as after Word's "Restart at 1". */
  isRestart: boolean;
  format: string;
}

type Levels = (Level | undefined)[];

/** A `w:num`: the levels of an abstract numbering, with its own overrides. */
interface List {
  abstractId: string | undefined;
  levels: Levels;
}

const LEVELS = 9;
const ALPHABET = 'abcdefghijklmnopqrstuvwxyz';
/** Letters and Roman numerals grow with the value itself, so larger values are written in digits. */
const MAX_LETTERED = 30 * ALPHABET.length;
const MAX_ROMAN = 32_767;
const ROMAN = Object.entries({
  m: 1000,
  cm: 900,
  d: 500,
  cd: 400,
  c: 100,
  xc: 90,
  l: 50,
  xl: 40,
  x: 10,
  ix: 9,
  v: 5,
  iv: 4,
  i: 1,
});

function letters(value: number): string {
  if (value > MAX_LETTERED) return String(value);
  if (value < 1) return '';
  return ALPHABET[(value - 1) % ALPHABET.length]!.repeat(Math.ceil(value / ALPHABET.length));
}

function roman(value: number): string {
  if (value > MAX_ROMAN) return String(value);
  let text = '';
  let rest = value;
  for (const [numeral, worth] of ROMAN) {
    for (; rest >= worth; rest -= worth) text += numeral;
  }
  return text;
}

/** A count in a `w:numFmt`. */
export function formatNumber(value: number, format: string | undefined): string {
  switch (format) {
    case 'lowerLetter':
      return letters(value);
    case 'upperLetter':
      return letters(value).toUpperCase();
    case 'lowerRoman':
      return roman(value);
    case 'upperRoman':
      return roman(value).toUpperCase();
    case 'decimalZero':
      return String(value).padStart(2, '0');
    case 'numberInDash':
      return `- ${value} -`;
    case 'none':
      return '';
    default:
      return String(value);
  }
}

function wholeNumber(text: string | undefined): number | undefined {
  const value = numberOf(text);
  return value === undefined ? undefined : Math.trunc(value);
}

/** The children of a name that stand for one of the nine levels, each with its `w:ilvl`. */
function byLevel(node: Node, name: string): [number, XmlElement][] {
  return elements(node, name)
    .map((child): [number, XmlElement] => [wholeNumber(attribute(child, 'ilvl')) ?? -1, child])
    .filter(([index]) => index >= 0 && index < LEVELS);
}

function readLevel(node: XmlElement, theme: WordTheme): Level {
  return {
    start: wholeNumber(valOf(node, 'start')) ?? 1,
    isRestart: false,
    format: valOf(node, 'numFmt') ?? 'decimal',
    text: valOf(node, 'lvlText') ?? '',
    suffix: valOf(node, 'suff') ?? 'tab',
    paragraph: readParagraphProperties(first(node, 'pPr')),
    run: readRunProperties(first(node, 'rPr'), theme),
  };
}

function readLists(root: Node, theme: WordTheme): Map<string | undefined, List> {
  const abstracts = new Map<string | undefined, Levels>();
  for (const node of elements(root, 'abstractNum')) {
    const levels: Levels = [];
    for (const [index, level] of byLevel(node, 'lvl')) levels[index] ??= readLevel(level, theme);
    abstracts.set(attribute(node, 'abstractNumId'), levels);
  }
  const lists = new Map<string | undefined, List>();
  for (const node of elements(root, 'num')) {
    const abstractId = valOf(node, 'abstractNumId');
    const levels = [...(abstracts.get(abstractId) ?? [])];
    for (const [index, override] of byLevel(node, 'lvlOverride')) {
      const own = first(override, 'lvl');
      const level = own ? readLevel(own, theme) : levels[index];
      if (!level) continue;
      const start = wholeNumber(valOf(override, 'startOverride'));
      levels[index] = start === undefined ? level : { ...level, start, isRestart: true };
    }
    lists.set(attribute(node, 'numId'), { abstractId, levels });
  }
  return lists;
}

function labelText({ text, format }: Level, levels: Levels, counts: readonly number[]): string {
  if (format === 'bullet') return text;
  let written = 0;
  return text.replace(/%(\d)/g, (_, digit: string) => {
    written += 1;
    if (written > LEVELS) return '';
    const index = Number(digit) - 1;
    return formatNumber(counts[index] ?? levels[index]?.start ?? 1, levels[index]?.format);
  });
}

/** The running counts of a document's lists. Paragraphs must be asked for in document order, each once. */
export class Numbering {
  readonly #lists: Map<string | undefined, List>;
  /** By abstract numbering, not by list: two lists over one abstract numbering go on with one count. */
  readonly #counters = new Map<string | undefined, number[]>();
  /** The levels whose restart has happened: it is only for the first paragraph that a list has there. */
  readonly #restarted = new Set<Level>();

  constructor(root: Node, theme: WordTheme) {
    this.#lists = readLists(root, theme);
  }

  /** Counts a paragraph and gives its label. The id "0" switches off the list that a style gave. */
  next(numberId: string, index: number): ListLabel | null {
    const list = numberId === '0' ? undefined : this.#lists.get(numberId);
    const level = list?.levels[index];
    if (!list || !level) return null;
    // Deeper levels are forgotten, so they start again.
    const counts = (this.#counters.get(list.abstractId) ?? []).slice(0, index + 1);
    const begins = counts[index] === undefined || (level.isRestart && !this.#restarted.has(level));
    this.#restarted.add(level);
    counts[index] = begins ? level.start : counts[index]! + 1;
    this.#counters.set(list.abstractId, counts);
    const { suffix, paragraph, run } = level;
    return { text: labelText(level, list.levels, counts), suffix, paragraph, run };
  }
}
