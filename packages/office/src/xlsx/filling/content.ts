import { cellValue, vietnameseNumber } from '@qor/core/cell-content';
import { DAY_SECONDS } from '@qor/core/dates';
import { DEFAULT_TIME, parseMoment, type TimeSetting, usesClock, usesDate } from '@qor/core/moments';
import { insertionRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import { normalizeBatchValue } from '@qor/core/template-forms';
import { cellNumber } from '@qor/core/typed-numbers';
import { masked } from '../../formula/format-code';
import { steady } from '../../formula/precision';
import { typedMoment } from '../editing/set-cell';
import type { Workbook } from '../workbook';
import type { FieldTarget } from './target';

/** What is written into a cell. */
export type FilledContent =
  | { kind: 'text'; value: string; wraps?: boolean }
  | { kind: 'number'; value: number; format?: string }
  | FilledMoment;

/** A date, a time or both, stored as the number that a workbook has for it. `text` is the moment as written. */
export interface FilledMoment {
  kind: 'moment';
  value: number;
  text: string;
  format: string;
  isDate: true;
  /** Whether the format says nothing but "a date" or "a time", so that the look of the cell may stay. */
  isPlain: boolean;
}

const DEFAULT_DATE = 'dd/mm/yyyy';
const DEFAULT_CLOCK = 'hh:mm';
export const GENERAL = 'General';
/**
 * What people write into a cell for days or times that shows them in another way. A day goes on looking as it was
 * written, since 5/3 would turn into 3/5 in some cells.
 */
const WRITTEN_MOMENTS = [
  {
    pattern: /^\d{1,2}\/\d{1,2}\/\d{4}$/,
    time: DEFAULT_TIME,
    look: { format: DEFAULT_DATE, isPlain: false },
  },
  {
    pattern: /^\d{1,2}[:h]\d{2}(?::\d{2})?(?:\s*(?:[AP]M|SA|CH))?$/i,
    time: { ...DEFAULT_TIME, parts: ['hour', 'minute'] },
    look: { format: DEFAULT_CLOCK, isPlain: true },
  },
] as const;
const PERCENT = 100;
/** What makes a number format one for figures. */
const FIGURES = /[#0?]|general/i;
const CURRENCY = /\s*[đ₫]$/;
/** A minus as accountants write it. */
const BRACKETS = /^\((.+)\)$/;
/** Card and account numbers, which must not be parted into thousands. */
const LONG_CODE = /^\d{15}/;

/** A moment as a number: the days since the workbook's first one, and the time as a part of a day. */
function serialOf(workbook: Workbook, text: string, time: TimeSetting): number {
  const { date, clock } = parseMoment(text) ?? { date: null, clock: null };
  const days = date && usesDate(time) ? workbook.dateSerial(date) : 0;
  if (!clock || !usesClock(time)) return days;
  const seconds = Number(clock.hour) * 3600 + Number(clock.minute) * 60 + Number(clock.second);
  return days + seconds / DAY_SECONDS;
}

/** Whether the value has its cell for itself, as it also does in place of a mark that is all of the cell's text. */
function standsAlone(
  { sheet, address }: FieldTarget,
  field: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token'>,
  value: string,
): boolean {
  if (field.placement === 'replace') return true;
  const text = sheet
    .runs(address)
    .map((run) => run.text)
    .join('');
  const { start, end } = insertionRange(field, text, value);
  return (text.slice(0, start) + text.slice(end)).trim() === '';
}

/** The day or time that was typed into a text field, for a cell that shows such. Null for any other text. */
function typedIn(workbook: Workbook, index: number, text: string): FilledMoment | null {
  const typed = text.trim();
  const moment = typedMoment(workbook, index, typed);
  if (moment !== null) {
    const format = workbook.styles.formatCode(index);
    return { kind: 'moment', value: moment, text, format, isDate: true, isPlain: true };
  }
  const written = WRITTEN_MOMENTS.find(({ pattern }) => pattern.test(typed));
  const read = written && normalizeBatchValue({ type: 'dateTime', time: written.time, options: [] }, typed);
  if (!written || !read || !parseMoment(read)) return null;
  const value = serialOf(workbook, read, written.time);
  return { kind: 'moment', value, text, isDate: true, ...written.look };
}

/** What stands alone in a cell for figures or dates is one, also when it was entered as a text. */
function figureIn({ sheet, address }: FieldTarget, content: FilledContent, value: string): FilledContent {
  const { workbook } = sheet;
  const index = sheet.styleIndex(address);
  if (content.kind === 'text' && workbook.styles.isDate(index))
    return typedIn(workbook, index, value) ?? content;

  const code = masked(workbook.styles.formatCode(index));
  const isPercentage = code.includes('%');
  const share = isPercentage && value.includes('%') ? PERCENT : 1;
  if (content.kind === 'number') return { ...content, value: steady(content.value / share) };
  if (code === GENERAL || !FIGURES.test(code)) return content;

  const typed = value
    .replace(share === 1 ? CURRENCY : '%', '')
    .trim()
    .replace(BRACKETS, '-$1');
  const figure = LONG_CODE.test(typed) ? null : cellNumber(typed);
  if (figure === null) return content;
  // Spreadsheet programs, too, take a 10 that is typed into a cell for percentages as 10%.
  const isBare = isPercentage && Math.abs(figure) >= 1;
  return { kind: 'number', value: steady(figure / (isBare ? PERCENT : share)) };
}

/** Numbers and moments stay what they are only where they stand alone; among other text they are written out. */
export function toContent(
  target: FieldTarget,
  field: Pick<TemplateField, 'type' | 'time' | 'placement' | 'token'>,
  value: string,
): FilledContent {
  const isAlone = standsAlone(target, field, value);
  const content = cellValue(field, value);
  if (content.kind === 'moment') {
    const { value: text, moment, format } = content;
    if (!isAlone) return { kind: 'text', value: text };
    const isPlain = format === DEFAULT_DATE || format === DEFAULT_CLOCK;
    const serial = serialOf(target.sheet.workbook, moment, field.time);
    return { kind: 'moment', value: serial, text, format, isDate: true, isPlain };
  }
  if (isAlone) return figureIn(target, content, value);
  if (content.kind === 'text') return content;
  const written = content.format ? vietnameseNumber(content.value) : String(content.value).replace('.', ',');
  return { kind: 'text', value: written };
}
