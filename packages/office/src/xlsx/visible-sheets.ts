import { elements, first } from '../xml';
import type { Workbook } from './workbook';

/** Hides all but the named sheets and opens the first of them. Nothing is removed: formulas may look at any sheet. */
export function showSheets(workbook: Workbook, names: readonly string[]): void {
  const shown = new Set(workbook.sheets.filter((sheet) => !sheet.isHidden && names.includes(sheet.name)));
  const [selected] = shown;
  if (!selected) return;
  const entries = elements(first(workbook.root, 'sheets'), 'sheet');
  for (const sheet of workbook.sheets) {
    if (!shown.has(sheet) && !sheet.isHidden) {
      entries[sheet.index]!.attributes.state = 'hidden';
      sheet.isHidden = true;
    }
    for (const view of elements(first(sheet.root, 'sheetViews'), 'sheetView')) {
      if (sheet === selected) view.attributes.tabSelected = '1';
      else delete view.attributes.tabSelected;
      sheet.markChanged();
    }
  }
  for (const view of elements(first(workbook.root, 'bookViews'), 'workbookView')) {
    view.attributes.activeTab = String(selected.index);
    view.attributes.firstSheet = '0';
  }
  workbook.archive.markChanged(workbook.partName);
}
