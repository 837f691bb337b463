/*
 * Applies requested sizes and page settings directly to the sheet of an editor, within the limits
 * that rows, columns and a single request have.
 */
import { MAX_COLUMN, MAX_ROW } from '@qor/core/cells';
import type { PageFit, PageOrientation, PaperName } from '@qor/core/editing';
import type { SheetEditor } from '../edit';
import { PAPER_SIZES } from '../page-setup';
import { MAX_ROW_POINTS } from '../rows';
import type { Axis } from './shift';

/** How many rows or columns after the first one get a new size at once. */
const MAX_RESIZED = 1000;

export interface Resizing {
  axis: Axis;
  from: number;
  to: number;
  /** Points for rows, pixels for columns. */
  size: number;
}

export interface PageChange {
  orientation?: PageOrientation;
  fit?: PageFit;
  paper?: PaperName;
}

export function resize({ sheet }: SheetEditor, { axis, from, to, size }: Resizing): void {
  // A request for rows 5 to 5000 ends at 1005 without an error, and one whose `to` lies before
  // `from` changes nothing.
  const last = Math.min(to, from + MAX_RESIZED, axis === 'row' ? MAX_ROW : MAX_COLUMN);
  for (let number = from; number <= last; number += 1) {
    if (axis === 'row') sheet.setRowHeight(number, Math.min(size, MAX_ROW_POINTS));
    else sheet.setColumnWidth(number, size);
  }
}

export function changePage({ sheet }: SheetEditor, { orientation, fit, paper }: PageChange): void {
  // A setting that is left out keeps what the sheet has.
  if (orientation) sheet.orientation = orientation;
  if (fit) sheet.fit = fit;
  if (paper) sheet.paper = PAPER_SIZES[paper];
}
