const HALF_CHARACTER_AT_END = /[\ud800-\udbff]$/;

/** The beginning of a text. An emoji at the limit is left out as a whole, for half of one is no character. */
export function cutText(text: string, maxLength: number): string {
  return text.slice(0, maxLength).replace(HALF_CHARACTER_AT_END, '');
}

/** Folds a text for search without accents. Stored search columns hold this form, so it can never change. */
export function normalizeSearchText(value: string): string {
  return value
    .normalize('NFD')
    .replace(/\p{Diacritic}/gu, '')
    .replace(/[đĐ]/g, 'd')
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .trim();
}

/** A test for words in a caption. Marks may leave out accents and spaces, but "hàn" isn't "hạn". */
export function says(words: string): (caption: string) => boolean {
  const plain = words.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('đ', 'd');
  const pattern = new RegExp(`(?<!\\p{L})(?:${words}|${plain})(?!\\p{L})`.replaceAll(' ', ' ?'), 'iu');
  return (caption) => pattern.test(caption.normalize('NFC'));
}

/** Whether every word of the query occurs somewhere in the texts, in any order and also inside longer words. */
export function matchesSearch(query: string, texts: readonly (string | null | undefined)[]): boolean {
  const text = normalizeSearchText(texts.filter(Boolean).join(' '));
  return normalizeSearchText(query)
    .split(' ')
    .every((word) => text.includes(word));
}

/** The capital first letters of the first and the last word. */
export function initialsOf(name: string): string {
  const words = name.trim().split(/\s+/);
  const chosen = words.length > 1 ? [words.at(0), words.at(-1)] : words;
  return chosen.map((word) => [...(word ?? '')][0]?.toUpperCase() ?? '').join('');
}
