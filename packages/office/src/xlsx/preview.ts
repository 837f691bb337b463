/*
 * Turns a sheet of a workbook into plain data for display: cells with their texts and spans, the
 * styles they use, sizes and page settings. A preview first works out the formulas, then builds
 * the grid and adds the ranges that other sheets refer to. The grid measures the area to show,
 * reads it cell by cell, and adds up the characters so that a small file can't swell into a huge
 * result. Building a grid directly leaves the calculation to the caller.
 */
import { type CellAddress, cellName } from '@qor/core/cells';
import type { PaperName } from '@qor/core/editing';
import { tooLarge } from '../archive';
import { referenceText } from '../formula/references';
import { typedFormula } from '../formula/typed';
import { attribute, first } from '../xml';
import { recalculate } from './calculation/calculate';
import { storedValue } from './calculation/stored-value';
import { TEXT_TYPES } from './cell-content';
import { readableFormula } from './cell-formulas';
import { numberFormatColor } from './colors';
import { formulasAbout } from './editing/formula-texts';
import { referencesOf } from './editing/own-row';
import { PAPER_SIZES } from './page-setup';
import type { Sheet } from './sheet';
import type { GridCell, SheetGrid } from './sheet-grid';
import { Workbook } from './workbook';

const MAX_ROWS = 300;
const MAX_COLUMNS = 100;
/** How far cells that only have a look widen what is shown. */
const MAX_EMPTY_COLUMNS = 50;
/**
 * Holds for each text by itself: the shown one, the raw one, the formula and every run.
 */
const MAX_TEXT = 2000;
/** Of all cells together, which may share one long text. */
const MAX_CHARACTERS = 50_000_000;
/** What the font of a run takes beside its text. */
const FONT_CHARACTERS = 100;

interface Extent {
  rows: number;
  columns: number;
  isTruncated: boolean;
}

const short = (text: string) => text.slice(0, MAX_TEXT);

/** The area that is shown: as far as there is content, a format nearby or a merged range. */
function extent(sheet: Sheet): Extent {
  let rows = 1;
  let columns = 1;
  const include = ({ row, column }: CellAddress) => {
    rows = Math.max(rows, row);
    columns = Math.max(columns, column);
  };
  for (const [address, cell] of sheet.cells()) {
    // Whole rows or columns are often formatted to the sheet's end, so a mere look counts within
    // these bounds alone.
    const isNear = address.row <= MAX_ROWS && address.column <= MAX_EMPTY_COLUMNS;
    // Content counts however far out it lies; otherwise isTruncated couldn't tell that something
    // was cut.
    if (cell.children.length > 0 || (isNear && Number(cell.attributes.s) > 0)) include(address);
  }
  // A range that ends below the last row is ignored whole, its columns too. One that is too wide
  // does count, and sets isTruncated.
  for (const { to } of sheet.merges) if (to.row <= MAX_ROWS) include(to);
  return {
    rows: Math.min(rows, MAX_ROWS),
    columns: Math.min(columns, MAX_COLUMNS),
    isTruncated: rows > MAX_ROWS || columns > MAX_COLUMNS,
  };
}

/** Null for a cell that a merged range covers. */
function readCell(sheet: Sheet, address: CellAddress, size: Extent): GridCell | null {
  const { row, column } = address;
  const { from, to } = sheet.range(address);
  // In a merged range the first cell speaks for all the others.
  if (from.row !== row || from.column !== column) return null;
  const { styles } = sheet.workbook;
  // Spans must not reach out of the grid: B299:C305 in a grid of 300 rows gets a rowSpan of 2.
  const last = { row: Math.min(to.row, size.rows), column: Math.min(to.column, size.columns) };
  const stored = readableFormula(sheet, address);
  const formula = stored === null ? null : typedFormula(stored);
  const raw = sheet.rawText(address);
  const cell: GridCell = {
    ref: cellName(address),
    row,
    column,
    rowSpan: last.row - row + 1,
    columnSpan: last.column - column + 1,
    style: sheet.styleIndex(address),
    text: short(sheet.displayText(address)),
    raw: short(raw),
    isFormula: formula !== null,
    formula: formula === null ? null : short(formula),
    isNumber: !TEXT_TYPES.includes(sheet.cell(address)?.attributes.t ?? ''),
  };
  // Measured before cutting, on the formula or else the raw text. A displayed text that alone is
  // too long doesn't set it.
  if ((formula ?? raw).length > MAX_TEXT) cell.isShortened = true;
  const color = numberFormatColor(storedValue(sheet, address), styles.formatCode(cell.style));
  if (color) cell.color = color;
  if (cell.rowSpan > 1 || cell.columnSpan > 1) {
    // The far lines of a merged range are stored with its last cell, here the last one that is
    // shown.
    const border = styles.describe(sheet.styleIndex(last)).border;
    cell.edge = { right: border?.right ?? null, bottom: border?.bottom ?? null };
  }
  const runs = sheet.runs(address);
  // Runs without any properties look like the cell itself, so they are left out; in a mixed text
  // such a run gets a null font.
  if (runs.some(({ properties }) => properties)) {
    cell.runs = runs.map(({ text, properties }) => ({
      text: short(text),
      font: properties && styles.font(properties),
    }));
  }
  return cell;
}

function charactersOf({ text, raw, formula, runs = [] }: GridCell): number {
  // The surcharge keeps many tiny runs from counting as almost nothing: ten runs of one letter
  // count 1,010.
  const ofRuns = runs.reduce((sum, run) => sum + run.text.length + FONT_CHARACTERS, 0);
  return text.length + raw.length + (formula?.length ?? 0) + ofRuns;
}

function paperName(number: number): PaperName {
  // Papers that have no name here are shown as A4.
  const known = Object.entries(PAPER_SIZES).find(([, size]) => size === number);
  return known ? (known[0] as PaperName) : 'A4';
}

/** The sheets that people see. Fails when the bytes are no workbook that can be worked with. */
export function describeWorkbook(bytes: Uint8Array): { name: string }[] {
  return Workbook.open(bytes)
    .sheets.filter((sheet) => !sheet.isHidden)
    .map(({ name }) => ({ name }));
}

/** One sheet as a grid to look at and to mark cells in. The workbook's formulas are worked out at `now`. */
export function previewSheet(workbook: Workbook, sheetName: string, { now }: { now: Date }): SheetGrid {
  // Must come before the grid is built, which reads the results from the workbook. The workbook
  // passed in is itself changed.
  recalculate(workbook, { now });
  const grid = gridOf(workbook, sheetName);
  // The grid's own name is looked up, as another sheet may have taken the place of one that wasn't
  // found.
  return { ...grid, readElsewhere: readElsewhere(workbook.sheet(grid.name)!) };
}

function readElsewhere(sheet: Sheet): string[] {
  const found = new Set<string>();
  for (const { sheet: other, formula, isHere } of formulasAbout(sheet)) {
    if (other === sheet) continue;
    for (const { sheet: name, from, to } of referencesOf(formula) ?? []) {
      // A reference without a sheet name points into the formula's own sheet, which is another one
      // here. Dropping the dollar signs lets $B$3 and B3 fall together in the set.
      if (name !== null && isHere(name))
        found.add(referenceText({ sheet: null, from, to }).replaceAll('$', ''));
    }
  }
  return [...found];
}

/** For whoever looks at several sheets of a workbook, and has worked its formulas out once. */
export function gridOf(workbook: Workbook, sheetName: string): SheetGrid {
  // An unknown name falls back to the first visible sheet, then to the first of all.
  const sheet =
    workbook.sheet(sheetName) ?? workbook.sheets.find(({ isHidden }) => !isHidden) ?? workbook.sheets[0]!;
  const size = extent(sheet);
  const cells: GridCell[] = [];
  // Style 0 is described even if no cell read has it, because cells with nothing to show are
  // missing from the list and need a look too.
  const styleIds = new Set([0]);
  let characters = 0;
  for (let row = 1; row <= size.rows; row += 1) {
    for (let column = 1; column <= size.columns; column += 1) {
      const cell = readCell(sheet, { row, column }, size);
      if (!cell) continue;
      // Counted per cell, so a text that many cells share counts each time, as it does in the
      // result. Checking inside the loop stops the work as soon as the limit is passed.
      characters += charactersOf(cell);
      if (characters > MAX_CHARACTERS) throw tooLarge();
      styleIds.add(cell.style);
      // An empty merged range without a style is kept as well, since its edge carries its span and
      // lines.
      if (cell.text !== '' || cell.style !== 0 || cell.edge) cells.push(cell);
    }
  }
  return {
    name: sheet.name,
    orientation: sheet.orientation,
    fit: sheet.fit,
    paper: paperName(sheet.paper),
    columns: Array.from({ length: size.columns }, (_, index) => sheet.columnWidth(index + 1)),
    rows: Array.from({ length: size.rows }, (_, index) => sheet.rowHeight(index + 1)),
    cells,
    styles: Object.fromEntries([...styleIds].map((index) => [index, workbook.styles.describe(index)])),
    showsGrid: attribute(first(sheet.root, 'sheetViews', 'sheetView'), 'showGridLines') !== '0',
    isTruncated: size.isTruncated,
    hasPictures: first(sheet.root, 'drawing') !== undefined,
  };
}
