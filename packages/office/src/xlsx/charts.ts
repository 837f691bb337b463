/*
 * Finds the chart parts of a workbook by following relationships from sheets to drawings to
 * charts, and rewrites the values cached in them from the current cells. Each cache is paired with
 * the formula beside it, which is resolved to one sheet and range. Results are read as they are
 * stored, so any recalculation has to come first.
 */
import { type CellRange, parseRange } from '@qor/core/cells';
import { FormulaError } from '../formula/formula-error';
import { parseReference } from '../formula/references';
import { first, sibling, textOf, walk, type XmlElement } from '../xml';
import { sheetNamed } from './calculation/sheet-names';
import { storedValue } from './calculation/stored-value';
import { cellsOf } from './ranges';
import type { Sheet } from './sheet';
import type { Workbook } from './workbook';

/** The parts of all charts, also of those that have a sheet for themselves. */
export function chartParts({ archive, partName }: Workbook): string[] {
  const related = (part: string, ...types: string[]) =>
    [...archive.relationships(part).values()]
      .filter(({ type, target }) => types.includes(type) && archive.has(target))
      .map(({ target }) => target);
  return related(partName, 'worksheet', 'chartsheet')
    .flatMap((sheet) => related(sheet, 'drawing'))
    .flatMap((drawing) => related(drawing, 'chart', 'chartEx'));
}

/** Null for what names no single range, such as several areas at once. */
function drawnRange(workbook: Workbook, reference: string): { sheet: Sheet; range: CellRange } | null {
  try {
    const sheet = sheetNamed(workbook, parseReference(reference).sheet ?? '');
    // Without a "!" lastIndexOf gives -1, so the slice starts at 0 and keeps the whole text.
    const range = parseRange(reference.slice(reference.lastIndexOf('!') + 1));
    return sheet && range && { sheet, range };
  } catch (error) {
    // A reference that cannot be parsed only leaves its cache as it was; other errors still
    // surface.
    if (error instanceof FormulaError) return null;
    throw error;
  }
}

/** The points as `c:numCache` and `c:strCache` hold them. */
function pointsOf(cache: XmlElement, sheet: Sheet, range: CellRange, isNumeric: boolean): XmlElement[] {
  const texts = [...cellsOf(range)].map((address) => {
    const value = isNumeric ? storedValue(sheet, address) : sheet.displayText(address);
    // In a numeric cache, a cell that holds a text, a truth value or an error becomes a gap, while
    // 0 stays as "0".
    return typeof value === (isNumeric ? 'number' : 'string') ? String(value) : '';
  });
  // The index is taken before blanks are dropped, so later points keep their position: 5, blank, 7
  // gives idx 0 and 2 with a count of 3.
  const points = texts.flatMap((text, index) =>
    text === '' ? [] : sibling(cache, 'pt', { idx: String(index) }, [sibling(cache, 'v', {}, [text])]),
  );
  return [sibling(cache, 'ptCount', { val: String(texts.length) }), ...points];
}

/** Charts keep the values that they drew last, which previews and protected views show without calculating. */
export function storeDrawnValues(workbook: Workbook): void {
  for (const part of chartParts(workbook)) {
    walk(workbook.archive.xml(part)!, (node) => {
      const numbers = first(node, 'numCache');
      const cache = numbers ?? first(node, 'strCache');
      const drawn = cache && drawnRange(workbook, textOf(first(node, 'f')));
      if (!drawn) return;
      const format = first(cache, 'formatCode');
      const points = pointsOf(cache, drawn.sheet, drawn.range, numbers !== undefined);
      // The number format is carried over and stays ahead of the count and the points.
      cache.children = format ? [format, ...points] : points;
      workbook.archive.markChanged(part);
    });
  }
}
