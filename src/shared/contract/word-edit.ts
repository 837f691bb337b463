/*
 * Describes the changes that can be made to a Word document as one union, chosen by `kind`. Text
 * is addressed by paragraph number, cells by table, row and column. Each `kind` may occur just
 * once, counting the one from `pageEdit`, since Zod uses it to pick the branch. Counts that are
 * left out of the delete and column changes become 1, so `{ kind: 'deleteRows', table: 1, row: 3
 * }` means one row, the third.
 */
import { BORDER_KINDS } from '@qor/core/editing';
import {
  MAX_CELL_LENGTH,
  MAX_EDIT_ROWS,
  MAX_NEW_COLUMNS,
  MAX_PASTED_ROWS,
  MAX_WORD_COLUMNS,
  MAX_WORD_PARAGRAPHS,
} from '@qor/core/limits';
import { fontChange, hexColor, pageEdit, rowCount, wholeNumber } from '@qor/core/payloads';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';

/** Paragraphs, tables and the rows of a table all count from 1. */
const wordNumber = wholeNumber(1, 99_999);
/**
 * Serves as a column's position and, in the changes that insert or delete columns, as their count;
 * both therefore run from 1 to the same limit.
 */
const wordColumn = wholeNumber(1, MAX_WORD_COLUMNS);
const wordPlace = z.strictObject({ row: wordNumber, column: wordColumn });
/**
 * Two corners of a block in one table, kept as a plain object to be spread into `merge`, `unmerge`
 * and `formatCells`. For a single cell, `from` and `to` are the same place. The schema checks each
 * corner by itself and doesn't compare them.
 */
const wordRange = { table: wordNumber, from: wordPlace, to: wordPlace };
/**
 * At least one paragraph has to be named: an empty list is refused and doesn't stand for the whole
 * document.
 */
const wordParagraphs = z.array(wordNumber).min(1).max(MAX_WORD_PARAGRAPHS);
/**
 * May be empty, so `setText` can blank a paragraph and a paste can contain blank cells. A pasted
 * row still needs at least one cell: `[['']]` passes, `[[]]` doesn't.
 */
const wordText = text(0, MAX_CELL_LENGTH);

/** One change of a Word document. Whether the file allows it is for the Word editor to say. */
export const wordEdit = z.discriminatedUnion('kind', [
  pageEdit,
  z.strictObject({ kind: z.literal('setText'), paragraph: wordNumber, value: wordText }),
  z.strictObject({ kind: z.literal('clear'), paragraphs: wordParagraphs }),
  z.strictObject({
    kind: z.literal('format'),
    paragraphs: wordParagraphs,
    font: fontChange.optional(),
    align: z.enum(['left', 'center', 'right', 'justify']).optional(),
  }),
  z.strictObject({
    kind: z.literal('insertParagraph'),
    paragraph: wordNumber,
    isBefore: z.boolean().default(false),
  }),
  z.strictObject({ kind: z.literal('deleteParagraphs'), paragraphs: wordParagraphs }),
  z.strictObject({
    kind: z.literal('insertTable'),
    paragraph: wordNumber,
    rows: wholeNumber(1, MAX_EDIT_ROWS),
    columns: wholeNumber(1, MAX_NEW_COLUMNS),
  }),
  z.strictObject({ kind: z.literal('deleteTable'), table: wordNumber }),
  z.strictObject({
    kind: z.literal('insertRows'),
    table: wordNumber,
    row: wordNumber,
    count: rowCount,
    isAbove: z.boolean().default(false),
  }),
  z.strictObject({
    kind: z.literal('deleteRows'),
    table: wordNumber,
    row: wordNumber,
    count: wordNumber.default(1),
  }),
  z.strictObject({
    kind: z.literal('insertColumns'),
    table: wordNumber,
    column: wordColumn,
    count: wordColumn.default(1),
    isBefore: z.boolean().default(false),
  }),
  z.strictObject({
    kind: z.literal('deleteColumns'),
    table: wordNumber,
    column: wordColumn,
    count: wordColumn.default(1),
  }),
  z.strictObject({
    kind: z.literal('resize'),
    table: wordNumber,
    axis: z.enum(['row', 'column']),
    from: wordNumber,
    to: wordNumber,
    /** Points. */
    size: z.number().min(4).max(1500),
  }),
  z.strictObject({ kind: z.literal('merge'), ...wordRange }),
  z.strictObject({ kind: z.literal('unmerge'), ...wordRange }),
  z.strictObject({
    kind: z.literal('formatCells'),
    ...wordRange,
    /** Null takes the fill away. */
    fill: hexColor.nullable().optional(),
    border: z.enum(BORDER_KINDS).optional(),
    vertical: z.enum(['top', 'center', 'bottom']).optional(),
  }),
  z.strictObject({
    kind: z.literal('paste'),
    table: wordNumber,
    row: wordNumber,
    column: wordColumn,
    rows: z.array(z.array(wordText).min(1).max(MAX_WORD_COLUMNS)).min(1).max(MAX_PASTED_ROWS),
  }),
]);
