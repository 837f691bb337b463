import { writtenAmong } from '@qor/core/insertion';
import { placeholdersIn } from '@qor/core/placeholders';
import type { TextRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';

/** The characters from `start` to before `end` give way to `text`. */
export interface Insertion extends TextRange {
  text: string;
}

/**
 * Where several values go in one text. All places are found in the form's own words, before any of them changes: among the
 * values of others none would be found again. `find` leaves what begins at `limit` to others. A whole day in the first of its
 * blanks takes the others only where these stay open. Beside others no field has the whole line, so all of them get a limit.
 */
export function insertAll<Item, Found extends Insertion>(
  items: readonly Item[],
  find: (item: Item, limit?: number) => Found,
  staysOpen: (found: Found) => boolean,
): Found[] {
  const found = items.map((item) => find(item, items.length > 1 ? Number.POSITIVE_INFINITY : undefined));
  const taken = found.filter((one) => one.text !== '' || !staysOpen(one));
  return found.map((own, index) => {
    const crossed = taken.filter(({ start }) => start > own.start && start < own.end);
    if (crossed.length === 0) return own;
    return find(items[index]!, Math.min(...crossed.map(({ start }) => start)));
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
