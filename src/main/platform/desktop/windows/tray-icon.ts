import koffi from 'koffi';
import type { Pointer } from './com';
import { LARGE, loadIcon, SMALL } from './icon-image';

/** The messages of the icon come to its window as this one. */
export const ICON_MESSAGE = 0x8001;

const ICON_ID = 1;
const ADD = 0;
const MODIFY = 1;
const DELETE = 2;
const HAS_MESSAGE = 0x1;
const HAS_ICON = 0x2;
const HAS_TIP = 0x4;
const HAS_INFO = 0x10;
const OWN_ICON = 0x4 | 0x20;

const IconData = koffi.struct({
  size: 'uint32',
  window: 'void *',
  id: 'uint32',
  flags: 'uint32',
  message: 'uint32',
  icon: 'void *',
  tip: koffi.array('char16_t', 128),
  state: 'uint32',
  stateMask: 'uint32',
  info: koffi.array('char16_t', 256),
  version: 'uint32',
  infoTitle: koffi.array('char16_t', 64),
  infoFlags: 'uint32',
  guid: koffi.array('uint8_t', 16),
  balloonIcon: 'void *',
});
const Shell_NotifyIconW = koffi
  .load('shell32.dll')
  .func('__stdcall', 'Shell_NotifyIconW', 'int', ['uint32', koffi.pointer(IconData)]);

const NO_GUID = new Uint8Array(16);
/** After a slow logon the system's desktop takes no icon at first. */
const RETRY_MS = 2000;

/** The program's icon beside the clock, which notifications come from. */
export class TrayIcon {
  readonly #window: Pointer;
  readonly #onChange: (isShown: boolean) => void;
  #look: { icon: string; tip: string } | null = null;
  #image: Pointer | null = null;
  #largeImage: Pointer | null = null;
  #retry: NodeJS.Timeout | undefined;

  constructor(window: Pointer, onChange: (isShown: boolean) => void) {
    this.#window = window;
    this.#onChange = onChange;
  }

  show(icon: string, tip: string): void {
    this.#look = { icon, tip };
    this.showAgain();
  }

  /** Also for when the system's desktop started anew and has forgotten every icon. */
  showAgain(): void {
    clearTimeout(this.#retry);
    if (!this.#look) return;
    const { icon, tip } = this.#look;
    this.#image ??= loadIcon(icon, SMALL);
    const data = { flags: HAS_MESSAGE | HAS_ICON | HAS_TIP, message: ICON_MESSAGE, icon: this.#image, tip };
    // An addition that failed for taking too long may have come through all the same.
    const isShown = this.#send(MODIFY, data) || this.#send(ADD, data);
    this.#onChange(isShown);
    if (!isShown) this.#retry = setTimeout(() => this.showAgain(), RETRY_MS);
  }

  /** Answers whether it is on the screen. */
  notify({ title, body, icon }: { title: string; body: string; icon: string }): boolean {
    if (!this.#look) this.show(icon, '');
    this.#largeImage ??= loadIcon(icon, LARGE);
    return this.#send(MODIFY, {
      flags: HAS_INFO,
      infoTitle: title,
      // Without a text nothing is shown.
      info: body || ' ',
      infoFlags: OWN_ICON,
      balloonIcon: this.#largeImage,
    });
  }

  remove(): void {
    clearTimeout(this.#retry);
    if (this.#look) this.#send(DELETE, {});
    this.#look = null;
  }

  #send(command: number, data: Record<string, unknown>): boolean {
    const isDone = Shell_NotifyIconW(command, {
      tip: '',
      info: '',
      infoTitle: '',
      guid: NO_GUID,
      ...data,
      size: koffi.sizeof(IconData),
      window: this.#window,
      id: ICON_ID,
    });
    return isDone !== 0;
  }
}
