/*
 * Turns keys, pointer presses, clipboard events and ribbon or menu choices into edits of one sheet
 * and passes them to the session. Keys are first translated into commands, and `carryOut` performs
 * these by moving the selection, opening the cell editor or applying an edit. Two versions of the
 * sheet are in play: `view` holds the real contents, while `grid` adds spare cells around them for
 * selecting and moving. Focus decides the order of edits: taking it from the cell editor commits
 * the typed text, so actions move the focus first and send their own edit afterwards.
 */
import { cellName, parseCell, rangeContains } from '@qor/core/cells';
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { SheetPreview } from '../../../shared/records/sheets';
import { useUiStore } from '../../client/ui-state';
import { useLatest } from '../../client/use-latest';
import { uiTexts } from '../../texts/ui-texts';
import type { SheetEditObject } from '../session/design-session';
import { type EditSession, useUnsentText } from '../session/edit-session';
import { type CellEditing, SheetCellEditor } from './cell-editor';
import { useSheetClipboard } from './clipboard';
import { fillEdit, sheetCommands } from './commands';
import { type MenuPlace, SheetContextMenu } from './context-menu';
import {
  cellAt,
  cellCovering,
  cellEditText,
  isMerged,
  showsDecimals,
  styleOf,
  withDecimalPoint,
  withSpareCells,
} from './grid';
import { moveCommand, type SheetKeyCommand, sheetKeyCommand } from './keys';
import {
  type ArrowKey,
  type CellSelection,
  extendSelection,
  headerLineSelection,
  lineInRange,
  mergedCellRef,
  rangeRef,
  stepCell,
  wholeLines,
  wholeSheetSelection,
} from './selection';
import { cellRefOfEvent, type HeaderHandlers, revealCell, SheetGridView } from './sheet-grid-view';
import { SheetRibbon } from './sheet-ribbon';

/** The cell being typed in. `end` hands it over once, whichever of Enter, blur and a press comes first. */
function useCellEditing() {
  const [editing, setEditing] = useState<CellEditing>();
  // The ref holds the same value as the state but changes at once. Enter moves the focus and so
  // may cause a blur before the next render; with the state alone both would find the cell open
  // and the text would be written twice.
  const open = useRef<CellEditing>(undefined);
  function set(next: CellEditing | undefined): void {
    open.current = next;
    setEditing(next);
  }
  function end(): CellEditing | undefined {
    const ended = open.current;
    if (ended) set(undefined);
    return ended;
  }
  return { editing, set, end };
}

/**
 * The spreadsheet editor of both designers, for one sheet. It never changes its view: every change is an edit that
 * goes through the session, and the designer then hands over the new preview.
 */
export function SheetEditPane({ view, edits }: { view: SheetPreview; edits: EditSession }) {
  const grid = useMemo(() => withSpareCells(view), [view]);
  const container = useRef<HTMLDivElement>(null);
  const editor = useRef<HTMLTextAreaElement>(null);
  /** Tab moves from cell to cell, so it takes Escape and then Tab to get out of the grid by keys. */
  const letsTabOut = useRef(false);
  const [menuPlace, setMenuPlace] = useState<MenuPlace>();
  const { editing, set: setEditing, end: endEditing } = useCellEditing();
  const clipboard = useSheetClipboard(view, edits);

  const { selection, clip, painter } = edits;
  const name = cellName(selection.from);
  const cell = cellAt(view, selection.from);
  const style = styleOf(view, cell);
  // Counts as unsaved only while the open text differs from the cell's own, so opening a cell with
  // F2 and changing nothing holds nothing back.
  useUnsentText(edits.holdUnsaved, editing !== undefined && editing.value !== cellEditText(cell));
  const commands = sheetCommands({ selection, isMerged: isMerged(cell), clipboard, apply });

  /** The container hands the focus on to the editor, which on the way commits what it holds. */
  const focusGrid = () => container.current?.focus({ preventScroll: true });
  // Runs once after mounting, so the first key already reaches the editor without a click.
  useEffect(() => editor.current!.focus({ preventScroll: true }), []);

  // A shortcut may lead away from the designer without any blur.
  const latestCommit = useLatest(commit);
  // The ref is read when the pane unmounts, so this runs the `commit` of the latest render, which
  // knows the current cell, and not that of the first.
  useEffect(() => () => latestCommit.current(), [latestCommit]);

  // The focus must move before the edit is applied. If x is being typed in A1 when wrapping is
  // clicked, the blur sends the text and the format follows it; the other way round, the edits
  // would arrive in the wrong order.
  function apply(edit: SheetEditObject): void {
    focusGrid();
    void edits.apply(view.name, edit);
  }

  function select(next: CellSelection): void {
    focusGrid();
    edits.setSelection(next);
  }

  // Sends a text for one cell. `isCorrection` says that it grew out of the text shown there, which
  // matters for numbers: `2.345` corrected to `2.346` keeps its decimal point, while `2.346` typed
  // from scratch is passed on as it stands.
  function write(target: string, value: string, isCorrection: boolean): void {
    const written = cellCovering(view, parseCell(target)!);
    // An empty spot has no covering cell and is simply written. A shortened cell is never written,
    // since its full text is not known here: a changed text brings the toast, an unchanged one
    // passes silently.
    if (!written?.isShortened) {
      const entry = isCorrection && showsDecimals(written) ? withDecimalPoint(value) : value;
      void edits.apply(view.name, { kind: 'setCell', cell: target, value: entry });
    } else if (value !== cellEditText(written)) {
      useUiStore.getState().showToast({ text: uiTexts.sheet.tooLong, tone: 'danger' });
    }
  }

  function commit(direction?: ArrowKey): void {
    // Closing the entry first makes a second call, such as the blur that follows Enter, return on
    // the next line.
    const ended = endEditing();
    if (!ended) return;
    if (direction) carryOut(moveCommand(stepCell(grid, selection, direction)));
    // While edits are under way the view may show an older content, so a typed text that equals it is sent all the same.
    const mayDiffer = ended.value !== cellEditText(cell) || (ended.isTyped && edits.isBusy);
    // Writes to the cell the entry was opened on, because the move above may already have changed
    // the selection.
    if (mayDiffer) write(ended.ref, ended.value, ended.isCorrection);
  }

  function moveTo(target: string, isMore: boolean): void {
    edits.setSelection(extendSelection(grid, selection, target, isMore));
    // A target inside a merged cell has no element of its own, so the view scrolls to the name the
    // merged cell goes by.
    revealCell(container.current, mergedCellRef(grid, target));
  }

  // Carries out commands from the keyboard, and also the move after a commit and the double click
  // that opens a cell, so all of them behave alike.
  function carryOut(command: SheetKeyCommand): unknown {
    switch (command.kind) {
      case 'move':
        return moveTo(command.target, command.isMore);
      case 'grow':
        return moveTo(command.corner, true);
      case 'selectAll':
        return edits.setSelection(wholeSheetSelection(grid));
      case 'selectLine': {
        const { axis } = command;
        return edits.setSelection(wholeLines(grid, axis, selection.from[axis], selection.to[axis]));
      }
      case 'font': {
        // The active cell alone decides the direction. With B1 bold and the rest of B1:C2 plain,
        // the command switches bold off everywhere in the range.
        const font = { [command.name]: !style.font[command.name] };
        return apply({ kind: 'format', range: rangeRef(selection), font });
      }
      case 'fill': {
        // There may be nothing to fill from, in which case no edit is sent.
        const edit = fillEdit(view.name, selection, command.axis);
        return edit && apply(edit);
      }
      case 'undo':
        // An edit under way is enough, even while `canUndo` is still false, so undo works straight
        // after a first edit.
        return (edits.canUndo || edits.isBusy) && edits.undo();
      case 'redo':
        return (edits.canRedo || edits.isBusy) && edits.redo();
      case 'edit':
        // Opens with the cell's present text, marked as a correction. The `type` case starts from
        // the command's text instead and is marked as typed, and `commit` and `write` treat the
        // two differently.
        return setEditing({ ref: name, value: cellEditText(cell), isTyped: false, isCorrection: true });
      case 'type':
        return setEditing({ ref: name, value: command.text, isTyped: true, isCorrection: false });
      case 'clear':
        return commands.clear.onPick();
      case 'leaveClip':
        return clipboard.drop();
    }
  }

  function onKeyDown(event: KeyboardEvent): void {
    // While a cell is open, its editor deals with the keys. Shift alone must return before
    // `letsTabOut` is set again below, or Escape followed by Shift+Tab could not leave the grid.
    if (editing || event.nativeEvent.isComposing || event.key === 'Shift') return;
    // Read before the flag is overwritten two lines down; Tab leaves only if the key just before
    // it was a free Escape.
    const isLeaving = letsTabOut.current && event.key === 'Tab';
    const command = sheetKeyCommand(event, { view: grid, selection, hasClip: Boolean(clip || painter) });
    // An Escape that still has a command, such as dropping the copied cells, does not count, so a
    // second one is needed before Tab leaves.
    letsTabOut.current = !command && event.key === 'Escape';
    // A letter goes into the editor as a key, not as a text: the input method has to see it arrive.
    if (!command || isLeaving || (command.kind === 'type' && command.text !== '')) return;
    event.preventDefault();
    event.stopPropagation();
    carryOut(command);
  }

  function openMenu(event: MouseEvent): void {
    // The menu key names no cell: it arrives in the editor that has the focus.
    const pressed = cellRefOfEvent(event) ?? (event.target === editor.current && !editing ? name : undefined);
    // Returning without `preventDefault` leaves the browser's own menu in place, for instance over
    // a text being typed.
    if (!pressed) return;
    event.preventDefault();
    const isInside = rangeContains(selection, parseCell(pressed)!);
    // A press inside the selection keeps it, so the menu acts on the whole range. Even then
    // `select` is called, because it moves the focus and thereby commits an open entry.
    select(isInside ? selection : extendSelection(grid, selection, pressed, false));
    setMenuPlace({ x: event.clientX, y: event.clientY });
  }

  // While a cell is open the event is left alone, so the browser copies and pastes within the text
  // field. Otherwise the pane takes it over and works on whole cells.
  const unlessEditing = (use: (data: DataTransfer) => void) => (event: ClipboardEvent) => {
    if (editing) return;
    event.preventDefault();
    use(event.clipboardData);
  };

  const header: HeaderHandlers = {
    onSelect: (axis, index, isMore) => select(headerLineSelection(grid, selection, axis, index, isMore)),
    onSelectAll: () => select(wholeSheetSelection(grid)),
    onResize(axis, index, size) {
      // Dragging the edge of a selected line resizes the whole selection: with rows 3 to 5
      // selected, row 4 changes all three, while row 9 changes only itself.
      const isSelected = lineInRange(selection, axis, index);
      const [from, to] = isSelected ? [selection.from[axis], selection.to[axis]] : [index, index];
      apply({ kind: 'resize', axis, from, to, size });
    },
  };

  return (
    <div className="sheet-pane">
      <SheetRibbon
        {...{ view, edits, clipboard, commands }}
        onEdit={apply}
        onWrite={(text, isCorrection) => write(name, text, isCorrection)}
        onDone={focusGrid}
      />
      <SheetGridView
        ref={container}
        sheet={grid}
        label={uiTexts.sheet.title}
        isFixed={false}
        selection={selection}
        clip={clip?.sheet === view.name ? clip.selection : null}
        isPainting={painter !== null}
        header={header}
        editor={
          <SheetCellEditor
            ref={editor}
            {...{ name, style, editing }}
            onChange={setEditing}
            onCommit={commit}
            onCancel={endEditing}
          />
        }
        role="application"
        aria-label={uiTexts.sheet.keyboardHint}
        onFocus={({ target, currentTarget }) =>
          target === currentTarget && editor.current!.focus({ preventScroll: true })
        }
        onSelect={(pressed, isMore) => {
          select(extendSelection(grid, selection, pressed, isMore));
          // Only a stretched selection scrolls, as the pointer may have reached a cell that is
          // partly out of sight.
          if (isMore) revealCell(container.current, pressed);
        }}
        onKeyDown={onKeyDown}
        onMouseUp={(event) =>
          event.button === 0 && event.target !== event.currentTarget && clipboard.applyPainter()
        }
        onDoubleClick={(event) => cellRefOfEvent(event) && carryOut({ kind: 'edit' })}
        onContextMenu={openMenu}
        onCopy={unlessEditing((data) => clipboard.writeTo(data, false))}
        onCut={unlessEditing((data) => clipboard.writeTo(data, true))}
        onPaste={unlessEditing(clipboard.pasteFrom)}
      />
      {menuPlace && (
        <SheetContextMenu
          place={menuPlace}
          commands={commands}
          onClose={() => {
            setMenuPlace(undefined);
            focusGrid();
          }}
        />
      )}
    </div>
  );
}
