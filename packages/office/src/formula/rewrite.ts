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

/** That many rows and columns away, maybe outside the sheet; what is fixed by "$" stays. */
export function movedReference(reference: CellReference, rows: number, columns: number): CellReference {
  const move = (corner: Corner): Corner => ({
    ...corner,
    row: movedPart(corner.row, corner.isRowFixed, rows),
    column: movedPart(corner.column, corner.isColumnFixed, columns),
  });
  return { ...reference, from: move(reference.from), to: reference.to && move(reference.to) };
}

const isOutside = (value: number | null, max: number) => value !== null && (value < 1 || value > max);

/** The formula as it reads that many rows and columns away. */
export function moveFormula(formula: string, rows: number, columns: number): string {
  return mapReferences(formula, (reference) => {
    const moved = movedReference(reference, rows, columns);
    const isLost = [moved.from, moved.to].some(
      (corner) => corner && (isOutside(corner.row, MAX_ROW) || isOutside(corner.column, MAX_COLUMN)),
    );
    return isLost ? null : moved;
  });
}

/** The formula of a cell that shares the one of a master cell, which is given by its A1 name. */
export function sharedFormula(text: string, master: string, address: CellAddress): string {
  const origin = parseCell(master) ?? address;
  return moveFormula(text, address.row - origin.row, address.column - origin.column);
}
