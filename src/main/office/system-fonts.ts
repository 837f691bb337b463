import { closeSync, type Dirent, openSync, readdirSync, readFileSync, readSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { type FaceEntry, type FontFace, readFace, readFaces } from '@qor/office/font-files';
import { createFontMetrics, type FontLoader, type FontMetrics } from '@qor/office/font-metrics';
import { giveWay } from '../base/pacing';

const FONT_FILE = /\.(ttf|otf|ttc)$/i;
const VIETNAMESE_LETTER = 'ế'.codePointAt(0)!;

/**
 * Free fonts with the very widths of those that office files name. Where only these are installed, as on Linux,
 * fontconfig has the window draw with them, so they are also what has to be measured.
 */
const METRIC_TWINS: ReadonlyMap<string, string> = new Map([
  ['times new roman', 'Liberation Serif'],
  ['arial', 'Liberation Sans'],
  ['courier new', 'Liberation Mono'],
  ['calibri', 'Carlito'],
  ['cambria', 'Caladea'],
]);

interface FacePlace {
  path: string;
  offset: number;
}

type FontIndex = ReadonlyMap<string, FacePlace[]>;

export interface FontFolders {
  folders: string[];
  /** Linux sorts its fonts into a folder for each family. */
  hasSubfolders: boolean;
}

/** Where the system keeps its fonts. */
function fontFolders(platform: NodeJS.Platform): FontFolders {
  switch (platform) {
    case 'win32': {
      const { WINDIR = 'C:\\Windows', LOCALAPPDATA = '' } = process.env;
      const folders = [join(WINDIR, 'Fonts'), join(LOCALAPPDATA, 'Microsoft', 'Windows', 'Fonts')];
      return { folders, hasSubfolders: false };
    }
    case 'darwin': {
      const own = join(homedir(), 'Library', 'Fonts');
      return {
        folders: ['/System/Library/Fonts/Supplemental', '/Library/Fonts', own],
        hasSubfolders: false,
      };
    }
    default:
      return { folders: ['/usr/share/fonts/truetype'], hasSubfolders: true };
  }
}

const keyOf = (family: string, bold: boolean, italic: boolean) => `${family.toLowerCase()}|${bold}|${italic}`;

function listFonts(folder: string, hasSubfolders: boolean): string[] {
  let entries: Dirent[];
  try {
    entries = readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
  const files = entries.filter(({ name }) => FONT_FILE.test(name)).map(({ name }) => join(folder, name));
  if (!hasSubfolders) return files;
  const subfolders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
  return [...files, ...subfolders.sort().flatMap((name) => listFonts(join(folder, name), true))];
}

/** The faces of a file, from its tables of names: collections have tens of megabytes. */
function listFaces(path: string): FaceEntry[] {
  const file = openSync(path, 'r');
  try {
    return readFaces((offset, length) => {
      const bytes = Buffer.alloc(length);
      return bytes.subarray(0, readSync(file, bytes, 0, length, offset));
    });
  } finally {
    closeSync(file);
  }
}

/**
 * Finds the places of every installed face, a file at each step. Several have the same name and style where two
 * versions are installed.
 */
export function* indexFonts(
  index: Map<string, FacePlace[]>,
  { folders, hasSubfolders }: FontFolders,
): Generator<void> {
  for (const path of folders.flatMap((folder) => listFonts(folder, hasSubfolders))) {
    yield;
    let faces: FaceEntry[];
    try {
      faces = listFaces(path);
    } catch {
      continue;
    }
    for (const { family, bold, italic, offset } of faces) {
      const key = keyOf(family, bold, italic);
      const places = index.get(key);
      if (places) places.push({ path, offset });
      else index.set(key, [{ path, offset }]);
    }
  }
}

function finish(search: Generator<void>): void {
  while (!search.next().done);
}

/** Of the versions of one face, the first that has Vietnamese letters: the window draws with that one. */
function readBest(places: readonly FacePlace[]): FontFace | null {
  let first: FontFace | null = null;
  for (const { path, offset } of places) {
    const face = readFace(readFileSync(path), offset);
    if (face?.has(VIETNAMESE_LETTER)) return face;
    first ??= face;
  }
  return first;
}

/** Gives the faces of an index. A family without the wanted style is measured by its regular face. */
export function createLoader(index: () => FontIndex): (...face: Parameters<FontLoader>) => FontFace | null {
  return (family, bold, italic) => {
    const fonts = index();
    const placesOf = (name: string) =>
      fonts.get(keyOf(name, bold, italic)) ?? fonts.get(keyOf(name, false, false));
    const places = placesOf(family) ?? placesOf(METRIC_TWINS.get(family.toLowerCase()) ?? family);
    if (!places) return null;
    try {
      return readBest(places);
    } catch {
      // Fonts are removed while the program runs.
      return null;
    }
  };
}

const installed = new Map<string, FacePlace[]>();
let search: Generator<void> | undefined;

function searchOn(platform: NodeJS.Platform): Generator<void> {
  search ??= indexFonts(installed, fontFolders(platform));
  return search;
}

/**
 * Looks the fonts of this computer up between other work. Some have a thousand, which takes an old disk longer than
 * anybody waits for the first letter.
 */
export async function lookUpFonts(): Promise<void> {
  while (!searchOn(process.platform).next().done) await giveWay();
}

/**
 * Measures with the fonts of this computer. What is not yet known of them is looked up here, and not when text is
 * measured: that has to be done within the time limit of the office engine.
 */
export function createSystemFontMetrics({
  platform = process.platform,
}: {
  platform?: NodeJS.Platform;
} = {}): FontMetrics {
  finish(searchOn(platform));
  return createFontMetrics(createLoader(() => installed));
}
