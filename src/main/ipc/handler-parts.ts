/*
 * Names what the handler factories need from outside: the session that leads to the services, the
 * dialogs, the printer, the shell, the firewall and the updater. createHandlers passes one such
 * object on, and a factory takes out the parts it uses. The handlers import no platform code for
 * these, so a test can give stubs instead.
 */
import type { ValidPayload } from '../../shared/ipc-contract';
import type { AppInfo, StartupStatus } from '../../shared/records/app';
import type { SaveResult } from '../../shared/records/dialogs';
import type { FirewallState } from '../../shared/records/lan';
import type { PrinterRecord } from '../../shared/records/printing';
import type { UpdateState } from '../../shared/records/updates';
import type { FileDialogs } from '../platform/port';
import type { HandlerSession } from './session-port';

/** What the calls reach besides the session. */
export interface HandlerParts {
  session: HandlerSession;
  dialogs: FileDialogs;
  printer: {
    list(): Promise<PrinterRecord[]>;
    /**
     * Resolves with canceled set when nothing was printed; the print handler then leaves the
     * remembered printer as it was.
     */
    print(job: ValidPayload<'print', 'paper'>): Promise<SaveResult>;
    toPdf(page: { width: number; height: number }): Promise<Uint8Array>;
  };
  startup: { status(): StartupStatus | Promise<StartupStatus> };
  shell: {
    /** In the default program for it. */
    openAddress(address: string): Promise<void>;
    openFolder(path: string): Promise<void>;
  };
  appInfo: AppInfo;
  firewall: { read(): Promise<FirewallState>; openSettings(): void };
  updater: {
    state(): UpdateState;
    check(options: { isManual: boolean }): Promise<UpdateState>;
    download(): Promise<UpdateState>;
    install(): Promise<UpdateState>;
    later(): UpdateState | Promise<UpdateState>;
    dismiss(): UpdateState | Promise<UpdateState>;
    setAutomatic(choice: { automatic: boolean }): Promise<UpdateState>;
  };
}
