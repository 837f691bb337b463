import type { TemplateField } from './template-fields';

/** What a pattern may name in braces besides the labels of other fields, with the value that stands for it. */
export const PATTERN_TOKENS = Object.freeze({
  ngày: 'day',
  tháng: 'month',
  năm: 'year',
  giờ: 'hour',
  phút: 'minute',
  'ngày đầy đủ': 'date',
  'ngày bằng chữ': 'longDate',
  số: 'documentNumber',
  'tên tờ trình': 'documentTitle',
  'ngày lập': 'documentDate',
  'họ tên': 'displayName',
  'chức danh': 'jobTitle',
  'phòng ban': 'department',
  'công ty': 'organization',
} as const);
export type PatternToken = keyof typeof PATTERN_TOKENS;

const NAME_IN_BRACES = /\{([^{}]+)\}/g;

/** Names in patterns are compared in this form. */
export function tokenKey(text: string): string {
  return text.normalize('NFC').trim().toLowerCase();
}

export function isPatternToken(key: string): key is PatternToken {
  return Object.hasOwn(PATTERN_TOKENS, key);
}

/** Puts a text in place of every name in braces; where `textFor` has none, the name stays with its braces. */
export function replaceNames(pattern: string, textFor: (key: string) => string | undefined): string {
  return pattern.replace(NAME_IN_BRACES, (whole, name: string) => textFor(tokenKey(name)) ?? whole);
}

/**
 * Whether the pattern of a field is blank or names something that is neither a token nor the label of a field
 * with a value of its own. Patterns never name each other.
 */
export function patternProblem(
  field: Pick<TemplateField, 'pattern'>,
  fields: readonly Pick<TemplateField, 'label' | 'source'>[],
): boolean {
  if (field.pattern.trim() === '') return true;
  const isKnown = (key: string) =>
    isPatternToken(key) ||
    fields.some(({ label, source }) => source !== 'pattern' && tokenKey(label) === key);
  return [...field.pattern.matchAll(NAME_IN_BRACES)].some(([, name]) => !isKnown(tokenKey(name!)));
}
