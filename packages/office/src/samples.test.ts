/*
 * Runs the real files of the samples folder through rendering, recalculation and saving. The
 * folder is read while the tests are collected, so a file dropped into it is tested without
 * further code, unless it ends in ".md". Files listed in REFUSED must throw their code; the others
 * are rendered, and the workbooks among them are also recalculated and edited.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { cellName } from '@qor/core/cells';
import { describe, expect, it } from 'vitest';
import { OfficeArchive } from './archive';
import { textsOf } from './docx/test-file';
import { createFontMetrics } from './font-metrics';
import { renderFile } from './render-file';
import { recalculate } from './xlsx/calculation/calculate';
import { storedValue } from './xlsx/calculation/stored-value';
import { Workbook } from './xlsx/workbook';

const SAMPLES = new URL('../samples/', import.meta.url);
/** The sample that is refused, with its code. All others open. */
const REFUSED: Readonly<Record<string, string>> = {
  '59021.xlsx': 'TEMPLATE_INVALID',
  'protect.xlsx': 'TEMPLATE_UNSUPPORTED',
};

const files = readdirSync(SAMPLES).filter((name) => !name.endsWith('.md'));
const opened = files.filter((name) => !REFUSED[name]);
const workbooks = opened.filter((name) => name.endsWith('.xlsx'));
const read = (name: string) => new Uint8Array(readFileSync(new URL(name, SAMPLES)));
/**
 * No font is ever found by this lookup, so the layout does not depend on fonts of the machine.
 */
const render = (name: string) => renderFile(read(name), name, { metrics: createFontMetrics(() => null) })!;

it.each(Object.entries(REFUSED))('%s is refused', (name, code) => {
  expect(() => render(name)).toThrow(expect.objectContaining({ code }));
});

it.each(opened)('%s has sound pages, with every word inside them', (name) => {
  const { pages, images } = render(name);
  const items = pages.flatMap((page) => page.items.map((item) => ({ page, item })));
  // A NaN or infinite number in an item, or an image id without data in the result, makes the item
  // broken.
  const broken = items.filter(
    ({ item }) =>
      Object.values(item).some((value) => typeof value === 'number' && !Number.isFinite(value)) ||
      (item.type === 'image' && !images[item.image]),
  );
  expect(broken).toEqual([]);
  if (!name.endsWith('.docx')) return;
  // Text that starts left of the page, runs past its right edge or lies below its bottom does not
  // count as shown, so its words turn up as lost in the check below.
  const shown = items.flatMap(({ page, item }) =>
    item.type === 'text' && item.x >= 0 && item.x + item.width <= page.width && item.y <= page.height
      ? item.text
      : [],
  );
  // The shown pieces are joined without a separator, so a word that was split over neighbouring
  // items is still found.
  const words = textsOf(read(name)).flatMap((text) => text.split(/\s+/));
  expect(words.filter((word) => !shown.join('').includes(word))).toEqual([]);
});

describe('a workbook of another program', () => {
  it.each(workbooks)('%s is worked out as that program did it', (name) => {
    const workbook = Workbook.open(read(name));
    const results = () =>
      workbook.sheets.flatMap((sheet) =>
        sheet
          .formulaCells()
          .map(
            (address) =>
              [`${sheet.name}!${cellName(address)}` as string, storedValue(sheet, address)] as const,
          ),
      );
    // Some programs leave the results to others.
    const stored = new Map(results().filter(([, value]) => value !== null));
    // The fixed moment, 15 January 2026 since months count from 0, gives each run the same clock.
    const { changed } = recalculate(workbook, { now: new Date(2026, 0, 15) });
    const names = changed.map(({ sheet, address }) => `${sheet.name}!${cellName(address)}`);
    // Only a change to a cell that had a stored result is a failure; a cell without one may well
    // get its first value here.
    expect(names.filter((cell) => stored.has(cell))).toEqual([]);
  });

  it.each(workbooks)('%s changes only where it is edited', (name) => {
    const bytes = read(name);
    const workbook = Workbook.open(bytes);
    const sheet = workbook.sheets[0]!;
    const texts = [...sheet.cells()].map(([address]) => sheet.displayText(address));
    // One row under the last cell, so the new text has to come last when the cells are read back
    // in order.
    const below = { row: sheet.lastCell().row + 1, column: 2 };
    // The leading space, the accents and the ampersand would each show a mistake in whitespace,
    // encoding or escaping.
    sheet.setRuns(below, [{ text: ' Đã duyệt & ký', properties: null }]);

    const saved = workbook.save();
    const reopened = Workbook.open(saved).sheets[0]!;
    expect([...reopened.cells()].map(([address]) => reopened.displayText(address))).toEqual([
      ...texts,
      ' Đã duyệt & ký',
    ]);
    // Parts are compared byte by byte. One that is gone after saving compares as empty bytes, and
    // the equal part count then rules out a loss that an added part does not make up for.
    const [before, after] = [OfficeArchive.open(bytes), OfficeArchive.open(saved)];
    const changed = [...before.parts.keys()].filter(
      (part) => !Buffer.from(before.bytes(part)!).equals(after.bytes(part) ?? Buffer.alloc(0)),
    );
    expect(after.parts.size).toBe(before.parts.size);
    // The changed parts must be a subset of these two; it is no failure if just one of them
    // changed.
    expect([sheet.partName, workbook.partName]).toEqual(expect.arrayContaining(changed));
  });
});
