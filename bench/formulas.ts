/*
 * Times the recalculation of a sheet with 60,000 formulas and the formatting of 100,000 numbers.
 * The workbook is built once, outside the clock, and each run recalculates that same workbook.
 */
import { formatNumber } from '@qor/office/formula/format';
import { recalculate } from '@qor/office/xlsx/calculation/calculate';
import { type TestCells, workbookOf } from '@qor/office/xlsx/calculation/test-workbook';
import { typical } from './office/typical';

const ROWS = 20_000;
const PRICES = 97;
const MONTHS = ['D', 'E', 'F', 'G', 'H', 'I', 'J', 'K', 'L', 'M'];
const SHOWN_NUMBERS = 100_000;
const CODES = ['#,##0.00', 'dd/mm/yyyy', '0%', 'General'];
const RUNS = 5;

/** Each row has a code, a quantity, a price, the figures of ten months and three formulas; a price list stands beside. */
export function salesCells(): TestCells {
  const cells: TestCells = {};
  for (let row = 1; row <= ROWS; row += 1) {
    // Codes run from 1 to 97, exactly the keys of the price list, so the exact lookup in column P
    // finds a match in every row. Row 97 wraps round to code 1, and row 1 gets code 2 with price
    // 20.
    cells[`A${row}`] = (row % PRICES) + 1;
    cells[`B${row}`] = row % 7;
    cells[`C${row}`] = (row % 11) * 1.5;
    for (const [month, column] of MONTHS.entries()) cells[column + row] = (row * (month + 3)) % 50;
    const sum = `SUM(D${row}:M${row})`;
    cells[`N${row}`] = `=B${row}*C${row}`;
    // The sum stands three times in the text. Row 10 adds up to exactly 200 and keeps it, as the
    // test is strict; row 11 reaches 275 and becomes 247.5.
    cells[`O${row}`] = `=IF(${sum}>200,${sum}*0.9,${sum})`;
    cells[`P${row}`] = `=VLOOKUP(A${row},$R$1:$S$${PRICES},2,FALSE)`;
  }
  for (let row = 1; row <= PRICES; row += 1) {
    cells[`R${row}`] = row;
    cells[`S${row}`] = row * 10;
  }
  return cells;
}

const timeOf = (work: () => void) => typical(work, RUNS);

export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const workbook = workbookOf({ Sheet1: salesCells() });
  const now = new Date(2026, 0, 15, 9);
  report(
    '20,000 rows with 3 formulas each worked out',
    timeOf(() => recalculate(workbook, { now })),
    'ms',
  );

  const showAll = () => {
    for (let number = 0; number < SHOWN_NUMBERS; number += 1) {
      // The codes take turns, 25,000 numbers each: number 5 is 6.85 shown as a date.
      formatNumber(number * 1.37, CODES[number % CODES.length]!);
    }
  };
  report('100,000 numbers shown through their formats', timeOf(showAll), 'ms');
}
