import { cellValue, vietnameseNumber } from '@qor/core/cell-content';
import { DAY_SECONDS } from '@qor/core/dates';
import { parseMoment, type TimeSetting, usesClock, usesDate } from '@qor/core/moments';
import type { TemplateField } from '@qor/core/template-fields';
import type { Workbook } from '../workbook';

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
const DECIMALS = 8;

/** A moment as a number: the days since the workbook's first one, and the time as a part of a day. */
function serialOf(workbook: Workbook, text: string, time: TimeSetting): number {
  const { date, clock } = parseMoment(text) ?? { date: null, clock: null };
  const days = date && usesDate(time) ? workbook.dateSerial(date) : 0;
  if (!clock || !usesClock(time)) return days;
  const seconds = Number(clock.hour) * 3600 + Number(clock.minute) * 60 + Number(clock.second);
  return Number((days + seconds / DAY_SECONDS).toFixed(DECIMALS));
}

/** Numbers and moments stay what they are only where they stand alone; among other text they are written out. */
export function toContent(
  workbook: Workbook,
  field: Pick<TemplateField, 'type' | 'time' | 'placement'>,
  value: string,
): FilledContent {
  const content = cellValue(field, value);
  const isAlone = field.placement === 'replace';
  if (content.kind === 'moment') {
    const { value: text, moment, format } = content;
    if (!isAlone) return { kind: 'text', value: text };
    const isPlain = format === DEFAULT_DATE || format === DEFAULT_CLOCK;
    const serial = serialOf(workbook, moment, field.time);
    return { kind: 'moment', value: serial, text, format, isDate: true, isPlain };
  }
  if (content.kind === 'text' || isAlone) return content;
  const written = content.format ? vietnameseNumber(content.value) : String(content.value).replace('.', ',');
  return { kind: 'text', value: written };
}
