import type { CellAddress } from '@qor/core/cells';
import { dateToSerial } from '../formula/date-serials';
import { elements, first, textOf, type XmlElement } from '../xml';
import { unescaped } from './escapes';
import type { Sheet } from './sheet';

/** The type of a cell that states none. */
const NUMBER = 'n';

/** A piece of a cell's text in one look. The properties are the file's own element, null for plain text. */
export interface CellRun {
  text: string;
  properties: XmlElement | null;
}

/** Reads an entry of the shared strings or the text that stands in a cell itself. */
function readRuns(container: XmlElement | undefined): CellRun[] {
  const runs = elements(container, 'r');
  if (runs.length > 0) {
    return runs.map((run) => ({
      text: unescaped(textOf(first(run, 't'))),
      properties: first(run, 'rPr') ?? null,
    }));
  }
  const text = unescaped(textOf(first(container, 't')));
  return text ? [{ text, properties: null }] : [];
}

const isText = ({ attributes }: XmlElement) => attributes.t === 's' || attributes.t === 'inlineStr';

/** Where the runs of a text cell stand: among the texts that all sheets share, or in the cell itself. */
function textElement({ workbook }: Sheet, cell: XmlElement): XmlElement | undefined {
  if (cell.attributes.t !== 's') return first(cell, 'is');
  return workbook.sharedString(Number(textOf(first(cell, 'v'))));
}

export function runsOf(sheet: Sheet, address: CellAddress): CellRun[] {
  const cell = sheet.cell(address);
  if (cell && isText(cell)) return readRuns(textElement(sheet, cell));
  const text = cell ? storedText(sheet, cell) : '';
  return text ? [{ text, properties: null }] : [];
}

/** The texts of all runs together, or the value as the file states it. */
function storedText(sheet: Sheet, cell: XmlElement): string {
  if (cell.attributes.t === 'str') return unescaped(textOf(first(cell, 'v')));
  if (!isText(cell)) return textOf(first(cell, 'v'));
  const container = textElement(sheet, cell);
  if (!first(container, 'r')) return unescaped(textOf(first(container, 't')));
  return readRuns(container)
    .map((run) => run.text)
    .join('');
}

/** A date that another program wrote out, such as "2024-02-29T08:30:00", as a number of the workbook. */
export function writtenDate(text: string, uses1904: boolean): number {
  return dateToSerial(new Date(text.includes('T') ? `${text.replace(/Z$/, '')}Z` : text), uses1904);
}

/** The text as the sheet shows it. */
export function displayTextOf(sheet: Sheet, address: CellAddress): string {
  const cell = sheet.cell(address);
  if (!cell) return '';
  const text = storedText(sheet, cell);
  const type = cell.attributes.t;
  if (text === '' || isText(cell) || type === 'str' || type === 'e') return text;
  if (type === 'b') return text === '1' ? 'TRUE' : 'FALSE';
  const { workbook } = sheet;
  const number = type === 'd' ? writtenDate(text, workbook.uses1904) : Number(text);
  return Number.isNaN(number) ? text : workbook.formatNumber(number, sheet.styleIndex(address));
}

/** Files give small and large numbers an exponent, which nobody types: 0.001 is stored as 1E-3. */
const EXPONENT = /^-?[\d.]+E[+-]?\d+$/i;
const withoutExponent = new Intl.NumberFormat('en', { useGrouping: false, maximumSignificantDigits: 21 });

/** The text as one would type it: a number without its format, a date as it is shown. */
export function rawTextOf(sheet: Sheet, address: CellAddress): string {
  const cell = sheet.cell(address);
  const isNumber = (cell?.attributes.t ?? NUMBER) === NUMBER;
  if (!cell || !isNumber || sheet.workbook.styles.isDate(sheet.styleIndex(address))) {
    return sheet.displayText(address);
  }
  const text = textOf(first(cell, 'v'));
  return EXPONENT.test(text) ? withoutExponent.format(text as `${number}`) : text;
}
