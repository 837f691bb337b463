/*
 * Turns the program's wishes for dialogs and for opening things into requests that `runDialog`
 * answers. Each request carries the window's title, and the casts must agree with what the dialog
 * program replies for that `kind`.
 */
import type { FileDialogs, MessageBoxes, SystemShell } from '../../port';
import { createFileDialogs } from '../file-dialogs';
import { checkedAddress, checkedFolder } from '../targets';
import { runDialog } from './programs';

/** Every dialog stands before the window with the title `windowTitle`. */
export function createWindowsFileDialogs(windowTitle: string): FileDialogs {
  return createFileDialogs(
    async (choice, options) =>
      (await runDialog({ kind: 'choose', choice, options, windowTitle })) as string[],
  );
}

export function createMessageBoxes(windowTitle: string): MessageBoxes {
  return {
    ask: async (question) => (await runDialog({ kind: 'ask', question, windowTitle })) as number,
    async showError(title, text) {
      await runDialog({ kind: 'error', title, text, windowTitle }).catch(() => {});
    },
  };
}

export function createShell(windowTitle: string): SystemShell {
  const open = async (target: string) => {
    await runDialog({ kind: 'open', target, windowTitle });
  };
  return {
    // `async` turns the error for a refused address into a rejected promise, before any dialog
    // program is asked.
    openAddress: async (address) => open(checkedAddress(address)),
    openFolder: async (path) => open(await checkedFolder(path)),
  };
}
