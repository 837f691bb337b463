import koffi from 'koffi';
import { BalloonQueue } from './balloon-queue';
import { startCom } from './com';
import { passForegroundOn } from './foreground';
import { deliverMessages, openMessageWindow } from './message-window';
import { findOwner } from './owner-window';
import type { SystemEvent, SystemRequest } from './requests';
import { ICON_MESSAGE, TrayIcon } from './tray-icon';
import { chooseFromMenu } from './tray-menu';
import { identifyWindow } from './window-identity';

const CLOSE = 0x10;
const QUERY_END_SESSION = 0x11;
const END_SESSION = 0x16;
const TIME_CHANGE = 0x1e;
const POWER = 0x218;
const SUSPENDS = 4;
const RESUMES = 0x12;
const SESSION_CHANGE = 0x2b1;
const SESSION_LOCKED = 7;

const LEFT_BUTTON_UP = 0x202;
const RIGHT_BUTTON_UP = 0x205;
const BALLOON_CLICK = 0x405;
/** The notification hid, timed out or was clicked. */
const BALLOON_ENDS: ReadonlySet<number> = new Set([0x403, 0x404, BALLOON_CLICK]);

/** The system ends programs that keep it waiting for five seconds. */
const MAX_FAREWELL_MS = 4000;
const FAREWELL_STEP_MS = 50;

/** Of the levels that are open to programs, the system ends those of the highest first. */
const FIRST_TO_END = 0x3ff;

const SetProcessShutdownParameters = koffi
  .load('kernel32.dll')
  .func('int __stdcall SetProcessShutdownParameters(uint32 level, uint32 flags)');
const user = koffi.load('user32.dll');
const SetCurrentProcessExplicitAppUserModelID = koffi
  .load('shell32.dll')
  .func('int __stdcall SetCurrentProcessExplicitAppUserModelID(str16 id)');
const SetProcessDPIAware = user.func('int __stdcall SetProcessDPIAware()');
const RegisterWindowMessageW = user.func('uint32 __stdcall RegisterWindowMessageW(str16 name)');
const RegisterSuspendResumeNotification = user.func(
  'void * __stdcall RegisterSuspendResumeNotification(void *window, uint32 flags)',
);
const WTSRegisterSessionNotification = koffi
  .load('wtsapi32.dll')
  .func('int __stdcall WTSRegisterSessionNotification(void *window, uint32 flags)');

function send(event: SystemEvent): void {
  process.send?.(event);
}

function isAlive(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

/** The system goes on when the last window has answered, so the main process gets its time here. */
function waitForMainProcess(): void {
  const clock = new Int32Array(new SharedArrayBuffer(4));
  for (let waited = 0; waited < MAX_FAREWELL_MS && isAlive(process.ppid); waited += FAREWELL_STEP_MS) {
    Atomics.wait(clock, 0, 0, FAREWELL_STEP_MS);
  }
}

/** Stays as long as the main process: the icon beside the clock, notifications, and what the system announces. */
export function runSystemWindow(appId: string): void {
  SetCurrentProcessExplicitAppUserModelID(appId);
  SetProcessDPIAware();
  startCom();
  // The main process has no window, and would be ended without a word before this one can tell it.
  SetProcessShutdownParameters(FIRST_TO_END, 0);
  const desktopStarted = RegisterWindowMessageW('TaskbarCreated');
  let menu: readonly (string | null)[] = [];

  function sendClick(event: SystemEvent): void {
    passForegroundOn();
    send(event);
  }

  function onIcon(action: number): void {
    if (action === LEFT_BUTTON_UP) sendClick({ kind: 'trayClick' });
    if (action === RIGHT_BUTTON_UP && menu.length > 0) {
      const index = chooseFromMenu(menu, window);
      if (index !== null) sendClick({ kind: 'menuClick', index });
    }
    if (action === BALLOON_CLICK && balloons.last) {
      sendClick({ kind: 'notificationClick', id: balloons.last.id });
    }
    if (BALLOON_ENDS.has(action)) balloons.next();
  }

  function leave(): void {
    icon.remove();
    process.exit();
  }

  const window = openMessageWindow((message, wParam, lParam) => {
    switch (message) {
      case ICON_MESSAGE:
        onIcon(lParam);
        return 0;
      case TIME_CHANGE:
        send({ kind: 'timeChange' });
        return 0;
      case POWER:
        if (wParam === SUSPENDS) send({ kind: 'suspend' });
        if (wParam === RESUMES) send({ kind: 'resume' });
        return 1;
      case SESSION_CHANGE:
        if (wParam === SESSION_LOCKED) send({ kind: 'screenLock' });
        return 0;
      case CLOSE:
        // The system's own function that calls this has to return first.
        setImmediate(leave);
        return 0;
      case QUERY_END_SESSION:
        return 1;
      case END_SESSION:
        if (wParam) {
          send({ kind: 'sessionEnd' });
          waitForMainProcess();
        }
        return 0;
      case desktopStarted:
        icon.showAgain();
        return 0;
      default:
        return undefined;
    }
  });
  const icon = new TrayIcon(window, (isShown) => send({ kind: 'trayChange', isShown }));
  const balloons = new BalloonQueue<Extract<SystemRequest, { kind: 'notify' }>>((balloon) => {
    if (!icon.notify(balloon)) return false;
    send({ kind: 'notificationShown', id: balloon.id });
    return true;
  });
  RegisterSuspendResumeNotification(window, 0);
  WTSRegisterSessionNotification(window, 0);

  process.on('message', (request: SystemRequest) => {
    switch (request.kind) {
      case 'notify':
        balloons.add(request);
        break;
      case 'removeTray':
        icon.remove();
        break;
      case 'identify':
        try {
          identifyWindow(findOwner(request.windowProcess), request.identity);
        } catch {
          // A wrong pin is no reason to lose the icon.
        }
        break;
      case 'tray':
        menu = request.menu;
        icon.show(request.icon, request.tooltip);
    }
  });
  process.on('disconnect', leave);
  send({ kind: 'opened', window: Number(window) });
  deliverMessages();
}
