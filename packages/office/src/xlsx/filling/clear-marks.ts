import type { CellAddress } from '@qor/core/cells';
import { insertionRange } from '@qor/core/insertion';
import { placeholdersIn } from '@qor/core/placeholders';
import type { TemplateField } from '@qor/core/template-fields';
import { elements, first, textOf } from '../../xml';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';
import { targetOf } from './target';
import { sliceRuns, textIn } from './write';

type Runs = ReturnType<Sheet['runs']>;
type Mark = ReturnType<typeof placeholdersIn>[number];

function withoutMarks(runs: Runs, marks: readonly Mark[]): Runs {
  const { length } = textIn(runs);
  return marks.reduceRight(
    (rest, { start, end }) => [...sliceRuns(rest, 0, start), ...sliceRuns(rest, end, length)],
    runs,
  );
}

/** Headers and footers have no places for fields, so none of their marks is filled. */
function clearHeaders(sheet: Sheet): Mark[] {
  return elements(first(sheet.root, 'headerFooter')).flatMap((header) => {
    const text = textOf(header);
    const marks = placeholdersIn(text);
    if (marks.length > 0) {
      header.children = [textIn(withoutMarks([{ text, properties: null }], marks))];
      sheet.markChanged();
    }
    return marks;
  });
}

export interface ClearedMarks {
  /** The tokens of those that no field fills. */
  unfilledMarks: string[];
  /** The rows into which those of a list were copied: "7!Sheet1". */
  copiedRows: ReadonlySet<string>;
}

/**
 * Takes the marks that no field fills out of the visible sheets. Where those of a list were copied down, the cells are left
 * empty for its further lines. It runs before anything is written, since a value may look like a mark.
 */
export function clearMarks(workbook: Workbook, fields: readonly TemplateField[]): ClearedMarks {
  const targets = fields.map((field) => ({ field, ...targetOf(workbook, field) }));

  function isFilled(sheet: Sheet, { row, column }: CellAddress, text: string, mark: Mark): boolean {
    return targets.some(({ field, address, ...target }) => {
      if (target.sheet !== sheet || address.row !== row || address.column !== column) return false;
      if (field.placement === 'placeholder') return field.token === mark.token;
      const { start, end } = insertionRange(field, text, '');
      return start <= mark.start && mark.end <= end;
    });
  }

  /** The text of a list's marks, by the cells to which it may have been copied down. */
  const copies = new Map<string, string>();
  const placeOf = (sheet: Sheet, row: number, column: number) => `${row}:${column}!${sheet.name}`;
  for (const { field, sheet, address } of targets) {
    if (field.isRepeated) {
      const below = placeOf(sheet, address.row + 1, address.column);
      copies.set(below, textIn(sheet.runs(address)));
    }
  }

  const cleared: Mark[] = [];
  const copiedRows = new Set<string>();
  for (const sheet of workbook.sheets.filter(({ isHidden }) => !isHidden)) {
    for (const [address] of sheet.cells()) {
      const runs = sheet.runs(address);
      const text = textIn(runs);
      const marks = placeholdersIn(text).filter((mark) => !isFilled(sheet, address, text, mark));
      if (marks.length === 0 || sheet.hasFormula(address)) continue;
      const { row, column } = address;
      const isLine = copies.get(placeOf(sheet, row, column)) === text;
      if (isLine) {
        copies.set(placeOf(sheet, row + 1, column), text);
        copiedRows.add(`${row}!${sheet.name}`);
      }
      sheet.setRuns(address, isLine ? [] : withoutMarks(runs, marks));
      if (!isLine) cleared.push(...marks);
    }
    cleared.push(...clearHeaders(sheet));
  }
  return { unfilledMarks: [...new Set(cleared.map(({ token }) => token))], copiedRows };
}
