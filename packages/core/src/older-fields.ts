import { DEFAULT_TIME, type TimeSetting } from './moments';

const DAY = Object.freeze(['day', 'month', 'year'] as const);
const CLOCK = Object.freeze(['hour', 'minute'] as const);

type OlderTime = Pick<TimeSetting, 'parts' | 'dateStyle'>;

const OLDER_KINDS: ReadonlyMap<unknown, OlderTime> = new Map([
  ['date', { parts: DAY, dateStyle: 'slash' }],
  ['longDate', { parts: DAY, dateStyle: 'words' }],
  ['time', { parts: CLOCK, dateStyle: 'slash' }],
]);
const OLDER_SOURCES: ReadonlyMap<unknown, OlderTime & { source: string }> = new Map([
  ['currentDate', { parts: DAY, dateStyle: 'slash', source: 'now' }],
  ['currentTime', { parts: CLOCK, dateStyle: 'slash', source: 'now' }],
  ['currentDateTime', { parts: [...DAY, ...CLOCK], dateStyle: 'slash', source: 'now' }],
  ['documentDate', { parts: DAY, dateStyle: 'slash', source: 'documentDate' }],
]);

/**
 * Templates saved by earlier versions have fields of several date kinds, where there is now one kind with a
 * setting. Turns such a field into its current form; anything else is returned as it is, to be validated.
 */
export function upgradeField(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const { type, source } = value as Record<string, unknown>;
  const olderSource = OLDER_SOURCES.get(source);
  const older = OLDER_KINDS.get(type) ?? olderSource;
  if (type === 'dateTime' || !older) return value;
  return {
    ...value,
    type: 'dateTime',
    time: { ...DEFAULT_TIME, parts: [...older.parts], dateStyle: older.dateStyle },
    source: olderSource?.source ?? 'none',
  };
}
