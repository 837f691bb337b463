/*
 * Builds sheet previews for tests from a short notation: a cell or range as the key, and a text or
 * some cell fields as the content. Each entry is expanded into a full grid cell, and its style
 * number points into the small table of styles returned with it.
 */
import { cellName, parseRange } from '@qor/core/cells';
import type { GridCell } from '@qor/office/xlsx/sheet-grid';
import type { CellStyle } from '@qor/office/xlsx/styles';
import type { SheetPreview } from '../../shared/records/sheets';

export const PLAIN_STYLE: CellStyle = {
  font: { name: 'Arial', size: 10, bold: false, italic: false, underline: false, strike: false, color: null },
  fill: null,
  border: null,
  numberFormat: 'General',
  horizontal: 'general',
  vertical: 'bottom',
  wrap: false,
  indent: 0,
  rotation: 0,
  shrinks: false,
};

/** The style with the index 1. */
const BOLD_STYLE: CellStyle = { ...PLAIN_STYLE, font: { ...PLAIN_STYLE.font, bold: true } };
/** The style with the index 2. */
const FRAMED_STYLE: CellStyle = {
  ...PLAIN_STYLE,
  border: { left: null, right: null, top: null, bottom: { style: 'thin', color: '000000' } },
};

/** A sheet of 20 rows and 6 columns. Its cells are given in the order of their rows; a range is a merged cell. */
export function sheetPreview(
  cells: Record<string, string | Partial<GridCell>> = {},
  rest: Partial<SheetPreview> = {},
): SheetPreview {
  return {
    name: 'Phiếu',
    orientation: 'portrait',
    fit: 'none',
    paper: 'A4',
    columns: Array(6).fill(80),
    rows: Array(20).fill(15),
    cells: Object.entries(cells).map(([range, content]) => {
      // "B2:C4" gives a cell at B2 with a rowSpan of 3 and a columnSpan of 2. A key that can't be
      // parsed makes the test fail here.
      const { from, to } = parseRange(range)!;
      const given = typeof content === 'string' ? { text: content } : content;
      // Taken out first because raw repeats the text unless the test gives its own.
      const { text = '' } = given;
      const spans = { rowSpan: to.row - from.row + 1, columnSpan: to.column - from.column + 1 };
      const plain = { style: 0, text, raw: text, isFormula: false, formula: null, isNumber: false };
      // The order matters: given fields come last, so `{ text: '5', isNumber: true }` keeps raw as
      // '5' but overrides isNumber.
      return { ref: cellName(from), ...from, ...spans, ...plain, ...given };
    }),
    styles: { 0: PLAIN_STYLE, 1: BOLD_STYLE, 2: FRAMED_STYLE },
    showsGrid: true,
    isTruncated: false,
    hasPictures: false,
    page: { across: 1, down: 1, scale: 1 },
    ...rest,
  };
}
