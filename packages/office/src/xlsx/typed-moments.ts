import { DAY_SECONDS } from '@qor/core/dates';
import { readTypedMoment } from '@qor/core/typed-moments';
import { hasWords, showsDay } from '../formula/format-code';
import { readMoment } from '../formula/moment-texts';
import type { Workbook } from './workbook';

/** A date key and a clock as the number that a workbook has for them: its days, and the time as a part of a day. */
export function momentSerial(workbook: Workbook, date: string | null, clock: string | null): number {
  const [hours = 0, minutes = 0, seconds = 0] = (clock ?? '').split(':').map(Number);
  const days = date === null ? 0 : workbook.dateSerial(date);
  return days + (hours * 3600 + minutes * 60 + seconds) / DAY_SECONDS;
}

const withoutZeros = (moment: string) => moment.replace(/\b0+(?=\d)/g, '');

export interface CellMoment {
  value: number;
  /** Whether the cell writes the moment as it was typed or in words of its own, so that its look may stay. */
  isShown: boolean;
}

/**
 * The day or time that a text stands for in a cell whose format shows such; null for any other text or cell. Some cells
 * show a part of a whole day, as "04/2026" is of 1/4/2026. `year` is that of days that were typed without one.
 */
export function momentIn(workbook: Workbook, format: number, text: string, year?: number): CellMoment | null {
  if (!workbook.styles.isDate(format)) return null;
  const code = workbook.styles.formatCode(format);
  const typed = text.trim();
  const read = (moment: string) => {
    const { date, clock, isWhole } = readTypedMoment(moment, showsDay(code) ? year : undefined);
    // What is no time of day may be a duration.
    return isWhole ? momentSerial(workbook, date, clock) : readMoment(moment);
  };
  const shown = (value: number) => withoutZeros(workbook.formatNumber(value, format));
  const written = withoutZeros(typed);

  const month = read(`1/${typed}`);
  if (month !== null && shown(month) === written) return { value: month, isShown: true };
  const value = read(typed);
  if (value === null) return null;
  const isPart = Number.isInteger(value) && written.includes(shown(value));
  return { value, isShown: isPart || shown(value) === written || hasWords(code) };
}
