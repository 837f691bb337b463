import { channelsOf, HEX_COLOR, hexOf, MAX_CHANNEL } from '@qor/core/hex-colors';
import { formatColor } from '../formula/format';
import type { SingleValue } from '../formula/values';
import { attribute, elements, first, type XmlElement } from '../xml';

/** The theme's colours in the order in which a workbook numbers them, which is not the order of the theme part. */
const THEME_ORDER = [
  'lt1',
  'dk1',
  'lt2',
  'dk2',
  'accent1',
  'accent2',
  'accent3',
  'accent4',
  'accent5',
  'accent6',
  'hlink',
  'folHlink',
];
const PRIMARY = '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF';
/** The colours that a workbook names by number alone. */
const INDEXED = `${PRIMARY} ${PRIMARY}
  800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF
  000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99
  3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333`.split(
  /\s+/,
);
/** Where the colours begin that number formats count from 1 on. */
const FIRST_COUNTED = 8;
const HEX_DIGITS = 6;
const BLACK = '000000';

export function readTheme(theme: XmlElement | undefined): string[] {
  const scheme = first(theme, 'themeElements', 'clrScheme');
  return THEME_ORDER.map((name) => {
    const [color] = elements(first(scheme, name));
    return attribute(color, 'lastClr') ?? attribute(color, 'val') ?? BLACK;
  });
}

/** Lightens six hexadecimal digits by a positive tint and darkens them by a negative one, each channel alone. */
function tinted(color: string, tint: number): string {
  if (!tint) return color;
  const shift = (channel: number) =>
    tint < 0 ? channel * (1 + tint) : channel + (MAX_CHANNEL - channel) * tint;
  return hexOf(channelsOf(color).map(shift)).toLowerCase();
}

function codeOf(node: XmlElement | undefined, theme: readonly string[]): string | undefined {
  const rgb = attribute(node, 'rgb');
  if (rgb) return rgb.slice(-HEX_DIGITS);
  const inTheme = attribute(node, 'theme');
  return inTheme ? theme[Number(inTheme)] : INDEXED[Number(attribute(node, 'indexed') ?? -1)];
}

/** "#" and six hexadecimal digits, or null for the automatic colour and any that cannot be read. */
export function readColor(node: XmlElement | undefined, theme: readonly string[]): string | null {
  const code = codeOf(node, theme);
  return code && HEX_COLOR.test(code) ? `#${tinted(code, Number(attribute(node, 'tint') ?? 0))}` : null;
}

/** The colour that a number format gives a value, or null. */
export function numberFormatColor(value: SingleValue, code: string): string | null {
  const number = typeof value === 'number' || typeof value === 'string' ? formatColor(value, code) : 0;
  const color = number > 0 && INDEXED[FIRST_COUNTED + number - 1];
  return color ? `#${color}` : null;
}
