import { useCallback, useEffect, useRef, useState } from 'react';
import type { TemplateFormat } from '../../../shared/records/templates';
import { useAskBeforeClosing } from '../../client/use-ask-before-closing';
import { useSettling } from '../../client/use-settling';
import { type CellSelection, FIRST_CELL } from '../sheet/selection';
import type { DesignControls, SheetEditObject, WordEditObject } from './design-session';

const START: CellSelection = { from: FIRST_CELL, to: FIRST_CELL };

type DesignMode = 'fields' | 'edit';

/** Cells that a paste or the format painter takes from. */
export interface SheetSource {
  sheet: string;
  selection: CellSelection;
}

/** Names what was copied or cut; the cells themselves never leave the main process. */
export interface SheetClip extends SheetSource {
  isCut: boolean;
  /** These two tell whether the system's clipboard still holds this clip. */
  token: string;
  text: string;
}

/** What the edit panes of one designer share, and the queue that takes their edits to the main process. */
export interface EditSession {
  sheetName: string;
  /** Also puts the selection back on A1. */
  setSheetName(name: string): void;
  mode: DesignMode;
  setMode(mode: DesignMode): void;
  selection: CellSelection;
  setSelection(selection: CellSelection): void;
  clip: SheetClip | null;
  setClip(clip: SheetClip | null): void;
  painter: SheetSource | null;
  setPainter(painter: SheetSource | null): void;
  isBusy: boolean;
  holdUnsaved: DesignControls['holdUnsaved'];
  canUndo: boolean;
  canRedo: boolean;
  /** Settles when all that is queued so far has been answered. */
  whenIdle(): Promise<unknown>;
  /** Gives whether it was done. A failure becomes a toast and doesn't stop the edits behind it. */
  apply(sheet: string, edit: SheetEditObject | WordEditObject): Promise<boolean>;
  undo(): Promise<void>;
  redo(): Promise<void>;
}

interface DesignedFile {
  sheets: readonly { name: string }[];
  /** A report template is always a workbook. */
  format?: TemplateFormat;
}

/** The number of unanswered calls, for display. */
function useQueueLength(): [shown: number, change: (by: 1 | -1) => void] {
  const [shown, setShown] = useState(0);
  const [length, isPressed] = [useRef(0), useRef(false)];

  // Buttons are disabled while calls run. Pressing one blurs an editor, which then sends its text: if that disabled the
  // button before the mouse is let go, the click would be lost. So the number shown doesn't rise while a button is down.
  const show = useCallback(() => {
    if (!isPressed.current || length.current === 0) setShown(length.current);
  }, [length, isPressed]);
  useEffect(() => {
    function press(): void {
      isPressed.current = true;
    }
    function release(): void {
      isPressed.current = false;
      show();
    }
    const releaseAfterClick = () => setTimeout(release);
    window.addEventListener('pointerdown', press, true);
    window.addEventListener('pointerup', releaseAfterClick, true);
    return () => {
      window.removeEventListener('pointerdown', press, true);
      window.removeEventListener('pointerup', releaseAfterClick, true);
    };
  }, [isPressed, show]);

  function change(by: 1 | -1): void {
    length.current += by;
    show();
  }
  return [shown, change];
}

export function useSheetEditSession(
  { sheets, format }: DesignedFile,
  { file, keep, canUndo, canRedo, holdUnsaved }: DesignControls,
): EditSession {
  const [sheetName, setSheet] = useState(sheets[0]?.name ?? '');
  const [mode, setMode] = useState<DesignMode>('fields');
  const [selection, setSelection] = useState(START);
  const [clip, setClip] = useState<SheetClip | null>(null);
  const [painter, setPainter] = useState<SheetSource | null>(null);
  const [queued, changeQueued] = useQueueLength();
  const tail = useRef<Promise<unknown>>(Promise.resolve());

  // Only the first edit of the queue has been sent.
  useAskBeforeClosing(queued > 1);
  useSettling(async () => {
    // An open editor has yet to queue its edit, and a reply may leave values to keep.
    await Promise.resolve();
    await tail.current;
    await keep();
  });

  /** A call reads the design's values when its turn comes, so it carries the places that the edits before it moved. */
  function enqueue<Answer>(call: () => Promise<Answer>): Promise<Answer> {
    changeQueued(1);
    const answer = tail.current.then(call).finally(() => changeQueued(-1));
    tail.current = answer;
    return answer;
  }

  function step(direction: 'undo' | 'redo'): Promise<void> {
    setClip(null);
    return enqueue(() => file.step(direction));
  }

  return {
    ...{ sheetName, mode, setMode, selection, setSelection, clip, setClip, painter, setPainter },
    ...{ canUndo, canRedo, holdUnsaved, isBusy: queued > 0 },
    setSheetName(name) {
      // A binding may still name a sheet that the file had before it was replaced.
      if (sheets.some((sheet) => sheet.name === name)) setSheet(name);
      setSelection(START);
    },
    whenIdle: () => tail.current,
    apply(sheet, edit) {
      // Any other edit may move or change the cells that the clip names.
      if (edit.kind !== 'pasteCells') setClip(null);
      return enqueue(() =>
        format === 'docx' ? file.editWord(edit as WordEditObject) : file.edit(sheet, edit as SheetEditObject),
      ).finally(holdUnsaved());
    },
    undo: () => step('undo'),
    redo: () => step('redo'),
  };
}

/** While an editor holds a text that it hasn't sent, the design isn't saved. */
export function useUnsentText(holdUnsaved: DesignControls['holdUnsaved'], isUnsent: boolean): void {
  useEffect(() => (isUnsent ? holdUnsaved() : undefined), [isUnsent, holdUnsaved]);
}

export function isSaveShortcut({
  ctrlKey,
  metaKey,
  altKey,
  key,
}: Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'key'>): boolean {
  return (ctrlKey || metaKey) && !altKey && key.toLowerCase() === 's';
}

/** Leaving a cell or an input commits it. The focus then comes back, for the user goes on working. */
export function commitFocused(): void {
  const focused = document.activeElement as HTMLElement | null;
  focused?.blur();
  focused?.focus({ preventScroll: true });
}
