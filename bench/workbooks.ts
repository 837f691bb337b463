/*
 * Times work on two large generated workbooks: reading every cell, changing and saving,
 * previewing, and finding merged ranges. Each workbook is built once as bytes, and every timed run
 * opens it again from those bytes, so nothing read in one run helps the next and opening is part
 * of each figure.
 */
import { type CellAddress, cellName } from '@qor/core/cells';
import { previewSheet } from '@qor/office/xlsx/preview';
import type { Sheet } from '@qor/office/xlsx/sheet';
import { packageOf } from '@qor/office/xlsx/test-file';
import { Workbook } from '@qor/office/xlsx/workbook';
import { type Report, typical } from './office/typical';

const RUNS = 7;
/**
 * Times the ten columns this makes the 175,000 cells named in the report's labels, which are
 * written out by hand and must be changed along with it.
 */
const ROWS = 17_500;
const COLUMNS = 10;
const CUSTOMERS = 5000;
/**
 * At two ranges a row this gives the 40,000 ranges named in the last label.
 */
const MERGED_ROWS = 20_000;

/** Names in the first columns, then amounts and dates in their formats. */
function cellOf(address: CellAddress): string {
  const { row, column } = address;
  const name = cellName(address);
  // The value is an index into the shared strings. Row 9, column 3 refers to string 27, and the
  // remainder keeps the index below the 5,000 strings that largeSheet writes.
  if (column <= 3) return `<c r="${name}" t="s"><v>${(row * column) % CUSTOMERS}</v></c>`;
  if (column === COLUMNS) return `<c r="${name}" s="2"><v>${45_000 + (row % 500)}</v></c>`;
  // Row 9, column 5 gives 45 × 7919 = 356,355, written as 356355.25. The values are scattered yet
  // the same on every run.
  return `<c r="${name}" s="1"><v>${(row * column * 7919) % 1_000_000}.25</v></c>`;
}

function sheetData(rows: number, rowInside: (row: number) => string): string {
  const lines = Array.from(
    { length: rows },
    (_, index) => `<row r="${index + 1}">${rowInside(index + 1)}</row>`,
  );
  return `<sheetData>${lines.join('')}</sheetData>`;
}

function largeSheet(): Uint8Array {
  const columns = Array.from({ length: COLUMNS }, (_, index) => index + 1);
  const data = sheetData(ROWS, (row) => columns.map((column) => cellOf({ row, column })).join(''));
  const strings = Array.from({ length: CUSTOMERS }, (_, index) => `<si><t>Khách hàng số ${index}</t></si>`);
  return packageOf([data], { 'xl/strings.xml': `<sst>${strings.join('')}</sst>` }).save();
}

/** Two merged ranges in every row. */
function mergedSheet(): Uint8Array {
  // Only the first cell of each range is written; columns B and D exist solely through the merges.
  const data = sheetData(MERGED_ROWS, (row) => `<c r="A${row}"><v>${row}</v></c><c r="C${row}"><v>1</v></c>`);
  const merges = Array.from(
    { length: MERGED_ROWS },
    (_, index) =>
      `<mergeCell ref="A${index + 1}:B${index + 1}"/><mergeCell ref="C${index + 1}:D${index + 1}"/>`,
  );
  return packageOf([`${data}<mergeCells>${merges.join('')}</mergeCells>`]).save();
}

/**
 * Rows run to the sheet's last cell, but the caller sets the number of columns. The merged sheet
 * is thus visited across all four, including B and D, which have no cells of their own.
 */
function visit(sheet: Sheet, columns: number, look: (address: CellAddress) => unknown): void {
  const { row: rows } = sheet.lastCell();
  for (let row = 1; row <= rows; row += 1) {
    for (let column = 1; column <= columns; column += 1) look({ row, column });
  }
}

export async function run(report: Report): Promise<void> {
  const large = largeSheet();
  const readAll = () => {
    const sheet = Workbook.open(large).sheets[0]!;
    visit(sheet, COLUMNS, (address) => sheet.displayText(address));
  };
  report('a sheet of 175,000 cells opened and every cell read', typical(readAll, RUNS), 'ms');

  const change = () => {
    const workbook = Workbook.open(large);
    workbook.sheets[0]!.setNumber({ row: 9, column: 5 }, 1);
    workbook.save();
  };
  report('a sheet of 175,000 cells opened, changed and saved', typical(change, RUNS), 'ms');
  // A fixed moment, 15 January 2026 at nine, keeps the preview independent of the day on which it
  // is timed.
  const preview = () => previewSheet(Workbook.open(large), 'Sheet1', { now: new Date(2026, 0, 15, 9) });
  report('its first 300 rows previewed', typical(preview, RUNS), 'ms');

  const merged = mergedSheet();
  const findAll = () => {
    const sheet = Workbook.open(merged).sheets[0]!;
    visit(sheet, 4, (address) => sheet.range(address));
  };
  report('40,000 merged ranges opened and found by every cell', typical(findAll, RUNS), 'ms');
}
