import type { FileDialogOptions, FileDialogs, MessageBoxes, SystemShell } from '../../port';
import { checkedAddress, checkedFolder } from '../targets';
import type { FileChoice } from './file-dialog';
import { runDialog } from './programs';

/** Every dialog stands before the window with the title `windowTitle`. */
export function createFileDialogs(windowTitle: string): FileDialogs {
  const choose = async (choice: FileChoice, options: FileDialogOptions = {}) =>
    (await runDialog({ kind: 'choose', choice, options, windowTitle })) as string[];
  const chooseOne = async (choice: FileChoice, options?: FileDialogOptions) =>
    (await choose(choice, options))[0] ?? null;
  return {
    openFile: (options) => chooseOne('file', options),
    openFiles: (options) => choose('files', options),
    openFolder: () => chooseOne('folder'),
    saveFile: (options) => chooseOne('destination', options),
  };
}

export function createMessageBoxes(windowTitle: string): MessageBoxes {
  return {
    ask: async (question) => (await runDialog({ kind: 'ask', question, windowTitle })) as number,
    async showError(title, text) {
      await runDialog({ kind: 'error', title, text, windowTitle });
    },
  };
}

export function createShell(windowTitle: string): SystemShell {
  const open = async (target: string) => {
    await runDialog({ kind: 'open', target, windowTitle });
  };
  return {
    openAddress: async (address) => open(checkedAddress(address)),
    openFolder: async (path) => open(await checkedFolder(path)),
  };
}
