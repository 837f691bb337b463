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
  /** Whether the user wants documents to have a sheet without fields, which may show what is typed into others. */
  isAdded(sheet: string, showsValues: boolean): boolean;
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

/** Gives the names of the forms whose values a sheet shows, also by way of other sheets. */
export function formReader(workbook: Workbook, forms: ReadonlySet<string>): (sheet: Sheet) => string[] {
  const isForm = ({ name }: Sheet) => forms.has(name);
  const readBy = sheetReader(workbook);
  return (sheet) => {
    const sources = new Set([sheet]);
    for (const source of sources) {
      if (!isForm(source)) for (const read of readBy(source)) sources.add(read);
    }
    return [...sources].filter(isForm).map(({ name }) => name);
  };
}

/**
 * The chosen sheets, and those without fields that the user wants with them, such as the payslip behind a timesheet. What
 * also looks at a form that wasn't chosen, as the summary of twelve months does, stays away.
 */
export function shownSheets(workbook: Workbook, { chosen, forms, isAdded }: SheetChoice): string[] {
  const formsOf = formReader(workbook, forms);
  const added = workbook.sheets.filter((sheet) => {
    const { name, isHidden } = sheet;
    if (isHidden || forms.has(name) || !isAdded(name, true)) return false;
    const shown = formsOf(sheet);
    return isAdded(name, shown.length > 0) && shown.every((form) => chosen.includes(form));
  });
  return [...chosen, ...added.map(({ name }) => name)];
}
