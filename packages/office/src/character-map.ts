/** Which glyph of a font draws a character. Glyph 0 stands for characters that the font does not have. */
export type CharacterMap = (codePoint: number) => number;

const UNICODE = 0;
const WINDOWS = 3;
const SEGMENTS = 4;
const GROUPS = 12;
const RECORD_BYTES = 8;
const GROUP_BYTES = 12;
const GLYPHS = 0x10000;

/** Reads the character map that begins at `offset` of a font file. */
export function readCharacterMap(font: DataView, offset: number): CharacterMap {
  const found = new Map<number, number>();
  const count = font.getUint16(offset + 2);
  for (let index = 0; index < count; index += 1) {
    const record = offset + 4 + index * RECORD_BYTES;
    const platform = font.getUint16(record);
    if (platform !== WINDOWS && platform !== UNICODE) continue;
    const subtable = offset + font.getUint32(record + 4);
    const format = font.getUint16(subtable);
    if (!found.has(format)) found.set(format, subtable);
  }
  const [wide, narrow] = [found.get(GROUPS), found.get(SEGMENTS)];
  if (wide !== undefined) return groups(font, wide);
  return narrow === undefined ? () => 0 : segments(font, narrow);
}

/** A subtable of format 12: ranges of characters whose glyphs follow one another. */
function groups(font: DataView, offset: number): CharacterMap {
  const first = offset + 16;
  const end = first + font.getUint32(offset + 12) * GROUP_BYTES;
  if (end > font.byteLength) throw new RangeError('The character map ends outside the file');
  return (codePoint) => {
    for (let group = first; group < end; group += GROUP_BYTES) {
      const start = font.getUint32(group);
      if (codePoint < start) return 0;
      if (codePoint <= font.getUint32(group + 4)) return font.getUint32(group + 8) + codePoint - start;
    }
    return 0;
  };
}

/**
 * A subtable of format 4, for characters up to U+FFFF: four lists of equal length, with the last character, the
 * first character, the distance to the glyph and the place in a list of glyphs of every segment.
 */
function segments(font: DataView, offset: number): CharacterMap {
  const listBytes = font.getUint16(offset + 6);
  const ends = offset + 14;
  const starts = ends + listBytes + 2;
  const deltas = starts + listBytes;
  const places = deltas + listBytes;
  if (places + listBytes > font.byteLength) throw new RangeError('The character map ends outside the file');
  return (codePoint) => {
    if (codePoint >= GLYPHS) return 0;
    let segment = 0;
    while (segment < listBytes && font.getUint16(ends + segment) < codePoint) segment += 2;
    if (segment >= listBytes) return 0;
    const start = font.getUint16(starts + segment);
    if (codePoint < start) return 0;
    const delta = font.getUint16(deltas + segment);
    const place = font.getUint16(places + segment);
    if (place === 0) return (codePoint + delta) % GLYPHS;
    // The distance counts from the very spot where it is written.
    const entry = places + segment + place + 2 * (codePoint - start);
    const glyph = entry + 2 <= font.byteLength ? font.getUint16(entry) : 0;
    return glyph === 0 ? 0 : (glyph + delta) % GLYPHS;
  };
}
