import type { CellAddress } from '@qor/core/cells';
import { parseReference } from '../../formula/references';
import { tokenize } from '../../formula/tokens';
import { readable, sheetsOf } from '../calculation/cell-readers';
import { DefinedNames } from '../calculation/defined-names';
import { TableReferences } from '../calculation/table-references';
import { readableFormula } from '../cell-formulas';
import type { Sheet } from '../sheet';
import type { Workbook } from '../workbook';

/** Which sheets of a template a document is made from. */
export interface SheetChoice {
  chosen: readonly string[];
  /** All that have fields. */
  forms: ReadonlySet<string>;
  /** Whether the user wants documents to have a sheet without fields. */
  isUsed(sheet: string): boolean;
}

const MAX_NAMES = 8;

/** Gives the sheets at which the formulas of a sheet look, also by the names of cells and tables. */
function sheetReader(workbook: Workbook): (sheet: Sheet) => ReadonlySet<Sheet> {
  const [names, tables] = [new DefinedNames(workbook), new TableReferences(workbook)];
  const known = new Map<Sheet, ReadonlySet<Sheet>>();
  return (sheet) => {
    const earlier = known.get(sheet);
    if (earlier) return earlier;
    const found = new Set<Sheet>();
    known.set(sheet, found);
    const add = (name: string | null) => {
      for (const other of sheetsOf(workbook, name, sheet)) found.add(other);
    };
    const read = (formula: string, address: CellAddress, depth: number) => {
      for (const { kind, text } of readable(() => tokenize(formula)) ?? []) {
        if (kind === 'range') add(parseReference(text).sheet);
        if (kind !== 'name' || depth > MAX_NAMES) continue;
        const meant = names.textOf(text, sheet);
        const table = meant === undefined && readable(() => tables.find(text, { sheet, address }));
        if (meant !== undefined) read(meant, address, depth + 1);
        else if (table) add(table.sheet);
      }
    };
    for (const address of sheet.formulaCells()) read(readableFormula(sheet, address) ?? '', address, 0);
    return found;
  };
}

/**
 * The chosen sheets, and those without fields that the user wants with them, such as the payslip behind a timesheet. What
 * also looks at a form that wasn't chosen, as the summary of twelve months does, stays away.
 */
export function shownSheets(workbook: Workbook, { chosen, forms, isUsed }: SheetChoice): string[] {
  const isForm = ({ name }: Sheet) => forms.has(name);
  const others = workbook.sheets.filter((sheet) => !sheet.isHidden && !isForm(sheet) && isUsed(sheet.name));
  if (others.length === 0) return [...chosen];
  const readBy = sheetReader(workbook);
  const followed = others.filter((other) => {
    const sources = new Set([other]);
    for (const sheet of sources) if (!isForm(sheet)) for (const read of readBy(sheet)) sources.add(read);
    return [...sources].every((source) => !isForm(source) || chosen.includes(source.name));
  });
  return [...chosen, ...followed.map(({ name }) => name)];
}
