/*
 * Carries the look of filled cells over to the formula cells that depend on them, changing number
 * formats only and never a stored value. Three independent passes cover plain sums, means of
 * percentages and copies; each first gathers the filled cells that matter and returns early if
 * there are none. Sums and copies compare stored results, so calculation has to come first. In
 * both, a cell that was just dressed counts as a source for later ones, which makes the order of
 * the targets matter.
 */
import { type CellRange, rangeContains } from '@qor/core/cells';
import type { CellReaders } from '../calculation/cell-readers';
import { storedValue } from '../calculation/stored-value';
import { readableFormula } from '../cell-formulas';
import type { ChangedFormats } from '../changed-formats';
import { referencesOf } from '../editing/own-row';
import { OPEN_FORMATS } from './content';
import type { FieldTarget } from './target';
import { typedDecimals, withDecimals } from './write';

/** SUM(B5:B9), C4-B4. */
const SUM = /^(?:(?:SUM|SUBTOTAL)\([^()]+\)|[-+$A-Z\d]+)$/i;

/**
 * Shows 5,5 below the 3,5 and 2 that were typed. What the lines calculate is rounded as the form has it, and so is what
 * stood in them before.
 */
export function dressSums(
  calculated: readonly FieldTarget[],
  filled: readonly FieldTarget[],
  formats: ChangedFormats,
): void {
  const isDate = ({ sheet, address }: FieldTarget) => sheet.workbook.styles.isDate(sheet.styleIndex(address));
  // Dates are stored as numbers too, so they are kept out here; a time of day would otherwise pass
  // for decimals.
  const amounts = filled.flatMap((target) => {
    const value = storedValue(target.sheet, target.address);
    const decimals = typeof value === 'number' && !isDate(target) ? typedDecimals(value) : 0;
    return decimals > 0 ? [{ ...target, decimals }] : [];
  });
  if (amounts.length === 0) return;
  // A total that comes before a subtotal it adds doesn't see that subtotal's decimals.
  for (const target of calculated) {
    const { sheet, address } = target;
    const formula = readableFormula(sheet, address) ?? '';
    // The pattern spans the whole formula and has no "*" or "/", so B5*C5 gets no ranges and is
    // left alone.
    const ranges = (SUM.test(formula) && referencesOf(formula)) || [];
    const added = amounts.filter(
      (amount) =>
        amount.sheet === sheet &&
        ranges.some(
          ({ sheet: other, from, to }) =>
            other === null && rangeContains({ from, to: to ?? from } as CellRange, amount.address),
        ),
    );
    const value = storedValue(sheet, address);
    if (added.length === 0 || typeof value !== 'number' || isDate(target)) continue;
    // With 3.5 and 2.25 typed, the decimals are 1 and 2, so the total gets 2 and shows 5.75.
    const decimals = Math.max(...added.map((amount) => amount.decimals));
    // Another total may add this one.
    amounts.push({ ...target, decimals });
    const { styles } = sheet.workbook;
    const index = sheet.styleIndex(address);
    // Rounding first drops binary noise: 0.1+0.2 is stored as 0.30000000000000004 but is passed on
    // as 0.3.
    const code = withDecimals(styles.formatCode(index), Number(value.toFixed(decimals)));
    sheet.setStyle(
      address,
      formats.change(index, code, () => styles.withNumberFormat(index, code)),
    );
  }
}

/** AVERAGE(F5:F9), SUM(F5:F9)/COUNTA(B5:B9). */
const MEAN = /\b(?:AVERAGE|MEDIAN|MIN|MAX)|\bSUM\([^()]+\)\//i;

/** Shows the mean of 50% and 70% as 60%, unless its cell has a format of its own. */
export function dressMeans(
  calculated: readonly FieldTarget[],
  filled: readonly FieldTarget[],
  formats: ChangedFormats,
): void {
  const codeOf = ({ sheet, address }: FieldTarget) =>
    sheet.workbook.styles.formatCode(sheet.styleIndex(address));
  const rates = filled.filter((target) => codeOf(target).endsWith('%'));
  if (rates.length === 0) return;
  for (const target of calculated) {
    const { sheet, address } = target;
    const formula = readableFormula(sheet, address) ?? '';
    if (!OPEN_FORMATS.includes(codeOf(target)) || !MEAN.test(formula)) continue;
    // Only the first reference counts: in SUM(F5:F9)/COUNTA(B5:B9) that is F5:F9, while the
    // divisor says nothing about the look.
    const [cells] = referencesOf(formula) ?? [];
    const isOfRates = rates.some(
      (rate) =>
        cells?.sheet === null &&
        rate.sheet === sheet &&
        rangeContains({ from: cells.from, to: cells.to ?? cells.from } as CellRange, rate.address),
    );
    if (!isOfRates) continue;
    const format = formats.change(sheet.styleIndex(address), 'mean', (styles) =>
      styles.withNumberFormat(sheet.styleIndex(address), '0%'),
    );
    sheet.setStyle(address, format);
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
  // Keyed by stored value, because a plain copy holds exactly the number of its source.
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
    // Equal numbers alone prove nothing, as two fields may both hold 5; the source must also lie
    // in an area that the formula reads.
    const source = shown
      .get(value)
      ?.find((target) =>
        areas.some((area) => area.sheet === target.sheet && rangeContains(area.range, target.address)),
      );
    const code = source && styles.formatCode(source.sheet.styleIndex(source.address));
    if (code === undefined || OPEN_FORMATS.includes(code)) continue;
    const format = formats.change(index, `copy ${code}`, () => styles.withNumberFormat(index, code));
    sheet.setStyle(address, format);
    // Added only after its style is set, so that a copy of this copy finds the new format: with A1
    // filled, B1 =A1 and then C1 =B1 both show the date.
    add({ sheet, address });
  }
}
