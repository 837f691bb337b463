import { type CellAddress, cellName } from '@qor/core/cells';
import { grouped } from '@qor/core/item-lists';
import type { FillItem } from '@qor/core/template-values';
import type { FontMetrics } from '../font-metrics';
import { Warnings } from '../page-items';
import type { FileWarnings } from '../page-model';
import { recalculate } from './calculation/calculate';
import { CellReaders } from './calculation/cell-readers';
import { ChangedFormats } from './changed-formats';
import { storeDrawnValues } from './charts';
import { clearMarks } from './filling/clear-marks';
import { settingOf } from './filling/content';
import { dressCopies, dressMeans, dressSums } from './filling/copies';
import { fitText, wrapsText } from './filling/fit-text';
import { hasShortCopy } from './filling/short-copies';
import { type SheetChoice, shownSheets } from './filling/shown-sheets';
import { targetOf } from './filling/target';
import { writeCell } from './filling/write';
import { addRows, clearLists } from './repeat';
import type { Sheet } from './sheet';
import { Workbook } from './workbook';

/** Where a value was written. */
export interface CellMark {
  /** The id of the field, a colon, and the line of its list. */
  key: string;
  sheet: string;
  address: CellAddress;
}

export interface FillOptions {
  metrics: FontMetrics;
  /** The moment at which formulas are worked out. */
  now: Date;
  /** All sheets are seen when it is left out. */
  sheets?: SheetChoice;
  /** Whether the rows of an earlier filling give way. */
  replacesRows?: boolean;
}

export interface FilledWorkbook {
  bytes: Uint8Array;
  marks: CellMark[];
  found: Required<FileWarnings>;
  /** As it was saved, to be read. */
  workbook: Workbook;
}

/** Makes a document of a template: every value in the cell of its field, with as many rows as its lists need. */
export function fillWorkbookMarked(
  bytes: Uint8Array,
  items: readonly FillItem[],
  { metrics, now, sheets, replacesRows = false }: FillOptions,
): FilledWorkbook {
  const workbook = Workbook.open(bytes);
  if (sheets) workbook.showOnly(shownSheets(workbook, sheets));
  const formats = new ChangedFormats(workbook);
  const warnings = new Warnings();
  // Reports have no marks: what looks like one there is the user's own words from an earlier filling.
  const firstLines = items.filter(({ offset }) => offset === 0).map(({ field }) => field);
  const { unfilledMarks = [], copiedRows = null } = replacesRows ? {} : clearMarks(workbook, firstLines);
  const own = replacesRows ? clearLists(workbook, items, warnings) : items;
  const placed = addRows(workbook, own, warnings, copiedRows);
  const cells = placed.map((item) => {
    const target = targetOf(workbook, item.field);
    // On paper nobody can look into a cell, but the list of a report keeps its even rows.
    const staysEven = replacesRows && item.field.isRepeated;
    const keepsWrapping = staysEven || item.field.wraps || wrapsText(target.sheet, target.address);
    return { ...item, target, keepsWrapping };
  });
  const readers = new CellReaders(workbook);
  const setting = settingOf(readers, cells, now);
  for (const [, own] of grouped(
    cells,
    ({ target: { sheet, address } }) => `${cellName(address)}!${sheet.name}`,
  )) {
    writeCell(own[0]!.target, own, { setting, metrics, formats });
  }
  const { changed, hasKept } = recalculate(workbook, { now });
  const listed = cells.flatMap(({ field, offset, target }) =>
    field.isRepeated ? { ...target, offset } : [],
  );
  if (hasShortCopy(workbook, listed)) warnings.add('listCopies');
  const filled = cells.map(({ target }) => target);
  dressCopies(readers, filled, formats);
  dressSums(changed, filled, formats);
  // What people type into other forms may have more decimals.
  if (replacesRows) dressMeans(changed, filled, formats);
  storeDrawnValues(workbook);
  const nameOf = (sheet: Sheet, row: number) => `${row}!${sheet.name}`;
  const lines = new Set(
    cells.flatMap(({ field, target }) => (field.isRepeated ? nameOf(target.sheet, target.address.row) : [])),
  );
  const isLine = (sheet: Sheet, row: number) => lines.has(nameOf(sheet, row));
  const tools = { metrics, formats, isLine };
  for (const { target, keepsWrapping } of cells) fitText(target.sheet, target.address, keepsWrapping, tools);
  for (const { sheet, address } of changed) {
    fitText(sheet, address, replacesRows || wrapsText(sheet, address), tools);
  }
  if (hasKept) warnings.add('formulas');
  const marks = cells.map(({ field, offset, target: { address } }) => {
    return { key: `${field.id}:${offset}`, sheet: field.sheet, address };
  });
  const found = { warnings: warnings.list(), warningPlaces: warnings.places(), unfilledMarks };
  return { bytes: workbook.save(), marks, found, workbook };
}
