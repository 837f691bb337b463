import { spawn } from 'node:child_process';
import type { SystemShell } from '../port';
import { checkedAddress, checkedFolder } from './targets';

/** Some desktops let the command wait for the program that it started. */
const MAX_WAIT_MS = 3000;

/** Opens things with the desktop's own command for it, which goes on by itself. */
export function createShell(command: string): SystemShell {
  const open = (target: string) =>
    new Promise<void>((resolve, reject) => {
      const program = spawn(command, [target], { detached: true, stdio: 'ignore' });
      program.unref();
      program.on('error', reject);
      program.on('exit', (code) => {
        if (code === 0) resolve();
        else reject(new Error(`${command} ended with ${code}`));
      });
      setTimeout(resolve, MAX_WAIT_MS).unref();
    });
  return {
    openAddress: async (address) => open(checkedAddress(address)),
    openFolder: async (path) => open(await checkedFolder(path)),
  };
}
