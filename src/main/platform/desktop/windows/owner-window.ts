import koffi from 'koffi';
import type { Pointer } from './com';

/** The kind of window that a browser opens. */
const WINDOW_CLASS = 'Chrome_WidgetWin_1';

const user = koffi.load('user32.dll');
const FindWindowW = user.func('void * __stdcall FindWindowW(str16 className, str16 title)');
const EnableWindow = user.func('int __stdcall EnableWindow(void *window, int isEnabled)');

/** The program's window, which a dialog stands before and shuts off as long as it is open. */
export function findOwner(title: string): Pointer | null {
  return FindWindowW(WINDOW_CLASS, title);
}

/** For after a dialog that ended without giving the window back. */
export function enableOwner(title: string): void {
  const owner = findOwner(title);
  // The window has to answer, and the main process doesn't wait for it.
  if (owner) EnableWindow.async(owner, 1, () => {});
}
