import { cellName } from '@qor/core/cells';
import { type PlaceholderPlace, placeholdersIn } from '@qor/core/placeholders';
import { WORD_SHEET } from '@qor/core/template-fields';
import { listParagraphs, paragraphText } from './docx/characters';
import { isWordDocument, openDocument } from './docx/document';
import { Workbook } from './xlsx/workbook';

/** Each token once, however often it stands in the text. */
function placesIn(text: string, sheet: string, cell: string): PlaceholderPlace[] {
  return [...new Set(placeholdersIn(text))].map((token) => ({ sheet, cell, token }));
}

function inWord(bytes: Uint8Array): PlaceholderPlace[] {
  return listParagraphs(openDocument(bytes).body).flatMap((paragraph, index) =>
    placesIn(paragraphText(paragraph), WORD_SHEET, `P${index + 1}`),
  );
}

/** What a formula shows cannot be written over, and what a hidden sheet holds is not the user's form. */
function inWorkbook(bytes: Uint8Array): PlaceholderPlace[] {
  const sheets = Workbook.open(bytes).sheets.filter(({ isHidden }) => !isHidden);
  return sheets.flatMap((sheet) =>
    [...sheet.cells()].flatMap(([address]) =>
      sheet.hasFormula(address) ? [] : placesIn(sheet.displayText(address), sheet.name, cellName(address)),
    ),
  );
}

/** The "{{token}}" marks of a Word document or a workbook, in reading order. */
export function findPlaceholders(bytes: Uint8Array): PlaceholderPlace[] {
  return isWordDocument(bytes) ? inWord(bytes) : inWorkbook(bytes);
}
