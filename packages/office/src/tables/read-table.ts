import type { Sheet } from '../xlsx/sheet';
import { Workbook } from '../xlsx/workbook';
import { invalidFile } from '../xml';

const MAX_ROWS = 2000;
const MAX_COLUMNS = 250;

function textsOf(sheet: Sheet, row: number): string[] {
  const columns = [...sheet.rows.get(row)!.cells.keys()].filter((column) => column <= MAX_COLUMNS);
  return Array.from({ length: Math.max(0, ...columns) }, (_, index) =>
    sheet.displayText({ row, column: index + 1 }).trim(),
  );
}

/** The texts that the first visible sheet of a workbook shows, row by row. Empty rows are left out. */
export function readTable(bytes: Uint8Array): string[][] {
  const sheet = Workbook.open(bytes).sheets.find(({ isHidden }) => !isHidden);
  if (!sheet) throw invalidFile();
  const rows: string[][] = [];
  for (const row of [...sheet.rows.keys()].sort((one, other) => one - other)) {
    const texts = textsOf(sheet, row);
    if (texts.some(Boolean)) rows.push(texts);
    if (rows.length === MAX_ROWS) break;
  }
  return rows;
}
