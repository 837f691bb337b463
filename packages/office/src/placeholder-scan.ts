import { cellName } from '@qor/core/cells';
import { type PlaceholderPlace, placeholdersIn } from '@qor/core/placeholders';
import { MAX_FIELDS, WORD_SHEET } from '@qor/core/template-fields';
import { listParagraphs, paragraphText } from './docx/characters';
import { isWordDocument, openDocument } from './docx/document';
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

/** What a formula shows cannot be written over, and what a hidden sheet holds is not the user's form. */
function* inWorkbook(workbook: Workbook): Generator<PlaceholderPlace> {
  for (const sheet of workbook.sheets) {
    if (sheet.isHidden) continue;
    for (const [address] of sheet.cells()) {
      if (sheet.hasFormula(address)) continue;
      yield* placesIn(sheet.displayText(address), sheet.name, cellName(address));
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
