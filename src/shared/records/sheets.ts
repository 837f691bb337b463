/*
 * Joins a sheet's grid with its print layout for a preview.
 */
import type { SheetGrid, SheetPrintLayout } from '@qor/office/xlsx/sheet-grid';

export interface SheetPreview extends SheetGrid {
  page: SheetPrintLayout;
}
