/*
 * A frozen table of Vietnamese colour names; its type demands one for every `Color`.
 */
import type { Color } from '@qor/core/colors';

export const COLOR_LABELS: Readonly<Record<Color, string>> = Object.freeze({
  slate: 'Xám',
  blue: 'Xanh dương',
  teal: 'Xanh ngọc',
  green: 'Xanh lá',
  amber: 'Vàng',
  orange: 'Cam',
  rose: 'Hồng',
  violet: 'Tím',
});
