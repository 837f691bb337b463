/*
 * Copies or moves a block of cells within a workbook. `pasteCells` works out the target, makes its
 * refusals, and only then starts to write: it takes a snapshot of the source, clears what a move
 * leaves behind, fills the target from the snapshot and adds the merges. A move needs source and
 * target on one sheet and ends with `followCut`, which redirects formulas to the new place; a copy
 * shifts the references inside its own formulas instead. `isMove` decides between the two, so a
 * cut of values or formats alone counts as a copy.
 */
import { type CellAddress, type CellRange, MAX_COLUMN, MAX_ROW, rangeContains } from '@qor/core/cells';
import type { PasteMode } from '@qor/core/editing';
import { FormulaError } from '../../formula/formula-error';
import type { CellReference, Corner } from '../../formula/references';
import { moveFormula } from '../../formula/rewrite';
import { localName, textOf } from '../../xml';
import type { CellContent } from '../cell-content';
import { isPlain } from '../cell-formulas';
import type { SheetEditor } from '../edit';
import { unescaped } from '../escapes';
import { cellsOf, isInside, overlaps, sizeOf } from '../ranges';
import type { Sheet } from '../sheet';
import { rewriteFormulas } from './formula-texts';
import { assertSize, holdsHeading, isCovered, readRange, touchesTable } from './places';
import { refuse } from './refusal';
import { changeReferences } from './shift';

/** Lets every formula that looks at cells within `area` look at them where they were put. */
function followCut(sheet: Sheet, area: CellRange, target: CellRange): void {
  const rows = target.from.row - area.from.row;
  const columns = target.from.column - area.from.column;

  function moved(corner: Corner): Corner | null {
    const { row, column } = corner;
    if (row === null || column === null || !rangeContains(area, { row, column })) return null;
    return { ...corner, row: row + rows, column: column + columns };
  }

  function follow(reference: CellReference): CellReference {
    const from = moved(reference.from);
    const to = reference.to && moved(reference.to);
    // A range follows only if both its corners moved, for otherwise it would take in cells that
    // were never part of it.
    return from && (to || !reference.to) ? { ...reference, from, to } : reference;
  }

  rewriteFormulas(sheet, (formula, isHere) =>
    changeReferences(formula, (reference) => (isHere(reference.sheet) ? follow(reference) : reference)),
  );
}

export interface CellsPaste {
  sourceSheet: string;
  source: string;
  /** What was chosen: the first cell to write to, or a range to fill. */
  range: string;
  mode?: PasteMode;
  isCut?: boolean;
}

interface CopiedCell {
  format: number;
  content: CellContent;
  /** Null also for array formulas, which are copied as their results. */
  formula: string | null;
}

interface Target {
  target: CellRange;
  /** One cell goes into a merged range that was chosen whole. */
  isOneMerge: boolean;
}

/** What is cut moves only as a whole; its values or its look alone are copied. */
export function isMove({ mode = 'all', isCut = false }: CellsPaste): boolean {
  return isCut && mode === 'all';
}

/** Where the copies go: over the whole chosen range when it is a multiple of the source, else once. */
function pasteTarget(sheet: Sheet, area: CellRange, wanted: CellRange, moves: boolean): Target {
  const source = sizeOf(area);
  const chosen = sizeOf(wanted);
  // Without this case the next test would take a single cell as filling the whole range, since
  // every size is a multiple of one.
  const isOneMerge =
    !moves &&
    source.rows * source.columns === 1 &&
    chosen.rows * chosen.columns > 1 &&
    isInside(wanted, sheet.range(wanted.from));
  const isFilled =
    !moves && !isOneMerge && chosen.rows % source.rows === 0 && chosen.columns % source.columns === 0;
  // A1:B1 onto C5:F5 fills all four columns; onto C5:E5 it is written once, to C5:D5.
  const { rows, columns } = isFilled ? chosen : source;
  const { from } = wanted;
  const target = { from, to: { row: from.row + rows - 1, column: from.column + columns - 1 } };
  if (target.to.row > MAX_ROW || target.to.column > MAX_COLUMN) refuse('rows');
  assertSize(target);
  return { target, isOneMerge };
}

function copyCell(sheet: Sheet, address: CellAddress): CopiedCell {
  const content = sheet.content(address);
  const formula = content.children.find((child) => localName(child) === 'f' && isPlain(child));
  return { format: sheet.styleIndex(address), content, formula: textOf(formula) || null };
}

/**
 * A formula that cannot be read is pasted unchanged.
 */
function movedFormula(formula: string, rows: number, columns: number): string {
  try {
    return moveFormula(formula, rows, columns);
  } catch (error) {
    if (error instanceof FormulaError) return formula;
    throw error;
  }
}

/** Writes what a copied cell holds without its formula: the result that it had. */
function putResult(sheet: Sheet, address: CellAddress, { type, children }: CellContent): void {
  // The formula is dropped and its result kept; a text result goes in as a run, the others keep
  // their type.
  const values = children.filter((child) => localName(child) !== 'f');
  if (type === 'str')
    sheet.setRuns(address, [{ text: unescaped(values.map(textOf).join('')), properties: null }]);
  else sheet.putContent(address, { type, children: values });
}

function emptyCells(sheet: Sheet, area: CellRange, merges: readonly CellRange[]): void {
  for (const address of cellsOf(area)) {
    if (sheet.hasContent(address)) sheet.setRuns(address, []);
    if (sheet.styleIndex(address) !== 0) sheet.setStyle(address, 0);
  }
  sheet.removeMerges(merges);
}

const movedRange = ({ from, to }: CellRange, rows: number, columns: number): CellRange => ({
  from: { row: from.row + rows, column: from.column + columns },
  to: { row: to.row + rows, column: to.column + columns },
});

/** The merged ranges of the source, once for every copy. */
function repeatMerges(merges: readonly CellRange[], area: CellRange, target: CellRange): CellRange[] {
  const { rows, columns } = sizeOf(area);
  const repeated: CellRange[] = [];
  // Steps are of the source's size: a 2 by 2 source over 4 by 4 cells gives each merge four times.
  for (let { row } = target.from; row <= target.to.row; row += rows) {
    for (let { column } = target.from; column <= target.to.column; column += columns) {
      for (const merge of merges) {
        repeated.push(movedRange(merge, row - area.from.row, column - area.from.column));
      }
    }
  }
  return repeated;
}

/** Copies or moves cells. Copied formulas look at other cells, and formulas follow the cells that were cut. */
export function pasteCells(editor: SheetEditor, paste: CellsPaste): void {
  const { sheet, workbook } = editor;
  const { mode = 'all' } = paste;
  const moves = isMove(paste);
  const source = workbook.sheet(paste.sourceSheet) ?? refuse('sheet');
  if (moves && source !== sheet) refuse('cutSheet');
  const area = readRange(paste.source);
  const wanted = readRange(paste.range);
  const { target, isOneMerge } = pasteTarget(sheet, area, wanted, moves);

  const copiesMerges = mode === 'all' && !isOneMerge;
  // Only mode `all` brings merges along and replaces those of the target; otherwise the target
  // keeps its own.
  const merges = copiesMerges ? source.merges.filter((merge) => overlaps(merge, area)) : [];
  const covered = copiesMerges ? sheet.merges.filter((merge) => overlaps(merge, target)) : [];
  if (!merges.every((merge) => isInside(merge, area))) refuse('overlap');
  if (!covered.every((merge) => isInside(merge, target))) refuse('overlap');
  // Formats may go over a heading, as they leave its text alone.
  if (mode !== 'formats' && holdsHeading(sheet, target)) refuse('table');
  if (moves && holdsHeading(sheet, area)) refuse('table');
  if (merges.length > 0 && touchesTable(sheet, target.from.row, target.to.row)) refuse('table');

  // `copyCell` reads formula text from the cell itself, which a shared formula keeps only in its
  // first cell.
  editor.unshare();
  // All cells are read before the first write, because the target may overlap the source. They lie
  // row by row, which the index below relies on.
  const copied = Array.from(cellsOf(area), (address) => copyCell(source, address));
  // Emptying comes before filling, or an overlapping move would wipe cells just written.
  if (moves) emptyCells(sheet, area, merges);
  sheet.removeMerges(covered);

  const size = sizeOf(area);
  for (const address of cellsOf(target)) {
    // For E5 in C5:F5 with source A1:B1, `right` is 2 % 2 = 0, so E5 is a copy of A1.
    const down = (address.row - target.from.row) % size.rows;
    const right = (address.column - target.from.column) % size.columns;
    const { format, content, formula } = copied[down * size.columns + right]!;
    if (mode !== 'values') sheet.setStyle(address, format);
    if (mode === 'formats' || isCovered(sheet, address)) continue;
    if (formula === null || mode !== 'all') {
      putResult(sheet, address, content);
    } else if (moves) {
      // With its result, which other programs may have worked out.
      sheet.putContent(address, content);
    } else {
      // The distance runs from the copied cell: B1 to F5 is 4 rows and 4 columns, so A1 becomes E5
      // and $A$1 stays.
      const rows = address.row - area.from.row - down;
      const columns = address.column - area.from.column - right;
      sheet.setFormula(address, movedFormula(formula, rows, columns));
    }
  }
  // The loop above reached only the first cell of the merge.
  if (isOneMerge && mode !== 'values') {
    for (const address of cellsOf(wanted)) sheet.setStyle(address, copied[0]!.format);
  }
  sheet.addMerges(repeatMerges(merges, area, target));
  // Runs after the cells are in place so that their own formulas follow too: a cut of A1:B2 to D5
  // turns =B2 in the moved A1 into =E6.
  if (moves) followCut(sheet, area, target);
  sheet.reset();
  sheet.markChanged();
  editor.forgetCalculationOrder();
}
