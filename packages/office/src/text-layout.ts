import type { Font, FontMetrics } from './font-metrics';

/** Text in one font. */
export interface TextRun {
  text: string;
  font: Font;
  /** Where the first character stands in its paragraph; null for text that has no place there. */
  offset?: number | null;
  /** The dots of a tab: laid whole, though they stand for a single character. */
  isLeader?: boolean;
}

/** A picture or the like, standing on the baseline like a word. */
export interface ObjectRun {
  /** The caller's own value, passed through. */
  object: unknown;
  width: number;
  height: number;
  font?: Font;
  offset?: number | null;
}

export type LayoutRun = TextRun | ObjectRun;

/** A word or the part of a word in one font, a run of spaces, a dash, or one character of a word cut apart. */
export interface TextPiece extends TextRun {
  offset: number | null;
  width: number;
}

export type LinePiece = TextPiece | ObjectRun;

/** How far a line stays away from the edges, and how far it moves down to find room. */
export interface LineArea {
  left: number;
  right: number;
  skip: number;
}

/** All sizes are points. */
export interface LayoutLine extends LineArea {
  /** With the spaces at its end. */
  pieces: LinePiece[];
  /** The indent and all pieces. */
  used: number;
  indent: number;
  height: number;
  /** From the top of the line to its baseline. */
  ascent: number;
  /** The room between the edges. */
  width: number;
  /** Ended by a line feed. */
  isBroken: boolean;
  /** The font of that line feed, which gives an empty line its height. */
  lastFont?: Font;
}

export interface LayoutOptions {
  width: number;
  /** Negative for a first line that begins further left. */
  firstIndent?: number;
  metrics: FontMetrics;
  /** Gives an empty text its height. */
  font?: Font;
  /** Asked when a line starts, with its top and the height that it will have at least. */
  area?: (y: number, height: number) => LineArea;
  /** The height that a line takes with its spacing. */
  fullHeight?: (line: LayoutLine) => number;
  /** The share of their width that the spaces of a line may give up for one more word. */
  shrink?: number;
}

export interface PlacedPiece {
  piece: LinePiece;
  x: number;
  width: number;
}

interface PlacedText {
  text: string;
  font: Font;
  x: number;
  width: number;
}

export type LineAlignment = 'left' | 'center' | 'right' | 'justify';

const NO_AREA: LineArea = Object.freeze({ left: 0, right: 0, skip: 0 });
/** Keeps rounding from breaking a line that just fits. */
const TOLERANCE = 0.01;
/** Line feeds, runs of spaces and single dashes each stand alone; everything between them belongs to a word. */
const PARTS = /\n| +|[-–—]|[^\n \-–—]+/g;
const DASH = /^[-–—]$/;

export function isObject(piece: LayoutRun): piece is ObjectRun {
  return 'object' in piece;
}

const isSpaces = (piece: LinePiece): piece is TextPiece => !isObject(piece) && piece.text.startsWith(' ');

const widthOf = (pieces: readonly { width: number }[]) => pieces.reduce((sum, { width }) => sum + width, 0);

/** Makes room in a line for text in a font. */
function addFont(line: LayoutLine, font: Font, metrics: FontMetrics): void {
  const { height, ascent } = metrics.line(font);
  const descent = Math.max(line.height - line.ascent, height - ascent);
  line.ascent = Math.max(line.ascent, ascent);
  line.height = line.ascent + descent;
}

/** Cuts text into single characters; objects and leaders stay whole. */
export function splitPieces(pieces: readonly LinePiece[], metrics: FontMetrics): LinePiece[] {
  return pieces.flatMap((piece): LinePiece | LinePiece[] => {
    if (isObject(piece) || piece.isLeader) return piece;
    const { font } = piece;
    let { offset } = piece;
    return Array.from(piece.text, (text) => {
      const character = { text, font, offset, width: metrics.width(text, font) };
      if (offset !== null) offset += text.length;
      return character;
    });
  });
}

/** Fills line after line: a word that does not fit starts the next one. */
class LineBreaker {
  readonly #runs: readonly LayoutRun[];
  readonly #options: LayoutOptions;
  readonly #font: Font | undefined;
  readonly #lines: LayoutLine[] = [];
  #y = 0;
  #line: LayoutLine;
  /** The width of the spaces in the line. */
  #spaces = 0;
  #word: LinePiece[] = [];

  constructor(runs: readonly LayoutRun[], options: LayoutOptions) {
    this.#runs = runs;
    this.#options = options;
    this.#font = runs[0]?.font ?? options.font;
    this.#line = this.#start(options.firstIndent ?? 0);
  }

  run(): LayoutLine[] {
    for (const run of this.#runs) {
      if (isObject(run)) {
        this.#placeWord();
        this.#word = [run];
        this.#placeWord();
      } else {
        this.#text(run);
      }
    }
    this.#placeWord();
    const last = this.#runs.at(-1);
    const endsWithLineFeed = last !== undefined && !isObject(last) && last.text.endsWith('\n');
    if (this.#line.pieces.length > 0 || this.#lines.length === 0 || endsWithLineFeed) this.#finish();
    return this.#lines;
  }

  #start(indent: number): LayoutLine {
    const { width, metrics, area } = this.#options;
    const height = this.#font ? metrics.line(this.#font).height : 0;
    const { left, right, skip } = area?.(this.#y, height) ?? NO_AREA;
    this.#spaces = 0;
    return {
      pieces: [],
      used: indent,
      indent,
      height: 0,
      ascent: 0,
      left,
      right,
      skip,
      width: width - left - right,
      isBroken: false,
    };
  }

  #finish(): void {
    const line = this.#line;
    const font = line.lastFont ?? this.#font;
    if (line.height === 0 && font) addFont(line, font, this.#options.metrics);
    this.#lines.push(line);
    this.#y += line.skip + (this.#options.fullHeight?.(line) ?? line.height);
    this.#line = this.#start(0);
  }

  #add(piece: LinePiece): void {
    const line = this.#line;
    line.pieces.push(piece);
    line.used += piece.width;
    if (isSpaces(piece)) this.#spaces += piece.width;
    if (isObject(piece)) {
      const descent = line.height - line.ascent;
      line.ascent = Math.max(line.ascent, piece.height);
      line.height = line.ascent + descent;
    }
    if (piece.font) addFont(line, piece.font, this.#options.metrics);
  }

  /** How far a word may reach past the line, as its spaces can be narrowed. */
  #elasticity(): number {
    return this.#spaces * (this.#options.shrink ?? 0);
  }

  #placeWord(): void {
    const word = this.#word;
    if (word.length === 0) return;
    this.#word = [];
    const width = widthOf(word);
    const fits = () => this.#line.used + width <= this.#line.width + TOLERANCE + this.#elasticity();
    if (!fits() && this.#line.pieces.length > 0) this.#finish();
    if (fits()) {
      for (const piece of word) this.#add(piece);
      return;
    }
    for (const piece of splitPieces(word, this.#options.metrics)) {
      if (this.#line.used + piece.width > this.#line.width && this.#line.pieces.length > 0) this.#finish();
      this.#add(piece);
    }
  }

  #text({ text, font, offset: start = 0, isLeader }: TextRun): void {
    const { metrics } = this.#options;
    let offset = start;
    if (isLeader) {
      this.#word.push({ text, font, offset, isLeader, width: metrics.width(text, font) });
      return;
    }
    for (const part of text.match(PARTS) ?? []) {
      if (part === '\n') {
        this.#placeWord();
        this.#line.lastFont = font;
        this.#line.isBroken = true;
        this.#finish();
      } else {
        const piece: TextPiece = { text: part, font, offset, width: metrics.width(part, font) };
        if (isSpaces(piece)) {
          // Spaces hang past the end of a line rather than start the next one.
          this.#placeWord();
          this.#add(piece);
        } else {
          this.#word.push(piece);
          if (DASH.test(part)) this.#placeWord();
        }
      }
      if (offset !== null) offset += part.length;
    }
  }
}

/** Breaks text and inline objects into measured lines. There is always at least one line. */
export function layoutLines(runs: readonly LayoutRun[], options: LayoutOptions): LayoutLine[] {
  return new LineBreaker(runs, options).run();
}

/** The pieces of a line without the white space at its end. */
export function trimmedPieces(line: Pick<LayoutLine, 'pieces'>): LinePiece[] {
  const last = line.pieces.findLastIndex((piece) => isObject(piece) || piece.text.trim() !== '');
  return line.pieces.slice(0, last + 1);
}

/** Puts the pieces of a line between two edges. Justifying widens its spaces until it fills the room. */
export function placePieces(
  line: Pick<LayoutLine, 'pieces'>,
  x0: number,
  x1: number,
  align: LineAlignment,
): PlacedPiece[] {
  const pieces = trimmedPieces(line);
  const free = x1 - x0 - widthOf(pieces);
  const spaces = pieces.reduce((count, piece) => count + (isSpaces(piece) ? piece.text.length : 0), 0);
  const stretch = align === 'justify' && spaces > 0 ? free / spaces : 0;
  let x = x0;
  if (align === 'center') x += free / 2;
  if (align === 'right') x += free;
  return pieces.map((piece) => {
    const width = piece.width + (isSpaces(piece) ? piece.text.length * stretch : 0);
    const placed = { piece, x, width };
    x += width;
    return placed;
  });
}

/** Whether the spaces of a font show, so that a widened one must be drawn as wide as it is. */
type SpaceTest = (font: Font) => boolean;

const hasRule: SpaceTest = ({ underline, strike }) => Boolean(underline || strike);

/**
 * The text of a placed line in as few parts as draw it the same: all neighbours of one font together, up to a
 * widened space. That ends its part at its own width or, when it shows, stands alone.
 */
export function placeTexts(
  line: Pick<LayoutLine, 'pieces'>,
  x0: number,
  x1: number,
  align: LineAlignment,
  showsSpaces = hasRule,
): PlacedText[] {
  const texts: PlacedText[] = [];
  let open: PlacedText | undefined;
  for (const { piece, x, width } of placePieces(line, x0, x1, align)) {
    if (isObject(piece)) {
      open = undefined;
      continue;
    }
    const { text, font } = piece;
    const isWidened = width !== piece.width;
    if (open && open.font === font && !(isWidened && showsSpaces(font))) {
      open.text += text;
      open.width += piece.width;
    } else {
      open = { text, font, x, width };
      texts.push(open);
    }
    if (isWidened) open = undefined;
  }
  return texts;
}
