import { homedir } from 'node:os';
import { join } from 'node:path';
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

async function choose(
  choice: FileChoice,
  { defaultPath = '', filters = [] }: FileDialogOptions,
): Promise<string[]> {
  const start = join(homedir(), defaultPath || '/');
  const chosen = await showDialog({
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

export const linuxFileDialogs: FileDialogs = createFileDialogs(choose);
