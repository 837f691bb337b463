import { isAcceptable } from './field-checks';
import { momentFormat, momentText } from './moments';
import type { TemplateField } from './template-fields';
import { readFigure } from './typed-numbers';

/** What a value gives a worksheet cell. */
export type CellContent =
  | { kind: 'text'; value: string; wraps?: boolean }
  | { kind: 'number'; value: number; format?: string }
  /** `value` is the moment as written; `moment` is the moment itself, to be stored as a date. */
  | { kind: 'moment'; value: string; moment: string; format: string };

/** The boxes that forms draw to be ticked, and those that are. For use in the classes of regular expressions. */
export const OPEN_BOXES = '□☐❏❑❒▢◻';
export const TICKED_BOXES = '☑☒';
export const BOXES = OPEN_BOXES + TICKED_BOXES;

const TICKED = '☑';
const NOT_TICKED = '☐';
const GROUPED = '#,##0';
const PERCENT = 100;
/** Beyond them stands the noise of binary fractions. */
const PERCENT_DIGITS = 14;
const WHOLE_NUMBER = /^\d+$/;
/** An identity or account number, which has no thousands. */
const LONG_NUMBER = /^\d{9,}$/;

/** Thousands stand apart, and all decimals show: 0,35 is no 0. */
export function groupedFormat(number: number): string {
  const [, decimals] = String(number).split('.');
  return decimals ? `${GROUPED}.${'0'.repeat(decimals.length)}` : GROUPED;
}

/** 0.085 shows as 8.5%. */
export function rateFormat(rate: number): string {
  const percents = Number((rate * PERCENT).toPrecision(PERCENT_DIGITS));
  return `${groupedFormat(percents).replace('#,##', '')}%`;
}

// Making a formatter costs far more than using it, and forms format hundreds of numbers at each key press.
const numberFormatter = new Intl.NumberFormat('vi-VN', { maximumFractionDigits: 10 });

/** A number as it stands in Vietnamese text: 1.234.567,5. */
function vietnameseNumber(number: number): string {
  return numberFormatter.format(number);
}

/** The content for a value that suits the field. */
export function cellValue(field: Pick<TemplateField, 'type' | 'time'>, value: string): CellContent {
  const { type, time } = field;
  if (type === 'checkbox') return { kind: 'text', value: value === 'true' ? TICKED : NOT_TICKED };
  if (value === '') return { kind: 'text', value };
  if (type === 'number' || type === 'money') {
    const figure = readFigure(value);
    if (figure === null) return { kind: 'text', value, wraps: false };
    const { value: number, isRate } = figure;
    if (isRate) return { kind: 'number', value: number, format: rateFormat(number) };
    return type === 'money'
      ? { kind: 'number', value: number, format: groupedFormat(number) }
      : { kind: 'number', value: number };
  }
  if (type === 'dateTime') {
    const format = momentFormat(time);
    const written = momentText(value, time);
    return format === null
      ? { kind: 'text', value: written }
      : { kind: 'moment', value: written, moment: value, format };
  }
  return { kind: 'text', value, wraps: type === 'multiline' };
}

/** A number among other text. Money has its thousands apart, and so have the numbers that were typed so. */
function amountText({ type }: Pick<TemplateField, 'type'>, number: number, typed: string): string {
  if ((WHOLE_NUMBER.test(typed) && type === 'number') || typed.endsWith('%')) return typed;
  const isGrouped = type === 'money' || readFigure(typed)?.isGrouped;
  return isGrouped ? vietnameseNumber(number) : String(number).replace('.', ',');
}

/** A value among other text, where rates, whole numbers and units stand as they were typed. */
export function writtenText(field: Pick<TemplateField, 'type' | 'time'>, value: string): string {
  const content = cellValue(field, value);
  if (content.kind !== 'number') return content.value;
  const typed = value.trim();
  return amountText(field, content.value, typed) + (readFigure(typed)?.unit ?? '');
}

/** A value written out for use inside a sentence; what does not suit the field stays as it was typed. */
export function displayText(field: TemplateField, value: string): string {
  if (value === '' || !isAcceptable(field, value)) return value;
  const content = cellValue(field, value);
  if (content.kind !== 'number') return content.value;
  const isQuantity = !content.format && !LONG_NUMBER.test(value.trim());
  return isQuantity ? vietnameseNumber(content.value) : amountText(field, content.value, value.trim());
}
