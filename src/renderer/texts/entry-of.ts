/** The text that a group keyed by data holds for a value, which may be one that the group doesn't know. */
export function entryOf(group: Readonly<Record<string, string>>, key: unknown): string | undefined {
  return typeof key === 'string' && Object.hasOwn(group, key) ? group[key] : undefined;
}
