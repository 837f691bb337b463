/*
 * Turns a laid-out sheet into the XML tree of a worksheet part. `worksheet` collects the views,
 * columns, cells, filter, merges, data bars and print settings from one `SheetLayout`, and
 * `sheetData` wraps the rows, which a generator writes out as text instead of building a node per
 * cell. `bareWorksheet` takes the same path for the rows but leaves out everything around them.
 * Nothing is kept between calls, but the row generator inside a result runs out after one pass, so
 * a returned tree can be written once.
 */
import { columnName } from '@qor/core/cells';
import type { TableValue } from '@qor/core/tables';
import { RELATIONSHIPS_NAMESPACE, SPREADSHEET_NAMESPACE } from '../new-package';
import { escaped } from '../xlsx/escapes';
import { element, type XmlElement } from '../xml';
import { encode, type WrittenElement } from '../xml-writer';
import { type LayoutRow, ROW_POINTS, type SheetLayout } from './sheet-layout';
import { COLORS, TYPED_TEXT } from './style-sheet';

/** A sheet with charts and no more rows than this is printed on one page, so that no page break cuts a chart. */
const MAX_ROWS_AT_ONCE = 60;
const A4 = '9';
const BAR_COLOR = 'FF8FCBC3';
/** In inches. */
const MARGINS = { left: '0.4', right: '0.4', top: '0.5', bottom: '0.6', header: '0.3', footer: '0.3' };
/**
 * `&L` and `&R` open the left and the right section; `&P/&N` prints the page and the number of
 * pages, as in 2/5.
 */
const FOOTER = '&LQOR&R&P/&N';

/** Texts are inline strings, so one that begins with "=" is never taken for a formula. */
function cellXml(ref: string, value: TableValue, style: number): string {
  const start = `<c r="${ref}" s="${style}"`;
  // An empty cell is still written, since its style carries fill and borders.
  if (value === null || value === '') return `${start}/>`;
  // Not a mere type test: NaN and the infinities have no numeric form in a cell, so they fall
  // through and are written as text.
  if (Number.isFinite(value)) return `${start}><v>${value}</v></c>`;
  return `${start} t="inlineStr"><is><t xml:space="preserve">${encode(escaped(String(value)))}</t></is></c>`;
}

function* rowsXml(rows: readonly LayoutRow[]): Generator<string> {
  const letters: string[] = [];
  for (const [index, { cells, height }] of rows.entries()) {
    const number = String(index + 1);
    // The letters are kept from row to row and grow with the widest row so far: a first row of
    // three cells adds A, B and C, and a later row of two adds nothing.
    while (letters.length < cells.length) letters.push(columnName(letters.length + 1));
    const size = height === undefined ? '' : ` ht="${height}" customHeight="1"`;
    const content = cells.map(([value, style], column) => cellXml(letters[column] + number, value, style));
    yield `<row r="${number}"${size}>${content.join('')}</row>`;
  }
}

function sheetData(rows: readonly LayoutRow[]): WrittenElement {
  return { name: 'sheetData', attributes: {}, children: [{ pieces: rowsXml(rows) }] };
}

function sheetViews({ fixedHeader }: SheetLayout): XmlElement {
  const view = element('sheetView', { showGridLines: '0', workbookViewId: '0' });
  if (fixedHeader !== null) {
    // With a `fixedHeader` of 3, rows 1 to 3 stay in place and the part that scrolls begins at A4.
    const below = { ySplit: String(fixedHeader), topLeftCell: `A${fixedHeader + 1}` };
    view.children.push(element('pane', { ...below, activePane: 'bottomLeft', state: 'frozen' }));
  }
  return element('sheetViews', {}, [view]);
}

function columnNodes({ sheet, widths }: SheetLayout): XmlElement[] {
  // Column positions at which at least one block has a typed column. A position is the index
  // within the block, so blocks below each other share it, and a block without columns adds none.
  const typed = new Set(
    sheet.blocks.flatMap(({ columns = [] }) =>
      columns.flatMap(({ isTyped }, index) => (isTyped ? index : [])),
    ),
  );
  return widths.map((width, index) => {
    const number = String(index + 1);
    // The style on the column itself reaches cells that no row writes, such as those below the
    // table. For other columns this is `false`, which spreads to nothing.
    const style = typed.has(index) && { style: String(TYPED_TEXT) };
    return element('col', { min: number, max: number, width: String(width), ...style, customWidth: '1' });
  });
}

/**
 * The scale is fixed from 0 to 1, so a bar shows its own value and does not change with the other
 * rows. `index` comes from `map` and gives the rules of a sheet different priorities.
 */
function dataBar(sqref: string, index: number): XmlElement {
  const bar = element('dataBar', {}, [
    element('cfvo', { type: 'num', val: '0' }),
    element('cfvo', { type: 'num', val: '1' }),
    element('color', { rgb: BAR_COLOR }),
  ]);
  const rule = element('cfRule', { type: 'dataBar', priority: String(index + 1) }, [bar]);
  return element('conditionalFormatting', { sqref }, [rule]);
}

function printSettings({ sheet, charts, rows }: SheetLayout): XmlElement[] {
  // A `fitToHeight` of 0 leaves the number of pages open. A sheet with a chart and 60 rows is
  // squeezed onto one page; with 61 rows it is fitted to the width alone.
  const isOnePage = charts.length > 0 && rows.length <= MAX_ROWS_AT_ONCE;
  return [
    element('printOptions', { horizontalCentered: '1' }),
    element('pageMargins', MARGINS),
    element('pageSetup', {
      paperSize: A4,
      orientation: sheet.isLandscape ? 'landscape' : 'portrait',
      fitToWidth: '1',
      fitToHeight: isOnePage ? '1' : '0',
    }),
    element('headerFooter', {}, [element('oddFooter', {}, [FOOTER])]),
  ];
}

/** The children stand in the order of `CT_Worksheet`: Excel repairs a sheet that has another. */
export function worksheet(layout: SheetLayout): WrittenElement {
  const { widths, rows, filter, merges, bars, charts } = layout;
  const mergeCells = merges.map((ref) => element('mergeCell', { ref }));
  const children = [
    element('sheetPr', {}, [
      element('tabColor', { rgb: `FF${COLORS.accent}` }),
      element('pageSetUpPr', { fitToPage: '1' }),
    ]),
    sheetViews(layout),
    element('sheetFormatPr', { defaultRowHeight: String(ROW_POINTS) }),
    widths.length > 0 && element('cols', {}, columnNodes(layout)),
    sheetData(rows),
    filter !== null && element('autoFilter', { ref: filter }),
    merges.length > 0 && element('mergeCells', { count: String(merges.length) }, mergeCells),
    ...bars.map(dataBar),
    ...printSettings(layout),
    charts.length > 0 && element('drawing', { 'r:id': 'rId1' }),
  ];
  // Parts that a sheet does without stand as `false` in the list and are dropped here, so no empty
  // `cols` or `mergeCells` is written. The `rId1` of the drawing relies on `addSheets` linking the
  // drawing as the sheet's sole relationship.
  return {
    name: 'worksheet',
    attributes: { xmlns: SPREADSHEET_NAMESPACE, 'xmlns:r': RELATIONSHIPS_NAMESPACE },
    children: children.filter((child) => child !== false),
  };
}

/** A sheet of nothing but cells. */
export function bareWorksheet(rows: readonly LayoutRow[]): WrittenElement {
  return { name: 'worksheet', attributes: { xmlns: SPREADSHEET_NAMESPACE }, children: [sheetData(rows)] };
}

/** A sheet's name as a reference begins with it. */
export const sheetPrefix = (name: string) => `'${name.replaceAll("'", "''")}'!`;
