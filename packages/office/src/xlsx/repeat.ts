import { type CellAddress, type CellRange, cellName, parseCell } from '@qor/core/cells';
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillItem } from '@qor/core/template-values';
import { cutText } from '@qor/core/text';
import { readFigure, readQuantity } from '@qor/core/typed-numbers';
import type { Warnings } from '../page-items';
import type { WarningCode } from '../page-model';
import { type SheetEdit, SheetEditor } from './edit';
import { movedCell } from './editing/moved-cell';
import { followLastLine, joinAddends, sumLine, takeInLines } from './filling/line-mentions';
import {
  copyConstants,
  emptyRowsBelow,
  filledCells,
  type GrowingList,
  hasGap,
  isOfLine,
  type ListLines,
  linesOf,
  openDrawnLines,
  unrepeatableFormula,
} from './filling/list-lines';
import {
  doubtfulNames,
  emptyOldLines,
  forgetFirstLine,
  hasOldLines,
  type ListRow,
  oldListOf,
  readRows,
  rowsText,
  sortRows,
} from './filling/old-lines';
import type { Sheet } from './sheet';
import type { Workbook } from './workbook';

const copyItems = (items: readonly FillItem[]) =>
  items.map((item) => ({ ...item, field: { ...item.field } }));

const isOn = (sheet: string) => (item: FillItem) => item.field.sheet === sheet;

/** Tells items where their cells are after an edit; the cell of a deleted one is empty. */
function follow(items: readonly FillItem[], edit: SheetEdit): void {
  for (const { field } of items) field.cell = movedCell(field.cell, edit) ?? '';
}

/** The lowest list comes first, so that rows added or deleted for one do not move those still to come. */
function listsWithRows(items: readonly FillItem[]): GrowingList[] {
  const lists = new Map<string, GrowingList & { columns: Set<number> }>();
  for (const { field, offset } of items) {
    const address = field.isRepeated ? parseCell(field.cell) : null;
    if (!address) continue;
    const key = `${address.row}!${field.sheet}`;
    const list = lists.get(key) ?? { sheet: field.sheet, row: address.row, count: 0, columns: new Set() };
    lists.set(key, list);
    list.count = Math.max(list.count, offset);
    list.columns.add(address.column);
  }
  return [...lists.values()].sort((a, b) => b.row - a.row);
}

/** Sends the items of the further lines from the list row to rows of their own. */
function spread(items: readonly FillItem[], { row }: GrowingList): void {
  for (const { field, offset } of items) {
    const address = field.isRepeated && offset > 0 ? parseCell(field.cell) : null;
    if (address?.row === row) field.cell = cellName({ ...address, row: row + offset });
  }
}

/**
 * A mark that shares its cell with marks of a list, but is asked once, has its value in every line. So has the customer of
 * the heading, whose mark also stands in a column of the list.
 */
function repeatShared(sheet: Sheet, items: readonly FillItem[], list: ListLines): FillItem[] {
  const { row, count, columns } = list;
  const isOfEach = ({ source }: TemplateField, cell: CellAddress) =>
    columns.has(cell.column) ||
    (source === 'pattern' && isOfLine(list, cell.column) && sheet.range(cell).to.row === row);
  return items.flatMap((item) => {
    const address = item.field.isRepeated ? null : parseCell(item.field.cell);
    if (address?.row !== row || !isOfEach(item.field, address)) return [];
    return Array.from({ length: count }, (_, index) => {
      const cell = cellName({ ...address, row: row + index + 1 });
      return { ...item, field: { ...item.field, cell }, offset: index + 1 };
    });
  });
}

/** The columns of a list in which no amounts were typed; among amounts, "-" and "miễn phí" are none. */
function textColumns(items: readonly FillItem[], { row }: GrowingList): ReadonlySet<number> {
  const columnsOf = (isAmount: boolean) =>
    items.flatMap(({ field, value }) => {
      const cell = parseCell(field.cell);
      const isOne = Boolean(readFigure(value) || readQuantity(value));
      return cell?.row === row && value !== '' && isOne === isAmount ? [cell.column] : [];
    });
  const amounts = columnsOf(true);
  return new Set(columnsOf(false).filter((column) => !amounts.includes(column)));
}

/** Whether an item of a list takes two rows: the next one has fields of it too, or a merged cell that reaches there. */
function isTorn(sheet: Sheet, list: ListLines, drawn: number, own: readonly FillItem[]): boolean {
  const { row, count } = list;
  const isNext = ({ field }: FillItem) => {
    const address = field.isRepeated ? parseCell(field.cell) : null;
    return address?.row === row + 1 && isOfLine(list, address.column);
  };
  const reaches = ({ from, to }: CellRange) =>
    from.row === row && to.row > row + drawn && isOfLine(list, from.column);
  return own.some(isNext) || (count > drawn && sheet.merges.some(reaches));
}

/** Whether the marks of a list also stand in a row that is not repeated, and so shows its first line alone. */
function isShownOnce(items: readonly FillItem[], list: ListLines): boolean {
  const rowOf = ({ field }: FillItem) => `${parseCell(field.cell)?.row}!${field.sheet}`;
  const isOfList = (item: FillItem) => item.field.isRepeated && rowOf(item) === `${list.row}!${list.sheet}`;
  const patterns = new Set(items.filter(isOfList).map(({ field }) => `{${field.label}}`));
  const counts = new Map<string, number>();
  for (const item of items) {
    const { isRepeated, source, pattern } = item.field;
    if (isRepeated || source !== 'pattern' || !patterns.has(pattern)) continue;
    counts.set(rowOf(item), (counts.get(rowOf(item)) ?? 0) + 1);
  }
  return [...counts.values()].some((count) => count >= Math.min(patterns.size, 2));
}

/**
 * Makes room for every line of every list and gives the items with the cells in which they end up. A line without a
 * formula of its list would be missing in the totals: none is added, and one that the form has drawn gives a warning.
 * `copiedRows` are those into which the form has copied the marks of a list: "7!Sheet1"; null where its old lines are known.
 */
export function addRows(
  workbook: Workbook,
  items: readonly FillItem[],
  warnings?: Warnings,
  copiedRows: ReadonlySet<string> | null = new Set(),
): FillItem[] {
  const placed = copyItems(items);
  for (const found of listsWithRows(placed)) {
    const sheet = workbook.sheet(found.sheet);
    if (!sheet) continue;
    const own = placed.filter(isOn(found.sheet));
    const taken = new Set(own.map(({ field }) => field.cell));
    const list = linesOf(sheet, found);
    const isCopied = (row: number) => copiedRows?.has(`${row}!${found.sheet}`) ?? false;
    const free = emptyRowsBelow(sheet, list, taken, isCopied);
    if (copiedRows && hasOldLines(sheet, found, own, free)) warnings?.add('listOldLines');
    if (list.count === 0) continue;
    const formula = unrepeatableFormula(sheet, list, free);
    if (isTorn(sheet, list, free, own)) warnings?.add('listRows');
    const editor = new SheetEditor(workbook, list.sheet);
    if (free > 0) {
      editor.unshare();
      openDrawnLines(sheet, list, free);
      takeInLines(sheet, list, list.row + free);
    }
    if (list.count > free) {
      if (formula) {
        const details = { cell: cellName(formula), reason: 'listFormula' };
        throw new DomainError(ErrorCode.TEMPLATE_CELL, 'A formula of the list looks at other rows', details);
      }
      const insertion = { row: list.row + free, count: list.count - free };
      if (free === 0) sumLine(sheet, list, textColumns(own, list));
      else joinAddends(sheet, list, insertion.row);
      const beside = sheet.merges.filter(({ from, to }) => from.row < to.row && to.row === insertion.row);
      editor.insertRows({
        ...insertion,
        allowsTables: true,
        isOfLine: (column) => isOfLine(list, column),
      });
      // "Duyệt" beside all lines stands beside the new ones too.
      sheet.removeMerges(beside);
      sheet.addMerges(beside.map(({ from, to }) => ({ from, to: { ...to, row: to.row + insertion.count } })));
      followLastLine(sheet, list, insertion.row);
      follow(own, { kind: 'insertRows', ...insertion });
    }
    if (isShownOnce(placed, list)) warnings?.add('listCopies');
    spread(own, list);
    placed.push(...repeatShared(sheet, own, list));
    copyConstants(sheet, list, taken);
    if (formula && hasGap(sheet, list, formula)) warnings?.add('listFormulas');
  }
  return placed;
}

const MOST_QUOTED = 40;
const shortened = (text: string) => (text.length > MOST_QUOTED ? `${cutText(text, MOST_QUOTED)}…` : text);

/** `items` are those of the sheet of the list. */
function clearList(
  workbook: Workbook,
  list: GrowingList,
  items: readonly FillItem[],
  warnings?: Warnings,
): void {
  const { sheet: name } = list;
  const sheet = workbook.sheet(name)!;
  const lines = oldListOf(sheet, list, items);
  if (sheet.dataRows(list.row)) sheet.showAllRows();
  const rows = readRows(sheet, lines, items);
  const isOnlySheet = workbook.sheets.filter(({ isHidden }) => !isHidden).length === 1;
  const tell = (code: WarningCode, rows: readonly Pick<ListRow, 'row'>[], words: readonly string[] = []) => {
    if (rows.length === 0) return;
    const quoted = words.map((text) => `“${shortened(text)}”`).join(', ');
    const place = quoted ? `${rowsText(rows)} (${quoted})` : rowsText(rows);
    warnings?.add(code, isOnlySheet ? place : `${name}: ${place}`);
  };
  if (rows[0]?.row !== list.row) {
    // A blank form. Where the work of last month still stands in its frame, an empty row parts it from the headings.
    const parted = rows.filter(({ isFramed, hasResult }) => isFramed && hasResult);
    tell('listOldLines', parted);
    // "Ghi rõ lý do nếu trễ" gives way to what the first work says there.
    const isInstruction = (cell: CellAddress) =>
      lines.taken.has(cellName(cell)) && /\p{L}{2}/u.test(sheet.displayText(cell));
    const instructions = filledCells(sheet, lines).filter(isInstruction);
    const words = instructions.map((cell) => sheet.displayText(cell).trim());
    tell('listClearedLines', instructions.slice(0, 1), words);
    return;
  }
  const { old, duties, left } = sortRows(rows);
  // Elsewhere all work that isn't finished may say nothing.
  const sayStates = items.some(({ field }) => field.label === 'task.status');
  tell('listClearedLines', old, sayStates ? doubtfulNames(old) : []);
  tell('listOldLines', left);

  const above = duties.at(-1)?.row ?? 0;
  const row = old[0]?.row ?? above + 1;
  const editor = new SheetEditor(workbook, name);
  if (above > 0 && emptyRowsBelow(sheet, { ...lines, row: above, count: 1 }, lines.taken) === 0) {
    const insertion = { row: above, count: 1 };
    editor.insertRows({ ...insertion, allowsTables: true, isOfLine: (column) => isOfLine(lines, column) });
    follow(items, { kind: 'insertRows', ...insertion });
  }
  for (const { field } of items) {
    const address = field.isRepeated ? parseCell(field.cell) : null;
    if (address?.row === list.row) field.cell = cellName({ ...address, row });
  }
  if (above > 0) return;

  const own = { ...lines, row };
  const last = old.at(-1)!.row;
  forgetFirstLine(sheet, own, last);
  if (last === row) return;
  editor.unshare();
  joinAddends(sheet, own, last, true);
  if (emptyOldLines(sheet, own, last)) return;
  const deletion = { row: row + 1, count: last - row };
  editor.deleteRows({ ...deletion, allowsTables: true });
  follow(items, { kind: 'deleteRows', ...deletion });
}

/** Takes the lines of an earlier filling away, and leaves out the items whose cells went with them. */
export function clearLists(workbook: Workbook, items: readonly FillItem[], warnings?: Warnings): FillItem[] {
  const placed = copyItems(items);
  for (const list of listsWithRows(placed)) {
    if (workbook.sheet(list.sheet)) clearList(workbook, list, placed.filter(isOn(list.sheet)), warnings);
  }
  return placed.filter(({ field }) => field.cell !== '');
}

/** Only the rows with data of a table can be repeated, not its headings or its totals. */
export function checkList(
  workbook: Workbook,
  field: Pick<TemplateField, 'sheet' | 'cell' | 'isRepeated'>,
): 'listInTable' | null {
  const address = field.isRepeated ? parseCell(field.cell) : null;
  const sheet = workbook.sheet(field.sheet);
  if (!address || !sheet) return null;
  const isInTable = sheet
    .tables()
    .some(({ range: { from, to } }) => address.row >= from.row && address.row <= to.row);
  return isInTable && !sheet.dataRows(address.row) ? 'listInTable' : null;
}
