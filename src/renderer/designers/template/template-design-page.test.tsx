/*
 * Mounts the design page in a real browser behind a memory router, presses cells, buttons and keys
 * as a user would, and judges the result mostly by the payload that reaches the save call. A fake
 * bridge stands in for the main process: the shared setup gives it default answers, and a test
 * that needs another preview or a failing call lays its own answer over them before the page asks.
 * Expected fields are listed in the order in which the presses made them, so both the order of
 * presses and the order of cells matter.
 */
import { newField, type TemplateField } from '@qor/core/template-fields';
import type { FillTarget } from '@qor/office/page-model';
import type { GridCell } from '@qor/office/xlsx/sheet-grid';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { beforeEach, describe, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ipcContract } from '../../../shared/ipc-contract';
import type { TemplateDesign } from '../../../shared/records/templates';
import { button, toasts } from '../../testing/finders';
import '../../ui/base.css';
import { WorkspaceRoute } from '../../screens/workspace/workspace-frame';
import { type FakeBridge, installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { sheetPreview } from '../../testing/sheet-previews';
import { workspaceDetails } from '../../testing/task-details';
import { uiTexts } from '../../texts/ui-texts';
import { TemplateDesignPage } from './template-design-page';

const texts = uiTexts.template;
const ID = crypto.randomUUID();
const BASE = '/w/office/templates';

/**
 * The default label joins sheet and cell, such as `Thu A2`, so that a test can find a field's card
 * by it. `rest` is spread last and may override it.
 */
const field = (sheet: string, cell: string, rest: Partial<TemplateField> = {}) =>
  newField({ id: crypto.randomUUID(), sheet, cell, label: `${sheet} ${cell}`, ...rest });
/**
 * Lists each sheet as its own only form. A test that needs a sheet showing fields of another one
 * has to replace `forms`.
 */
const sheetsOf = (...names: string[]) =>
  names.map((name) => ({ name, forms: [name], isUsed: true, title: '', typeId: null }));

/**
 * Replaced before each test, so answers given in one test don't reach the next.
 */
let bridge: FakeBridge;

/**
 * Mounts the page and waits until it can be used. Answers for the preview have to be given before
 * this call, because the page asks for them while it loads. It returns a function rather than a
 * string, since the path has to be read again after each navigation.
 */
async function open(design: Partial<TemplateDesign> = {}) {
  // `design` is spread last, so a test names only what differs from a saved Excel template with
  // one sheet and no fields.
  const template = {
    ...{ id: ID, name: 'Phiếu chi', typeId: null, isActive: true, sourceKind: 'excel', format: 'xlsx' },
    ...{ fields: [], warnings: [], sheetSettings: {}, sheets: sheetsOf('Phiếu'), problems: {} },
    ...{ isDirty: false, canUndo: false, canRedo: false, revision: 0, documentCount: 0, ...design },
  } as TemplateDesign;
  // The same template is answered however often the page asks, so a restart after a discard gets
  // back exactly what the test began with.
  bridge.answer({ templates: { design: () => template } });
  // The wildcard route catches the library and the `/new` page. Both render nothing, but the
  // navigation succeeds and its path can be checked.
  const children = [
    { path: 'templates/:templateId', element: <TemplateDesignPage /> },
    { path: '*', element: null },
  ];
  const router = createMemoryRouter([{ path: 'w/:workspaceId', element: <WorkspaceRoute />, children }], {
    initialEntries: [`${BASE}/${ID}`],
  });
  // Gives the page a scroll container of the window's height. Without a fixed height nothing could
  // scroll, and the test about the button that must stay in place would prove little.
  await render(
    <main style={{ height: '100vh', overflowY: 'auto' }}>
      <RouterProvider router={router} />
    </main>,
  );
  // The button appears only once the design and the choice lists have loaded, so a test may start
  // pressing after this.
  await expect.element(button(texts.addField)).toBeVisible();
  return () => router.state.location.pathname + router.state.location.search;
}

/**
 * Looks inside the dialog only, because a button outside may bear the same name, as the one for
 * discarding does.
 */
const inDialog = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true });
/**
 * Reads the cards in document order. With several sheets these are just the fields of the sheet in
 * view, so the saved payload is the place to check the whole order.
 */
const cards = () => [...document.querySelectorAll('.field-card')].map((card) => card.ariaLabel);
/**
 * Parses the last payload with the real contract, so a save that the main process would refuse by
 * its shape fails the test too. Call it only after a save has been sent.
 */
const saved = () => ipcContract.templates.save.parse(bridge.sent('templates.save').at(-1)).values;

beforeEach(async () => {
  // Several tests press at measured positions, so they need a window of known size.
  await page.viewport(1280, 1000);
  openVault();
  bridge = installFakeBridge({
    workspaces: { details: () => workspaceDetails() },
    choiceLists: { list: () => [] },
    templates: {
      // The preview bears the name of the sheet that was asked for. Its two labels have nothing
      // beside them, so pressing A1 leads to a field in B1.
      preview: ({ sheet }) => ({
        kind: 'grid',
        ...sheetPreview({ A1: 'Họ và tên:', A2: 'Lý do:' }, { name: sheet }),
      }),
      // Accepts the kept draft without problems, so a field counts as unfinished here only for
      // what the page itself finds wrong with it.
      keepDesign: () => ({ problems: {} }),
      save: ({ id }) => ({ id }),
      discardDesign: () => undefined,
      remove: () => undefined,
    },
  });
});

it('takes a form from a click on its cells to making a document', async () => {
  const path = await open();
  // The label is pressed, but the field is made for the empty cell beside it, B1, and takes the
  // label's words without the colon.
  await page.getByRole('cell', { name: 'Họ và tên:' }).click();
  // Nothing is clicked before typing: the pick has to leave the caret at the end of the new label,
  // so that `Họ và tên` becomes `Họ và tên đầy đủ`.
  await userEvent.keyboard(' đầy đủ');
  // Adds a field that has no cell yet. It is the one unfinished field, and it blocks the finish
  // button.
  await button(texts.addField).click();
  await expect.element(page.getByText(texts.unfinished(1))).toBeVisible();
  await expect.element(button(texts.finish)).toBeDisabled();
  // Fills the open, still empty field instead of adding a third one, which is why the save holds
  // exactly two.
  await page.getByRole('cell', { name: 'Lý do:' }).click();
  // Finishing saves first, since there are changes, and then goes on. With a single sheet the path
  // gets no `sheet` parameter.
  await button(texts.finish).click();
  await expect.poll(path).toBe(`${BASE}/${ID}/new`);
  expect(saved().fields).toMatchObject([
    { cell: 'B1', label: 'Họ và tên đầy đủ', placement: 'replace' },
    { cell: 'B2', label: 'Lý do' },
  ]);
});

// The place says where the typing happens, the key how the save is asked for. In each row the text
// is still uncommitted when the save starts.
it.each([
  ['a cell', 'Ctrl+S'],
  ['the bar', 'Ctrl+S'],
  ['the bar', 'a click'],
])('saves what is still being typed in %s with %s, after the edit that writes it', async (place, key) => {
  await open({ fields: [field('Phiếu', 'A1')] });
  bridge.answer({
    templates: {
      // The edit answers with its field moved from A1 to B9. Since only this answer holds B9,
      // finding it in the save proves that the save waited for the edit.
      edit: ({ values }) => ({
        fields: (values.fields as TemplateField[]).map((moved) => ({ ...moved, cell: 'B9' })),
        ...{ problems: {}, canUndo: true, canRedo: false, revision: 1 },
      }),
    },
  });
  await button(uiTexts.sheet.modes.edit).click();
  if (place === 'the bar') await page.getByRole('textbox', { name: uiTexts.sheet.formulaBar('A1') }).click();
  await userEvent.keyboard('x');
  // Typing alone already has to show as unsaved, before any edit has been sent.
  await expect.element(page.getByRole('status').first()).toHaveTextContent(texts.unsaved);
  if (key === 'Ctrl+S') await userEvent.keyboard('{Control>}s{/Control}');
  else await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // A save made from the drafts as they were before the edit would still say A1.
  expect(saved().fields[0]!.cell).toBe('B9');
  await expect.element(page.getByRole('status').first()).toHaveTextContent(texts.saved);
  // On the button, Ctrl+Z still reaches the text that was typed last.
  if (key === 'a click') await userEvent.keyboard('{Control>}z{/Control}');
  // Undoing typed text must not undo the saved design: if Ctrl+Z reached the design, the status
  // would no longer say that it is saved.
  expect(page.getByRole('status').first().element().textContent).toBe(texts.saved);
});

it('shows and orders the fields of one sheet, and makes documents only from a sheet in use', async () => {
  // The fields of `Thu` stand at positions 0 and 2, with one of the other sheet between them, so a
  // move by one place in the whole list would be wrong.
  const fields = [field('Thu', 'A1'), field('Chi & tạm ứng', 'A1'), field('Thu', 'A2')];
  const path = await open({ fields, sheets: sheetsOf('Thu', 'Chi & tạm ứng') });
  await page.getByRole('button', { name: /Thu A2/ }).click();
  // Swaps `Thu A2` with `Thu A1`, its neighbour on the sheet in view. The whole list goes from Thu
  // A1, Chi A1, Thu A2 to Thu A2, Chi A1, Thu A1, which is the reversed list expected below.
  await button(texts.moveUp(texts.fieldTitle(2, 'Thu A2'))).click();
  // Taking the sheet out of use disables finishing for it, though its fields have no problems.
  await page.getByLabelText(texts.sheets.isUsed).click();
  await expect.element(button(texts.finish)).toBeDisabled();
  await page.getByRole('button', { name: /^Chi & tạm ứng/ }).click();
  expect(cards()).toEqual([texts.fieldTitle(1, 'Chi & tạm ứng A1')]);
  await button(texts.finish).click();
  // The name holds spaces and an `&`, which would cut the parameter short if it were not encoded.
  await expect.poll(path).toBe(`${BASE}/${ID}/new?sheet=${encodeURIComponent('Chi & tạm ứng')}`);
  expect(saved()).toMatchObject({ fields: fields.toReversed(), sheetSettings: { Thu: { isUsed: false } } });
});

it('leaves sheets without fields out of documents until they are ticked, but for what earlier templates show', async () => {
  // `In` has no field of its own but shows the form of `Nhập`, which has one. That alone puts it
  // in use.
  const printed = sheetsOf('In').map((sheet) => ({ ...sheet, forms: ['Nhập'] }));
  await open({ fields: [field('Nhập', 'A1')], sheets: [...sheetsOf('Nhập', 'Lãi'), ...printed] });
  const tick = page.getByLabelText(texts.sheets.isUsed);
  await expect.element(tick).toBeChecked();
  await expect.element(page.getByText(texts.sheets.isUsedHint)).toBeVisible();
  // In use through the field of `Nhập`, without anyone having ticked it.
  await button('In').click();
  await expect.element(tick).toBeChecked();
  // Neither this sheet nor a form it shows has a field, so it starts unticked.
  await button('Lãi').click();
  await expect.element(tick).not.toBeChecked();
  await expect.element(page.getByText(texts.sheets.isAddedHint)).toBeVisible();
  await tick.click();
  // The tick alone doesn't bring up the title setting for a sheet without fields.
  await expect.element(page.getByText(texts.sheets.title)).not.toBeInTheDocument();
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // Only the sheet the user ticked has an entry. The state of `Nhập` and `In` follows from the
  // fields and isn't written down, hence the exact comparison.
  expect(saved().sheetSettings).toEqual({ Lãi: { isUsed: true, title: '', typeId: null } });
});

it('moves a field as often as its button is pressed, without moving the button', async () => {
  // Lower than the usual window, so that an open card with its extra options doesn't fit and could
  // make the page scroll.
  await page.viewport(1280, 600);
  await open({ fields: ['A1', 'A2', 'A3'].map((cell) => field('Phiếu', cell)) });
  await page.getByRole('button', { name: /Phiếu A3/ }).click();
  // A long card would be scrolled into view, and the page with it.
  await button(texts.moreOptions).click();
  const up = page.getByRole('button', { name: /^Đưa lên/ }).element();
  // Measured once, before the first press. The later presses go to this point and not to the
  // button, so they miss if the layout shifts.
  const { x, y } = up.getBoundingClientRect();
  // The first press turns A1, A2, A3 into A1, A3, A2, the second into A3, A1, A2. The third card
  // is therefore `Phiếu A2` after both.
  for (const label of ['Phiếu A2', 'Phiếu A1']) {
    // Takes whatever lies at the old position, five pixels inside the corner, instead of finding
    // the button again, which would hide a shift.
    await userEvent.click(document.elementFromPoint(x + 5, y + 5)!);
    expect(cards().at(-1)).toBe(texts.fieldTitle(3, label === 'Phiếu A1' ? 'Phiếu A2' : label));
  }
  expect(cards()).toEqual(
    ['A3', 'A1', 'A2'].map((cell, index) => texts.fieldTitle(index + 1, `Phiếu ${cell}`)),
  );
});

it('takes the first cell that a long label leaves free, and names a list without the number of its line', async () => {
  bridge.answer({
    templates: {
      // The labels in A1 and A6 are too long for their column and cover cells beside them. Row 4
      // starts with a line number below the heading row.
      preview: () => ({
        kind: 'grid',
        ...sheetPreview({
          A1: 'Nhập tại kho (ghi rõ địa điểm)',
          A2: 'Ngày:',
          B3: { text: 'Mã số', style: 1 },
          A4: '1',
          A6: 'Người đề nghị thanh toán:',
          C6: 'Lê Minh',
        }),
      }),
    },
  });
  await open();
  // B1 lies under the long label, so the field goes to D1, and B6 gives way to C6 in the same
  // manner. B4 comes last so that its card is the open one when the options are changed below.
  for (const name of ['B1', 'B2', 'B6', 'B4'])
    await userEvent.click(document.querySelector(`[data-cell="${name}"]`)!);
  await button(texts.moreOptions).click();
  await page.getByLabelText(texts.isRepeated).click();
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // B4 is named after the heading in B3, not after the `1` that stands to its left.
  expect(saved().fields.map(({ cell, label }) => [cell, label])).toEqual([
    ['D1', 'Nhập tại kho (ghi rõ địa điểm)'],
    ['B2', 'Ngày'],
    ['C6', 'Người đề nghị thanh toán'],
    ['B4', 'Mã số'],
  ]);
});

it('takes the cell beside a label that is pressed, but no title or earlier value for one', async () => {
  // Each group of cells sets up one case: an empty cell beside a label, an earlier value, a
  // formula, a title, a unit, a lone colon, or a heading with a list below.
  const cells: Record<string, string | Partial<GridCell>> = {
    A1: 'CÔNG TY AN BÌNH',
    A3: 'Ngày đến:',
    A4: 'Số lượng',
    A5: 'Lý do',
    'B5:C5': '',
    A6: 'Khách',
    B6: 'Nguyễn An',
    A7: 'Hình thức: ……',
    A8: 'Thành tiền',
    B8: { text: '0', isFormula: true, formula: 'B4*$B$2+C6+SUM(Giá!$A$1:$D$9)' },
    A9: 'Phụ cấp',
    A11: 'Ngày đi:',
    B11: '5/11/2026',
    A12: 'Mã nhân viên',
    B12: 'NV001',
    A13: 'Số tiền:',
    B13: 'VNĐ',
    A14: 'Khách hàng',
    'B14:C14': '',
    D14: 'Số phiếu',
    A15: 'Đã đặt cọc',
    C15: { text: '500,000', isNumber: true },
    A16: 'Còn lại',
    C16: { text: '0', isFormula: true, formula: 'B8-C15' },
    A17: 'Địa chỉ',
    B17: ':',
    A18: { text: 'Tên hàng', style: 1 },
    B18: { text: 'Số lượng', style: 1 },
    B19: { style: 2 },
    E3: { text: 'Đại diện', style: 1 },
    F3: { text: 'Ông Lê Minh', style: 2 },
    E5: 'Đơn vị: Công ty An Bình',
    A21: 'Người nhận:',
    C21: 'Lê Minh',
    A22: 'Lý do:',
    C22: 'Mua vật tư',
    A24: 'Người lập:',
    C24: 'Giám đốc',
    A26: 'Người nhận tiền và hàng:',
  };
  // B9, B12 and B26 are given as read elsewhere. All three still become fields, at A9, at A12 and
  // at a direct press.
  const view = sheetPreview(cells, { readElsewhere: ['B9', 'B12', 'B26'] });
  bridge.answer({ templates: { preview: () => ({ kind: 'grid', ...view }) } });
  await open();
  // The nth press belongs to the nth cell expected below. A3 leads to B3 and A11 to the earlier
  // date in B11, while the company name in A1 and the amount in A13 are taken themselves.
  const earlier = ['A1', 'A3', 'A4', 'A5', 'B6', 'A7', 'A9', 'A11', 'A12', 'A13', 'D14'];
  for (const name of [...earlier, 'A15', 'A17', 'B18', 'E3', 'F5', 'A21', 'A24', 'B26'])
    await userEvent.click(document.querySelector(`[data-cell="${name}"]`)!);
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // A15 skips the gap and takes the number in C15, A17 passes the colon in B17 and takes C17, and
  // heading B18 gives the cell below it. A21 takes the earlier name in C21, but A24 takes the
  // empty B24 and leaves the title in C24 alone.
  expect(saved().fields.map(({ cell }) => cell)).toEqual([
    'A1',
    'B3',
    'B4',
    'B5',
    'B6',
    'A7',
    'B9',
    'B11',
    'B12',
    'A13',
    'E14',
    'C15',
    'C17',
    'B19',
    'F3',
    'E5',
    'C21',
    'B24',
    'B26',
  ]);
});

it('has a field for each caption of a cell, the one that is pressed', async () => {
  // One cell with three captions and their values, so the cell alone doesn't tell which field is
  // meant. The position of the press has to.
  const text = 'Họ tên: Nguyễn An   Tuổi: 60 Giới: Nam';
  bridge.answer({ templates: { preview: () => ({ kind: 'grid', ...sheetPreview({ A1: text }) }) } });
  await open();
  const cell = document.querySelector('[data-cell="A1"]')!;
  // `Nam` belongs to `Giới`, `An` to `Họ tên` and `60` to `Tuổi`. The last press hits the caption
  // `Giới`, which has its field already, so four presses make three fields.
  for (const word of ['Nam', 'An', '60', 'Giới']) {
    const letters = document.createRange();
    // A range needs the text node itself to count letters in. It is looked up in each round, as
    // the cell may have been drawn anew after the last pick.
    const node = document.createTreeWalker(cell, NodeFilter.SHOW_TEXT).nextNode()!;
    letters.setStart(node, text.indexOf(word));
    letters.setEnd(node, text.indexOf(word) + 1);
    const [{ left, top }, corner] = [letters, cell].map((item) => item.getBoundingClientRect()) as [
      DOMRect,
      DOMRect,
    ];
    // The position counts from the cell's corner, so the letter's place on the screen is reduced
    // by it and moved slightly inward. `force` skips the check that the cell itself would receive
    // the click.
    await userEvent.click(cell, {
      position: { x: left - corner.left + 2, y: top - corner.top + 5 },
      force: true,
    });
  }
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // The first caption of the cell is saved with an empty token, the later ones with their caption
  // and colon.
  expect(saved().fields.map(({ cell, label, token }) => [cell, label, token])).toEqual([
    ['A1', 'Giới', 'Giới:'],
    ['A1', 'Họ tên', ''],
    ['A1', 'Tuổi', 'Tuổi:'],
  ]);
});

it('fills a sentence of a table as a whole, and says that one of the form has no place', async () => {
  const [own, form] = ['Tôi thấy em rất ngoan và chăm học.', 'Giấy này có hiệu lực kể từ khi được ký.'];
  const sum = 'Số tiền: 5.000.000 đồng.';
  // `own` stands under a heading in a table, `form` stands alone, and `sum` has a caption with a
  // colon inside its sentence.
  const grid = sheetPreview({ A1: 'Tên', B1: 'Nhận xét', A2: 'An', B2: own, A4: form, A6: sum });
  bridge.answer({ templates: { preview: () => ({ kind: 'grid', ...grid }) } });
  await open();
  for (const name of ['A4', 'B2', 'A6'])
    await userEvent.click(document.querySelector(`[data-cell="${name}"]`)!);
  // Only A4 is refused. It adds no field, so the save below starts with B2.
  await expect.poll(toasts).toEqual([texts.noPlace]);
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // The remark in B2 is replaced as a whole, while A6 keeps its words before the colon.
  expect(saved().fields).toMatchObject([
    { cell: 'B2', placement: 'replace' },
    { cell: 'A6', placement: 'colon' },
  ]);
});

it('leaves a field no source that its type or its row no longer offers', async () => {
  // Each source depends on another setting: `now` on the type for date and time, `rowNumber` on
  // the field being repeated. The steps below take that setting away.
  const fields = [
    field('Phiếu', 'A1', { type: 'dateTime', source: 'now' }),
    field('Phiếu', 'A2', { isRepeated: true, source: 'rowNumber' }),
  ];
  await open({ fields });
  await page.getByRole('button', { name: /Phiếu A1/ }).click();
  await page.getByRole('combobox', { name: texts.fieldType }).selectOptions('choice');
  await page.getByRole('button', { name: /Phiếu A2/ }).click();
  await button(texts.moreOptions).click();
  await page.getByLabelText(texts.isRepeated).click();
  await button(texts.save).click();
  // Both sources fall back to `none` instead of being saved with a setting they don't fit.
  expect(saved().fields).toMatchObject([{ source: 'none', allowsOther: true }, { source: 'none' }]);
});

it('draws the alignments as icons, without the rings of their radio buttons', async () => {
  await open({ fields: [field('Phiếu', 'A1')] });
  await page.getByRole('button', { name: /Phiếu A1/ }).click();
  await button(texts.moreOptions).click();
  const radios = page.getByRole('radiogroup').getByRole('radio').elements();
  // Comparing sets checks all the buttons at once and also fails when none was found, since an
  // empty set differs from one holding `none`.
  expect(new Set(radios.map((radio) => getComputedStyle(radio).borderStyle))).toEqual(new Set(['none']));
});

it('picks the blank that lies on a paragraph, and adds the other blanks at once', async () => {
  // An empty `before` makes the target a whole paragraph, any other text a blank with those words
  // in front of it.
  const target = (address: string, before: string, x: number, width = 50): FillTarget => ({
    ...{ address, before, kind: before ? 'blank' : 'paragraph', text: 'Đoạn', page: 0 },
    rects: [{ x, y: 20, width, height: 20 }],
  });
  // The paragraph spans 0 to 300 and so lies under all three blanks, and it comes last in the
  // list. A press on a blank must still reach the blank.
  const targets = [
    target('P1.1', 'Ông ', 20),
    target('P1.2', 'Tại ', 90),
    target('P1.3', 'Tại ', 160),
    target('P1', '', 0, 300),
  ];
  const pages = [{ width: 400, height: 200, items: [] }];
  bridge.answer({
    templates: {
      preview: () => ({
        kind: 'pages',
        name: 'Word',
        pages,
        images: {},
        targets,
        warnings: [],
        missingFonts: [],
      }),
    },
  });
  await open({ format: 'docx', sourceKind: 'word', sheets: sheetsOf('Word') });
  // The paragraph isn't counted among the blanks.
  await expect.element(page.getByText(texts.foundBlanks(3))).toBeVisible();
  await userEvent.click(document.querySelector('[data-place="P1.1"]')!);
  await button(texts.addBlanks).click();
  // The blank that was picked by hand isn't added twice. Two blanks follow the same word, so the
  // second gets a number: `Tại 2`.
  expect(cards()).toEqual(['Ông', 'Tại', 'Tại 2'].map((label, index) => texts.fieldTitle(index + 1, label)));
});

it('takes the blank, the empty cell or the earlier value behind the words that are pressed, but a date line as a whole', async () => {
  const target = (
    address: string,
    text: string,
    before: string,
    [x, y]: number[],
    width = 50,
  ): FillTarget => ({
    ...{ address, text, before, kind: address.includes('.') ? 'blank' : 'paragraph', page: 0 },
    rects: [{ x: x!, y: y!, width, height: 20 }],
  });
  // Ties a character's offset in the text to its place on the page, so that a press can be traced
  // to the words under it.
  const letter = (start: number, x: number) => ({ start, x, y: 140, width: 5, height: 20 });
  const [sentence, line] = ['Tôi là …… lớp …… đồng ý', 'Huế, ngày … tháng 5 năm 2026'];
  // The captions start at offsets 0, 13 and 24, the three given as `pressStarts` for P5 below.
  const earlier = 'Họ tên: An   Quê: Huế   Tổ: ……';
  const targets = [
    target('P1', sentence, '', [0, 20], 300),
    target('P1.1', sentence, 'Tôi là ', [60, 20]),
    target('P1.2', sentence, ' lớp ', [160, 20]),
    target('P2', line, '', [0, 60], 300),
    target('P2.1', line, 'Huế, ngày ', [100, 60]),
    target('P3', 'Nơi sinh', '', [0, 100]),
    target('P4', '', '', [60, 100]),
    {
      ...target('P5', earlier, '', [0, 140], 300),
      pressStarts: [letter(0, 0), letter(13, 150), letter(24, 220)],
    },
    target('P5.1', earlier, '   Tổ: ', [250, 140]),
    ...['Nơi cấp:', 'Sở Y tế', 'Tên', 'Tổ', 'Lê Tám', 'Kho', 'Nơi nhận:', 'GIÁM ĐỐC'].map((text, index) =>
      target(`P${index + 6}`, text, '', [(index % 2) * 60, 170 + Math.floor(index / 2) * 20]),
    ),
    target('P14', 'Ông ……', '', [0, 260]),
    target('P14.1', 'Ông ……', 'Ông ', [25, 260], 25),
    target('P15', 'Kế toán', '', [60, 260]),
    target('P16', '', '', [120, 260]),
    target('P17', 'Xin trân trọng cảm ơn.', '', [0, 280], 100),
    target('P18', 'Trình độ: ', '', [150, 280], 100),
    {
      ...target('P18.1', 'Trình độ: ', 'Trình độ: ', [220, 280], 30),
      field: { type: 'choice' as const, options: ['A'] },
    },
  ];
  // A form, and a list whose headings and names are bold.
  const cells = [6, 7, 8, 9, 10, 11, 12, 13].map((number) => ({
    ...{
      table: number < 8 ? 1 : 2,
      row: Math.floor(number / 2),
      column: number % 2,
      rowSpan: 1,
      columnSpan: 1,
    },
    ...{
      vertical: 'top' as const,
      paragraphs: [number],
      fill: null,
      page: 0,
      x: 0,
      y: 0,
      width: 50,
      height: 20,
    },
  }));
  const bold = { name: 'Arial', size: 12, bold: true, italic: false, underline: false, color: '000000' };
  // Paragraphs 8 and 9 are the headings in the first row of table 2, and 10 is the name below the
  // first of them. Being bold, that name could pass for a heading, yet it has to be taken as a
  // value.
  const paragraphs = [8, 9, 10].map((number) => ({
    number,
    text: '',
    look: { ...bold, align: 'left' as const },
  }));
  const view = {
    kind: 'pages' as const,
    name: 'Word',
    pages: [{ width: 400, height: 300, items: [] }],
    ...{ images: {}, cells, paragraphs, tables: [] },
  };
  bridge.answer({ templates: { preview: () => ({ ...view, targets, warnings: [], missingFonts: [] }) } });
  await open({ format: 'docx', sourceKind: 'word', sheets: sheetsOf('Word') });
  // Presses at a share of the place's width, so that the test doesn't depend on the scale at which
  // the page is drawn.
  const press = (address: string, share: number) => {
    const place = document.querySelector(`[data-place="${address}"]`)!;
    const { width, height } = place.getBoundingClientRect();
    return userEvent.click(place, { position: { x: width * share, y: height / 2 } });
  };
  // 0.45 of 300 is 135, between the blanks at 60 and 160, so the blank behind those words is
  // taken: P1.2.
  await press('P1', 0.45);
  // Behind the last blank, at 270. This adds no field.
  await press('P1', 0.9);
  // At 30, before the first blank, so P1.1 is taken. Its field is saved after that of P1.2 because
  // it was pressed later.
  await press('P1', 0.1);
  // The line holds a blank for the day, but a date line is filled as a whole, under its own label.
  await press('P2', 0.1);
  await press('P3', 0.5);
  // At 180, past the start of `Quê` at 150 and before `Tổ` at 220. The next two presses, at 120
  // and 240, fall to `Họ tên` and `Tổ`, and the last has a real blank, P5.1.
  await press('P5', 0.6);
  await press('P5', 0.4);
  await press('P5', 0.8);
  // P6 is a caption, so the value in P7 beside it is taken. P10 is a name under a heading and is
  // taken itself, and P12 keeps its own place because a title stands beside it.
  await press('P6', 0.5);
  await press('P10', 0.5);
  await press('P12', 0.5);
  for (const place of ['P14.1', 'P15', 'P17', 'P18']) await press(place, 0.5);
  // Comes from the closing sentence P17, which has neither a blank nor a value to fill.
  await expect.poll(toasts).toEqual([texts.noPlace]);
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  expect(saved().fields.map(({ cell, label }) => [cell, label])).toEqual([
    ['P1.2', 'lớp'],
    ['P1.1', 'Tôi là'],
    ['P2', texts.documentDate],
    ['P4', 'Nơi sinh'],
    ['P5', 'Quê'],
    ['P5', 'Họ tên'],
    ['P5.1', 'Tổ'],
    ['P7', 'Nơi cấp'],
    ['P10', 'Lê Tám'],
    ['P12', 'Nơi nhận'],
    ['P14.1', 'Ông'],
    ['P15', 'Kế toán'],
    ['P18.1', 'Trình độ'],
  ]);
});

it('fills a bold value between the captions of a table under the first, and keeps the second', async () => {
  const words = ['Họ tên', 'Lê An', 'Ngày sinh', '12/05/1990'];
  // Targets and cells get their place from here, so each paragraph lies exactly on its table cell.
  const place = (index: number) => ({ page: 0, x: index * 60, y: 20, width: 50, height: 20 });
  const targets = words.map((text, index): FillTarget => {
    return { address: `P${index + 1}`, kind: 'paragraph', text, before: '', page: 0, rects: [place(index)] };
  });
  const cells = words.map((_, index) => ({
    ...{ table: 1, row: 1, column: index + 1, rowSpan: 1, columnSpan: 1, paragraphs: [index + 1] },
    ...{ vertical: 'top' as const, fill: null, ...place(index) },
  }));
  const font = { name: 'Arial', size: 12, italic: false, underline: false, color: '000000' };
  const paragraphs = words.map((text, index) => {
    // The values at index 1 and 3 are bold and the captions are not, the reverse of a table whose
    // headings are bold.
    return { number: index + 1, text, look: { ...font, bold: index % 2 === 1, align: 'left' as const } };
  });
  const view = { kind: 'pages' as const, name: 'Word', pages: [{ width: 400, height: 200, items: [] }] };
  const shown = { images: {}, targets, cells, paragraphs, tables: [], warnings: [], missingFonts: [] };
  bridge.answer({ templates: { preview: () => ({ ...view, ...shown }) } });
  await open({ format: 'docx', sourceKind: 'word', sheets: sheetsOf('Word') });
  await userEvent.click(document.querySelector('[data-place="P2"]')!);
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // P2 is named after the caption before it. The single field shows that `Ngày sinh` was neither
  // filled nor taken into the pick.
  expect(saved().fields).toMatchObject([{ cell: 'P2', label: 'Họ tên', placement: 'replace' }]);
});

it('ticks the box that is pressed, also one that has its field, and offers the entries of a list', async () => {
  const text = '□ Khác: …… □ Nữ';
  // The kind follows from the field: a checkbox makes a box, another type a blank, and no field a
  // whole paragraph, which is also drawn wider.
  const target = (address: string, before: string, x: number, field?: FillTarget['field']): FillTarget => ({
    ...{ address, text, before, field, page: 0 },
    kind: field?.type === 'checkbox' ? 'box' : field ? 'blank' : 'paragraph',
    rects: [{ x, y: 20, width: field ? 50 : 300, height: 20 }],
  });
  const targets = [
    target('P1', '', 0),
    target('P1.2', 'Khác', 0, { type: 'checkbox' }),
    target('P1.1', ' Khác: ', 100, { type: 'choice', options: ['A', 'B'] }),
    target('P1.3', 'Nữ', 160, { type: 'checkbox' }),
  ];
  const view = { kind: 'pages' as const, name: 'Word', pages: [{ width: 400, height: 200, items: [] }] };
  const preview = () => ({ ...view, images: {}, targets, warnings: [], missingFonts: [] });
  bridge.answer({ templates: { preview } });
  // As earlier versions ticked the first box.
  const fields = [field('Word', 'P1', { type: 'checkbox', label: 'Khác' })];
  await open({ format: 'docx', sourceKind: 'word', sheets: sheetsOf('Word'), fields });
  // The first press finds the box that the field on P1 already stands for, though the addresses
  // differ, and adds nothing. The other two each add a field.
  for (const address of ['P1.2', 'P1.3', 'P1.1'])
    await userEvent.click(document.querySelector(`[data-place="${address}"]`)!);
  await button(texts.save).click();
  await expect.poll(() => bridge.sent('templates.save')).toHaveLength(1);
  // The choice field brings along the entries its target offers, and the boxes have none.
  expect(saved().fields.map(({ cell, type, options }) => [cell, type, options])).toEqual([
    ['P1', 'checkbox', []],
    ['P1.3', 'checkbox', []],
    ['P1.1', 'choice', ['A', 'B']],
  ]);
});

describe('with unsaved changes', () => {
  let path: () => string;
  beforeEach(async () => {
    path = await open();
    // An added field is enough to make the design unsaved, and it stays without a cell in these
    // tests.
    await button(texts.addField).click();
  });
  // With unsaved changes the link opens the dialog instead of leaving.
  const leave = () => page.getByRole('link', { name: texts.back }).click();

  it('stays when asked to and when saving fails, and leaves without saving when asked to', async () => {
    bridge.answer({ templates: { save: () => refuse('DISK_FULL') } });
    await leave();
    await inDialog(uiTexts.leave.stay).click();
    await leave();
    await inDialog(uiTexts.leave.save).click();
    // The failed save leaves the dialog open, which is why discarding can be pressed below without
    // asking to leave again.
    await expect.poll(toasts).toEqual([uiTexts.errors.DISK_FULL]);
    expect(path()).toBe(`${BASE}/${ID}`);
    await inDialog(uiTexts.leave.discard).click();
    await expect.poll(path).toBe(BASE);
    // Discarding is the last call of all, so no save follows it on the way out.
    expect(bridge.calls.at(-1)![0]).toBe('templates.discardDesign');
  });

  it('starts afresh from the saved template after a discard', async () => {
    await button(texts.discard).click();
    // The confirming button bears the same name as the one that opened the dialog.
    await inDialog(texts.discard).click();
    // The design is loaded again and has no fields, so the added one must be gone from the cards.
    await expect.poll(cards).toEqual([]);
    await expect.element(page.getByRole('status')).toHaveTextContent(texts.saved);
  });

  // A copy would be made from the saved template and lack the changes, so it is refused with a
  // message. Deleting goes through at once and leads back to the library.
  it('refuses to copy the saved template, but deletes it without a question', async () => {
    for (const item of [texts.duplicate, texts.delete]) {
      await button(texts.more).click();
      await button(item).click();
    }
    await expect.poll(toasts).toEqual([texts.saveFirst, texts.deleted]);
    expect(path()).toBe(BASE);
  });
});
