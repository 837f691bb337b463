/*
 * Checks the selection functions, and then the whole pane in a real browser, against one small
 * document of ten paragraphs and a table with merged cells. The selection tests call the functions
 * directly, with selections built by `at`. The pane tests begin with `open`, which renders the
 * pane, clicks a paragraph and returns the list in which `apply`, `undo` and `redo` leave their
 * calls; keys, mouse and clipboard then act, and the list is compared. The shown document doesn't
 * change after an edit: a test that needs a new one passes it to `showNext`, which works only
 * after `open` has set it.
 */
import type { PageRect, RenderedPages, TableCellPlace, TextItem } from '@qor/office/page-model';
import type {} from '@vitest/browser-playwright';
import { beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import { cleanup, render } from 'vitest-browser-react';
import '../../ui/base.css';
import { keepTypedText } from '../../shell/keep-typed-text';
import { uiTexts } from '../../texts/ui-texts';
import {
  currentSelection,
  extendSelection,
  moveWordSelection,
  paragraphNear,
  selectedParagraphs,
  selectionOf,
  tabWordSelection,
  wordSelectionText,
} from './selection';
import { WordEditPane } from './word-edit-pane';

/**
 * Bold is on here, which is why Ctrl+B in the key tests is expected to send `bold: false`.
 */
const LOOK = {
  name: 'Arial',
  size: 12,
  bold: true,
  italic: false,
  underline: false,
  color: '000000',
  align: 'left',
} as const;

function cell(
  row: number,
  column: number,
  paragraphs: number[],
  rowSpan = 1,
  columnSpan = 1,
): TableCellPlace {
  // Columns are 60 wide and rows 40 high, both counted from 1. Paragraph 6, in row 2 and column 2
  // with a column span of 2, gets x 120, y 80, width 120 and height 40.
  const box = { x: column * 60, y: row * 40, width: columnSpan * 60, height: rowSpan * 40 };
  return {
    table: 1,
    row,
    column,
    rowSpan,
    columnSpan,
    paragraphs,
    vertical: 'top',
    fill: null,
    page: 0,
    ...box,
  };
}

/**
 * Paragraph 1, this table of paragraphs, and paragraph 10 on a page of its own.
 *
 *     2   3,4  5
 *     2   6    6
 *     7   8    9
 */
const CELLS = [
  ...[cell(1, 1, [2], 2), cell(1, 2, [3, 4]), cell(1, 3, [5]), cell(2, 2, [6], 1, 2)],
  ...[cell(3, 1, [7]), cell(3, 2, [8]), cell(3, 3, [9])],
];
const NUMBERS = Array.from({ length: 10 }, (_, index) => index + 1);

/**
 * Puts the paragraphs of a cell below each other, 14 apart and 4 in from the cell's corner.
 * Paragraph 4 is the second one in the cell at x 120 and y 40, so its line starts at x 124 and y
 * 58. Paragraphs 1 and 10 are in no cell and take the defaults, which gives x 64 and y 14 on their
 * own pages.
 */
function rectOf(number: number): PageRect {
  const {
    x = 60,
    y = 10,
    paragraphs = [number],
  } = CELLS.find((own) => own.paragraphs.includes(number)) ?? {};
  return { x: x + 4, y: y + 4 + paragraphs.indexOf(number) * 14, width: 50, height: 14 };
}

/**
 * Stands on the second page without an entry in `targets`, so a press on it belongs to no
 * paragraph.
 */
const FOOTER: TextItem = {
  ...{ type: 'text', x: 64, y: 150, width: 50, text: 'Trang 2' },
  font: { ...LOOK, strike: false, vertical: null, spacing: 0 },
};

const VIEW: RenderedPages & { name: string } = {
  name: 'Word',
  pages: [[], [FOOTER]].map((items) => ({ width: 300, height: 170, items })),
  images: {},
  warnings: [],
  missingFonts: [],
  cells: CELLS,
  tables: [{ number: 1, rows: 3, columns: [60, 60, 60] }],
  paragraphs: NUMBERS.map((number) => ({
    number,
    text: number === 1 ? 'Kính\ngửi' : `p${number}`,
    look: LOOK,
  })),
  targets: NUMBERS.map((number) => ({
    ...{ address: `P${number}`, kind: 'paragraph', text: '', before: '' },
    page: number === 10 ? 1 : 0,
    rects: [rectOf(number)],
  })),
};

const at = (paragraph: number) => selectionOf(VIEW, { paragraph })!;

describe('the selection', () => {
  // The arrows step by cell and treat a merged cell as one. From 6, which covers columns 2 and 3,
  // left leads to 2, since that cell reaches down into row 2. Leaving the table at the bottom or
  // top leads to the paragraph outside it, and where nothing follows the selection stays, as with
  // 10 and down.
  it.each([
    [1, 'ArrowDown', 2],
    [2, 'ArrowDown', 7],
    [6, 'ArrowLeft', 2],
    [6, 'ArrowRight', 6],
    [7, 'ArrowDown', 10],
    [5, 'ArrowUp', 1],
    [10, 'ArrowLeft', 9],
    [10, 'ArrowDown', 10],
  ] as const)('goes from paragraph %i with %s to %i', (from, key, to) => {
    expect(moveWordSelection(VIEW, at(from), key)).toEqual(at(to));
  });

  it('tabs through the cells and stays in the last one', () => {
    // After 5 the row ends. The first place of row 2 is covered by the cell of paragraph 2, which
    // began a row above, so the next stop is 6.
    expect([5, 9].map((from) => tabWordSelection(VIEW, at(from), 1).paragraph)).toEqual([6, 9]);
  });

  it('takes in merged cells, and is copied as a table', () => {
    // The range from paragraph 3 to the cell of 2 first covers rows 1 to 2 and columns 1 to 2. The
    // cell of 6 sticks out into column 3, so the range grows to take it in whole, and 5 comes with
    // it. In the copied text the two paragraphs of one cell are quoted, because a bare line break
    // would start a new row.
    const selection = extendSelection(VIEW, at(3), CELLS[0]!)!;
    expect(selectedParagraphs(VIEW, selection)).toEqual([2, 3, 4, 5, 6]);
    expect(wordSelectionText(VIEW, selection)).toBe('p2\t"p3\np4"\tp5\np6');
  });

  it('follows a changed document', () => {
    expect(currentSelection(VIEW, { paragraph: 4 })).toEqual(at(4));
    expect(currentSelection(VIEW, { paragraph: 11 })).toBeNull();
    // The first four cells make up rows 1 and 2, so the cell of paragraph 9 no longer exists and
    // its selection must not survive.
    expect(currentSelection({ ...VIEW, cells: CELLS.slice(0, 4) }, at(9))).toBeNull();
    // A focused paragraph outside the selected cells is replaced by one inside them: 2 is not in
    // the cell of 8.
    expect(currentSelection(VIEW, { ...at(8), paragraph: 2 })?.paragraph).toBe(8);
  });
});

it('takes a press between lines for one of the same column, and for what a cell has begun a page before', () => {
  const lines = [
    { x: 0, y: 18 },
    { x: 60, y: 10 },
    { x: 60, y: 30 },
  ].map((place, index) => ({
    ...VIEW.targets[index]!,
    rects: [{ ...place, width: 50, height: 14 }],
  }));
  // The first line spans y 18 to 32 and so contains 26, but it lies in another column. Of the two
  // lines at x 60, the upper ends at 24 and the lower begins at 30, so the upper is nearer.
  expect(paragraphNear({ ...VIEW, targets: lines, cells: [] }, 0, { x: 80, y: 26 })).toBe(2);
  // A cell that goes on overleaf has a place on page 1, while the lines of 7 and 8 are on page 0.
  // With no line of its own to measure there, a press inside it counts for the last paragraph, 8.
  const rest = { ...cell(1, 1, [7, 8]), page: 1 };
  expect(paragraphNear({ ...VIEW, cells: [...CELLS, rest] }, 1, { x: 80, y: 50 })).toBe(8);
});

describe('the pane', () => {
  beforeAll(keepTypedText);

  let showNext: (view: typeof VIEW) => Promise<void>;
  // `apply` reads this at each call, so a test can swap in a refusal or an unsettled promise after
  // the pane is open.
  let answer: boolean | Promise<boolean>;
  beforeEach(() => {
    answer = true;
  });

  async function open(paragraph: number) {
    await page.viewport(1200, 900);
    const sent: unknown[] = [];
    // The edit is noted before the answer is given, so a refused one is in the list too.
    const apply = async (_: string, edit: unknown) => {
      sent.push(edit);
      return answer;
    };
    const undo = async () => void sent.push('undo');
    const redo = async () => void sent.push('redo');
    const edits = { isBusy: false, canUndo: true, canRedo: true, apply, undo, redo };
    const pane = (view: typeof VIEW) => (
      <WordEditPane view={view} edits={{ ...edits, holdUnsaved: () => () => {} }} />
    );
    const { rerender } = await render(pane(VIEW));
    await userEvent.click(shape(paragraph));
    showNext = (view) => rerender(pane(view));
    return sent;
  }
  const shape = (paragraph: number) => document.querySelector(`[data-paragraph="${paragraph}"]`)!;
  const setText = (paragraph: number, value: string) => ({ kind: 'setText', paragraph, value });

  // Each case starts with paragraph 8 selected but not open. Typing replaces its text, while Enter
  // and F2 open it with the text kept. Escape drops the change, Tab writes it and goes on to 9,
  // and an editor closed without a change sends nothing. Ctrl+Z during typing ends the typing and
  // is not passed on as an undo.
  it.each([
    ['xy{Enter}', [setText(8, 'xy')]],
    ['x{Escape}{F2}{Enter}', []],
    ['x{Control>}z{/Control}{Enter}', []],
    ['{Enter}{Shift>}{Enter}{/Shift}x{Backspace}y{Tab}z{Enter}', [setText(8, 'p8\ny'), setText(9, 'z')]],
    ['{ArrowDown}x{Enter}', [setText(10, 'x')]],
    ['{ArrowUp}{Delete}', [{ kind: 'clear', paragraphs: [6] }]],
    ['{Control>}b{/Control}', [{ kind: 'format', paragraphs: [8], font: { bold: false } }]],
    ['{Control>}zy{Shift>}z{/Shift}{/Control}', ['undo', 'redo', 'redo']],
  ])('answers the keys %s', async (keys, edits) => {
    const sent = await open(8);
    await userEvent.keyboard(keys);
    expect(sent).toEqual(edits);
  });

  it.each([
    ['left of a line', 0, { x: 5, y: 20 }, 1],
    ['beside the second line of a cell', 0, { x: 178, y: 65 }, 4],
    ['right of a table', 0, { x: 290, y: 60 }, 5],
    ['below all lines', 1, { x: 200, y: 100 }, 10],
    ['on a footer', 1, { x: 80, y: 145 }, null],
  ])('types over the nearest paragraph after a press %s', async (_where, index, { x, y }, paragraph) => {
    const sent = await open(8);
    const paper = document.querySelectorAll<SVGSVGElement>('svg.paper')[index]!;
    // The presses are given in page units, while a click position counts in screen pixels. The
    // factor comes from the drawn page, so the test holds at whatever zoom the pane chooses.
    const { a: scale } = paper.getScreenCTM()!;
    await userEvent.click(paper, { position: { x: x * scale, y: y * scale } });
    await userEvent.keyboard('x{Enter}');
    expect(sent).toEqual(paragraph ? [setText(paragraph, 'x')] : []);
  });

  it('lets an input method compose the first letter, and commits once on a click elsewhere', async () => {
    const sent = await open(8);
    // Sends the steps of an input method through the browser's own protocol, since `keyboard`
    // would only press plain keys. The unfinished letters must neither be written nor close the
    // editor; the click afterwards writes the finished text once.
    for (const text of ['d', 'đ'])
      await cdp().send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 });
    await cdp().send('Input.insertText', { text: 'đệ' });
    await userEvent.click(shape(1));
    expect(sent).toEqual([setText(8, 'đệ')]);
  });

  it('writes what is being typed when the pane goes', async () => {
    const sent = await open(8);
    await userEvent.keyboard('xy');
    await cleanup();
    expect(sent).toEqual([setText(8, 'xy')]);
  });

  it('is not changed by Ctrl+Z on a button that has taken the focus', async () => {
    const sent = await open(8);
    await userEvent.keyboard('xy');
    await userEvent.click(shape(1));
    await render(<button type="button">Lưu</button>);
    await page.getByRole('button', { name: 'Lưu' }).click();
    // The window of a browser gives the text area the focus back before it tells of the change.
    const takeFocus = ({ target }: Event) => (target as HTMLElement).focus();
    addEventListener('beforeinput', takeFocus, { once: true });
    await userEvent.keyboard('{Control>}z{/Control}');
    // The press on 7 would write whatever the undo had brought back into the text area. The list
    // must still hold just the one edit made by the press on paragraph 1.
    await userEvent.click(shape(7));
    expect(sent).toEqual([setText(8, 'xy')]);
  });

  it('keeps the line breaks of a paragraph in the text bar, and writes it once', async () => {
    const sent = await open(1);
    const bar = page.getByRole('toolbar').getByRole('textbox');
    await bar.click();
    // Ctrl+End goes to the end of the last line, so both lines of the paragraph must still be in
    // the bar. The second round starts from the text already written, although the view has not
    // changed.
    await userEvent.keyboard('{Control>}{End}{/Control}:{Enter}');
    await bar.click();
    await userEvent.keyboard('{Control>}{End}{/Control}!');
    await userEvent.click(shape(8));
    expect(sent).toEqual([setText(1, 'Kính\ngửi:'), setText(1, 'Kính\ngửi:!')]);
    // What it still shows is no text that the program would ask about.
    expect(dispatchEvent(new Event('beforeunload', { cancelable: true }))).toBe(true);
  });

  it.each([
    [
      'insertParagraph',
      () => page.getByLabelText(uiTexts.word.paragraph, { exact: true }).selectOptions(uiTexts.word.addBelow),
    ],
    ['insertTable', () => page.getByRole('button', { name: uiTexts.word.insertTable }).click()],
  ])('types into what %s added below, not over the paragraph above', async (kind, add) => {
    const sent = await open(1);
    await add();
    // This letter is typed before the new paragraph is shown. It has to wait and then open the
    // editor there, which is why the edit at the end reads `axy`.
    await userEvent.keyboard('a');
    // Paragraph 2 stands for one in a text box of the first.
    await showNext({
      ...VIEW,
      paragraphs: VIEW.paragraphs!.map((shown) => (shown.number === 3 ? { ...shown, text: '' } : shown)),
    });
    await userEvent.keyboard('xy{Enter}');
    expect(sent).toEqual([expect.objectContaining({ kind, paragraph: 1 }), setText(3, 'axy')]);
  });

  it('goes on in the paragraph below which a table was refused, with what was typed meanwhile', async () => {
    const sent = await open(8);
    await userEvent.click(shape(10));
    let refuse = () => {};
    // Holds the answer back until `refuse` is called, so that the typing falls between the request
    // and its refusal.
    answer = new Promise((resolve) => (refuse = () => resolve(false)));
    await page.getByRole('button', { name: uiTexts.word.insertTable }).click();
    await userEvent.keyboard('STT');
    refuse();
    // The text bar of the ribbon carries the same label, so the last match is taken.
    await expect.element(page.getByLabelText(uiTexts.word.content).last()).toHaveValue('p10 STT');
    await userEvent.keyboard('{Escape}');
    await userEvent.click(shape(1));
    await userEvent.keyboard('{F2}!{Enter}');
    expect(sent.slice(1)).toEqual([setText(1, 'Kính\ngửi!')]);
  });

  it('counts the dragged rows for its menus', async () => {
    const sent = await open(8);
    // The drag from 8 up to 6 selects rows 2 and 3. Adding below therefore counts from row 3, and
    // removing from row 2, with a count of 2 each.
    await userEvent.dragAndDrop(shape(8), shape(6));
    await page.getByLabelText(uiTexts.sheet.insert, { exact: true }).selectOptions('Thêm 2 dòng dưới');
    await page.getByLabelText(uiTexts.sheet.remove, { exact: true }).selectOptions('Xóa 2 dòng');
    expect(sent).toEqual([
      { kind: 'insertRows', table: 1, row: 3, count: 2 },
      { kind: 'deleteRows', table: 1, row: 2, count: 2 },
    ]);
  });

  it('resizes a column to no less than 8 points', async () => {
    const sent = await open(8);
    // Column 2 begins at x 120 and paragraph 7 lies wholly left of that, so the drag asks for less
    // than no width and ends at the lower limit.
    await userEvent.dragAndDrop(document.querySelectorAll('.word-handle--column')[5]!, shape(7));
    expect(sent).toEqual([{ kind: 'resize', table: 1, axis: 'column', from: 2, to: 2, size: 8 }]);
  });

  it('pastes what it copied', async () => {
    const sent = await open(3);
    await userEvent.copy();
    await userEvent.click(shape(9));
    await userEvent.paste();
    // Both paragraphs arrive as one cell with a line break, not as two rows, because the copied
    // text had them quoted.
    expect(sent).toEqual([{ kind: 'paste', table: 1, row: 3, column: 3, rows: [['p3\np4']] }]);
  });
});
