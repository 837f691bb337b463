import { isValidDateKey } from './dates';
import { usesClock, usesDate } from './moments';
import { contextValue, type SourceContext } from './source-context';
import type { FieldValues, TemplateField } from './template-fields';
import { says } from './text';
import { areSpan, dayKindOf, readTypedMoment } from './typed-moments';

const TICKS: ReadonlySet<string> = new Set(['x', '✓', '☑', 'có', 'co', 'true', '1', 'yes', 'đúng', 'dung']);

const folded = (text: string) => text.normalize('NFC').toLowerCase();

/** A moment from a date key and a clock, either of which may be missing. */
export function joinMoment(date: string | null | undefined, clock: string | null | undefined): string {
  return [date, clock].filter(Boolean).join('T');
}

function readMoment({ time, label }: Pick<TemplateField, 'time' | 'label'>, text: string): string | null {
  const { date, clock } = readTypedMoment(text, undefined, dayKindOf(label));
  if (usesDate(time)) return date && joinMoment(date, usesClock(time) ? (clock ?? '00:00') : null);
  return usesClock(time) ? clock : '';
}

const isTelephone = says('^(?:số )?(?:điện thoại|sđt|đt|di động|phone|mobile|tel)');
const CARD = '(?:số |thẻ )*(?:cccd|căn cước|định danh|cmnd|chứng minh|hộ chiếu)';
/** "CCCD/MST" and "CCCD/ĐKKD" may hold the number of a company, which has ten digits. */
const isIdentityCard = says(`^(?!hộ)${CARD}(?!.*(?:mst|thuế|(?:/|hoặc)\\s*(?!${CARD})))`);

/** A sheet takes such numbers for amounts. An old identity card has nine digits, and lost none. */
function withLostZeros(label: string, text: string): string {
  const digits = text.replace(/[.,]/g, '');
  if (/^(?:[1-9]\d{8}|2\d{9})$/.test(digits) && isTelephone(label)) return `0${digits}`;
  return /^[1-9]\d{9,10}$/.test(digits) && isIdentityCard(label) ? digits.padStart(12, '0') : text;
}

/** The value of a field from a cell of a table that the user pasted or loaded. */
export function normalizeBatchValue(
  field: Pick<TemplateField, 'type' | 'time' | 'options' | 'label'>,
  text: string,
): string {
  const value = text.trim();
  if (value === '') return '';
  switch (field.type) {
    case 'checkbox':
      return TICKS.has(folded(value)) ? 'true' : '';
    case 'choice':
      return field.options.find((option) => folded(option) === folded(value)) ?? value;
    case 'dateTime':
      return readMoment(field, value) ?? value;
    case 'text':
      return withLostZeros(field.label, value);
    default:
      return value;
  }
}

/** What a form offers for a field before the user types. */
export function sourceValue(field: Pick<TemplateField, 'source'>, context: Partial<SourceContext>): string {
  return field.source === 'none' ? '' : contextValue(context, field.source);
}

/** The first day of the span that the day of a field ends, if the field before it has that day. */
export function spanStart(
  field: TemplateField,
  fields: readonly TemplateField[],
  values: FieldValues,
): string | undefined {
  const days = fields.filter(({ type }) => type === 'dateTime');
  const first = days[days.indexOf(field) - 1];
  const day = first && areSpan(first.label, field.label) ? values[first.id]?.slice(0, 10) : undefined;
  return day && isValidDateKey(day) ? day : undefined;
}
