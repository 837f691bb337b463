import koffi from 'koffi';
import type { Pointer } from './com';

/** The kind of window that a browser opens, also for its menus. */
const WINDOW_CLASS = 'Chrome_WidgetWin_1';
const ROOT_OWNER = 3;
const HIDE = 0;
const SHOW = 5;

const user = koffi.load('user32.dll');
const FindWindowExW = user.func(
  'void * __stdcall FindWindowExW(void *parent, void *after, str16 className, str16 title)',
);
const GetWindowThreadProcessId = user.func(
  'uint32 __stdcall GetWindowThreadProcessId(void *window, _Out_ uint32 *processId)',
);
const IsWindowVisible = user.func('int __stdcall IsWindowVisible(void *window)');
const GetAncestor = user.func('void * __stdcall GetAncestor(void *window, uint32 kind)');
const ShowWindow = user.func('int __stdcall ShowWindow(void *window, int command)');
const EnableWindow = user.func('int __stdcall EnableWindow(void *window, int isEnabled)');

/** The window of a browser, which a dialog stands before and shuts off as long as it is open. */
export function findOwner(processId: number | null): Pointer | null {
  const owner: [number] = [0];
  let window: Pointer | null = null;
  do {
    window = FindWindowExW(null, window, WINDOW_CLASS, null);
    if (window) GetWindowThreadProcessId(window, owner);
  } while (window && !(owner[0] === processId && IsWindowVisible(window)));
  return window && GetAncestor(window, ROOT_OWNER);
}

/** For after a dialog that ended without giving the window back. */
export function enableOwner(processId: number | null): void {
  const owner = findOwner(processId);
  // The window has to answer, and the main process doesn't wait for it.
  if (owner) EnableWindow.async(owner, 1, () => {});
}

/** Takes the window off the screen and off the taskbar. Answers what brings it back, or null when there is none. */
export async function hideWindow(processId: number | null): Promise<(() => Promise<void>) | null> {
  const window = findOwner(processId);
  if (!window) return null;
  const set = (command: number) =>
    new Promise<void>((resolve) => ShowWindow.async(window, command, () => resolve()));
  await set(HIDE);
  return () => set(SHOW);
}
