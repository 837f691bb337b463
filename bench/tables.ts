/*
 * Times the writing of tables as workbooks and their layout on pages. The sheets are built from
 * row and column numbers alone, so every run of the bench handles the same cells. They are made
 * before the clock starts, and only the writing or the layout is measured.
 */
import type { TableColumn, TableRow, TableSheet } from '@qor/core/tables';
import { renderTables } from '@qor/office/tables/render-tables';
import { writeTables } from '@qor/office/tables/write-tables';
import { createSystemFontMetrics } from '../src/main/office/system-fonts';
import { type Report, typical } from './office/typical';

const RUNS = 9;
const KINDS = ['text', 'number', 'date', 'text', 'progress'] as const;

/**
 * Row 7 gives, for the five kinds in turn: 'Hồ sơ số 7/0' in the bad tone, 55434, 2026-08-17, 'Hồ
 * sơ số 7/3' in the bad tone, and 0.35.
 */
function rowOf(index: number, columns: readonly TableColumn[]): TableRow {
  return columns.map(({ kind }, column) => {
    if (kind === 'number') return (index * 7919 + column) % 100_000;
    if (kind === 'progress') return (index % 21) / 20;
    // Months go from 1 to 9 and days from 10 to 28, so each date exists and the day needs no
    // padding.
    if (kind === 'date') return `2026-0${(index % 9) + 1}-${(index % 19) + 10}`;
    const value = `Hồ sơ số ${index}/${column}`;
    return index % 7 === 0 ? { value, tone: 'bad' } : value;
  });
}

function sheetOf(rowCount: number, columnCount: number, blockCount = 1): TableSheet[] {
  const columns = Array.from({ length: columnCount }, (_, index) => ({
    header: `Cột ${index + 1}`,
    kind: KINDS[index % KINDS.length]!,
  }));
  const rows = Array.from({ length: rowCount }, (_, index) => rowOf(index, columns));
  // The blocks share one array of rows, so fifty tables take hardly more memory than one.
  const blocks = Array.from({ length: blockCount }, () => ({ columns, rows, isFiltered: true }));
  return [{ name: 'Công việc', title: 'Danh sách công việc', isLandscape: true, blocks }];
}

export async function run(report: Report): Promise<void> {
  // With one run the work is still done twice, as typical warms up first.
  const write = (sheets: TableSheet[], runs: number) => typical(() => writeTables(sheets), runs);
  report('a styled table of 5,000 × 20 written as a workbook', write(sheetOf(5000, 20), RUNS), 'ms');
  report('the largest table, 5,000 × 210, written', write(sheetOf(5000, 210), 1), 'ms');
  report('the longest sheet, 50 tables of 5,000 × 2, written', write(sheetOf(5000, 2, 50), 1), 'ms');

  const printed = sheetOf(5000, 10);
  // The font metrics are made anew in each run and are part of the time.
  const layOut = () => renderTables(printed, { metrics: createSystemFontMetrics() });
  report('a table of 5,000 × 10 laid out on pages', typical(layOut, 3), 'ms');
}
