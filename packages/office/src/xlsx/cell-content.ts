import { type CellAddress, cellName } from '@qor/core/cells';
import { CellError, type SingleValue } from '../formula/values';
import { copyOf, elements, first, localName, sibling, type XmlElement } from '../xml';
import type { CellRun } from './cell-texts';
import { escaped } from './escapes';
import type { Sheet } from './sheet';

/** The values of a cell's `t` that make it a text. */
export const TEXT_TYPES: readonly string[] = ['s', 'inlineStr', 'str'];

/** What a cell holds, apart from how it looks: its type and its elements, free to be put into other cells. */
export interface CellContent {
  type: string | null;
  children: XmlElement[];
}

const isExtension = (node: XmlElement) => localName(node) === 'extLst';

/** What other programs note about a value, such as a picture that stands for it. It means nothing for another one. */
const NOTES = ['cm', 'vm'];

function setType(cell: XmlElement, type: string | null): void {
  if (type === null) delete cell.attributes.t;
  else cell.attributes.t = type;
}

/** Replaces what a cell holds. Extensions that other programs keep in it stay. */
function replaceContent(
  sheet: Sheet,
  address: CellAddress,
  type: string | null,
  makeChildren: (cell: XmlElement) => XmlElement[],
): void {
  const cell = sheet.ensureCell(address);
  setType(cell, type);
  for (const name of NOTES) delete cell.attributes[name];
  cell.children = [...makeChildren(cell), ...elements(cell).filter(isExtension)];
  sheet.markChanged();
}

function textNode(like: XmlElement, text: string): XmlElement {
  return sibling(like, 't', { 'xml:space': 'preserve' }, [escaped(text)]);
}

export function writeRuns(sheet: Sheet, address: CellAddress, runs: readonly CellRun[]): void {
  const filled = runs.filter((run) => run.text !== '');
  if (filled.length === 0) {
    replaceContent(sheet, address, null, () => []);
    return;
  }
  replaceContent(sheet, address, 'inlineStr', (cell) => {
    const [only] = filled;
    const isPlain = filled.length === 1 && !only!.properties;
    const children = isPlain
      ? [textNode(cell, only!.text)]
      : filled.map(({ text, properties }) =>
          sibling(cell, 'r', {}, properties ? [properties, textNode(cell, text)] : [textNode(cell, text)]),
        );
    return [sibling(cell, 'is', {}, children)];
  });
}

export function writeNumber(sheet: Sheet, address: CellAddress, value: number | string): void {
  replaceContent(sheet, address, null, (cell) => [sibling(cell, 'v', {}, [String(value)])]);
}

export function writeFormula(sheet: Sheet, address: CellAddress, formula: string): void {
  replaceContent(sheet, address, null, (cell) => [sibling(cell, 'f', {}, [formula])]);
}

function stored(value: SingleValue): [type: string | null, text: string] {
  if (value instanceof CellError) return ['e', value.code];
  if (typeof value === 'string') return ['str', escaped(value)];
  if (typeof value === 'boolean') return ['b', value ? '1' : '0'];
  return [null, String(value ?? 0)];
}

/** Puts a result beside the formula that the cell holds. */
export function writeResult(sheet: Sheet, address: CellAddress, value: SingleValue): void {
  const cell = sheet.cell(address)!;
  const [type, text] = stored(value);
  const formula = elements(cell, 'f');
  setType(cell, type);
  cell.children = [...formula, sibling(cell, 'v', {}, [text]), ...elements(cell).filter(isExtension)];
  sheet.markChanged();
}

export function contentOf(sheet: Sheet, address: CellAddress): CellContent {
  const cell = sheet.cell(address);
  const children = elements(cell).filter((child) => !isExtension(child));
  return { type: cell?.attributes.t ?? null, children: children.map(copyOf) };
}

export function putContent(sheet: Sheet, address: CellAddress, { type, children }: CellContent): void {
  replaceContent(sheet, address, type, () => children.map(copyOf));
}

/** Moves everything but the look to another cell. */
export function moveContent(sheet: Sheet, from: CellAddress, to: CellAddress): void {
  const source = sheet.cell(from)!;
  const target = sheet.ensureCell(to);
  if (source === target) return;
  for (const name of ['t', ...NOTES]) {
    target.attributes[name] = source.attributes[name];
    delete source.attributes[name];
  }
  target.children = source.children;
  source.children = [];
  const formula = first(target, 'f');
  if (formula?.attributes.t === 'array') formula.attributes.ref = cellName(to);
}
