/*
 * Holds the payload schemas for tables that are rendered or saved. They nest from sheet to block
 * to columns, rows, figures and charts, with an upper limit on each list. Rows are the exception
 * to plain schemas: they go through `isTableRow`, as they make up the bulk of the data.
 */
import { MAX_CELL_LENGTH, MAX_CHART_POINTS, MAX_TABLE_ROWS, MAX_TABLE_SHEETS } from '@qor/core/limits';
import { hexColor, none, title } from '@qor/core/payloads';
import { COLUMN_KINDS, type TableRow } from '@qor/core/tables';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';
import { isTableRow, MAX_TABLE_COLUMNS } from './table-rows';

const longText = text(0, MAX_CELL_LENGTH);
const heading = text(0, 200);
const figureText = text(0, 100);

const tableColumn = z.strictObject({
  header: heading,
  kind: z.enum(COLUMN_KINDS).optional(),
  width: z.number().min(4).max(100).optional(),
  isTyped: z.boolean().optional(),
});

/**
 * A chart needs at least one category and 1 to 6 series. A series may have no values, but each
 * value must be a finite number, since `z.number()` refuses NaN and the infinities.
 */
const tableChart = z.strictObject({
  kind: z.enum(['doughnut', 'lines']),
  title: heading,
  categories: z.array(heading).min(1).max(MAX_CHART_POINTS),
  series: z
    .array(
      z.strictObject({ name: heading, values: z.array(z.number()).max(MAX_CHART_POINTS), color: hexColor }),
    )
    .min(1)
    .max(6),
  colors: z.array(hexColor).max(20).optional(),
});

/**
 * Each part may be left out, so a block can be just a title or a few lines of text. Missing
 * columns and rows come out as new empty arrays, and later code needn't test for them. The columns
 * share their limit with the cells of a row.
 */
const tableBlock = z.strictObject({
  title: longText.optional(),
  text: z.array(longText).max(50).optional(),
  columns: z
    .array(tableColumn)
    .max(MAX_TABLE_COLUMNS)
    .default(() => []),
  rows: z
    .array(z.custom<TableRow>(isTableRow))
    .max(MAX_TABLE_ROWS)
    .default(() => []),
  isFiltered: z.boolean().optional(),
  figures: z
    .array(z.strictObject({ label: figureText, value: figureText }))
    .max(8)
    .optional(),
  charts: z.array(tableChart).max(3).optional(),
});

/**
 * A sheet needs a name, whereas its list of blocks may be empty but not missing.
 */
const tableSheet = z.strictObject({
  name: text(1, 100),
  title: longText.optional(),
  note: longText.optional(),
  isLandscape: z.boolean().optional(),
  blocks: z.array(tableBlock).max(50),
});

/** Tables that the window made, to be written as a workbook or laid out on pages. */
const tableSheets = z.array(tableSheet).min(1).max(MAX_TABLE_SHEETS);

export const tables = {
  read: none,
  render: z.strictObject({ sheets: tableSheets }),
  save: z.strictObject({ title, sheets: tableSheets }),
} satisfies NamespaceContract<'tables'>;
