import type { PrintOptions } from '@qor/core/print-options';

export interface PrinterRecord {
  name: string;
  displayName: string;
}

/** The options last used with a printer; the empty name is the system's default printer. */
export interface RememberedPrinter {
  name: string;
  options: PrintOptions;
}

export interface PrintSetup {
  printers: PrinterRecord[];
  remembered: RememberedPrinter[];
}
