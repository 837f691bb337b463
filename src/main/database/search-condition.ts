import { normalizeSearchText } from '@qor/core/text';
import type { Database, SqlValue } from './connection';
import { prepared } from './statements';

export interface SqlCondition<Value> {
  /** All of these must hold. */
  where: string[];
  params: Record<string, Value>;
}

const escapeWildcards = (word: string) => word.replace(/[\\%_]/g, '\\$&');

/**
 * Every word of a typed text occurs in a column of folded text (`normalizeSearchText`), in any order and also
 * inside longer words. `column` is fixed by the calling code.
 */
export function searchCondition(column: string, text: string | undefined): SqlCondition<string> {
  const words = normalizeSearchText(text ?? '')
    .split(' ')
    .filter(Boolean);
  return {
    where: words.map((_, index) => `${column} LIKE :word${index} ESCAPE '\\'`),
    params: Object.fromEntries(words.map((word, index) => [`word${index}`, `%${escapeWildcards(word)}%`])),
  };
}

/**
 * Puts the rows first of which one column says just what was typed: the paper 1/QĐ-UBND before the 201/QĐ-UBND. The first
 * of the columns is the id.
 */
export function equalFirst(
  db: Database,
  [id, ...columns]: readonly string[],
  { matching, params }: { matching: string; params: Record<string, SqlValue> },
  filter: { equalFirst?: boolean | undefined; search?: string | undefined },
): { order: string; params: Record<string, string> } {
  const typed = normalizeSearchText(filter.search ?? '');
  if (!filter.equalFirst || !typed) return { order: '', params: {} };
  // Folding every text that was found takes long. A letter has at most two accents of its own.
  const isEqual = (text: string) => text.length <= 3 * typed.length && normalizeSearchText(text) === typed;
  const equal = prepared<string[]>(db, `SELECT ${[id, ...columns].join(', ')} ${matching}`)
    .raw()
    .all(params)
    .flatMap(([found, ...texts]) => (texts.some(isEqual) ? [found] : []));
  return {
    order: `${id} IN (SELECT value FROM json_each(:equal)) DESC, `,
    params: { equal: JSON.stringify(equal) },
  };
}
