import type { FileWarnings } from '@qor/office/page-model';

export interface Canceled {
  canceled: true;
}

/** The answer of a call that begins with a dialog: the user closed it, or the call went on. */
export type DialogResult<Answer> = Canceled | (Answer & { canceled?: never });

export interface SaveResult {
  canceled: boolean;
  /** In a file that was filled to be saved. */
  found?: FileWarnings;
}
