import { parseCell } from '@qor/core/cells';
import { OfficeArchive } from '../../archive';
import { CellError, type SingleValue } from '../../formula/values';
import { element, type XmlElement } from '../../xml';
import type { Sheet } from '../sheet';
import { Workbook } from '../workbook';
import { recalculate } from './calculate';
import { storedValue } from './stored-value';

const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const WORKBOOK_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml';

/** By the name of the cell. A text that begins with "=" is a formula; its stored result may stand behind it. */
export type TestCells = Record<string, SingleValue | [formula: string, stored: SingleValue]>;

function relationships(targets: readonly (readonly [type: string, target: string])[]): XmlElement {
  const entries = targets.map(([type, target], index) =>
    element('Relationship', { Id: `r${index}`, Type: `${RELATION}/${type}`, Target: target }),
  );
  return element('Relationships', {}, entries);
}

function readCell(content: TestCells[string]): [formula?: string, stored?: SingleValue] {
  if (Array.isArray(content)) return content;
  return typeof content === 'string' && content.startsWith('=') ? [content] : [undefined, content];
}

function fillSheet(sheet: Sheet, cells: TestCells): void {
  for (const [name, content] of Object.entries(cells)) {
    const address = parseCell(name)!;
    const [formula, stored] = readCell(content);
    sheet.setFormula(address, formula?.slice(1) ?? '');
    if (stored !== undefined) sheet.setResult(address, stored);
    if (formula === undefined) sheet.cell(address)!.children.shift();
  }
}

/** A workbook of these sheets, and of these names for formulas. */
export function workbookOf(
  sheets: Readonly<Record<string, TestCells>>,
  names: Readonly<Record<string, string>> = {},
): Workbook {
  const archive = new OfficeArchive();
  const sheetNames = Object.keys(sheets);
  const worksheets = sheetNames.map((_, index) => ['worksheet', `sheet${index}.xml`] as const);
  const parts = {
    '[Content_Types].xml': element('Types', {}, [element('Override', { ContentType: WORKBOOK_TYPE })]),
    '_rels/.rels': relationships([['officeDocument', 'workbook.xml']]),
    '_rels/workbook.xml.rels': relationships([...worksheets, ['styles', 'styles.xml']]),
    'styles.xml': element('styleSheet'),
    'workbook.xml': element('workbook', {}, [
      element(
        'sheets',
        {},
        sheetNames.map((name, index) => element('sheet', { name, id: `r${index}` })),
      ),
      element(
        'definedNames',
        {},
        Object.entries(names).map(([name, text]) => element('definedName', { name }, [text])),
      ),
    ]),
  };
  for (const [name, root] of Object.entries(parts)) archive.setXml(name, root);
  for (const [, name] of worksheets) archive.setXml(name, element('worksheet', {}, [element('sheetData')]));
  const workbook = new Workbook(archive);
  for (const sheet of workbook.sheets) fillSheet(sheet, sheets[sheet.name]!);
  return workbook;
}

/** What cells of the first sheet hold after a calculation in the night of 5 March 2024, errors by their code. */
export function resultsOf(workbook: Workbook, ...names: string[]): SingleValue[] {
  recalculate(workbook, { now: new Date(2024, 2, 5, 23, 30, 0, 750) });
  return names.map((name) => {
    const value = storedValue(workbook.sheets[0]!, parseCell(name)!);
    return value instanceof CellError ? value.code : value;
  });
}

/** The result of a formula in Z30 beside these cells, "kept" when it cannot be worked out. */
export function resultOf(
  formula: string,
  cells: TestCells = {},
  names?: Record<string, string>,
): SingleValue {
  return resultsOf(workbookOf({ Sheet1: { ...cells, Z30: [`=${formula}`, 'kept'] } }, names), 'Z30')[0]!;
}
