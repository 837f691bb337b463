import { type CellAddress, cellName, parseCell } from '@qor/core/cells';
import { markName, type PlaceholderPlace } from '@qor/core/placeholders';
import { type TemplateField, WORD_SHEET } from '@qor/core/template-fields';
import { findBlanks, listParagraphs, paragraphText, wordsBefore } from './docx/characters';
import { isWordDocument, openDocument } from './docx/document';
import { findPlaceholders } from './placeholder-scan';
import type { Sheet } from './xlsx/sheet';
import { Workbook } from './xlsx/workbook';

/*
 * Where the places of a template are in a new edition of its file. A mark is known by its token, and any other place by
 * the words that stand in it or before it. Equal words are told apart by their order, but only while there are as many
 * of them as before: the "Địa chỉ" of a third party may stand before, between or after those of the other two.
 */

interface Place {
  sheet: string;
  cell: string;
}

/** Something that is known by its words. `names` begins with the one that says most; an empty name says nothing. */
interface Landmark<At> {
  at: At;
  names: readonly string[];
}

/** Finds a place of the earlier file in the new one; empty when it isn't there. */
type FindAgain = (cell: string) => string;

const wordsOf = (text: string) =>
  text
    .normalize('NFC')
    .replace(/[\s.…_:]+/g, ' ')
    .trim()
    .toLowerCase();

/** By their names, each with its rank among the names of its landmark. */
function indexOf<At>(landmarks: readonly Landmark<At>[]): Map<string, Landmark<At>[]> {
  const index = new Map<string, Landmark<At>[]>();
  for (const landmark of landmarks) {
    for (const [rank, name] of landmark.names.entries()) {
      const alike = index.get(rank + name) ?? [];
      alike.push(landmark);
      index.set(rank + name, alike);
    }
  }
  return index;
}

/** Answers where a landmark of the earlier file is in the new one. */
function matcher<At>(before: readonly Landmark<At>[], after: readonly Landmark<At>[]) {
  const [earlier, later] = [indexOf(before), indexOf(after)];
  return (landmark: Landmark<At>): At | undefined => {
    for (const [rank, name] of landmark.names.entries()) {
      const [alike = [], found = []] = [earlier.get(rank + name), later.get(rank + name)];
      if (name !== '' && alike.length === found.length) return found[alike.indexOf(landmark)]?.at;
    }
    return undefined;
  };
}

/** The paragraphs and blanks of a letter. A paragraph without words is known by those above it. */
function landmarksOfLetter(bytes: Uint8Array): Landmark<string>[] {
  let above = '';
  let distance = 0;
  return listParagraphs(openDocument(bytes).body).flatMap((paragraph, index) => {
    const text = paragraphText(paragraph);
    const words = wordsOf(text);
    distance = words === '' ? distance + 1 : 0;
    above = words || above;
    const address = `P${index + 1}`;
    const name = `${distance} ${above}`;
    return [
      { at: address, names: [name] },
      ...wordsBefore(text, findBlanks(paragraph)).map((before, blank) => ({
        at: `${address}.${blank + 1}`,
        names: [`${blank} ${name}`, wordsOf(before)],
      })),
    ];
  });
}

function finderInLetter(before: Uint8Array, after: Uint8Array): FindAgain {
  const landmarks = landmarksOfLetter(before);
  const find = matcher(landmarks, landmarksOfLetter(after));
  return (cell) => {
    const landmark = landmarks.find(({ at }) => at === cell);
    return (landmark && find(landmark)) ?? '';
  };
}

/** All that is printed in a sheet. */
interface Printed {
  /** Known by all that stands in their row up to there, and labels also by their own words. */
  cells: Landmark<CellAddress>[];
  /** What stands in a row, and nothing for an empty one. */
  lines: ReadonlyMap<number, string>;
}

const isLabel = ({ names }: Landmark<CellAddress>) => names[1] !== '';

function printedIn(sheet: Sheet): Printed {
  const cells: Landmark<CellAddress>[] = [];
  const lines = new Map<number, string>();
  for (const [at] of sheet.cells()) {
    const words = sheet.hasFormula(at) ? '=' : wordsOf(sheet.displayText(at));
    if (words === '') continue;
    const line = `${lines.get(at.row) ?? ''}${words}\n`;
    lines.set(at.row, line);
    cells.push({ at, names: [line, /\p{L}/u.test(words) ? words : ''] });
  }
  return { cells, lines };
}

/** Where most of what is printed in each column has gone. */
function columnsAfter(
  cells: readonly Landmark<CellAddress>[],
  find: (cell: Landmark<CellAddress>) => CellAddress | undefined,
): Map<number, number> {
  const votes = new Map<number, Map<number, number>>();
  for (const cell of cells) {
    const found = find(cell);
    if (!found) continue;
    const counts = votes.get(cell.at.column) ?? new Map<number, number>();
    votes.set(cell.at.column, counts.set(found.column, (counts.get(found.column) ?? 0) + 1));
  }
  const most = (counts: Map<number, number>) =>
    [...counts].reduce((one, other) => (other[1] > one[1] ? other : one));
  return new Map(Array.from(votes, ([column, counts]) => [column, most(counts)[0]]));
}

function finderInSheet(before: Sheet, after: Sheet): FindAgain {
  const [earlier, later] = [printedIn(before), printedIn(after)];
  const find = matcher(earlier.cells, later.cells);
  const labelledRows = new Set(later.cells.filter(isLabel).map(({ at }) => at.row));
  const lastRow = after.lastCell().row;

  /** The row of a line without a label: equal ones below the same heading are told apart by their order. */
  function lineAfter(row: number): number | undefined {
    const heading = earlier.cells.findLast((cell) => cell.at.row < row && isLabel(cell));
    const start = heading ? find(heading)?.row : 0;
    if (start === undefined) return undefined;
    const line = earlier.lines.get(row);
    let order = 0;
    for (let above = heading?.at.row ?? 0; above < row; above += 1)
      if (earlier.lines.get(above + 1) === line) order += 1;
    for (let found = start + 1; found <= lastRow + order && !labelledRows.has(found); found += 1) {
      if (later.lines.get(found) === line) order -= 1;
      if (order === 0) return found;
    }
    return undefined;
  }

  const columns = columnsAfter(earlier.cells, find);

  /** A column without print keeps its distance from those around it. */
  function columnAfter(column: number): number | undefined {
    const left = Math.max(0, ...[...columns.keys()].filter((other) => other <= column));
    const right = Math.min(...[...columns.keys()].filter((other) => other > column));
    const newLeft = columns.get(left) ?? 0;
    const isWider = columns.has(right) && columns.get(right)! - newLeft !== right - left;
    return isWider && left < column ? undefined : newLeft + column - left;
  }

  return (cell) => {
    const { row, column } = parseCell(cell)!;
    const label = earlier.cells.findLast(
      (other) => other.at.row === row && other.at.column <= column && isLabel(other),
    );
    const found = label && find(label);
    const newRow = label ? found?.row : lineAfter(row);
    const newColumn = label?.at.column === column ? found?.column : columnAfter(column);
    if (!newRow || !newColumn) return '';
    const place = { row: newRow, column: newColumn };
    // Something else may have come to stand there.
    const isSame = wordsOf(before.displayText({ row, column })) === wordsOf(after.displayText(place));
    return isSame ? cellName(place) : '';
  };
}

/** The sheets by their names in the earlier file. Those that have got new names keep their order. */
function sheetsAfter(before: Workbook, after: Workbook): Map<string, Sheet> {
  const renamed = after.sheets.filter(({ name }) => !before.sheet(name));
  return new Map(
    before.sheets.flatMap(({ name }) => {
      const sheet = after.sheet(name) ?? renamed.shift();
      return sheet ? [[name, sheet]] : [];
    }),
  );
}

/** The two files that are compared. */
interface Editions {
  earlierMarks: PlaceholderPlace[];
  laterMarks: PlaceholderPlace[];
  /** The names that the sheets of the earlier file have now. */
  sheets: ReadonlyMap<string, string>;
  finderOn(sheet: string): FindAgain;
}

function lettersOf(before: Uint8Array, after: Uint8Array): Editions {
  return {
    earlierMarks: findPlaceholders(before),
    laterMarks: findPlaceholders(after),
    sheets: new Map([[WORD_SHEET, WORD_SHEET]]),
    finderOn: () => finderInLetter(before, after),
  };
}

function workbooksOf(before: Uint8Array, after: Uint8Array): Editions {
  const [earlier, later] = [Workbook.open(before), Workbook.open(after)];
  const sheets = sheetsAfter(earlier, later);
  return {
    earlierMarks: findPlaceholders(earlier),
    laterMarks: findPlaceholders(later),
    sheets: new Map(Array.from(sheets, ([name, sheet]) => [name, sheet.name])),
    finderOn: (name) => finderInSheet(earlier.sheet(name)!, sheets.get(name)!),
  };
}

type PlacedField = Place & Partial<Pick<TemplateField, 'placement' | 'token'>>;

export interface FollowedFields<Field> {
  /** At their new places, without a cell where none was found. The fields of a sheet that is gone are left out. */
  fields: Field[];
  /** What the earlier file did not have. */
  newMarks: PlaceholderPlace[];
  /** The names that the sheets of the earlier file have now. */
  sheets: ReadonlyMap<string, string>;
}

/** Both files are of the same format. */
export function followFields<Field extends PlacedField>(
  before: Uint8Array,
  after: Uint8Array,
  fields: readonly Field[],
): FollowedFields<Field> {
  const editions = isWordDocument(before) ? lettersOf(before, after) : workbooksOf(before, after);
  const { earlierMarks, laterMarks, sheets, finderOn } = editions;
  const finders = new Map<string, FindAgain>();
  function find({ sheet, cell }: Place): string {
    const finder = finders.get(sheet) ?? finderOn(sheet);
    finders.set(sheet, finder);
    return cell && finder(cell);
  }

  const keyOf = ({ token }: PlaceholderPlace, sheet: string | undefined) => `${markName(token)}/${sheet}`;
  const alike = new Map<string, PlaceholderPlace[]>();
  for (const mark of laterMarks) {
    const key = keyOf(mark, mark.sheet);
    alike.set(key, [...(alike.get(key) ?? []), mark]);
  }
  const followed = new Map(
    earlierMarks.map((mark) => [mark, alike.get(keyOf(mark, sheets.get(mark.sheet)))?.shift()]),
  );
  // A mark that was copied down since is the first line of a new list.
  const known = new Set(
    [...followed].flatMap(([earlier, later]) => (later?.isRepeated && !earlier.isRepeated ? [] : later)),
  );
  return {
    fields: fields.flatMap((field) => {
      const sheet = sheets.get(field.sheet);
      if (sheet === undefined) return [];
      const mark =
        field.placement === 'placeholder' &&
        earlierMarks.find(
          ({ sheet, cell, token }) => sheet === field.sheet && cell === field.cell && token === field.token,
        );
      if (!mark) return { ...field, sheet, cell: find(field) };
      const { cell = '', token = mark.token } = followed.get(mark) ?? {};
      return { ...field, sheet, cell, token };
    }),
    newMarks: laterMarks.filter((mark) => !known.has(mark)),
    sheets,
  };
}
