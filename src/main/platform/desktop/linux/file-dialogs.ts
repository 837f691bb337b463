import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { resolve } from 'node:path';
import type { FileDialogOptions, FileDialogs, FileFilter } from '../../port';
import { createFileDialogs, type FileChoice } from '../file-dialogs';
import { showDialog } from './show-dialog';

const ZENITY: Readonly<Record<FileChoice, readonly string[]>> = {
  file: [],
  files: ['--multiple', '--separator=\n'],
  folder: ['--directory'],
  destination: ['--save', '--confirm-overwrite'],
};
const KDIALOG: Readonly<Record<FileChoice, readonly string[]>> = {
  file: ['--getopenfilename'],
  files: ['--multiple', '--separate-output', '--getopenfilename'],
  folder: ['--getexistingdirectory'],
  destination: ['--getsavefilename'],
};

/** Names differ in upper and lower case here, and files come from where they don't. */
const patternsOf = ({ extensions }: FileFilter) =>
  extensions.flatMap((extension) => [`*.${extension}`, `*.${extension.toUpperCase()}`]).join(' ');

async function ask(
  title: string,
  choice: FileChoice,
  { defaultPath = '', filters = [] }: FileDialogOptions,
): Promise<string[]> {
  const start = defaultPath ? resolve(homedir(), defaultPath) : `${homedir()}/`;
  const chosen = await showDialog(title, {
    zenity: [
      '--file-selection',
      ...ZENITY[choice],
      `--filename=${start}`,
      ...filters.map((filter) => `--file-filter=${filter.name} | ${patternsOf(filter)}`),
    ],
    kdialog: [
      ...KDIALOG[choice],
      start,
      ...(choice === 'folder'
        ? []
        : [filters.map((filter) => `${filter.name} (${patternsOf(filter)})`).join('\n')]),
    ],
  });
  if (!chosen) return [];
  // A name may hold a line break, but every path begins with a slash.
  return choice === 'files' ? chosen.split(/\n(?=\/)/) : [chosen];
}

/** These dialogs take a typed name as it is, and without its extension no dialog would list the file again. */
async function askDestination(title: string, options: FileDialogOptions): Promise<string[]> {
  const [typed] = await ask(title, 'destination', options);
  if (!typed) return [];
  const extensions = options.filters?.flatMap((filter) => filter.extensions) ?? [];
  const isWhole = extensions.some((extension) => typed.toLowerCase().endsWith(`.${extension}`));
  if (isWhole || extensions.length === 0) return [typed];
  const path = `${typed}.${extensions[0]}`;
  // Nobody has agreed to replace that file yet.
  return existsSync(path) ? askDestination(title, { ...options, defaultPath: path }) : [path];
}

export function createLinuxFileDialogs(title: string): FileDialogs {
  return createFileDialogs((choice, options) =>
    choice === 'destination' ? askDestination(title, options) : ask(title, choice, options),
  );
}
