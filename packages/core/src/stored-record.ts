import type * as z from 'zod';

/**
 * Reads a stored record field by field: a missing or invalid field takes its default, and keys that name no
 * field are dropped. So a record that another version of the program wrote always opens.
 */
export function readStoredRecord<T extends object>(
  fields: { [Key in keyof T]: z.ZodType<T[Key]> },
  defaults: Readonly<T>,
  stored: unknown,
): T {
  const values = (typeof stored === 'object' && stored !== null ? stored : {}) as Record<keyof T, unknown>;
  const record: T = { ...defaults };
  for (const key of Object.keys(fields) as (keyof T)[]) {
    const field = fields[key].safeParse(values[key]);
    if (field.success) record[key] = field.data;
  }
  return record;
}

/** What a text in JSON holds; null when it is no such text. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
