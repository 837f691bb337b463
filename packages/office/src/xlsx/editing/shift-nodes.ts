import { parseRange } from '@qor/core/cells';
import { elements, first, isYes, localName, textOf, type XmlElement } from '../../xml';
import type { Shift } from './shift';
import { shiftAnchor } from './shift-parts';

type ShiftNode = (node: XmlElement, shift: Shift) => void;

const FIRST_CELL = 'A1';
const SPACES = /\s+/;

/** What is left of a list of ranges. */
function shiftRanges(ranges: string, shift: Shift, isRange?: boolean): string[] {
  return ranges.split(SPACES).flatMap((range) => (range && shift.text(range, true, isRange)) || []);
}

function shiftRef(node: XmlElement, shift: Shift): void {
  const range = node.attributes.ref && shift.text(node.attributes.ref);
  if (range) node.attributes.ref = range;
  else if (range === null) node.isGone = true;
}

/** A merged range never takes new rows in, and is none any more when one cell is left of it. */
function shiftMerge(node: XmlElement, shift: Shift): void {
  const range = shift.text(node.attributes.ref ?? '', false);
  const [from, to] = range?.split(':') ?? [];
  if (range === null || from === to) node.isGone = true;
  else node.attributes.ref = range;
}

/** In extensions the ranges are the text of an element of their own. */
function shiftSqref(node: XmlElement, shift: Shift, isRange?: boolean): void {
  const holder = first(node, 'sqref');
  const ranges = node.attributes.sqref ?? textOf(holder).trim();
  if (!ranges) return;
  const left = shiftRanges(ranges, shift, isRange).join(' ');
  if (!left) node.isGone = true;
  else if (holder) holder.children = [left];
  else node.attributes.sqref = left;
}

/** New rows look like the one above them and take the same entries, so rules for that row alone hold for them too. */
function shiftRule(node: XmlElement, shift: Shift): void {
  shiftSqref(node, shift, true);
}

/** A group of small charts in cells has other children too, which must not be left without a chart. */
function shiftSparklines(group: XmlElement, shift: Shift): void {
  const charts = elements(first(group, 'sparklines'));
  group.isGone = charts.every((chart) => shiftRanges(textOf(first(chart, 'sqref')), shift).length === 0);
}

/** Where a part of what is selected is gone, only the active cell stays selected. */
function shiftSelection({ attributes }: XmlElement, shift: Shift): void {
  const ranges = (attributes.sqref ?? FIRST_CELL).trim();
  const left = shiftRanges(ranges, shift);
  const active = shift.text(attributes.activeCell ?? FIRST_CELL);
  const isWhole = active !== null && left.length === ranges.split(SPACES).length;
  attributes.activeCell = active ?? FIRST_CELL;
  attributes.sqref = isWhole ? left.join(' ') : attributes.activeCell;
  if (!isWhole) delete attributes.activeCellId;
}

/** The cells that an array formula fills, and those in which a table of results tries out its values. */
function shiftFormulaCells({ attributes }: XmlElement, shift: Shift): void {
  for (const name of ['ref', 'r1', 'r2']) {
    const range = attributes[name];
    if (range) attributes[name] = shift.text(range) ?? range;
  }
}

/** The conditions of a filter name their columns by the distance from its first one. */
function shiftFilter(filter: XmlElement, shift: Shift): void {
  const start = parseRange(filter.attributes.ref ?? '')?.from.column;
  shiftRef(filter, shift);
  if (start === undefined || shift.axis === 'row') return;
  const newStart = parseRange(filter.attributes.ref ?? '')!.from.column;
  for (const condition of elements(filter, 'filterColumn')) {
    const column = start + Number(condition.attributes.colId);
    const moved = shift.span(column, column);
    if (moved) condition.attributes.colId = String(moved[0] - newStart);
    else condition.isGone = true;
  }
}

/** Two page breaks may come to stand at one place when the rows between them are deleted; one of them is left. */
function shiftBreaks(list: XmlElement, shift: Shift): void {
  const breaks = new Map<number, XmlElement>();
  for (const node of elements(list, 'brk')) {
    const id = Number(node.attributes.id);
    const place = shift.span(id, id)?.[0] ?? id;
    node.attributes.id = String(place);
    breaks.set(place, node);
  }
  const left = [...breaks.values()];
  if (left.length === elements(list).length) return;
  const byHand = left.filter((node) => isYes(node.attributes.man));
  list.children = left;
  list.attributes.count = String(left.length);
  list.attributes.manualBreakCount = String(byHand.length);
}

/** The elements of a worksheet that speak of cells. */
const SHIFTS: ReadonlyMap<string, ShiftNode> = new Map<string, ShiftNode>([
  ['mergeCell', shiftMerge],
  ['conditionalFormatting', shiftRule],
  ['dataValidation', shiftRule],
  ['hyperlink', shiftRef],
  ['autoFilter', shiftFilter],
  ['ignoredError', shiftSqref],
  ['protectedRange', shiftSqref],
  ['selection', shiftSelection],
  ['dimension', shiftRef],
  ['sparkline', shiftSqref],
  ['sparklineGroup', shiftSparklines],
  ['f', shiftFormulaCells],
  ['from', shiftAnchor],
  ['to', shiftAnchor],
  ['rowBreaks', (node, shift) => shift.axis === 'row' && shiftBreaks(node, shift)],
  ['colBreaks', (node, shift) => shift.axis === 'column' && shiftBreaks(node, shift)],
]);

/** Moves the cells that an element names, and marks it as gone when none are left. */
export function shiftNode(node: XmlElement, shift: Shift): void {
  SHIFTS.get(localName(node))?.(node, shift);
}
