import { type CellAddress, cellName, parseCell } from '@qor/core/cells';
import { isSameMark, type PlaceholderPlace } from '@qor/core/placeholders';
import { type TemplateField, WORD_SHEET } from '@qor/core/template-fields';
import { findBlanks, listParagraphs, paragraphText } from './docx/characters';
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

function findAgain<At>(
  landmark: Landmark<At>,
  before: readonly Landmark<At>[],
  after: readonly Landmark<At>[],
): At | undefined {
  for (const [index, name] of landmark.names.entries()) {
    const alike = (landmarks: readonly Landmark<At>[]) =>
      landmarks.filter(({ names }) => names[index] === name);
    const [earlier, later] = [alike(before), alike(after)];
    if (name !== '' && earlier.length === later.length) return later[earlier.indexOf(landmark)]?.at;
  }
  return undefined;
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
    const blanks = findBlanks(paragraph);
    return [
      { at: address, names: [name] },
      ...blanks.map(({ start }, blank) => {
        const earlierEnds = blanks.map(({ end }) => end).filter((end) => end <= start);
        const before = wordsOf(text.slice(Math.max(0, ...earlierEnds), start));
        return { at: `${address}.${blank + 1}`, names: [`${blank} ${name}`, before] };
      }),
    ];
  });
}

function finderInLetter(before: Uint8Array, after: Uint8Array): FindAgain {
  const [earlier, later] = [landmarksOfLetter(before), landmarksOfLetter(after)];
  return (cell) => {
    const landmark = earlier.find(({ at }) => at === cell);
    return (landmark && findAgain(landmark, earlier, later)) ?? '';
  };
}

/** The cells with words, known by all words of their row up to there, or else by their own. */
function landmarksOfSheet(sheet: Sheet): Landmark<CellAddress>[] {
  return [...sheet.rows].flatMap(([row, { cells }]) => {
    let line = '';
    return [...cells.keys()].flatMap((column) => {
      const at = { row, column };
      const words = sheet.hasFormula(at) ? '' : wordsOf(sheet.displayText(at));
      if (!/\p{L}/u.test(words)) return [];
      line += `${words}\n`;
      return { at, names: [line, words] };
    });
  });
}

/** The words that tell what a cell is for: its own, those before it in its row, those above it, or else the next ones. */
function landmarkOf(sheet: Sheet, { row, column }: CellAddress, landmarks: readonly Landmark<CellAddress>[]) {
  return (
    landmarks.findLast(({ at }) => at.row === row && at.column <= column) ??
    landmarks.findLast(({ at }) => {
      const { from, to } = sheet.range(at);
      return at.row < row && from.column <= column && column <= to.column;
    }) ??
    landmarks.find(({ at }) => at.row >= row)
  );
}

function finderInSheet(before: Sheet, after: Sheet): FindAgain {
  const [earlier, later] = [landmarksOfSheet(before), landmarksOfSheet(after)];
  return (cell) => {
    const address = parseCell(cell)!;
    const landmark = landmarkOf(before, address, earlier);
    if (!landmark) return cell;
    const found = findAgain(landmark, earlier, later);
    if (!found) return '';
    const place = {
      row: found.row + address.row - landmark.at.row,
      column: found.column + address.column - landmark.at.column,
    };
    // Something else may have come to stand behind the label.
    const isSame = wordsOf(before.displayText(address)) === wordsOf(after.displayText(place));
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

/** Where the sheets of the earlier file are by name, and how to find a place on one of them again. */
interface Edition {
  sheets: ReadonlyMap<string, string>;
  finderOn(sheet: string): FindAgain;
}

function editionOfWorkbook(before: Uint8Array, after: Uint8Array): Edition {
  const [earlier, later] = [Workbook.open(before), Workbook.open(after)];
  const sheets = sheetsAfter(earlier, later);
  return {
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
  const { sheets, finderOn } = isWordDocument(before)
    ? { sheets: new Map([[WORD_SHEET, WORD_SHEET]]), finderOn: () => finderInLetter(before, after) }
    : editionOfWorkbook(before, after);
  const finders = new Map<string, FindAgain>();
  function find({ sheet, cell }: Place): string {
    const finder = finders.get(sheet) ?? finderOn(sheet);
    finders.set(sheet, finder);
    return cell && finder(cell);
  }

  const [earlier, later] = [findPlaceholders(before), findPlaceholders(after)];
  const alike = (marks: readonly PlaceholderPlace[], token: string, sheet: string | undefined) =>
    marks.filter((mark) => mark.sheet === sheet && isSameMark(mark.token, token));
  const followed = new Map(
    earlier.map((mark) => {
      const order = alike(earlier, mark.token, mark.sheet).indexOf(mark);
      return [mark, alike(later, mark.token, sheets.get(mark.sheet))[order]];
    }),
  );
  const known = new Set(followed.values());
  return {
    fields: fields.flatMap((field) => {
      const sheet = sheets.get(field.sheet);
      if (sheet === undefined) return [];
      const mark =
        field.placement === 'placeholder' &&
        earlier.find(
          ({ sheet, cell, token }) => sheet === field.sheet && cell === field.cell && token === field.token,
        );
      return mark
        ? { ...field, sheet, cell: '', ...followed.get(mark) }
        : { ...field, sheet, cell: find(field) };
    }),
    newMarks: later.filter((mark) => !known.has(mark)),
    sheets,
  };
}
