import { type CellAddress, MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import { cellNumber, readFigure } from '@qor/core/typed-numbers';
import { masked, showsDay } from '../../formula/format-code';
import { isAccepted, storedFormula } from '../../formula/typed';
import { checkFormula } from '../calculation/check';
import { TEXT_TYPES } from '../cell-content';
import type { SheetEditor } from '../edit';
import type { Sheet } from '../sheet';
import { momentIn } from '../typed-moments';
import { isCovered, readCell } from './places';
import { refuse } from './refusal';

export interface CellEntry {
  cell: string;
  value: string;
}

export interface TextsPaste {
  /** Where the first text goes. */
  cell: string;
  rows: readonly (readonly string[])[];
}

function enterFormula(editor: SheetEditor, address: CellAddress, typed: string): void {
  const formula = storedFormula(typed.replaceAll('\r', '').replaceAll('\n', ' '));
  const problem = checkFormula(formula, editor.workbook, editor.names);
  if (problem) refuse(`formula_${problem}`);
  if (!isAccepted(formula)) refuse('formula_syntax');
  editor.unshare();
  editor.sheet.setFormula(address, formula);
}

function enterText({ sheet, formats }: SheetEditor, address: CellAddress, value: string): void {
  const [first] = sheet.runs(address);
  const text = value.startsWith("'") ? value.slice(1) : value;
  sheet.setRuns(address, [{ text, properties: first?.properties ?? null }]);
  if (!text.includes('\n')) return;
  const format = sheet.styleIndex(address);
  sheet.setStyle(
    address,
    formats.change(format, 'wrap', (styles) => styles.withWrap(format)),
  );
}

/**
 * A date, a time or a truth value is shown as what would be a text in any other cell. Typed over it, this stands for the
 * value itself, and in a cell for days or times also for another one.
 */
function enterShown({ sheet }: SheetEditor, address: CellAddress, text: string): boolean {
  const { workbook } = sheet;
  const isText = TEXT_TYPES.includes(sheet.cell(address)?.attributes.t ?? '');
  const isValue = !isText && !sheet.hasFormula(address) && sheet.hasContent(address);
  if (isValue && sheet.rawText(address) === text) return true;
  const format = sheet.styleIndex(address);
  const moment = momentIn(workbook, format, text);
  const isDay = showsDay(workbook.styles.formatCode(format));
  if (moment === null || !(moment.isShown || isDay === moment.value >= 1)) return false;
  sheet.setNumber(address, moment.value);
  return true;
}

function rateIn(sheet: Sheet, address: CellAddress, text: string): number | null {
  const figure = readFigure(text);
  const code = sheet.workbook.styles.formatCode(sheet.styleIndex(address));
  return figure?.isRate && masked(code).includes('%') ? figure.value : null;
}

/** Enters what was typed into a cell: a formula after "=", a number or a text. */
function enter(editor: SheetEditor, place: CellAddress, value: string): void {
  const { sheet } = editor;
  const address = sheet.anchor(place);
  if (sheet.isTableHeader(address)) refuse('table');
  const text = value.trim();
  if (text.startsWith('=') && text.length > 1) {
    enterFormula(editor, address, text.slice(1));
    return;
  }
  if (sheet.hasFormula(address)) editor.unshare();
  const number = cellNumber(text) ?? rateIn(sheet, address, text);
  // A date may be shown by its year alone.
  const isShown = number === null || sheet.workbook.styles.isDate(sheet.styleIndex(address));
  if (isShown && enterShown(editor, address, text)) return;
  if (number === null) enterText(editor, address, value);
  else sheet.setNumber(address, number);
}

export function setCell(editor: SheetEditor, { cell, value }: CellEntry): void {
  enter(editor, readCell(cell), value);
  editor.forgetCalculationOrder();
}

/** Enters a block of texts as if each had been typed. Cells that a merged range covers are passed over. */
export function pasteTexts(editor: SheetEditor, { cell, rows }: TextsPaste): void {
  const { sheet } = editor;
  const start = readCell(cell);
  for (const [down, texts] of rows.entries()) {
    for (const [right, text] of texts.entries()) {
      const address = { row: start.row + down, column: start.column + right };
      if (address.row > MAX_ROW || address.column > MAX_COLUMN) refuse('range');
      if (!isCovered(sheet, address)) enter(editor, address, text);
    }
  }
  editor.forgetCalculationOrder();
}
