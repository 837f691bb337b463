import type { PageFit, PageOrientation, PaperName } from '@qor/core/editing';
import type { BorderLine } from './borders';
import type { CellFont } from './fonts';
import type { CellStyle } from './styles';

export interface GridCell {
  /** Such as "B3". */
  ref: string;
  row: number;
  column: number;
  rowSpan: number;
  columnSpan: number;
  /** The index of the cell's format. */
  style: number;
  /** As the sheet shows it. */
  text: string;
  /** That of the text, where the number format gives one. */
  color?: string;
  /** As one would type it. */
  raw: string;
  isFormula: boolean;
  formula: string | null;
  /** Also true for truth values, errors and empty cells: all but texts. */
  isNumber: boolean;
  /** `raw` or `formula` is only the beginning of what the cell holds: writing it back would lose the rest. */
  isShortened?: true;
  /** Of a merged range: the lines at its far ends, which its last cell has. */
  edge?: { right: BorderLine | null; bottom: BorderLine | null };
  /** Only where the text has more than one look. */
  runs?: { text: string; font: CellFont | null }[];
}

export interface SheetGrid {
  name: string;
  orientation: PageOrientation;
  fit: PageFit;
  paper: PaperName;
  /** Widths in pixels. */
  columns: number[];
  /** Heights in points. */
  rows: number[];
  cells: GridCell[];
  /** By the index that the cells name. */
  styles: Record<number, CellStyle>;
  showsGrid: boolean;
  isTruncated: boolean;
  hasPictures: boolean;
  /** The cells and ranges at which formulas on other sheets look. */
  readElsewhere?: string[];
}

/** How many pages a sheet takes when it is printed, and at what scale. */
export interface SheetPrintLayout {
  across: number;
  down: number;
  scale: number;
}
