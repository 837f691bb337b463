import type { Graphic } from '../../drawingml/placed-drawing';
import type { Picture } from '../../page-items';
import type { VerticalAlignment } from '../../page-model';
import type { XmlElement } from '../../xml';
import type { VerticalMerge } from '../table-grid';
import type { ListLabel } from './numbering';
import type { ParagraphFormat, Side, Sides, WordFont } from './properties';

/*
 * A Word document as its reader hands it to the layout: every inherited format is resolved and every length is
 * in points, so that nothing after the reader looks at WordprocessingML.
 */

export type WordBlock = WordParagraph | WordTable;

export interface Size {
  width: number;
  height: number;
}

export interface Insets {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface WordParagraph extends ParagraphFormat {
  type: 'paragraph';
  /** As `listParagraphs` counts; null outside the body. */
  number: number | null;
  node: XmlElement;
  styleId: string | undefined;
  label: (ListLabel & { font: WordFont }) | null;
  /** Whether one frame goes around it and the paragraph above or below it. */
  isFramedWithAbove?: boolean;
  isFramedWithBelow?: boolean;
  /** Where it stands beside the text that follows it (`w:framePr`). Read in headers and footers alone. */
  frame?: TextFrame;
  markFont: WordFont;
  content: ContentItem[];
  floats: FloatingDrawing[];
  /** The section that ends with this paragraph. */
  section: WordSection | null;
}

export type FieldCode = 'PAGE' | 'NUMPAGES';

/** An offset is the one that `readCharacters` gives; it is null for text that is shown but not counted there. */
export type ContentItem =
  | { kind: 'text'; text: string; font: WordFont; offset: number | null }
  | { kind: 'tab'; font: WordFont; offset: number | null }
  | { kind: 'field'; code: FieldCode; font: WordFont }
  | ({ kind: 'object'; font: WordFont } & WordDrawing)
  | { kind: 'page' }
  | { kind: 'column' };

export interface WordTable {
  type: 'table';
  number: number | null;
  align: string | undefined;
  indent: number;
  /** The width of every column that the rows reach, as `readGrid` settles it. */
  grid: number[];
  /** Its columns keep their widths whatever room there is (`w:tblLayout`). */
  isFixed: boolean;
  borders: Sides & { insideH?: Side; insideV?: Side };
  /** Of the cells that have none of their own. */
  margins: Insets;
  rows: WordRow[];
}

export interface WordRow {
  /** The grid columns before the first cell. */
  skip: number;
  /** The least height, unless it is exact. */
  height: number;
  isExact: boolean;
  cantSplit: boolean;
  /** Repeated on every page that the table goes on to. */
  isHeader: boolean;
  cells: WordCell[];
}

export interface WordCell {
  span: number;
  merge: VerticalMerge;
  vertical: VerticalAlignment;
  fill: string | null;
  borders: Sides;
  /** From the top left corner to the bottom right one, and across it. */
  diagonals?: { down: Side; up: Side };
  margins: Partial<Insets>;
  blocks: WordBlock[];
}

export type HeaderKind = 'default' | 'first' | 'even';

/** Part names. */
export type HeaderParts = Partial<Record<HeaderKind, string>>;

export interface SectionColumns {
  count: number;
  space: number;
  /** Only for columns of different widths, each with the space after it. */
  widths: { width: number; space: number }[] | null;
  /** Whether lines part them. */
  hasLines: boolean;
}

/** The paper and its margins. */
export interface WordSection extends Size, Insets {
  isLandscape: boolean;
  headerDistance: number;
  footerDistance: number;
  columns: SectionColumns;
  /** How it begins: "nextPage", "continuous" and the like. */
  type: string;
  hasTitlePage: boolean;
  /** Of its first page, where page numbers begin anew. */
  firstNumber?: number;
  /** Of the page numbers (`w:numFmt`). */
  numberFormat?: string;
  headers: HeaderParts;
  footers: HeaderParts;
  borders?: { fromPage: boolean; sides: Sides; display: string | undefined };
  /** Even pages have the margins the other way round, as in a book. */
  isMirrored: boolean;
}

/** A box inside its drawing. */
interface PartBox extends Size {
  x: number;
  y: number;
}

export interface GraphicPart extends PartBox, Graphic {}

export interface TextBoxPart extends PartBox {
  /** Degrees, clockwise, about the middle of the box. */
  angle?: number;
  blocks: WordBlock[];
  insets: Insets;
  vertical: VerticalAlignment;
}

export type DrawingPart = GraphicPart | TextBoxPart;

export interface WordDrawing extends Size {
  /** Never empty. */
  parts: DrawingPart[];
}

/** Where a drawing stands along one axis: aligned in, or at a distance from the start of, what `from` names. */
export interface AnchorAxis {
  from: string | undefined;
  offset: number | null;
  align: string | null;
}

export interface AnchorPosition {
  horizontal: AnchorAxis;
  vertical: AnchorAxis;
}

/** How text keeps away from a drawing, and by how much. */
export interface WrapSettings extends Partial<Insets> {
  type: string;
  side?: string;
}

export interface FloatingDrawing extends WordDrawing {
  position: AnchorPosition;
  wrap: WrapSettings;
  isBehind: boolean;
}

/** As wide as its text, unless it names a width. */
export interface TextFrame extends Pick<FloatingDrawing, 'position' | 'wrap'> {
  width?: number;
}

/** What a drawing needs from the document that it stands in. */
export interface DrawingSource {
  /** The picture that a relationship of the part being read leads to. */
  image(id: string | undefined): Picture | null;
  /** The content of a text box. */
  blocks(container: XmlElement): WordBlock[];
}
