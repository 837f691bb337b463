import type { PageOrientation } from '@qor/core/editing';
import { MAX_CELL_LENGTH, MAX_EDIT_ROWS, MAX_NEW_COLUMNS } from '@qor/core/limits';
import type { ParagraphLook, RenderedPages } from '@qor/office/page-model';
import { type ReactNode, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { TextArea, TextInput } from '../../ui/inputs';
import {
  PickSelect,
  Ribbon,
  RibbonGroup,
  SizeInput,
  SmallTextButton,
  ToolToggleButton,
} from '../ribbon/controls';
import { FillBorderTools, FontTools, PageTools, VerticalAlignTools } from '../ribbon/groups';
import { type BarTextProps, useBarText } from '../session/bar-text';
import type { WordEditObject } from '../session/design-session';
import { MAX_SIZE } from './overlays';
import {
  cellCovering,
  paragraphOf,
  selectedParagraphs,
  type TableSelection,
  type WordSelection,
  type WordView,
} from './selection';

const { word: texts, sheet: sheetTexts } = uiTexts;

/**
 * These serve as the value in the edit, the key of the label and the ending of the icon name, and
 * their order is that of the buttons.
 */
const ALIGNMENTS = ['left', 'center', 'right', 'justify'] as const;
const FIRST_CELL = { row: 1, column: 1 };

/** What the disabled tools show. */
const NO_LOOK: ParagraphLook = {
  name: 'Times New Roman',
  size: 12,
  bold: false,
  italic: false,
  underline: false,
  color: '000000',
  align: 'left',
};
/**
 * Lets the table tools render while no cell is selected. The group around them is disabled then,
 * so table 0 gets into no edit.
 */
const NO_CELLS = { table: 0, from: FIRST_CELL, to: FIRST_CELL };

interface Tools {
  onEdit(edit: WordEditObject): void;
}

/**
 * Tools that don't apply are disabled and keep their room. If they came and went, the pages would move under the
 * pointer between the two presses of a double click, or as a drag begins.
 */
function Offered({ when, children }: { when: boolean; children: ReactNode }) {
  // A disabled fieldset disables the controls inside it, so the tools need not know about it
  // themselves.
  return (
    <fieldset className="word-ribbon__offered" disabled={!when}>
      {children}
    </fieldset>
  );
}

/**
 * The options carry the position of their item as a string: picking `"1"` sends the edit of the
 * second item. Each edit is complete when the menu is rendered, so its numbers are those of the
 * selection shown at that time.
 */
function EditMenu({
  label,
  items,
  onEdit,
}: Tools & { label: string; items: [text: string, edit: WordEditObject][] }) {
  return (
    <PickSelect
      label={label}
      items={items.map(([text], index) => [String(index), text])}
      onPick={(index) => onEdit(items[Number(index)]![1])}
    />
  );
}

interface ParagraphToolsProps extends Tools {
  look: ParagraphLook;
  /** The selected ones, and the focused one among them. */
  paragraphs: number[];
  paragraph: number;
}

/**
 * Alignment and clearing apply to all selected paragraphs. Adding and removing concern the focused
 * one alone, even when several cells are selected.
 */
function ParagraphTools({ look, paragraphs, paragraph, onEdit }: ParagraphToolsProps) {
  return (
    <RibbonGroup label={texts.groups.paragraph}>
      {ALIGNMENTS.map((align) => (
        <ToolToggleButton
          key={align}
          label={texts.align[align]}
          isPressed={look.align === align}
          onClick={() => onEdit({ kind: 'format', paragraphs, align })}
        >
          <Icon name={`align-${align}`} />
        </ToolToggleButton>
      ))}
      <EditMenu
        label={texts.paragraph}
        items={[
          [texts.addBelow, { kind: 'insertParagraph', paragraph }],
          [texts.addAbove, { kind: 'insertParagraph', paragraph, isBefore: true }],
          [texts.removeParagraph, { kind: 'deleteParagraphs', paragraphs: [paragraph] }],
          [sheetTexts.clear, { kind: 'clear', paragraphs }],
        ]}
        onEdit={onEdit}
      />
    </RibbonGroup>
  );
}

/**
 * The names are used as keys of the typed state, of the labels and of the finished edit, so they
 * must agree in all three.
 */
const NEW_TABLE_LIMITS = [
  ['rows', MAX_EDIT_ROWS],
  ['columns', MAX_NEW_COLUMNS],
] as const;

function NewTableTools({ paragraph, isInTable, onEdit }: Tools & { paragraph: number; isInTable: boolean }) {
  // Kept as text so that a field can be empty or half typed. As numbers, an emptied field would
  // jump to 0 under the user's hands.
  const [typed, setTyped] = useState({ rows: '3', columns: '3' });
  const size = { rows: Number(typed.rows), columns: Number(typed.columns) };
  // An emptied field counts as 0 and fails the lower bound, and `2.5` fails as no whole number.
  // The check is needed because `min` and `max` on the fields do not stop other values from being
  // typed.
  const isPossible = NEW_TABLE_LIMITS.every(
    ([axis, max]) => Number.isInteger(size[axis]) && size[axis] >= 1 && size[axis] <= max,
  );
  // Inside a table the button is disabled whatever the numbers are, and its title gives the
  // reason.
  return (
    <RibbonGroup label={texts.groups.newTable}>
      {NEW_TABLE_LIMITS.map(([axis, max]) => (
        // biome-ignore lint/a11y/noLabelWithoutControl: TextInput is the control
        <label key={axis} className="ribbon-size word-ribbon__count">
          {texts[axis]}
          <TextInput
            type="number"
            className="ribbon-input"
            min={1}
            max={max}
            value={typed[axis]}
            onChange={({ target }) => setTyped({ ...typed, [axis]: target.value })}
          />
        </label>
      ))}
      <Button
        variant="ghost"
        disabled={isInTable || !isPossible}
        title={isInTable ? sheetTexts.reasons.nested : undefined}
        onClick={() => onEdit({ kind: 'insertTable', paragraph, ...size })}
      >
        {texts.insertTable}
      </Button>
    </RibbonGroup>
  );
}

interface TableToolsProps extends Tools {
  view: WordView;
  /**
   * Just the range, without the focused paragraph, so that `NO_CELLS` can take its place.
   */
  selection: Pick<TableSelection, 'table' | 'from' | 'to'>;
}

function TableTools({ view, selection: { table, from, to }, onEdit }: TableToolsProps) {
  // Spread into the edits for formatting, merging and unmerging, which act on the whole selected
  // range.
  const range = { table, from, to };
  // The cell at the start of the range stands for the whole selection: its vertical alignment is
  // shown as the current one, and its spans decide about merging. If no cell is found, as with
  // `NO_CELLS`, the defaults describe a single cell without height.
  const { rowSpan = 1, columnSpan = 1, height = 0, vertical } = cellCovering(view, table, from) ?? {};
  // Both ends belong to the range, hence the 1: rows 2 to 3 are 2 rows. The same counts go into
  // the menus, so with two rows selected, two are inserted or removed.
  const rows = to.row - from.row + 1;
  const columns = to.column - from.column + 1;
  // Columns are counted from 1 but the widths are stored from 0, so column 2 reads index 1. With
  // several columns selected, the width of the first is shown.
  const width = view.tables?.find(({ number }) => number === table)?.columns[from.column - 1] ?? 0;
  // One size goes to each row or column of the range, so setting 40 with columns 1 to 3 selected
  // asks for 40 each, not 40 in total.
  const resize = (axis: 'row' | 'column') => (size: number) =>
    onEdit({ kind: 'resize', table, axis, from: from[axis], to: to[axis], size });
  // Merging is off when the first cell already fills the range, which also covers a single
  // selected cell. Unmerging needs a first cell that spans more than one row or column. The row
  // height is the cell's height shared out over its rows: 80 over 2 rows shows 40.
  return (
    <>
      <RibbonGroup label={texts.groups.cells}>
        <FillBorderTools onChange={(change) => onEdit({ kind: 'formatCells', ...range, ...change })} />
        <VerticalAlignTools
          current={vertical}
          onPick={(picked) => onEdit({ kind: 'formatCells', ...range, vertical: picked })}
        />
        <Button
          variant="ghost"
          disabled={rowSpan === rows && columnSpan === columns}
          onClick={() => onEdit({ kind: 'merge', ...range })}
        >
          {sheetTexts.merge}
        </Button>
        <Button
          variant="ghost"
          disabled={rowSpan === 1 && columnSpan === 1}
          onClick={() => onEdit({ kind: 'unmerge', ...range })}
        >
          {sheetTexts.unmerge}
        </Button>
      </RibbonGroup>
      <RibbonGroup label={texts.groups.table}>
        <EditMenu
          label={sheetTexts.insert}
          items={[
            [sheetTexts.insertBelow(rows), { kind: 'insertRows', table, row: to.row, count: rows }],
            [
              sheetTexts.insertAbove,
              { kind: 'insertRows', table, row: from.row, count: rows, isAbove: true },
            ],
            [
              sheetTexts.insertRight(columns),
              { kind: 'insertColumns', table, column: to.column, count: columns },
            ],
            [
              sheetTexts.insertLeft,
              { kind: 'insertColumns', table, column: from.column, count: columns, isBefore: true },
            ],
          ]}
          onEdit={onEdit}
        />
        <EditMenu
          label={sheetTexts.remove}
          items={[
            [sheetTexts.deleteRows(rows), { kind: 'deleteRows', table, row: from.row, count: rows }],
            [
              sheetTexts.deleteColumns(columns),
              { kind: 'deleteColumns', table, column: from.column, count: columns },
            ],
            [texts.deleteTable, { kind: 'deleteTable', table }],
          ]}
          onEdit={onEdit}
        />
        <SizeInput
          label={sheetTexts.rowHeight}
          value={height / rowSpan}
          max={MAX_SIZE}
          onCommit={resize('row')}
        />
        <SizeInput label={sheetTexts.columnWidth} value={width} max={MAX_SIZE} onCommit={resize('column')} />
      </RibbonGroup>
    </>
  );
}

/** A text area of one row, since an input would drop the paragraph's line breaks. */
function ParagraphTextBar({
  isBusy,
  onDone,
  ...bar
}: BarTextProps & Pick<WordRibbonProps, 'isBusy' | 'onDone'>) {
  const { text, onChange, write, barProps } = useBarText(bar);
  // Compares with the text in the document, so an unchanged bar offers nothing to write. While
  // another edit runs, writing has to wait.
  const canWrite = !isBusy && text !== bar.content;

  function finish(): void {
    // The button is disabled in this case, but Enter in the text area gets here all the same.
    if (!canWrite) return;
    write();
    onDone();
  }

  // A form would count as one that holds unsent text, saved or not.
  return (
    <div className="word-ribbon__text" {...barProps}>
      <TextArea
        rows={1}
        aria-label={texts.content}
        maxLength={MAX_CELL_LENGTH}
        value={text}
        onChange={onChange}
        onKeyDown={(event) => {
          // Shift+Enter falls through and breaks the line. An Enter that ends a composition
          // belongs to the input method and must not write the text.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          // Without this the text area would also add a line break of its own to the text.
          event.preventDefault();
          finish();
        }}
      />
      <Button variant="secondary" disabled={!canWrite} onClick={finish}>
        {sheetTexts.write}
      </Button>
    </div>
  );
}

/**
 * Goes by the first page alone. A page of 300 by 170 is landscape; a square one, or a document
 * without pages, counts as portrait.
 */
function orientationOf({ pages: [first] }: RenderedPages): PageOrientation {
  return first && first.width > first.height ? 'landscape' : 'portrait';
}

interface WordRibbonProps extends Tools {
  view: RenderedPages;
  /**
   * Null when nothing is selected. The undo, redo and page tools don't depend on it.
   */
  selection: WordSelection | null;
  isBusy: boolean;
  canUndo: boolean;
  canRedo: boolean;
  /**
   * Passed on to the text bar, which can hold text that has not been written yet.
   */
  holdUnsaved: BarTextProps['holdUnsaved'];
  onUndo(): void;
  onRedo(): void;
  /** Like `onEdit`, for a text bar that the user may be leaving for another place than the pages. */
  onWrite(edit: WordEditObject): void;
  /** Gives the focus back to the pages. */
  onDone(): void;
}

export function WordRibbon(props: WordRibbonProps) {
  const { view, selection, isBusy, canUndo, canRedo, holdUnsaved, onEdit, onWrite, onDone } = props;
  const focused = paragraphOf(view, selection?.paragraph);
  // The defaults stand in when no paragraph is focused. Paragraph 0 gets into no edit, because the
  // tools that would send it are disabled at the same time.
  const { number: paragraph = 0, text = '', look = NO_LOOK } = focused ?? {};
  const paragraphs = selectedParagraphs(view, selection);
  // Null for a paragraph outside a table. This also tells the compiler that a selection with a
  // table has the two corners that `TableTools` needs.
  const cells = selection?.table === undefined ? null : selection;
  // Undo, redo and page orientation stay outside the `Offered` groups, as they work without a
  // selection. The table tools need both a focused paragraph and selected cells.
  const groups = (
    <>
      <RibbonGroup label={sheetTexts.groups.edit}>
        <SmallTextButton label={texts.undo} isDisabled={!canUndo} onClick={props.onUndo}>
          <Icon name="undo" />
        </SmallTextButton>
        <SmallTextButton label={texts.redo} isDisabled={!canRedo} onClick={props.onRedo}>
          <Icon name="redo" />
        </SmallTextButton>
      </RibbonGroup>
      <PageTools orientation={orientationOf(view)} onEdit={onEdit} />
      <Offered when={Boolean(focused)}>
        <FontTools font={look} onChange={(font) => onEdit({ kind: 'format', paragraphs, font })} />
        <ParagraphTools look={look} paragraphs={paragraphs} paragraph={paragraph} onEdit={onEdit} />
        <NewTableTools paragraph={paragraph} isInTable={Boolean(cells)} onEdit={onEdit} />
      </Offered>
      <Offered when={Boolean(focused && cells)}>
        <TableTools view={view} selection={cells ?? NO_CELLS} onEdit={onEdit} />
      </Offered>
    </>
  );
  // The text bar gets the paragraph number as its place besides the text, so two paragraphs with
  // equal text can still be told apart. Both hints are rendered in either state, and `aria-hidden`
  // marks the one that does not apply.
  return (
    <Ribbon label={texts.tools} isBusy={isBusy} groups={groups}>
      <Offered when={Boolean(focused)}>
        <ParagraphTextBar
          place={paragraph}
          content={text}
          {...{ isBusy, holdUnsaved, onDone }}
          onWrite={(value) => onWrite({ kind: 'setText', paragraph, value })}
        />
      </Offered>
      <p className="word-ribbon__hints muted">
        <span aria-hidden={!focused}>{texts.hint}</span>
        <span aria-hidden={Boolean(focused)}>{texts.start}</span>
      </p>
    </Ribbon>
  );
}
