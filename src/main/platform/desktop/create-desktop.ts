import { homedir } from 'node:os';
import { join } from 'node:path';
import type { Desktop, DesktopOptions, LoginItems, SecretProtection } from '../port';

const KEY_FILE = 'device-key';

const noLoginItems: LoginItems = {
  get: () => null,
  set() {
    throw new Error('The program starts with the system only on Windows');
  },
};

/** macOS always has a key store; a Linux machine may have none. */
async function openSecrets(name: string): Promise<SecretProtection> {
  const { fileKeyStore, systemKeyStore } = await import('./key-stores');
  const { createSecretProtection } = await import('./secret-protection');
  // Among the user's settings, away from the data that the key opens.
  const configFolder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), name.toLowerCase());
  const keyFile = process.platform === 'darwin' ? [] : [fileKeyStore(join(configFolder, KEY_FILE))];
  return createSecretProtection(() => {
    const store = systemKeyStore(name);
    return store ? [store, ...keyFile] : keyFile;
  });
}

/** Everything of this computer's desktop but the window. Each system loads only what it has itself. */
export async function createDesktop(options: DesktopOptions): Promise<Desktop> {
  const { name } = options;
  if (process.platform === 'win32') {
    return (await import('./windows/windows-desktop')).createWindowsDesktop(options);
  }
  const secrets = await openSecrets(name);
  if (process.platform === 'darwin') {
    const { createMacDesktop } = await import('./macos/macos-desktop');
    return { ...createMacDesktop(), secrets, loginItems: noLoginItems };
  }
  const { createLinuxDesktop } = await import('./linux/linux-desktop');
  return { ...(await createLinuxDesktop(name)), secrets, loginItems: noLoginItems };
}
