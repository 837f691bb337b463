/*
 * Describes the changes that can be made to a worksheet as one union, which both document and
 * report templates accept in their `edit` call. Zod reads `kind` first and checks the payload
 * against that one branch, so errors concern the chosen change only. No two branches may share a
 * `kind`, including the one that comes from `pageEdit`. Flags with a default arrive filled in:
 * `insertRows` without `isAbove` gets false. Other optional fields stay undefined, so whoever
 * applies the change has to handle their absence.
 */
import { LINE_STYLES, NUMBER_FORMATS, PASTE_MODES, SHEET_BORDER_KINDS } from '@qor/core/editing';
import { MAX_CELL_LENGTH, MAX_PASTED_COLUMNS, MAX_PASTED_ROWS } from '@qor/core/limits';
import { cellRange, column, fontChange, hexColor, pageEdit, row, rowCount } from '@qor/core/payloads';
import { sheetNameSchema } from '@qor/core/template-fields';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';

/**
 * Used for a single cell and for each cell of a paste. Empty text is valid, so a pasted block may
 * hold blank cells: `[['a', ''], []]` passes, as only the outer list needs an entry.
 */
const cellText = text(0, MAX_CELL_LENGTH);

/** One change of a worksheet. Whether the file allows it is for the sheet editor to say. */
export const sheetEdit = z.discriminatedUnion('kind', [
  pageEdit,
  z.strictObject({
    kind: z.literal('insertRows'),
    row,
    count: rowCount,
    isAbove: z.boolean().default(false),
  }),
  z.strictObject({ kind: z.literal('deleteRows'), row, count: rowCount }),
  z.strictObject({
    kind: z.literal('insertColumns'),
    column,
    count: rowCount,
    isBefore: z.boolean().default(false),
  }),
  z.strictObject({ kind: z.literal('deleteColumns'), column, count: rowCount }),
  z.strictObject({
    kind: z.literal('resize'),
    axis: z.enum(['row', 'column']),
    from: row,
    to: row,
    /** Points for rows, pixels for columns. */
    size: z.number().min(4).max(2000),
  }),
  z.strictObject({
    kind: z.literal('clear'),
    range: cellRange,
    what: z.enum(['content', 'formats', 'all']).optional(),
  }),
  z.strictObject({
    kind: z.literal('pasteCells'),
    sourceSheet: sheetNameSchema,
    source: cellRange,
    range: cellRange,
    mode: z.enum(PASTE_MODES).optional(),
    isCut: z.boolean().optional(),
  }),
  z.strictObject({
    kind: z.literal('paste'),
    cell: cellRange,
    rows: z.array(z.array(cellText).max(MAX_PASTED_COLUMNS)).min(1).max(MAX_PASTED_ROWS),
  }),
  z.strictObject({ kind: z.literal('merge'), range: cellRange, isCentered: z.boolean().optional() }),
  z.strictObject({ kind: z.literal('unmerge'), range: cellRange }),
  z.strictObject({ kind: z.literal('setCell'), cell: cellRange, value: cellText }),
  z.strictObject({
    kind: z.literal('format'),
    range: cellRange,
    font: fontChange.extend({ strike: z.boolean().optional() }).optional(),
    alignment: z
      .strictObject({
        horizontal: z.enum(['left', 'center', 'right']).optional(),
        vertical: z.enum(['top', 'center', 'bottom']).optional(),
        wrap: z.boolean().optional(),
      })
      .optional(),
    /** Null takes the fill away. */
    fill: hexColor.nullable().optional(),
    border: z.enum(SHEET_BORDER_KINDS).optional(),
    line: z.strictObject({ style: z.enum(LINE_STYLES).optional(), color: hexColor.optional() }).optional(),
    numberFormat: z.enum(NUMBER_FORMATS).optional(),
  }),
]);
