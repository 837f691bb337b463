import { cellName, MAX_COLUMN, MAX_ROW, parseRange } from '@qor/core/cells';
import { FormulaError } from '../../formula/formula-error';
import type { CellReference } from '../../formula/references';
import { mapReferences } from '../../formula/rewrite';
import type { Renumbering } from '../columns';

export type Axis = Renumbering['axis'];
type Numbers = [from: number, to: number];

/** Whether a reference that names this sheet, or none, points at the sheet that is edited. */
export type IsHere = (sheet: string | null) => boolean;

/** Rows or columns that are inserted or deleted, and what becomes of everything that names cells by number. */
export class Shift implements Renumbering {
  readonly axis: Axis;
  /** The first row or column that is new or deleted. */
  readonly at: number;
  /** Negative for a deletion. */
  readonly count: number;
  /** The row below which rows are inserted: ranges that end on it take them in. */
  readonly stretch: number | null;

  constructor(axis: Axis, at: number, count: number, stretch: number | null = null) {
    this.axis = axis;
    this.at = at;
    this.count = count;
    this.stretch = stretch;
  }

  /** Null when nothing is left, also of what an insertion pushes off the sheet. */
  span(from: number, to: number, canGrow = true, isRange = from < to): Numbers | null {
    return this.count > 0 ? this.#widened(from, to, canGrow && isRange) : this.#narrowed(from, to);
  }

  #widened(from: number, to: number, canGrow: boolean): Numbers | null {
    const last = this.axis === 'row' ? MAX_ROW : MAX_COLUMN;
    const grows = canGrow && to === this.stretch;
    const start = from >= this.at ? from + this.count : from;
    const end = to >= this.at || grows ? to + this.count : to;
    return start > last ? null : [start, Math.min(end, last)];
  }

  #narrowed(from: number, to: number): Numbers | null {
    const last = this.at - this.count - 1;
    const start = from > last ? from + this.count : Math.min(from, this.at);
    const end = to > last ? to + this.count : Math.min(to, this.at - 1);
    return end < start ? null : [start, end];
  }

  /** Moves the A1 text of a cell or range. What is neither comes back as it was, what is gone is null. */
  text(text: string, canGrow = true, isRange?: boolean): string | null {
    const range = parseRange(text);
    if (!range) return text;
    const { from, to } = range;
    const moved = this.span(from[this.axis], to[this.axis], canGrow, isRange);
    if (!moved) return null;
    const [start, end] = moved;
    const first = cellName({ ...from, [this.axis]: start });
    const hasEnd = text.includes(':') || start !== end;
    return hasEnd ? `${first}:${cellName({ ...to, [this.axis]: end })}` : first;
  }

  /**
   * Moves the references of a formula that point at the edited sheet. One that cannot be read stays as it is. In a
   * line of a list (`isInLine`) a range that ends on the line itself, as in SUM(C$5:C5), is a running total and does
   * not grow; one whose end is fixed by "$" means the whole list.
   */
  formula(formula: string, isHere: IsHere, isInLine = false): string {
    return changeReferences(formula, (reference) =>
      isHere(reference.sheet) ? this.#reference(reference, isInLine) : reference,
    );
  }

  #reference(reference: CellReference, isInLine: boolean): CellReference | null {
    const { from, to } = reference;
    const { axis } = this;
    const start = from[axis];
    if (start === null) return reference;
    const end = to?.[axis] ?? start;
    const isColumn = to !== null && from.column !== null && from.column === to.column;
    const last = end < start ? from : to;
    const moved = this.span(
      Math.min(start, end),
      Math.max(start, end),
      !isInLine || last?.isRowFixed === true,
      to !== null && (start !== end || isColumn),
    );
    if (!moved) return null;
    if (start > end) moved.reverse();
    if (moved[0] === start && moved[1] === end) return reference;
    return { ...reference, from: { ...from, [axis]: moved[0] }, to: to && { ...to, [axis]: moved[1] } };
  }
}

/**
 * Replaces the references of a formula as `mapReferences` does, but leaves the text alone when `change` gives
 * every one of them back, and when it cannot be read.
 */
export function changeReferences(
  formula: string,
  change: (reference: CellReference) => CellReference | null,
): string {
  let isChanged = false;
  try {
    const text = mapReferences(formula, (reference) => {
      const changed = change(reference);
      if (changed !== reference) isChanged = true;
      return changed;
    });
    return isChanged ? text : formula;
  } catch (error) {
    if (error instanceof FormulaError) return formula;
    throw error;
  }
}
