import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Desktop } from '../../port';
import { cupsPrinters } from '../cups-printers';
import { createFileDialogs, type FileChoice } from '../file-dialogs';
import { createShell } from '../open-shell';
import { runProgram } from '../run-program';

/** The error number of a dialog that the user closed. */
const CLOSED = /\(-128\)/;

/**
 * Runs the body of a function over `app`, which shows the system's dialogs, and `data`. The data is an argument of
 * its own and never part of the script. Answers null for a closed dialog.
 */
async function runScript(body: string, data: object): Promise<unknown> {
  const script = `function run([json]) {
    const data = JSON.parse(json);
    const app = Application.currentApplication();
    app.includeStandardAdditions = true;
    app.activate();
    ${body}
  }`;
  const end = await runProgram('osascript', ['-l', 'JavaScript', '-e', script, JSON.stringify(data)]);
  if (end?.code === 0) return JSON.parse(end.output || 'null');
  if (end && CLOSED.test(end.errors)) return null;
  throw new DomainError(ErrorCode.INVALID_STATE, `No dialog can be shown: ${end?.errors.trim()}`);
}

const CHOOSE: Readonly<Record<FileChoice, string>> = {
  file: 'return JSON.stringify([String(app.chooseFile(data.types ? { ofType: data.types } : {}))]);',
  files: `const options = { multipleSelectionsAllowed: true };
    if (data.types) options.ofType = data.types;
    return JSON.stringify(app.chooseFile(options).map(String));`,
  folder: 'return JSON.stringify([String(app.chooseFolder())]);',
  destination: 'return JSON.stringify([String(app.chooseFileName({ defaultName: data.name }))]);',
};

const ASK = `const { buttonReturned } = app.displayDialog(data.message + "\\n\\n" + data.detail, {
      withTitle: data.title, buttons: data.buttons, defaultButton: data.buttons[0], withIcon: "caution" });
    return JSON.stringify(data.buttons.indexOf(buttonReturned));`;

const SHOW_ERROR = `app.displayDialog(data.text, { withTitle: data.title, buttons: ["OK"], withIcon: "stop" });
    return "null";`;

const NOTIFY = 'app.displayNotification(data.body, { withTitle: data.title }); return "null";';

const IDLE_NANOSECONDS = /"HIDIdleTime" = (\d+)/;

async function idleSeconds(): Promise<number> {
  const end = await runProgram('ioreg', ['-c', 'IOHIDSystem', '-d', '4']);
  return Number(IDLE_NANOSECONDS.exec(end?.output ?? '')?.[1] ?? 0) / 1e9;
}

/** What the system offers to a program without a window of its own: no icon in the menu bar and no power events. */
export function createMacDesktop(): Omit<Desktop, 'secrets' | 'loginItems'> {
  const never = () => {};
  return {
    dialogs: createFileDialogs(async (choice, { defaultPath, filters }) => {
      const types = filters?.flatMap(({ extensions }) => extensions);
      return ((await runScript(CHOOSE[choice], { name: defaultPath, types })) ?? []) as string[];
    }),
    messages: {
      ask: async (question) => Math.max(0, Number((await runScript(ASK, question)) ?? 0)),
      async showError(title, text) {
        await runScript(SHOW_ERROR, { title, text }).catch(never);
      },
    },
    notifications: {
      isSupported: () => true,
      // The system doesn't tell of a click.
      show({ title, body }) {
        runScript(NOTIFY, { title, body }).catch(never);
      },
    },
    createTray: async () => null,
    system: {
      onSuspend: never,
      onResume: never,
      onScreenLock: never,
      onSessionEnd: never,
      idleSeconds,
      close: never,
    },
    printers: cupsPrinters,
    shell: createShell('open'),
  };
}
