/*
 * Turns the selection and the clipboard into ready-made menu entries, and works out the edits and
 * number formats behind fill and decimal steps. An entry's onPick hands a prepared edit to `apply`
 * or calls the clipboard, so building the entries changes nothing in the sheet. Each edit is fixed
 * when its entry is built: after a change of selection the entries must be built again, or they
 * act on the old range. `fillEdit` and `stepDecimals` only return a result, undefined where there
 * is none, and leave applying it to the caller.
 */
import { NUMBER_FORMATS, type NumberFormat, type PasteMode } from '@qor/core/editing';
import { uiTexts } from '../../texts/ui-texts';
import type { IconName } from '../../ui/icons';
import type { SheetEditObject } from '../session/design-session';
import type { SheetClipboard } from './clipboard';
import type { Axis } from './grid';
import { type CellSelection, onLine, rangeRef, selectedLines } from './selection';

const texts = uiTexts.sheet;

/**
 * Splits a format into its base, its decimal zeros and its percent sign: "#,##0.00" gives "#,##0",
 * "00" and an empty text. A format of any other shape doesn't match.
 */
const NUMBER_PATTERN = /^(0|#,##0)(?:\.(0+))?(%?)$/;

export interface SheetCommand {
  icon: IconName;
  text: string;
  /** The keys that do the same. */
  hint?: string;
  /**
   * Only informs the caller: `onPick` does its work whether or not this is set.
   */
  isDisabled?: boolean;
  onPick(): void;
}

type ApplyEdit = (edit: SheetEditObject) => void;

const editCommand =
  (apply: ApplyEdit) =>
  (icon: IconName, text: string, edit: SheetEditObject, isDisabled = false): SheetCommand => ({
    icon,
    text,
    isDisabled,
    onPick: () => apply(edit),
  });

function sheetCellActions(selection: CellSelection, apply: ApplyEdit) {
  const command = editCommand(apply);
  const { from, to } = selection;
  const range = rangeRef(selection);
  // As many lines are inserted as are selected. With rows 3 to 5 selected the count is 3;
  // `rowsBelow` counts from row 5, `rowsAbove` and `deleteRows` from row 3.
  const [rows, columns] = [selectedLines(selection, 'row'), selectedLines(selection, 'column')];
  return {
    rowsBelow: command('row-below', texts.insertBelow(rows), {
      kind: 'insertRows',
      row: to.row,
      count: rows,
    }),
    rowsAbove: command('row-above', texts.insertAbove, {
      kind: 'insertRows',
      row: from.row,
      count: rows,
      isAbove: true,
    }),
    columnsRight: command('column-right', texts.insertRight(columns), {
      kind: 'insertColumns',
      column: to.column,
      count: columns,
    }),
    columnsLeft: command('column-left', texts.insertLeft, {
      kind: 'insertColumns',
      column: from.column,
      count: columns,
      isBefore: true,
    }),
    deleteRows: command('row-delete', texts.deleteRows(rows), {
      kind: 'deleteRows',
      row: from.row,
      count: rows,
    }),
    deleteColumns: command('column-delete', texts.deleteColumns(columns), {
      kind: 'deleteColumns',
      column: from.column,
      count: columns,
    }),
    clear: command('eraser', texts.clear, { kind: 'clear', range }),
    clearFormats: command('brush', texts.clearFormats, { kind: 'clear', range, what: 'formats' }),
    clearAll: command('trash', texts.clearAll, { kind: 'clear', range, what: 'all' }),
  };
}

function mergeActions(selection: CellSelection, isMerged: boolean, apply: ApplyEdit) {
  const command = editCommand(apply);
  const range = rangeRef(selection);
  // `rangeRef` writes a colon only when the two corners differ, so a single cell such as "B2"
  // can't be merged.
  const cannotMerge = isMerged || !range.includes(':');
  return {
    mergeCenter: command('merge', texts.mergeCenter, { kind: 'merge', range, isCentered: true }, cannotMerge),
    merge: command('merge', texts.merge, { kind: 'merge', range }, cannotMerge),
    unmerge: command('unmerge', texts.unmerge, { kind: 'unmerge', range }, !isMerged),
  };
}

function clipboardActions({ clip, cut, copy, paste }: SheetClipboard) {
  const pasting = (icon: IconName, mode: PasteMode, hint?: string): SheetCommand => ({
    icon,
    text: texts.pasteModes[mode],
    hint,
    isDisabled: !clip,
    onPick: () => paste(mode),
  });
  // Without `as const` the icons written here would widen to plain strings, which `SheetCommand`
  // doesn't accept.
  return {
    cut: { icon: 'cut', text: texts.cut, hint: 'Ctrl+X', onPick: cut },
    copy: { icon: 'copy', text: texts.copy, hint: 'Ctrl+C', onPick: copy },
    paste: pasting('paste', 'all', 'Ctrl+V'),
    pasteValues: pasting('list', 'values'),
    pasteFormats: pasting('brush', 'formats'),
  } as const;
}

interface CommandParts {
  selection: CellSelection;
  /** The active cell is. */
  isMerged: boolean;
  clipboard: SheetClipboard;
  apply: ApplyEdit;
}

/** What can be done with the selection. The ribbon's menus, the context menu and the keys all pick from here. */
export function sheetCommands({ selection, isMerged, clipboard, apply }: CommandParts) {
  return {
    ...clipboardActions(clipboard),
    ...sheetCellActions(selection, apply),
    ...mergeActions(selection, isMerged, apply),
  };
}

/**
 * Derived from the result, so a command added to one of the three groups is at once a valid name
 * for the menus.
 */
export type SheetCommandName = keyof ReturnType<typeof sheetCommands>;
export type SheetCommands = Readonly<Record<SheetCommandName, SheetCommand>>;

/** Fill down or right: one line takes from the line before it, several take from their first. */
export function fillEdit(
  sheet: string,
  { from, to }: CellSelection,
  axis: Axis,
): SheetEditObject | undefined {
  const line = from[axis] === to[axis] ? from[axis] - 1 : from[axis];
  if (line < 1) return undefined;
  return {
    kind: 'pasteCells',
    sourceSheet: sheet,
    source: rangeRef({ from: onLine(from, axis, line), to: onLine(to, axis, line) }),
    range: rangeRef({ from: onLine(from, axis, line + 1), to }),
  };
}

/**
 * The search also narrows the type: a free text goes in, and one of the offered formats or
 * undefined comes out.
 */
export const offeredFormat = (code: string) => NUMBER_FORMATS.find((format) => format === code);

/** The format with one decimal more or less, where there is one among those offered. */
export function stepDecimals(code: string, step: 1 | -1): NumberFormat | undefined {
  // "General" steps as if it were "0", so one decimal more gives "0.0". "0.0%" with one less gives
  // "0%", without the point. "0" with one less would have -1 decimals and gives undefined, as does
  // a code that the pattern doesn't match.
  const [, base, zeros = '', percent] = NUMBER_PATTERN.exec(code === 'General' ? '0' : code) ?? [];
  const decimals = zeros.length + step;
  if (!base || decimals < 0) return undefined;
  return offeredFormat(`${base}${decimals > 0 ? '.' : ''}${'0'.repeat(decimals)}${percent}`);
}
