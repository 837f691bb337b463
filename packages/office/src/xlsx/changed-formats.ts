import type { WorkbookStyles } from './styles';
import type { Workbook } from './workbook';

/**
 * The cell formats that one edit or one filling makes. A workbook can hold only so many and each change adds one, so
 * cells of one format that get the same change share the new one too.
 */
export class ChangedFormats {
  readonly #workbook: Workbook;
  readonly #made = new Map<string, number>();

  constructor(workbook: Workbook) {
    this.#workbook = workbook;
  }

  /** What `make` makes of a format; the name of the change tells it from others. */
  change(format: number, name: string, make: (styles: WorkbookStyles, format: number) => number): number {
    const { archive, styles, stylesPart } = this.#workbook;
    const key = `${format} ${name}`;
    let changed = this.#made.get(key);
    if (changed === undefined) {
      changed = make(styles, format);
      this.#made.set(key, changed);
      archive.markChanged(stylesPart);
    }
    return changed;
  }
}
