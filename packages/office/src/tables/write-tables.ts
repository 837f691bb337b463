/*
 * Builds the package of a workbook: the workbook part, the styles, a worksheet per given sheet,
 * and drawings and charts where a sheet has them. `writeTables` lays out all sheets first, gathers
 * their charts in sheet order and has `dataSheet` put the numbers into a hidden sheet. The
 * `places` it returns follow that order, and `addSheets` walks the layouts in the same order to
 * pair each chart with its place. Relationship ids and part numbers are derived from positions, so
 * the lists of sheets and links must stay in step.
 */
import type { TableSheet } from '@qor/core/tables';
import { cutText } from '@qor/core/text';
import { type Link, NewPackage, RELATIONSHIPS_NAMESPACE, SPREADSHEET_NAMESPACE } from '../new-package';
import { element, type XmlElement } from '../xml';
import { chartXml, DATA_SHEET, dataSheet, drawingXml } from './charts';
import { SheetLayout } from './sheet-layout';
import { STYLE_SHEET } from './style-sheet';
import { sheetPrefix, worksheet } from './worksheet';

const MAX_SHEET_NAME = 31;
/** Leaves room for a blank and a number. */
const NUMBERED_SHEET_NAME = 27;
/** Excel keeps this name for its list of tracked changes. */
const RESERVED_NAME = 'History';
/**
 * These are the characters that Excel refuses in a sheet name.
 */
const FORBIDDEN_IN_NAME = /[\\/?*[\]:]/g;
/** The file would lose these, and two names that differ only in them would be one. */
const UNWRITABLE = /[\0-\x1F\uFFFE\uFFFF]|\p{Surrogate}/gu;
/**
 * Excel refuses an apostrophe at either end of a name; blanks go with it, so a name of blanks ends
 * up as "Sheet".
 */
const LOOSE_ENDS = /^['\s]+|['\s]+$/g;

const WORKBOOK = 'xl/workbook.xml';
/**
 * Differs in form from the numbered `rId1`, `rId2` and so on, so it cannot clash with them.
 */
const DATA_ID = 'rIdData';

/** Names that Excel accepts, no two alike in any letter case. */
export function sheetNames(sheets: readonly Pick<TableSheet, 'name'>[]): string[] {
  // The hidden sheet's name counts as taken even when the workbook has no charts.
  const taken = new Set([DATA_SHEET, RESERVED_NAME].map((name) => name.toLowerCase()));
  return sheets.map((sheet) => {
    const clean =
      sheet.name.replace(UNWRITABLE, '').replace(FORBIDDEN_IN_NAME, '-').replace(LOOSE_ENDS, '') || 'Sheet';
    // Trimmed a second time, as the cut can leave a blank or an apostrophe at the new end.
    let name = cutText(clean, MAX_SHEET_NAME).replace(LOOSE_ENDS, '');
    for (let number = 2; taken.has(name.toLowerCase()); number += 1) {
      // Starts from `clean` again, so a third "a" becomes "a 3" and not "a 2 3". With 27
      // characters and a blank, numbers up to 999 stay within 31.
      name = `${cutText(clean, NUMBERED_SHEET_NAME)} ${number}`;
    }
    taken.add(name.toLowerCase());
    return name;
  });
}

function printTitles(names: readonly string[], layouts: readonly SheetLayout[]): XmlElement[] {
  const titles = layouts.flatMap(({ fixedHeader: row }, index) => {
    if (row === null) return [];
    const range = `${sheetPrefix(names[index]!)}$${row}:$${row}`;
    // `localSheetId` is the position of the sheet counted from 0, unlike `sheetId`, which starts
    // at 1.
    return element('definedName', { name: '_xlnm.Print_Titles', localSheetId: String(index) }, [range]);
  });
  // An empty `definedNames` element is not valid, so none is written.
  return titles.length > 0 ? [element('definedNames', {}, titles)] : [];
}

function workbookXml(layouts: readonly SheetLayout[], hasData: boolean): XmlElement {
  const names = sheetNames(layouts.map(({ sheet }) => sheet));
  // `rId1`, `rId2` and so on must lead to the worksheets in this order, which is why `writeTables`
  // lists their links first and the styles after them.
  const sheets = names.map((name, index) =>
    element('sheet', { name, sheetId: String(index + 1), 'r:id': `rId${index + 1}` }),
  );
  if (hasData) {
    const sheetId = String(sheets.length + 1);
    // The hidden sheet comes last, so it shifts neither the ids nor the `localSheetId` of the
    // others.
    sheets.push(element('sheet', { name: DATA_SHEET, sheetId, state: 'hidden', 'r:id': DATA_ID }));
  }
  return element('workbook', { xmlns: SPREADSHEET_NAMESPACE, 'xmlns:r': RELATIONSHIPS_NAMESPACE }, [
    element('sheets', {}, sheets),
    ...printTitles(names, layouts),
  ]);
}

const sheetPath = (number: number) => `worksheets/sheet${number}.xml`;

/** A drawing bears the number of its sheet, while the numbers of the charts run on through the workbook. */
function addSheets(file: NewPackage, layouts: readonly SheetLayout[], places: readonly number[]): void {
  let chartCount = 0;
  layouts.forEach((layout, index) => {
    const sheet = `xl/${sheetPath(index + 1)}`;
    file.add(sheet, 'worksheet', worksheet(layout));
    // A sheet without charts gets no drawing part, so drawing numbers can have gaps: charts on
    // sheets 1 and 3 give drawing1 and drawing3.
    if (layout.charts.length === 0) return;

    const drawing = `drawings/drawing${index + 1}.xml`;
    file.link(sheet, [{ type: 'drawing', target: `../${drawing}` }]);
    file.add(`xl/${drawing}`, 'drawing', drawingXml(layout.charts.map(({ anchor }) => anchor)));
    const links = layout.charts.map(({ chart }): Link => {
      // The counter is raised between the two uses: the first chart reads place 0 and is saved as
      // chart1.xml.
      const place = places[chartCount++]!;
      const path = `charts/chart${chartCount}.xml`;
      file.add(`xl/${path}`, 'chart', chartXml(chart, place));
      return { type: 'chart', target: `../${path}` };
    });
    // The links stand in the order of the anchors given to `drawingXml`, so that an anchor finds
    // its own chart.
    file.link(`xl/${drawing}`, links);
  });
}

/** The bytes of a new .xlsx workbook with a styled worksheet for each of the sheets. */
export function writeTables(sheets: readonly TableSheet[]): Uint8Array {
  const layouts = sheets.map((sheet) => new SheetLayout(sheet));
  // Must run through sheets and charts in the same order as `addSheets`, or charts would show each
  // other's numbers.
  const charts = layouts.flatMap((layout) => layout.charts.map(({ chart }) => chart));
  const hasData = charts.length > 0;
  const data = dataSheet(charts);

  const file = new NewPackage();
  file.link('', [{ type: 'officeDocument', target: WORKBOOK }]);
  file.add(WORKBOOK, 'workbook', workbookXml(layouts, hasData));
  file.add('xl/styles.xml', 'styles', STYLE_SHEET);
  const links = layouts.map((_, index): Link => ({ type: 'worksheet', target: sheetPath(index + 1) }));
  links.push({ type: 'styles', target: 'styles.xml' });
  if (hasData) {
    // The number after the last given sheet: with three sheets the data goes to sheet4.xml.
    const target = sheetPath(layouts.length + 1);
    links.push({ type: 'worksheet', target, id: DATA_ID });
    file.add(`xl/${target}`, 'worksheet', data.root);
  }
  file.link(WORKBOOK, links);
  addSheets(file, layouts, data.places);
  return file.save();
}
