import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import koffi from 'koffi';
import { enableOwner } from './owner-window';
import type { DialogAnswer, PlacedRequest, SystemEvent, SystemRequest } from './requests';

/** It lies beside the main script. */
const PROGRAM = fileURLToPath(new URL('desktop-program.js', import.meta.url));
const RESTART_MS = 5000;
const CLOSING_MS = 1000;
const CLOSE = 0x10;
/** The end of a process may overtake what it said last. */
const LAST_MESSAGE_MS = 500;

const PostMessageW = koffi
  .load('user32.dll')
  .func('int __stdcall PostMessageW(uintptr_t window, uint32 message, uintptr_t wParam, intptr_t lParam)');

function start(...task: ['dialog'] | ['system', appId: string]): ChildProcess {
  return spawn(process.execPath, [PROGRAM, ...task], {
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
  });
}

/** Shows one dialog and answers what the user chose. */
export function runDialog(request: PlacedRequest): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const program = start('dialog');
    let isAnswered = false;
    function giveUp(): void {
      if (isAnswered) return;
      enableOwner(request.windowProcess);
      reject(new Error('The dialog ended by itself'));
    }
    program.once('message', (answer: DialogAnswer) => {
      isAnswered = true;
      if ('value' in answer) resolve(answer.value);
      else reject(new Error(answer.failure));
    });
    program.once('error', reject);
    program.once('exit', () => setTimeout(giveUp, LAST_MESSAGE_MS));
    program.send(request);
  });
}

/** The program that shows the icon beside the clock and hears what the system announces. */
export class SystemProgram {
  readonly #listeners: ((event: SystemEvent) => void)[] = [];
  readonly #appId: string;
  #program: ChildProcess | null = null;
  #window = 0;
  #tray: SystemRequest | null = null;
  #isClosed = false;

  constructor(appId: string) {
    this.#appId = appId;
    this.#start();
  }

  listen(listener: (event: SystemEvent) => void): void {
    this.#listeners.push(listener);
  }

  send(request: SystemRequest): void {
    if (request.kind === 'tray') this.#tray = request;
    if (request.kind === 'removeTray') this.#tray = null;
    if (this.#program?.connected) this.#program.send(request);
  }

  /**
   * The system ends it with the main process, and would leave its icon beside the clock. It hears a message to its
   * window at once, and one through the pipe only after seconds.
   */
  async close(): Promise<void> {
    this.#isClosed = true;
    if (!this.#program?.connected) return;
    const ended = once(this.#program, 'exit').catch(() => {});
    PostMessageW(this.#window, CLOSE, 0, 0);
    await Promise.race([ended, wait(CLOSING_MS)]);
  }

  #start(): void {
    if (this.#isClosed) return;
    const program = start('system', this.#appId);
    this.#program = program;
    // It ends with the main process and must not keep that running.
    program.unref();
    program.channel?.unref();
    program.on('message', (event: SystemEvent) => {
      if (event.kind === 'opened') this.#window = event.window;
      for (const listener of this.#listeners) listener(event);
    });
    program.on('error', () => {});
    program.once('exit', () => setTimeout(() => this.#start(), RESTART_MS).unref());
    if (this.#tray) program.send(this.#tray);
  }
}
