import { elements, first, isNamed, sibling, type XmlElement } from '../xml';
import { write } from '../xml-writer';

/** The lists of a styles part that cell formats are made of, in the order in which they must stand. */
const LISTS = ['numFmts', 'fonts', 'fills', 'borders', 'cellStyleXfs', 'cellXfs'] as const;
export type StyleList = 'fonts' | 'fills' | 'borders' | 'cellXfs';

/** What the lists begin with in every workbook: a cell without a format has the first of each. */
function firstEntries(root: XmlElement): Record<StyleList, XmlElement[]> {
  const node = (name: string, attributes = {}, children: XmlElement[] = []) =>
    sibling(root, name, attributes, children);
  return {
    fonts: [node('font', {}, [node('sz', { val: '11' }), node('name', { val: 'Calibri' })])],
    fills: ['none', 'gray125'].map((patternType) => node('fill', {}, [node('patternFill', { patternType })])),
    borders: [node('border')],
    cellXfs: [node('xf')],
  };
}

const ENTRY_NAMES = { fonts: 'font', fills: 'fill', borders: 'border', cellXfs: 'xf' } as const;

/** The entries that indexes count. One that is wrapped in `mc:AlternateContent` counts as its `mc:Fallback`. */
export function entriesOf(root: XmlElement, name: StyleList): XmlElement[] {
  return elements(first(root, name))
    .flatMap((node) => (isNamed(node, 'AlternateContent') ? elements(first(node, 'Fallback')) : node))
    .filter((node) => isNamed(node, ENTRY_NAMES[name]));
}

/** Puts a list at its place among the others. */
export function addList(root: XmlElement, list: XmlElement, name: (typeof LISTS)[number]): void {
  const earlier = LISTS.slice(0, LISTS.indexOf(name)).flatMap((before) => first(root, before) ?? []);
  root.children.splice(earlier.length === 0 ? 0 : root.children.indexOf(earlier.at(-1)!) + 1, 0, list);
}

/** Some programs leave out lists that are needed as soon as a cell is formatted. Tells whether one was missing. */
export function completeLists(root: XmlElement): boolean {
  let wasMissing = false;
  for (const [name, entries] of Object.entries(firstEntries(root)) as [StyleList, XmlElement[]][]) {
    let list = first(root, name);
    if (entriesOf(root, name).length > 0) continue;
    if (!list) {
      list = sibling(root, name);
      addList(root, list, name);
    }
    list.children = entries;
    setCount(list, entries.length);
    wasMissing = true;
  }
  return wasMissing;
}

export function setCount(list: XmlElement, count: number): void {
  if (list.attributes.count) list.attributes.count = String(count);
}

export function writtenForm(node: XmlElement): string {
  const output = { text: '' };
  write(node, output);
  return output.text;
}
