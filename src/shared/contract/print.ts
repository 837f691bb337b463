import { none, title, wholeNumber } from '@qor/core/payloads';
import { printOptionsSchema } from '@qor/core/print-options';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

/** From a label one centimetre high to the longest page that a PDF file can have. */
const points = z.number().min(28).max(14_400);
const paper = { title, width: points, height: points };

export const print = {
  setup: none,
  paper: z.strictObject({
    ...paper,
    /** Empty for the system's default printer. */
    printer: text(0, 260),
    /** The system's own dialog asks for everything else. */
    withSystemDialog: z.boolean(),
    copies: wholeNumber(1, 99),
    isCollated: z.boolean(),
    options: printOptionsSchema,
  }),
  pdf: z.strictObject(paper),
} satisfies NamespaceContract<'print'>;
