import koffi from 'koffi';
import { type Pointer, startCom } from './com';
import { chooseFiles } from './file-dialog';
import { passForegroundOn } from './foreground';
import { ask, showError } from './message-box';
import { findOwner } from './owner-window';
import type { DialogAnswer, PlacedRequest } from './requests';

const SHOW_AS_STARTED = 10;
const CAPTION = 0xc00000;
const VISIBLE_POPUP = 0x90000000;
const SHOW_NORMALLY = 1;
/** What `ShellExecuteW` answers above this is no error. */
const LAST_SHELL_ERROR = 32;

const user = koffi.load('user32.dll');
const SetProcessDPIAware = user.func('int __stdcall SetProcessDPIAware()');
const SetForegroundWindow = user.func('int __stdcall SetForegroundWindow(void *window)');
const ShowWindow = user.func('int __stdcall ShowWindow(void *window, int command)');
const DestroyWindow = user.func('int __stdcall DestroyWindow(void *window)');
const CreateWindowExW = user.func(
  'void * __stdcall CreateWindowExW(uint32 extendedStyle, str16 className, str16 title, uint32 style, int x, int y, int width, int height, void *parent, void *menu, void *instance, void *data)',
);

/** A program that was started without a console shows its first window hidden: this one takes that turn. */
function spendHiddenWindow(): void {
  const window = CreateWindowExW(0, 'Static', '', CAPTION, 0, 0, 0, 0, null, null, null, null);
  ShowWindow(window, SHOW_AS_STARTED);
  DestroyWindow(window);
}

/**
 * The browser is in front, and only a program that has the window in front may bring another's there. A window that
 * belongs to the browser's takes that place.
 */
function comeForward(owner: Pointer | null): void {
  const window = CreateWindowExW(0, 'Static', '', VISIBLE_POPUP, 0, 0, 0, 0, owner, null, null, null);
  SetForegroundWindow(window);
  passForegroundOn();
}

function open(target: string, owner: Pointer | null): void {
  comeForward(owner);
  const ShellExecuteW = koffi
    .load('shell32.dll')
    .func(
      'intptr_t __stdcall ShellExecuteW(void *owner, str16 verb, str16 file, str16 parameters, str16 folder, int show)',
    );
  const result = Number(ShellExecuteW(null, 'open', target, null, null, SHOW_NORMALLY));
  if (result <= LAST_SHELL_ERROR) throw new Error(`Nothing opens it: ${result}`);
}

function answer(request: PlacedRequest): unknown {
  SetProcessDPIAware();
  startCom();
  spendHiddenWindow();
  const owner = findOwner(request.windowProcess);
  switch (request.kind) {
    case 'choose':
      return chooseFiles(request.choice, request.options, owner);
    case 'ask':
      return ask(request.question, owner);
    case 'error':
      return showError(request.title, request.text, owner);
    case 'open':
      return open(request.target, owner);
    case 'timeZone':
      return Intl.DateTimeFormat().resolvedOptions().timeZone;
  }
}

/** Answers one request with a window of the system. */
export function runDialogProgram(): void {
  process.once('message', (request: PlacedRequest) => {
    let reply: DialogAnswer;
    try {
      reply = { value: answer(request) ?? null };
    } catch (error) {
      reply = { failure: error instanceof Error ? error.message : String(error) };
    }
    process.send?.(reply, () => process.disconnect());
  });
}
