import { cellName } from '@qor/core/cells';
import { OfficeArchive } from '../archive';
import type { XmlElement } from '../xml';
import { serializeXml } from '../xml-writer';
import type { Sheet } from './sheet';
import { Workbook } from './workbook';

const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml';

const STYLES = `<styleSheet><fonts><font><sz val="11"/><name val="Calibri"/></font></fonts>
  <cellXfs><xf/><xf numFmtId="4"/><xf numFmtId="14"/><xf numFmtId="9"/></cellXfs></styleSheet>`;

/** Relationships r1, r2 and so on, each given by its type and its target. */
export function relationships(...targets: [type: string, target: string][]): string {
  const entries = targets.map(
    ([type, target], index) =>
      `<Relationship Id="r${index + 1}" Type="${RELATION}/${type}" Target="${target}"/>`,
  );
  return `<Relationships>${entries.join('')}</Relationships>`;
}

/**
 * The parts of a workbook with the sheets "Sheet1", "Sheet2" and so on, each given by what stands in its
 * worksheet. The formats 0 to 3 are General, #,##0.00, a date and a percentage. `parts` adds and replaces.
 */
export function packageOf(sheets: string[], parts: Record<string, string | undefined> = {}): OfficeArchive {
  const all = {
    '[Content_Types].xml': `<Types><Override PartName="/xl/workbook.xml" ContentType="${WORKBOOK_TYPE}"/></Types>`,
    '_rels/.rels': relationships(['officeDocument', 'xl/workbook.xml']),
    'xl/workbook.xml': `<workbook><sheets>${sheets
      .map((_, index) => `<sheet name="Sheet${index + 1}" r:id="r${index + 1}"/>`)
      .join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships(
      ...sheets.map((_, index): [string, string] => ['worksheet', `sheet${index + 1}.xml`]),
      ['styles', 'styles.xml'],
      ['sharedStrings', 'strings.xml'],
    ),
    'xl/styles.xml': STYLES,
    ...Object.fromEntries(
      sheets.map((inside, index) => [`xl/sheet${index + 1}.xml`, `<worksheet>${inside}</worksheet>`]),
    ),
    ...parts,
  };
  const archive = new OfficeArchive();
  for (const [name, text] of Object.entries(all)) {
    if (text !== undefined) archive.setBytes(name, new TextEncoder().encode(text));
  }
  return archive;
}

export function workbookOf(sheets: string[], parts?: Record<string, string | undefined>): Workbook {
  return new Workbook(packageOf(sheets, parts));
}

/** The text of an XML part. */
export const writtenXml = (root: XmlElement) => new TextDecoder().decode(serializeXml(root));

/** What the cells of a sheet hold: formulas behind "=", everything else as one would type it. */
export function contentsOf(sheet: Sheet): Record<string, string> {
  const contents: Record<string, string> = {};
  for (const [address] of sheet.cells()) {
    if (!sheet.hasContent(address)) continue;
    const formula = sheet.formula(address);
    contents[cellName(address)] = formula === null ? sheet.rawText(address) : `=${formula}`;
  }
  return contents;
}
