/**
 * What the program needs of the desktop it runs on. Everything else is written against these types, so that
 * another host is one more folder beside "browser".
 */

/** A call from a page, with the frame it came from as far as the host can tell. */
export interface CallEvent {
  sender: { url: string; isTopFrame: boolean } | null;
}

export type CallHandler = (event: CallEvent, payload: unknown) => Promise<unknown>;

/** Where the call interface registers one handler per channel. */
interface CallRegistry {
  handle(channel: string, handler: CallHandler): void;
}

/** What becomes of the window after the user asked to close it. */
export type CloseAnswer = 'hide' | 'stay' | 'close';

export interface WindowOptions {
  /** Each time that the window has come on the screen anew. */
  onOpened(): void;
  onCloseRequest(): CloseAnswer | Promise<CloseAnswer>;
  onClosed(): void;
}

export interface PdfPage {
  /** Inches. */
  width: number;
  height: number;
}

export interface HostWindow {
  readonly isOpen: boolean;
  /** Opens, restores, shows and focuses the window; the first time it is maximised. Then it hears events. */
  show(): Promise<void>;
  send(channel: string, payload: unknown): void;
  /** Takes no key and no click while a dialog is open: not every desktop can make one modal to a browser. */
  behind<T>(dialog: () => Promise<T>): Promise<T>;
  /** Has the page send what somebody is just typing, and waits a moment for it. Never fails. */
  settle(): Promise<void>;
  /** Whether the page holds work that would be lost with it. Never fails. */
  holdsUnsent(): Promise<boolean>;
  /** The page as it looks in print mode: backgrounds, no margins, the page's own sizes first. */
  toPdf(page: PdfPage): Promise<Uint8Array>;
  /** Opens the system's print dialog for the page. */
  printWithDialog(): Promise<void>;
}

/** A file of the window, or null when there is none at the address. */
export type ContentReader = (url: URL) => Promise<ContentAnswer>;

export interface ContentAnswer {
  status: number;
  headers: Record<string, string>;
  body: Uint8Array | string;
}

export interface WindowHost extends CallRegistry {
  /** The origin of the program's own page. */
  readonly origin: string;
  /** The process that shows the window; null before there was one. */
  readonly processId: number | null;
  /** Nothing is seen of the window before it is shown. */
  createWindow(options: WindowOptions): HostWindow;
  close(): Promise<void>;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface FileDialogOptions {
  /** The name that is proposed for a file to save. */
  defaultPath?: string;
  filters?: FileFilter[];
}

/** The system's file dialogs. A dismissed dialog answers null or an empty list; one that cannot be shown fails. */
export interface FileDialogs {
  openFile(options: FileDialogOptions): Promise<string | null>;
  openFiles(options: FileDialogOptions): Promise<string[]>;
  /** The folder may be made in the dialog. */
  openFolder(): Promise<string | null>;
  saveFile(options: FileDialogOptions): Promise<string | null>;
}

export interface Question {
  title: string;
  message: string;
  detail: string;
  /** The first is the default and the answer of a dismissed box. */
  buttons: readonly [string, string];
}

export interface MessageBoxes {
  /** Answers the index of the chosen button. Fails when nobody can be asked. */
  ask(question: Question): Promise<number>;
  /** Answers once the user has read it. */
  showError(title: string, text: string): Promise<void>;
}

export interface DesktopNotification {
  title: string;
  body: string;
  icon: string;
  onClick(): void;
}

export interface Notifications {
  isSupported(): boolean;
  /** Kept until it is closed, so that a late click still counts. */
  show(notification: DesktopNotification): void;
}

export interface TrayOptions {
  icon: string;
  tooltip: string;
  items: readonly ({ label: string; onClick(): void } | 'separator')[];
  onClick(): void;
}

export interface Tray {
  /** Whether the icon can be clicked now: a desktop may lose its tray. */
  isShown(): Promise<boolean>;
  remove(): void;
}

/** The operating system's protection of secrets of the current user. */
export interface SecretProtection {
  isAvailable(): boolean;
  protect(text: string): Uint8Array;
  /** Fails when this user on this computer cannot unprotect it. */
  unprotect(bytes: Uint8Array): string;
  /** Whether the key behind `protect` is on the disk by now. */
  isKeySaved(): boolean;
}

export interface SystemEvents {
  onSuspend(listener: () => void): void;
  onResume(listener: () => void): void;
  onScreenLock(listener: () => void): void;
  /** The user logs off or the computer shuts down: the program has a few seconds left. */
  onSessionEnd(listener: () => void): void;
  /** How long nobody touched the computer; 0 where the system doesn't tell. */
  idleSeconds(): Promise<number>;
  /** Ends what belongs to the program on the desktop, and waits a moment for it. */
  close(): void | Promise<void>;
}

export interface LoginItem {
  path: string;
  args: readonly string[];
  /** The user may switch an entry off in the system's own list of start-up programs. */
  isEnabled: boolean;
}

export interface LoginItems {
  get(name: string): LoginItem | null;
  set(name: string, item: LoginItem): void;
}

export interface InstalledPrinter {
  name: string;
  displayName: string;
}

/** A name that printers know, or an upright size in micrometres. */
export type Paper = string | { width: number; height: number };

export interface PaperJob {
  /** Empty for the system's default printer. */
  printer: string;
  title: string;
  copies: number;
  isCollated: boolean;
  isColor: boolean;
  duplex: 'simplex' | 'longEdge' | 'shortEdge';
  /** The pages of the PDF say themselves whether they lie across. */
  paper: Paper;
}

export interface Printers {
  list(): Promise<InstalledPrinter[]>;
  /** Prints a PDF without a dialog. Fails with the reason that the system gives. */
  print(pdf: Uint8Array, job: PaperJob): Promise<void>;
}

export interface SystemShell {
  openAddress(address: string): Promise<void>;
  openFolder(path: string): Promise<void>;
}

export interface DesktopOptions {
  /** The program's name, which is also the title of its window. */
  name: string;
  appId: string;
  /** Emptied at every start, so that nothing readable outlasts a crash there. */
  tempFolder: string;
  /** The process of the window that dialogs stand before. */
  windowProcess(): number | null;
}

/** Everything of the desktop but the window. */
export interface Desktop {
  readonly dialogs: FileDialogs;
  readonly messages: MessageBoxes;
  readonly notifications: Notifications;
  readonly secrets: SecretProtection;
  readonly system: SystemEvents;
  readonly loginItems: LoginItems;
  readonly printers: Printers;
  readonly shell: SystemShell;
  /** Null where the desktop has no tray. */
  createTray(options: TrayOptions): Promise<Tray | null>;
  /** Tells a desktop that would take the open window for the host's own whose it is. */
  claimWindow?(): void;
}
