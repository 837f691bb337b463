import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Desktop, DesktopOptions, LoginItems } from '../port';
import { fileKeyStore, systemKeyStore } from './key-stores';
import { createSecretProtection } from './secret-protection';

const KEY_FILE = 'device-key';

const noLoginItems: LoginItems = {
  get: () => null,
  set() {
    throw new Error('The program starts with the system only on Windows');
  },
};

async function desktopOf(
  platform: NodeJS.Platform,
  options: DesktopOptions,
): Promise<Omit<Desktop, 'secrets'>> {
  // Each loads what only its own system has.
  if (platform === 'win32') return (await import('./windows/windows-desktop')).createWindowsDesktop(options);
  if (platform === 'darwin') {
    const { createMacDesktop } = await import('./macos/macos-desktop');
    return { ...createMacDesktop(), loginItems: noLoginItems };
  }
  const { createLinuxDesktop } = await import('./linux/linux-desktop');
  return { ...(await createLinuxDesktop(options.name)), loginItems: noLoginItems };
}

/** Everything of this computer's desktop but the window. */
export async function createDesktop(options: DesktopOptions): Promise<Desktop> {
  const { name } = options;
  // Among the user's settings, away from the data that the key opens.
  const configFolder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), name.toLowerCase());
  const { platform } = process;
  // Windows and macOS always have a key store; a Linux machine may have none.
  const keyFile =
    platform === 'win32' || platform === 'darwin' ? [] : [fileKeyStore(join(configFolder, KEY_FILE))];
  const secrets = createSecretProtection(() => {
    const store = systemKeyStore(name);
    return store ? [store, ...keyFile] : keyFile;
  });
  return { ...(await desktopOf(platform, options)), secrets };
}
