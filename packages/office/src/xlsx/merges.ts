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

const isSame = (a: CellRange, b: CellRange) =>
  a.from.row === b.from.row &&
  a.from.column === b.from.column &&
  a.to.row === b.to.row &&
  a.to.column === b.to.column;

function countElements(list: XmlElement): number {
  let count = 0;
  for (const child of list.children) if (typeof child !== 'string') count += 1;
  return count;
}

/** The merged ranges of a sheet and the elements in which they stand. */
export class Merges {
  /** In the order of the file. A removal makes a new list, so that one may remove while going through it. */
  ranges: readonly CellRange[] = [];
  readonly #root: XmlElement;
  readonly #nodes = new Map<CellRange, XmlElement>();
  #index: RangeIndex | null = null;

  constructor(root: XmlElement) {
    this.#root = root;
    for (const node of elements(first(root, 'mergeCells'), 'mergeCell')) {
      const range = parseRange(node.attributes.ref ?? '');
      if (range) this.#nodes.set(range, node);
    }
    this.ranges = [...this.#nodes.keys()];
  }

  find(address: CellAddress): CellRange | undefined {
    this.#index ??= new RangeIndex(this.ranges);
    return this.#index.find(address);
  }

  add(range: CellRange): void {
    const list = first(this.#root, 'mergeCells') ?? this.#addList();
    const node = sibling(list, 'mergeCell', { ref: `${cellName(range.from)}:${cellName(range.to)}` });
    list.children.push(node);
    list.attributes.count = String(countElements(list));
    this.#nodes.set(range, node);
    this.ranges = [...this.ranges, range];
    this.#index?.add(range);
  }

  #addList(): XmlElement {
    const list = sibling(this.#root, 'mergeCells');
    const { children } = this.#root;
    const before = children.findLastIndex(
      (child) => typeof child !== 'string' && BEFORE_MERGES.has(localName(child)),
    );
    children.splice(before + 1, 0, list);
    return list;
  }

  remove(range: CellRange): void {
    const place = this.ranges.findIndex((merge) => isSame(merge, range));
    const merge = this.ranges[place]!;
    const list = first(this.#root, 'mergeCells')!;
    list.children.splice(list.children.indexOf(this.#nodes.get(merge)!), 1);
    const count = countElements(list);
    list.attributes.count = String(count);
    if (count === 0) this.#root.children.splice(this.#root.children.indexOf(list), 1);
    this.#nodes.delete(merge);
    this.ranges = this.ranges.toSpliced(place, 1);
    this.#index = null;
  }
}
