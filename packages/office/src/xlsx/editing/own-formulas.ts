import { MAX_XML_BYTES, tooLarge } from '../../archive';
import { FormulaError } from '../../formula/formula-error';
import { first, type XmlElement } from '../../xml';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

interface SharingCell {
  cell: XmlElement;
  formula: XmlElement;
  text: string;
}

function sharingCells(sheet: Sheet): SharingCell[] {
  const found: SharingCell[] = [];
  let characters = 0;
  for (const [address, cell] of sheet.cells()) {
    const formula = first(cell, 'f');
    if (formula?.attributes.t !== 'shared') continue;
    try {
      const text = sheet.formula(address) ?? '';
      // The sheet could not be saved with more, and a long formula that all cells share would fill the memory first.
      characters += text.length;
      if (characters > MAX_XML_BYTES) throw tooLarge();
      found.push({ cell, formula, text });
    } catch (error) {
      // Nobody can say what the cell would have for a text of its own, so it goes on sharing.
      if (!(error instanceof FormulaError)) throw error;
    }
  }
  return found;
}

/**
 * Gives every cell that shares a formula with others a text of its own. A shared one means something else in each
 * cell, and would change its meaning where cells move or its first cell is overwritten.
 */
export function ownFormulas(workbook: Workbook): void {
  for (const sheet of workbook.sheets) {
    const sharing = sharingCells(sheet);
    if (sharing.length === 0) continue;
    for (const { cell, formula, text } of sharing) {
      const { t, si, ref, ...others } = formula.attributes;
      formula.attributes = others;
      formula.children = [text];
      // Its first cell is missing in the file: what is left is the result.
      if (text === '') cell.children = cell.children.filter((child) => child !== formula);
    }
    sheet.reset();
    sheet.markChanged();
  }
}
