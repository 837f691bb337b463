/*
 * Shows the pages and lets the user select, type over, drag, copy and paste on them, turning each
 * change into an edit for `edits.apply`. One text area serves all paragraphs: it holds the focus
 * while closed, and the first letter typed into it opens it over the selected paragraph. Its value
 * lives in the DOM, and `typedOver` and `isChanged` only record what it is used for. The chosen
 * selection is checked against the current view on each render, since an edit can bring a view in
 * which the paragraph or cell is gone. After an insertion below, typing waits in the text area
 * until a new view arrives.
 */
import type { ParagraphPlace, RenderedPages } from '@qor/office/page-model';
import {
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import './word.css';
import { useLatest } from '../../client/use-latest';
import { uiTexts } from '../../texts/ui-texts';
import { PageColumn } from '../../ui/pages/page-viewer';
import { isTypingUndone } from '../session/bar-text';
import type { WordEditObject } from '../session/design-session';
import { type EditSession, useUnsentText } from '../session/edit-session';
import { readClipboardTable } from '../sheet/clipboard-text';
import { InlineParagraphEditor } from './inline-editor';
import { keyCommand, stepCommand, type WordCommand } from './keys';
import { TableResizeHandles, targetOfEvent, WordTargetsOverlay } from './overlays';
import {
  cellOfParagraph,
  currentSelection,
  extendSelection,
  paragraphOf,
  paragraphOfTarget,
  selectionOf,
  tabWordSelection,
  type WordSelection,
  type WordView,
  wordSelectionText,
} from './selection';
import { WordRibbon } from './word-ribbon';

interface WordEditPaneProps {
  view: RenderedPages & { name: string };
  edits: Pick<EditSession, 'isBusy' | 'holdUnsaved' | 'canUndo' | 'canRedo' | 'apply' | 'undo' | 'redo'>;
}

/**
 * Outside a table the clipboard becomes the whole text of the paragraph, with Windows line breaks
 * made plain and trailing blanks dropped, so that `a\r\nb\r\n` gives `a\nb`. In a table its rows
 * are laid out from the first selected cell.
 */
function pasteEdit(selection: WordSelection, data: DataTransfer): WordEditObject {
  if (selection.table === undefined) {
    return {
      kind: 'setText',
      paragraph: selection.paragraph,
      value: data.getData('text/plain').replaceAll('\r\n', '\n').trimEnd(),
    };
  }
  return { kind: 'paste', table: selection.table, ...selection.from, rows: readClipboardTable(data) };
}

/** The pages of a Word template, on which paragraphs and table cells are selected and changed in place. */
export function WordEditPane({ view, edits }: WordEditPaneProps) {
  const [chosen, setChosen] = useState<WordSelection | null>(null);
  /** A paragraph or table was added below this one. Until the pages show it nothing is selected, and what is typed waits. */
  const [added, setAdded] = useState<{ below: number; since: WordView } | null>(null);
  // Setting state during rendering makes React start over before anything is shown, so the old
  // selection never flashes up. Clearing `added` is what ends the repetition.
  if (added && added.since !== view) {
    // The paragraphs of a text box come between the two.
    const isNew = ({ number, text }: ParagraphPlace) => number > added.below && text === '';
    setChosen(selectionOf(view, { paragraph: view.paragraphs?.find(isNew)?.number }));
    setAdded(null);
  }
  const selection = useMemo(() => currentSelection(view, chosen), [view, chosen]);
  const focused = paragraphOf(view, selection?.paragraph);
  // While an added paragraph is awaited, the text area is placed at the paragraph above it, so
  // what is typed has somewhere to appear.
  const typedAt = focused ?? paragraphOf(view, added?.below);
  const target = typedAt && view.targets.find((shown) => paragraphOfTarget(shown) === typedAt.number);
  const editor = useRef<HTMLTextAreaElement>(null);
  /** The paragraph that is being typed over. */
  const [typedOver, setTypedOver] = useState<number | null>(null);
  const isOpen = typedOver !== null;
  const [isChanged, setIsChanged] = useState(false);
  useUnsentText(edits.holdUnsaved, isChanged);

  // A closed editor is empty, but for what was typed while an added paragraph was on its way.
  useLayoutEffect(() => {
    // This picks up text that came in while nothing was selected. It relies on `closeEditor`
    // emptying the text area: a value left behind would open the next selected paragraph with the
    // old text.
    if (!isOpen && !added && focused && editor.current!.value !== '') setTypedOver(focused.number);
  }, [isOpen, added, focused]);

  // A shortcut may lead away from the designer without any blur. Only a layout effect still finds the text area.
  const latestClose = useLatest(closeEditor);
  // The cleanup writes the open text when the pane is removed. It goes through the latest
  // `closeEditor`, as the one from the first render would still see no open paragraph.
  useLayoutEffect(() => () => latestClose.current('commit'), [latestClose]);

  const apply = (edit: WordEditObject) => edits.apply(view.name, edit);
  const takeFocus = () => editor.current!.focus({ preventScroll: true });

  /** The ribbon is disabled while an edit runs: a focused tool in it would lose the focus, and keys would do nothing. */
  function fromRibbon<Answer>(action: () => Answer): Answer {
    const answer = action();
    takeFocus();
    return answer;
  }

  async function editFromRibbon(edit: WordEditObject): Promise<void> {
    const done = fromRibbon(() => apply(edit));
    // An edit that adds nothing below needs no waiting, and the selection stays as it is. That
    // includes a paragraph added above.
    if (edit.kind !== 'insertTable' && (edit.kind !== 'insertParagraph' || edit.isBefore)) return;
    const { paragraph } = edit;
    setChosen(null);
    setAdded({ below: paragraph, since: view });
    // On success the waiting goes on until the new view arrives. The text area is missing if the
    // pane was closed before the answer came.
    if ((await done) || !editor.current) return;
    // It was refused. What was typed meanwhile goes on behind the paragraph above, where it is seen.
    const { value } = editor.current;
    // With `p10` above and `STT` typed, the text becomes `p10 STT`. If the paragraph above is
    // empty, `trimStart` removes the joining space. The layout effect then opens the editor, since
    // the value is not empty.
    if (value !== '')
      editor.current.value = `${paragraphOf(view, paragraph)?.text ?? ''} ${value}`.trimStart();
    setAdded(null);
    setChosen(selectionOf(view, { paragraph }));
  }

  function openEditor(): void {
    if (!focused || !target) return;
    editor.current!.value = focused.text;
    editor.current!.setSelectionRange(focused.text.length, focused.text.length);
    setTypedOver(focused.number);
  }

  // Reads the text before emptying the area, and sends it only if it differs from what the view
  // shows. Opening a paragraph and leaving it again is therefore no edit and adds no undo step. A
  // blur after the closing has been rendered finds `typedOver` null and does nothing.
  function closeEditor(outcome: 'commit' | 'cancel'): void {
    if (typedOver === null) return;
    const { value } = editor.current!;
    editor.current!.value = '';
    setTypedOver(null);
    setIsChanged(false);
    if (outcome === 'commit' && value !== paragraphOf(view, typedOver)?.text)
      apply({ kind: 'setText', paragraph: typedOver, value });
  }

  function moveTo(next: WordSelection): void {
    // The new selection has to be rendered first, or the scrolling would go to the place where the
    // editor was before.
    flushSync(() => setChosen(next));
    editor.current!.scrollIntoView({ block: 'nearest' });
  }

  function run(command: WordCommand): void {
    if (command.kind === 'select') moveTo(command.selection);
    else if (command.kind === 'edit') apply(command.edit);
    else if (command.kind === 'open') openEditor();
    else edits[command.kind]();
  }

  /** Answers whether the key ended the editing. */
  function endEditing({ key, shiftKey }: KeyboardEvent): boolean {
    // Shift+Enter is left to the text area, which breaks the line. Plain Enter, Tab and Escape
    // close the editor.
    if (key !== 'Escape' && key !== 'Tab' && (key !== 'Enter' || shiftKey)) return false;
    closeEditor(key === 'Escape' ? 'cancel' : 'commit');
    if (key === 'Tab' && selection) moveTo(tabWordSelection(view, selection, shiftKey ? -1 : 1));
    return true;
  }

  function onKeyDown(event: KeyboardEvent): void {
    // During a composition, Enter and Escape belong to the input method. Taking them would write a
    // half-finished word.
    if (event.nativeEvent.isComposing) return;
    // An open editor keeps its keys apart from those that end it. Otherwise `stepCommand` is asked
    // first, as it needs no selection, and the other commands only if something is selected. A key
    // that gives no command goes on to the text area and may start the typing.
    const command = isOpen ? null : (stepCommand(event) ?? (selection && keyCommand(view, selection, event)));
    if (command) run(command);
    else if (!isOpen || !endEditing(event)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  function onMouseDown(event: MouseEvent<HTMLElement>): void {
    const pressed = targetOfEvent(view, event);
    if (!pressed) return;
    // Keeps the browser from moving the focus and from starting a text selection of its own. Since
    // no blur need follow, an open editor is closed by hand in the next step.
    event.preventDefault();
    closeEditor('commit');
    takeFocus();
    const cell = pressed.cell ?? cellOfParagraph(view, pressed.paragraph);
    setChosen(event.shiftKey && cell ? extendSelection(view, selection, cell) : selectionOf(view, pressed));
  }

  function onMouseOver(event: MouseEvent<HTMLElement>): void {
    const under = event.buttons === 1 && !isOpen ? targetOfEvent(view, event) : null;
    const cell = under && (under.cell ?? cellOfParagraph(view, under.paragraph));
    // The update works on the newest selection, because a fast drag can cross several cells before
    // the next render.
    if (cell) setChosen((now) => extendSelection(view, now, cell));
  }

  function onClipboard(event: ClipboardEvent): void {
    // In an open editor, copy and paste stay with the browser and act on the marked text.
    if (isOpen || !selection) return;
    event.preventDefault();
    if (event.type === 'copy') {
      event.clipboardData.setData('text/plain', wordSelectionText(view, selection));
      return;
    }
    // A clipboard without text, such as one holding a picture, is ignored; otherwise it would
    // empty the paragraph.
    if (event.clipboardData.getData('text/plain') !== '') apply(pasteEdit(selection, event.clipboardData));
  }

  function overlay(pageIndex: number, isNear: boolean) {
    if (!isNear) return null;
    const table = selection?.table;
    return (
      <>
        <WordTargetsOverlay view={view} pageIndex={pageIndex} selection={selection} />
        {table && !isOpen && (
          <TableResizeHandles
            view={view}
            table={table}
            pageIndex={pageIndex}
            onResize={(axis, index, size) =>
              apply({ kind: 'resize', table, axis, from: index, to: index, size })
            }
          />
        )}
      </>
    );
  }

  return (
    <div className="word-pane">
      <WordRibbon
        view={view}
        selection={selection}
        isBusy={edits.isBusy}
        holdUnsaved={edits.holdUnsaved}
        canUndo={edits.canUndo}
        canRedo={edits.canRedo}
        onEdit={editFromRibbon}
        onUndo={() => fromRibbon(edits.undo)}
        onRedo={() => fromRibbon(edits.redo)}
        onWrite={apply}
        onDone={takeFocus}
      />
      <PageColumn
        pages={view.pages}
        images={view.images}
        overlay={overlay}
        aria-label={uiTexts.word.keyboardHint}
        className="word-pane__pages"
        onFocus={() => selection && takeFocus()}
        onKeyDown={onKeyDown}
        onMouseDown={onMouseDown}
        onMouseOver={onMouseOver}
        onDoubleClick={(event) => targetOfEvent(view, event) && openEditor()}
        onCopy={onClipboard}
        onPaste={onClipboard}
      >
        <InlineParagraphEditor
          ref={editor}
          target={target}
          look={typedAt?.look}
          isOpen={isOpen}
          onInput={(event) => {
            const { currentTarget } = event;
            // The area is emptied here because `closeEditor` returns at once when no paragraph is
            // open and would leave the text in it.
            if (isTypingUndone(event, isOpen)) {
              currentTarget.value = '';
              closeEditor('cancel');
              return;
            }
            // The first input fixes the paragraph, and later ones keep it. While an added
            // paragraph is awaited there is none to fix, so this stays null, but the text still
            // counts as unsent.
            setTypedOver(typedOver ?? focused?.number ?? null);
            setIsChanged(currentTarget.value !== focused?.text);
          }}
          onBlur={() => closeEditor('commit')}
        />
      </PageColumn>
    </div>
  );
}
