import { cellValue, groupedFormat, rateFormat } from '@qor/core/cell-content';
import { daysBetween, toDateKey } from '@qor/core/dates';
import { grouped } from '@qor/core/item-lists';
import { parseMoment, usesClock, usesDate } from '@qor/core/moments';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import { areSpan, dayKindOf, lacksYear, readTypedDay, readTypedMoment } from '@qor/core/typed-moments';
import { readFigure, readQuantity, type TypedFigure } from '@qor/core/typed-numbers';
import { bare, hasWords, masked, showsDay } from '../../formula/format-code';
import { steady } from '../../formula/precision';
import type { CellReaders } from '../calculation/cell-readers';
import { momentIn, momentSerial } from '../typed-moments';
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
export const TEXT = '@';
/** The formats that don't say what a cell holds. */
export const OPEN_FORMATS = [GENERAL, ''];
const PERCENT = 100;
const THOUSAND = 1000;
/** What makes a number format one for figures. */
const FIGURES = /[#0?]|general/i;
/** So long a number is mostly that of an account, which cells that copy it would show as 1.90367E+13. */
const LONG_NUMBER = /^\d{12}/;
const WHOLE_YEAR = /\d{4}/;
const HOURS_AND_MINUTES = /^\d+\D+\d/;

type FilledField = Pick<TemplateField, 'id' | 'type' | 'time' | 'placement' | 'token'>;

/** What says how a typed text is meant. */
export interface Setting {
  readers: CellReaders;
  /** Those of days which were typed without one. */
  years: ReadonlyMap<FillItem, number>;
  /** The fields in some line of which thousands stand apart. */
  grouped: ReadonlySet<string>;
}

interface TargetedItem extends FillItem {
  target: FieldTarget;
}

/** A span over New Year that is nearly a year long is a slip: "15/12" to "12/12". But "1/7" to "30/6" is a whole one. */
const isSlip = (from: string, to: string) => {
  const days = daysBetween(from, to);
  return from.slice(0, 4) !== to.slice(0, 4) && days > 300 && days < 364;
};

/**
 * The days of a span whose years may be missing: those that bring the whole of it nearest to today. A slip gets today for both,
 * so that its days are of this year and its length is seen to be wrong.
 */
function nearestSpan(first: string, last: string, today: string): { from: string; to: string } {
  const thisYear = Number(today.slice(0, 4));
  const spans = [thisYear, thisYear - 1, thisYear + 1].flatMap((year) => {
    const from = readTypedMoment(first, year).date;
    if (!from) return [];
    const ends = [0, 1].map((years) => readTypedMoment(last, Number(from.slice(0, 4)) + years).date);
    const to = ends.find((day) => day && day >= from);
    const distance = Math.max(0, daysBetween(today, from), to ? daysBetween(to, today) : 0);
    return to && !isSlip(from, to) ? { from, to, distance } : [];
  });
  return spans.sort((one, other) => one.distance - other.distance)[0] ?? { from: today, to: today };
}

/**
 * Spreadsheet programs take a day that was typed without its year for one of this year. But a span may go on over New Year, and
 * in January people write of December.
 */
function yearsOf(items: readonly TargetedItem[], now: Date): Map<FillItem, number> {
  const years = new Map<FillItem, number>();
  const today = toDateKey(now);
  const isDay = ({ field, target: { sheet, address } }: TargetedItem) => {
    const { styles } = sheet.workbook;
    const format = sheet.styleIndex(address);
    return field.type === 'dateTime' || (styles.isDate(format) && showsDay(styles.formatCode(format)));
  };
  const spanOf = (first: FillItem | undefined, last: FillItem | undefined) =>
    first && last && areSpan(first.field.label, last.field.label)
      ? nearestSpan(first.value, last.value, today)
      : undefined;
  for (const [, row] of grouped(items.filter(isDay), ({ offset }) => offset)) {
    for (const [index, item] of row.entries()) {
      const [typed = ''] = /^[\d/.-]+/.exec(item.value.trim()) ?? [];
      if (!lacksYear(typed)) continue;
      const near = readTypedDay(typed, '', dayKindOf(item.field.label), today);
      const past = near !== null && near < today ? near : today;
      const ofSpan = spanOf(row[index - 1], item)?.to ?? spanOf(item, row[index + 1])?.from;
      years.set(item, Number((ofSpan ?? past).slice(0, 4)));
    }
  }
  return years;
}

export function settingOf(readers: CellReaders, items: readonly TargetedItem[], now: Date): Setting {
  const grouped = items.filter(({ value }) => readFigure(value)?.isGrouped).map(({ field }) => field.id);
  return { readers, years: yearsOf(items, now), grouped: new Set(grouped) };
}

/** A moment as the cell's own format writes it. */
function shownIn(workbook: Workbook, index: number, value: number): FilledMoment {
  const text = workbook.formatNumber(value, index);
  return {
    kind: 'moment',
    value,
    text,
    format: workbook.styles.formatCode(index),
    isDate: true,
    isPlain: true,
  };
}

/** A day goes on looking as it was written, since 5/3 would turn into 3/5 in some cells. */
function typedMoment(workbook: Workbook, text: string, year?: number): FilledMoment | null {
  const { date, clock, isWhole } = readTypedMoment(text, year);
  if (!isWhole) return null;
  const value = momentSerial(workbook, date, clock);
  const format = [date && DEFAULT_DATE, clock && DEFAULT_CLOCK].filter(Boolean).join(' ');
  return { kind: 'moment', value, text, format, isDate: true, isPlain: date === null };
}

/** What a field for days or times writes, except where the format of the cell has words of its own. */
function chosenMoment(target: FieldTarget, field: FilledField, value: string): FilledContent {
  const { workbook } = target.sheet;
  const { date, clock } = parseMoment(value) ?? { date: null, clock: null };
  const serial = momentSerial(
    workbook,
    usesDate(field.time) ? date : null,
    clock && usesClock(field.time) ? `${clock.hour}:${clock.minute}:${clock.second}` : null,
  );
  const index = target.sheet.styleIndex(target.address);
  const code = workbook.styles.formatCode(index);
  const hasOwn = workbook.styles.isDate(index) && hasWords(code) && showsDay(code) === usesDate(field.time);
  if (hasOwn && value !== '') return shownIn(workbook, index, serial);
  const content = cellValue(field, value);
  if (content.kind !== 'moment') return content;
  const { value: text, format } = content;
  const isPlain = format === DEFAULT_DATE || format === DEFAULT_CLOCK;
  return { kind: 'moment', value: serial, text, format, isDate: true, isPlain };
}

/** How a cell without a format shows a figure as it was typed; undefined where it does so by itself. */
function lookOf(
  text: string,
  { value, isRate, unit, thousands = 0 }: TypedFigure,
  isGrouped: boolean,
): string | undefined {
  if (isRate) return rateFormat(value);
  const isPadded = /^0\d(?![\d.,])/.test(text);
  const digits = isPadded ? '00' : groupedFormat(value / THOUSAND ** thousands);
  if (unit) return `${digits}${','.repeat(thousands)}"${unit}"`;
  if (isPadded) return '00';
  return isGrouped && Math.abs(value) >= THOUSAND ? groupedFormat(value) : undefined;
}

/**
 * What was typed into a cell that does not say what it holds is a figure or a moment where something reads it as such.
 * What is only joined to texts, or stands among them, is the text that was typed.
 */
function readContent(
  { sheet, address }: FieldTarget,
  { id }: FilledField,
  content: FilledContent,
  text: string,
  { readers, grouped }: Setting,
): FilledContent {
  const figure = readFigure(text);
  const moment = figure ? null : typedMoment(sheet.workbook, text);
  const quantity = figure ? null : readQuantity(text);
  if (!(figure || moment || quantity)) return content;
  if (readers.isAmongTexts(sheet, address, text)) return { kind: 'text', value: text };
  if (content.kind === 'number') return content;
  const use = readers.readingOf(sheet, address);
  if (use === null || use === 'joined') return content;
  if (figure) {
    const isCode = use === 'copied' && LONG_NUMBER.test(text);
    return isCode
      ? content
      : { kind: 'number', value: figure.value, format: lookOf(text, figure, grouped.has(id)) };
  }
  // "1:50" may be a scale, "7h" the length of a shift, and 12/5/26 a house.
  const isMoment =
    WHOLE_YEAR.test(text) || use === 'timed' || (use === 'calculated' && HOURS_AND_MINUTES.test(text));
  if (moment && isMoment) return moment;
  return quantity && use !== 'copied'
    ? { kind: 'number', value: quantity.value, format: lookOf(text, quantity, false) }
    : content;
}

/** A cell for texts goes on showing the points of "450.000", also where numbers have commas. */
function asTyped(content: FilledContent, text: string): FilledContent {
  const { length } = text.match(/\.\d{3}(?!\d)/g) ?? [];
  if (content.kind !== 'number' || !content.format || length === 0 || text.includes(',')) return content;
  const grouped = `#${'"."###'.repeat(length - 1)}"."##0`;
  return { ...content, format: content.format.replace('#,##0', grouped) };
}

/** What stands alone in a cell for figures or dates is one, also when it was entered as a text. */
function typedContent(
  target: FieldTarget,
  item: FillItem,
  content: FilledContent,
  setting: Setting,
): FilledContent {
  const { field, value } = item;
  const { sheet, address } = target;
  const { workbook } = sheet;
  const index = sheet.styleIndex(address);
  const text = value.trim();
  if (workbook.styles.isDate(index)) {
    // Beside "7h30", a shift that ends at "17" doesn't last for 17 days.
    const code = workbook.styles.formatCode(index);
    const isHour = /^\d{1,2}$/.test(text) && /h/i.test(bare(code)) && !showsDay(code);
    const typed = isHour ? `${text}:00` : text;
    const year = setting.years.get(item);
    const moment = content.kind === 'text' ? momentIn(workbook, index, typed, year) : null;
    if (moment === null) return content;
    return moment.isShown
      ? shownIn(workbook, index, moment.value)
      : (typedMoment(workbook, typed, year) ?? content);
  }
  const format = workbook.styles.formatCode(index);
  const code = masked(format);
  const rate = code.includes('%') ? null : readFigure(text);
  // The sign that a format writes as it stands, as 0"%" does, is behind an 8 for 8 %.
  if (rate?.isRate && (format.includes('%') || setting.readers.isDivided(sheet, address))) {
    const percents = steady(rate.value * PERCENT);
    return { kind: 'number', value: percents, format: `${groupedFormat(percents)}"%"` };
  }
  if (OPEN_FORMATS.includes(code)) return readContent(target, field, content, text, setting);
  if (code === TEXT && content.kind === 'text') {
    // It holds codes, unless a formula calculates with it.
    const isCounted = ['timed', 'calculated'].includes(setting.readers.readingOf(sheet, address) ?? '');
    return isCounted ? asTyped(readContent(target, field, content, text, setting), text) : content;
  }
  if (content.kind !== 'number' && !FIGURES.test(code)) return content;
  const figure = readFigure(text);
  const quantity = figure || code.includes('%') ? null : readQuantity(text);
  if (quantity) return { kind: 'number', value: quantity.value, format: lookOf(text, quantity, false) };
  if (figure === null) return content;
  // Spreadsheet programs, too, take a 10 that is typed into a cell for percentages as 10%.
  const isBare = code.includes('%') && !figure.isRate && Math.abs(figure.value) >= 1;
  if (isBare) return { kind: 'number', value: steady(figure.value / PERCENT) };
  if (content.kind === 'number') return content;
  const { value: number, isRate } = figure;
  return { kind: 'number', value: number, format: isRate ? rateFormat(number) : undefined };
}

/**
 * A space behind a text, or accents that some keyboards write as characters of their own, would keep formulas from finding
 * it among texts that read the same.
 */
function findable({ sheet, address }: FieldTarget, content: FilledContent, { readers }: Setting) {
  if (content.kind !== 'text' || content.wraps) return content;
  const text = content.value.trimEnd();
  const composed = text.normalize('NFC');
  return {
    ...content,
    value: text !== composed && readers.isAmongTexts(sheet, address, text) ? text : composed,
  };
}

/** What a value is that has its cell for itself. */
export function toContent(target: FieldTarget, item: FillItem, setting: Setting): FilledContent {
  const { field, value } = item;
  const content = cellValue(field, value);
  return content.kind === 'moment' || field.type === 'dateTime'
    ? chosenMoment(target, field, value)
    : findable(target, typedContent(target, item, content, setting), setting);
}
