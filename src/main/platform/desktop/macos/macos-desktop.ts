import type { Desktop } from '../../port';
import { cupsPrinters } from '../cups-printers';
import { createFileDialogs, type FileChoice } from '../file-dialogs';
import { createShell } from '../open-shell';
import { runProgram } from '../run-program';
import { runScript } from './run-script';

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
