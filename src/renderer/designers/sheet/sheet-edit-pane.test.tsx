/*
 * Drives the rendered sheet editor in a real browser and checks which edits it hands to a stubbed
 * file. The stub parses each edit against the shared contract, then records it in the module-level
 * `sent`, so the tests compare exact edits in exact order. `answered` can hold back the stub's
 * reply to show what waits behind an edit. The view stays the same throughout: no edit changes
 * what the cells show, so a later step in a test still starts from the original texts.
 */
import { cellNumber } from '@qor/core/typed-numbers';
import type {} from '@vitest/browser-playwright';
import { beforeEach, describe, expect, it } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import { sheetEdit } from '../../../shared/contract/sheet-edit';
import { lastToast, toasts } from '../../testing/finders';
import '../../ui/base.css';
import { openVault } from '../../testing/open-vault';
import { sheetPreview } from '../../testing/sheet-previews';
import { uiTexts } from '../../texts/ui-texts';
import type { DesignControls, SheetEditObject } from '../session/design-session';
import { useSheetEditSession } from '../session/edit-session';
import { SheetEditPane } from './sheet-edit-pane';

const texts = uiTexts.sheet;
const LONG = 'x'.repeat(2000);
const VIEW = sheetPreview(
  {
    A1: 'Họ tên',
    B1: { text: '6', formula: '2*3', isFormula: true, style: 1 },
    A2: { text: LONG, isShortened: true },
    C2: { text: '2.345', isNumber: true },
    'D5:E6': 'gộp',
  },
  { page: { across: 3, down: 1, scale: 1 } },
);

let sent: (SheetEditObject | 'undo' | 'redo')[];
let answered: Promise<void> | undefined;

/**
 * Builds the pane on the real edit session, with only the file and a few designer controls
 * stubbed. `canRedo` is false, so a redo key pressed while nothing is under way must leave no
 * entry in `sent`.
 */
function Pane() {
  const file = {
    async edit(_: string, edit: SheetEditObject) {
      // Parsing comes before recording, so an edit that breaks the contract throws here and is
      // missing from `sent`.
      sheetEdit.parse(edit);
      sent.push(edit);
      await answered;
      return true;
    },
    step: async (direction: 'undo' | 'redo') => void sent.push(direction),
  };
  const edits = useSheetEditSession({ sheets: [VIEW] }, {
    file,
    keep: async () => {},
    holdUnsaved: () => () => {},
    canUndo: true,
    canRedo: false,
  } as DesignControls);
  return <SheetEditPane view={VIEW} edits={edits} />;
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const cell = (name: string) => find(`[data-cell="${name}"]`);
const named = (name: string) => page.getByRole('button', { name, exact: true });
const editor = () => find('.cell-editor') as HTMLTextAreaElement;
const expectSelected = (range: string) =>
  expect.element(page.getByRole('status')).toHaveTextContent(texts.selected(range));

/**
 * Clicks the first cell and, for a range, shift-clicks the last. The click also takes the focus
 * from whatever was being typed in, so several tests use it to end an entry.
 */
async function select(range: string): Promise<void> {
  const [first, last] = range.split(':');
  await userEvent.click(cell(first!));
  if (last) await userEvent.click(cell(last), { modifiers: ['Shift'] });
}

/** The event as the system sends it to whatever has the focus. */
function clipboardEvent(type: string, clipboardData = new DataTransfer()): DataTransfer {
  // The event must bubble, because the pane listens on the container around the focused editor.
  // Handing back the same `DataTransfer` lets a test read what a copy wrote and paste it again
  // later.
  document.activeElement!.dispatchEvent(
    new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }),
  );
  return clipboardData;
}

function pasteText(text: string): void {
  const data = new DataTransfer();
  data.setData('text/plain', text);
  clipboardEvent('paste', data);
}

// The lists are emptied before rendering, since they outlive a test and `Pane` reads them whenever
// an edit arrives.
beforeEach(async () => {
  await page.viewport(1280, 1000);
  openVault();
  sent = [];
  answered = undefined;
  await render(<Pane />);
});

describe('typing in a cell', () => {
  it('replaces its text, writes it once, and goes on in the next cell', async () => {
    // Alt+Enter puts a line break into the text, while Tab commits A1 and moves right. The 7 then
    // replaces the formula of B1 instead of adding to it, and the arrow commits that and moves
    // down to B2.
    await userEvent.keyboard('Tên{Alt>}{Enter}{/Alt}b{Tab}7{ArrowDown}');
    expect(sent).toEqual([
      { kind: 'setCell', cell: 'A1', value: 'Tên\nb' },
      { kind: 'setCell', cell: 'B1', value: '7' },
    ]);
    await expectSelected('B2');
    await expect.element(editor()).toHaveFocus();
    expect(editor().value).toBe('');
  });

  it('corrects a formula after F2, and sends nothing unchanged, cancelled or undone', async () => {
    // The first Enter moves to A2, so the arrows lead back up and over to B1. There the 9 is
    // dropped by Escape. The second F2 opens `=2*3` again, the caret steps before the 3, and
    // Delete and 4 make it `=2*4`, which the click on C3 commits.
    await userEvent.keyboard(
      'x{Control>}z{/Control}{F2}{Enter}{ArrowUp}{ArrowRight}{F2}9{Escape}{F2}{ArrowLeft}{Delete}4',
    );
    await select('C3');
    expect(sent).toEqual([{ kind: 'setCell', cell: 'B1', value: '=2*4' }]);
    await expectSelected('C3');
  });

  it('takes the point that the cell shows for a decimal one, and a point typed anew for thousands', async () => {
    const bar = page.getByRole('textbox', { name: texts.formulaBar('C2') });
    await select('C2');
    await userEvent.keyboard('{F2}{Backspace}6{Enter}{ArrowUp}');
    await userEvent.type(bar, '{Enter}');
    await userEvent.type(bar, '{Backspace}7{Enter}');
    await userEvent.keyboard('2.346{Enter}{ArrowUp}');
    await userEvent.fill(bar, '2.347');
    await userEvent.keyboard('{Enter}');
    // Edits carry strings, so they are compared by the number each one is read as. `2.346`
    // corrected from the shown `2.345` stays a fraction, but the same characters typed into a
    // fresh entry mean 2346. The formula bar follows the same rule: changing its last digit gives
    // 2.347, filling it anew gives 2347.
    const numbers = sent.map((edit) => cellNumber((edit as { value: string }).value));
    expect(numbers).toEqual([2.346, 2.345, 2.347, 2346, 2347]);
  });

  it('writes what is typed when the pane goes', async () => {
    // No Enter and no click follows, so only the unmounting of the pane can commit the x.
    await userEvent.keyboard('x');
    await cleanup();
    await expect.poll(() => sent).toEqual([{ kind: 'setCell', cell: 'A1', value: 'x' }]);
  });

  it('lets an input method compose from the first letter', async () => {
    // Each step replaces the composition so far, as an input method does while a syllable grows.
    // `insertText` then settles it, and only the final word may reach the file, with no letter
    // lost or doubled.
    for (const text of ['d', 'đ', 'đe', 'đê', 'đệ']) {
      await cdp().send('Input.imeSetComposition', {
        text,
        selectionStart: text.length,
        selectionEnd: text.length,
      });
    }
    await cdp().send('Input.insertText', { text: 'đệm' });
    await userEvent.keyboard('{Enter}');
    expect(sent).toEqual([{ kind: 'setCell', cell: 'A1', value: 'đệm' }]);
  });

  it('never writes back a text of which only the beginning is known', async () => {
    // A2 holds a shortened text. The added mark makes it differ, so Tab brings a toast instead of
    // an edit, and the left arrow returns to A2 for the same attempt in the formula bar.
    await userEvent.keyboard('{ArrowDown}{F2}!{Tab}{ArrowLeft}');
    const bar = page.getByRole('textbox', { name: texts.formulaBar('A2') });
    await userEvent.type(bar, '{Enter}');
    const told = lastToast();
    await userEvent.type(bar, '!{Enter}');
    expect(sent).toEqual([]);
    expect(toasts()).toEqual([texts.tooLong]);
    // `told` is taken after an Enter that changed nothing. A different last toast shows that the
    // second refusal was announced anew, although only one toast is on display.
    expect(lastToast()).not.toBe(told);
  });
});

it('writes a text of the formula bar once: on Enter, or when the focus leaves the bar', async () => {
  const bar = (name: string) => page.getByRole('textbox', { name: texts.formulaBar(name) });
  await bar('A1').click();
  // Escape takes back the x and keeps the cell's text, to which the rest is added. Tab and
  // Shift+Tab then leave the field and return without writing; the text goes out only when the
  // click on C3 takes the focus away.
  await userEvent.keyboard('x{Escape}, lớp{Tab}{Shift>}{Tab}{/Shift}');
  expect(sent).toEqual([]);
  await select('C3');
  await bar('C3').click();
  await userEvent.keyboard('7{Enter}{ArrowDown}');
  expect(sent).toEqual([
    { kind: 'setCell', cell: 'A1', value: 'Họ tên, lớp' },
    { kind: 'setCell', cell: 'C3', value: '7' },
  ]);
});

it('takes the click that ends the typing in a cell, although the text is still on its way', async () => {
  let answer = () => {};
  // The promise keeps the first edit unanswered until `answer` is called. The wrap button is
  // clicked meanwhile: its edit must wait its turn, yet not be lost, so `sent` holds one entry
  // before the answer and two after it.
  answered = new Promise((resolve) => {
    answer = resolve;
  });
  await userEvent.keyboard('x');
  await named(texts.wrap).click();
  expect(sent).toHaveLength(1);
  answer();
  await expect
    .poll(() => sent)
    .toEqual([
      { kind: 'setCell', cell: 'A1', value: 'x' },
      { kind: 'format', range: 'A1', alignment: { wrap: true } },
    ]);
});

it('answers the keys of a spreadsheet, and lets Escape and Tab out', async () => {
  await select('B1:C2');
  await userEvent.keyboard('{Control>}b5zy{/Control}{Delete}{Shift>} {/Shift}');
  expect(sent).toEqual([
    { kind: 'format', range: 'B1:C2', font: { bold: false } },
    { kind: 'format', range: 'B1:C2', font: { strike: true } },
    'undo',
    { kind: 'clear', range: 'B1:C2' },
  ]);
  await expectSelected('A1:I2');
  await userEvent.keyboard('{Escape}{Shift>}{Tab}{/Shift}');
  expect(find('.formula-bar').contains(document.activeElement)).toBe(true);
});

// Each row lists the buttons to click in turn and the edit expected for B3:C5, that is rows 3 to 5
// and columns 2 to 3. Inserting below therefore names row 5, the last one selected, and inserting
// to the left names column 2, the first.
it.each<[string[], object]>([
  [[texts.insert, texts.insertBelow(3)], { kind: 'insertRows', row: 5, count: 3 }],
  [[texts.insert, texts.insertLeft], { kind: 'insertColumns', column: 2, count: 2, isBefore: true }],
  [[texts.remove, texts.deleteColumns(2)], { kind: 'deleteColumns', column: 2, count: 2 }],
  [[texts.merging, texts.mergeCenter], { kind: 'merge', range: 'B3:C5', isCentered: true }],
  [[texts.more(texts.fill), texts.noFill], { kind: 'format', range: 'B3:C5', fill: null }],
  [
    [texts.borders],
    { kind: 'format', range: 'B3:C5', border: 'bottom', line: { style: 'thin', color: '000000' } },
  ],
  [[texts.fitLandscape], { kind: 'page', orientation: 'landscape', fit: 'width' }],
])('makes one edit of %j and gives the focus back', async (buttons, edit) => {
  await select('B3:C5');
  for (const name of buttons) await named(name).click();
  expect(sent).toEqual([edit]);
  await expect.element(editor()).toHaveFocus();
});

it('commits a typed size once, to the lines that were selected, and no size out of bounds', async () => {
  const height = page.getByRole('spinbutton', { name: texts.rowHeight });
  await select('B3:C5');
  // Of these four heights only 20.1 is sent, and it goes out unrounded.
  for (const size of ['3', '410', '15.1', '20.1']) {
    await height.fill(size);
    await userEvent.keyboard('{Enter}');
  }
  // The 30 is not confirmed by Enter. Clicking A9 commits it, and it must still go to rows 3 to 5,
  // not to the row just clicked, whose own height the field shows afterwards.
  await height.fill('30');
  await select('A9');
  expect(sent).toEqual([20.1, 30].map((size) => ({ kind: 'resize', axis: 'row', from: 3, to: 5, size })));
  await expect.element(height).toHaveValue(15);
});

it('opens the menu for the selection when pressed in it, else for the pressed cell', async () => {
  await select('A3:B4');
  await userEvent.click(cell('B4'), { button: 'right' });
  await page.getByRole('menuitem', { name: texts.deleteRows(2) }).click();
  // D5 lies outside A3:B4, so the menu now works on the merged cell D5:E6 alone.
  await userEvent.click(cell('D5'), { button: 'right' });
  await userEvent.keyboard('{ArrowUp}{Enter}');
  expect(sent).toEqual([
    { kind: 'deleteRows', row: 3, count: 2 },
    { kind: 'unmerge', range: 'D5:E6' },
  ]);
});

describe('the clipboard', () => {
  const pasted = { kind: 'pasteCells', sourceSheet: VIEW.name, source: 'A1:B1' };

  it('pastes its own cells as often as asked, and what another program copied as text', async () => {
    await select('A1:B1');
    const copied = clipboardEvent('copy');
    expect([copied.getData('text/plain'), copied.types.length]).toEqual(['Họ tên\t6', 3]);
    await select('C9');
    clipboardEvent('paste', copied);
    await expectSelected('C9:D9');
    await select('A10:D11');
    // The text equals what was copied from A1:B1 apart from the line end, so it still counts as
    // the sheet's own cells and is sent as `pasteCells`. The unrelated text after it is sent as
    // rows.
    pasteText('Họ tên\t6\r\n');
    await select('A12');
    pasteText('a\tb');
    await select('C2');
    const number = clipboardEvent('copy');
    // Clearing the source means its cells can no longer be pasted from the sheet, so the copied
    // number comes back as text. Its four digits after the point keep it from being read as
    // thousands.
    await userEvent.keyboard('{Delete}');
    clipboardEvent('paste', number);
    await expect
      .poll(() => sent)
      .toEqual([
        { ...pasted, range: 'C9' },
        { ...pasted, range: 'A10:D11' },
        { kind: 'paste', cell: 'A12', rows: [['a', 'b']] },
        { kind: 'clear', range: 'C2' },
        { kind: 'paste', cell: 'C2', rows: [['2.3450']] },
      ]);
  });

  it('moves cut cells once, and only when all of them is pasted', async () => {
    await select('A1:B1');
    await named(texts.cut).click();
    await select('A9');
    await named(texts.more(texts.paste)).click();
    // Pasting only the values leaves the cut in place, so the plain paste after it can still move
    // the cells. That one uses the cut up, and the last click has nothing left to paste and shows
    // the hint. The range grows from A9 to A9:B9 because the first paste selects what it filled.
    await named(texts.pasteModes.values).click();
    await named(texts.paste).click();
    await named(texts.paste).click();
    expect(sent).toEqual([
      { ...pasted, range: 'A9', mode: 'values' },
      { ...pasted, range: 'A9:B9', isCut: true },
    ]);
    expect(toasts()).toEqual([texts.pasteHint]);
  });

  it('paints formats on the next range that is dragged over, however soon the button is let go', async () => {
    await select('A1:B1');
    await named(texts.painter).click();
    const mouse = (type: string, name: string) =>
      cell(name).dispatchEvent(new MouseEvent(type, { bubbles: true, buttons: type === 'mouseup' ? 0 : 1 }));
    // The events are dispatched by hand so that nothing is awaited between `mouseover` and
    // `mouseup`. The release must find the selection already stretched to B11, and the later click
    // on A12 must paint nothing more.
    mouse('mousedown', 'A9');
    await expectSelected('A9');
    mouse('mouseover', 'B11');
    mouse('mouseup', 'B11');
    await select('A12');
    expect(sent).toEqual([{ ...pasted, range: 'A9:B11', mode: 'formats' }]);
  });
});
