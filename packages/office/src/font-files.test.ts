/*
 * Builds small fonts byte by byte and checks what readFaces lists and readFace measures from them.
 * Small helpers write single tables, face joins them behind a directory, and fontFile swaps tables
 * of the default set by tag, so a test states just what differs. Because the faces are made here,
 * expected values follow from the numbers in TABLES: a glyph 200 wide in an em of 1000 advances
 * 0.2.
 */
import { describe, expect, it } from 'vitest';
import { readFace, readFaces } from './font-files';

type Entry = number | string;
/** Big-endian bytes: numbers as 16 bits, texts as UTF-16. */
const bytes = (...entries: Entry[]): number[] =>
  entries.flatMap((entry) =>
    (typeof entry === 'string' ? Array.from(entry, (unit) => unit.charCodeAt(0)) : [entry]).flatMap(
      (unit) => [(unit >> 8) & 0xff, unit & 0xff],
    ),
  );
/**
 * Counts bytes, whereas each number given to `bytes` takes two.
 */
const zeros = (count: number): number[] => Array.from({ length: count }, () => 0);

/**
 * Texts lie behind the 6-byte header and the 12-byte records, and a record's offset counts from
 * there. With the single name 'Bold', texts begin at byte 18 and the record holds length 8 and
 * offset 0.
 */
const nameTable = (...names: [id: number, language: number, text: string][]) => {
  const texts = names.map(([, , text]) => text);
  const records = names.flatMap(([id, language, text], index) => [
    3,
    1,
    language,
    id,
    text.length * 2,
    texts.slice(0, index).join('').length * 2,
  ]);
  return bytes(0, names.length, 6 + names.length * 12, ...records, ...texts);
};

/** Characters A to C are glyphs 1 to 3; a to b take theirs, 3 and 2, from the list of glyphs. */
const SEGMENTS = [
  4,
  0,
  0,
  6,
  0,
  0,
  0,
  0x43,
  0x62,
  0xffff,
  0,
  0x41,
  0x61,
  0xffff,
  0x10000 - 0x40,
  0,
  1,
  0,
  4,
  0,
  3,
  2,
];
/** U+1F600 is glyph 2, A glyph 3. */
const GROUPS = [12, 0, 0, 0, 0, 0, 0, 2, 0, 0x41, 0, 0x41, 0, 3, 1, 0xf600, 1, 0xf600, 0, 2];
const characterTable = (...subtables: number[][]) => {
  // In bytes, while subtables are lists of 16-bit numbers, hence the doubling below. With SEGMENTS
  // and GROUPS the first begins at 20 and the second at 20 + 22 * 2 = 64.
  const start = 4 + subtables.length * 8;
  const records = subtables.flatMap((_, index) => [
    3,
    1,
    0,
    start + subtables.slice(0, index).flat().length * 2,
  ]);
  return bytes(0, subtables.length, ...records, ...subtables.flat());
};

/**
 * Places matter: the em of 1000 is at byte 18 of `head`, the heights from byte 4 of `hhea`, and
 * the count of widths at its byte 34. Glyph 0, for missing characters, is 100 wide.
 */
const TABLES: Record<string, number[]> = {
  name: nameTable([1, 1033, 'Thử'], [2, 1033, 'Bold Italic']),
  cmap: characterTable(SEGMENTS),
  head: [...zeros(18), ...bytes(1000)],
  hhea: [...zeros(4), ...bytes(900, 0x10000 - 200, 50), ...zeros(24), ...bytes(4)],
  hmtx: bytes(100, 0, 200, 0, 300, 0, 400, 0),
};

/** One face that begins at `start` of its file. */
function face(tables: Record<string, number[]>, start = 0): number[] {
  const entries = Object.entries(tables);
  // Table offsets count from the beginning of the file, not of the face, so a face inside a
  // collection must know its `start`.
  let offset = start + 12 + entries.length * 16;
  const directory = entries.flatMap(([tag, content]) => {
    const record = [
      ...Array.from(tag, (letter) => letter.charCodeAt(0)),
      ...bytes(0, 0, 0, offset, 0, content.length),
    ];
    offset += content.length;
    return record;
  });
  return [
    ...bytes(0, 1, entries.length, 0, 0, 0),
    ...directory,
    ...entries.flatMap(([, content]) => content),
  ];
}

const fontFile = (tables: Record<string, number[]> = {}) => Uint8Array.from(face({ ...TABLES, ...tables }));
/**
 * `subarray` stops at the end of the file, so a read past it comes back short instead of throwing.
 */
const facesOf = (file: Uint8Array) => readFaces((offset, length) => file.subarray(offset, offset + length));
const advances = (file: Uint8Array, text: string) =>
  Array.from(text, (character) => readFace(file, 0)?.advance(character.codePointAt(0)!));

describe('font files', () => {
  it('list the faces of a collection', () => {
    const first = face(TABLES, 20);
    // American English (1033) replaces the family found before it, and the later 1036 doesn't
    // replace that. The style exists in 1036 alone and is taken from there.
    const names = nameTable([1, 1066, 'Khác'], [1, 1033, 'Other'], [1, 1036, 'Autre'], [2, 1036, 'oblique']);
    const second = face({ ...TABLES, name: names }, 20 + first.length);
    // The header takes 20 bytes, which is where the first face begins.
    const file = Uint8Array.from([
      ...Array.from('ttcf', (letter) => letter.charCodeAt(0)),
      ...bytes(0, 1, 0, 2, 0, 20, 0, 20 + first.length),
      ...first,
      ...second,
    ]);
    expect(facesOf(file)).toEqual([
      { family: 'Thử', bold: true, italic: true, offset: 20 },
      { family: 'Other', bold: false, italic: true, offset: 20 + first.length },
    ]);
    expect(readFace(file, 20 + first.length)?.advance(0x41)).toBe(0.2);
  });

  it('leave out a face without a family or without characters', () => {
    const { cmap: _cmap, ...rest } = TABLES;
    expect(facesOf(Uint8Array.from(face(rest)))).toEqual([]);
    expect(facesOf(fontFile({ name: nameTable([2, 1033, 'Bold']) }))).toEqual([]);
    // Five tables need a directory of 12 + 5 * 16 = 92 bytes, so the cut at 60 falls inside it.
    expect(() => facesOf(fontFile().subarray(0, 60))).toThrow(RangeError);
  });

  it('give every character its width', () => {
    // D and the emoji have no glyph here and get the 0.1 of glyph 0.
    expect(advances(fontFile(), 'ABCDab😀')).toEqual([0.2, 0.3, 0.4, 0.1, 0.4, 0.3, 0.1]);
    // GROUPS wins over SEGMENTS as a whole: A becomes glyph 3, and B, which it lacks, isn't looked
    // up in the other.
    const wide = fontFile({ cmap: characterTable(SEGMENTS, GROUPS) });
    expect(advances(wide, 'AB😀')).toEqual([0.4, 0.1, 0.3]);
    expect(advances(fontFile({ cmap: characterTable([6, 0]) }), 'A')).toEqual([0.1]);
  });

  it('take their heights from the Windows sizes, else from the general ones', () => {
    expect(readFace(fontFile(), 0)).toMatchObject({ ascent: 0.9, descent: 0.2, leading: 0.05 });
    const sizes = [...zeros(74), ...bytes(1000, 300)];
    // 78 bytes are the least that count as Windows sizes. The leading would be 900 + 200 + 50 -
    // 1000 - 300 = -150 and is held at 0.
    expect(readFace(fontFile({ 'OS/2': sizes }), 0)).toMatchObject({ ascent: 1, descent: 0.3, leading: 0 });
  });

  it('are refused when damaged, and never fail while measuring', () => {
    const file = fontFile({ cmap: characterTable(SEGMENTS, GROUPS) });
    expect(readFace(new Uint8Array(4), 0)).toBeNull();
    expect(readFace(fontFile({ head: zeros(20) }), 0)).toBeNull();
    // Nothing is expected of the result; an exception alone would fail the test. The widths are
    // the last table, so each cut gives null.
    for (let length = 0; length < file.length; length += 1) {
      readFace(file.subarray(0, length), 0)?.advance(0x61);
    }
    for (let place = 0; place < file.length; place += 1) {
      // A fresh copy keeps the damage to one byte at a time. A refused file counts as width 0 and
      // passes.
      const damaged = Uint8Array.from(file);
      damaged[place] = 0xff;
      const width = readFace(damaged, 0)?.advance(0x1f600) ?? 0;
      expect(Number.isFinite(width)).toBe(true);
    }
  });
});
