import koffi from 'koffi';
import type { Pointer } from './com';

const SEPARATOR = 0x800;
const ANSWER_CHOICE = 0x100 | 0x80 | 0x2;

const user = koffi.load('user32.dll');
const Point = koffi.struct({ x: 'int', y: 'int' });
const GetCursorPos = user.func('__stdcall', 'GetCursorPos', 'int', [koffi.out(koffi.pointer(Point))]);
const CreatePopupMenu = user.func('void * __stdcall CreatePopupMenu()');
const DestroyMenu = user.func('int __stdcall DestroyMenu(void *menu)');
const AppendMenuW = user.func(
  'int __stdcall AppendMenuW(void *menu, uint32 flags, uintptr_t id, str16 text)',
);
const SetForegroundWindow = user.func('int __stdcall SetForegroundWindow(void *window)');
const PostMessageW = user.func(
  'int __stdcall PostMessageW(void *window, uint32 message, uintptr_t wParam, intptr_t lParam)',
);
const TrackPopupMenu = user.func(
  'int __stdcall TrackPopupMenu(void *menu, uint32 flags, int x, int y, int reserved, void *window, void *area)',
);

/** Shows a menu at the pointer and answers the index of the chosen label, or null. */
export function chooseFromMenu(labels: readonly (string | null)[], window: Pointer): number | null {
  const menu = CreatePopupMenu();
  labels.forEach((label, index) => {
    AppendMenuW(menu, label === null ? SEPARATOR : 0, index + 1, label);
  });
  const point = { x: 0, y: 0 };
  GetCursorPos(point);
  // Otherwise a click elsewhere would leave the menu open; the empty message ends that state.
  SetForegroundWindow(window);
  const chosen = TrackPopupMenu(menu, ANSWER_CHOICE, point.x, point.y, 0, window, null);
  PostMessageW(window, 0, 0, 0);
  DestroyMenu(menu);
  return chosen > 0 ? chosen - 1 : null;
}
