/*
 * Tests the library of templates in a browser: adding files by drop or dialog, sorting, filtering,
 * the layout of a row and undoing a removal. The bridge answers with lists made by `listed`, and
 * dropped files reach the page as real drop events on the window. Results are read from the table,
 * from the address and from the calls that the bridge recorded.
 */
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import type { TemplateListItem } from '../../../shared/records/templates';
import { address, button, openTemplates, templateOf } from './test-templates';

/**
 * The id equals the name, so a call can be checked against the name seen in the table. `changes`
 * come last and win.
 */
const listed = (name: string, changes: Partial<TemplateListItem> = {}): TemplateListItem => ({
  ...templateOf([], { id: name, name }),
  fieldCount: 2,
  ...changes,
});

/**
 * Just '3.docx' leaves marks unfilled, which gives one row of a large drop a different message.
 * The id 'new' is what the address of the designer ends with.
 */
const imported = (fileName: string) => ({
  fileName,
  id: 'new',
  format: 'docx' as const,
  fieldCount: 3,
  leavesMarks: fileName === '3.docx',
  missingFonts: [],
});
const names = () => [...document.querySelectorAll('tbody strong')].map(({ textContent }) => textContent);

async function openEmptyLibrary() {
  const bridge = await openTemplates('', {
    templates: {
      list: () => [],
      importDropped: ({ files }) => ({ results: files.map(({ fileName }) => imported(fileName)) }),
    },
  });
  await expect.element(page.getByText('Thêm tệp mẫu')).toBeVisible();
  return bridge;
}

/**
 * The event goes to the window, so the page has to accept a drop anywhere. It is cancelable as a
 * real one is, or preventDefault would have no effect.
 */
function drop(files: File[]): void {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  window.dispatchEvent(new DragEvent('drop', { dataTransfer, cancelable: true }));
}

it('opens the designer of a single dropped file', async () => {
  const bridge = await openEmptyLibrary();
  // The bytes 0 and 255 are not valid text, so they arrive unchanged only if the file is read as
  // binary.
  drop([new File([new Uint8Array([0, 255])], 'Thư.docx')]);
  await expect.element(address()).toHaveTextContent('/w/office/templates/new');
  expect(bridge.sent('templates.importDropped')).toMatchObject([
    { files: [{ bytes: new Uint8Array([0, 255]) }] },
  ]);
});

it('tells for every file of a drop what became of it, and takes no drop behind its dialog', async () => {
  const bridge = await openEmptyLibrary();
  // Of 31 files the second is replaced by one of 11 MiB, which is too large, and the last exceeds
  // the limit of 30. That leaves 31 - 2 = 29 that succeed.
  const files = Array.from({ length: 31 }, (_, index) => new File(['x'], `${index + 1}.docx`));
  drop(files.with(1, new File([new Uint8Array(11 * 1024 * 1024)], 'Lớn.xlsx')));
  await expect.element(page.getByText('29 tệp thành công')).toBeVisible();
  const rows = [...document.querySelectorAll('tbody tr')].map(({ textContent }) => textContent);
  expect([rows[1], rows[2], rows[30]]).toEqual([
    expect.stringMatching(/^Lớn.xlsx.*Tệp quá lớn/),
    expect.stringMatching(/^3.docxThành công.*chưa thành ô nhập/),
    expect.stringMatching(/^31.docx.*tối đa 30 tệp/),
  ]);
  // The dialog with the results is still open, so this drop must be ignored. The count below stays
  // at the one call that carried the first drop.
  drop([files[0]!]);
  await button('Đóng').last().click();
  expect(bridge.sent('templates.importDropped')).toHaveLength(1);
});

it('opens the file dialog once each time when a screen asks for it', async () => {
  const bridge = await openTemplates('?add=1', {
    templates: { list: () => [], importFiles: () => ({ canceled: true }) },
  });
  // The request is taken out of the address once it is served. Otherwise a new render could open
  // the file dialog again, and going to the same address later would not count as a new request.
  await expect.element(address()).toHaveTextContent(/templates$/);
  await expect.element(button('Chọn tệp')).toBeEnabled();
  expect(bridge.sent('templates.importFiles')).toHaveLength(1);
  await bridge.goTo('/w/office/templates?add=1');
  await expect.poll(() => bridge.sent('templates.importFiles')).toHaveLength(2);
  await expect.element(address()).toHaveTextContent(/templates$/);
});

// Numbers sort by value, so 9 comes before 10. Two of the three rows offer a new document, because
// E is stopped.
it('sorts and filters, and counts the types by the other filters', async () => {
  const typed = { typeId: 'type', typeName: 'Tờ trình' };
  const templates = [
    listed('Đơn 10'),
    listed('Đơn 9', { ...typed, format: 'docx' }),
    listed('E', { ...typed, isActive: false }),
  ];
  await openTemplates('', { templates: { list: () => templates } });
  await expect.poll(names).toEqual(['Đơn 9', 'Đơn 10', 'E']);
  expect(page.getByRole('link', { name: 'Tạo tờ trình' }).elements()).toHaveLength(2);
  await button('Loại giấy tờ').click();
  // By type, the two with 'Tờ trình' come first in the order of their names, and the one without a
  // type follows.
  expect(names()).toEqual(['Đơn 9', 'E', 'Đơn 10']);

  const type = page.getByRole('combobox', { name: 'Mọi loại giấy tờ' });
  // Typed without its marks, 'don' still finds 'Đơn'. It hides E, so the type counts 1 instead of
  // 2, and the choice of a type does not lower the count of the others.
  await page.getByRole('searchbox').fill('don');
  await type.selectOptions('Tờ trình (1)');
  expect(names()).toEqual(['Đơn 9']);
  await expect.element(type).toHaveTextContent('Chưa phân loại (1)');
});

it('keeps the buttons of a template within its row, however narrow the window', async () => {
  await openTemplates('', { templates: { list: () => [listed('Đơn')] } });
  await page.viewport(400, 700);
  const [table, first] = [page.getByRole('table'), page.getByRole('link', { name: 'Tạo tờ trình' })];
  // In a narrow window the button may not reach past the left edge of the table.
  const [left, edge] = [first, table].map((part) => part.element().getBoundingClientRect().left);
  expect(left).toBeGreaterThan(edge!);
});

it('brings a removed template back from the toast', async () => {
  const bridge = await openTemplates('', {
    templates: { list: () => [listed('Đơn')], remove: () => undefined, restore: () => undefined },
  });
  await button('Thao tác khác: Đơn').click();
  await button('Xóa mẫu').click();
  await button('Hoàn tác').click();
  // The undo must name the removed template by its id.
  expect(bridge.sent('templates.restore')).toEqual([{ id: 'Đơn' }]);
});
