import type { TemplateField } from './template-fields';

/**
 * The date line of an official paper, with blanks or an earlier date: "ngày ... tháng ... năm 20..". Some Vietnamese
 * keyboards write the accents as characters of their own.
 */
export const DATE_PHRASE =
  /ng(?:à|a\u0300)y[\s.…_\d]*th(?:á|a\u0301)ng[\s.…_\d]*n(?:ă|a\u0306)m(?:\s*\d{4}(?!\d)|[\s.…_\d]*)/i;

const FIRST_COLON = /:\s*/;

/** The characters from `start` to before `end` give way to `gap` and the value. */
export interface InsertionRange {
  start: number;
  end: number;
  gap: '' | ' ';
}

/** The space that keeps a value apart from the text before it. */
export function gapBetween(before: string, value: string): '' | ' ' {
  return value === '' || before === '' || /\s$/.test(before) ? '' : ' ';
}

/** Where a value goes in the text that its place already has. */
export function insertionRange(
  { placement, type, time, token }: Pick<TemplateField, 'placement' | 'type' | 'time' | 'token'>,
  text: string,
  value: string,
): InsertionRange {
  const end = text.length;
  if (placement === 'placeholder') {
    const mark = `{{${token}}}`;
    const start = text.indexOf(mark);
    return start < 0 ? { start: end, end, gap: '' } : { start, end: start + mark.length, gap: '' };
  }
  if (placement === 'after') return { start: end, end, gap: gapBetween(text, value) };

  const colon = placement === 'colon' ? FIRST_COLON.exec(text) : null;
  if (colon) {
    const start = colon.index + colon[0].length;
    return { start, end, gap: gapBetween(text.slice(0, start), value) };
  }
  // "Hà Nội, ngày ... tháng ... năm ..." keeps its place name.
  const phrase = type === 'dateTime' && time.dateStyle === 'words' ? DATE_PHRASE.exec(text) : null;
  return phrase
    ? { start: phrase.index, end: phrase.index + phrase[0].length, gap: '' }
    : { start: 0, end, gap: '' };
}
