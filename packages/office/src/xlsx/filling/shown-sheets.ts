import type { CellAddress } from '@qor/core/cells';
import { normalizeSearchText } from '@qor/core/text';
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
  /** Whether the user lets documents have the sheet; undefined where nobody has said so. */
  isUsed(sheet: string): boolean | undefined;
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

/** What authors call a sheet into which one only types, one that is only printed, and one for their own eyes. */
const INPUT =
  /^(?:nhap(?: (?:lieu|du lieu|so lieu|thong tin))?|input|data|du lieu|so lieu|thong tin(?: chung)?)$/;
const PRINT = /^(?:(?:(?:ban|mau|trang) )?in|print)(?!\p{L})/u;
const INTERNAL = /noi bo|loi nhuan|gia von|(?<!\p{L})lai(?!\p{L})/u;

const isNamed = ({ name }: Sheet, words: RegExp) => words.test(normalizeSearchText(name));

/**
 * By the name of each sheet that only prints what is typed into others, as "In" does beside "Nhập", the names of those: it is
 * the paper itself. What else calculates from a form, as the profit behind a quotation, may be for nobody else's eyes.
 */
export function printedSheets(workbook: Workbook, readBy = sheetReader(workbook)): Map<string, string[]> {
  const seen = workbook.sheets.filter(({ isHidden }) => !isHidden);
  const inputs = seen.filter((sheet) => isNamed(sheet, INPUT));
  const printed = new Map<string, string[]>();
  for (const sheet of seen) {
    const typed = isNamed(sheet, PRINT) ? seen : inputs;
    if (typed.length === 0 || isNamed(sheet, INTERNAL)) continue;
    const sources = new Set(readBy(sheet));
    for (const source of sources) if (source.isHidden) for (const other of readBy(source)) sources.add(other);
    const names = typed.filter((source) => source !== sheet && sources.has(source)).map(({ name }) => name);
    if (names.length > 0) printed.set(sheet.name, names);
  }
  return printed;
}

/**
 * The chosen sheets, and those without fields that go with them: what prints them, and what the user ticked, such as the
 * payslip behind a timesheet. What also looks at a form that wasn't chosen, as the summary of twelve months does, stays away.
 */
export function shownSheets(workbook: Workbook, { chosen, forms, isUsed }: SheetChoice): string[] {
  const isForm = ({ name }: Sheet) => forms.has(name);
  const others = workbook.sheets.filter((sheet) => !sheet.isHidden && !isForm(sheet));
  if (others.length === 0) return [...chosen];
  const readBy = sheetReader(workbook);
  const printed = printedSheets(workbook, readBy);
  const followed = others.filter((other) => {
    if (!(isUsed(other.name) ?? printed.get(other.name)?.some((name) => forms.has(name)))) return false;
    const sources = new Set([other]);
    for (const sheet of sources) if (!isForm(sheet)) for (const read of readBy(sheet)) sources.add(read);
    return [...sources].every((source) => !isForm(source) || chosen.includes(source.name));
  });
  return [...chosen, ...followed.map(({ name }) => name)];
}
