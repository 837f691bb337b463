/*
 * Puts sample workbooks through two checks: recalculating must give the results stored in the
 * file, and writing one cell must leave the other texts and parts as they were. The list of files
 * is read while the module loads, and when it is empty the suite is skipped. Both checks go
 * through `open`; where it gives null for a refused workbook, the test ends there and passes.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { cellName } from '@qor/core/cells';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { describe, expect, test } from 'vitest';
import { OfficeArchive } from '../archive';
import { recalculate } from './calculation/calculate';
import { storedValue } from './calculation/stored-value';
import { Workbook } from './workbook';

/** Workbooks that many programs wrote, some of them damaged on purpose. They lie beside the project, if at all. */
const SAMPLES = new URL('../../../../../shared/samples/', import.meta.url);
const REFUSALS: string[] = [
  ErrorCode.TEMPLATE_INVALID,
  ErrorCode.TEMPLATE_UNSUPPORTED,
  ErrorCode.TEMPLATE_OLD_FORMAT,
  ErrorCode.TEMPLATE_TOO_LARGE,
];

/**
 * The names are encoded because they are resolved as URLs later: unencoded, "a#1.xlsx" would point
 * at a file called "a".
 */
const files = existsSync(SAMPLES)
  ? ['xlsx/', 'forms/'].flatMap((folder) =>
      readdirSync(new URL(folder, SAMPLES))
        .filter((name) => name.endsWith('.xlsx'))
        .map((name) => folder + encodeURIComponent(name)),
    )
  : [];

function open(bytes: Uint8Array): Workbook | null {
  try {
    return Workbook.open(bytes);
  } catch (error) {
    // These expectations throw out of the catch block, so a TypeError or a code outside `REFUSALS`
    // fails the test instead of counting as a refusal.
    expect(error).toBeInstanceOf(DomainError);
    expect(REFUSALS).toContain((error as DomainError).code);
    return null;
  }
}

/** The formulas whose results the program that wrote the file left to others. */
function withoutResult(workbook: Workbook): Set<string> {
  const names = workbook.sheets.flatMap((sheet) =>
    sheet
      .formulaCells()
      .filter((address) => storedValue(sheet, address) === null)
      .map((address) => `${sheet.name}!${cellName(address)}`),
  );
  return new Set(names);
}

describe.skipIf(files.length === 0)('a workbook of another program', () => {
  test.each(files)('%s is worked out as that program did it', (file) => {
    const workbook = open(readFileSync(new URL(file, SAMPLES)));
    if (!workbook) return;
    const missing = withoutResult(workbook);
    const { changed } = recalculate(workbook, { now: new Date(2026, 0, 15) });
    const results = changed
      .map(({ sheet, address, value }) => [`${sheet.name}!${cellName(address)}`, value] as const)
      .filter(([name]) => !missing.has(name));
    expect(results).toEqual([]);
  });

  test.each(files)('%s is refused, or opens and changes only where it is edited', (file) => {
    const bytes = readFileSync(new URL(file, SAMPLES));
    const workbook = open(bytes);
    if (!workbook) return;
    const sheet = workbook.sheets[0]!;
    const texts = [...sheet.cells()].map(([address]) => sheet.displayText(address));
    // One row below the last cell, so that the new text comes last when the reopened cells are
    // listed in order.
    const below = { row: sheet.lastCell().row + 1, column: 2 };
    sheet.setRuns(below, [{ text: ' Đã duyệt & ký', properties: null }]);

    const saved = workbook.save();
    const reopened = Workbook.open(saved).sheets[0]!;
    expect([...reopened.cells()].map(([address]) => reopened.displayText(address))).toEqual([
      ...texts,
      ' Đã duyệt & ký',
    ]);
    const [before, after] = [OfficeArchive.open(bytes), OfficeArchive.open(saved)];
    const changed = [...before.parts.keys()].filter(
      (name) => !Buffer.from(before.bytes(name)!).equals(after.bytes(name) ?? Buffer.alloc(0)),
    );
    expect(after.parts.size).toBe(before.parts.size);
    // Reads the other way round: a changed part must be one of these two, but neither of them has
    // to change. A part lost in saving compares as empty bytes and so counts as changed.
    expect([sheet.partName, workbook.partName]).toEqual(expect.arrayContaining(changed));
  });
});
