// Temporary, so that the others can start the program: the desktop's owner replaces this file.
import type { Desktop } from '../port';
export function createDesktop(): Desktop {
  const none = () => {};
  return {
    dialogs: {
      openFile: async () => null,
      openFiles: async () => [],
      openFolder: async () => null,
      saveFile: async () => null,
    },
    messages: { ask: async () => 0, showError: async (...a) => console.log(...a) },
    notifications: { isSupported: () => true, show: (n) => console.log('NOTIFY', n.title, n.body) },
    secrets: {
      isAvailable: () => true,
      protect: (t) => Buffer.from(t),
      unprotect: (b) => Buffer.from(b).toString(),
      isKeySaved: () => true,
    },
    system: {
      onSuspend: none,
      onResume: none,
      onScreenLock: none,
      onSessionEnd: none,
      idleSeconds: async () => 0,
      close: none,
    },
    loginItems: { get: () => null, set: none },
    printers: { list: async () => [], print: async () => {} },
    shell: { openAddress: async () => {}, openFolder: async () => {} },
    createTray: async () => null,
  };
}
