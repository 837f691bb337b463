import type { FontFace } from './font-files';

/** How a text is written. Colours are "#" and six hexadecimal digits. */
export interface Font {
  name: string;
  /** In points. */
  size: number;
  bold?: boolean;
  italic?: boolean;
  underline?: boolean;
  strike?: boolean;
  color?: string | null;
  vertical?: 'superscript' | 'subscript' | null;
  /** Points added after every character. */
  spacing?: number;
}

/** Measures text in points, as the installed fonts would draw it. */
export interface FontMetrics {
  /** The names of fonts that are not installed; another font was measured in their place. */
  readonly missing: ReadonlySet<string>;
  width(text: string, font: Font): number;
  /** `ascent` is the distance from the top of a line to its baseline. */
  line(font: Font): { height: number; ascent: number };
}

export type FontLoader = (family: string, bold: boolean, italic: boolean) => FontFace | null | undefined;

/** Superscript and subscript text is this much smaller. */
export const SCRIPT_SCALE = 0.65;

const SUBSTITUTE = 'Times New Roman';
/** No installed font has a longer name. What a file gives as one goes to the window with every page. */
const MAX_NAME = 63;
/** The face of the program's own reports and of slides whose font is missing. Only Windows has it. */
export const PLAIN_TYPEFACE = 'Segoe UI';
const SPACE = 0x20;
const CAPITAL_A = 0x41;
const CAPITAL_Z = 0x5a;
const LAST_SINGLE_UNIT = 0xffff;

/** Measures roughly like the substitute font where not even that is installed. */
const FALLBACK: FontFace = {
  advance: (codePoint) => {
    if (codePoint === SPACE) return 0.25;
    return codePoint >= CAPITAL_A && codePoint <= CAPITAL_Z ? 0.68 : 0.46;
  },
  ascent: 0.891,
  descent: 0.216,
  leading: 0.042,
};

export const shortFontName = (name: string) => name.slice(0, MAX_NAME);

/** What a font that is not installed is measured and drawn with. */
export function substituteFor(name: string): string {
  return name === PLAIN_TYPEFACE ? 'Arial' : SUBSTITUTE;
}

interface Family {
  /** As first asked for. */
  name: string;
  /** By style: plain, bold, italic, both. */
  faces: (FontFace | undefined)[];
}

/** A measuring object for one rendering. It asks `load` once for every face that it needs. */
export function createFontMetrics(load: FontLoader): FontMetrics {
  const missing = new Set<string>();
  const families = new Map<string, Family>();
  /** By family and style. A file may name thousands of fonts that are not installed. */
  const substitutes = new Map<string, FontFace>();

  function familyOf(name: string): Family {
    const key = name.toLowerCase();
    const family = families.get(key) ?? { name, faces: [] };
    // Kept under the name as written too: every word of a document asks for it.
    families.set(key, family).set(name, family);
    return family;
  }

  function loadFace({ name, bold = false, italic = false }: Font, family: Family): FontFace {
    const face = load(name, bold, italic);
    if (face) return face;
    missing.add(shortFontName(family.name));
    const substitute = substituteFor(name);
    const key = `${substitute} ${bold} ${italic}`;
    const known = substitutes.get(key) ?? load(substitute, bold, italic) ?? FALLBACK;
    substitutes.set(key, known);
    return known;
  }

  function faceOf(font: Font): FontFace {
    const family = families.get(font.name) ?? familyOf(font.name);
    const style = (font.bold ? 1 : 0) + (font.italic ? 2 : 0);
    family.faces[style] ??= loadFace(font, family);
    return family.faces[style];
  }

  return {
    missing,

    width(text, font) {
      const { advance } = faceOf(font);
      const composed = text.normalize('NFC');
      let width = 0;
      let count = 0;
      for (let index = 0; index < composed.length; index += 1) {
        const codePoint = composed.codePointAt(index)!;
        if (codePoint > LAST_SINGLE_UNIT) index += 1;
        width += advance(codePoint);
        count += 1;
      }
      const size = font.vertical ? font.size * SCRIPT_SCALE : font.size;
      return width * size + count * (font.spacing ?? 0);
    },

    line(font) {
      const { ascent, descent, leading } = faceOf(font);
      return { height: (ascent + descent + leading) * font.size, ascent: (ascent + leading) * font.size };
    },
  };
}
