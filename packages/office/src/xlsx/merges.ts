import { type CellAddress, type CellRange, cellName, parseRange } from '@qor/core/cells';
import { elements, first, localName, sibling, type XmlElement, type XmlNode } from '../xml';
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

const nameOf = ({ from, to }: CellRange) => `${cellName(from)}:${cellName(to)}`;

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

  add(ranges: readonly CellRange[]): void {
    if (ranges.length === 0) return;
    const list = first(this.#root, 'mergeCells') ?? this.#addList();
    for (const range of ranges) {
      const node = sibling(list, 'mergeCell', { ref: nameOf(range) });
      list.children.push(node);
      this.#nodes.set(range, node);
      this.#index?.add(range);
    }
    list.attributes.count = String(countElements(list));
    this.ranges = [...this.ranges, ...ranges];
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

  remove(ranges: readonly CellRange[]): void {
    const wanted = new Set(ranges.map(nameOf));
    const gone = new Set<XmlNode>();
    for (const range of this.ranges) {
      if (!wanted.delete(nameOf(range))) continue;
      gone.add(this.#nodes.get(range)!);
      this.#nodes.delete(range);
    }
    if (gone.size === 0) return;
    const list = first(this.#root, 'mergeCells')!;
    list.children = list.children.filter((child) => !gone.has(child));
    const count = countElements(list);
    list.attributes.count = String(count);
    if (count === 0) this.#root.children.splice(this.#root.children.indexOf(list), 1);
    this.ranges = this.ranges.filter((range) => this.#nodes.has(range));
    this.#index = null;
  }
}
