import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

/** Whether a formula means this sheet by the name; letter case does not count there. */
export function isNameOf(name: string | null, sheet: Sheet): boolean {
  return name === sheet.name || name?.toLowerCase() === sheet.name.toLowerCase();
}

export function sheetNamed(workbook: Workbook, name: string): Sheet | null {
  return workbook.sheet(name) ?? workbook.sheets.find((sheet) => isNameOf(name, sheet)) ?? null;
}
