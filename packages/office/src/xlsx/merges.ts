/*
 * Holds the merged ranges of a worksheet twice, as elements in the XML tree and as parsed ranges,
 * and changes both together. The constructor parses the elements that it finds; additions and
 * removals then edit the list element, its count and the array in one go. Lookups go through an
 * index that the first search builds, an addition extends and a removal drops.
 */
import { type CellAddress, type CellRange, cellName, parseRange } from '@qor/core/cells';
import { elements, first, localName, sibling, type XmlElement } from '../xml';
import { RangeIndex } from './range-index';

/** The children of a worksheet that stand before its merges. */
const BEFORE_MERGES = new Set([
  'sheetData',
  'sheetCalcPr',
  'sheetProtection',
  'protectedRanges',
  'scenarios',
  'autoFilter',
  'sortState',
  'dataConsolidate',
  'customSheetViews',
]);

const rangeOf = (node: XmlElement) => parseRange(node.attributes.ref ?? '');
const nameOf = ({ from, to }: CellRange) => `${cellName(from)}:${cellName(to)}`;

function countElements(list: XmlElement): number {
  let count = 0;
  for (const child of list.children) if (typeof child !== 'string') count += 1;
  return count;
}

/** The merged ranges of a sheet and the list in which its part keeps them. */
export class Merges {
  /** In the order of the file. A removal makes a new list, so that one may remove while going through it. */
  ranges: readonly CellRange[];
  readonly #root: XmlElement;
  #index: RangeIndex | null = null;

  constructor(root: XmlElement) {
    this.#root = root;
    // A ref that doesn't parse gives an empty list, which flatMap leaves out, while its element
    // stays in the tree.
    this.ranges = elements(first(root, 'mergeCells'), 'mergeCell').flatMap((node) => rangeOf(node) ?? []);
  }

  find(address: CellAddress): CellRange | undefined {
    this.#index ??= new RangeIndex(this.ranges);
    return this.#index.find(address);
  }

  add(ranges: readonly CellRange[]): void {
    if (ranges.length === 0) return;
    const list = first(this.#root, 'mergeCells') ?? this.#addList();
    for (const range of ranges) {
      list.children.push(sibling(list, 'mergeCell', { ref: nameOf(range) }));
      // Without an index there is nothing to extend: the next search builds one from ranges, which
      // hold the additions by then.
      this.#index?.add(range);
    }
    list.attributes.count = String(countElements(list));
    this.ranges = [...this.ranges, ...ranges];
  }

  #addList(): XmlElement {
    const list = sibling(this.#root, 'mergeCells');
    const { children } = this.#root;
    // With sheetPr, sheetData, autoFilter and pageMargins as children, before is 2 and the list
    // goes in at 3. When none matches, -1 puts it first.
    const before = children.findLastIndex(
      (child) => typeof child !== 'string' && BEFORE_MERGES.has(localName(child)),
    );
    children.splice(before + 1, 0, list);
    return list;
  }

  remove(ranges: readonly CellRange[]): void {
    const list = first(this.#root, 'mergeCells');
    if (!list || ranges.length === 0) return;
    // Compared by name, since the ranges parsed anew from the elements are other objects than
    // those passed in.
    const gone = new Set(ranges.map(nameOf));
    const isKept = (range: CellRange | null) => !range || !gone.has(nameOf(range));
    list.children = list.children.filter((child) => typeof child === 'string' || isKept(rangeOf(child)));
    this.ranges = this.ranges.filter(isKept);
    this.#index = null;

    const count = countElements(list);
    list.attributes.count = String(count);
    // The format wants at least one mergeCell in the list, so an empty one goes; a later addition
    // makes it again.
    if (count === 0) this.#root.children.splice(this.#root.children.indexOf(list), 1);
  }
}
