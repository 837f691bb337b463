import { type CellAddress, cellName } from '@qor/core/cells';
import { type PlaceholderPlace, placeholdersIn } from '@qor/core/placeholders';
import { MAX_FIELDS, WORD_SHEET } from '@qor/core/template-fields';
import { listParagraphs, paragraphText } from './docx/characters';
import { isWordDocument, openDocument } from './docx/document';
import type { Sheet } from './xlsx/sheet';
import { Workbook } from './xlsx/workbook';

/** Each token once, however often it stands in the text. */
function placesIn(text: string, sheet: string, cell: string): PlaceholderPlace[] {
  const tokens = placeholdersIn(text).map(({ token }) => token);
  return [...new Set(tokens)].map((token) => ({ sheet, cell, token }));
}

function* inWord(bytes: Uint8Array): Generator<PlaceholderPlace> {
  for (const [index, paragraph] of listParagraphs(openDocument(bytes).body).entries())
    yield* placesIn(paragraphText(paragraph), WORD_SHEET, `P${index + 1}`);
}

const hasMark = (text: string) => placeholdersIn(text).length > 0;

/** The printed words before a cell. */
function captionOf(sheet: Sheet, { row, column }: CellAddress): string {
  for (let before = column - 1; before > 0; before -= 1) {
    const text = sheet.displayText({ row, column: before });
    if (/\p{L}/u.test(text) && !hasMark(text)) return text;
  }
  return '';
}

/**
 * Whether the marks of a cell were copied down from the one above, as the lines of a list are. Two that have captions of
 * their own, "Người lập" and "Người nhận", say the same. `copies` are the cells known to be copies.
 */
function isCopiedDown(sheet: Sheet, cell: CellAddress, copies: ReadonlySet<string>): boolean {
  const above = { ...cell, row: cell.row - 1 };
  const text = sheet.displayText(cell);
  if (sheet.displayText(above) !== text || sheet.hasFormula(above) || sheet.hasFormula(cell)) return false;
  if (copies.has(cellName(above))) return true;
  const isLast = sheet.displayText({ ...cell, row: cell.row + 1 }) !== text;
  return !isLast || captionOf(sheet, cell) === captionOf(sheet, above);
}

/**
 * What a formula shows cannot be written over, and what a hidden sheet holds is not the user's form. Of the lines of a
 * list only the first has marks that ask for something.
 */
function* inWorkbook(workbook: Workbook): Generator<PlaceholderPlace> {
  for (const sheet of workbook.sheets) {
    if (sheet.isHidden) continue;
    const copies = new Set<string>();
    for (const [address] of sheet.cells()) {
      if (sheet.hasFormula(address)) continue;
      const text = sheet.displayText(address);
      if (!hasMark(text)) continue;
      const cell = cellName(address);
      if (isCopiedDown(sheet, address, copies)) {
        copies.add(cell);
        continue;
      }
      const places = placesIn(text, sheet.name, cell);
      const isRepeated = isCopiedDown(sheet, { ...address, row: address.row + 1 }, copies);
      yield* isRepeated ? places.map((place) => ({ ...place, isRepeated })) : places;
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
