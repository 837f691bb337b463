/*
 * Keeps a list of printers with their last options as one record of the app state. Each call reads
 * the record anew and repairs what it finds, so nothing is held in memory between calls.
 */
import { type PrintOptions, readPrintOptions } from '@qor/core/print-options';
import type { RememberedPrinter } from '../../../shared/records/printing';
import type { AppStateStore } from '../../database/app-state-store';

const STATE_KEY = 'print';
const MAX_PRINTERS = 50;

/** Remembers how each printer of this computer was last used. */
export class PrintService {
  readonly #stateStore: AppStateStore;

  constructor({ stateStore }: { stateStore: AppStateStore }) {
    this.#stateStore = stateStore;
  }

  /** The printers used, the last one first. */
  remembered(): RememberedPrinter[] {
    const stored = this.#stateStore.get(STATE_KEY) as { printers?: unknown } | null;
    if (!Array.isArray(stored?.printers)) return [];
    return stored.printers
      .filter((printer) => typeof printer?.name === 'string')
      .map(({ name, options }) => ({ name, options: readPrintOptions(options) }));
  }

  remember(name: string, options: PrintOptions): void {
    // Taking the printer out before it is put in front keeps each name just once.
    const others = this.remembered().filter((printer) => printer.name !== name);
    // The cut comes last: a 51st name pushes out the one unused for longest.
    const printers = [{ name, options: readPrintOptions(options) }, ...others].slice(0, MAX_PRINTERS);
    this.#stateStore.set(STATE_KEY, { printers });
  }
}
