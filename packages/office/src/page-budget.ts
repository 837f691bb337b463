import type { Warnings } from './page-items';

/** A few seconds of the main process, and an answer that the window can still take. */
const MAX_WORK = 20_000_000;
const ITEM_WORK = 20;
const CHARACTER_WORK = 5;
const SHAPE_WORK = 100;
const PICTURE_CHARACTERS_PER_WORK = 8;

/**
 * Bounds the work of one rendering. A few lines of a file can ask for millions of items (a grid over a vast print
 * area, a long text that every cell shares, a crowded master under 300 slides), each within the limits of a page.
 * No file made for reading comes near the bound; one that does ends early, with the warning "truncated".
 */
export class PageBudget {
  readonly #warnings: Warnings;
  #left: number;

  constructor(warnings: Warnings, work = MAX_WORK) {
    this.#left = work;
    this.#warnings = warnings;
  }

  get isSpent(): boolean {
    return this.#left < 0;
  }

  /** One for a cell of a sheet that is looked at. False when none was left. */
  spend(work: number): boolean {
    this.#left -= work;
    if (this.isSpent) this.#warnings.add('truncated');
    return !this.isSpent;
  }

  /** Any character that is laid out may become a piece of its own. */
  spendOnCharacters(count: number): boolean {
    return this.spend(count * CHARACTER_WORK);
  }

  spendOnItems(count: number): boolean {
    return this.spend(count * ITEM_WORK);
  }

  /** A shape or a table cell of a slide: all that it inherits is looked up, also when it shows nothing. */
  spendOnShape(): boolean {
    return this.spend(SHAPE_WORK);
  }

  spendOnPicture(dataUrl: string): boolean {
    return this.spend(dataUrl.length / PICTURE_CHARACTERS_PER_WORK);
  }
}
