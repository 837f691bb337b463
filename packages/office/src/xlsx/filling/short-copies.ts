import { type CellAddress, cellName } from '@qor/core/cells';
import type { CellReference } from '../../formula/references';
import { CellError } from '../../formula/values';
import { sheetNamed } from '../calculation/sheet-names';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import { referencesOf, soleCell } from '../editing/own-row';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';
import type { FieldTarget } from './target';

/*
 * A pay sheet that was drawn for five people pays five of seven. Which rows repeat the lines of a list is told by their
 * references, or else by what they show once everything is worked out, for there is no end to the formulas that do so. Rows
 * with captions of their own, such as "Chủ trì" and "Rẻ nhất", only name a line each.
 */

/** A value that was written into a list; `offset` counts its lines. */
interface ListItem extends FieldTarget {
  offset: number;
}

interface Line {
  row: number;
  /** What was written into it, by column. */
  values: Map<number, string>;
}

interface FilledList {
  sheet: Sheet;
  lines: Line[];
  /** Those that a text can be about: the ones with words, unless there are none. */
  told: ReadonlySet<Line>;
  /** Whether its lines have words; otherwise any figure may tell which one is meant. */
  isNamed: boolean;
}

/** Through more cells than this nobody follows a formula to a list. */
const MAX_PASSED = 50;
/** A text that more lines have, such as a unit, tells none of them. */
const MOST_ALIKE = 50;

/** What a cell says, whether as a number or as a text, and behind a dash or not. Nothing stands for 0 too. */
function wordsIn(sheet: Sheet, address: CellAddress): string {
  const value = storedValue(sheet, address);
  if (!value || value instanceof CellError) return '';
  return String(value)
    .normalize('NFC')
    .toLowerCase()
    .replace(/^[^\p{L}\d]+|[^\p{L}\d]+$/gu, '');
}

/** "X" and 5 may stand anywhere. */
const isTelling = (words: string) => /\p{L}{2}/u.test(words);
const isPhrase = (words: string) => isTelling(words) && words.includes(' ');

/** "Ông Nguyễn Văn An" shows "Nguyễn Văn An", but "Cát tường" no "Cát". */
const shows = (shown: string, words: string) => shown === words || (shown.includes(words) && isPhrase(words));

/** Where codes were typed, a formula often finds whom each of them means, and copies show that name alone. */
function addLookedUpNames(sheet: Sheet, lines: readonly Line[]): void {
  for (const column of sheet.rows.get(lines[0]!.row)?.cells.keys() ?? []) {
    const names = lines.map(({ row }) =>
      sheet.hasFormula({ row, column }) ? wordsIn(sheet, { row, column }) : '',
    );
    if (!names.every(isTelling) || new Set(names).size < names.length) continue;
    for (const [index, { values }] of lines.entries()) values.set(column, names[index]!);
  }
}

function listsOf(items: readonly ListItem[]): FilledList[] {
  const lists = new Map<string, { sheet: Sheet; lines: Map<number, Line> }>();
  for (const { sheet, address, offset } of items) {
    const words = wordsIn(sheet, address);
    if (!words) continue;
    const { row, column } = address;
    const key = `${row - offset}!${sheet.name}`;
    const list = lists.get(key) ?? { sheet, lines: new Map<number, Line>() };
    lists.set(key, list);
    const line = list.lines.get(row) ?? { row, values: new Map<number, string>() };
    list.lines.set(row, line);
    line.values.set(column, words);
  }
  return Array.from(lists.values(), ({ sheet, lines }) => {
    const all = [...lines.values()].sort((a, b) => a.row - b.row);
    addLookedUpNames(sheet, all);
    const named = all.filter(({ values }) => [...values.values()].some(isTelling));
    const isNamed = named.length > 0;
    return { sheet, lines: all, told: new Set(isNamed ? named : all), isNamed };
  });
}

const isInLines = ({ lines }: FilledList, row: number) => row >= lines[0]!.row && row <= lines.at(-1)!.row;

/** Whether a formula may get what it shows from a list: not where it only names other cells that were typed into. */
function looksAtList(
  list: FilledList,
  sheet: Sheet,
  address: CellAddress,
  passed = new Set<string>(),
): boolean {
  passed.add(`${sheet.index}!${cellName(address)}`);
  const references = referencesOf(readableFormula(sheet, address) ?? '') ?? [];
  const leadsThere = ({ sheet: name, from, to }: CellReference) => {
    const other = name === null ? sheet : sheetNamed(list.sheet.workbook, name);
    if (to !== null || !other || passed.size > MAX_PASSED) return true;
    const cell = { row: from.row ?? 0, column: from.column ?? 0 };
    if (other === list.sheet && isInLines(list, cell.row)) return true;
    const isPassed = passed.has(`${other.index}!${cellName(cell)}`);
    return !isPassed && other.hasFormula(cell) && looksAtList(list, other, cell, passed);
  };
  return references.length === 0 || references.some(leadsThere);
}

const rowOf = (sheet: Sheet, row: number) =>
  sheet
    .cellsIn(row)
    .map((cell) => wordsIn(sheet, cell))
    .filter(Boolean);

/** Finds the lines of a list that a text is about. */
function lineFinder({ lines, isNamed }: FilledList): (words: string) => readonly Line[] {
  const known = new Map<string, Line[]>();
  for (const line of lines) {
    for (const words of new Set(line.values.values()))
      if (!isNamed || isTelling(words)) known.set(words, [...(known.get(words) ?? []), line]);
  }
  const phrases = [...known].filter(([words]) => isPhrase(words));
  return (words) => {
    let found = known.get(words);
    if (!found && isPhrase(words)) {
      found = phrases.flatMap(([phrase, own]) => (words.includes(phrase) ? own : []));
      known.set(words, found);
    }
    return found ?? [];
  };
}

/** Finds the line of a list that a formula shows by reference, which is certain also for codes and figures. */
function sourceFinder(list: FilledList): (sheet: Sheet, address: CellAddress) => Line | undefined {
  const lineAt = new Map(list.lines.map((line) => [line.row, line]));
  return (sheet, address) => {
    const shown = soleCell(readableFormula(sheet, address) ?? '');
    if (!shown) return undefined;
    const source = shown.sheet === null ? sheet : sheetNamed(list.sheet.workbook, shown.sheet);
    const line = source === list.sheet ? lineAt.get(shown.from.row ?? 0) : undefined;
    return line?.values.has(shown.from.column ?? 0) ? line : undefined;
  };
}

/** Finds what is written before the cell that shows a line, or in it, before a colon and what it shows. */
function captionFinder(sheet: Sheet): (address: CellAddress, line: Line) => string {
  const firstWords = new Map<number, CellAddress | undefined>();
  return (address, { values }) => {
    const { row, column } = address;
    const isWritten = (cell: CellAddress) => !sheet.hasFormula(cell) && isTelling(wordsIn(sheet, cell));
    if (!firstWords.has(row)) firstWords.set(row, sheet.cellsIn(row).find(isWritten));
    const first = firstWords.get(row);
    if (first && first.column < column) return wordsIn(sheet, first);
    const text = wordsIn(sheet, address);
    const start = text.indexOf([...values.values()].find((words) => shows(text, words)) ?? text);
    const [, inside = ''] = /^([^:]*):/.exec(text.slice(0, start)) ?? [];
    return isTelling(inside) ? inside : '';
  };
}

/** The formulas that show lines of a list behind one caption, or below one heading. */
interface Copy {
  hasCaption: boolean;
  /** The lines that the cells of each row may mean, and the column of the first. */
  rows: Map<number, { column: number; meant: (readonly Line[])[] }>;
  /** Whether all of them do so by reference. */
  isSure: boolean;
}

function copiesOn(sheet: Sheet, list: FilledList): Copy[] {
  const [linesAbout, lineShownBy, captionOf] = [lineFinder(list), sourceFinder(list), captionFinder(sheet)];
  const copies = new Map<string, Copy>();
  const headings = new Map<string, string>();
  const headingOf = ({ row, column }: CellAddress): string => {
    for (let above = row - 1; above > 0; above -= 1) {
      const cell = sheet.anchor({ row: above, column });
      const known = headings.get(cellName(cell));
      if (known !== undefined) return known;
      const words = sheet.hasFormula(cell) ? '' : wordsIn(sheet, cell);
      if (isTelling(words)) return words;
    }
    return '';
  };
  for (const address of sheet.formulaCells()) {
    if (sheet === list.sheet && isInLines(list, address.row)) continue;
    const line = lineShownBy(sheet, address);
    const found = line ? [line] : linesAbout(wordsIn(sheet, address));
    if (found.length === 0 || !(line || looksAtList(list, sheet, address))) continue;
    const caption = captionOf(address, found[0]!);
    const heading = caption ? '' : headingOf(address);
    headings.set(cellName(address), heading);
    if (found.length > MOST_ALIKE) continue;
    // "Thành viên 2" goes on from "Thành viên 1".
    const key = `${caption}:${heading}`.replace(/\d+/g, '');
    const copy = copies.get(key) ?? { hasCaption: caption !== '', rows: new Map(), isSure: true };
    copies.set(key, copy);
    copy.isSure &&= line !== undefined;
    const row = copy.rows.get(address.row) ?? { column: address.column, meant: [] };
    copy.rows.set(address.row, row);
    row.meant.push(found);
  }
  return [...copies.values()];
}

/**
 * Whether rows repeat the first lines of a list in their order, but not those behind them. Where they show nothing of these
 * that isn't said already, as a summary by departments does, nobody is left out.
 */
function isCutShort(sheet: Sheet, list: FilledList, { hasCaption, rows, isSure }: Copy): boolean {
  const repeated = new Set<Line>();
  const said = new Map<number, Set<string>>();
  let isCopy = false;
  for (const [row, { meant }] of rows) {
    const shown = rowOf(sheet, row);
    const commonOf = new Map(
      meant.flat().map((line) => {
        const isShown = ([, words]: [column: number, words: string]) =>
          shown.some((other) => shows(other, words));
        return [line, [...line.values].filter(isShown)];
      }),
    );
    // Of two lines about the same goods it repeats the one whose amount it has too.
    const sizeOf = (line: Line) => commonOf.get(line)!.length;
    const own = meant.map((lines) =>
      lines.reduce((one, other) => (sizeOf(other) > sizeOf(one) ? other : one)),
    );
    for (const line of own) {
      repeated.add(line);
      for (const [column, words] of commonOf.get(line)!)
        said.set(column, (said.get(column) ?? new Set()).add(words));
    }
    const words = rowOf(list.sheet, own[0]!.row);
    isCopy ||= !hasCaption && shown.filter((text) => words.some((other) => shows(text, other))).length > 1;
  }
  // A name alone may just be mentioned, and the highest and the lowest amount are no copy.
  if (!isCopy && (repeated.size < 2 || !(list.isNamed || isSure))) return false;
  const last = Math.max(...rows.keys());
  const next = { row: last + 1, column: rows.get(last)!.column };
  const hasRoom = sheet.hasFormula(next) && wordsIn(sheet, next) === '' && looksAtList(list, sheet, next);
  const lines = list.lines.filter((line) => isSure || list.told.has(line));
  const isLeftOut = ({ values }: Line) =>
    [...values].some(([column, words]) => said.get(column)?.has(words) === false);
  return (
    !hasRoom &&
    lines.slice(0, repeated.size).every((line) => repeated.has(line)) &&
    lines.slice(repeated.size).some(isLeftOut)
  );
}

/** Whether what is seen repeats lists of which it leaves out the last lines. `items` are those of the lists. */
export function hasShortCopy(workbook: Workbook, items: readonly ListItem[]): boolean {
  const lists = listsOf(items).filter(({ lines }) => lines.length > 1);
  const seen = workbook.sheets.filter(({ isHidden }) => !isHidden);
  return lists.some((list) =>
    seen.some((sheet) => copiesOn(sheet, list).some((copy) => isCutShort(sheet, list, copy))),
  );
}
