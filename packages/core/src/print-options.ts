/*
 * Defines the shape and limits of print choices as a zod schema, takes their type from it and
 * supplies a frozen set of defaults. Stored data of unknown shape enters through readPrintOptions
 * and leaves as a complete PrintOptions.
 */
import * as z from 'zod';
import { DUPLEX_MODES, ORIENTATIONS, PAPER_CHOICES, SCALINGS } from './printing';
import { readStoredRecord } from './stored-record';

const paperSide = z.number().min(40).max(1200);
const offset = z.number().min(-50).max(50);

/** Lengths are millimetres. */
export const printOptionsSchema = z.strictObject({
  paper: z.enum(PAPER_CHOICES),
  customWidth: paperSide,
  customHeight: paperSide,
  orientation: z.enum(ORIENTATIONS),
  scaling: z.enum(SCALINGS),
  scalePercent: z.number().min(10).max(400),
  offsetX: offset,
  offsetY: offset,
  margin: z.number().min(0).max(50),
  duplex: z.enum(DUPLEX_MODES),
  isColor: z.boolean(),
});
export type PrintOptions = z.infer<typeof printOptionsSchema>;

export const DEFAULT_PRINT_OPTIONS: Readonly<PrintOptions> = Object.freeze({
  paper: 'document',
  customWidth: 210,
  customHeight: 297,
  orientation: 'auto',
  scaling: 'shrink',
  scalePercent: 100,
  offsetX: 0,
  offsetY: 0,
  margin: 0,
  duplex: 'simplex',
  isColor: true,
});

/**
 * Hands over the field schemas rather than the strict object, which would reject a whole record
 * for one unknown key. A stored scalePercent of 5 is below 10, so it comes back as 100 while a
 * valid margin beside it is kept.
 */
export function readPrintOptions(stored: unknown): PrintOptions {
  return readStoredRecord(printOptionsSchema.shape, DEFAULT_PRINT_OPTIONS, stored);
}
