import { setTimeout as wait } from 'node:timers/promises';
import type { HostWindow, PdfPage, WindowOptions } from '../port';
import type { BrowserPage } from './browser-page';

const SETTLING_MS = 3_000;
const SETTLING_STEPS = 10;

/**
 * A page that hangs must keep neither the screen from locking nor the program from ending. The screen often locks
 * because the computer falls asleep: that uses up one step only, and the page can still send what was typed.
 */
async function settlingTime(): Promise<void> {
  for (let step = 0; step < SETTLING_STEPS; step++) await wait(SETTLING_MS / SETTLING_STEPS);
}

export interface BrowserWindowOptions extends WindowOptions {
  address: string;
  launch(): Promise<BrowserPage>;
  /** Answers when the page that was asked for can hear events. */
  whenLoaded(): Promise<void>;
  send(channel: string, payload: unknown): void;
}

/** The program's one window: a browser in application mode, started when the window is shown and gone with it. */
export class BrowserWindow implements HostWindow {
  readonly #options: BrowserWindowOptions;
  #opening: Promise<BrowserPage> | null = null;
  #isEnding = false;
  #drawing: Promise<unknown> = Promise.resolve();
  /** A window comes back where it was left. */
  #address: string;

  constructor(options: BrowserWindowOptions) {
    this.#options = options;
    this.#address = options.address;
  }

  get isOpen(): boolean {
    return this.#opening !== null;
  }

  async show(): Promise<void> {
    if (this.#isEnding) return;
    if (this.#opening) {
      const page = await this.#opening;
      // The user may close it while it loads.
      await page.bringToFront().catch(() => {});
      return;
    }
    this.#opening = this.#open();
    try {
      await this.#opening;
    } catch (error) {
      this.#opening = null;
      throw error;
    }
  }

  send(channel: string, payload: unknown): void {
    this.#options.send(channel, payload);
  }

  async behind<T>(dialog: () => Promise<T>): Promise<T> {
    const page = await this.#opening?.catch(() => null);
    await page?.ignoreInput(true);
    try {
      return await dialog();
    } finally {
      await page?.ignoreInput(false);
    }
  }

  async toPdf(page: PdfPage): Promise<Uint8Array> {
    const pdf = (await this.#page()).toPdf(page);
    // Without the results, each of which would stay in memory with the next.
    this.#drawing = Promise.allSettled([this.#drawing, pdf]).then(() => {});
    return pdf;
  }

  async printWithDialog(): Promise<void> {
    await (await this.#page()).printWithDialog();
  }

  async settle(): Promise<void> {
    const settled = this.#opening?.then((page) => page.settle()).catch(() => {});
    await Promise.race([settled, settlingTime()]);
  }

  async holdsUnsent(): Promise<boolean> {
    const answer = this.#opening?.then((page) => page.holdsUnsent()).catch(() => false);
    return (await Promise.race([answer, settlingTime()])) === true;
  }

  async destroy(): Promise<void> {
    this.#isEnding = true;
    const page = await this.#opening?.catch(() => null);
    await this.settle();
    await this.#drawing;
    await page?.close();
  }

  #page(): Promise<BrowserPage> {
    if (!this.#opening) throw new Error('The window is not open');
    return this.#opening;
  }

  async #open(): Promise<BrowserPage> {
    const { launch, whenLoaded } = this.#options;
    const page = await launch();
    page.holdWindow(() => this.#answerClose(page));
    page.closed.then(() => this.#followClose(page));
    // A window that is closed while it loads is no failure.
    await Promise.race([page.load(this.#address).then(whenLoaded), page.closed]);
    this.#options.onOpened();
    return page;
  }

  async #answerClose(page: BrowserPage): Promise<void> {
    const answer = await this.#options.onCloseRequest();
    if (answer === 'hide') await page.hide().catch(() => {});
    else if (answer === 'close') this.#options.onClosed();
  }

  async #followClose(page: BrowserPage): Promise<void> {
    this.#opening = null;
    this.#address = page.address ?? this.#address;
    await page.close();
    if (this.#isEnding) return;
    const answer = await this.#options.onCloseRequest();
    if (answer === 'stay') await this.show();
    else if (answer === 'close') this.#options.onClosed();
  }
}
