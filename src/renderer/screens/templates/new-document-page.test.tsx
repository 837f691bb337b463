/*
 * Drives the form that makes a document of a template through its whole page, against a fake
 * bridge that answers in place of the main process. A test builds a template from field
 * definitions, opens it with openForm and works the form by its Vietnamese labels. Answers can be
 * swapped midway with bridge.answer, and pushing 'data:changed' makes the page load them, which
 * shows what a reload may replace and what it must leave. What was saved is read from bridge.sent,
 * so an expected list with one entry also proves that nothing was sent twice.
 */
import { defaultTime } from '@qor/core/moments';
import type { RenderedPages } from '@qor/office/page-model';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { EnteredDocument, TemplateDetails } from '../../../shared/records/templates';
import { useUiStore } from '../../client/ui-state';
import { documentDetails } from '../../testing/document-details';
import { refuse } from '../../testing/fake-bridge';
import { holdLoads } from '../../testing/slow-loads';
import {
  address,
  asksBeforeClosing,
  button,
  field,
  lockAndUnlock,
  openTemplates,
  templateOf,
  textbox,
} from './test-templates';

/**
 * The ids are cell addresses, and saved values are keyed by them. B5 and C5 lie in one row and are
 * both repeated, so they form the columns of one list, while D1 lies on another sheet and gives a
 * template a second form to choose.
 */
const RECEIVER = field('B1', 'Người nhận', { isRequired: true });
const AUTHOR = field('B2', 'Người lập', { source: 'displayName' });
const ITEM = field('B5', 'Hàng', { isRepeated: true });
const AMOUNT = field('C5', 'Tiền', { type: 'money', isRepeated: true });
const PAYER = field('D1', 'Người nộp', { sheet: 'Thu', isRequired: true });

/**
 * The same id 'made' serves the addresses with ?edit=made and ?from=made.
 */
const MADE = { documentId: 'made', fileId: 'file', found: { warnings: [] } };
const receiver = () => page.getByRole('textbox', { name: 'Người nhận' });
const line = (number: number, name: string) =>
  page.getByRole('listitem', { name: `Dòng ${number}` }).getByRole('textbox', { name });

/** A page for every sheet, with a mark for every field. */
function pagesOf({ sheets, fields }: TemplateDetails): RenderedPages {
  // Marks are placed by the order of the fields: the third one starts at 50 + 40 * 2 = 130, so
  // marks of height 20 never overlap. The key `B1:0` is what a test looks up in the page, and the
  // unfilled mark is there for the notice that the first test reads.
  return {
    pages: sheets.map(({ name }) => ({ width: 595, height: 842, items: [], sheet: name })),
    marks: fields.map(({ id, sheet }, index) => ({
      key: `${id}:0`,
      page: sheets.findIndex(({ name }) => name === sheet),
      rects: [{ x: 50, y: 50 + 40 * index, width: 200, height: 20 }],
    })),
    ...{ images: {}, targets: [], warnings: [], missingFonts: [], unfilledMarks: ['chung_tu'] },
  };
}

/**
 * `search` picks the mode of the page, and `entered` is what it loads for the document named
 * there. Without either, the form starts empty.
 */
function openForm(template: TemplateDetails, search = '', entered: EnteredDocument | null = null) {
  const edited = {
    id: 'made',
    title: 'Phiếu cũ',
    number: '007',
    documentDate: '2026-01-02',
  };
  // The answers for both saving calls are in place, so a test can tell by the call that was sent
  // whether a document was made or made again. The edited document is approved, which matters to
  // the test that expects no status to be sent.
  return openTemplates(`/form/new${search}`, {
    templates: {
      get: () => template,
      entered: () => entered,
      render: () => pagesOf(template),
      generate: () => MADE,
      regenerate: () => MADE,
    },
    documents: { get: () => documentDetails({ ...edited, status: 'approved' }) },
  });
}

// One long path through the form: fill, fail, reload, correct, send twice. What is typed before
// the reload has to appear in the call at the end.
it('marks what is missing, outlives a reload, and files the document once however often it is sent', async () => {
  const template = templateOf([RECEIVER, AUTHOR, ITEM, AMOUNT]);
  const bridge = await openForm(template);
  // The value comes from the field's source, not from typing, and so the form may still be closed
  // without a question.
  await expect.element(textbox('Người lập')).toHaveValue('Lê Thu Hà');
  await expect.element(page.getByText('để trống trên giấy tờ: {{chung_tu}}.')).toBeVisible();
  expect(asksBeforeClosing()).toBe(false);
  await line(1, 'Hàng').fill('Giấy');
  await userEvent.keyboard('{Enter}{Enter}{Enter}');
  await expect.element(line(2, 'Hàng')).toHaveFocus();
  await line(2, 'Tiền').fill('nhiều');
  expect(asksBeforeClosing()).toBe(true);

  await button('Tạo tờ trình').click();
  await expect.element(receiver()).toHaveAttribute('aria-invalid', 'true');
  await expect.element(line(2, 'Tiền')).toHaveAttribute('aria-invalid', 'true');
  await expect.element(line(1, 'Tiền')).not.toHaveAttribute('aria-invalid');

  // The new name proves that the reload has arrived. The line typed before it is checked in the
  // values sent below.
  bridge.answer({ templates: { get: () => ({ ...template, name: 'Phiếu chi' }) } });
  bridge.push('data:changed');
  await expect.element(page.getByRole('heading', { name: 'Phiếu chi' })).toBeVisible();
  await receiver().fill('An');
  await line(2, 'Tiền').fill('1.000');
  const { form } = receiver().element() as HTMLInputElement;
  // Both submits happen without an await between them, so the page has no chance to render a
  // disabled button first. The guard against a second document cannot rest on the button alone.
  form!.requestSubmit();
  form!.requestSubmit();

  await expect.element(address()).toHaveTextContent('/w/office/documents');
  // toMatchObject also compares the length of an array, so a second call would fail here. The
  // empty B5 shows that a line with just an amount is kept, with its blank cell.
  expect(bridge.sent('templates.generate')).toMatchObject([
    {
      values: { B1: 'An', B2: 'Lê Thu Hà', B5: 'Giấy' },
      extraRows: [{ B5: '', C5: '1.000' }],
      status: 'draft',
    },
  ]);
  // The id comes from the answer to the saving call, and the list of documents opens that one.
  await expect.poll(() => useUiStore.getState().openDocumentId).toBe('made');
});

it('keeps the end of a long text above the bar while it is typed', async () => {
  await openForm(templateOf([RECEIVER, field('B2', 'Nội dung', { type: 'multiline' })]));
  // Measured anew at every call, because both the resize and the typing move these edges.
  const edges = () => {
    const { top, bottom } = textbox('Nội dung').element().getBoundingClientRect();
    return { top, bottom, bar: button('Tạo tờ trình').element().parentElement!.getBoundingClientRect().top };
  };
  // Focus starts in the field before the long one, so that the Tab below enters it. With a window
  // 800 high, the bar at 740 and the field at 400, the new height is 800 - 740 + 400 + 6 = 466; a
  // bar that keeps to the bottom then lies at 406, 6 pixels below the top of the field.
  await receiver().click();
  // So low that only the edge of the field is in sight.
  await page.viewport(1280, Math.round(800 - edges().bar + edges().top + 6));
  // Ten lines make the text grow while it is typed, and the page has to follow until its end is
  // above the bar.
  await userEvent.keyboard(`{Tab}${'Kính gửi{Enter}'.repeat(10)}`);
  expect(edges().bottom).toBeLessThan(edges().bar);
});

it('makes no document with a day that nobody could know, and keeps that beside its hour', async () => {
  // The default format is widened by hour and minute, so that the field has a choice of hour
  // beside its text box.
  const time = { ...defaultTime(), parts: ['day', 'month', 'year', 'hour', 'minute'] as const };
  const bridge = await openForm(templateOf([field('B6', 'Họp lúc', { type: 'dateTime', time })]));
  // The day comes first, so 5/13 would need a thirteenth month. The text must stay as typed for
  // the user to correct.
  await textbox('Họp lúc').fill('5/13/2027');
  await page.getByLabelText('Họp lúc: giờ').selectOptions('14');
  await button('Tạo tờ trình').click();
  await expect.element(textbox('Họp lúc')).toHaveFocus();
  await expect.element(textbox('Họp lúc')).toHaveValue('5/13/2027');
  // Correcting the day alone is enough: the hour chosen earlier is still there, and 13/5/2027 with
  // 14 becomes 2027-05-13T14:00. The single call also proves that the first click sent nothing.
  await textbox('Họp lúc').fill('13/5/2027');
  await button('Tạo tờ trình').click();
  await expect
    .poll(() => bridge.sent('templates.generate'))
    .toMatchObject([{ values: { B6: '2027-05-13T14:00' } }]);
});

it('keeps what was typed through a screen lock, and asks before a link takes it away', async () => {
  await openForm(templateOf([RECEIVER]));
  await receiver().fill('An');
  await textbox('Số / ký hiệu').fill('007');
  // The check inside the callback makes sure that a lock does not lift the question before
  // closing.
  await lockAndUnlock(() => expect(asksBeforeClosing()).toBe(true));
  // Staying must keep both a template field and the document's own number. The second attempt
  // discards them, after which there is nothing left to ask about.
  await page.getByRole('link', { name: 'Các mẫu' }).click();
  await button('Ở lại').click();
  await expect.element(receiver()).toHaveValue('An');
  await expect.element(textbox('Số / ký hiệu')).toHaveValue('007');

  await page.getByRole('link', { name: 'Các mẫu' }).click();
  await button('Không lưu').click();
  await expect.element(address()).toHaveTextContent(/templates$/);
  expect(asksBeforeClosing()).toBe(false);
});

// The receiver is filled first, so the form has unsaved input when the day changes. The date and
// the title must move on all the same, since neither was chosen by hand.
it('goes on as a paper of today when it stays open overnight, unless somebody chose its day', async () => {
  await openForm(templateOf([RECEIVER]));
  await receiver().fill('An');
  // Months count from 0 in Date, so this is 1 January 2027.
  await lockAndUnlock(() => vi.setSystemTime(new Date(2027, 0, 1)));
  await expect.element(textbox('Ngày lập')).toHaveValue('01/01/2027');
  expect((textbox('Tên tờ trình').element() as HTMLInputElement).value).toMatch(/ 01\/01\/2027$/);

  // Tab leaves the field, so the day is entered as a user would finish it. From then on it is a
  // choice, and the next change of day must not touch it.
  await textbox('Ngày lập').fill('31/12/2026');
  await userEvent.tab();
  await lockAndUnlock(() => vi.setSystemTime(new Date(2027, 0, 2)));
  await expect.element(textbox('Ngày lập')).toHaveValue('31/12/2026');
});

it('makes a document again from its values, without those no longer asked and without its unchanged status', async () => {
  // `gone` stands for a field that the template no longer has. The first extra row holds nothing
  // else, so the whole row has to vanish instead of becoming an empty line.
  const values = { B1: 'An', B5: 'Giấy', gone: 'x' };
  const entered: EnteredDocument = {
    templateId: 'form',
    values,
    extraRows: [{ gone: 'y' }, { B5: 'Bút' }, { B5: 'Mực' }],
    sheets: null,
  };
  const old = { ...entered, values: { B1: 'Ba' } };
  // The template is stopped, which must not prevent a document already made of it from being
  // edited.
  const bridge = await openForm(templateOf([RECEIVER, ITEM], { isActive: false }), '?edit=made', old);
  await expect.element(receiver()).toHaveValue('Ba');
  // Another computer changes the document before anything is entered here.
  bridge.answer({ templates: { entered: () => entered } });
  // Nothing has been entered yet, so the form takes the newer values in place of 'Ba'.
  bridge.push('data:changed');
  await expect.element(receiver()).toHaveValue('An');
  await button('Xóa dòng 1').click();
  await expect.element(line(1, 'Hàng')).toHaveValue('Bút');
  // A line has been removed, so the form now holds changes of its own. The heading follows the new
  // title, yet the title sent below is still the one it began with.
  bridge.answer({ documents: { get: () => documentDetails({ id: 'made', title: 'Đã duyệt' }) } });
  bridge.push('data:changed');
  await expect.element(page.getByRole('heading', { name: 'Đã duyệt' })).toBeVisible();
  await button('Lưu thay đổi').click();
  expect(bridge.sent('templates.regenerate')).toEqual([
    {
      ...{ id: 'form', documentId: 'made', title: 'Phiếu cũ', number: '007', documentDate: '2026-01-02' },
      ...{ values: { B1: 'An', B5: 'Bút' }, extraRows: [{ B5: 'Mực' }], keepsFile: false },
    },
  ]);
});

// The title follows the sheets until it is typed by hand. A title that the form sets itself is no
// unsaved input, hence no question before closing at first.
it('names the document after the chosen sheets until the user has named it', async () => {
  const sheetSettings = { Thu: { isUsed: true, title: 'Phiếu thu', typeId: null } };
  await openForm(templateOf([RECEIVER, PAYER], { sheetSettings }));
  const title = () => (textbox('Tên tờ trình').element() as HTMLInputElement).value;
  // Choosing sheets is a step of its own, and the form appears after the button. The step can be
  // opened again later, as the second call needs.
  async function toggle(sheet: string) {
    await page.getByRole('checkbox', { name: sheet }).click();
    await button('Bắt đầu nhập').click();
  }
  await toggle('Thu');
  expect(title()).toMatch(/^Phiếu thu \d\d\/\d\d\/\d{4}$/);
  expect(asksBeforeClosing()).toBe(false);
  await textbox('Tên tờ trình').fill('Tên riêng');
  expect(asksBeforeClosing()).toBe(true);
  await button('Thêm hoặc bớt mẫu').click();
  await toggle('Chi');
  expect(title()).toBe('Tên riêng');
});

// Of the four other sheets, the two that show Chi alone are offered. 'Cả năm' also shows Thu,
// which is no form of this template, and 'Danh mục' shows none.
it('offers the sheets that show what is typed, and ticks them for the next documents too', async () => {
  const sheet = { isUsed: false, title: '', typeId: null };
  const sheetSettings = { '*': sheet };
  const template = templateOf([RECEIVER], { sheetSettings });
  const others = [
    { name: 'Phiếu chi', forms: ['Chi'], ...sheet },
    { name: 'Liên 2', forms: ['Chi'], ...sheet },
    { name: 'Cả năm', forms: ['Chi', 'Thu'], ...sheet },
    { name: 'Danh mục', forms: [], ...sheet },
  ];
  holdLoads();
  const bridge = await openForm({ ...template, sheets: [...template.sheets, ...others] });
  bridge.answer({ templates: { update: () => undefined } });
  const group = page.getByRole('group', { name: 'Trang kèm theo' });
  await expect.element(group).toBeVisible();
  expect(group.getByRole('checkbox').elements()).toHaveLength(2);
  await group.getByRole('checkbox', { name: 'Phiếu chi' }).click();
  await group.getByRole('checkbox', { name: 'Liên 2' }).click();
  // The template is still answered with its first settings, so the second update has to build on
  // the first choice itself. If it started from what was loaded, it would untick 'Phiếu chi'. The
  // '*' entry must come through both unchanged.
  const one = { '*': sheet, 'Phiếu chi': { ...sheet, isUsed: true } };
  await expect
    .poll(() => bridge.sent('templates.update'))
    .toEqual(
      [one, { ...one, 'Liên 2': { ...sheet, isUsed: true } }].map((sheetSettings) => ({
        id: 'form',
        sheetSettings,
      })),
    );
});

it('leaves the button free below what an earlier document lacks', async () => {
  // Nine tall fields make the form longer than the window, so the button has to hold its place
  // over them.
  const notes = Array.from({ length: 9 }, (_, index) => field(`F${index}`, 'Ghi chú', { type: 'multiline' }));
  await openForm(templateOf(notes));
  await page.viewport(1000, 800);
  // There is no shell around the form.
  document.querySelector<HTMLElement>('.generation')!.style.setProperty('--page-padding', '0px');
  await expect.element(button('Tạo tờ trình')).toBeVisible();
  // The toast is put into the store directly, in the state that a document with warnings leaves
  // behind.
  useUiStore.getState().showToast({ text: 'Đã tạo tờ trình', found: { warnings: ['formulas'] } });
  await expect.element(button('Đóng')).toBeVisible();
  const { right, top } = button('Tạo tờ trình').element().getBoundingClientRect();
  // elementFromPoint returns the topmost element, so a toast lying over the button would give its
  // own text here.
  expect(document.elementFromPoint(right - 100, top + 10)?.textContent).toBe('Tạo tờ trình');
});

it('begins each sheet at its first entry', async () => {
  await openForm(templateOf([RECEIVER, PAYER]));
  await page.getByRole('checkbox', { name: 'Chi' }).click();
  await page.getByRole('checkbox', { name: 'Thu' }).click();
  await button('Bắt đầu nhập').click();
  await expect.element(receiver()).toHaveFocus();
  // Moving on must place the cursor too, or the user would have to click into every sheet.
  await button('Mẫu tiếp theo').click();
  await expect.element(page.getByRole('textbox', { name: 'Người nộp' })).toHaveFocus();
});

it('leads to the sheet that lacks a value, and from a mark to its entry', async () => {
  // Chi is complete and Thu lacks its required payer, so sending must switch to Thu and save
  // nothing.
  const entered = { templateId: 'form', values: { B1: 'An' }, extraRows: [], sheets: ['Chi', 'Thu'] };
  const bridge = await openForm(templateOf([RECEIVER, PAYER]), '?from=made', entered);
  await button('Tạo tờ trình').click();
  await expect
    .element(page.getByRole('textbox', { name: 'Người nộp' }))
    .toHaveAttribute('aria-invalid', 'true');
  expect(bridge.sent('templates.generate')).toEqual([]);

  await button('Tất cả mẫu').click();
  // The key is the one pagesOf gives to B1. A click on the mark leads to the entry, and the mark
  // in turn shows which entry has the focus.
  const mark = document.querySelector('[data-mark="B1:0"]')!;
  await userEvent.click(mark);
  await expect.element(receiver()).toHaveFocus();
  await expect.poll(() => mark.getAttribute('aria-current')).toBe('true');
});

it('takes a choice that is not on the list, and adds it to the shared one', async () => {
  // `allowsOther` adds the option for typing a value, and `listId` names the shared list that can
  // take it up.
  const choice = field('B1', 'Phòng', {
    type: 'choice',
    options: ['Kế toán'],
    allowsOther: true,
    listId: 'list',
  });
  const bridge = await openForm(templateOf([choice]));
  bridge.answer({ choiceLists: { addItem: () => undefined } });
  await page.getByRole('combobox', { name: 'Phòng' }).selectOptions('Gõ giá trị khác…');
  // Typing needs no click first, so the text box must have taken the focus. The trailing space has
  // to be gone from both the field and the shared list.
  await userEvent.keyboard('Kế toán kho ');
  await button('Thêm “Kế toán kho” vào danh sách').click();
  await expect.element(textbox('Phòng')).toHaveValue('Kế toán kho');
  expect(bridge.sent('choiceLists.addItem')).toEqual([{ id: 'list', item: 'Kế toán kho' }]);
});

it('says which place of the file cannot be filled', async () => {
  // Problems are keyed by field id, and the message names the label as well as the cell, so that
  // the place can be found in the file.
  await openForm(templateOf([ITEM], { problems: { B5: 'listInMerge' } }));
  await expect.element(page.getByText('Hàng (B5): Ô này được gộp qua nhiều dòng')).toBeVisible();
});

it('says which formula keeps a list from growing', async () => {
  const template = templateOf([ITEM]);
  const bridge = await openForm(template);
  // The pages render as long as there is one line and are refused from the second on. Removing
  // that line empties `extraRows` again, and the message must go with the cause.
  const render = ({ extraRows = [] }: { extraRows?: unknown[] }) =>
    extraRows.length > 0 ? refuse('TEMPLATE_CELL', { cell: 'D5', reason: 'listFormula' }) : pagesOf(template);
  bridge.answer({ templates: { render } });
  await button('Thêm dòng').click();
  await expect.element(page.getByText(/công thức ở ô D5 .* ví dụ \$B\$1/)).toBeVisible();
  await button('Xóa dòng 2').click();
  await expect.element(page.getByText(/công thức ở ô D5/)).not.toBeInTheDocument();
});
