/** Spreadsheet format codes, written into the workbook as they stand. */
export const NUMBER_FORMATS = Object.freeze([
  'General',
  '0',
  '0.0',
  '0.00',
  '0.000',
  '#,##0',
  '#,##0.0',
  '#,##0.00',
  '#,##0.000',
  '#,##0 "₫"',
  '0%',
  '0.0%',
  '0.00%',
  'dd/mm/yyyy',
  'dd/mm/yyyy hh:mm',
  'hh:mm',
  '@',
] as const);
export type NumberFormat = (typeof NUMBER_FORMATS)[number];

export const PAGE_ORIENTATIONS = Object.freeze(['portrait', 'landscape'] as const);
export type PageOrientation = (typeof PAGE_ORIENTATIONS)[number];

/** "width": one page across and as many down as needed; "twoPages": one across and two down. */
export const PAGE_FITS = Object.freeze(['none', 'width', 'page', 'twoPages'] as const);
export type PageFit = (typeof PAGE_FITS)[number];

export const PAPER_NAMES = Object.freeze(['A4', 'A3', 'A5', 'Letter', 'Legal'] as const);
export type PaperName = (typeof PAPER_NAMES)[number];

/** Lines around the cells of a Word table. */
export const BORDER_KINDS = Object.freeze([
  'none',
  'all',
  'outside',
  'top',
  'bottom',
  'left',
  'right',
] as const);
export type BorderKind = (typeof BORDER_KINDS)[number];

/** Lines around worksheet cells. The thick and double kinds take only the colour of the chosen line. */
export const SHEET_BORDER_KINDS = Object.freeze([
  'bottom',
  'top',
  'left',
  'right',
  'none',
  'all',
  'outside',
  'thickOutside',
  'inside',
  'horizontal',
  'vertical',
  'doubleBottom',
  'thickBottom',
  'topBottom',
  'topThickBottom',
  'topDoubleBottom',
] as const);
export type SheetBorderKind = (typeof SHEET_BORDER_KINDS)[number];

export const LINE_STYLES = Object.freeze([
  'thin',
  'medium',
  'thick',
  'double',
  'dashed',
  'dotted',
  'hair',
] as const);
export type LineStyle = (typeof LINE_STYLES)[number];

export const PASTE_MODES = Object.freeze(['all', 'values', 'formats'] as const);
export type PasteMode = (typeof PASTE_MODES)[number];

/** How a Word file becomes a template: as it is, or as a workbook with a row per line or a cell per paragraph. */
export const WORD_MODES = Object.freeze(['keep', 'exact', 'merged'] as const);
