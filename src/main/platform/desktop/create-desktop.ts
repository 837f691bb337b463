import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Desktop, LoginItems } from '../port';
import { fileKeyStore, systemKeyStore } from './key-stores';
import { createSecretProtection } from './secret-protection';

export interface DesktopOptions {
  /** The program's name, which is also the title of its window. */
  name: string;
  /** Emptied at every start, so that nothing readable outlasts a crash there. */
  tempFolder: string;
  /** The program's folder among the user's settings, away from its data. */
  configFolder?: string;
}

const KEY_FILE = 'device-key';

const noLoginItems: LoginItems = {
  get: () => null,
  set() {
    throw new Error('The program starts with the system only on Windows');
  },
};

async function desktopOf(
  platform: NodeJS.Platform,
  name: string,
  tempFolder: string,
): Promise<Omit<Desktop, 'secrets'>> {
  // Each loads what only its own system has.
  if (platform === 'win32')
    return (await import('./windows/windows-desktop')).createWindowsDesktop(name, tempFolder);
  if (platform === 'darwin') {
    const { createMacDesktop } = await import('./macos/macos-desktop');
    return { ...createMacDesktop(), loginItems: noLoginItems };
  }
  const { createLinuxDesktop } = await import('./linux/linux-desktop');
  return { ...(await createLinuxDesktop(name)), loginItems: noLoginItems };
}

/** Everything of this computer's desktop but the window. */
export async function createDesktop({
  name,
  tempFolder,
  configFolder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), name.toLowerCase()),
}: DesktopOptions): Promise<Desktop> {
  const { platform } = process;
  // Windows and macOS always have a key store; a Linux machine may have none.
  const keyFile =
    platform === 'win32' || platform === 'darwin' ? [] : [fileKeyStore(join(configFolder, KEY_FILE))];
  const secrets = createSecretProtection(() => {
    const store = systemKeyStore(name);
    return store ? [store, ...keyFile] : keyFile;
  });
  return { ...(await desktopOf(platform, name, tempFolder)), secrets };
}
