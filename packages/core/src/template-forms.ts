import { isValidDateKey } from './dates';
import { usesClock, usesDate } from './moments';
import { DATE_PHRASE } from './placement';
import { contextValue, type SourceContext } from './source-context';
import type { TemplateField } from './template-fields';

const TICKS: ReadonlySet<string> = new Set(['x', '✓', '☑', 'có', 'co', 'true', '1', 'yes', 'đúng', 'dung']);
const YEAR_FIRST = /^(\d{4})-(\d{1,2})-(\d{1,2})(?!\d)/;
const DAY_FIRST = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})(?!\d)/;
/** Clocks of twelve hours say which half of the day they mean, in English or as Vietnamese settings have it. */
const CLOCK =
  /(?:^|[\sT])(\d{1,2})(?::|h|\s*giờ\s*)(\d{2})(?!\d)(?::(\d{2})(?!\d))?(?:\s*(?:(AM|SA)|(PM|CH))(?!\p{L}))?/iu;
const NOON = 12;
const LAST_HOUR = 23;
const LAST_MINUTE = 59;

const folded = (text: string) => text.normalize('NFC').toLowerCase();

/** A moment from a date key and a clock, either of which may be missing. */
export function joinMoment(date: string | null | undefined, clock: string | null | undefined): string {
  return [date, clock].filter(Boolean).join('T');
}

function readDate(text: string): string | null {
  const yearFirst = YEAR_FIRST.exec(text);
  const [, day = '', month = '', year = ''] = DAY_FIRST.exec(text) ?? [];
  const pieces = yearFirst ? yearFirst.slice(1) : [year, month, day];
  const dateKey = pieces.map((piece) => piece.padStart(2, '0')).join('-');
  return isValidDateKey(dateKey) ? dateKey : null;
}

function readClock(text: string): string | null {
  const [, written, minute, second, morning, afternoon] = CLOCK.exec(text) ?? [];
  if (written === undefined || minute === undefined) return null;
  const isMoved = Number(written) === NOON ? morning : Number(written) < NOON && afternoon;
  const hour = String(isMoved ? (Number(written) + NOON) % (2 * NOON) : written);
  if (Number(hour) > LAST_HOUR || Number(minute) > LAST_MINUTE || Number(second ?? 0) > LAST_MINUTE)
    return null;
  return [hour.padStart(2, '0'), minute, ...(second === undefined ? [] : [second])].join(':');
}

function readMoment({ time }: Pick<TemplateField, 'time'>, text: string): string | null {
  const date = usesDate(time) ? readDate(text) : null;
  const clock = usesClock(time) ? readClock(text) : null;
  if (usesDate(time)) return date && joinMoment(date, usesClock(time) ? (clock ?? '00:00') : null);
  return usesClock(time) ? clock : '';
}

/** The value of a field from a cell of a table that the user pasted or loaded. */
export function normalizeBatchValue(
  field: Pick<TemplateField, 'type' | 'time' | 'options'>,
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
    default:
      return value;
  }
}

const foldHeader = (text: string) =>
  folded(text)
    .replace(/[\s*:]+/g, ' ')
    .trim();

/** Finds the columns of a table by their headings; names without a heading are left out. */
export function headerColumns(headers: readonly string[], names: readonly string[]): Map<string, number> {
  const columns = headers.map(foldHeader);
  return new Map(
    names
      .map((name) => [name, columns.indexOf(foldHeader(name))] as const)
      .filter(([, column]) => column >= 0),
  );
}

/** What a form offers for a field before the user types. */
export function sourceValue(field: Pick<TemplateField, 'source'>, context: Partial<SourceContext>): string {
  return field.source === 'none' ? '' : contextValue(context, field.source);
}

export function hasDatePhrase(text: string): boolean {
  return DATE_PHRASE.test(text);
}
