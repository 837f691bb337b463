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

/** The line of a list that a formula shows by reference, which is certain also for codes and figures. */
function lineShownBy(list: FilledList, sheet: Sheet, address: CellAddress): Line | undefined {
  const shown = soleCell(readableFormula(sheet, address) ?? '');
  if (!shown) return undefined;
  const source = shown.sheet === null ? sheet : sheetNamed(list.sheet.workbook, shown.sheet);
  const { row, column } = shown.from;
  return source === list.sheet
    ? list.lines.find((line) => line.row === row && line.values.has(column ?? 0))
    : undefined;
}

/**
 * What is written before the cell that shows a line, or in it, before a colon and what it shows. "Thành viên 2" goes on from
 * "Thành viên 1".
 */
function captionOf(sheet: Sheet, { row, column }: CellAddress, { values }: Line): string {
  const before = sheet
    .cellsIn(row)
    .filter((cell) => cell.column < column && !sheet.hasFormula(cell))
    .map((cell) => wordsIn(sheet, cell));
  const text = wordsIn(sheet, { row, column });
  const start = text.indexOf([...values.values()].find((words) => shows(text, words)) ?? text);
  const [, inside = ''] = /^([^:]*):/.exec(text.slice(0, start)) ?? [];
  return ([...before, inside].find(isTelling) ?? '').replace(/\d+/g, '');
}

/** The rows behind one caption in which formulas show lines of a list. */
interface Copy {
  caption: string;
  /** The lines that each of them names, and where. */
  rows: Map<number, { column: number; named: Set<Line> }>;
  /** Whether all of them do so by reference. */
  isSure: boolean;
}

function copiesOn(sheet: Sheet, list: FilledList): Copy[] {
  const linesAbout = lineFinder(list);
  const copies = new Map<string, Copy>();
  const copyOf = new Map<number, Copy>();
  for (const address of sheet.formulaCells()) {
    if (sheet === list.sheet && isInLines(list, address.row)) continue;
    const line = lineShownBy(list, sheet, address);
    const found = line ? [line] : linesAbout(wordsIn(sheet, address));
    if (found.length === 0 || !(line || looksAtList(list, sheet, address))) continue;
    const caption = copyOf.get(address.row)?.caption ?? captionOf(sheet, address, found[0]!);
    const copy = copies.get(caption) ?? { caption, rows: new Map(), isSure: true };
    copies.set(caption, copy);
    copyOf.set(address.row, copy);
    copy.isSure &&= line !== undefined;
    const row = copy.rows.get(address.row) ?? { column: address.column, named: new Set() };
    copy.rows.set(address.row, row);
    for (const one of found) row.named.add(one);
  }
  return [...copies.values()];
}

/** Whether rows repeat the first lines of a list in their order, but not those behind them. */
function isCutShort(sheet: Sheet, list: FilledList, { caption, rows, isSure }: Copy): boolean {
  const repeated = new Set<Line>();
  const nearest = new Set<Line>();
  let isCopy = false;
  for (const [row, { named }] of rows) {
    const shown = rowOf(sheet, row);
    const isShown = ([, words]: [column: number, words: string]) =>
      shown.some((other) => shows(other, words));
    const alike = Array.from(named, (line) => ({ line, common: new Map([...line.values].filter(isShown)) }));
    // Of two lines about the same goods it repeats the one whose amount it has too.
    const first = alike.reduce((one, other) => (other.common.size > one.common.size ? other : one));
    const isRepeated = ({ line, common }: typeof first) =>
      [...first.common.keys()].every((column) => !line.values.has(column) || common.has(column));
    for (const one of alike) if (isRepeated(one)) repeated.add(one.line);
    nearest.add(first.line);
    const own = rowOf(list.sheet, first.line.row);
    isCopy ||= !caption && shown.filter((words) => own.some((other) => shows(words, other))).length > 1;
  }
  // A name alone may just be mentioned, and the highest and the lowest amount are no copy.
  if (!isCopy && (nearest.size < 2 || !(list.isNamed || isSure))) return false;
  const last = Math.max(...rows.keys());
  const next = { row: last + 1, column: rows.get(last)!.column };
  const hasRoom = sheet.hasFormula(next) && wordsIn(sheet, next) === '' && looksAtList(list, sheet, next);
  const lines = list.lines.filter((line) => isSure || list.told.has(line));
  return (
    !hasRoom &&
    repeated.size < lines.length &&
    lines.slice(0, repeated.size).every((line) => repeated.has(line))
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
