import { none, title, wholeNumber } from '@qor/core/payloads';
import { printOptionsSchema } from '@qor/core/print-options';
import { text } from '@qor/core/text-schema';
import * as z from 'zod';
import type { NamespaceContract } from './blocks';

const points = z.number().min(100).max(5000);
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
