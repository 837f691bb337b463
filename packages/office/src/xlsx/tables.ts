import { type CellRange, parseRange } from '@qor/core/cells';
import { attribute, elements, first, isYes, localName, type XmlElement } from '../xml';
import { unescaped } from './escapes';
import type { Sheet } from './sheet';

export interface RowSpan {
  from: number;
  to: number;
}

interface TablePart {
  partName: string;
  root: XmlElement;
}

/** Each once: a small file can name the same one thousands of times. */
function tableParts({ workbook: { archive }, partName: owner }: Sheet): TablePart[] {
  const relationships = [...archive.relationships(owner).values()].filter(({ type }) => type === 'table');
  return [...new Set(relationships.map(({ target }) => target))].flatMap((partName) => {
    const root = archive.xml(partName);
    return root ? { partName, root } : [];
  });
}

const rangeOf = (node: XmlElement | undefined) => parseRange(attribute(node, 'ref') ?? '');
const hasHeader = (table: XmlElement) => attribute(table, 'headerRowCount') !== '0';

export function tableRanges(sheet: Sheet): CellRange[] {
  return tableParts(sheet).flatMap(({ root }) => rangeOf(root) ?? []);
}

export interface TableShape {
  name: string;
  range: CellRange;
  /** The rows between the headings and the totals. */
  data: RowSpan;
  /** The headings in lower case. */
  columns: string[];
}

export function describeTables(sheet: Sheet): TableShape[] {
  return tableParts(sheet).flatMap(({ root }) => {
    const range = rangeOf(root);
    const totals = Number(attribute(root, 'totalsRowCount') ?? 0);
    if (!range) return [];
    return {
      name: attribute(root, 'displayName') ?? '',
      range,
      data: { from: range.from.row + (hasHeader(root) ? 1 : 0), to: range.to.row - totals },
      columns: elements(first(root, 'tableColumns')).map((column) =>
        unescaped(attribute(column, 'name') ?? '').toLowerCase(),
      ),
    };
  });
}

const filteredRange = (sheet: Sheet) => rangeOf(first(sheet.root, 'autoFilter'));

/** Whether the sheet's own filter has a row among its headings or its data. */
export function isFiltered(sheet: Sheet, row: number): boolean {
  const range = filteredRange(sheet);
  return range !== null && row >= range.from.row && row <= range.to.row;
}

/** The rows with data of the table or the filter that holds a row. */
export function dataRowsAround(sheet: Sheet, row: number): RowSpan | null {
  const spans = describeTables(sheet).map(({ data }) => data);
  const filter = filteredRange(sheet);
  if (filter) spans.push({ from: filter.from.row + 1, to: filter.to.row });
  return spans.find(({ from, to }) => row >= from && row <= to) ?? null;
}

/** The headings of each table, which must not be empty: the workbook would be damaged. */
export function headingRanges(sheet: Sheet): CellRange[] {
  return tableParts(sheet).flatMap(({ root }) => {
    const range = hasHeader(root) ? rangeOf(root) : null;
    return range ? { from: range.from, to: { ...range.to, row: range.from.row } } : [];
  });
}

export function isHiddenRow(sheet: Sheet, row: number): boolean {
  return isYes(sheet.rows.get(row)?.node.attributes.hidden);
}

/** Tells of a row whether a filter hides it. */
export function filteredOut(sheet: Sheet): (row: number) => boolean {
  const filters = [sheet.root, ...tableParts(sheet).map(({ root }) => root)].map((owner) =>
    first(owner, 'autoFilter'),
  );
  const ranges = filters.flatMap((filter) => (first(filter, 'filterColumn') && rangeOf(filter)) ?? []);
  return (row) => isHiddenRow(sheet, row) && ranges.some(({ from, to }) => row > from.row && row <= to.row);
}

/** Takes the conditions out of a filter and tells whether it had any. */
function clearFilter(filter: XmlElement | undefined): boolean {
  const kept = filter?.children.filter(
    (child) => typeof child === 'string' || localName(child) !== 'filterColumn',
  );
  if (!filter || kept!.length === filter.children.length) return false;
  filter.children = kept!;
  return true;
}

export function clearFilters(sheet: Sheet): void {
  const { archive } = sheet.workbook;
  let wasFiltered = clearFilter(first(sheet.root, 'autoFilter'));
  for (const { partName, root } of tableParts(sheet)) {
    if (!clearFilter(first(root, 'autoFilter'))) continue;
    archive.markChanged(partName);
    wasFiltered = true;
  }
  if (!wasFiltered) return;
  for (const { node } of sheet.rows.values()) delete node.attributes.hidden;
  sheet.markChanged();
}
