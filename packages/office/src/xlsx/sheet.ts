import { type CellAddress, type CellRange, rangeContains } from '@qor/core/cells';
import type { PageFit, PageOrientation } from '@qor/core/editing';
import { POINTS_PER_PIXEL } from '@qor/core/units';
import type { SingleValue } from '../formula/values';
import { elements, first, invalidFile, isYes, localName, type XmlElement, type XmlNode } from '../xml';
import {
  type CellContent,
  contentOf,
  moveContent,
  putContent,
  writeFormula,
  writeNumber,
  writeResult,
  writeRuns,
} from './cell-content';
import { findMasters, formulaOf, type SharedMaster } from './cell-formulas';
import { findLast, indexRows, makeCell, makeRow, placeRows, type SheetRow, styleOf } from './cell-index';
import { type CellRun, displayTextOf, rawTextOf, runsOf } from './cell-texts';
import {
  copyLook,
  indexColumns,
  type Renumbering,
  renumberColumns,
  unitsOf,
  widthOf,
  writeWidth,
} from './columns';
import { Merges } from './merges';
import {
  hasPageSetup,
  readFit,
  readOrientation,
  readPaper,
  writeFit,
  writeOrientation,
  writePaper,
} from './page-setup';
import { growRows, heightOf, renumberRows, writeHeight } from './rows';
import { ownerOf, type Span } from './spans';
import { clearFilters, dataRowsAround, headingRanges, type RowSpan, tableRanges } from './tables';
import type { Workbook } from './workbook';

export interface SheetEntry {
  name: string;
  partName: string;
  isHidden: boolean;
  /** The place among all sheets of the workbook, those that are no worksheets counted too, from 0. */
  index: number;
}

/**
 * One worksheet over the tree of its part. Reading goes through an index of rows and cells; whoever moves rows or
 * cells in the tree itself calls `reset` afterwards. Only what an operation names changes in the tree.
 */
export class Sheet {
  readonly workbook: Workbook;
  readonly name: string;
  readonly partName: string;
  readonly index: number;
  isHidden: boolean;
  readonly root: XmlElement;
  readonly data: XmlElement;
  #rows: Map<number, SheetRow>;
  /** What is worked out from the tree when first asked for, and forgotten when it may have changed. */
  #masters: Map<string, SharedMaster> | null = null;
  #last: CellAddress | null = null;
  #columnSpans: Span<XmlElement>[] | null = null;
  #merges: Merges | null = null;

  constructor(workbook: Workbook, { name, partName, isHidden, index }: SheetEntry) {
    const root = workbook.archive.xml(partName);
    const data = first(root, 'sheetData');
    if (!root || localName(root) !== 'worksheet' || !data) throw invalidFile();
    this.workbook = workbook;
    this.name = name;
    this.partName = partName;
    this.index = index;
    this.isHidden = isHidden;
    this.root = root;
    this.data = data;
    this.#rows = indexRows(data);
  }

  reset(): void {
    this.#masters = null;
    this.#last = null;
    this.#columnSpans = null;
    this.#rows = indexRows(this.data);
    this.#merges = null;
  }

  markChanged(): void {
    this.workbook.archive.markChanged(this.partName);
  }

  get rows(): ReadonlyMap<number, SheetRow> {
    return this.#rows;
  }

  cell({ row, column }: CellAddress): XmlElement | null {
    return this.#rows.get(row)?.cells.get(column) ?? null;
  }

  /** The cell, made at its place when the file does not have it. */
  ensureCell(address: CellAddress): XmlElement {
    const known = this.cell(address);
    if (known) return known;
    const row = this.#rows.get(address.row) ?? makeRow(this, address.row);
    this.#rows.set(address.row, row);
    this.#last = null;
    return makeCell(this, row, address);
  }

  *cells(): Generator<[CellAddress, XmlElement]> {
    for (const [row, { cells }] of this.#rows) {
      for (const [column, cell] of cells) yield [{ row, column }, cell];
    }
  }

  /** Those that have a cell in a row, in the order of the file. */
  columnsIn(row: number): number[] {
    return [...(this.#rows.get(row)?.cells.keys() ?? [])];
  }

  cellsIn(row: number): CellAddress[] {
    return this.columnsIn(row).map((column) => ({ row, column }));
  }

  /** The last row and the last column that have a cell, which need not be the same one. */
  lastCell(): CellAddress {
    this.#last ??= findLast(this.#rows);
    return this.#last;
  }

  /** Whether the cell holds anything but a look. */
  hasContent(address: CellAddress): boolean {
    const cell = this.cell(address);
    return ['v', 'f', 'is'].some((name) => first(cell, name));
  }

  /** The index of the format that holds for the cell, also where the file has none. */
  styleIndex(address: CellAddress): number {
    return styleOf(this, address);
  }

  setStyle(address: CellAddress, index: number): void {
    this.ensureCell(address).attributes.s = String(index);
    this.markChanged();
  }

  runs(address: CellAddress): CellRun[] {
    return runsOf(this, address);
  }

  displayText(address: CellAddress): string {
    return displayTextOf(this, address);
  }

  rawText(address: CellAddress): string {
    return rawTextOf(this, address);
  }

  setRuns(address: CellAddress, runs: readonly CellRun[]): void {
    writeRuns(this, address, runs);
  }

  setNumber(address: CellAddress, value: number | string): void {
    writeNumber(this, address, value);
  }

  content(address: CellAddress): CellContent {
    return contentOf(this, address);
  }

  putContent(address: CellAddress, content: CellContent): void {
    putContent(this, address, content);
    this.#masters = null;
  }

  moveContent(from: CellAddress, to: CellAddress): void {
    moveContent(this, from, to);
    this.#masters = null;
  }

  hasFormula(address: CellAddress): boolean {
    return first(this.cell(address), 'f') !== undefined;
  }

  formula(address: CellAddress): string | null {
    return formulaOf(this, address);
  }

  /** The formula that the cells with this `si` share. */
  sharedMaster(id: string): SharedMaster | undefined {
    this.#masters ??= findMasters(this);
    return this.#masters.get(id);
  }

  formulaCells(): CellAddress[] {
    const found: CellAddress[] = [];
    for (const [row, { cells }] of this.#rows) {
      for (const [column, cell] of cells) if (first(cell, 'f')) found.push({ row, column });
    }
    return found;
  }

  setFormula(address: CellAddress, formula: string): void {
    writeFormula(this, address, formula);
    this.#masters = null;
  }

  setResult(address: CellAddress, value: SingleValue): void {
    writeResult(this, address, value);
  }

  get #merged(): Merges {
    this.#merges ??= new Merges(this.root);
    return this.#merges;
  }

  get merges(): readonly CellRange[] {
    return this.#merged.ranges;
  }

  /** The merged range that the cell lies in, else the cell alone. */
  range(address: CellAddress): CellRange {
    return this.#merged.find(address) ?? { from: address, to: address };
  }

  /** The cell that holds the value: of a merged range the first. */
  anchor(address: CellAddress): CellAddress {
    return this.range(address).from;
  }

  addMerge(range: CellRange): void {
    this.addMerges([range]);
  }

  addMerges(ranges: readonly CellRange[]): void {
    this.#merged.add(ranges);
  }

  removeMerge(range: CellRange): void {
    this.removeMerges([range]);
  }

  removeMerges(ranges: readonly CellRange[]): void {
    this.#merged.remove(ranges);
  }

  /** Renumbers rows or columns after an insert or delete. `reset` must follow. */
  moveRows(shift: Renumbering): void {
    if (shift.axis === 'row') renumberRows(this, shift);
    else renumberColumns(this, shift);
    this.#columnSpans = null;
  }

  /** Puts prepared rows, numbered one after another from `number` on, at their place. `reset` must follow. */
  addRow(number: number, ...nodes: XmlElement[]): void {
    placeRows(this, number, nodes);
  }

  removeRow(number: number, last = number): void {
    const gone = new Set<XmlNode>();
    for (let row = number; row <= last; row += 1) {
      const node = this.#rows.get(row)?.node;
      if (node) gone.add(node);
      this.#rows.delete(row);
    }
    if (gone.size > 0) this.data.children = this.data.children.filter((child) => !gone.has(child));
  }

  /** The file's entry for a column; one may speak for many columns. */
  columnNode(column: number): XmlElement | undefined {
    this.#columnSpans ??= indexColumns(this);
    return ownerOf(this.#columnSpans, column);
  }

  setColumnWidth(column: number, pixels: number): void {
    writeWidth(this, column, pixels);
    this.#columnSpans = null;
  }

  copyColumn(from: number, to: number): void {
    copyLook(this, from, to);
    this.#columnSpans = null;
  }

  columnWidth(column: number): number {
    return widthOf(this, column);
  }

  columnUnits(column: number): number {
    return unitsOf(this, column);
  }

  /** In points. */
  rangeWidth({ from, to }: CellRange): number {
    let pixels = 0;
    for (let column = from.column; column <= to.column; column += 1) pixels += widthOf(this, column);
    return pixels * POINTS_PER_PIXEL;
  }

  rowHeight(row: number): number {
    return heightOf(this, row);
  }

  setRowHeight(row: number, points: number): void {
    writeHeight(this, row, points);
  }

  growHeight(range: CellRange, points: number): void {
    growRows(this, range, points);
  }

  get orientation(): PageOrientation {
    return readOrientation(this);
  }

  set orientation(orientation: PageOrientation) {
    writeOrientation(this, orientation);
  }

  /** The number under which spreadsheet programs know the paper: 9 is A4. */
  get paper(): number {
    return readPaper(this);
  }

  set paper(paper: number) {
    writePaper(this, paper);
  }

  get fit(): PageFit {
    return readFit(this);
  }

  set fit(fit: PageFit) {
    writeFit(this, fit);
  }

  get hasPageSetup(): boolean {
    return hasPageSetup(this);
  }

  /** Whether it was in sight when the workbook was saved. */
  get isOpen(): boolean {
    const views = elements(first(this.root, 'sheetViews'), 'sheetView');
    return views.some(({ attributes }) => isYes(attributes.tabSelected));
  }

  tables(): { range: CellRange }[] {
    return tableRanges(this).map((range) => ({ range }));
  }

  dataRows(row: number): RowSpan | null {
    return dataRowsAround(this, row);
  }

  showAllRows(): void {
    clearFilters(this);
  }

  isTableHeader(address: CellAddress): boolean {
    return headingRanges(this).some((range) => rangeContains(range, address));
  }
}
