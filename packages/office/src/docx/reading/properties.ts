/*
 * Reads run and paragraph properties into plain objects in which a field is present only when the
 * markup says something usable about it. Each of the two readers walks the child elements and
 * looks up a handler by local name, so unknown elements are passed over. Null means "explicitly
 * none" and an absent field means "ask the layer below"; laying formats over each other by object
 * spread relies on that difference. `mergeParagraphs` does this for paragraphs and treats tab
 * stops apart, since those add up. Lengths leave here as points.
 */
import { type Font, shortFontName } from '../../font-metrics';
import { attribute, elements, first, isYes, localName, type XmlElement } from '../../xml';
import { TWIPS } from '../markup';
import { colorOf, fillOf, isOn, type Node, numberOf, pointsOf, setKnown, twips, valOf } from './values';

/**
 * `major` and `minor` stay undefined when the theme names no such font, and `fontName` then gives
 * no name either.
 */
export interface WordTheme {
  major?: string;
  minor?: string;
  /** By scheme name: "dk1", "accent2". */
  colors: ReadonlyMap<string, string>;
}

/** Colours are six hexadecimal digits without "#". */
export interface WordFont extends Font {
  caps?: boolean;
  hidden?: boolean;
  /**
   * Null takes away a highlight from a lower layer, whereas leaving the field out lets it through.
   */
  highlight?: string | null;
  shade?: string | null;
  /** Points above the baseline. */
  raise?: number;
  /** Small capitals, which are drawn as ordinary letters. */
  isApproximate?: boolean;
}

/** What one layer of formatting says about a run. */
export type RunFormat = Partial<WordFont>;

interface WordBorder {
  style: string;
  points: number;
  space: number;
  color: string;
}

/** Null says that there is no line; absent says nothing and leaves the answer to an outer layer. */
export type Side = WordBorder | null | undefined;

export interface Sides {
  top?: Side;
  bottom?: Side;
  left?: Side;
  right?: Side;
}

export interface TabStop {
  /**
   * The `w:val` as written, or "left" without one. "clear" is kept as a kind of its own, so a
   * consumer meets entries that are not real stops.
   */
  kind: string;
  position: number;
  leader?: string;
}

/** Lengths are points. */
export interface ParagraphFormat {
  align?: string;
  left?: number;
  right?: number;
  /** Negative for a hanging indent. */
  first?: number;
  before?: number;
  after?: number;
  lineRule?: string;
  /** Points for the rules "exact" and "atLeast", else a multiple of the natural height. */
  line?: number;
  tabs?: TabStop[];
  numberId?: string;
  /**
   * Counted from 0, and set to 0 when a `w:numPr` names no level.
   */
  level?: number;
  contextual?: boolean;
  breakBefore?: boolean;
  /** Stands on the page of the next paragraph. */
  keepNext?: boolean;
  widowControl?: boolean;
  borderTop?: Side;
  borderBottom?: Side;
  borderLeft?: Side;
  borderRight?: Side;
  /** Between paragraphs that would otherwise share one frame. */
  borderBetween?: Side;
  fill?: string;
}

/**
 * Frozen because one object is shared: a layer must be spread into a copy, not written onto this.
 */
export const DEFAULT_FONT: WordFont = Object.freeze({ name: 'Times New Roman', size: 10 });

/**
 * A map and not a plain object, so that a name like "constructor" from a file finds nothing.
 */
const HIGHLIGHTS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    yellow: 'FFFF00',
    green: '00FF00',
    cyan: '00FFFF',
    magenta: 'FF00FF',
    blue: '0000FF',
    red: 'FF0000',
    darkBlue: '000080',
    darkCyan: '008080',
    darkGreen: '008000',
    darkMagenta: '800080',
    darkRed: '800000',
    darkYellow: '808000',
    darkGray: '808080',
    lightGray: 'C0C0C0',
    black: '000000',
    white: 'FFFFFF',
  }),
);

const AUTO_SPACING = 14;
/**
 * The automatic line rule counts in parts of a single line, so 240 is one line and 360 is one and
 * a half.
 */
const UNITS_PER_LINE = 240;

// The limits of Word itself.
const MAX_FONT_SIZE = 1638;
const MAX_LINE_MULTIPLE = 132;
const MAX_TAB_STOPS = 64;

export function readTheme(root: Node): WordTheme {
  const fonts = first(root, 'themeElements', 'fontScheme');
  const colors = new Map<string, string>();
  for (const slot of elements(first(root, 'themeElements', 'clrScheme'))) {
    const [color] = elements(slot);
    // A system colour has a name such as "windowText" in `val` and its digits in `lastClr`, so
    // `lastClr` has to be tried first.
    const value = attribute(color, 'lastClr') ?? attribute(color, 'val');
    if (value !== undefined) colors.set(localName(slot), value);
  }
  return {
    major: attribute(first(fonts, 'majorFont', 'latin'), 'typeface'),
    minor: attribute(first(fonts, 'minorFont', 'latin'), 'typeface'),
    colors,
  };
}

function fontName(fonts: XmlElement, theme: WordTheme): string | undefined {
  // A theme reference beats a font given by name, even if the theme has no font for it. Slots that
  // do not start with "major" count as minor.
  const slot = attribute(fonts, 'asciiTheme') ?? attribute(fonts, 'hAnsiTheme');
  const name =
    slot === undefined
      ? (attribute(fonts, 'ascii') ?? attribute(fonts, 'hAnsi'))
      : theme[slot.startsWith('major') ? 'major' : 'minor'];
  return name ? shortFontName(name) : undefined;
}

/**
 * Undefined adds nothing to the format, as `Object.assign` skips it.
 */
type RunProperty = (node: XmlElement, theme: WordTheme) => RunFormat | undefined;

/** A format of one field, or nothing when the file gives no usable value. */
const only = <K extends keyof WordFont>(key: K, value: WordFont[K] | undefined): RunFormat | undefined =>
  value === undefined ? undefined : { [key]: value };

/** By the children of `w:rPr`. */
const RUN_PROPERTIES: ReadonlyMap<string, RunProperty> = new Map(
  Object.entries<RunProperty>({
    rFonts: (node, theme) => only('name', fontName(node, theme)),
    sz: (node) => {
      // Sizes are in half points, so 21 gives 10.5. Negative sizes are dropped, and those above
      // the limit are cut down to it.
      const size = pointsOf(valOf(node), 2);
      return size === undefined || size < 0 ? undefined : { size: Math.min(size, MAX_FONT_SIZE) };
    },
    b: (node) => ({ bold: isOn(node) }),
    i: (node) => ({ italic: isOn(node) }),
    u: (node) => ({ underline: isOn(node) }),
    strike: (node) => ({ strike: isOn(node) }),
    caps: (node) => ({ caps: isOn(node) }),
    vanish: (node) => ({ hidden: isOn(node) }),
    smallCaps: (node) => ({ isApproximate: isOn(node) }),
    color: (node) => only('color', colorOf(node, 'val')),
    shd: (node) => only('shade', colorOf(node, 'fill')),
    spacing: (node) => only('spacing', twips(node, 'val')),
    position: (node) => only('raise', pointsOf(valOf(node), 2)),
    highlight: (node) => {
      const name = valOf(node);
      // A name outside the table, "none" included, switches the highlight off. An element without
      // a value says nothing.
      return name ? { highlight: HIGHLIGHTS.get(name) ?? null } : undefined;
    },
    vertAlign: (node) => {
      const value = valOf(node);
      if (!value) return undefined;
      // "baseline" and unknown values become null, which undoes a superscript from a lower layer.
      return { vertical: value === 'superscript' || value === 'subscript' ? value : null };
    },
  }),
);

/** The fields that a `w:rPr` sets. */
export function readRunProperties(node: Node, theme: WordTheme): RunFormat {
  const format: RunFormat = {};
  for (const child of elements(node)) {
    // Later children win when an element is repeated.
    Object.assign(format, RUN_PROPERTIES.get(localName(child))?.(child, theme));
  }
  return format;
}

export function readBorder(node: Node): Side {
  // A missing element is silent, while an element that is there without a usable style means "no
  // line". `Side` depends on this difference.
  if (!node) return undefined;
  const style = valOf(node);
  if (!style || style === 'nil' || style === 'none') return null;
  return {
    style,
    points: Math.abs(pointsOf(attribute(node, 'sz'), 8) ?? 0.5),
    space: Math.abs(pointsOf(attribute(node, 'space'), 1) ?? 0),
    color: colorOf(node, 'color') ?? '000000',
  };
}

/** The lines of `w:tcBorders` and its like. Newer files name the left and right sides "start" and "end". */
export function readSides(node: Node): Sides {
  return {
    top: readBorder(first(node, 'top')),
    bottom: readBorder(first(node, 'bottom')),
    left: readBorder(first(node, 'left') ?? first(node, 'start')),
    right: readBorder(first(node, 'right') ?? first(node, 'end')),
  };
}

function readTabs(properties: XmlElement): TabStop[] {
  return elements(first(properties, 'tabs'), 'tab')
    .slice(0, MAX_TAB_STOPS)
    .map((tab) => ({
      kind: valOf(tab) ?? 'left',
      position: twips(tab, 'pos') ?? 0,
      leader: attribute(tab, 'leader'),
    }));
}

function readIndents(format: ParagraphFormat, indents: XmlElement): void {
  const hanging = twips(indents, 'hanging');
  setKnown(format, 'left', twips(indents, 'left') ?? twips(indents, 'start'));
  setKnown(format, 'right', twips(indents, 'right') ?? twips(indents, 'end'));
  // `0 - hanging` and not `-hanging`, because negating 0 gives -0, which strict comparisons tell
  // apart from 0.
  setKnown(format, 'first', hanging === undefined ? twips(indents, 'firstLine') : 0 - hanging);
}

function readSpacing(format: ParagraphFormat, spacing: XmlElement): void {
  for (const side of ['before', 'after'] as const) {
    const auto = attribute(spacing, `${side}Autospacing`);
    // Automatic spacing wins over a stated length on the same side.
    const points = isYes(auto) || auto === 'on' ? AUTO_SPACING : twips(spacing, side);
    if (points !== undefined) format[side] = Math.max(0, points);
  }
  const points = twips(spacing, 'line');
  // The rule and the value are set together. A `lineRule` without a usable `line` is ignored, so
  // an inherited value is never paired with a foreign rule.
  if (points === undefined) return;
  format.lineRule = attribute(spacing, 'lineRule') ?? 'auto';
  if (format.lineRule === 'exact' || format.lineRule === 'atLeast') {
    format.line = Math.abs(points);
  } else {
    // Lines without height would lie on top of each other.
    const multiple = (points * TWIPS) / UNITS_PER_LINE;
    format.line = multiple > 0 ? Math.min(multiple, MAX_LINE_MULTIPLE) : 1;
  }
}

type ParagraphProperty = (format: ParagraphFormat, node: XmlElement) => void;

/** By the children of `w:pPr`. */
const PARAGRAPH_PROPERTIES: ReadonlyMap<string, ParagraphProperty> = new Map(
  Object.entries<ParagraphProperty>({
    jc: (format, node) => setKnown(format, 'align', valOf(node)),
    ind: readIndents,
    spacing: readSpacing,
    contextualSpacing: (format, node) => setKnown(format, 'contextual', isOn(node)),
    pageBreakBefore: (format, node) => setKnown(format, 'breakBefore', isOn(node)),
    keepNext: (format, node) => setKnown(format, 'keepNext', isOn(node)),
    widowControl: (format, node) => setKnown(format, 'widowControl', isOn(node)),
    numPr: (format, node) => {
      setKnown(format, 'numberId', valOf(node, 'numId'));
      // Written even when `numId` is missing, so such a `w:numPr` still replaces an inherited
      // level.
      format.level = numberOf(valOf(node, 'ilvl')) ?? 0;
    },
    pBdr: (format, node) => {
      // A side that is absent leaves no field, and "nil" stores null, which removes an inherited
      // line.
      setKnown(format, 'borderTop', readBorder(first(node, 'top')));
      setKnown(format, 'borderBottom', readBorder(first(node, 'bottom')));
      setKnown(format, 'borderLeft', readBorder(first(node, 'left')));
      setKnown(format, 'borderRight', readBorder(first(node, 'right')));
      setKnown(format, 'borderBetween', readBorder(first(node, 'between')));
    },
  }),
);

/** The fields that a `w:pPr` sets. */
export function readParagraphProperties(node: Node): ParagraphFormat {
  const format: ParagraphFormat = {};
  if (!node) return format;
  for (const child of elements(node)) PARAGRAPH_PROPERTIES.get(localName(child))?.(format, child);
  const tabs = readTabs(node);
  // Tabs are left out when there are none, so the field is not present as an empty list.
  if (tabs.length > 0) format.tabs = tabs;
  setKnown(format, 'fill', fillOf(node));
  return format;
}

/** `extra` over `base`. Tab stops add up: a stop replaces or clears only the one at its own position. */
export function mergeParagraphs(base: ParagraphFormat, extra: ParagraphFormat): ParagraphFormat {
  // Fields of `extra` win, null included. A key holding undefined would also overwrite, which is
  // why the readers leave such keys out.
  const merged = { ...base, ...extra };
  if (base.tabs && extra.tabs) {
    const taken = new Set(extra.tabs.map(({ position }) => position));
    const kept = base.tabs.filter(({ position }) => !taken.has(position));
    // Stops at 36 and 72 with a "clear" at 36 and a stop at 108 over them give 72, clear 36, 108.
    // The list is not sorted by position. Cutting the kept stops to the last 64 stops the list
    // from growing along a long chain of styles.
    merged.tabs = [...kept.slice(-MAX_TAB_STOPS), ...extra.tabs];
  }
  return merged;
}
