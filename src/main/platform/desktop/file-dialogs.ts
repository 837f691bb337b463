import type { FileDialogOptions, FileDialogs } from '../port';

export type FileChoice = 'file' | 'files' | 'folder' | 'destination';

/** The dialogs over what every desktop has: one that answers paths, and none when the user closed it. */
export function createFileDialogs(
  choose: (choice: FileChoice, options: FileDialogOptions) => Promise<string[]>,
): FileDialogs {
  const chooseOne = async (choice: FileChoice, options: FileDialogOptions) =>
    (await choose(choice, options))[0] ?? null;
  return {
    openFile: (options) => chooseOne('file', options),
    openFiles: (options) => choose('files', options),
    openFolder: () => chooseOne('folder', {}),
    saveFile: (options) => chooseOne('destination', options),
  };
}
