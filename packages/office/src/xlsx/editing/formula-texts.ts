import type { CellAddress } from '@qor/core/cells';
import { elements, first, localName, textOf, walk, type XmlElement } from '../../xml';
import { isNameOf } from '../calculation/sheet-names';
import { readableFormula } from '../cell-formulas';
import { chartParts } from '../charts';
import type { Sheet } from '../sheet';
import { changeReferences, type IsHere } from './shift';

/** The elements that hold formulas: of cells, of conditional formats, of the limits of what may be entered. */
const FORMULA_NODES = new Set(['f', 'formula', 'formula1', 'formula2']);
/** What holds the points of a chart, not the name of a series or a title. */
const CHART_POINTS = new Set(['cat', 'val', 'xVal', 'yVal', 'bubbleSize']);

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

/** Makes a reference to one cell a range of one, for the points of a chart may become more. */
function asPoints(node: XmlElement): void {
  walk(node, (child) => {
    if (localName(child) !== 'f') return;
    const range = changeReferences(textOf(child), (reference) => ({
      ...reference,
      to: reference.to ?? reference.from,
    }));
    child.children = [range];
  });
}

/** Says of the references in formulas on a sheet whether they point at the edited one. */
function pointerTo(edited: Sheet, sheet: Sheet): IsHere {
  return (name) => (name === null ? sheet === edited : isNameOf(name, edited));
}

/** Whether a formula on a sheet may look at the edited one; elsewhere it must name it. */
const mayLookAt = (edited: Sheet, sheet: Sheet, formula: string) => sheet === edited || formula.includes('!');

interface FormulaCell {
  sheet: Sheet;
  address: CellAddress;
  formula: string;
  isHere: IsHere;
}

/** The cells of the workbook whose formulas may look at a sheet. */
export function* formulasAbout(edited: Sheet): Generator<FormulaCell> {
  for (const sheet of edited.workbook.sheets) {
    const isHere = pointerTo(edited, sheet);
    for (const address of sheet.formulaCells()) {
      const formula = readableFormula(sheet, address) ?? '';
      if (mayLookAt(edited, sheet, formula)) yield { sheet, address, formula, isHere };
    }
  }
}

/** Puts every formula, every defined name and what the charts of the workbook draw through `change`. */
export function rewriteFormulas(edited: Sheet, change: FormulaChange): void {
  const { workbook } = edited;
  for (const sheet of workbook.sheets) {
    const isHere = pointerTo(edited, sheet);
    walk(sheet.root, (node) => {
      const isFormula = FORMULA_NODES.has(localName(node)) && mayLookAt(edited, sheet, textOf(node));
      if (isFormula && rewrite(node, isHere, change)) sheet.markChanged();
    });
  }
  const isNamed: IsHere = (name) => isNameOf(name, edited);
  for (const name of elements(first(workbook.root, 'definedNames'), 'definedName')) {
    if (rewrite(name, isNamed, change)) workbook.archive.markChanged(workbook.partName);
  }
  for (const part of chartParts(workbook)) {
    walk(workbook.archive.xml(part)!, (node) => {
      if (CHART_POINTS.has(localName(node))) asPoints(node);
      if (localName(node) === 'f' && rewrite(node, isNamed, change)) workbook.archive.markChanged(part);
    });
  }
}
