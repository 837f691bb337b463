/*
 * Gathers the faults of a workbook in one list, which stays empty when none is found. The
 * validator's findings come first, then broken relationships and worksheet faults part by part.
 * The sheet checks are generators that yield a message and go on, so one run can report several
 * faults.
 */
import validate from '@ooxml-tools/validate';
import { type CellRange, parseCell, parseRange } from '@qor/core/cells';
import { OfficeArchive } from '../archive';
import { attribute, elements, first, textOf, type XmlElement } from '../xml';

/**
 * Both ends belong to a range: A1:B2 and B2:C3 overlap, since they share B2.
 */
const overlap = (one: CellRange, other: CellRange) =>
  one.from.row <= other.to.row &&
  other.from.row <= one.to.row &&
  one.from.column <= other.to.column &&
  other.from.column <= one.to.column;

function* cellFaults(row: XmlElement, styleCount: number): Generator<string> {
  let column = 0;
  for (const cell of elements(row, 'c')) {
    const { r = '', s, t } = cell.attributes;
    const address = parseCell(r ?? '');
    if (address?.row !== Number(row.attributes.r) || address.column <= column) yield `${r} is out of order`;
    // An address that can't be parsed leaves the last good column as the mark for the next cell.
    column = address?.column ?? column;
    // Styles count from 0, so with 5 formats s="5" is already a fault. Without an s the comparison
    // is with NaN and passes.
    if (Number(s) >= styleCount) yield `${r} has no style`;
    if (!t && !Number.isFinite(Number(textOf(first(cell, 'v'))))) yield `${r} holds no number`;
  }
}

function* sheetFaults(root: XmlElement, styleCount: number): Generator<string> {
  let last = 0;
  for (const row of elements(first(root, 'sheetData'), 'row')) {
    if (Number(row.attributes.r) <= last) yield `row ${row.attributes.r} is out of order`;
    last = Number(row.attributes.r);
    yield* cellFaults(row, styleCount);
  }
  const columns = elements(first(root, 'cols'), 'col');
  for (const [index, { attributes }] of columns.entries()) {
    // The first column has none before it, and a comparison with NaN is false.
    if (Number(attributes.min) <= Number(columns[index - 1]?.attributes.max)) yield 'columns overlap';
  }
  const merges = elements(first(root, 'mergeCells')).map((node) => parseRange(attribute(node, 'ref')!)!);
  for (const [index, merge] of merges.entries()) {
    // Looking only at earlier merges tests each pair once and keeps a merge from meeting itself.
    if (merges.slice(0, index).some((other) => overlap(merge, other))) yield `merge ${index} overlaps`;
  }
}

/** What would make Excel repair a workbook: the findings of the Open XML validator, and what it doesn't look at. */
export async function workbookFaults(bytes: Uint8Array): Promise<unknown[]> {
  const faults: unknown[] = await validate(Uint8Array.from(bytes), 'xlsx');
  const archive = OfficeArchive.open(bytes);
  const styleCount = elements(first(archive.xml('xl/styles.xml'), 'cellXfs')).length;
  for (const name of archive.parts.keys()) {
    for (const { target } of archive.relationships(name).values()) {
      if (!archive.has(target)) faults.push(`${name} leads to the missing ${target}`);
    }
    if (!/worksheets\/[^/]+\.xml$/.test(name)) continue;
    for (const fault of sheetFaults(archive.xml(name)!, styleCount)) faults.push(`${name}: ${fault}`);
  }
  return faults;
}
