import { readCharacterMap } from './character-map';

/** One face of a font file, as a list of installed fonts needs it. */
export interface FaceEntry {
  family: string;
  bold: boolean;
  italic: boolean;
  /** Where the face begins in its file. */
  offset: number;
}

/** One loaded face. All sizes are shares of the font size. */
export interface FontFace {
  advance(codePoint: number): number;
  ascent: number;
  /** Positive. */
  descent: number;
  leading: number;
}

interface FileFace extends FontFace {
  /** Whether it has a glyph for the character. */
  has(codePoint: number): boolean;
}

interface TableEntry {
  offset: number;
  length: number;
}

/** Enough of a file for its header, and of a face for a directory of 127 tables. */
const DIRECTORY_BYTES = 2048;
const COLLECTION = 0x74746366;
const TABLE_RECORD_BYTES = 16;
const NAME_RECORD_BYTES = 12;
/** A name table points to its texts with 16-bit numbers and cannot reach further. */
const MAX_NAME_BYTES = 3 * 0xffff;
const FAMILY_NAME = 1;
const STYLE_NAME = 2;
const WINDOWS = 3;
const AMERICAN_ENGLISH = 1033;
const OS2_BYTES = 78;
const METRIC_BYTES = 4;

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

/** Where the faces of a file begin: a collection has several, any other file one. */
function faceOffsets(start: Uint8Array): number[] {
  const file = viewOf(start);
  if (file.getUint32(0) !== COLLECTION) return [0];
  const offsets: number[] = [];
  const count = file.getUint32(8);
  for (let index = 0; index < count; index += 1) offsets.push(file.getUint32(12 + index * 4));
  return offsets;
}

/** The tables of a face by their tags. */
function tableDirectory(bytes: Uint8Array, offset: number): Map<string, TableEntry> {
  const file = viewOf(bytes);
  const tables = new Map<string, TableEntry>();
  const count = file.getUint16(offset + 4);
  for (let index = 0; index < count; index += 1) {
    const record = offset + 12 + index * TABLE_RECORD_BYTES;
    const tag = String.fromCharCode(...bytes.subarray(record, record + 4));
    tables.set(tag, { offset: file.getUint32(record + 8), length: file.getUint32(record + 12) });
  }
  return tables;
}

function readText(file: DataView, offset: number, length: number): string {
  let text = '';
  for (let index = 0; index + 1 < length; index += 2)
    text += String.fromCharCode(file.getUint16(offset + index));
  return text;
}

/** The family and style of a face from its name table, in English where the font has it. */
function readNames(bytes: Uint8Array, offset: number): { family: string | null; style: string } {
  const file = viewOf(bytes);
  const names = new Map<number, string>();
  const count = file.getUint16(offset + 2);
  const texts = offset + file.getUint16(offset + 4);
  for (let index = 0; index < count; index += 1) {
    const record = offset + 6 + index * NAME_RECORD_BYTES;
    const name = file.getUint16(record + 6);
    if (file.getUint16(record) !== WINDOWS || (name !== FAMILY_NAME && name !== STYLE_NAME)) continue;
    if (names.has(name) && file.getUint16(record + 4) !== AMERICAN_ENGLISH) continue;
    names.set(name, readText(file, texts + file.getUint16(record + 10), file.getUint16(record + 8)));
  }
  return { family: names.get(FAMILY_NAME) ?? null, style: names.get(STYLE_NAME) ?? '' };
}

/**
 * Lists the faces of a font file. `read` gives a stretch of the file, so that hundreds of files can be listed
 * without reading them whole. Throws for a file that is cut off or no font.
 */
export function readFaces(read: (offset: number, length: number) => Uint8Array): FaceEntry[] {
  return faceOffsets(read(0, DIRECTORY_BYTES)).flatMap((offset) => {
    const tables = tableDirectory(read(offset, DIRECTORY_BYTES), 0);
    const name = tables.get('name');
    if (!name || !tables.has('cmap') || !tables.has('hmtx')) return [];
    const { family, style } = readNames(read(name.offset, Math.min(name.length, MAX_NAME_BYTES)), 0);
    if (!family) return [];
    return [{ family, bold: /bold/i.test(style), italic: /italic|oblique/i.test(style), offset }];
  });
}

function loadFace(bytes: Uint8Array, offset: number): FileFace | null {
  const file = viewOf(bytes);
  const tables = tableDirectory(bytes, offset);
  const [head, hhea, hmtx, cmap, os2] = ['head', 'hhea', 'hmtx', 'cmap', 'OS/2'].map((tag) =>
    tables.get(tag),
  );
  if (!head || !hhea || !hmtx || !cmap) return null;

  const em = file.getUint16(head.offset + 18);
  const metricCount = file.getUint16(hhea.offset + 34);
  const widthsEnd = hmtx.offset + metricCount * METRIC_BYTES;
  if (em === 0 || metricCount === 0 || widthsEnd > file.byteLength) return null;

  const ascender = file.getInt16(hhea.offset + 4);
  const descender = file.getInt16(hhea.offset + 6);
  const lineGap = file.getInt16(hhea.offset + 8);
  const hasWindowsSizes = os2 !== undefined && os2.length >= OS2_BYTES;
  const ascent = hasWindowsSizes ? file.getUint16(os2.offset + 74) : ascender;
  const descent = hasWindowsSizes ? file.getUint16(os2.offset + 76) : -descender;
  const leading = Math.max(0, ascender - descender + lineGap - ascent - descent);

  const glyphOf = readCharacterMap(file, cmap.offset);
  const advances = new Map<number, number>();
  return {
    has: (codePoint) => glyphOf(codePoint) !== 0,
    advance(codePoint) {
      let advance = advances.get(codePoint);
      if (advance === undefined) {
        // The last width holds for all glyphs after it.
        const glyph = Math.min(glyphOf(codePoint), metricCount - 1);
        advance = file.getUint16(hmtx.offset + glyph * METRIC_BYTES) / em;
        advances.set(codePoint, advance);
      }
      return advance;
    },
    ascent: ascent / em,
    descent: descent / em,
    leading: leading / em,
  };
}

/** Loads one face of a font file, or null when the file is too damaged to measure with. */
export function readFace(bytes: Uint8Array, offset: number): FileFace | null {
  try {
    return loadFace(bytes, offset);
  } catch (error) {
    if (error instanceof RangeError) return null;
    throw error;
  }
}
