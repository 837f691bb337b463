import type { TemplateField } from '@qor/core/template-fields';

/** Every length is in points from the top-left corner of the page; a colour is six hexadecimal digits. */

export interface Turn {
  /** Degrees, clockwise, about the point (x, y). */
  angle: number;
  x: number;
  y: number;
}

export interface PageFont {
  name: string;
  size: number;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  strike: boolean;
  color: string;
  vertical: string | null;
  spacing: number;
}

export interface Stroke {
  color: string;
  points: number;
  isDashed?: boolean;
}

export interface TextItem {
  type: 'text';
  x: number;
  /** The baseline. */
  y: number;
  text: string;
  /** The width that the text fills; 0 leaves it at its natural width. */
  width: number;
  font: PageFont;
  /** The letters themselves are as wide as it takes, not the gaps between them. */
  isStretched?: boolean;
  turn?: Turn;
}

export interface RectItem {
  type: 'rect';
  x: number;
  y: number;
  width: number;
  height: number;
  fill: string | null;
  /** Of the fill, from 0 to 1. */
  opacity?: number;
  stroke: Stroke | null;
  geometry: 'rect' | 'ellipse' | 'roundRect';
  isBehind?: boolean;
  turn?: Turn;
}

export interface LineItem {
  type: 'line';
  x1: number;
  y1: number;
  x2: number;
  y2: number;
  color: string;
  width: number;
  dash: 'dash' | 'dot' | null;
  isDouble: boolean;
  isBehind?: boolean;
  turn?: Turn;
}

export interface PathItem {
  type: 'path';
  /** An SVG path in page points. */
  d: string;
  fill: string | null;
  /** Of the fill, from 0 to 1. */
  opacity?: number;
  stroke?: Stroke;
  turn?: Turn;
}

/** The shares of a picture's width and height that are cut off its sides. */
export interface Crop {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface ImageItem {
  type: 'image';
  x: number;
  y: number;
  width: number;
  height: number;
  /** A key of `images`. */
  image: string;
  crop: Crop | null;
  isBehind: boolean;
  opacity?: number;
  /** Lies on the page as ink does: what is white in the picture hides nothing. */
  isInk?: boolean;
  /** The picture keeps its proportions inside the box. */
  isContained?: boolean;
  turn?: Turn;
}

export type PageItem = TextItem | RectItem | LineItem | PathItem | ImageItem;

export interface RenderedPage {
  width: number;
  height: number;
  /** In drawing order. */
  items: PageItem[];
  /** The sheet that a page of a workbook shows. */
  sheet?: string;
}

export interface PageRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** A place of a Word document that can be filled. */
export interface FillTarget {
  /** "P3" for a paragraph, "P3.2" for its second blank. */
  address: string;
  kind: 'paragraph' | 'blank' | 'box';
  text: string;
  /**
   * The text between the blank before this one and this one, at least from the last words on: ", sinh ngày …/". For a box
   * the words that it is for.
   */
  before: string;
  /** What a box, a list or a content control says of its field. */
  field?: Partial<Pick<TemplateField, 'type' | 'time' | 'options' | 'allowsOther'>>;
  page: number;
  rects: PageRect[];
  /** The characters of a paragraph from which on a press means something else, as `pressStarts` finds them. */
  pressStarts?: (PageRect & { start: number })[];
}

/** Where a filled value stands in the text of a Word paragraph; `end` is exclusive. */
export interface TextMark {
  /** As that of a `ValueMark`. */
  key: string;
  paragraph: number;
  start: number;
  end: number;
}

/** Where a filled value stands. */
export interface ValueMark {
  /** The field's id, a colon and the line of its list, from 0. */
  key: string;
  page: number;
  rects: PageRect[];
}

export type VerticalAlignment = 'top' | 'center' | 'bottom';

export interface TableCellPlace extends PageRect {
  table: number;
  row: number;
  column: number;
  rowSpan: number;
  columnSpan: number;
  vertical: VerticalAlignment;
  /** The numbers of the cell's own paragraphs. */
  paragraphs: number[];
  fill: string | null;
  page: number;
}

export interface ParagraphLook {
  name: string;
  size: number;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  color: string;
  align: 'left' | 'center' | 'right' | 'justify';
}

export interface ParagraphPlace {
  number: number;
  text: string;
  look: ParagraphLook;
}

export interface TableGrid {
  number: number;
  rows: number;
  /** Widths in points. */
  columns: number[];
}

/** What a file holds that is shown only approximately. Templates store these codes. */
export type WarningCode =
  | 'shapes'
  | 'rotation'
  | 'math'
  | 'notes'
  | 'effects'
  | 'tableStyle'
  | 'floatingTable'
  | 'textDirection'
  | 'imageFormat'
  | 'charts'
  | 'conditions'
  | 'paper'
  | 'truncated'
  | 'headers'
  | 'inlineImages'
  | 'tallRow'
  | 'missingFonts'
  | 'overlap'
  | 'sections'
  | 'pageBorders'
  | 'tooManyPages'
  | 'formulas'
  | 'listFormulas'
  | 'tableFormulas'
  | 'listCopies'
  | 'listRows'
  | 'listClearedLines'
  | 'listOldLines'
  | 'otherPeriod';

/** Where the file has what some warnings are about: rows, or the texts themselves. */
export type WarningPlaces = Partial<Record<WarningCode, string[]>>;

/** What whoever has a filled file needs to know of it, also without a look at its pages. */
export interface FileWarnings {
  warnings: WarningCode[];
  warningPlaces?: WarningPlaces;
  /** The tokens of the template's marks that no field fills, and earlier answers without a new one. All are gone. */
  unfilledMarks?: string[];
}

export interface RenderedPages extends FileWarnings {
  pages: RenderedPage[];
  /** Data addresses of the pictures, by the id that the items name. */
  images: Record<string, string>;
  targets: FillTarget[];
  marks?: ValueMark[];
  missingFonts: string[];
  /** These three only in the preview of a Word template that can be edited. */
  cells?: TableCellPlace[];
  paragraphs?: ParagraphPlace[];
  tables?: TableGrid[];
}
