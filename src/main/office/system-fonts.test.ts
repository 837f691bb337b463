/*
 * Tests how font files on disk become an index and how a face is then chosen from it and measured.
 * Tiny fonts are built byte by byte with differing advances, so the width that comes back tells
 * which file was read. They lie in a temporary folder made anew for each test.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createLoader, createSystemFontMetrics, indexFonts } from './system-fonts';

function indexOf(folders: string[], hasSubfolders: boolean) {
  const index: Parameters<typeof indexFonts>[0] = new Map();
  for (const _ of indexFonts(index, { folders, hasSubfolders }));
  return index;
}

const u16 = (...values: number[]) => values.flatMap((value) => [(value >> 8) & 0xff, value & 0xff]);
const utf16 = (text: string) => u16(...Array.from(text, (letter) => letter.charCodeAt(0)));

/** A format 12 character map of one letter. */
const characterMapOf = (letter: number) =>
  u16(...[0, 1, 3, 10, 0, 12], ...[12, 0, 0, 28, 0, 0, 0, 1], ...[0, letter, 0, letter, 0, 1]);

/** A face whose every character is as wide as `advance` thousandths of the font size. */
function fontFile(family: string, style: string, advance: number, letter?: string): Buffer {
  // Two records, for the family (1) and the style (2). Text begins at byte 30, after a head of 6
  // bytes and two records of 12; the last field, where the style begins, is added below.
  const names = u16(0, 2, 30, 3, 1, 1033, 1, family.length * 2, 0, 3, 1, 1033, 2, style.length * 2);
  const tables: [tag: string, bytes: number[]][] = [
    ['name', [...names, ...u16(family.length * 2), ...utf16(family + style)]],
    ['cmap', letter ? characterMapOf(letter.charCodeAt(0)) : u16(0, 0)],
    ['head', [...u16(0, 0, 0, 0, 0, 0, 0, 0, 0), ...u16(1000)]],
    ['hhea', u16(0, 0, 800, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1)],
    ['hmtx', u16(advance, 0)],
  ];
  // The first table begins at 12 + 5 * 16 = 92. For Calibri and Regular it takes 30 + 28 = 58
  // bytes, so the next begins at 150.
  const start = 12 + tables.length * 16;
  const directory = tables.flatMap(([tag, bytes], index) => {
    const before = tables.slice(0, index).reduce((sum, [, { length }]) => sum + length, 0);
    return [...Buffer.from(tag), ...u16(0, 0, 0, start + before, 0, bytes.length)];
  });
  return Buffer.from([
    ...u16(0, 1, tables.length, 0, 0, 0),
    ...directory,
    ...tables.flatMap(([, bytes]) => bytes),
  ]);
}

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'fonts-'));
  mkdirSync(join(root, 'a', 'deep'), { recursive: true });
  mkdirSync(join(root, 'b'));
  // Shares its key with the next file, since families are compared in lower case. Folder a is
  // searched before b, so the width of 100 comes first.
  writeFileSync(join(root, 'a', 'deep', 'thu.TTF'), fontFile('Thử', 'Regular', 100));
  writeFileSync(join(root, 'b', 'thu.ttf'), fontFile('THỬ', 'Regular', 200));
  writeFileSync(join(root, 'b', 'thu-bold.otf'), fontFile('Thử', 'Bold', 300));
  writeFileSync(join(root, 'b', 'broken.ttf'), 'no font');
  writeFileSync(join(root, 'notes.txt'), 'no font');
});
afterEach(() => rmSync(root, { recursive: true }));

it('finds fonts in subfolders by family and style, the first of two alike, the regular one for a missing style', () => {
  const index = indexOf([join(root, 'missing'), root], true);
  const load = createLoader(() => index);
  const widthOf = (...face: [string, boolean, boolean]) => load(...face)?.advance(0x41);

  expect(widthOf('thử', false, false)).toBe(0.1);
  expect(widthOf('THỬ', true, false)).toBe(0.3);
  expect(widthOf('Thử', false, true)).toBe(0.1);
  expect(load('Khác', false, false)).toBeNull();
  // The index still names the removed file. Reading it fails before the second place is tried, and
  // the loader answers null.
  rmSync(join(root, 'a'), { recursive: true });
  expect(load('Thử', false, false)).toBeNull();
  expect(indexOf([root], false).size).toBe(0);
});

it('measures an office font by its free twin only where it is not installed itself', () => {
  const widthOfCalibri = () =>
    createLoader(() => indexOf([root], true))('Calibri', true, false)?.advance(0x41);
  writeFileSync(join(root, 'b', 'twin.ttf'), fontFile('Carlito', 'Bold', 400));
  expect(widthOfCalibri()).toBe(0.4);
  // Only the regular style, yet it wins over the bold twin: the family itself is tried in both
  // styles first.
  writeFileSync(join(root, 'b', 'own.ttf'), fontFile('Calibri', 'Regular', 500));
  expect(widthOfCalibri()).toBe(0.5);
});

it('measures by the version of a font that has Vietnamese letters', () => {
  // Comes after two faces with empty character maps, so 0.6 shows that the letter counts for more
  // than the order.
  writeFileSync(join(root, 'b', 'thu-2.ttf'), fontFile('Thử', 'Regular', 600, 'ế'));
  const load = createLoader(() => indexOf([root], true));
  expect(load('Thử', false, false)?.advance(0x41)).toBe(0.6);
});

it('looks no fonts up while text is measured, for which time is limited', () => {
  const folder = join(root, 'Microsoft', 'Windows', 'Fonts');
  mkdirSync(folder, { recursive: true });
  // The folders are taken from the environment when the metrics are created, so this has to be set
  // before.
  vi.stubEnv('LOCALAPPDATA', root);
  writeFileSync(join(folder, 'one.ttf'), fontFile('Một', 'Regular', 700));
  const metrics = createSystemFontMetrics({ platform: 'win32' });
  vi.unstubAllEnvs();
  writeFileSync(join(folder, 'two.ttf'), fontFile('Hai', 'Regular', 700));
  for (const name of ['Một', 'Hai']) metrics.width('A', { name, size: 10 });
  expect([...metrics.missing]).toEqual(['Hai']);
});
