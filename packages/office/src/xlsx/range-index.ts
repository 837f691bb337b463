import type { CellAddress, CellRange } from '@qor/core/cells';
import { claim, ownerOf, type Span } from './spans';

const MAX_LEVELS = 21;

/**
 * Finds the range that holds a cell without looking at the others; where ranges overlap, the one added first.
 * On level 0 every row is a block of its own, on each further level a block is twice as tall. A range lies in
 * the few blocks that make up its rows, however tall it is.
 */
export class RangeIndex {
  readonly #ranges: CellRange[] = [];
  /** By level and block: which columns belong to which range, named by its place in the list. */
  readonly #levels: Map<number, Span<number>[]>[] = [];

  constructor(ranges: Iterable<CellRange>) {
    for (const range of ranges) this.add(range);
  }

  add(range: CellRange): void {
    const place = this.#ranges.push(range) - 1;
    let start = range.from.row;
    let end = range.to.row + 1;
    for (let level = 0; start < end && level < MAX_LEVELS; level += 1) {
      if (start % 2 === 1) {
        this.#put(level, start, place);
        start += 1;
      }
      if (end % 2 === 1) {
        end -= 1;
        this.#put(level, end, place);
      }
      start /= 2;
      end /= 2;
    }
  }

  #put(level: number, block: number, place: number): void {
    while (this.#levels.length <= level) this.#levels.push(new Map());
    const blocks = this.#levels[level]!;
    const { from, to } = this.#ranges[place]!;
    const columns = blocks.get(block);
    if (columns) claim(columns, from.column, to.column, place);
    else blocks.set(block, [{ from: from.column, to: to.column, owner: place }]);
  }

  find({ row, column }: CellAddress): CellRange | undefined {
    let found = this.#ranges.length;
    for (let level = 0; level < this.#levels.length; level += 1) {
      const columns = this.#levels[level]!.get(row >> level);
      const place = columns && ownerOf(columns, column);
      if (place !== undefined && place < found) found = place;
    }
    return this.#ranges[found];
  }
}
