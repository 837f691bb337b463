import { type CellAddress, cellName } from '@qor/core/cells';
import { type PlaceholderPlace, placeholdersIn } from '@qor/core/placeholders';
import { MAX_FIELDS, WORD_SHEET } from '@qor/core/template-fields';
import { listParagraphs, listTables, paragraphText } from './docx/characters';
import { isWordDocument, openDocument } from './docx/document';
import { throughWrappers } from './docx/markup';
import { readableFormula } from './xlsx/cell-formulas';
import { referencesOf } from './xlsx/editing/own-row';
import { NUMBER } from './xlsx/filling/list-lines';
import type { Sheet } from './xlsx/sheet';
import { Workbook } from './xlsx/workbook';
import type { XmlElement } from './xml';

/** Each token once, however often it stands in the text. */
function marksOf(text: string, sheet: string, cell: string): PlaceholderPlace[] {
  const tokens = placeholdersIn(text).map(({ token }) => token);
  return [...new Set(tokens)].map((token) => ({ sheet, cell, token }));
}

const hasMark = (text: string) => placeholdersIn(text).length > 0;

/**
 * The paragraphs of table rows that were copied below a heading, for one article after the other, by the number of their
 * row. Rows of a single mark are labels, which all say the same.
 */
function copiedRows(body: XmlElement): Map<XmlElement, number> {
  const lines = new Map<XmlElement, number>();
  let line = 0;
  for (const table of listTables(body)) {
    const rows = throughWrappers(table, 'tr').map((row) => {
      const paragraphs = listParagraphs(row);
      const marks = paragraphs.map(paragraphText).filter(hasMark);
      return { paragraphs, marks: marks.length > 1 ? marks.join('\n') : '' };
    });
    const [heading, ...others] = rows;
    for (const [index, { paragraphs, marks }] of others.entries()) {
      const isCopied = [others[index - 1], others[index + 1]].some((row) => row?.marks === marks);
      line += 1;
      if (marks !== '' && isCopied && heading!.marks === '')
        for (const paragraph of paragraphs) lines.set(paragraph, line);
    }
  }
  return lines;
}

function* inWord(bytes: Uint8Array): Generator<PlaceholderPlace> {
  const { body } = openDocument(bytes);
  const lines = copiedRows(body);
  for (const [index, paragraph] of listParagraphs(body).entries()) {
    const marks = marksOf(paragraphText(paragraph), WORD_SHEET, `P${index + 1}`);
    const line = lines.get(paragraph);
    yield* line ? marks.map((mark) => ({ ...mark, line })) : marks;
  }
}

/** The printed words before a cell. */
function captionOf(sheet: Sheet, { row, column }: CellAddress): string {
  for (let before = column - 1; before > 0; before -= 1) {
    const text = sheet.displayText({ row, column: before });
    if (/\p{L}/u.test(text) && !hasMark(text)) return text;
  }
  return '';
}

/** Whether a cell and the one above it are lines of a table: below a heading with more in common, or added up below. */
function areLines(sheet: Sheet, { row, column }: CellAddress): boolean {
  const marks = sheet.displayText({ row, column });
  const heading = sheet.displayText(sheet.anchor({ row: Math.max(row - 2, 1), column }));
  const isAlike = (other: number) => {
    const [own, above] = [row, row - 1].map((line) => ({ row: line, column: other }));
    const text = sheet.displayText(own!);
    const isMark = text !== marks && hasMark(text) && text === sheet.displayText(above!);
    return isMark || (sheet.hasFormula(own!) && sheet.hasFormula(above!));
  };
  const total = referencesOf(readableFormula(sheet, { row: row + 1, column }) ?? '') ?? [];
  const isAdded = [row - 1, row].every((line) =>
    total.some(({ from, to }) => Number(from.row) <= line && Number((to ?? from).row) >= line),
  );
  const isHeaded = /\p{L}/u.test(heading) && !hasMark(heading);
  return isAdded || (isHeaded && sheet.columnsIn(row).some(isAlike));
}

/**
 * Whether the marks of a cell were copied down from the one above, as the lines of a list are. Two that have captions of
 * their own, "Người lập" and "Người nhận", say the same, unless a table has them. `copies` are the cells known to be copies.
 */
function isCopiedDown(sheet: Sheet, cell: CellAddress, copies: ReadonlySet<string>): boolean {
  const above = { ...cell, row: cell.row - 1 };
  const text = sheet.displayText(cell);
  if (sheet.displayText(above) !== text || sheet.hasFormula(above) || sheet.hasFormula(cell)) return false;
  if (copies.has(cellName(above))) return true;
  const isLast = sheet.displayText({ ...cell, row: cell.row + 1 }) !== text;
  return !isLast || areLines(sheet, cell) || captionOf(sheet, cell) === captionOf(sheet, above);
}

/**
 * The first row of an item that takes two or three, such as a drug and below it how to take it, where the marks of the
 * numbered items were copied from the first.
 */
function itemRow(sheet: Sheet, { row, column }: CellAddress): number | undefined {
  const numberIn = (line: number) => {
    const first = sheet.cellsIn(line).find((cell) => sheet.hasContent(cell));
    return Number(NUMBER.exec(first ? sheet.displayText(first) : '')?.[1]);
  };
  const marksIn = (line: number) =>
    sheet.displayText({ row: line, column }) + captionOf(sheet, { row: line, column });
  let start = row;
  while (start > Math.max(1, row - 2) && !numberIn(start)) start -= 1;
  const number = numberIn(start);
  const isCopied = [-3, -2, 2, 3].some(
    (rows) => numberIn(start + rows) === number + Math.sign(rows) && marksIn(row + rows) === marksIn(row),
  );
  return isCopied ? start : undefined;
}

/** What stands in a row, and "=" for each of its formulas. */
const wordsIn = (sheet: Sheet, row: number) =>
  sheet
    .cellsIn(row)
    .map((cell) => (sheet.hasFormula(cell) ? '=' : sheet.displayText(cell).trim()))
    .filter(Boolean)
    .join('\n')
    .normalize('NFC');

const SECOND_COPY = /(?<!\p{L})(?:liên (?:\d|hai|ba)|bản (?:sao|lưu))(?!\p{L})/iu;

/**
 * Whether a row has the marks of a list further up, but a heading of its own, as "B. Nhân công" below "A. Vật tư": it is the
 * first of another list. A second copy of the paper repeats what stands above the list too.
 */
function beginsOtherList(sheet: Sheet, row: number): boolean {
  const marks = sheet.columnsIn(row).filter((column) => hasMark(sheet.displayText({ row, column })));
  const isSame = (line: number) =>
    line === row ||
    marks.filter((column) => sheet.displayText({ row: line, column }) === sheet.displayText({ row, column }))
      .length > 1;
  const isHeading = (line: number) => {
    const cells = marks.map((column) => sheet.anchor({ row: line, column }));
    const texts = cells.map((cell) => sheet.displayText(cell));
    return (
      new Set(cells.map(({ column }) => column)).size > 1 &&
      texts.every((text) => /\p{L}/u.test(text) && !hasMark(text))
    );
  };
  const rows = [...sheet.rows.keys()];
  const first = rows.find(isSame) ?? row;
  const headings = [first - 1, first - 2].find(isHeading);
  if (first === row || !headings) return false;

  const linesIn = (from: number, to: number) =>
    rows.filter((line) => line > from && line < to && line !== headings).map((line) => wordsIn(sheet, line));
  const [above, between] = [linesIn(0, first).filter(Boolean), linesIn(first, row)];
  const repeated = above.filter((words) => between.includes(words));
  const isCopy = repeated.some(hasMark) || repeated.length * 2 > above.length;
  if (isCopy || between.some((words) => SECOND_COPY.test(words))) return false;
  const own: string[] = [];
  for (let line = row - 1; /\p{L}/u.test(wordsIn(sheet, line)); line -= 1) own.push(wordsIn(sheet, line));
  const end = own.findIndex((words) => hasMark(words) || /^=$/m.test(words));
  return own.slice(0, end < 0 ? undefined : end).some((words) => words !== wordsIn(sheet, headings));
}

/**
 * What a formula shows cannot be written over, and what a hidden sheet holds is not the user's form. Of the lines of a
 * list only the first has marks that ask for something.
 */
function* inWorkbook(workbook: Workbook): Generator<PlaceholderPlace> {
  for (const sheet of workbook.sheets) {
    if (sheet.isHidden) continue;
    const copies = new Set<string>();
    const others = new Map<number, boolean>();
    // This reads all rows above: only for marks that would else repeat the first line.
    const otherListAt = (row: number) => {
      const isOther = others.get(row) ?? beginsOtherList(sheet, row);
      others.set(row, isOther);
      return isOther ? row : undefined;
    };
    for (const [address] of sheet.cells()) {
      if (sheet.hasFormula(address)) continue;
      const text = sheet.displayText(address);
      if (!hasMark(text)) continue;
      const cell = cellName(address);
      if (isCopiedDown(sheet, address, copies)) {
        copies.add(cell);
        continue;
      }
      const marks = marksOf(text, sheet.name, cell);
      const isRepeated = isCopiedDown(sheet, { ...address, row: address.row + 1 }, copies);
      const line = isRepeated ? undefined : (itemRow(sheet, address) ?? otherListAt(address.row));
      yield* marks.map((mark) => ({ ...mark, ...(isRepeated && { isRepeated }), ...(line && { line }) }));
    }
  }
}

function placesOf(file: Uint8Array | Workbook): Generator<PlaceholderPlace> {
  if (file instanceof Workbook) return inWorkbook(file);
  return isWordDocument(file) ? inWord(file) : inWorkbook(Workbook.open(file));
}

/**
 * The "{{token}}" marks of a Word document or a workbook, in reading order, up to the first that is one too many for the
 * fields of a template: all cells of a sheet may share one text full of marks.
 */
export function findPlaceholders(file: Uint8Array | Workbook): PlaceholderPlace[] {
  const places: PlaceholderPlace[] = [];
  for (const place of placesOf(file)) {
    places.push(place);
    if (places.length > MAX_FIELDS) break;
  }
  return places;
}
