import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';

/** How many pages a sheet takes when it is printed, and at what scale. */
export interface SheetPrintLayout {
  across: number;
  down: number;
  scale: number;
}

export interface SheetPreview extends SheetGrid {
  page: SheetPrintLayout;
}
