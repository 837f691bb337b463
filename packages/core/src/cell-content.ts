import { isAcceptable } from './field-checks';
import { momentFormat, momentText } from './moments';
import type { TemplateField } from './template-fields';
import { parseExactNumber } from './typed-numbers';

/** What a value gives a worksheet cell. */
export type CellContent =
  | { kind: 'text'; value: string; wraps?: boolean }
  | { kind: 'number'; value: number; format?: string }
  /** `value` is the moment as written; `moment` is the moment itself, to be stored as a date. */
  | { kind: 'moment'; value: string; moment: string; format: string };

const TICKED = '☑';
const NOT_TICKED = '☐';
const MONEY_FORMAT = '#,##0';

/** Money shows all of its decimals: 0,35 is no 0. */
function moneyFormat(number: number): string {
  const [, decimals] = String(number).split('.');
  return decimals ? `${MONEY_FORMAT}.${'0'.repeat(decimals.length)}` : MONEY_FORMAT;
}

// Making a formatter costs far more than using it, and forms format hundreds of numbers at each key press.
const numberFormatter = new Intl.NumberFormat('vi-VN', { maximumFractionDigits: 10 });

/** A number as it stands in Vietnamese text: 1.234.567,5. */
export function vietnameseNumber(number: number): string {
  return numberFormatter.format(number);
}

/** The content for a value that suits the field. */
export function cellValue(field: Pick<TemplateField, 'type' | 'time'>, value: string): CellContent {
  const { type, time } = field;
  if (type === 'checkbox') return { kind: 'text', value: value === 'true' ? TICKED : NOT_TICKED };
  if (value === '') return { kind: 'text', value };
  if (type === 'number' || type === 'money') {
    const number = parseExactNumber(value);
    if (number === null) return { kind: 'text', value, wraps: false };
    return type === 'money'
      ? { kind: 'number', value: number, format: moneyFormat(number) }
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

/** A value written out for use inside a sentence; what does not suit the field stays as it was typed. */
export function displayText(field: TemplateField, value: string): string {
  if (value === '' || !isAcceptable(field, value)) return value;
  const content = cellValue(field, value);
  return content.kind === 'number' ? vietnameseNumber(content.value) : content.value;
}
