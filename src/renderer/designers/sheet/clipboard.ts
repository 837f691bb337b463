import { cellName } from '@qor/core/cells';
import type { PasteMode } from '@qor/core/editing';
import type { SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import type { EditSession, SheetClip, SheetSource } from '../session/edit-session';
import { formatClipboardTable, rangeToHtmlTable, readClipboardTable, typedRows } from './clipboard-text';
import type { Axis } from './grid';
import { rangeRef, selectedLines } from './selection';

/** Carries only the clip's token, never a cell. */
const CLIP_TYPE = 'application/x-qor-cells';

/** What was copied last and its texts, for when an edit has since made the clip's places uncertain. */
let copied: { clip: SheetClip; rows: string[][] } | null = null;

const comparable = (text: string) => text.replaceAll('\r\n', '\n').trimEnd();

/** Whether the system's clipboard still holds the clip. The ribbon can write only its text there. */
function isInAppPaste(clip: SheetClip | null, data: DataTransfer): boolean {
  if (!clip) return false;
  const text = data.getData('text/plain');
  const isSameText = text !== '' && comparable(text) === comparable(clip.text);
  return data.getData(CLIP_TYPE) === clip.token || data.types.length === 0 || isSameText;
}

export type SheetClipboard = ReturnType<typeof useSheetClipboard>;

/** Copy, cut, paste and the format painter for the current selection. Their state is in the edit session. */
export function useSheetClipboard(view: SheetGrid, edits: EditSession) {
  const { selection, clip, painter, setClip, setPainter } = edits;

  function take(isCut: boolean): SheetClip {
    const text = formatClipboardTable(view, selection);
    const taken = { sheet: view.name, selection, isCut, token: crypto.randomUUID(), text };
    setPainter(null);
    setClip(taken);
    copied = { clip: taken, rows: typedRows(view, selection) };
    return taken;
  }

  function takeAsText(isCut: boolean): void {
    // The clip serves within the workbook also where the system refuses the text.
    navigator.clipboard.writeText(take(isCut).text).catch(() => undefined);
  }

  function pasteRange(source: SheetSource, mode: PasteMode, isCut = false): void {
    const { from, to } = selection;
    const end = (axis: Axis) => Math.max(to[axis], from[axis] + selectedLines(source.selection, axis) - 1);
    edits.setSelection({ from, to: { row: end('row'), column: end('column') } });
    void edits.apply(view.name, {
      kind: 'pasteCells',
      sourceSheet: source.sheet,
      source: rangeRef(source.selection),
      range: rangeRef(selection),
      ...(mode !== 'all' && { mode }),
      ...(isCut && { isCut }),
    });
  }

  function paste(mode: PasteMode): void {
    if (!clip) {
      useUiStore.getState().showToast({ text: uiTexts.sheet.pasteHint });
      return;
    }
    const isMove = clip.isCut && mode === 'all';
    pasteRange(clip, mode, isMove);
    if (isMove) setClip(null);
  }

  return {
    clip,
    painter,
    paste,
    copy: () => takeAsText(false),
    cut: () => takeAsText(true),
    paint: () => setPainter(painter ? null : { sheet: view.name, selection }),
    applyPainter() {
      if (painter) pasteRange(painter, 'formats');
      setPainter(null);
    },
    drop() {
      setClip(null);
      setPainter(null);
    },
    /** Answers the system's copy or cut. */
    writeTo(data: DataTransfer, isCut: boolean) {
      const { text, token } = take(isCut);
      data.setData('text/plain', text);
      data.setData('text/html', rangeToHtmlTable(view, selection));
      data.setData(CLIP_TYPE, token);
    },
    /** Answers the system's paste. */
    pasteFrom(data: DataTransfer) {
      if (isInAppPaste(clip, data)) paste('all');
      else if (data.getData('text/plain') !== '') {
        void edits.apply(view.name, {
          kind: 'paste',
          cell: cellName(selection.from),
          rows: copied && isInAppPaste(copied.clip, data) ? copied.rows : readClipboardTable(data),
        });
      }
    },
  };
}
