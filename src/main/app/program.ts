import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { IpcEvents } from '../../shared/ipc-answers';
import { eventChannel } from '../../shared/ipc-channels';
import { accountClient } from '../account/account-source';
import type { AppNotification } from '../base/notification';
import type { AppPaths } from '../base/paths';
import { createHandlers } from '../ipc/handlers';
import { registerIpc } from '../ipc/router';
import { lookUpFonts } from '../office/system-fonts';
import type { CloseAnswer, Desktop, FileDialogs, HostWindow, Tray, WindowHost } from '../platform/port';
import { createUpdater } from '../update/create-updater';
import type { UpdateService } from '../update/update-service';
import { IS_PACKAGED, VERSION } from './build';
import { createFirewall, lanOptions } from './development-lan';
import { tellFailedStart } from './failed-start';
import type { Logger } from './logger';
import { createNotifier, type Notifier } from './notifier';
import { createPrinter, type Printer } from './printer';
import { osSecureStorage } from './secure-storage';
import { AppSession } from './session';
import { startSession } from './start-session';
import { createStartup, HIDDEN_FLAG, type Startup } from './startup';
import { watchSystem } from './system-watch';
import { createUnsavedQuestion } from './unsaved-designs';
import type { UserData } from './user-data';
import { isTrustedSender } from './window';

const ICON = fileURLToPath(new URL('../../resources/icon.png', import.meta.url));
const WINDOW_CLOSING_MS = 15_000;
/** The window has loaded by then, and hardly anybody views a file so soon. */
const FONTS_AFTER_MS = 5_000;
const PRINTING_MS = 60_000;

export interface ProgramParts {
  args: readonly string[];
  userData: UserData;
  paths: AppPaths;
  logger: Logger;
  desktop: Desktop;
  host: WindowHost;
}

/** The file dialogs, modal to the window. */
function createDialogs(dialogs: FileDialogs, window: HostWindow): FileDialogs {
  return {
    openFile: (options) => window.behind(() => dialogs.openFile(options)),
    openFiles: (options) => window.behind(() => dialogs.openFiles(options)),
    openFolder: () => window.behind(() => dialogs.openFolder()),
    saveFile: (options) => window.behind(() => dialogs.saveFile(options)),
  };
}

/** The running program: what it is made of, in which order it starts, and how it ends. */
export class Program {
  readonly #parts: ProgramParts;
  readonly #session: AppSession;
  readonly #startup: Startup;
  readonly #notify: Notifier;
  readonly #mayLoseUnsaved: () => Promise<boolean>;
  readonly #mainWindow: HostWindow;
  readonly #printer: Printer;
  #tray: Tray | null = null;
  #updater: UpdateService | null = null;
  #installerStart: Promise<unknown> | null = null;
  /** The notification that somebody clicked, until the window may show what it is about. */
  #clicked: AppNotification | null = null;
  #isQuitting = false;

  constructor(parts: ProgramParts) {
    this.#parts = parts;
    const { paths, logger, desktop, host, userData } = parts;
    this.#startup = createStartup({
      app: desktop.loginItems,
      execPath: process.execPath,
      isSupported: IS_PACKAGED && process.platform === 'win32' && !userData.isOwnFolder,
    });
    this.#notify = createNotifier({
      notifications: desktop.notifications,
      icon: ICON,
      isScreenLocked: () => this.#session.isScreenLocked,
      onOpen: async (notification) => {
        this.#clicked = notification;
        await this.showWindow();
        this.#openClicked();
      },
    });
    this.#session = new AppSession({
      paths,
      secureStorage: osSecureStorage(desktop.secrets),
      appVersion: VERSION,
      lan: lanOptions(process.env),
      account: {
        client: accountClient({
          isPackaged: IS_PACKAGED,
          developmentAddress: process.env.QOR_API_URL,
          logError: logger.error,
        }),
      },
      hooks: {
        emit: this.#emit,
        notify: this.#notify,
        beforeLock: () => this.#mainWindow.settle(),
        logError: logger.error,
        onSettings: this.#startup.apply,
      },
    });
    this.#mainWindow = host.createWindow({
      // A development build is started by Node.js, which nobody wants to pin.
      onOpened: () => IS_PACKAGED && desktop.claimWindow?.(),
      onCloseRequest: () => this.#answerClose(),
      onClosed: () => void this.quit(),
    });
    this.#printer = createPrinter({ printers: desktop.printers, getContents: () => this.#mainWindow });
    this.#mayLoseUnsaved = createUnsavedQuestion({
      messages: desktop.messages,
      services: () => this.#session.services,
      hasUnsentForm: () => this.#mainWindow.holdsUnsent(),
      bringForward: async () => {
        if (this.#mainWindow.isOpen) await this.showWindow();
      },
    });
  }

  /** Everything is in its place before the window loads, so that its first call is answered. */
  async start(): Promise<void> {
    const { args, logger, desktop, host } = this.#parts;
    await startSession(this.#session, logger.error);
    const updater = await this.#createUpdater();
    this.#updater = updater;
    registerIpc({
      registry: host,
      session: this.#session,
      isTrustedSender: (event) => isTrustedSender(event, host.origin),
      logError: logger.error,
      onDataChanged: () => this.#emit('data:changed', undefined),
      handlers: createHandlers({
        session: this.#session,
        dialogs: createDialogs(desktop.dialogs, this.#mainWindow),
        printer: this.#printer,
        startup: this.#startup,
        shell: desktop.shell,
        appInfo: { version: VERSION, platform: process.platform },
        firewall: createFirewall(process.env),
        updater,
      }),
    });
    watchSystem(desktop.system, this.#session, () => this.#lockQuietly('lock'));
    desktop.system.onSessionEnd(this.#endNow);
    this.#tray = await this.#createTray();
    // A vault that waits for its password is always shown, and so is a program that no tray leads back to.
    const shouldStayHidden = args.includes(HIDDEN_FLAG) && this.#session.isUnlocked && this.#tray !== null;
    if (!shouldStayHidden) await this.#mainWindow.show();
    updater.start().catch((error) => logger.error('update-start', error));
    setTimeout(lookUpFonts, FONTS_AFTER_MS).unref();
  }

  get isEnding(): boolean {
    return this.#isQuitting;
  }

  async showWindow(): Promise<void> {
    const { logger, desktop, paths } = this.#parts;
    await this.#mainWindow.show().catch((error) => {
      logger.error('window', error);
      return tellFailedStart(desktop.messages, error, paths);
    });
  }

  /** Ends the program, unless somebody stays to save a design. */
  async quit(): Promise<void> {
    if (this.#isQuitting) return;
    const { logger } = this.#parts;
    // A design that has only just been changed is not known to be unsaved. On the lock screen nothing waits, and the
    // password's field would lose the focus.
    if (this.#session.isUnlocked) await this.#mainWindow.settle();
    if (!(await this.#mayLoseUnsaved())) {
      await this.#updater?.cancelPending().catch((error) => logger.error('update-cancel', error));
      await this.showWindow();
      return;
    }
    await this.end();
  }

  /** Closes everything in the order in which nothing is lost, and leaves. */
  async end(): Promise<void> {
    if (this.#isQuitting) return;
    this.#isQuitting = true;
    const { logger, host, desktop } = this.#parts;
    this.#updater?.dispose();
    // A window that closes still saves what somebody is typing; one that hangs must not keep the vault open.
    await Promise.race([host.close(), wait(WINDOW_CLOSING_MS)]).catch((error) =>
      logger.error('shutdown', error),
    );
    await this.#session.close().catch((error) => logger.error('shutdown', error));
    // The program that prints would end with this one.
    await Promise.race([this.#printer.whenDone(), wait(PRINTING_MS)]);
    // The installer replaces the program's files: it may start only now that the database is closed.
    this.#updater?.launchPending();
    // A failure to start it is told a moment later, and must reach the log.
    await this.#installerStart;
    this.#tray?.remove();
    await desktop.system.close();
    process.exit(0);
  }

  readonly #emit = <Name extends keyof IpcEvents>(name: Name, payload: IpcEvents[Name]): void => {
    this.#mainWindow.send(eventChannel(name), payload);
    if (name === 'vault:changed') this.#openClicked();
  };

  #openClicked(): void {
    if (!this.#clicked || !this.#session.isUnlocked) return;
    const notification = this.#clicked;
    this.#clicked = null;
    if ('taskId' in notification) this.#emit('navigate:task', { taskId: notification.taskId });
    else if ('documentId' in notification) {
      this.#emit('navigate:document', { documentId: notification.documentId });
    }
  }

  async #lockQuietly(lock: 'lock' | 'lockWindow'): Promise<void> {
    if (this.#session.isScreenLocked) return;
    await this.#session[lock]().catch((error) => this.#parts.logger.error('lock', error));
  }

  /** The system ends the user's session and waits for nobody. */
  readonly #endNow = (): void => {
    this.#isQuitting = true;
    try {
      this.#session.closeNow();
    } catch (error) {
      this.#parts.logger.error('session-end', error);
    }
    process.exit(0);
  };

  /** Without a tray nobody could reach a hidden program. */
  async #isClosedToTray(): Promise<boolean> {
    const isWanted = this.#session.services?.settings.get().closeToTray === true;
    return isWanted && (await this.#tray?.isShown()) === true;
  }

  async #answerClose(): Promise<CloseAnswer> {
    if (this.#isQuitting) return 'close';
    if (await this.#isClosedToTray()) {
      // Whoever opens the window again is asked for the password, and sees nothing before.
      await this.#lockQuietly('lockWindow');
      return 'hide';
    }
    return (await this.#mayLoseUnsaved()) ? 'close' : 'stay';
  }

  #createTray(): Promise<Tray | null> {
    return this.#parts.desktop.createTray({
      icon: ICON,
      tooltip: 'QOR',
      items: [
        { label: 'Mở QOR', onClick: () => this.showWindow() },
        'separator',
        { label: 'Thoát', onClick: () => void this.quit() },
      ],
      onClick: () => this.showWindow(),
    });
  }

  #createUpdater(): Promise<UpdateService> {
    const { paths, userData, logger } = this.#parts;
    return createUpdater({
      paths,
      version: VERSION,
      isPackaged: IS_PACKAGED,
      hasOwnDataFolder: userData.isOwnFolder,
      logError: logger.error,
      emit: (state) => this.#emit('update:changed', state),
      notify: ({ version }) => {
        const settings = this.#session.services?.settings.get();
        if (settings) this.#notify({ type: 'update_ready', version }, settings);
      },
      beforeInstall: async () => {
        const { services } = this.#session;
        if (!services) throw new Error('QOR is not open');
        await services.backup.create({ automatic: true });
      },
      quit: () => void this.quit(),
      launch: this.#launchInstaller,
    });
  }

  readonly #launchInstaller = (path: string, args: readonly string[]): void => {
    const { userData, logger } = this.#parts;
    if (!IS_PACKAGED) {
      writeFileSync(join(userData.folder, 'update-launched.json'), JSON.stringify({ args }));
      return;
    }
    const installer = spawn(path, args, { detached: true, stdio: 'ignore' });
    this.#installerStart = once(installer, 'spawn').catch((error) => logger.error('update-launch', error));
  };
}
