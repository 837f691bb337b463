import { type CellAddress, cellName, MAX_COLUMN, MAX_ROW, parseRange } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import { type Area, areaOf, crossedCell, MAX_RANGE_CELLS, sizeOf } from '../../formula/areas';
import type { AskedCell, Calculation, FormulaPlace, Surroundings } from '../../formula/calculation';
import { evaluateOne, stepsFor, VALUES_PER_STEP } from '../../formula/evaluate';
import { FormulaError, UnsupportedChoice } from '../../formula/formula-error';
import { isError } from '../../formula/functions/arguments';
import type { Context } from '../../formula/functions/dates';
import { type FormulaNode, parseFormula } from '../../formula/parse';
import { difference } from '../../formula/precision';
import type { CellReference } from '../../formula/references';
import {
  Failure,
  fail,
  Matrix,
  NUMBER_ERROR,
  REF_ERROR,
  type SingleValue,
  VALUE_ERROR,
} from '../../formula/values';
import { first, isYes } from '../../xml';
import type { Sheet } from '../sheet';
import { filteredOut, isHiddenRow } from '../tables';
import type { Workbook } from '../workbook';
import { DefinedNames } from './defined-names';
import { sheetNamed } from './sheet-names';
import { storedValue } from './stored-value';
import { TableReferences } from './table-references';

const MAX_STEPS = 5_000_000;
/** When more formulas than this wait for one another, one more counts as a circle. */
const MAX_CALL_DEPTH = 400;
/** Up to this size a range has its empty rows below the last one of the sheet, which ROWS and COUNTBLANK count. */
const MAX_PADDED_CELLS = 20_000;
/** From this size on a range is kept for other formulas that read it. */
const MIN_SHARED_CELLS = 64;

const SUBTOTAL = /\bSUBTOTAL\(/i;

const RUNNING = Symbol('running');
/** The formula cannot be worked out, so that its cell keeps the result that the file holds. */
const KEPT = Symbol('kept');

type CellResult = SingleValue | typeof RUNNING | typeof KEPT;

function keyOf({ row, column }: CellAddress): number {
  return row * MAX_COLUMN + column - 1;
}

/** Whether it is an array formula. One that fills several cells is left to other programs. */
function isArrayFormula(sheet: Sheet, address: CellAddress): boolean {
  const attributes = first(sheet.cell(address), 'f')?.attributes;
  if (attributes?.t !== 'array') return false;
  const range = parseRange(attributes.ref ?? '');
  if (range && cellName(range.from) !== cellName(range.to)) throw new FormulaError('array');
  return true;
}

/** Works out the formulas of a workbook on demand, each once. The workbook must not change meanwhile. */
class Calculator implements Surroundings {
  readonly context: Context;
  readonly #usesResults: boolean;
  readonly #workbook: Workbook;
  readonly #names: DefinedNames;
  readonly #tables: TableReferences;
  /** By their indexes, which is how the formula engine knows them. */
  readonly #sheets: Sheet[] = [];
  /** By the index of the sheet, then by cell. */
  readonly #results: Map<number, CellResult>[];
  /** By the index of the sheet, then by the corners. */
  readonly #ranges: Map<string, Matrix>[];
  /** The formulas that are being worked out, each for the one before it. */
  readonly #running: AskedCell[] = [];
  readonly #circular = new Set<AskedCell>();
  #steps = 0;

  /** With `usesResults`, the formulas of cells have the results that the file holds. */
  constructor(workbook: Workbook, { now, usesResults = false }: { now: Date; usesResults?: boolean }) {
    this.#workbook = workbook;
    this.#usesResults = usesResults;
    this.#names = new DefinedNames(workbook);
    this.#tables = new TableReferences(workbook);
    this.context = { now, uses1904: workbook.uses1904 };
    this.#results = [];
    this.#ranges = [];
    for (const sheet of workbook.sheets) {
      this.#sheets[sheet.index] = sheet;
      this.#results[sheet.index] = new Map();
      this.#ranges[sheet.index] = new Map();
    }
  }

  value(sheet: Sheet, address: CellAddress): SingleValue {
    const known = this.#known(sheet, address);
    return known === undefined ? this.#run(this.#cell(sheet, address)) : known;
  }

  /** Whether a formula cell keeps the result that the file holds. */
  isKept(sheet: Sheet, address: CellAddress): boolean {
    this.value(sheet, address);
    return this.#results[sheet.index]!.get(keyOf(address)) === KEPT;
  }

  /** What a formula gives as an array formula of this cell, which need not hold it. */
  valueOf(formula: FormulaNode, sheet: Sheet, address: CellAddress): SingleValue {
    const place = { sheetIndex: sheet.index, address, isList: true, names: 0 };
    try {
      return this.#run(evaluateOne(formula, place, this));
    } catch (error) {
      if (error instanceof Failure) return error.error;
      throw error;
    }
  }

  /** Works a calculation off. Each cell that it asks for is worked out before it goes on. */
  #run<T>(calculation: Calculation<T>): T {
    const askers: Calculation<unknown>[] = [];
    let current: Calculation<unknown> = calculation;
    for (;;) {
      const step = current.next();
      if (!step.done) {
        askers.push(current);
        current = this.#formulaCell(step.value);
        continue;
      }
      const asker = askers.pop();
      if (!asker) return step.value as T;
      current = asker;
    }
  }

  /** Works out one formula and notes its result, where whoever asked for it finds it. */
  *#formulaCell(asked: AskedCell): Calculation<void> {
    const { sheetIndex, address, formula } = asked;
    const sheet = this.#sheets[sheetIndex]!;
    const results = this.#results[sheetIndex]!;
    const key = keyOf(address);
    if (this.#steps > MAX_STEPS) {
      results.set(key, KEPT);
      return;
    }
    results.set(key, RUNNING);
    this.#running.push(asked);
    try {
      const place = { sheetIndex, address, isList: isArrayFormula(sheet, address), names: 0 };
      const value = (yield* evaluateOne(parseFormula(formula), place, this)) ?? 0;
      this.spend(stepsFor(value));
      results.set(key, typeof value === 'number' && !Number.isFinite(value) ? NUMBER_ERROR : value);
    } catch (error) {
      results.set(key, this.#resultOf(error, storedValue(sheet, address)));
    }
    this.#running.pop();
    if (this.#circular.has(asked)) results.set(key, KEPT);
  }

  #resultOf(error: unknown, stored: SingleValue): CellResult {
    if (error instanceof Failure) return error.error;
    if (error instanceof UnsupportedChoice && stored === null) return error.error;
    if (error instanceof FormulaError) return KEPT;
    throw error;
  }

  /** What a cell holds, or undefined for a formula that is not worked out yet. */
  #known(sheet: Sheet, address: CellAddress): SingleValue | undefined {
    if (this.#usesResults || !sheet.hasFormula(address)) return storedValue(sheet, address);
    const result = this.#results[sheet.index]!.get(keyOf(address));
    if (result === RUNNING) throw this.#circle(sheet, address);
    return result === KEPT ? storedValue(sheet, address) : result;
  }

  /** Where the workbook asks for circles to be worked out step by step, all cells of one keep their results. */
  #circle(sheet: Sheet, { row, column }: CellAddress): FormulaError {
    if (isYes(first(this.#workbook.root, 'calcPr')?.attributes.iterate)) {
      const start = this.#running.findIndex(
        (asked) =>
          asked.sheetIndex === sheet.index && asked.address.row === row && asked.address.column === column,
      );
      for (const asked of this.#running.slice(start)) this.#circular.add(asked);
    }
    return new FormulaError('circle');
  }

  *#cell(sheet: Sheet, address: CellAddress): Calculation<SingleValue> {
    const known = this.#known(sheet, address);
    if (known !== undefined) return known;
    if (this.#running.length > MAX_CALL_DEPTH) throw new FormulaError('circle');
    yield { sheetIndex: sheet.index, address, formula: sheet.formula(address) ?? '' };
    return this.#known(sheet, address) ?? null;
  }

  spend(steps: number): void {
    this.#steps += steps;
    if (this.#steps > MAX_STEPS) throw new FormulaError('too much');
  }

  named(name: string, { sheetIndex, address }: FormulaPlace): FormulaNode {
    const sheet = this.#sheets[sheetIndex]!;
    const tree = this.#names.tree(name, sheet);
    if (tree) return tree;
    const reference = this.#tables.find(name, { sheet, address });
    if (!reference) throw new FormulaError('name');
    return { type: 'range', reference };
  }

  /** What names several sheets, as "Q1:Q4" does, is no lost reference but more than is worked out here. */
  #sheetOf({ sheet: name }: CellReference, place: FormulaPlace): Sheet {
    const sheet = name === null ? this.#sheets[place.sheetIndex] : sheetNamed(this.#workbook, name);
    if (sheet) return sheet;
    if (name?.includes(':')) throw new FormulaError('several sheets');
    return fail(REF_ERROR);
  }

  *crossing(reference: CellReference, place: FormulaPlace): Calculation<SingleValue> {
    const sheet = this.#sheetOf(reference, place);
    const address = crossedCell(reference, place.address);
    return address ? yield* this.#cell(sheet, address) : VALUE_ERROR;
  }

  *range(reference: CellReference, place: FormulaPlace): Calculation<Matrix> {
    const sheet = this.#sheetOf(reference, place);
    const last = sheet.lastCell();
    const whole = areaOf(reference, { ...last, row: MAX_ROW });
    const used = { ...whole, bottom: clamp(last.row, whole.top, whole.bottom) };
    if (sizeOf(used) > MAX_RANGE_CELLS) throw new FormulaError('too large');
    const area = sizeOf(whole) <= MAX_PADDED_CELLS ? whole : used;

    const rowsBelow = whole.bottom - area.bottom;
    if (sizeOf(area) < MIN_SHARED_CELLS) return yield* this.#read(sheet, area, rowsBelow);
    const ranges = this.#ranges[sheet.index]!;
    const key = `${area.top}:${area.left}:${whole.bottom}:${area.right}`;
    const known = ranges.get(key);
    if (known) this.#steps += sizeOf(area) / VALUES_PER_STEP;
    const matrix = known ?? (yield* this.#read(sheet, area, rowsBelow));
    ranges.set(key, matrix);
    return matrix;
  }

  *#read(sheet: Sheet, { top, left, bottom, right }: Area, rowsBelow: number): Calculation<Matrix> {
    const values: SingleValue[] = [];
    for (let row = top; row <= bottom; row += 1) {
      for (let column = left; column <= right; column += 1) {
        const address = { row, column };
        const known = this.#known(sheet, address);
        values.push(known === undefined ? yield* this.#cell(sheet, address) : known);
      }
    }
    this.#steps += values.length;
    return new Matrix(values, right - left + 1, { row: top, column: left }, rowsBelow);
  }

  *subtotalled(reference: CellReference, place: FormulaPlace, seenOnly: boolean): Calculation<Matrix> {
    const matrix = yield* this.range(reference, place);
    const sheet = this.#sheetOf(reference, place);
    const { row: top, column: left } = matrix.origin!;
    const isLeftOut = seenOnly ? (row: number) => isHiddenRow(sheet, row) : filteredOut(sheet);
    const values = matrix.flat().map((value, index) => {
      const row = top + Math.floor(index / matrix.width);
      const formula = sheet.formula({ row, column: left + (index % matrix.width) }) ?? '';
      return SUBTOTAL.test(formula) || isLeftOut(row) ? null : value;
    });
    return new Matrix(values, matrix.width, matrix.origin);
  }
}

/** Whether two results are one to a spreadsheet, which keeps 15 digits of a number. */
function isSame(value: SingleValue, stored: SingleValue): boolean {
  if (typeof value === 'number' && typeof stored === 'number') return difference(value, stored) === 0;
  return value === stored || (isError(value) && isError(stored) && value.code === stored.code);
}

function resultOf(calculator: Calculator, sheet: Sheet, address: CellAddress): SingleValue | typeof KEPT {
  try {
    return calculator.isKept(sheet, address) ? KEPT : calculator.value(sheet, address);
  } catch (error) {
    // A shared formula that cannot be read has no text to work out.
    if (error instanceof FormulaError) return KEPT;
    throw error;
  }
}

/** Works out formulas that belong to no cell, such as those of rules, from what the cells show. */
export function formulaReader(workbook: Workbook, { now }: { now: Date }): Calculator['valueOf'] {
  const calculator = new Calculator(workbook, { now, usesResults: true });
  return (formula, sheet, address) => calculator.valueOf(formula, sheet, address);
}

interface NewResult {
  sheet: Sheet;
  address: CellAddress;
  value: SingleValue;
}

export interface Recalculation {
  changed: readonly NewResult[];
  /** Whether some formula could not be worked out, whose result may be an old one. */
  hasKept: boolean;
}

/**
 * Works out every formula and stores the results; what cannot be worked out keeps the one that it has. With
 * `onlyMissing`, results that the file holds stay as they are.
 */
export function recalculate(
  workbook: Workbook,
  { now, onlyMissing = false }: { now: Date; onlyMissing?: boolean },
): Recalculation {
  const calculator = new Calculator(workbook, { now });
  const changed: NewResult[] = [];
  let hasKept = false;
  for (const sheet of workbook.sheets) {
    for (const address of sheet.formulaCells()) {
      const stored = storedValue(sheet, address);
      if (onlyMissing && stored !== null) continue;
      const value = resultOf(calculator, sheet, address);
      if (value === KEPT) hasKept = true;
      else if (!isSame(value, stored)) changed.push({ sheet, address, value });
    }
  }
  for (const { sheet, address, value } of changed) sheet.setResult(address, value);
  return { changed, hasKept };
}
