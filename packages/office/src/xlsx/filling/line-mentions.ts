import type { CellAddress } from '@qor/core/cells';
import { parseReference } from '../../formula/references';
import { type Token, tokenize } from '../../formula/tokens';
import { elements, type XmlElement } from '../../xml';
import { readableFormula } from '../cell-formulas';
import { formulasAbout, rewriteFormulas } from '../editing/formula-texts';
import { isRunning, referencesOf, soleCell } from '../editing/own-row';
import { changeReferences } from '../editing/shift';
import { formulasInLines, withRanges } from '../editing/shift-sheet';
import type { Sheet } from '../sheet';
import { isOfLine, type ListLines } from './list-lines';

/** The formulas that are written for the lines down to `last`. */
const formulasIn = (sheet: Sheet, lines: ListLines, last: number) =>
  formulasInLines(sheet, lines.row, last, (column) => isOfLine(lines, column));

/**
 * Lets what a form calculates from the first line of a list alone, or from all but an empty one that parts them from the
 * total, take in the lines that it has drawn below, down to `last`.
 */
export function takeInLines(sheet: Sheet, lines: ListLines, last: number): void {
  const { row } = lines;
  const inside = formulasIn(sheet, lines, last);
  rewriteFormulas(sheet, (formula, isHere, node) => {
    const isInLine = inside.has(node);
    return changeReferences(withRanges(formula, row, isHere, isInLine), (reference) => {
      const { sheet: name, from, to } = reference;
      const isDown = (to?.row ?? 0) > row || (from.column !== null && from.column === to?.column);
      const isShort = from.row === row && to?.row && to.row >= row && to.row < last && isDown;
      const isOfList = isHere(name) && (from.column === null || isOfLine(lines, from.column));
      return isShort && isOfList && (to.isRowFixed || !isInLine)
        ? { ...reference, to: { ...to, row: last } }
        : reference;
    });
  });
}

/** A row elsewhere that shows a line of a list by reference, as the second copy of a receipt does. */
interface LineCopy {
  sheet: Sheet;
  /** The row of the line. */
  line: number;
  formulas: XmlElement[];
  /** How many of them show what a field fills. */
  fields: number;
}

/** One cell that looks at a field of a line may just mention it; two or more in a row repeat the line. */
function lineCopies(sheet: Sheet, lines: ListLines): LineCopy[] {
  const isInLines = ({ row, column }: CellAddress) =>
    row >= lines.row && row <= lines.row + lines.count && isOfLine(lines, column);
  const copies = new Map<string, LineCopy>();
  for (const { sheet: other, address, formula, isHere } of formulasAbout(sheet)) {
    const shown = soleCell(formula);
    if (!shown || !isHere(shown.sheet) || (other === sheet && isInLines(address))) continue;
    const cell = { row: shown.from.row ?? 0, column: shown.from.column ?? 0 };
    if (!isInLines(cell)) continue;
    const key = `${address.row}:${cell.row}!${other.name}`;
    const copy = copies.get(key) ?? { sheet: other, line: cell.row, formulas: [], fields: 0 };
    copies.set(key, copy);
    copy.formulas.push(...elements(other.cell(address), 'f'));
    if (lines.columns.has(cell.column)) copy.fields += 1;
  }
  return [...copies.values()].filter(({ fields }) => fields >= Math.min(lines.columns.size, 2));
}

/**
 * What looks at the last drawn line of a cash book, such as its closing balance, looks at the last line of all once rows
 * were added below.
 */
export function followLastLine(sheet: Sheet, lines: ListLines, drawn: number): void {
  const last = lines.row + lines.count;
  const formulas = sheet
    .cellsIn(drawn)
    .filter((address) => isOfLine(lines, address.column) && sheet.hasFormula(address));
  if (!formulas.some((address) => isRunning(readableFormula(sheet, address) ?? '', address))) return;
  const calculated = new Set(formulas.map(({ column }) => column));
  const copied = lineCopies(sheet, lines).flatMap((copy) => copy.formulas);
  const still = new Set([...copied, ...formulasIn(sheet, lines, last)]);
  rewriteFormulas(sheet, (formula, isHere, node) => {
    if (still.has(node)) return formula;
    return changeReferences(formula, (reference) => {
      const { sheet: name, from, to } = reference;
      const isClosing = to === null && from.row === drawn && calculated.has(from.column ?? 0) && isHere(name);
      return isClosing ? { ...reference, from: { ...from, row: last } } : reference;
    });
  });
}

/** Names, signs and brackets: =B5+B9-C2, =SUM(B5,B9). */
const PLAIN_SUM = /^(?:SUM\(|[-+(),:\s]|(?:'[^']+'|[\p{L}\p{N}_.]+)!|\$?[A-Z]{1,3}\$?\d+)+$/iu;

/** F7, F7*10%, ROUND(F7*E9,0): what is calculated from one amount, whether that is one line or all of them. */
const OF_AMOUNT = /^(?:ROUND\()?\$?[A-Z]{1,3}\$?\d+(?:[*/][^(]*)?$/i;

/**
 * The formulas right under the only drawn line of a list that stand in the column of the amount at which they look: "Cộng"
 * =F7, "Thuế" =F7*10%. A row that also shows a text of the line is a copy of it.
 */
function totalsUnder(sheet: Sheet, { row }: ListLines, texts: ReadonlySet<number>): Set<XmlElement> {
  const totals = new Set<XmlElement>();
  const cellsIn = (under: number) => sheet.cellsIn(under).filter((address) => sheet.hasContent(address));
  for (let under = row + 1, cells = cellsIn(under); cells.length > 0; under += 1, cells = cellsIn(under)) {
    const found = cells.map((address) => {
      const formula = readableFormula(sheet, address) ?? '';
      const [amount] = referencesOf(formula) ?? [];
      const column = amount?.sheet === null && amount.from.row === row ? amount.from.column : null;
      return { address, column, isTotal: column === address.column && OF_AMOUNT.test(formula) };
    });
    if (found.some(({ column }) => texts.has(column ?? 0))) continue;
    for (const { address, isTotal } of found)
      if (isTotal) for (const formula of elements(sheet.cell(address), 'f')) totals.add(formula);
  }
  return totals;
}

/**
 * Makes of a sum that names the only drawn line of a list, as =C5+C9 does, one that takes in further lines: =SUM(C5)+C9.
 * One over several of its cells, =C5+D5, is about that line alone, as are those on other sheets, and the balance of a cash
 * book, which stands in each line, is no part of a sum. `texts` are the columns in which no amounts were typed.
 */
export function sumLine(sheet: Sheet, lines: ListLines, texts: ReadonlySet<number>): void {
  const { row } = lines;
  const inside = formulasIn(sheet, lines, row);
  const totals = totalsUnder(sheet, lines, texts);
  const looksAtLine = ({ kind, text }: Token) =>
    kind === 'range' && parseReference(text).sheet === null && parseReference(text).from.row === row;
  const isSummed = ({ text }: Token) => {
    const { from, to } = parseReference(text);
    const address = { row, column: from.column ?? 0 };
    const isBalance = isRunning(readableFormula(sheet, address) ?? '', address);
    return !to && isOfLine(lines, address.column) && !isBalance;
  };
  rewriteFormulas(sheet, (formula, isHere, node) => {
    const isSum = isHere(null) && /[-+,]/.test(formula) && PLAIN_SUM.test(formula);
    if (!(isSum || totals.has(node)) || inside.has(node)) return formula;
    const tokens = tokenize(formula);
    const [cell, ...others] = tokens.filter(looksAtLine);
    if (!cell || others.length > 0 || !isSummed(cell)) return formula;
    return tokens.map((token) => (token === cell ? `SUM(${token.text})` : token.text)).join('');
  });
}

/** The lines that a formula adds up one by one, as Nhập!B5+Nhập!B6 and B5,B6,B7 do. */
interface Addends {
  text: string;
  /** What stands before the number of each row: "Nhập!B". */
  name: string;
  sign: string;
  rows: number[];
  /** Down to which none is left out. */
  last: number;
}

/** Puts another text in place of the sums in a formula that begin with a row. */
function replaceAddends(formula: string, row: number, replace: (addends: Addends) => string): string {
  const sum = new RegExp(
    String.raw`(?<![\w$.:!'*/^-]\s*)((?:(?:'(?:[^']|'')+'|[\p{L}\p{N}_.]+)!)?\$?[A-Z]{1,3}\$?)${row}` +
      String.raw`\s*([+,])\s*\1\d+(?:\s*\2\s*\1\d+)*(?!\s*[\d*/^%:])`,
    'gu',
  );
  return formula.replace(sum, (text: string, name: string, sign: string) => {
    const rows = text.replaceAll(name, '').split(sign).map(Number);
    const gap = rows.findIndex((line, index) => line !== row + index);
    return replace({ text, name, sign, rows, last: row + (gap < 0 ? rows.length : gap) - 1 });
  });
}

/**
 * Makes of a total that names each drawn line, as =C5+C6+C7 and =SUM(C5,C6,C7) do, one over their range, which takes in
 * further lines. Where all rows are `lines`, it may leave out the steps between them: =C5+C7.
 */
export function joinAddends(sheet: Sheet, lines: ListLines, drawn: number, hasSteps = false): void {
  const inside = formulasIn(sheet, lines, drawn);
  rewriteFormulas(sheet, (formula, isHere, node) => {
    if (inside.has(node)) return formula;
    return replaceAddends(formula, lines.row, ({ text, name, sign, rows, last }) => {
      const first = name + lines.row;
      if ((last < drawn && !hasSteps) || !isHere(parseReference(first).sheet)) return text;
      const range = `${first}:${name.replace(/^.*!/, '')}${drawn}`;
      const others = rows.filter((row) => row > drawn).map((row) => sign + name + row);
      return [sign === '+' ? `SUM(${range})` : range, ...others].join('');
    });
  });
}
