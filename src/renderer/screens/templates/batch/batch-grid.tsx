/*
 * Draws the rows of a batch as a table of inputs and turns typing, pasting, removing and undoing
 * into new lists through setRows. A paste of several cells is caught by the section, which finds
 * the target cell by its data attributes and remembers the rows before and after; undo puts the
 * former back while the table still looks as pasted. Rows and cells are memoised, so they rely on
 * columns, row objects and callbacks that keep their identity. A row whose document is made is
 * locked: it can be neither typed into nor removed.
 */
import { MAX_NUMBER_LENGTH, MAX_TITLE_LENGTH } from '@qor/core/documents';
import { usesClock, usesDate } from '@qor/core/moments';
import type { FieldType } from '@qor/core/template-fields';
import { spanStart } from '@qor/core/template-forms';
import {
  type ClipboardEvent,
  type CSSProperties,
  type Dispatch,
  type KeyboardEvent,
  memo,
  type SetStateAction,
  useCallback,
  useRef,
} from 'react';
import { readClipboardList } from '../../../designers/sheet/clipboard-text';
import { uiTexts } from '../../../texts/ui-texts';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { TextInput } from '../../../ui/inputs';
import { FieldInput } from '../field-input';
import {
  type BatchColumn,
  type BatchRow,
  cellText,
  fieldsOf,
  isUnread,
  pasteIntoBatch,
  withCell,
} from './batch-rows';
import type { BatchRunState } from './use-batch-generation';

const texts = uiTexts.template.batch;

/** In rem. Every row is a grid of its own, so that the browser can leave those out of view unlaid. */
const WIDTHS: Readonly<Record<FieldType | 'title' | 'dateAndClock', number>> = {
  title: 13,
  text: 12,
  multiline: 15,
  number: 8,
  money: 9,
  dateTime: 16,
  dateAndClock: 26,
  choice: 13,
  checkbox: 7,
};
const STATE_ICONS = { done: 'check', failed: 'close', running: 'clock' } as const;

type SetRows = Dispatch<SetStateAction<BatchRow[]>>;

interface BatchGridProps {
  /**
   * Should be the same array while nothing in it changes, or a keystroke in one cell would draw
   * all rows again.
   */
  columns: readonly BatchColumn[];
  rows: readonly BatchRow[];
  setRows: SetRows;
  /**
   * By row key. A row without an entry has no state to show.
   */
  states: Readonly<Record<string, BatchRunState>>;
  /** The keys of the columns to mark in a row. The list stays the same while the row does. */
  invalidOf(row: BatchRow): readonly string[] | undefined;
  isRunning: boolean;
  /** Gets what of it was left out, and why. */
  onPaste(note: string): void;
}

/** A key typed into a cell draws that cell again and no other. */
export function BatchGrid(props: BatchGridProps) {
  const { columns, rows, setRows, states, invalidOf, isRunning, onPaste } = props;
  // Newest last. A ref, since nothing that is drawn depends on it.
  const pastes = useRef<{ before: readonly BatchRow[]; after: readonly BatchRow[] }[]>([]);

  /** The browser knows only what was typed, and would undo that in place of a paste that came later. */
  function undoPaste(event: KeyboardEvent): void {
    const { key, ctrlKey, metaKey, shiftKey, altKey } = event;
    // Only plain Ctrl+Z or Cmd+Z counts. With Shift or Alt the keys are left to the browser.
    if (key.toLowerCase() !== 'z' || !(ctrlKey || metaKey) || shiftKey || altKey || isRunning) return;
    const last = pastes.current.at(-1);
    // Compares texts, so a cell that was changed and put back does not prevent the undo. A
    // document made since the paste does, unless its row was already there before: undoing would
    // take the row away from under it.
    const isAsPasted = (row: BatchRow, index: number) =>
      columns.every((column) => cellText(row, column) === cellText(last!.after[index]!, column)) &&
      (states[row.key]?.kind !== 'done' || last!.before.includes(row));
    // Without a paste the length is undefined, which differs from any count, so isAsPasted never
    // runs without one. Returning here leaves the key to the browser, which then undoes typing.
    if (last?.after.length !== rows.length || !rows.every(isAsPasted)) return;
    event.preventDefault();
    pastes.current.pop();
    setRows([...last.before]);
  }

  // Text without a tab or line break goes into the cell in the usual way. The end is trimmed
  // first, so a single cell copied as "An" with a line break behind it counts as plain text, while
  // "An", a tab and "Thủ kho" count as a table.
  function paste(event: ClipboardEvent): void {
    const cell = (event.target as Element).closest<HTMLElement>('[data-row]');
    const text = event.clipboardData.getData('text/plain');
    if (!cell || isRunning || !/[\t\n\r]/.test(text.trimEnd())) return;
    event.preventDefault();
    const from = { row: Number(cell.dataset.row), column: Number(cell.dataset.column) };
    // Lets the paste leave rows alone whose document exists.
    const isMade = ({ key }: BatchRow) => states[key]?.kind === 'done';
    const table = readClipboardList(event.clipboardData);
    const { rows: after, note } = pasteIntoBatch(rows, columns, from, table, isMade);
    pastes.current.push({ before: rows, after });
    setRows(after);
    onPaste(note);
  }

  // Each column gets at least its width and shares what is left in proportion. Title and number
  // become minmax(13rem, 13fr) and minmax(8rem, 8fr), and add 21rem to the total.
  const widths = columns.map((column) => `minmax(${widthOf(column)}rem, ${widthOf(column)}fr)`).join(' ');
  const total = columns.reduce((sum, column) => sum + widthOf(column), 0);
  const style = { '--columns': widths, '--columns-width': `${total}rem` } as CSSProperties;
  const className = classes('batch-grid', Object.keys(states).length === 0 && 'batch-grid--unrun');
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it, also when every cell is disabled
    <section className={className} aria-label={texts.title} tabIndex={0} onPaste={paste}>
      <fieldset disabled={isRunning} onKeyDown={undoPaste}>
        <table aria-label={texts.title} style={style}>
          <thead>
            <tr>
              <td className="batch-grid__number" />
              {columns.map(({ key, header, field }) => (
                <th key={key} scope="col" className="one-line" title={header}>
                  {header}
                  {field?.isRequired && <span className="required-mark"> *</span>}
                </th>
              ))}
              <th scope="col" className="batch-grid__result">
                {texts.result}
              </th>
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              <Row
                key={row.key}
                row={row}
                index={index}
                columns={columns}
                state={states[row.key]}
                invalid={invalidOf(row)}
                setRows={setRows}
              />
            ))}
          </tbody>
        </table>
      </fieldset>
    </section>
  );
}

/** Waits a frame, in which a new row is drawn. */
export function focusRow(index: number): void {
  // Finds the first input among the cells that carry this row index. If there is none, nothing
  // happens.
  requestAnimationFrame(() => document.querySelector<HTMLElement>(`[data-row="${index}"] input`)?.focus());
}

function widthOf({ key, field }: BatchColumn): number {
  // Of the columns without a field only the title is wide; the other one is as narrow as a number
  // field.
  if (!field) return key === 'title' ? WIDTHS.title : WIDTHS.number;
  // A field for both day and clock needs 26rem, one for either of them 16rem.
  return field.type === 'dateTime' && usesClock(field.time) && usesDate(field.time)
    ? WIDTHS.dateAndClock
    : WIDTHS[field.type];
}

interface RowProps {
  row: BatchRow;
  index: number;
  columns: readonly BatchColumn[];
  state: BatchRunState | undefined;
  invalid: readonly string[] | undefined;
  setRows: SetRows;
}

/**
 * Drawn again only when a prop changes its identity, so the state and the invalid list must stay
 * the same objects while they say the same. Removing a row changes the index of those below it,
 * which are then drawn again.
 */
const Row = memo(function Row({ row, index, columns, state, invalid, setRows }: RowProps) {
  const { key } = row;
  const isDone = state?.kind === 'done';
  const fields = fieldsOf(columns);
  // Works on the rows as they are when the update runs, not as they were when this row was drawn.
  // So no edit overwrites another, and the callback stays the same while the key does, which
  // spares the other cells.
  const change = useCallback(
    (column: BatchColumn, text: string) =>
      setRows((rows) => rows.map((other) => (other.key === key ? withCell(other, column, text) : other))),
    [key, setRows],
  );
  return (
    <tr>
      <th scope="row" className="batch-grid__number">
        {index + 1}
      </th>
      {columns.map((column, position) => (
        <BatchCell
          key={column.key}
          row={index}
          position={position}
          column={column}
          value={cellText(row, column)}
          since={column.field && spanStart(column.field, fields, row.values)}
          isInvalid={!isDone && invalid?.includes(column.key) === true}
          isDisabled={isDone}
          onChange={change}
        />
      ))}
      <td className="batch-grid__result">
        {state && <BatchRowState state={state} />}
        {!isDone && (
          <IconButton
            icon="trash"
            label={texts.removeRow(index + 1)}
            onClick={() => setRows((rows) => rows.filter((other) => other.key !== key))}
          />
        )}
      </td>
    </tr>
  );
});

interface BatchCellProps {
  /** Both from 0. */
  row: number;
  position: number;
  column: BatchColumn;
  value: string;
  since: string | undefined;
  isInvalid: boolean;
  isDisabled: boolean;
  onChange(column: BatchColumn, text: string): void;
}

const BatchCell = memo(function BatchCell({
  row,
  position,
  column,
  value,
  since,
  isInvalid,
  isDisabled,
  onChange,
}: BatchCellProps) {
  const label = `${column.header}, ${texts.row(row + 1)}`;
  // False would be written out as aria-invalid="false", whereas undefined leaves the attribute
  // away. Spread last below, these props win over the ones before them.
  const control = {
    value,
    disabled: isDisabled,
    'aria-label': label,
    'aria-invalid': isInvalid || undefined,
  };
  const isTitle = column.key === 'title';
  // The two data attributes are what pasting and focusRow look for. A value that could not be read
  // is shown as text above the input only for fields that take no day.
  return (
    <td data-row={row} data-column={position}>
      {column.field && !usesDate(column.field.time) && isUnread(column.field, value) && (
        <span className="batch-grid__unread small">{value}</span>
      )}
      {column.field ? (
        <FieldInput
          field={{ ...column.field, label }}
          since={since}
          rows={1}
          onChange={(text) => onChange(column, text)}
          {...control}
        />
      ) : (
        <TextInput
          maxLength={isTitle ? MAX_TITLE_LENGTH : MAX_NUMBER_LENGTH}
          placeholder={isTitle ? texts.automaticTitle : undefined}
          onChange={({ target }) => onChange(column, target.value)}
          {...control}
        />
      )}
    </td>
  );
});

function BatchRowState({ state }: { state: BatchRunState }) {
  // A failed row may tell its own reason; if that is missing or empty, the general word for the
  // state is shown.
  const text = (state.kind === 'failed' && state.text) || texts.states[state.kind];
  return (
    <span className={`batch-state batch-state--${state.kind}`}>
      <Icon name={STATE_ICONS[state.kind]} />
      {text}
    </span>
  );
}
