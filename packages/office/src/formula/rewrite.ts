import { type CellAddress, MAX_COLUMN, MAX_ROW, parseCell } from '@qor/core/cells';
import { type CellReference, type Corner, parseReference, referenceText } from './references';
import { tokenize } from './tokens';

/**
 * The formula with every reference replaced by what `change` gives for it, null standing for a lost one.
 * References into other workbooks, texts and names stay as they are.
 */
export function mapReferences(
  formula: string,
  change: (reference: CellReference) => CellReference | null,
): string {
  return tokenize(formula)
    .map(({ kind, text }) => {
      if (kind !== 'range' || text.includes('[')) return text;
      const changed = change(parseReference(text));
      return changed ? referenceText(changed) : '#REF!';
    })
    .join('');
}

function movedPart(value: number | null, isFixed: boolean, distance: number): number | null {
  return value === null || isFixed ? value : value + distance;
}

const isOutside = (value: number | null, max: number) => value !== null && (value < 1 || value > max);

function movedCorner(corner: Corner, rows: number, columns: number): Corner | null {
  const row = movedPart(corner.row, corner.isRowFixed, rows);
  const column = movedPart(corner.column, corner.isColumnFixed, columns);
  return isOutside(row, MAX_ROW) || isOutside(column, MAX_COLUMN) ? null : { ...corner, row, column };
}

/** The formula as it reads that many rows and columns away; what is fixed by "$" stays. */
export function moveFormula(formula: string, rows: number, columns: number): string {
  return mapReferences(formula, (reference) => {
    const from = movedCorner(reference.from, rows, columns);
    const to = reference.to && movedCorner(reference.to, rows, columns);
    return from && (to || !reference.to) ? { ...reference, from, to } : null;
  });
}

/** The formula of a cell that shares the one of a master cell, which is given by its A1 name. */
export function sharedFormula(text: string, master: string, address: CellAddress): string {
  const origin = parseCell(master) ?? address;
  return moveFormula(text, address.row - origin.row, address.column - origin.column);
}
