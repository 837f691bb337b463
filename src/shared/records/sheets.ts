import type { PageFit, PageOrientation, PaperName } from '@qor/core/editing';

/** Colours of a sheet are a number sign and six hexadecimal digits. */

export interface SheetFont {
  name: string;
  /** Points. */
  size: number;
  bold: boolean;
  italic: boolean;
  underline: boolean;
  strike: boolean;
  color: string | null;
}

export interface SheetBorderSide {
  style: string;
  color: string;
}

export interface SheetBorder {
  left: SheetBorderSide | null;
  right: SheetBorderSide | null;
  top: SheetBorderSide | null;
  bottom: SheetBorderSide | null;
}

export interface SheetCellStyle {
  font: SheetFont;
  fill: string | null;
  border: SheetBorder | null;
  numberFormat: string;
  horizontal: string;
  vertical: string;
  wrap: boolean;
  indent: number;
  isRotated: boolean;
}

export interface GridCellRun {
  text: string;
  /** Null for a run in the cell's own font. */
  font: SheetFont | null;
}

export interface GridCell {
  ref: string;
  row: number;
  column: number;
  rowSpan: number;
  columnSpan: number;
  /** A key of the grid's `styles`. */
  style: number;
  /** The cell as shown. */
  text: string;
  /** The cell as somebody would type it. */
  raw: string;
  isFormula: boolean;
  formula: string | null;
  isNumber: boolean;
  /** The far sides of a merged area. */
  edge?: { right: SheetBorderSide | null; bottom: SheetBorderSide | null };
  runs?: GridCellRun[];
}

export interface SheetGrid {
  name: string;
  orientation: PageOrientation;
  fit: PageFit;
  paper: PaperName;
  /** Widths in pixels, column 1 first; 0 for a hidden column. */
  columns: number[];
  /** Heights in points, row 1 first; 0 for a hidden row. */
  rows: number[];
  cells: GridCell[];
  styles: Record<number, SheetCellStyle>;
  showsGrid: boolean;
  isTruncated: boolean;
  hasPictures: boolean;
}

/** How many pages a sheet takes when it is printed, and at what scale. */
export interface SheetPrintLayout {
  across: number;
  down: number;
  scale: number;
}

export interface SheetPreview extends SheetGrid {
  page: SheetPrintLayout;
}
