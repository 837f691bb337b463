/*
 * Times the changing of Word files at 2 and at 100 pages: filling in blanks, inserting a column,
 * and converting to a workbook. Each size gets one generated contract, and its blanks are found by
 * rendering it once before anything is timed.
 */
import { newField } from '@qor/core/template-fields';
import { editWord } from '@qor/office/docx/editing/edit';
import { fillWordMarked } from '@qor/office/docx/fill';
import { renderWord } from '@qor/office/docx/render';
import { convertWordToExcel } from '@qor/office/docx/to-workbook/convert';
import { createSystemFontMetrics } from '../src/main/office/system-fonts';
import { contract } from './office/contract';
import { type Report, typical } from './office/typical';

const MAX_FIELDS = 200;
const RUNS = 9;

/** A value for each of the first blanks of a file. */
function itemsFor(bytes: Uint8Array) {
  const { targets } = renderWord(bytes, { metrics: createSystemFontMetrics() });
  // A contract with fewer than 200 blanks gives fewer items, which is why the report's label uses
  // the actual count.
  return targets
    .filter(({ kind }) => kind === 'blank')
    .slice(0, MAX_FIELDS)
    .map(({ address }) => ({
      field: newField({ id: address, sheet: 'Word', cell: address }),
      value: 'Nguyễn Thị Hồng Nhung',
    }));
}

export async function run(report: Report): Promise<void> {
  for (const pages of [2, 100]) {
    const bytes = contract(pages);
    const items = itemsFor(bytes);
    // Only the long contract sets its own number of runs; the short one passes undefined and
    // leaves it to the default of typical.
    const measure = (what: string, work: () => unknown) =>
      report(`${pages} pages: ${what}`, typical(work, pages > 2 ? RUNS : undefined), 'ms');
    // Timed alone and then again together with rendering, so the difference between the two
    // figures is roughly the cost of the new pages.
    const edit = () => editWord(bytes, { kind: 'insertColumns', table: 1, column: 2 }).bytes;

    measure(`${items.length} values filled in`, () => fillWordMarked(bytes, items));
    measure('a column inserted', edit);
    measure('that edit and its new pages', () =>
      renderWord(edit(), { metrics: createSystemFontMetrics(), isEditable: true }),
    );
    measure('converted to a workbook', () =>
      convertWordToExcel(bytes, { metrics: createSystemFontMetrics() }),
    );
  }
}
