import { elements, first, localName, textOf, walk, type XmlElement } from '../../xml';
import { isNameOf } from '../calculation/sheet-names';
import type { Sheet } from '../sheet';
import type { IsHere } from './shift';

/** The elements that hold formulas: of cells, of conditional formats, of the limits of what may be entered. */
const FORMULA_NODES = new Set(['f', 'formula', 'formula1', 'formula2']);

/** Gives the new text of a formula; `isHere` says what points at the edited sheet, `node` where the formula stands. */
export type FormulaChange = (formula: string, isHere: IsHere, node: XmlElement) => string;

function rewrite(node: XmlElement, isHere: IsHere, change: FormulaChange): boolean {
  // In extensions a "formula1" holds an "f" with the text.
  const hasOnlyText = node.children.every((child) => typeof child === 'string');
  const formula = hasOnlyText ? textOf(node) : '';
  const changed = formula && change(formula, isHere, node);
  if (changed === formula) return false;
  node.children = [changed];
  return true;
}

/** Puts every formula and defined name of the workbook through `change`. */
export function rewriteFormulas(edited: Sheet, change: FormulaChange): void {
  const { workbook } = edited;
  const isNamed: IsHere = (name) => isNameOf(name, edited);
  const isNamedOrOwn: IsHere = (name) => name === null || isNameOf(name, edited);
  for (const sheet of workbook.sheets) {
    const isHere = sheet === edited ? isNamedOrOwn : isNamed;
    walk(sheet.root, (node) => {
      if (FORMULA_NODES.has(localName(node)) && rewrite(node, isHere, change)) sheet.markChanged();
    });
  }
  for (const name of elements(first(workbook.root, 'definedNames'), 'definedName')) {
    if (rewrite(name, isNamed, change)) workbook.archive.markChanged(workbook.partName);
  }
}
