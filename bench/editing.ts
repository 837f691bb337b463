/*
 * Times workbook edits on a sheet of 175,000 cells, and the filling of a report template with
 * 2,000 rows. Both workbooks are built in memory before the clock starts, so only the edit or the
 * fill is measured. Each edit gets the same saved bytes and its result is dropped, so one
 * measurement doesn't build on another.
 */
import { cellName } from '@qor/core/cells';
import { newField } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import { createFontMetrics } from '@qor/office/font-metrics';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import { editWorkbook, type SheetEdit } from '@qor/office/xlsx/edit';
import { fillWorkbookMarked } from '@qor/office/xlsx/fill';
import { typical } from './office/typical';

/**
 * Months count from 0, so this is 15 January 2026 at 9:00 local time. A fixed moment gives every
 * run the same clock.
 */
const NOW = new Date(2026, 0, 15, 9);
const RUNS = 5;

const SHEET_ROWS = 17_500;
const SHEET_COLUMNS = 10;
const REPORT_LINES = 2000;
const REPORT_COLUMNS = 23;
const PASTED_ROWS = 500;
const PASTED_COLUMNS = 50;

const timeOf = (work: () => void) => typical(work, RUNS);

/** Nine columns of figures and texts, and in the last one a formula for every row. */
function largeSheet(): Uint8Array {
  const cells: TestCells = {};
  for (let row = 1; row <= SHEET_ROWS; row += 1) {
    for (let column = 1; column < SHEET_COLUMNS; column += 1) {
      // The texts repeat after 900 rows. The figures start in column D: row 2 has 2 * 4 * 1.25 =
      // 10 in D and 12.5 in E, so its formula in J gives 125.
      cells[cellName({ row, column })] = column < 4 ? `Khách hàng ${row % 900}` : row * column * 1.25;
    }
    cells[cellName({ row, column: SHEET_COLUMNS })] = `=D${row}*E${row}`;
  }
  return workbookOf({ Sheet1: cells }).save();
}

/** A heading, one row to repeat and the totals below it. */
function reportTemplate(): { bytes: Uint8Array; items: FillItem[] } {
  const cells: TestCells = {};
  const fields = Array.from({ length: REPORT_COLUMNS }, (_, index) => {
    const column = index + 1;
    const name = cellName({ row: 2, column });
    cells[cellName({ row: 1, column })] = `Cột ${column}`;
    cells[name] = '…';
    // A range of one cell, such as A2:A2, so that the total refers to the repeated row as a range
    // and not as a single cell.
    cells[cellName({ row: 3, column })] = `=COUNTA(${name}:${name})`;
    // The column number, padded to 12 digits, keeps the ids valid in length, distinct and equal
    // between runs. Every third column holds money, which makes 7 of the 23.
    return newField({
      id: `00000000-0000-4000-8000-${String(column).padStart(12, '0')}`,
      sheet: 'Sheet1',
      cell: name,
      type: column % 3 === 0 ? 'money' : 'text',
      align: 'center',
      isRepeated: true,
    });
  });
  // One item for each field and row, 46,000 in all once flattened. The offset tells which repeated
  // row a value belongs to; at offset 3 a money field gets "3000".
  const items = Array.from({ length: REPORT_LINES }, (_, offset) =>
    fields.map((field) => ({
      field,
      value: field.type === 'money' ? String(offset * 1000) : `Công việc số ${offset}`,
      offset,
    })),
  );
  return { bytes: workbookOf({ Sheet1: cells }).save(), items: items.flat() };
}

export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const large = largeSheet();
  const metrics = createFontMetrics(() => null);
  const edit = (change: SheetEdit) => () => {
    editWorkbook(large, 'Sheet1', change, { now: NOW, metrics });
  };
  // Columns count from 0 here: even ones hold words, odd ones figures typed with a decimal comma,
  // such as "15,5" for row 3, column 5.
  const texts = Array.from({ length: PASTED_ROWS }, (_, row) =>
    Array.from({ length: PASTED_COLUMNS }, (_, column) => (column % 2 ? `${row * column},5` : `Ô ${row}`)),
  );
  // B9 holds a text that no formula reads, since the formulas use only D and E.
  report(
    'a cell changed in a sheet of 175,000',
    timeOf(edit({ kind: 'setCell', cell: 'B9', value: '5' })),
    'ms',
  );
  report('a row inserted above 175,000 cells', timeOf(edit({ kind: 'insertRows', row: 1 })), 'ms');
  // The sheet ends at column J, so the block from M1 to BJ500 overwrites nothing.
  report('25,000 texts pasted beside them', timeOf(edit({ kind: 'paste', cell: 'M1', rows: texts })), 'ms');

  const { bytes, items } = reportTemplate();
  const fill = () => fillWorkbookMarked(bytes, items, { metrics, now: NOW, replacesRows: true }).bytes;
  report('a report filled with 2,000 rows of 23 columns', timeOf(fill), 'ms');
}
