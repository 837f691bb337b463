import koffi from 'koffi';
import type { LoginItem, LoginItems } from '../../port';
import { commandLine, splitCommandLine } from './command-line';

const CURRENT_USER = 0x80000001n;
const RUN = 'Software\\Microsoft\\Windows\\CurrentVersion\\Run';
/** The system's own list of start-up programs, in which the user switches them on and off. */
const APPROVED = 'Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\StartupApproved\\Run';
const APP_IDS = 'Software\\Classes\\AppUserModelId';
const TEXT = 1;
const BINARY = 3;
const ACCEPT_TEXT = 2;
const ACCEPT_BINARY = 8;
const MISSING = 2;
const MAX_BYTES = 32 * 1024;
/** The first byte of an entry in that list; an odd one is switched off. */
const ENABLED = 2;
const DISABLED = 3;
const APPROVED_BYTES = 12;

const registry = koffi.load('advapi32.dll');
const RegGetValueW = registry.func(
  'int __stdcall RegGetValueW(uintptr_t root, str16 key, str16 name, uint32 flags, void *type, _Out_ uint8_t *data, _Inout_ uint32 *size)',
);
const RegSetKeyValueW = registry.func(
  'int __stdcall RegSetKeyValueW(uintptr_t root, str16 key, str16 name, uint32 type, const uint8_t *data, uint32 size)',
);

function read(key: string, name: string, flags: number): Buffer | null {
  const data = Buffer.alloc(MAX_BYTES);
  const size: [number] = [MAX_BYTES];
  const result = RegGetValueW(CURRENT_USER, key, name, flags, null, data, size);
  if (result === MISSING) return null;
  if (result !== 0) throw new Error(`The registry cannot be read (${result})`);
  return data.subarray(0, size[0]);
}

function write(key: string, name: string, type: number, data: Buffer): void {
  const result = RegSetKeyValueW(CURRENT_USER, key, name, type, data, data.length);
  if (result !== 0) throw new Error(`The registry cannot be written (${result})`);
}

/** Without a shortcut in the start menu, notifications would be headed by the bare user model id. */
export function nameApp(appId: string, name: string): void {
  try {
    write(`${APP_IDS}\\${appId}`, 'DisplayName', TEXT, Buffer.from(`${name}\0`, 'utf16le'));
  } catch {
    // A heading is no reason not to start.
  }
}

/** The programs that start when the user logs on. */
export const windowsLoginItems: LoginItems = {
  get(name): LoginItem | null {
    const text = read(RUN, name, ACCEPT_TEXT)?.toString('utf16le').replace(/\0.*$/s, '');
    const [path, ...args] = splitCommandLine(text ?? '');
    if (path === undefined) return null;
    const state = read(APPROVED, name, ACCEPT_BINARY)?.[0] ?? ENABLED;
    return { path, args, isEnabled: state % 2 === 0 };
  },
  set(name, { path, args, isEnabled }) {
    const state = Buffer.alloc(APPROVED_BYTES);
    state[0] = isEnabled ? ENABLED : DISABLED;
    write(APPROVED, name, BINARY, state);
    write(RUN, name, TEXT, Buffer.from(`${commandLine([path, ...args])}\0`, 'utf16le'));
  },
};
