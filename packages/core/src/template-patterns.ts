import { describe, markName } from './placeholders';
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

export const isFilledPattern = ({ isFixed, source }: Pick<TemplateField, 'isFixed' | 'source'>) =>
  !isFixed && source === 'pattern';

/** Whether a pattern only names another field, as those of marks do that stand more than once. */
export const isRepeat = ({ pattern }: Pick<TemplateField, 'pattern'>) => /^\{[^{}]+\}$/.test(pattern);

/**
 * Finds the field that the pattern of another one names. Labels are unique on one sheet only, so the sheet of the pattern
 * comes first; of several fields with the label, the last one counts. A repeated mark means the field of the same mark,
 * whatever that is called by now.
 */
export function nameFinder(fields: readonly TemplateField[]) {
  const named = new Map<string, TemplateField>();
  const marked = new Map<string, TemplateField>();
  const markKey = ({ sheet, token }: TemplateField) => `${sheet}\n${markName(token)}`;
  const isMark = ({ placement, token }: TemplateField) =>
    placement === 'placeholder' && markName(token) !== '';
  if (fields.some(isFilledPattern)) {
    for (const field of fields.filter((field) => !isFilledPattern(field))) {
      const label = tokenKey(field.label);
      named.set(label, field).set(`${field.sheet}\n${label}`, field);
      if (isMark(field) && !marked.has(markKey(field))) marked.set(markKey(field), field);
    }
  }
  return (field: TemplateField, name: string): TemplateField | undefined => {
    const label = tokenKey(name);
    const first = isRepeat(field) && isMark(field) ? marked.get(markKey(field)) : undefined;
    const isMeant =
      first && [first.label, describe(first.token).label].some((own) => tokenKey(own) === label);
    if (isMeant) return first;
    const known = named.get(`${field.sheet}\n${label}`) ?? named.get(label);
    return known ?? (isPatternToken(label) ? undefined : first);
  };
}

/**
 * Whether the pattern of a field is blank or names something that is neither a token nor the label of a field
 * with a value of its own. Patterns never name each other.
 */
export function patternProblem(field: TemplateField, fields: readonly TemplateField[]): boolean {
  if (field.pattern.trim() === '') return true;
  const isKnown = (key: string) =>
    isPatternToken(key) ||
    fields.some(({ label, source }) => source !== 'pattern' && tokenKey(label) === key);
  return [...field.pattern.matchAll(NAME_IN_BRACES)].some(
    ([, name]) => !isKnown(tokenKey(name!)) && !nameFinder(fields)(field, name!),
  );
}
