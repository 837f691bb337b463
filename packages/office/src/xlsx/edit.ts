import type { OfficeArchive } from '../archive';
import type { FontMetrics } from '../font-metrics';
import { recalculate } from './calculation/calculate';
import { DefinedNames } from './calculation/defined-names';
import { ChangedFormats } from './changed-formats';
import { type Formatting, formatCells } from './editing/cell-formats';
import { type Clearing, clear } from './editing/clear';
import { type ColumnsDeletion, type ColumnsInsertion, deleteColumns, insertColumns } from './editing/columns';
import { growWrittenRows } from './editing/grow-rows';
import { type Merging, merge, unmerge } from './editing/merge';
import { ownFormulas } from './editing/own-formulas';
import { type CellsPaste, pasteCells } from './editing/paste-cells';
import { refuse } from './editing/refusal';
import { deleteRows, insertRows, type RowsDeletion, type RowsInsertion } from './editing/rows';
import { type CellEntry, pasteTexts, setCell, type TextsPaste } from './editing/set-cell';
import { changePage, type PageChange, type Resizing, resize } from './editing/sizes';
import type { Sheet } from './sheet';
import { Workbook } from './workbook';

const EDITS = [
  'insertRows',
  'deleteRows',
  'insertColumns',
  'deleteColumns',
  'resize',
  'clear',
  'paste',
  'pasteCells',
  'merge',
  'unmerge',
  'format',
  'setCell',
  'page',
] as const satisfies readonly (keyof SheetEditor)[];

type EditKind = (typeof EDITS)[number];

/** One change of a sheet, called as the step of the editor that makes it. Cells and ranges are A1 texts. */
export type SheetEdit = { [Kind in EditKind]: { kind: Kind } & Parameters<SheetEditor[Kind]>[0] }[EditKind];

/** Changes one sheet of an open workbook. It is made for one edit. */
export class SheetEditor {
  readonly workbook: Workbook;
  readonly archive: OfficeArchive;
  readonly sheet: Sheet;
  readonly formats: ChangedFormats;
  #names: DefinedNames | null = null;
  #sharesFormulas = true;

  constructor(workbook: Workbook, sheetName: string) {
    this.workbook = workbook;
    this.archive = workbook.archive;
    this.sheet = workbook.sheet(sheetName) ?? refuse('sheet');
    this.formats = new ChangedFormats(workbook);
  }

  get names(): DefinedNames {
    this.#names ??= new DefinedNames(this.workbook);
    return this.#names;
  }

  /** Must come before formulas are moved, copied or overwritten. */
  unshare(): void {
    if (this.#sharesFormulas) ownFormulas(this.workbook);
    this.#sharesFormulas = false;
  }

  /** Spreadsheet programs work the order out anew when it is missing, and call a file damaged where it is wrong. */
  forgetCalculationOrder(): void {
    this.workbook.removePart('calcChain');
  }

  insertRows(options: RowsInsertion): void {
    insertRows(this, options);
  }

  deleteRows(options: RowsDeletion): void {
    deleteRows(this, options);
  }

  insertColumns(options: ColumnsInsertion): void {
    insertColumns(this, options);
  }

  deleteColumns(options: ColumnsDeletion): void {
    deleteColumns(this, options);
  }

  resize(options: Resizing): void {
    resize(this, options);
  }

  clear(options: Clearing): void {
    clear(this, options);
  }

  paste(options: TextsPaste): void {
    pasteTexts(this, options);
  }

  pasteCells(options: CellsPaste): void {
    pasteCells(this, options);
  }

  merge(options: Merging): void {
    merge(this, options);
  }

  unmerge(options: { range: string }): void {
    unmerge(this, options);
  }

  format(options: Formatting): void {
    formatCells(this, options);
  }

  setCell(options: CellEntry): void {
    setCell(this, options);
  }

  page(options: PageChange): void {
    changePage(this, options);
  }
}

/** Makes one edit in a workbook and works its formulas out at `now`. Refused edits leave nothing behind. */
export function editWorkbook(
  bytes: Uint8Array,
  sheetName: string,
  edit: SheetEdit,
  { now, metrics }: { now: Date; metrics: FontMetrics },
): Uint8Array {
  const { kind, ...options } = edit;
  if (!EDITS.includes(kind)) refuse('kind');
  const workbook = Workbook.open(bytes);
  const editor = new SheetEditor(workbook, sheetName);
  editor[kind](options as never);
  recalculate(workbook, { now });
  growWrittenRows(editor.sheet, edit, metrics);
  return workbook.save();
}
