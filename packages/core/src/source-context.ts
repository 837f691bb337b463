import type { Profile } from './account';
import { toDateKey, toTimeKey } from './dates';
import { DEFAULT_TIME, momentText } from './moments';
import { isPatternToken, PATTERN_TOKENS, replaceNames } from './template-patterns';

/** The values that fields and patterns can take without the user typing them. */
export interface SourceContext extends Profile {
  documentTitle: string;
  documentNumber: string;
  /** A date key. */
  documentDate: string;
  /** When the document is made, "YYYY-MM-DDTHH:MM:SS" in local time. */
  now: string;
  /** The line of a list that is being filled, "1" for the first. */
  rowNumber?: string;
}

interface DocumentSource {
  profile: Profile;
  title: string;
  number?: string | null;
  documentDate: string;
}

export function sourceContext(
  { profile, title, number, documentDate }: DocumentSource,
  now: Date,
): SourceContext {
  const seconds = String(now.getSeconds()).padStart(2, '0');
  return {
    ...profile,
    documentTitle: title,
    documentNumber: number ?? '',
    documentDate,
    now: `${toDateKey(now)}T${toTimeKey(now)}:${seconds}`,
  };
}

/** The value under the name of a source; empty for a name that the context does not have. */
export function contextValue(context: Partial<SourceContext>, name: string): string {
  return (context as Readonly<Record<string, string | null | undefined>>)[name] ?? '';
}

const localDate = (dateKey: string) => dateKey.split('-').reverse().join('/');

/** The value of a name of `PATTERN_TOKENS`. Made again in the next month, a document keeps its day, and so its number. */
function tokenValue(name: string, context: Partial<SourceContext>): string {
  if (!isPatternToken(name)) return '';
  const [, clock = ''] = contextValue(context, 'now').split('T');
  const date = contextValue(context, 'documentDate');
  const [year = '', month = '', day = ''] = date.split('-');
  const [hour = '', minute = ''] = clock.split(':');
  const key = PATTERN_TOKENS[name];
  switch (key) {
    case 'day':
      return day;
    case 'month':
      return month;
    case 'year':
      return year;
    case 'hour':
      return hour;
    case 'minute':
      return minute;
    case 'date':
    case 'documentDate':
      return localDate(date);
    case 'longDate':
      return momentText(date, { ...DEFAULT_TIME, dateStyle: 'words' });
    default:
      return contextValue(context, key);
  }
}

/** Puts values in place of the names in braces. `texts` has the labels of other fields, which win over tokens. */
export function fillPattern(
  pattern: string,
  texts: Pick<ReadonlyMap<string, string>, 'get'>,
  context: Partial<SourceContext>,
): string {
  return replaceNames(
    pattern,
    (key) => texts.get(key) ?? (isPatternToken(key) ? tokenValue(key, context) : undefined),
  );
}
