import * as z from 'zod';

/** Stored texts are measured in UTF-16 code units; the schema library's own length checks count code points. */
const withLength = (schema: z.ZodString, min: number, max: number) =>
  schema.refine((value) => value.length >= min && value.length <= max, {
    error: `Not a text of ${min} to ${max} characters`,
    abort: true,
  });

export function text(min: number, max: number) {
  return withLength(z.string(), min, max);
}

/** Blanks around the text are dropped before it is measured, and the caller gets it without them. */
export function trimmedText(min: number, max: number) {
  return withLength(z.string().trim(), min, max);
}
