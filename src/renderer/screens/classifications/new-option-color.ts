import { COLORS, type Color } from '@qor/core/colors';

const [, ...OPTION_COLORS] = COLORS;

/** Options take the colours in turn; the grey one is left to what has no meaning of its own. */
export function newOptionColor(options: readonly unknown[]): Color {
  return OPTION_COLORS[options.length % OPTION_COLORS.length]!;
}
