/*
 * Draws the tools above a sheet grid: what they show comes from the cell at the selection's `from`
 * corner, while the edits they send cover the whole selection. Style, size and page changes leave
 * through `onEdit` as edit objects, menus and clipboard buttons run their own commands, and typed
 * text goes out through `onWrite`. The components here keep no state, so a control shows a new
 * look only when a changed `view`, `edits` or `clipboard` comes back in.
 */
import { cellName } from '@qor/core/cells';
import { NUMBER_FORMATS, type NumberFormat } from '@qor/core/editing';
import type { CellStyle } from '@qor/office/xlsx/styles';
import type { SheetPreview } from '../../../shared/records/sheets';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import {
  Ribbon,
  RibbonGroup,
  SizeInput,
  SmallTextButton,
  ToolbarMenuButton,
  ToolSelect,
  ToolToggleButton,
} from '../ribbon/controls';
import { FillBorderTools, FontTools, PageTools, VerticalAlignTools } from '../ribbon/groups';
import type { BarTextProps } from '../session/bar-text';
import type { SheetEditObject } from '../session/design-session';
import type { EditSession } from '../session/edit-session';
import { FormulaBar } from './cell-editor';
import type { SheetClipboard } from './clipboard';
import { offeredFormat, type SheetCommandName, type SheetCommands, stepDecimals } from './commands';
import { type Axis, cellAt, cellEditText, SPARE_COLUMN_WIDTH, SPARE_ROW_HEIGHT, styleOf } from './grid';
import { rangeRef } from './selection';

const texts = uiTexts.sheet;

/** In points and in pixels: the most that a spreadsheet takes. */
const MAX_ROW_HEIGHT = 409;
const MAX_COLUMN_WIDTH = 1800;

/**
 * The `format` edit without `kind` and `range`: the ribbon fills in both, so a control cannot name
 * a range of its own.
 */
type FormatChange = Omit<Extract<SheetEditObject, { kind: 'format' }>, 'kind' | 'range'>;

/**
 * Because spare cells are absent from `view`, a selection among them points past `view.rows` or
 * `view.columns`, and the size inputs need fallback values.
 */
interface SheetRibbonProps {
  /** As it came, without spare cells. */
  view: SheetPreview;
  edits: EditSession;
  /**
   * `clip?.isCut` has three outcomes: true presses Cut, false presses Copy, and undefined, when
   * there is no clip, presses neither. The strict comparisons below keep the last two apart.
   */
  clipboard: SheetClipboard;
  commands: SheetCommands;
  onEdit(edit: SheetEditObject): void;
  /** Writes into the active cell. */
  onWrite: BarTextProps['onWrite'];
  /** Gives the focus back to the grid. */
  onDone(): void;
}

/** Shows the look of the active cell, and turns every control into one edit of the selection. */
export function SheetRibbon({ view, edits, clipboard, commands, onEdit, onWrite, onDone }: SheetRibbonProps) {
  const { selection, isBusy } = edits;
  const { from, to } = selection;
  const range = rangeRef(selection);
  const cell = cellAt(view, from);
  const style = styleOf(view, cell);

  // Wrapping on the active cell gives `{ alignment: { wrap: false } }` for the whole range, even
  // where other selected cells differ, so a mixed selection ends up alike.
  const format = (change: FormatChange) => onEdit({ kind: 'format', range, ...change });
  // Takes the axis first, so that each input gets a plain callback for its number. With rows 2 to
  // 4 selected, `resize('row')(30)` sends `from: 2, to: 4, size: 30`: one size for all three rows.
  // `Axis` values double as the field names of a place.
  const resize = (axis: Axis) => (size: number) =>
    onEdit({ kind: 'resize', axis, from: from[axis], to: to[axis], size });
  // Focus returns right after the action is called: a promise that it gives back is not awaited,
  // and if it throws, `onDone` is not reached.
  const thenDone = (action: () => unknown) => () => {
    // Called bare, without `this` or the click event, so `edits.undo` and the clipboard's
    // functions must work when detached from their objects.
    action();
    onDone();
  };
  // Each item carries its command's fields beside its name. `onMain` stays undefined when a menu
  // gives none; Paste passes one, so its main part pastes without a pick from the list.
  const menu = (label: string, icon: IconName, names: SheetCommandName[], onMain?: () => void) => (
    <ToolbarMenuButton
      label={label}
      icon={icon}
      items={names.map((key) => ({ key, ...commands[key] }))}
      onPick={(key) => thenDone(commands[key].onPick)()}
      onMain={onMain && thenDone(onMain)}
    />
  );
  // The alignment buttons come out of a `map` and need distinct keys, which their icon names
  // supply. `isPressed` only shows a state; the action decides what follows, so pressing the
  // current alignment sends it again.
  const toggle = (label: string, icon: IconName, isPressed: boolean, action: () => void) => (
    <ToolToggleButton key={icon} label={label} isPressed={isPressed} onClick={thenDone(action)}>
      <Icon name={icon} />
    </ToolToggleButton>
  );

  // Lines count from 1 and arrays from 0, hence the `- 1` in the size inputs. With rows 2 to 4
  // selected, the height shown is that of row 2, at index 1.
  const groups = (
    <>
      <RibbonGroup label={texts.groups.edit}>
        <SmallTextButton label={texts.undo} isDisabled={!edits.canUndo} onClick={thenDone(edits.undo)}>
          <Icon name="undo" />
        </SmallTextButton>
        <SmallTextButton label={texts.redo} isDisabled={!edits.canRedo} onClick={thenDone(edits.redo)}>
          <Icon name="redo" />
        </SmallTextButton>
      </RibbonGroup>
      <RibbonGroup label={texts.groups.clipboard}>
        {menu(texts.paste, 'paste', ['paste', 'pasteValues', 'pasteFormats'], commands.paste.onPick)}
        {toggle(texts.cut, 'cut', clipboard.clip?.isCut === true, clipboard.cut)}
        {toggle(texts.copy, 'copy', clipboard.clip?.isCut === false, clipboard.copy)}
        {toggle(texts.painter, 'brush', clipboard.painter !== null, clipboard.paint)}
      </RibbonGroup>
      <FontTools font={style.font} offersStrike onChange={(font) => format({ font })}>
        <FillBorderTools isSheet onChange={format} />
      </FontTools>
      <RibbonGroup label={texts.groups.align}>
        <VerticalAlignTools
          current={style.vertical}
          onPick={(vertical) => format({ alignment: { vertical } })}
        />
        {(['left', 'center', 'right'] as const).map((horizontal) =>
          toggle(texts.align[horizontal], `align-${horizontal}`, style.horizontal === horizontal, () =>
            format({ alignment: { horizontal } }),
          ),
        )}
        {toggle(texts.wrap, 'wrap', style.wrap, () => format({ alignment: { wrap: !style.wrap } }))}
        {menu(texts.merging, 'merge', ['mergeCenter', 'merge', 'unmerge'])}
      </RibbonGroup>
      <NumberTools style={style} onPick={(numberFormat) => format({ numberFormat })} />
      <RibbonGroup label={texts.groups.cells}>
        {menu(texts.insert, 'row-below', ['rowsBelow', 'rowsAbove', 'columnsRight', 'columnsLeft'])}
        {menu(texts.remove, 'row-delete', ['deleteRows', 'deleteColumns'])}
        {menu(texts.clearMenu, 'eraser', ['clear', 'clearFormats', 'clearAll'])}
        <SizeInput
          label={texts.rowHeight}
          value={view.rows[from.row - 1] ?? SPARE_ROW_HEIGHT}
          max={MAX_ROW_HEIGHT}
          onCommit={resize('row')}
        />
        <SizeInput
          label={texts.columnWidth}
          value={view.columns[from.column - 1] ?? SPARE_COLUMN_WIDTH}
          max={MAX_COLUMN_WIDTH}
          onCommit={resize('column')}
        />
      </RibbonGroup>
      <PageTools orientation={view.orientation} fit={view.fit} paper={view.paper} onEdit={onEdit} />
    </>
  );

  // With B2:C4 selected, the formula bar names and edits B2, while the status names the full
  // range. Only the range sits inside `role="status"`, so a screen reader announces a new
  // selection without the fixed hint.
  return (
    <Ribbon label={texts.tools} isBusy={isBusy} groups={groups}>
      <CutAcrossWarning view={view} onEdit={onEdit} />
      <FormulaBar
        name={cellName(from)}
        content={cellEditText(cell)}
        holdUnsaved={edits.holdUnsaved}
        {...{ isBusy, onWrite, onDone }}
      />
      <p className="sheet-pane__hint">
        <span role="status">{texts.selected(range)}</span> {texts.hint}
      </p>
    </Ribbon>
  );
}

function NumberTools({ style, onPick }: { style: CellStyle; onPick(format: NumberFormat): void }) {
  // An empty code counts as General, so the lookup and the decimal steps below start from a usable
  // code.
  const code = style.numberFormat || 'General';
  // A step that is impossible is undefined and disables its button, which is what makes `format!`
  // hold in the click handler. From `0.000`, fewer decimals gives `0.00` and more gives undefined.
  const shortcuts: [label: string, sign: string, format: NumberFormat | undefined][] = [
    [texts.currency, '₫', '#,##0 "₫"'],
    [texts.percent, '%', '0%'],
    [texts.thousands, '000', '#,##0'],
    [texts.moreDecimals, '.0→', stepDecimals(code, 1)],
    [texts.fewerDecimals, '←.0', stepDecimals(code, -1)],
  ];
  return (
    <RibbonGroup label={texts.groups.number}>
      <ToolSelect
        label={texts.numberFormat}
        width="6.25rem"
        items={NUMBER_FORMATS.map((format) => [format, texts.numberFormats[format]])}
        value={offeredFormat(code) ?? null}
        placeholder={texts.otherFormat}
        onPick={onPick}
      />
      {shortcuts.map(([label, sign, format]) => (
        <SmallTextButton key={label} label={label} isDisabled={!format} onClick={() => onPick(format!)}>
          <span className="ribbon-sign" data-sign={sign} />
        </SmallTextButton>
      ))}
    </RibbonGroup>
  );
}

function CutAcrossWarning({ view: { page, fit }, onEdit }: Pick<SheetRibbonProps, 'view' | 'onEdit'>) {
  // Once a fit is chosen the warning stays away, whatever `across` says. Both buttons set `fit:
  // 'width'`, so either one removes it as soon as the edited view arrives.
  if (page.across <= 1 || fit !== 'none') return null;
  return (
    <div className="cut-across" role="alert">
      <Icon name="warning" />
      <p className="cut-across__text">{texts.cutAcross(page.across)}</p>
      <Button variant="secondary" onClick={() => onEdit({ kind: 'page', fit: 'width' })}>
        {texts.fitWidth}
      </Button>
      <Button
        variant="secondary"
        onClick={() => onEdit({ kind: 'page', orientation: 'landscape', fit: 'width' })}
      >
        {texts.fitLandscape}
      </Button>
    </div>
  );
}
