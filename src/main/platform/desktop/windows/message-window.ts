/*
 * Lets a program receive Windows messages while Node.js keeps running on the same thread.
 * openMessageWindow makes the hidden window and routes its messages to the given handler;
 * deliverMessages waits for messages, has them dispatched to that handler and schedules itself
 * again. Both must run on the same thread, because Windows queues messages for the thread that
 * made the window.
 */
import koffi from 'koffi';
import type { Pointer } from './com';

export type MessageHandler = (message: number, wParam: number, lParam: number) => number | undefined;

/** How long the window may sleep before requests of the main process are looked at. */
const TURN_MS = 500;
const ALL_INPUT = 0x4ff;
const INPUT_AVAILABLE = 4;
const REMOVE = 1;
const CLASS_NAME = 'QorMessages';

const user = koffi.load('user32.dll');
const WindowProcedure = koffi.proto(
  'intptr_t __stdcall WindowProcedure(void *window, uint32 message, uintptr_t wParam, intptr_t lParam)',
);
const WindowClass = koffi.struct({
  size: 'uint32',
  style: 'uint32',
  procedure: koffi.pointer(WindowProcedure),
  classBytes: 'int',
  windowBytes: 'int',
  instance: 'void *',
  icon: 'void *',
  cursor: 'void *',
  background: 'void *',
  menuName: 'str16',
  className: 'str16',
  smallIcon: 'void *',
});
const Message = koffi.struct({
  window: 'void *',
  message: 'uint32',
  wParam: 'uintptr_t',
  lParam: 'intptr_t',
  time: 'uint32',
  x: 'int',
  y: 'int',
  private: 'uint32',
});
const RegisterClassExW = user.func('__stdcall', 'RegisterClassExW', 'uint16', [koffi.pointer(WindowClass)]);
const CreateWindowExW = user.func(
  'void * __stdcall CreateWindowExW(uint32 extendedStyle, str16 className, str16 title, uint32 style, int x, int y, int width, int height, void *parent, void *menu, void *instance, void *data)',
);
const DefWindowProcW = user.func(
  'intptr_t __stdcall DefWindowProcW(void *window, uint32 message, uintptr_t wParam, intptr_t lParam)',
);
const MsgWaitForMultipleObjectsEx = user.func(
  'uint32 __stdcall MsgWaitForMultipleObjectsEx(uint32 count, void *handles, uint32 ms, uint32 input, uint32 flags)',
);
const PeekMessageW = user.func('__stdcall', 'PeekMessageW', 'int', [
  koffi.out(koffi.pointer(Message)),
  'void *',
  'uint32',
  'uint32',
  'uint32',
]);
const DispatchMessageW = user.func('__stdcall', 'DispatchMessageW', 'intptr_t', [koffi.pointer(Message)]);

/** A window that nobody sees and that the system tells what happens. Unknown messages get the usual answer. */
export function openMessageWindow(handle: MessageHandler): Pointer {
  // Registering keeps the callback alive after this function returns, which Windows needs as long
  // as the window exists. An answer of 0 is passed on as it is, since ?? doesn't take 0 for
  // missing; undefined leads to DefWindowProcW.
  const procedure = koffi.register(
    (window: Pointer, message: number, wParam: number, lParam: number) =>
      handle(message, Number(wParam), Number(lParam)) ?? DefWindowProcW(window, message, wParam, lParam),
    koffi.pointer(WindowProcedure),
  );
  RegisterClassExW({ size: koffi.sizeof(WindowClass), procedure, className: CLASS_NAME });
  // Windows sends the first messages from inside this call, so the handler runs before the caller
  // has the window.
  const window = CreateWindowExW(0, CLASS_NAME, '', 0, 0, 0, 0, 0, null, null, null, null);
  if (!window) throw new Error('The window for messages cannot be made');
  return window;
}

/** Hands out messages as they come, and lets Node.js have a turn after each and twice a second. */
export function deliverMessages(): void {
  // Blocks the whole thread, Node.js timers and I/O included, for up to 500 ms. The last flag
  // makes it return at once for input that is already in the queue, even if an earlier look has
  // seen it.
  MsgWaitForMultipleObjectsEx(0, null, TURN_MS, ALL_INPUT, INPUT_AVAILABLE);
  const message = {};
  // Messages that are sent rather than posted reach the window procedure inside PeekMessageW
  // itself; DispatchMessageW passes on the posted ones.
  while (PeekMessageW(message, null, 0, 0, REMOVE)) DispatchMessageW(message);
  setImmediate(deliverMessages);
}
