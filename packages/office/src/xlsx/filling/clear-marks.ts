import { marksIn } from '@qor/core/placeholders';
import { insertionRange } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { Workbook } from '../workbook';
import { targetOf } from './target';
import { sliceRuns } from './write';

/**
 * Takes the marks that no field fills out of the visible sheets, and answers their tokens. It runs before anything is
 * written, since a value may look like a mark.
 */
export function clearMarks(workbook: Workbook, fields: readonly TemplateField[]): string[] {
  const targets = fields.map((field) => ({ field, ...targetOf(workbook, field) }));
  const tokens = new Set<string>();
  for (const sheet of workbook.sheets) {
    if (sheet.isHidden) continue;
    for (const [address] of sheet.cells()) {
      const runs = sheet.runs(address);
      const text = runs.map((run) => run.text).join('');
      const marks = marksIn(text);
      if (marks.length === 0 || sheet.hasFormula(address)) continue;
      const { row, column } = address;
      const ranges = targets
        .filter((target) => target.sheet === sheet && target.address.row === row)
        .filter((target) => target.address.column === column)
        .map(({ field }) => ({ field, ...insertionRange(field, text, '') }));
      const isFilled = ({ token, start, end }: (typeof marks)[number]) =>
        ranges.some(
          ({ field, ...range }) =>
            (field.placement === 'placeholder' && field.token === token) ||
            (range.start <= start && end <= range.end),
        );
      const left = marks.filter((mark) => !isFilled(mark));
      if (left.length === 0) continue;
      for (const { token } of left) tokens.add(token);
      const kept = left.reduceRight(
        (rest, { start, end }) => [...sliceRuns(rest, 0, start), ...sliceRuns(rest, end, text.length)],
        runs,
      );
      sheet.setRuns(address, kept);
    }
  }
  return [...tokens];
}
