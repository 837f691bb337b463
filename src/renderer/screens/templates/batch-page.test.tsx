/*
 * Drives the page that makes many documents from one template, a row for each document. The tests
 * open it on a fake bridge, fill rows by typing, by pasting or from a workbook, and press the
 * button that tells how many documents are to be made. They judge by the fields, the messages and
 * the requests sent. The bridge collects requests over a whole test, so a later check also sees
 * those of earlier runs.
 */
import type { FileWarnings } from '@qor/office/page-model';
import type { ReadCell } from '@qor/office/tables/read-table';
import { expect, it } from 'vitest';
import { type Locator, page, userEvent } from 'vitest/browser';
import type { GeneratedDocument } from '../../../shared/records/templates';
import { refuse } from '../../testing/fake-bridge';
import { lastToast } from '../../testing/finders';
import {
  asksBeforeClosing,
  button,
  field,
  lockAndUnlock,
  openTemplates,
  templateOf,
  textbox,
} from './test-templates';

/**
 * The order of the fields is the order of the columns, which pasted cells follow: after the number
 * come Gấp, Họ tên, Ngày and Tiền.
 */
const TEMPLATE = templateOf([
  field('B1', 'Gấp', { type: 'checkbox' }),
  field('B2', 'Họ tên'),
  field('B3', 'Ngày', { type: 'dateTime' }),
  field('B4', 'Tiền', { type: 'money' }),
  field('B5', 'Người lập', { source: 'displayName' }),
]);

/**
 * Tests often pass the title as the document id, so that an id tells which row it came from.
 */
const made = (documentId: string, found: FileWarnings = { warnings: [] }) => ({
  ...{ documentId, fileId: 'file', found },
});
const openBatch = () => openTemplates('/form/batch', { templates: { get: () => TEMPLATE } });

/**
 * Builds one sheet whose rows are numbered from 1, with none hidden.
 */
const listOf = (rows: ReadCell[][]) => ({
  sheets: [{ name: 'Kho', rows: rows.map((cells, index) => ({ number: index + 1, cells })), hidden: [] }],
});

/**
 * Lets a test hold a document back and finish it when it likes. A promise runs its executor at
 * once, so `resolve` is already the real one when it is returned.
 */
function pendingDocument() {
  let resolve = (_: GeneratedDocument) => {};
  const promise = new Promise<GeneratedDocument>((own) => {
    resolve = own;
  });
  return { promise, resolve };
}

/**
 * Tells whether the page took the paste over: dispatchEvent gives false once a handler has
 * prevented the default. A made-up event inserts no text by itself, so whatever appears in the
 * fields comes from the page.
 */
async function paste(cell: string, text: string, html = ''): Promise<boolean> {
  // `element()` below does not wait, so the cell has to be there first.
  await expect.element(page.getByLabelText(cell)).toBeInTheDocument();
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  clipboardData.setData('text/html', html);
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
  return !page.getByLabelText(cell).element().dispatchEvent(event);
}

it('makes the rows of a pasted table, past one that fails, and that one in a later run', async () => {
  const bridge = await openBatch();
  // A single cell is left to the browser, so row 1 stays empty here and does not count among the
  // three rows to make.
  expect(await paste('Họ tên, dòng 1', 'An\n')).toBe(false);
  // Fills rows 2 to 4. The quoted cell holds a line break and still counts as one cell; `nhiều` is
  // no amount, and row 4 has nothing but its checkbox.
  await paste('Số / ký hiệu, dòng 2', '007\tx\t"An\nPhòng 2"\t5/3/2026\t1.000\n\t\tBình\t\tnhiều\n\tcó\n');
  await button('Tạo 3 tờ trình').click();
  await expect.element(page.getByText('1 dòng còn thiếu hoặc nhập chưa đúng.')).toBeVisible();
  await expect.element(textbox('Tiền, dòng 3')).toHaveAttribute('aria-invalid', 'true');
  await textbox('Tiền, dòng 3').fill('5');

  bridge.answer({
    templates: { generate: ({ title }) => (title.endsWith('Bình') ? refuse('DISK_FULL') : made(title)) },
  });
  await button('Tạo 3 tờ trình').click();
  await expect.element(page.getByText('Đã tạo 2 tờ trình, 1 không tạo được.')).toBeVisible();
  await expect.element(page.getByText('Ổ đĩa đã đầy.')).toBeInTheDocument();
  await expect.element(textbox('Họ tên, dòng 2')).toBeDisabled();
  // Three requests show that the run went on after the refused one. The line break in the name
  // became a space in the title, and row 4, having no name, is titled by its row number.
  expect(bridge.sent('templates.generate')).toMatchObject([
    {
      title: 'Phiếu - An Phòng 2',
      number: '007',
      values: { B1: 'true', B3: '2026-03-05', B4: '1.000', B5: 'Lê Thu Hà' },
    },
    { title: 'Phiếu - Bình' },
    { title: 'Phiếu - 4' },
  ]);
  // One row is still to be made, so closing now would lose it.
  expect(asksBeforeClosing()).toBe(true);

  bridge.answer({ templates: { generate: () => made('later') } });
  await button('Tạo 1 tờ trình').click();
  await expect.element(page.getByText('Đã tạo 1 tờ trình.')).toBeVisible();
  await expect.poll(asksBeforeClosing).toBe(false);

  await button('Xuất tệp ra thư mục').click();
  await button('Chọn thư mục').click();
  // The ids follow the rows, not the time of making: `later` was made last and stands second.
  const ids = ['Phiếu - An Phòng 2', 'later', 'Phiếu - 4'];
  await expect.poll(() => bridge.sent('documents.exportFiles')).toEqual([{ ids }]);
});

it('makes the other rows where one has to be corrected, which follows alone', async () => {
  const bridge = await openBatch();
  bridge.answer({ templates: { generate: ({ title }) => made(title) } });
  // 1948 is accepted as a year alone, while 30 February does not exist.
  await paste('Họ tên, dòng 1', 'An\t1948\nBình\t30/2/1950\nCúc\t5/3/1990');
  await button('Tạo 3 tờ trình').click();
  await expect.element(page.getByText('1 dòng còn thiếu hoặc nhập chưa đúng.')).toBeVisible();
  await expect.element(textbox('Ngày, dòng 1')).toHaveValue('1948');
  await expect.element(textbox('Ngày, dòng 1')).toBeValid();
  // The first click only points out the faulty row. The button then offers the two good ones, and
  // the next click makes them.
  expect(bridge.sent('templates.generate')).toEqual([]);

  await button('Tạo 2 tờ trình').click();
  await expect.element(page.getByText('Đã tạo 2 tờ trình.')).toBeVisible();
  await expect.element(textbox('Họ tên, dòng 3')).toBeDisabled();
  // Row 3 is already made and locked; pasting over row 2 corrects its date and leaves one row to
  // make.
  await paste('Họ tên, dòng 2', 'Bình\t28/2/1950');
  await button('Tạo 1 tờ trình').click();
  await expect.element(textbox('Họ tên, dòng 2')).toBeDisabled();
  // The order is that of the two runs, so Bình comes last although it stands second on the page.
  expect(bridge.sent('templates.generate')).toMatchObject([
    { title: 'Phiếu - An', values: { B3: '1948' } },
    { title: 'Phiếu - Cúc', values: { B3: '1990-03-05' } },
    { title: 'Phiếu - Bình', values: { B3: '1950-02-28' } },
  ]);
});

// The headings place the cells, not the cell pasted into. Of the five rows below them, Cúc is
// hidden and Tổng is a total, so An, Bình and Dũng remain.
it('takes a pasted list with headings for what its sheet shows', async () => {
  await openBatch();
  const rows = [
    ['STT', 'Người lập', 'Họ tên', 'Tiền'],
    ['1', 'Chi', 'An', ' -   '],
    ['2', '', 'Bình', ' 5.000 '],
    ['3', '', 'Cúc', ' 5.000 '],
    ['4', '', 'Dũng', ' 5.000 '],
    ['', '', 'Tổng', ' 15.000 '],
  ];
  const html = rows.map((cells, index) => {
    const shown = cells.map((cell, place) => {
      // Builds a merged cell: Chi spans the rows of An and Bình, so the second of them has no cell
      // of its own there. The other rows keep a plain one.
      if (place !== 1 || index === 0 || index > 2) return `<td>${cell}</td>`;
      return index === 1 ? `<td rowspan="2">${cell}</td>` : '';
    });
    // Every row carries a height of 0, yet only the one with `display:none` may count as hidden.
    return `<tr height=0${index === 3 ? " style='display:none'" : ''}>${shown.join('')}</tr>`;
  });
  // The plain text holds all rows and an empty cell under Chi, so the hidden row and the merged
  // cell can be known from the HTML alone.
  const text = rows.map((cells) => `${cells.join('\t')}\r\n`).join('');
  await paste('Họ tên, dòng 1', text, `<table>${html.join('')}</table>`);
  await expect.element(textbox('Họ tên, dòng 3')).toHaveValue('Dũng');
  await expect.element(textbox('Người lập, dòng 2')).toHaveValue('Chi');
  // Dũng lies outside the merged cell and keeps its empty value; the user's name is not put in
  // instead.
  await expect.element(textbox('Người lập, dòng 3')).toHaveValue('');
  // The lone dash in the amount column is read as zero.
  await expect.element(textbox('Tiền, dòng 1')).toHaveValue('0');
  await expect.element(page.getByText('Không lấy 2 dòng: 1 dòng đang ẩn, 1 dòng tổng cộng.')).toBeVisible();
});

it("shows the user's own details in every new row, and prints none that were taken out", async () => {
  const bridge = await openBatch();
  await expect.element(textbox('Người lập, dòng 3')).toHaveValue('Lê Thu Hà');
  bridge.answer({
    tables: {
      // An has an empty cell under Người lập, which must be sent as empty and not as the user's
      // name. The last row is blank and makes no document, hence two on the button.
      read: () =>
        listOf([
          ['Họ tên', 'Người lập'],
          ['An', ''],
          ['Bình', 'Chi'],
          ['', ''],
        ]),
    },
    templates: { generate: ({ title }) => made(title) },
  });
  await button('Lấy dữ liệu từ Excel').click();
  await button('Tạo 2 tờ trình').click();
  await expect.element(page.getByText('Đã tạo 2 tờ trình.')).toBeVisible();
  expect(bridge.sent('templates.generate')).toMatchObject([
    { title: 'Phiếu - An', values: { B5: '' } },
    { title: 'Phiếu - Bình', values: { B5: 'Chi' } },
  ]);
});

it('says why no row can be made where the template asks for a list', async () => {
  // A repeated field takes a list, which a single row cannot give; as it is also required, the
  // page refuses the whole run and names the field.
  const template = templateOf([
    field('B2', 'Họ tên'),
    field('B5', 'Tên hàng', { isRepeated: true, isRequired: true }),
  ]);
  await openTemplates('/form/batch', { templates: { get: () => template } });
  await textbox('Họ tên, dòng 1').fill('An');
  await button('Tạo 1 tờ trình').click();
  await expect.poll(() => lastToast()?.text).toMatch(/^Mẫu này bắt buộc nhập danh sách \(Tên hàng\)/);
});

it('shows a row in half a screen, whatever stands above the rows', async () => {
  // Both fields sit at B2 but on different sheets.
  const template = templateOf([field('B2', 'Họ tên'), field('B2', 'Kho', { sheet: 'Thu' })]);
  await openTemplates('/form/batch', { templates: { get: () => template } });
  await page.viewport(372, 330);
  // More lines than the limit bring up a notice, which takes height from the rows in this small
  // window.
  await paste('Họ tên, dòng 1', 'An\n'.repeat(250));
  await expect.element(page.getByText('Mỗi lần chỉ tạo tối đa 200')).toBeInTheDocument();
  const bottomOf = (locator: Locator) => locator.element().getBoundingClientRect().bottom;
  // The first row must end above the lower edge of the region, or it would be cut off.
  expect(bottomOf(textbox('Tên tờ trình, dòng 1'))).toBeLessThan(
    bottomOf(page.getByRole('region', { name: 'Tạo hàng loạt' })),
  );
});

it('takes a paste back before what was typed earlier', async () => {
  await openBatch();
  await textbox('Họ tên, dòng 1').click();
  await userEvent.keyboard('Chi');
  await textbox('Họ tên, dòng 2').click();
  // Fills rows 2 and 3. One undo has to clear both and leave the name typed in row 1.
  await paste('Họ tên, dòng 2', 'An\nBình');
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(textbox('Họ tên, dòng 3')).toHaveValue('');
  await expect.element(textbox('Họ tên, dòng 1')).toHaveValue('Chi');
});

it('tells once what all the documents lack, and goes on telling it until somebody closes that', async () => {
  const bridge = await openBatch();
  // Each document reports the same warning and the mark `ngày`, plus one that depends on the row:
  // `số` for An, `kho` for Bình and Cúc.
  const found = (token: string): FileWarnings => ({ warnings: ['formulas'], unfilledMarks: ['ngày', token] });
  bridge.answer({
    templates: { generate: ({ title }) => made(title, found(title.endsWith('An') ? 'số' : 'kho')) },
  });
  await paste('Họ tên, dòng 1', 'An\nBình\nCúc');
  await button('Tạo 3 tờ trình').click();
  // What the documents share is listed once, and the marks keep the order in which they first came
  // up.
  await expect.poll(lastToast).toMatchObject({
    text: 'Đã tạo 3 tờ trình.',
    found: { warnings: ['formulas'], unfilledMarks: ['ngày', 'số', 'kho'] },
  });
});

it('takes no more than 200 rows', async () => {
  await openBatch();
  // The paste starts at row 2, so 199 of the 250 lines fit in before row 200.
  await paste('Họ tên, dòng 2', 'An\n'.repeat(250));
  await expect.element(page.getByText('Mỗi lần chỉ tạo tối đa 200')).toBeVisible();
  await expect.element(button('Tạo 199 tờ trình')).toBeVisible();
});

it('takes second clicks for the first, stops by a later one, and then makes the rest', async () => {
  const bridge = await openBatch();
  await paste('Họ tên, dòng 1', 'An\nBình\nCúc\nDũng\nGiang');
  const documents = [pendingDocument(), pendingDocument()];
  const sent = () => bridge.sent('templates.generate');
  // The request being answered is already counted, hence the minus 1. The first two requests wait
  // for the test; from the third on the index finds nothing and the document is made at once.
  bridge.answer({
    templates: { generate: ({ title }) => documents[sent().length - 1]?.promise ?? made(title) },
  });
  await button('Tạo 5 tờ trình').click();
  // This click follows the start so closely that it counts as its second click, so the run goes on
  // to document 2.
  await button('Dừng lại').click();
  documents[0]!.resolve(made('first'));
  await expect.element(page.getByText('Đang tạo 2/5…')).toBeVisible();

  // A real wait, long enough for the next click to count as one of its own.
  const aSecond = () => new Promise((resolve) => setTimeout(resolve, 1000));
  await aSecond();
  await button('Dừng lại').click();
  // Stopping does not drop the document under way: it is finished and counted, and three rows
  // remain.
  documents[1]!.resolve(made('second'));
  await expect.element(page.getByText('Đã tạo 2 tờ trình, còn 3 chưa tạo.')).toBeVisible();
  // Again too soon, this time after the stop, so no third request is sent.
  await button('Tạo 3 tờ trình').click();
  expect(sent()).toHaveLength(2);

  await aSecond();
  await button('Tạo 3 tờ trình').click();
  await expect.element(page.getByText('Đã tạo 3 tờ trình.')).toBeVisible();
  const names = ['An', 'Bình', 'Cúc', 'Dũng', 'Giang'];
  // Five requests for five names: no row was made twice or passed over.
  expect(sent()).toMatchObject(names.map((name) => ({ title: `Phiếu - ${name}` })));
});

it('knows after a screen lock which rows were made, also the one that was under way', async () => {
  const bridge = await openBatch();
  await paste('Họ tên, dòng 1', 'An\nBình');
  const first = pendingDocument();
  bridge.answer({
    templates: { generate: ({ title }) => (title.endsWith('An') ? first.promise : refuse('LOCKED')) },
  });
  await button('Tạo 2 tờ trình').click();
  // The first document is finished through the callback of the lock, while the second is refused
  // as locked. Row 1 must still count as made, and row 2 must keep its text.
  await lockAndUnlock(() => first.resolve(made('first')));
  await expect.element(button('Tạo 1 tờ trình')).toBeVisible();
  await expect.element(textbox('Họ tên, dòng 1')).toBeDisabled();
  await expect.element(textbox('Họ tên, dòng 2')).toHaveValue('Bình');
});

it('finds the columns of a workbook by their headings, below whatever stands above them', async () => {
  const bridge = await openBatch();
  // The headings stand in the third row, and `HỌ TÊN *:` has to match despite its capitals and
  // marks. The row with nothing but the number 2 is not taken, which leaves two.
  const rows = [
    ['Danh sách'],
    [],
    ['STT', 'HỌ TÊN *:', 'Gấp', 'Tiền', 'Ngày', 'Tên tờ trình'],
    ['1', 'An', '', { text: '333,333', value: '333333,25' }, { text: '3-2026', value: '2026-03-05' }],
    ['2'],
    ['3', { text: '12%', value: '12,5%' }],
  ];
  bridge.answer({ tables: { read: () => listOf(rows) } });
  // The double click must lead to one reading of the file.
  await button('Lấy dữ liệu từ Excel').dblClick();
  await expect.element(page.getByText('Đã lấy 2 dòng. Không có cột: Số / ký hiệu, Người lập.')).toBeVisible();
  expect(bridge.sent('tables.read')).toHaveLength(1);
  await expect.element(textbox('Họ tên, dòng 1')).toHaveValue('An');
  // Amounts and dates take the exact value behind the cell, not the rounded or shortened text it
  // shows.
  await expect.element(textbox('Tiền, dòng 1')).toHaveValue('333333,25');
  await expect.element(page.getByLabelText('Ngày, dòng 1')).toHaveValue('05/03/2026');

  // No heading matches a column here, so nothing is taken and the rows from before stay. Row 2
  // also shows that a text field takes `12%` as displayed, not the value behind it.
  bridge.answer({ tables: { read: () => listOf([['Khác'], ['1']]) } });
  await button('Lấy dữ liệu từ Excel').click();
  await expect.element(page.getByText('Không tìm thấy dữ liệu')).toBeVisible();
  await expect.element(textbox('Họ tên, dòng 2')).toHaveValue('12%');

  // One row more than the limit is enough to bring up the notice.
  bridge.answer({ tables: { read: () => listOf([['Họ tên'], ...Array(201).fill(['An'])]) } });
  await button('Lấy dữ liệu từ Excel').click();
  await expect.element(page.getByText('Mỗi lần chỉ tạo tối đa 200')).toBeVisible();
});
