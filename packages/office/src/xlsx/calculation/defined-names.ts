import { FormulaError } from '../../formula/formula-error';
import { type FormulaNode, parseFormula } from '../../formula/parse';
import { elements, first, textOf } from '../../xml';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

const IN_OTHER_WORKBOOK = /[[\]]/;

/** The names that stand for a formula in the whole workbook. */
export class DefinedNames {
  /** By the name in capitals. */
  readonly #formulas = new Map<string, string>();
  /** What names mean in one sheet alone, by the index of that sheet and the name. */
  readonly #local = new Map<string, string>();
  readonly #trees = new Map<string, FormulaNode>();

  constructor(workbook: Workbook) {
    for (const entry of elements(first(workbook.root, 'definedNames'), 'definedName')) {
      const name = entry.attributes.name?.toUpperCase();
      const { localSheetId } = entry.attributes;
      if (name === undefined) continue;
      if (localSheetId == null) this.#formulas.set(name, textOf(entry));
      else this.#local.set(`${localSheetId}!${name}`, textOf(entry));
    }
    for (const truth of ['TRUE', 'FALSE']) this.#formulas.set(truth, `${truth}()`);
  }

  has(name: string): boolean {
    return this.#formulas.has(name.toUpperCase());
  }

  /** The formula behind a name, as one sheet knows it. */
  textOf(name: string, sheet: Sheet): string | undefined {
    const key = name.toUpperCase();
    return this.#local.get(`${sheet.index}!${key}`) ?? this.#formulas.get(key);
  }

  /** What a name stands for in the formulas of a sheet; null for a name that the workbook does not define. */
  tree(name: string, sheet: Sheet): FormulaNode | null {
    const key = name.toUpperCase();
    const known = this.#trees.get(key);
    const formula = this.#formulas.get(key);
    if (this.#local.has(`${sheet.index}!${key}`)) throw new FormulaError('name');
    if (formula === undefined) return null;
    if (IN_OTHER_WORKBOOK.test(formula)) throw new FormulaError('other workbook');
    const tree = known ?? parseFormula(formula);
    this.#trees.set(key, tree);
    return tree;
  }
}
