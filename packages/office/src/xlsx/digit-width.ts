import { PIXELS_PER_INCH, POINTS_PER_INCH } from '@qor/core/units';
import type { Font } from '../font-metrics';

/** The width of a digit as a share of the font size. */
const DIGIT_RATIO: ReadonlyMap<string, number> = new Map([
  ['times new roman', 0.5],
  ['arial', 0.556],
  ['calibri', 0.507],
  ['tahoma', 0.546],
  ['cambria', 0.554],
]);
const OTHER_RATIO = 0.52;

/** In whole pixels: the unit in which a workbook with this default font counts the widths of its columns. */
export function digitWidthOf({ name, size }: Font): number {
  const ratio = DIGIT_RATIO.get(name.toLowerCase()) ?? OTHER_RATIO;
  return Math.max(1, Math.round((size * PIXELS_PER_INCH * ratio) / POINTS_PER_INCH));
}
