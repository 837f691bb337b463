import { rangeContains } from '@qor/core/cells';
import type { CellReaders } from '../calculation/cell-readers';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import type { ChangedFormats } from '../changed-formats';
import { referencesOf } from '../editing/own-row';
import { OPEN_FORMATS } from './content';
import type { FieldTarget } from './target';
import { withDecimals } from './write';

/** SUM(B5:B9), C4-B4. */
const SUM = /^(?:(?:SUM|SUBTOTAL)\([^()]+\)|[-+$A-Z\d]+)$/i;

/** Shows 5,5 below the 3,5 and 2 that were typed. What the lines calculate is rounded as the form has it. */
export function dressSums(calculated: readonly FieldTarget[], formats: ChangedFormats): void {
  const sums = new Set<unknown>();
  for (const { sheet, address } of calculated) {
    const formula = readableFormula(sheet, address) ?? '';
    const value = storedValue(sheet, address);
    const added = SUM.test(formula) ? (referencesOf(formula) ?? []) : [];
    const isTyped = added.every(({ sheet: other, from: { row, column } }) => {
      const cell = row && column ? { row, column } : null;
      return !other && cell && (!sheet.hasFormula(cell) || sums.has(sheet.cell(cell)));
    });
    const { styles } = sheet.workbook;
    const index = sheet.styleIndex(address);
    if (added.length === 0 || !isTyped || typeof value !== 'number' || styles.isDate(index)) continue;
    sums.add(sheet.cell(address));
    const code = withDecimals(styles.formatCode(index), value);
    sheet.setStyle(
      address,
      formats.change(index, code, () => styles.withNumberFormat(index, code)),
    );
  }
}

/**
 * Shows what a formula copies from a filled cell as that cell does, unless the formula's cell has a format of its own:
 * the day on the second copy of a receipt would be 46086. The formulas must be worked out.
 */
export function dressCopies(
  readers: CellReaders,
  filled: readonly FieldTarget[],
  formats: ChangedFormats,
): void {
  const shown = new Map<number, FieldTarget[]>();
  const add = (target: FieldTarget) => {
    const value = storedValue(target.sheet, target.address);
    if (typeof value !== 'number') return;
    const same = shown.get(value);
    if (same) same.push(target);
    else shown.set(value, [target]);
  };
  for (const target of filled) add(target);
  if (shown.size === 0) return;

  for (const { sheet, address, areas } of readers.copies) {
    const { styles } = sheet.workbook;
    const index = sheet.styleIndex(address);
    const value = storedValue(sheet, address);
    if (typeof value !== 'number' || !OPEN_FORMATS.includes(styles.formatCode(index))) continue;
    const source = shown
      .get(value)
      ?.find((target) =>
        areas.some((area) => area.sheet === target.sheet && rangeContains(area.range, target.address)),
      );
    const code = source && styles.formatCode(source.sheet.styleIndex(source.address));
    if (code === undefined || OPEN_FORMATS.includes(code)) continue;
    const format = formats.change(index, `copy ${code}`, () => styles.withNumberFormat(index, code));
    sheet.setStyle(address, format);
    add({ sheet, address });
  }
}
