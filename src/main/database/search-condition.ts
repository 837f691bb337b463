import { normalizeSearchText } from '@qor/core/text';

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
