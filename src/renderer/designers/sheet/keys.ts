/*
 * Translates a key press in the grid into a command object and carries nothing out itself.
 * `sheetKeyCommand` tries the kinds of keys in a fixed order: arrows, page keys, Space, Ctrl
 * combinations, then the rest. The order matters, because a later test relies on the earlier ones
 * having taken their keys. Targets are worked out from the view and the selection passed in, and
 * undefined means that the key has no meaning here.
 */
import { type CellAddress, cellName } from '@qor/core/cells';
import { clamp } from '@qor/core/numbers';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import type { Axis } from './grid';
import {
  type ArrowKey,
  type CellSelection,
  cellAlong,
  FIRST_CELL,
  isArrowKey,
  jumpToDataEdge,
  lastFilledCell,
  movingCorner,
  stepCell,
} from './selection';

const PAGE_ROWS = 15;

type FontToggle = 'bold' | 'italic' | 'underline' | 'strike';

/**
 * `move` names the cell to go to, with `isMore` set when Shift is held on a page key. `grow` names
 * the new place of the corner that Shift with an arrow moves.
 */
export type SheetKeyCommand =
  | { kind: 'move'; target: string; isMore: boolean }
  | { kind: 'grow'; corner: string }
  | { kind: 'selectLine' | 'fill'; axis: Axis }
  | { kind: 'font'; name: FontToggle }
  | { kind: 'type'; text: string }
  | { kind: 'selectAll' | 'undo' | 'redo' | 'edit' | 'clear' | 'leaveClip' };

type KeyPress = Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'>;

interface KeyContext {
  view: SheetGrid;
  selection: CellSelection;
  /** There is a clip, or the format painter is armed. */
  hasClip: boolean;
}

/**
 * Letters are in lower case, as `sheetKeyCommand` lowers the key before the lookup; with Shift or
 * Caps Lock it arrives as "B".
 */
const FORMAT_KEYS = new Map<string, FontToggle>([
  ['b', 'bold'],
  ['2', 'bold'],
  ['i', 'italic'],
  ['3', 'italic'],
  ['u', 'underline'],
  ['4', 'underline'],
  ['5', 'strike'],
]);

const FILL_KEYS = new Map<string, Axis>([
  ['d', 'row'],
  ['r', 'column'],
]);

/** Where Enter and Tab go, in the grid and in the in-cell editor. */
export function directionOf({ key, shiftKey }: KeyPress): ArrowKey | undefined {
  if (key === 'Enter') return shiftKey ? 'ArrowUp' : 'ArrowDown';
  if (key === 'Tab') return shiftKey ? 'ArrowLeft' : 'ArrowRight';
  return undefined;
}

export const moveCommand = (target: string, isMore = false): SheetKeyCommand => ({
  kind: 'move',
  target,
  isMore,
});

/** What a key means in the grid. Ctrl with C, X and V means nothing here: they arrive as clipboard events. */
export function sheetKeyCommand(press: KeyPress, context: KeyContext): SheetKeyCommand | undefined {
  const { key, altKey, shiftKey } = press;
  if (altKey) return undefined;
  const isCtrl = press.ctrlKey || press.metaKey;
  if (isArrowKey(key)) return arrowKeyCommand(key, isCtrl, shiftKey, context);
  const paged = pageKeyCommand(key, isCtrl, shiftKey, context);
  if (paged) return paged;
  // Has to precede the Ctrl branch, which knows no Space. With both Ctrl and Shift the column
  // wins; a bare Space goes on to be typed.
  if (key === ' ' && (isCtrl || shiftKey)) return { kind: 'selectLine', axis: isCtrl ? 'column' : 'row' };
  // Returns even when nothing is found, so that Ctrl+C never reaches the last line and types a
  // "c".
  if (isCtrl) return ctrlKeyCommand(key.toLowerCase(), shiftKey);

  const direction = directionOf(press);
  if (direction) return moveCommand(stepCell(context.view, context.selection, direction));
  if (key === 'F2') return { kind: 'edit' };
  if (key === 'Delete') return { kind: 'clear' };
  if (key === 'Backspace') return { kind: 'type', text: '' };
  if (key === 'Escape' && context.hasClip) return { kind: 'leaveClip' };
  // Named keys such as "Shift" or "F5" are longer than one character and so type nothing.
  return key.length === 1 ? { kind: 'type', text: key } : undefined;
}

function arrowKeyCommand(
  key: ArrowKey,
  isCtrl: boolean,
  isShift: boolean,
  { view, selection }: KeyContext,
): SheetKeyCommand {
  const next = isCtrl ? jumpToDataEdge : stepCell;
  if (!isShift) return moveCommand(next(view, selection, key));
  // Starts from the moving corner, not the selection's edge. If B2:B4 was started at B4, the
  // corner is B2: ArrowDown gives B3 and shrinks the selection, while without Shift it would move
  // to B5.
  return { kind: 'grow', corner: next(view, cellAlong(view, movingCorner(selection), key), key) };
}

function pageKeyCommand(
  key: string,
  isCtrl: boolean,
  isShift: boolean,
  { view, selection }: KeyContext,
): SheetKeyCommand | undefined {
  const { row, column } = selection.from;
  const moveTo = (target: CellAddress) => moveCommand(cellName(target), isShift);
  if (key === 'Home') return moveTo(isCtrl ? FIRST_CELL : { row, column: 1 });
  // The last row and the last column are found separately, so Ctrl+End may land on an empty cell:
  // texts in A9 and D2 give D9.
  if (key === 'End') return moveTo(lastFilledCell(view, isCtrl ? undefined : row));
  if (key !== 'PageDown' && key !== 'PageUp') return undefined;
  // Stops at the sheet's ends: PageUp from row 10 would reach -5 and gives row 1.
  return moveTo({
    row: clamp(row + (key === 'PageDown' ? PAGE_ROWS : -PAGE_ROWS), 1, view.rows.length),
    column,
  });
}

function ctrlKeyCommand(letter: string, isShift: boolean): SheetKeyCommand | undefined {
  if (letter === 'z') return { kind: isShift ? 'redo' : 'undo' };
  if (letter === 'y') return { kind: 'redo' };
  if (letter === 'a') return { kind: 'selectAll' };
  const [axis, name] = [FILL_KEYS.get(letter), FORMAT_KEYS.get(letter)];
  if (axis) return { kind: 'fill', axis };
  // Undefined for a letter in neither map.
  return name && { kind: 'font', name };
}
