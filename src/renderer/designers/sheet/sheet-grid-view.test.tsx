/*
 * Renders the sheet table alone in a browser and checks what is actually laid out: computed
 * styles, boxes on the screen and the number of cells in the document. The sheets come from small
 * previews, each with just the cells, styles and sizes a test needs. The later tests use a sheet
 * of 300 rows and 100 columns, where only the part near the view is drawn, so they wait for
 * animation frames or poll until the drawing has caught up.
 */
import { cellName, parseRange } from '@qor/core/cells';
import type { ComponentProps } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../../ui/base.css';
import { PLAIN_STYLE, sheetPreview } from '../../testing/sheet-previews';
import { revealCell, SheetGridView } from './sheet-grid-view';

const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const cell = (name: string) => find(`[data-cell="${name}"]`);

/**
 * The fixed width of 600 pixels makes the sheet's zoom independent of the window.
 */
const show = (props: ComponentProps<typeof SheetGridView>) =>
  render(
    <div style={{ width: 600 }}>
      <SheetGridView {...props} />
    </div>,
  );

/**
 * Compares the frame's left and top with the first cell and its right and bottom with the last,
 * allowing less than one pixel for rounding.
 */
function expectSameBox(frame: Element, first: Element, last: Element): void {
  const [box, start, end] = [frame, first, last].map((element) => element.getBoundingClientRect());
  const gaps = [
    box!.left - start!.left,
    box!.top - start!.top,
    box!.right - end!.right,
    box!.bottom - end!.bottom,
  ];
  expect(Math.max(...gaps.map(Math.abs))).toBeLessThan(1);
}

beforeEach(() => page.viewport(1000, 700));

it('draws a merged cell once with the lines of its far ends, and lets no text make a row higher', async () => {
  const line = { style: 'thick', color: '#0000FF' };
  const border = { top: line, left: line, right: line, bottom: line };
  // `edge` carries the lines at the far ends of the merged cell and wins over its style: the right
  // side becomes dashed, and the null takes away the bottom line that the style would draw.
  const edge = { right: { style: 'dashed', color: '#FF0000' }, bottom: null };
  const styles = { 0: PLAIN_STYLE, 1: { ...PLAIN_STYLE, border }, 2: { ...PLAIN_STYLE, wrap: true } };
  await show({
    sheet: sheetPreview(
      { 'B2:D3': { style: 1, edge }, A9: { text: 'rất dài '.repeat(40), style: 2 } },
      { styles },
    ),
  });
  // The grid has 20 rows of 6 columns. B2:D3 covers six of these cells but is drawn as one, so
  // five are missing.
  expect(document.querySelectorAll('[data-cell]')).toHaveLength(20 * 6 - 5);
  const { borderTopStyle, borderRightStyle, borderBottomStyle } = getComputedStyle(cell('B2'));
  expect([borderTopStyle, borderRightStyle, borderBottomStyle]).toEqual(['solid', 'dashed', 'none']);
  // The row keeps 15 points, which are 20 pixels, although the wrapped text of 320 characters
  // would need many lines.
  expect(cell('A9').offsetHeight).toBe(20);
});

it('cuts off no accent of a title that is taller than its row, but the lines that have no room', async () => {
  // At 24 points the letters are 32 pixels high, more than the row. A single line may stick out so
  // that its accents stay whole, but the wrapped lines of A2 are clipped to the cell.
  const font = { ...PLAIN_STYLE.font, size: 24 };
  const styles = { 0: PLAIN_STYLE, 1: { ...PLAIN_STYLE, font }, 2: { ...PLAIN_STYLE, wrap: true } };
  const cells = { A1: { text: 'BÁO GIÁ', style: 1 }, A2: { text: 'một\nhai\nba', style: 2 } };
  await show({ sheet: sheetPreview(cells, { styles }) });
  const overflows = ['A1', 'A2'].map((name) => getComputedStyle(cell(name).firstElementChild!).overflowY);
  expect(overflows).toEqual(['visible', 'clip']);
});

it('hides the grid lines under a fill but not a mark, whatever the font is called', async () => {
  // The name contains a line break and a closing brace followed by a rule that would hide table
  // cells. C1 still being displayed as a table cell shows that the name was not taken as style
  // rules.
  const font = { ...PLAIN_STYLE.font, name: 'A\n} td { display: none }', size: 15 };
  const styles = { 0: PLAIN_STYLE, 1: { ...PLAIN_STYLE, font, fill: '#FFFF00' } };
  await show({
    sheet: sheetPreview({ A1: { text: 'a', style: 1 }, B1: { style: 1 } }, { styles, showsGrid: true }),
    marks: new Map([['B1', { label: 'Họ tên', isActive: false }]]),
  });
  const [filled, marked, plain] = ['A1', 'B1', 'C1'].map((name) => getComputedStyle(cell(name)));
  expect([filled!.backgroundColor, filled!.boxShadow]).toEqual(['rgb(255, 255, 0)', 'none']);
  // B1 has the same fill as A1 but also a mark, so it keeps a shadow while A1 has none. The 15
  // points of the font come out as 20 pixels.
  expect([marked!.boxShadow, plain!.boxShadow]).not.toContain('none');
  expect(plain!.display).toBe('table-cell');
  expect(filled!.fontSize).toBe('20px');
});

it('lets a text run over empty neighbours up to the next text, also one that stands in for a cell', async () => {
  const runs = [{ text: 'cũ', font: null }];
  await show({
    sheet: sheetPreview({ A1: 'Họ và tên người đề nghị thanh toán', B1: 'ẩn', D1: { text: 'cũ', runs } }),
    overrides: new Map([
      ['B1', ''],
      ['D1', '[Phòng ban]'],
    ]),
  });
  expect([cell('B1').textContent, cell('D1').textContent]).toEqual(['', '[Phòng ban]']);
  expectSameBox(cell('A1').firstElementChild!, cell('A1'), cell('C1'));
});

it('shows no number without its first digits', async () => {
  const money = { ...PLAIN_STYLE, numberFormat: '#,##0' };
  const number = (text: string, style = 1) => ({ text, style, isNumber: true });
  await show({
    sheet: sheetPreview(
      { A1: number('14,500,000'), A2: number('4,500'), A3: number('0.123456789', 0) },
      { columns: [45, 80], styles: { 0: PLAIN_STYLE, 1: money } },
    ),
  });
  // All three numbers share a column of 45 pixels. The amount that does not fit in its fixed
  // format turns into number signs instead of losing digits, while the unformatted fraction merely
  // gives up decimals.
  expect(['A1', 'A2', 'A3'].map((name) => cell(name).textContent)).toEqual([
    expect.stringMatching(/^#+$/),
    '4,500',
    expect.stringMatching(/^0\.12\d*$/),
  ]);
});

it('shrinks a wide sheet, and still frames the selection and measures a drag in the sheet’s own units', async () => {
  const header = { onSelect: vi.fn(), onSelectAll: vi.fn(), onResize: vi.fn() };
  // The third row has no height, so the selection frame has to span a hidden row as well.
  const rows = Array.from({ length: 20 }, (_, index) => (index === 2 ? 0 : 14.4));
  const sheet = sheetPreview({}, { columns: Array(6).fill(400), rows });
  await show({ sheet, header, selection: parseRange('B2:C17')! });
  // Six columns of 400 pixels would need a zoom of 0.25 or less to fit into 600 pixels, so 0.4 is
  // the limit below which the sheet scrolls instead.
  expect(find('table').style.zoom).toBe('0.4');
  expectSameBox(find('.sheet-grid__selection'), cell('B2'), cell('C17'));

  const handle = find('[data-axis="column"][data-index="1"] [data-resize]');
  await userEvent.dragAndDrop(handle, cell('A5'), {
    sourcePosition: { x: 2, y: 2 },
    targetPosition: { x: 77, y: 2 },
  });
  // The pointer travels about 80 pixels to the left on the screen, which at a zoom of 0.4 are 200
  // of the sheet's own, so the column goes from 400 to 200. A precision of -1 allows a difference
  // of less than 5.
  expect(header.onResize.mock.calls).toEqual([['column', 1, expect.closeTo(200, -1)]]);
  expect(header.onSelect).not.toHaveBeenCalled();
});

it('draws of the largest sheet what is near the view, each cell in its place', async () => {
  // These merged cells reach far beyond the part that is drawn at any one time, so a cell may
  // begin above the view and still take up space in it.
  const cells: Record<string, string> = { 'CT2:CT299': 'cao', 'A3:B250': 'xa', 'K270:K290': 'giữa' };
  // Column 99 is CU, and each of its cells holds its own row number, so a row drawn in the wrong
  // place shows a wrong text.
  for (let row = 251; row <= 300; row += 1) cells[cellName({ row, column: 99 })] = String(row);
  const sheet = sheetPreview(cells, { rows: Array(300).fill(15), columns: Array(100).fill(64) });
  await show({ sheet, selection: parseRange('CU280:CV281')! });
  expect(document.querySelectorAll('[data-cell]').length).toBeLessThan(4000);

  revealCell(find('.sheet-grid__scroll'), 'CV281');
  // `revealCell` scrolls only in the next animation frame and the cells are drawn after that,
  // hence the polling.
  await expect.poll(() => ['CU280', 'CU281'].map((name) => cell(name)?.textContent)).toEqual(['280', '281']);
  expectSameBox(find('.sheet-grid__selection'), cell('CU280'), cell('CV281'));
  // CT2 begins far above the view, but its right edge must still meet the left edge of CU280, or
  // the columns beside it would have shifted.
  expect(cell('CT2').getBoundingClientRect().right).toBeCloseTo(
    cell('CU280').getBoundingClientRect().left,
    0,
  );
});

it('fills the view after a jump a few rows in each frame, and drops what is left behind', async () => {
  await show({ sheet: sheetPreview({}, { rows: Array(300).fill(15), columns: Array(100).fill(64) }) });
  // The first frame reports the view's size, and a new size is drawn at once.
  await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
  const count = () => document.querySelectorAll('[data-cell]').length;
  const steps: number[] = [];
  // The observer is called once for each burst of changes, so every entry in `steps` is the number
  // of cells put in by one of them.
  const observer = new MutationObserver((records) => {
    const added = records.flatMap(({ addedNodes }) => [...addedNodes] as Element[]);
    steps.push(added.filter((node) => node.matches('[data-cell]')).length);
  });
  observer.observe(find('tbody'), { subtree: true, childList: true });

  revealCell(find('.sheet-grid__scroll'), 'CV300');
  // Keeps only the names that are in the document. The two near the start must be gone and the two
  // near CV300 present before the steps are judged.
  const corners = () => ['A1', 'A60', 'CD245', 'CV300'].filter(cell);
  await expect.poll(corners).toEqual(['CD245', 'CV300']);
  observer.disconnect();
  // No single burst may add a fifth or more of the cells that are finally drawn, so the jump is
  // spread over several frames.
  expect(Math.max(...steps)).toBeLessThan(count() / 5);
});
