import { isWholeDay, writtenAmong } from '@qor/core/insertion';
import { placeholdersIn } from '@qor/core/placeholders';
import type { TextRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';

/** The characters from `start` to before `end` give way to `text`. */
export interface Insertion extends TextRange {
  text: string;
}

/** Of a place beside others: nothing before it gives way, and no field has the whole line. */
export const BESIDE_OTHERS: TextRange = { start: Number.POSITIVE_INFINITY, end: Number.POSITIVE_INFINITY };

/**
 * Where several values go in one text. All places are found in the form's own words, before any of them changes: among the
 * values of others none would be found again. `find` leaves what is outside of `room` to others. A whole day in one of its
 * blanks takes the others only where these stay open.
 */
export function insertAll<Item, Found extends Insertion>(
  items: readonly Item[],
  find: (item: Item, room?: TextRange) => Found,
  staysOpen: (found: Found) => boolean,
): Found[] {
  if (items.length === 1) return [find(items[0]!)];
  const found = items.map((item) => find(item, BESIDE_OTHERS));
  const taken = found.filter((one) => one.text !== '' || !staysOpen(one));
  return found.map((own, index) => {
    const crossed = taken.filter(({ start }) => start > own.start && start < own.end);
    if (crossed.length === 0 && !isWholeDay(own.text.trim())) return own;
    const before = taken.filter(({ start }) => start < own.start);
    return find(items[index]!, {
      start: Math.max(0, ...before.map(({ end }) => end)),
      end: Math.min(...crossed.map(({ start }) => start)),
    });
  });
}

/** The further places of a mark that stands more than once in its text. */
export function repetitionsOf(
  text: string,
  { placement, token }: Pick<TemplateField, 'placement' | 'token'>,
  value: string,
  from: number,
): Insertion[] {
  if (placement !== 'placeholder') return [];
  const further = placeholdersIn(text).filter((mark) => mark.token === token && mark.start >= from);
  return further.map((mark) => {
    const { start, end, value: written } = writtenAmong(text, mark, value);
    return { start, end, text: written };
  });
}
