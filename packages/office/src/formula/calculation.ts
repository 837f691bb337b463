import type { CellAddress } from '@qor/core/cells';
import type { Context } from './functions/dates';
import type { FormulaNode } from './parse';
import type { CellReference } from './references';
import type { Matrix, SingleValue } from './values';

/** A formula cell whose value another formula needs. */
export interface AskedCell {
  sheetIndex: number;
  address: CellAddress;
  formula: string;
}

/**
 * A calculation that pauses where it needs a cell that is not worked out yet. So a long chain of cells waits in a
 * list and not on the call stack, which a few hundred nested formulas would exhaust.
 */
export type Calculation<T> = Generator<AskedCell, T, void>;

/** Where a formula stands. In list mode, that of array formulas, operators work through areas place by place. */
export interface FormulaPlace {
  sheetIndex: number;
  address: CellAddress;
  isList: boolean;
  /** How many defined names the calculation has gone through. */
  names: number;
}

/** What a formula takes from the workbook around it. */
export interface Surroundings {
  readonly context: Context;
  /** Counts work, and ends the calculation when the workbook has become too costly. */
  spend(steps: number): void;
  range(reference: CellReference, place: FormulaPlace): Calculation<Matrix>;
  /** A range without what a subtotal leaves out: other subtotals, rows that a filter hides or all hidden rows. */
  subtotalled(reference: CellReference, place: FormulaPlace, seenOnly: boolean): Calculation<Matrix>;
  /** The one cell of a range that stands in the formula's own row or column. */
  crossing(reference: CellReference, place: FormulaPlace): Calculation<SingleValue>;
  /** What a defined name stands for. */
  named(name: string, place: FormulaPlace): FormulaNode;
}
