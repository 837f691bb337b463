import { type Channels, channelsOf, HEX_COLOR, hexOf, MAX_CHANNEL } from '@qor/core/hex-colors';
import { clamp } from '@qor/core/numbers';
import { attribute, elements, first, localName, type XmlElement } from '../xml';
import { pointsAt, shareAt } from './markup';

const DEFAULT_FONT = 'Arial';
const DEFAULT_MAP = Object.freeze({ bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' });
const PRESET_COLORS: ReadonlyMap<string, string> = new Map([
  ['black', '000000'],
  ['white', 'FFFFFF'],
  ['red', 'FF0000'],
  ['green', '008000'],
  ['blue', '0000FF'],
  ['yellow', 'FFFF00'],
  ['gray', '808080'],
  ['orange', 'FFA500'],
]);

/** In sixths of the colour circle, from 0 up to 6. */
function hueOf([red, green, blue]: Channels, largest: number, chroma: number): number {
  if (chroma === 0) return 0;
  if (largest === red) return ((green - blue) / chroma + 6) % 6;
  return largest === green ? (blue - red) / chroma + 2 : (red - green) / chroma + 4;
}

/** The same hue and saturation at another luminance (HSL, from 0 to 1). */
function withLuminance(hex: string, change: (luminance: number) => number): string {
  const shares = channelsOf(hex).map((channel) => channel / MAX_CHANNEL) as Channels;
  const largest = Math.max(...shares);
  const smallest = Math.min(...shares);
  const luminance = (largest + smallest) / 2;
  const chroma = largest - smallest;
  const saturation = chroma === 0 ? 0 : chroma / (1 - Math.abs(2 * luminance - 1));
  const hue = hueOf(shares, largest, chroma);

  const changed = clamp(change(luminance), 0, 1);
  const c = (1 - Math.abs(2 * changed - 1)) * saturation;
  const x = c * (1 - Math.abs((hue % 2) - 1));
  const sectors: Channels[] = [
    [c, x, 0],
    [x, c, 0],
    [0, c, x],
    [0, x, c],
    [x, 0, c],
    [c, 0, x],
  ];
  return hexOf(sectors[Math.floor(hue)]!.map((share) => (share + changed - c / 2) * MAX_CHANNEL));
}

/** Towards white: a share of 1 leaves the colour, 0 leaves nothing of it. */
export function tinted(hex: string, share: number): string {
  return hexOf(channelsOf(hex).map((channel) => MAX_CHANNEL - (MAX_CHANNEL - channel) * share));
}

/** Changes how much light each channel gives, from 0 to 1, by the curve of sRGB: half the light isn't half the number. */
function withLight(hex: string, change: (light: number) => number): string {
  const changed = channelsOf(hex).map((channel) => {
    const share = channel / MAX_CHANNEL;
    const light = change(share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4);
    return MAX_CHANNEL * (light <= 0.0031308 ? light * 12.92 : 1.055 * light ** (1 / 2.4) - 0.055);
  });
  return hexOf(changed);
}

/** One colour transform. Each rounds to whole channels before the next one reads them. */
function transformed(hex: string, transform: XmlElement): string {
  const amount = shareAt(transform, 'val');
  if (amount === undefined) return hex;
  switch (localName(transform)) {
    case 'lumMod':
      return withLuminance(hex, (luminance) => luminance * amount);
    case 'lumOff':
      return withLuminance(hex, (luminance) => luminance + amount);
    case 'shade':
      return withLight(hex, (light) => light * amount);
    case 'tint':
      return withLight(hex, (light) => 1 - (1 - light) * amount);
    default:
      return hex;
  }
}

const colorIn = (node: XmlElement | undefined) => elements(node).find((child) => child.name.endsWith('Clr'));

/** It stands for a whole gradient. */
function middleStop(node: XmlElement | undefined): XmlElement | undefined {
  const stops = elements(first(node, 'gradFill', 'gsLst'), 'gs');
  return stops[Math.floor(stops.length / 2)];
}

/** How much of what lies below the fill inside a node covers, from 0 to 1; nothing where it covers all of it. */
export function fillOpacity(node: XmlElement | undefined): number | undefined {
  const color = colorIn(first(node, 'solidFill') ?? middleStop(node));
  return shareAt(first(color, 'alpha'), 'val');
}

/** The colours, fonts and line widths that the shapes of a file name instead of stating them. */
export class Theme {
  readonly #colors = new Map<string, string | undefined>();
  readonly #map: ReadonlyMap<string, string | null | undefined>;
  readonly #fonts: { major: string; minor: string };
  readonly #lines: XmlElement[];
  readonly #substitutes: ReadonlyMap<string, string>;

  /** `map` holds the attributes of a `p:clrMap`; `substitutes` replace fonts, by their names in lower case. */
  constructor(
    root: XmlElement | undefined,
    map: XmlElement['attributes'] = {},
    substitutes: ReadonlyMap<string, string> = new Map(),
  ) {
    const parts = first(root, 'themeElements');
    for (const entry of elements(first(parts, 'clrScheme'))) {
      const [color] = elements(entry);
      this.#colors.set(localName(entry), attribute(color, 'lastClr') ?? attribute(color, 'val'));
    }
    const typeface = (name: string) =>
      attribute(first(parts, 'fontScheme', name, 'latin'), 'typeface') || DEFAULT_FONT;
    this.#fonts = { major: typeface('majorFont'), minor: typeface('minorFont') };
    this.#lines = elements(first(parts, 'fmtScheme', 'lnStyleLst'), 'ln');
    this.#map = new Map(Object.entries({ ...DEFAULT_MAP, ...map }));
    this.#substitutes = substitutes;
  }

  /** The family for a typeface; "+mj-lt" and "+mn-lt" name the theme's fonts for headings and for text. */
  font(name: string): string {
    const themed = name === '+mj-lt' ? this.#fonts.major : this.#fonts.minor;
    const family = name.startsWith('+') ? themed : name;
    return this.#substitutes.get(family.toLowerCase()) ?? family;
  }

  /** In points, of the theme's line style with that number, from 1. */
  lineWidth(index: number): number | undefined {
    return pointsAt(this.#lines[index - 1], 'w');
  }

  /** By a name such as "tx1" or "accent1". */
  schemeColor(name: string): string | undefined {
    return this.#colors.get(this.#map.get(name) ?? name);
  }

  #plainColor(color: XmlElement): string | undefined {
    const value = attribute(color, 'val') ?? '';
    switch (localName(color)) {
      case 'schemeClr':
        return this.schemeColor(value);
      case 'sysClr':
        return attribute(color, 'lastClr');
      case 'prstClr':
        return PRESET_COLORS.get(value);
      default:
        return value;
    }
  }

  /** The colour inside a node such as `a:solidFill` or `a:fontRef`. */
  color(node: XmlElement | undefined): string | null {
    const color = colorIn(node);
    const plain = color && this.#plainColor(color);
    return plain && HEX_COLOR.test(plain) ? elements(color).reduce(transformed, plain.toUpperCase()) : null;
  }

  /** The one colour that stands for the fill inside a node. */
  fill(node: XmlElement | undefined): string | null {
    if (first(node, 'noFill')) return null;
    return this.color(first(node, 'solidFill')) ?? this.color(middleStop(node));
  }
}
