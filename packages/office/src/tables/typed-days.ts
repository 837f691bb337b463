import { sum } from '@qor/core/numbers';
import { readTypedMoment } from '@qor/core/typed-moments';
import { bare } from '../formula/format-code';
import { storedValue } from '../xlsx/calculation/stored-value';
import type { Sheet } from '../xlsx/sheet';
import type { Reading, ReadRow } from './read-table';

/**
 * Where days are typed day first, a spreadsheet program that expects the month first keeps 15/3/2026 as a text and takes
 * 5/3/2026 for the third of May. The sheet still shows 5/3/2026, and the short date of other computers 03/05/2026.
 *
 * Such texts tell that the days beside them were turned, also in columns without any. A column with a real day above 12
 * wasn't: where a sheet has both, few texts among many days are slips. Days of which nobody can know are no value for a
 * field of days, so that the user is asked.
 */

/** Behind hours, "mm" are minutes. */
export const MONTH_FIRST = /^[^dy]*(?<!m|h[^a-z]*)mm?[^a-z]+d/i;
/** 15/3/2026 as a text, or the key of a day. With points no program takes it for one. */
const WRITTEN_DAY = /^\d+[/-]\d+[/-]\d/;
/** Earlier days stay texts everywhere, as 30/2/1990 does. */
const FIRST_YEAR = '1900';
const MONTHS = 12;
/** Formulas that count from another day, as those with TODAY() and EDATE() do. */
const WORKING_OUT = /[+*/-]|\b(?:TODAY|NOW|DATE|DATEVALUE|EDATE|EOMONTH|WORKDAY)\b/i;
/** A text, or the name of a sheet. */
const QUOTED = /"[^"]*"|'[^']*'/g;

/** The days of a column that were typed, or those that its formulas repeat. */
interface DayColumn {
  isFormula: boolean;
  /** Those that may be turned, each with its format. */
  dates: { cell: Reading; format: number }[];
  /** How many stand above 12 as days, which no turned one does, and how many stayed texts since there is no such month. */
  kept: number;
  late: number;
  /** Whether no text is a day that the program would have taken. */
  isLocal: boolean;
}

const dayOf = (key: string) => Number(key.slice(8, 10));

function dayColumns(sheet: Sheet, rows: readonly ReadRow[]): DayColumn[] {
  const { styles } = sheet.workbook;
  const columns = new Map<string, DayColumn>();
  for (const { number, cells } of rows) {
    for (const [index, cell] of cells.entries()) {
      const value = typeof cell === 'string' ? cell : (cell?.value ?? '');
      if (!WRITTEN_DAY.test(value)) continue;
      const address = sheet.anchor({ row: number, column: index + 1 });
      const format = sheet.styleIndex(address);
      const formula = sheet.formula(address);
      if (formula && WORKING_OUT.test(formula.replace(QUOTED, ''))) continue;
      const isFormula = formula !== null;
      const key = `${index} ${isFormula}`;
      const column = columns.get(key) ?? { isFormula, dates: [], kept: 0, late: 0, isLocal: true };
      columns.set(key, column);
      if (typeof storedValue(sheet, address) === 'number') {
        if (dayOf(value) > MONTHS) column.kept += 1;
        if (cell && typeof cell !== 'string') column.dates.push({ cell, format });
        continue;
      }
      // Of a birth, two digits always tell some year.
      const { date, isWhole } = readTypedMoment(value, undefined, 'birth');
      // "15/1/2027 (dự kiến)" is a text in any program.
      if (!isWhole || !date || date < FIRST_YEAR || styles.keepsText(format)) continue;
      if (Number.parseInt(value, 10) > MONTHS) column.late += 1;
      else column.isLocal = false;
    }
  }
  return [...columns.values()];
}

/** One real day may stand above the list, or be pasted among typed ones. */
const isKept = ({ kept, late, isLocal }: DayColumn) => kept > 0 && (kept >= late || !isLocal);

/** One day in a whole column may be typed for everybody, or be the one on which Ctrl+; was pressed. */
const isOneDay = ({ dates }: DayColumn) =>
  dates.length > 1 && dates.every(({ cell }) => cell.value === dates[0]!.cell.value);

export function restoreTypedDays(sheet: Sheet, rows: readonly ReadRow[]): void {
  const { styles } = sheet.workbook;
  const columns = dayColumns(sheet, rows);
  const right = columns.filter((column) => isKept(column) && !column.isFormula).length;
  // Days that another program wrote are texts in their whole column.
  const mixed = columns.filter((column) => column.dates.length > 0 && !isKept(column));
  const texts = sum(mixed.map(({ late }) => late));
  const dates = sum(mixed.map((column) => (column.late > 0 ? column.dates.length : 0)));
  if (texts === 0 || (right > 0 && (texts < right || dates > 2 * texts))) return;

  for (const column of columns) {
    if (isKept(column)) continue;
    const isSure = (right === 0 || texts > Math.min(2, dates)) && column.kept === 0 && !isOneDay(column);
    for (const { cell, format } of column.dates) {
      const isMonthFirst = MONTH_FIRST.test(bare(styles.formatCode(format)));
      const isTyped = isMonthFirst || (column.isLocal && styles.isLocalDate(format));
      const turned = cell.value.replace(/-(\d+)-(\d+)/, '-$2-$1');
      if (!isTyped || dayOf(cell.value) > MONTHS || turned === cell.value) continue;
      if (isSure) {
        cell.text = cell.text.replace(/^(\d+)\/(\d+)/, '$2/$1');
        cell.value = turned;
      } else cell.value = `${cell.text}?`;
    }
  }
}
