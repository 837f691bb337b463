import { MAX_CELL_LENGTH } from '@qor/core/limits';
import type { CellStyle } from '@qor/office/xlsx/styles';
import type { KeyboardEvent, Ref } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { TextArea } from '../../ui/inputs';
import { PickSelect } from '../ribbon/controls';
import { type BarTextProps, isRetyped, isTypingUndone, useBarText } from '../session/bar-text';
import { fontCss } from './cell-css';
import { directionOf } from './keys';
import { type ArrowKey, isArrowKey } from './selection';

const texts = uiTexts.sheet;

const MAX_BAR_ROWS = 4;

export interface CellEditing {
  ref: string;
  value: string;
  /** Typing started it, not F2 or a double click: the arrows then leave the cell instead of moving the caret. */
  isTyped: boolean;
  /** Something of what the cell showed was kept. */
  isCorrection: boolean;
}

const lineCount = (text: string) => text.split('\n').length;

/** For Alt+Enter, which by itself types nothing. Gives the new text. */
function breakLine(area: HTMLTextAreaElement): string {
  if (area.value.length < MAX_CELL_LENGTH)
    area.setRangeText('\n', area.selectionStart, area.selectionEnd, 'end');
  return area.value;
}

interface SheetCellEditorProps {
  ref: Ref<HTMLTextAreaElement>;
  /** The name and the look of the active cell. */
  name: string;
  style: CellStyle;
  editing: CellEditing | undefined;
  onChange(editing: CellEditing): void;
  onCommit(direction?: ArrowKey): void;
  onCancel(): void;
}

/**
 * The text area over the active cell. It has the focus for as long as the grid has, empty and unseen until something
 * is typed: an input method composes only in an editable element, and it must do so from the first letter, or "dd"
 * never becomes "đ". While nothing is edited, its keys and clipboard events are the grid's.
 */
export function SheetCellEditor({
  ref,
  name,
  style,
  editing,
  onChange,
  onCommit,
  onCancel,
}: SheetCellEditorProps) {
  const change = (value: string, isCorrection = editing?.isCorrection ?? false) =>
    onChange({ ref: name, isTyped: true, ...editing, value, isCorrection });

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
    if (!editing || event.nativeEvent.isComposing) return;
    const { key } = event;
    const direction = editing.isTyped && isArrowKey(key) ? key : directionOf(event);
    if (key === 'Escape') onCancel();
    else if (key === 'Enter' && event.altKey) change(breakLine(event.currentTarget));
    else if (direction) onCommit(direction);
    else return;
    event.preventDefault();
  }

  return (
    <textarea
      ref={ref}
      className={classes('cell-editor', !editing && 'cell-editor--idle')}
      style={{ ...fontCss(style.font), textDecoration: undefined }}
      aria-label={texts.content(name)}
      rows={lineCount(editing?.value ?? '')}
      maxLength={MAX_CELL_LENGTH}
      spellCheck={false}
      value={editing?.value ?? ''}
      onChange={(event) =>
        isTypingUndone(event, editing !== undefined)
          ? onCancel()
          : change(event.target.value, editing?.isCorrection && !isRetyped(event))
      }
      onKeyDown={onKeyDown}
      onBlur={() => onCommit()}
    />
  );
}

interface FormulaBarProps extends Omit<BarTextProps, 'place'> {
  /** Of the active cell. */
  name: string;
  isBusy: boolean;
  /** The user is done with the bar. */
  onDone(): void;
}

export function FormulaBar({ name, content, isBusy, holdUnsaved, onWrite, onDone }: FormulaBarProps) {
  const { text, setText, onChange, write, barProps } = useBarText({
    ...{ place: name, content, holdUnsaved, onWrite },
  });

  function finish(): void {
    write();
    onDone();
  }

  function onKeyDown(event: KeyboardEvent<HTMLTextAreaElement>): void {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (event.altKey) setText(breakLine(event.currentTarget));
    else finish();
  }

  return (
    <div className="formula-bar" {...barProps}>
      <span className="formula-bar__name">{name}</span>
      <i className="formula-bar__sign" aria-hidden="true">
        fx
      </i>
      <TextArea
        className={classes('formula-bar__text', text.startsWith('=') && 'formula-bar__text--formula')}
        aria-label={texts.formulaBar(name)}
        placeholder={texts.contentPlaceholder}
        rows={Math.min(lineCount(text), MAX_BAR_ROWS)}
        maxLength={MAX_CELL_LENGTH}
        spellCheck={false}
        value={text}
        onChange={onChange}
        onKeyDown={onKeyDown}
      />
      <PickSelect
        label={texts.functions}
        items={texts.examples.map(([formula, purpose]) => [formula, `${purpose}: ${formula}`])}
        onPick={setText}
      />
      <Button variant="secondary" disabled={isBusy || text === content} onClick={finish}>
        {texts.write}
      </Button>
    </div>
  );
}
