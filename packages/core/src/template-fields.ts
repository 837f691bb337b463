import * as z from 'zod';
import { cellName, parseCell } from './cells';
import { defaultTime, timeSchema } from './moments';
import { upgradeField } from './older-fields';
import { text, trimmedText } from './text-schema';

export const FIELD_TYPES = Object.freeze([
  'text',
  'multiline',
  'number',
  'money',
  'dateTime',
  'choice',
  'checkbox',
] as const);
export type FieldType = (typeof FIELD_TYPES)[number];

/** How a value meets the text that already stands in its place. */
export const FIELD_PLACEMENTS = Object.freeze(['replace', 'after', 'colon', 'placeholder'] as const);

export const FIELD_SOURCES = Object.freeze([
  'none',
  'documentTitle',
  'documentNumber',
  'documentDate',
  'displayName',
  'jobTitle',
  'department',
  'organization',
  'email',
  'phone',
  'now',
  'rowNumber',
  'pattern',
] as const);
export type FieldSource = (typeof FIELD_SOURCES)[number];

/** Sources that fill a field by themselves. The others only suggest what the user then enters. */
const AUTOMATIC_SOURCES: ReadonlySet<FieldSource> = new Set([
  'documentTitle',
  'documentNumber',
  'documentDate',
  'now',
  'rowNumber',
  'pattern',
]);

/** "keep" leaves the alignment of the template. */
export const HORIZONTAL_ALIGNMENTS = Object.freeze(['keep', 'left', 'center', 'right'] as const);
export const VERTICAL_ALIGNMENTS = Object.freeze(['keep', 'top', 'center', 'bottom'] as const);

export const MAX_VALUE_LENGTH = 10_000;
export const MAX_PATTERN_LENGTH = 500;
export const MAX_FIELDS = 200;
export const MAX_OPTIONS = 200;
export const MAX_OPTION_LENGTH = 200;
export const MAX_LABEL = 80;
export const MAX_TOKEN_LENGTH = 60;
export const MAX_EXTRA_ROWS = 200;
const MAX_SHEET_NAME_LENGTH = 31;
export const MAX_PLACE_LENGTH = 12;

const WORD_BLANK = /^P[1-9]\d{0,4}\.[1-9]\d{0,2}$/;

/**
 * The normal form of a place, or null: a worksheet cell (B5), a paragraph of a Word document (P12, which reads
 * like a cell of column P) or a blank in it (P12.2).
 */
export function normalizeAddress(place: string): string | null {
  const cell = parseCell(place);
  if (cell) return cellName(cell);
  const blank = place.trim().toUpperCase();
  return WORD_BLANK.test(blank) ? blank : null;
}

const placeSchema = text(0, MAX_PLACE_LENGTH)
  .transform((place) => normalizeAddress(place) ?? place.trim())
  .refine((place) => place === '' || normalizeAddress(place) !== null, 'Invalid place');

export const sheetNameSchema = text(1, MAX_SHEET_NAME_LENGTH);

/** What a field is until the user sets it otherwise. */
const DEFAULTS = Object.freeze({
  fixedValue: '',
  isRequired: false,
  placement: 'replace',
  token: '',
  source: 'none',
  pattern: '',
  align: 'keep',
  verticalAlign: 'keep',
  wraps: false,
  isRepeated: false,
  listId: null,
  allowsOther: false,
} as const);

const fieldSchema = z.strictObject({
  id: z.uuid(),
  sheet: sheetNameSchema,
  /** Empty while the field has no place yet. */
  cell: placeSchema,
  type: z.enum(FIELD_TYPES),
  /** What the user calls the field, and what patterns call it. */
  label: trimmedText(0, MAX_LABEL),
  /** A fixed field always writes `fixedValue` and is never asked. */
  isFixed: z.boolean(),
  fixedValue: text(0, MAX_VALUE_LENGTH).default(DEFAULTS.fixedValue),
  isRequired: z.boolean().default(DEFAULTS.isRequired),
  placement: z.enum(FIELD_PLACEMENTS).default(DEFAULTS.placement),
  /**
   * The text between the double braces that the placement "placeholder" replaces; with "colon" the caption, "Tuổi:", where
   * the place has several. Without one the first is meant.
   */
  token: text(0, MAX_TOKEN_LENGTH).default(DEFAULTS.token),
  source: z.enum(FIELD_SOURCES).default(DEFAULTS.source),
  pattern: text(0, MAX_PATTERN_LENGTH).default(DEFAULTS.pattern),
  time: timeSchema.default(defaultTime),
  align: z.enum(HORIZONTAL_ALIGNMENTS).default(DEFAULTS.align),
  verticalAlign: z.enum(VERTICAL_ALIGNMENTS).default(DEFAULTS.verticalAlign),
  wraps: z.boolean().default(DEFAULTS.wraps),
  /** The field belongs to a list: further lines may follow below its row. */
  isRepeated: z.boolean().default(DEFAULTS.isRepeated),
  options: z
    .array(trimmedText(1, MAX_OPTION_LENGTH))
    .max(MAX_OPTIONS)
    .default(() => []),
  /** The choice list of the workspace that `options` was copied from. */
  listId: z.uuid().nullable().default(DEFAULTS.listId),
  allowsOther: z.boolean().default(DEFAULTS.allowsOther),
});

/** One place of a template that is filled when a document is made from it. */
export type TemplateField = z.infer<typeof fieldSchema>;
/** A field whose settings may be left out where they are the usual ones. */
export type TemplateFieldInput = z.input<typeof fieldSchema>;

export const fieldsSchema = z
  .array(z.preprocess((field: TemplateFieldInput) => upgradeField(field), fieldSchema))
  .max(MAX_FIELDS);

export function newField(
  properties: Pick<TemplateField, 'id' | 'sheet'> & Partial<TemplateField>,
): TemplateField {
  const blank = { cell: '', type: 'text', label: '', isFixed: false } as const;
  return { ...blank, ...DEFAULTS, time: defaultTime(), options: [], ...properties };
}

/** A number in the lines of a list is that of the line, not the document's own. */
export function isAutomatic({ source, isRepeated }: Pick<TemplateField, 'source' | 'isRepeated'>): boolean {
  return AUTOMATIC_SOURCES.has(source) && !(isRepeated && source === 'documentNumber');
}

/** Whether the user is asked for the value. */
export function isAsked(field: Pick<TemplateField, 'isFixed' | 'source' | 'isRepeated'>): boolean {
  return !field.isFixed && !isAutomatic(field);
}

/** Entered texts by field id. */
export const valuesSchema = z.record(z.uuid(), text(0, MAX_VALUE_LENGTH));
export type FieldValues = z.infer<typeof valuesSchema>;

/** The further lines of lists, each with values for the fields of its list. */
export const extraRowsSchema = z.array(valuesSchema).max(MAX_EXTRA_ROWS);

/** Gives fields the current items of their choice lists. A removed list leaves them its last ones. */
export function withChoiceLists(
  fields: readonly TemplateField[],
  lists: readonly { id: string; items: readonly string[]; isRemoved?: boolean }[],
): TemplateField[] {
  return fields.map((field) => {
    if (field.listId === null) return field;
    const list = lists.find(({ id }) => id === field.listId);
    const options = list ? [...list.items] : field.options;
    return { ...field, options, listId: list && !list.isRemoved ? list.id : null };
  });
}

/** What the fields of a Word template name as their sheet. */
export const WORD_SHEET = 'Word';
