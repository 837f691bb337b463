/*
 * Drives the templates dialog in a real browser against a fake bridge, and checks mostly what the
 * bridge was sent. `openDialog` prepares two templates with the same design: one sheet and one
 * binding at B4. The tests pass through the list of bindings, the guard on leaving, the formula
 * bar and the preview. Since sending is asynchronous, most expectations poll the bridge until the
 * call has come.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { EMPTY_REPORT_CONFIG, type ReportField } from '@qor/core/report-files';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ReportTemplateRecord } from '../../../shared/records/report-templates';
import { periodReportOf } from '../../screens/reports/test-reports';
import { installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { sheetPreview } from '../../testing/sheet-previews';
import { ReportTemplatesDialog } from './report-templates-dialog';

const TITLES: ReportField = {
  id: 'f',
  sheet: 'Phiếu',
  cell: 'B4',
  source: 'task.title',
  detail: '',
  keepsText: false,
};
/**
 * An empty result of a rendering, enough for the preview to finish with.
 */
const NO_PAGES = { pages: [], images: {}, targets: [], marks: [], warnings: [], missingFonts: [] };

/**
 * Id and name are the same, so a template can be found by the name that the picker shows.
 */
const TEMPLATES = ['Tuần', 'Tháng'].map(
  (name): ReportTemplateRecord => ({
    ...{ id: name, name, fileId: name, fileName: name, updatedAt: 0 },
    ...{ workspaceId: 'w', workspaceName: 'Cá nhân', workspaceKind: 'personal' },
    config: { ...EMPTY_REPORT_CONFIG, fields: [TITLES] },
  }),
);

const LABELS: Parameters<typeof sheetPreview>[0] = { A1: 'Phòng ban:', B3: 'Công việc' };

/**
 * Opens the dialog on a design with the given binding and cell texts. By default A1 is labelled
 * and unbound, so the designer offers it a binding from the start.
 */
async function openDialog(binding = TITLES, cells = LABELS) {
  // At the usual 16 pixels per rem, 1280 pixels are exactly 80rem, so the filter gets its own
  // column.
  await page.viewport(1280, 820);
  openVault();
  const bridge = installFakeBridge({
    reportTemplates: {
      design: ({ id }) => ({
        ...TEMPLATES.find((template) => template.id === id)!,
        ...{
          config: { ...EMPTY_REPORT_CONFIG, fields: [binding] },
          sheets: [{ name: 'Phiếu' }],
          problems: {},
          isDirty: false,
          canUndo: false,
          canRedo: false,
          revision: 0,
        },
      }),
      preview: () => sheetPreview(cells),
      keepDesign: () => ({ problems: {} }),
      save: ({ id }) => ({ id }),
    },
  });
  const [onSelect, onClose] = [vi.fn(), vi.fn()];
  const dialog = (
    <ReportTemplatesDialog
      {...{ templates: TEMPLATES, workspaceId: 'w', workspaces: [], value: null, onSelect, onClose }}
      report={periodReportOf([])}
      context={{ profile: DEFAULT_PROFILE, scope: 'Cá nhân' }}
    />
  );
  const { rerender } = await render(dialog);
  // Waits for the sheet, so that a test doesn't act on a designer that is still loading.
  await expect.element(page.getByRole('application')).toBeVisible();
  // Rendering the same dialog again gives React an occasion to finish the deferred values.
  return { bridge, onSelect, onClose, drawDeferred: () => rerender(dialog) };
}

const button = (name: string) => page.getByRole('button', { name, exact: true });

it('binds a label to the figure that it names, behind its text, and saves by key', async () => {
  const { bridge } = await openDialog();
  await button('Dùng gợi ý: Phòng ban').click();
  await expect.element(page.getByText('Phòng ban: [Phòng ban]')).toBeVisible();
  // The first such input belongs to the binding that was there before, at B4.
  await page.getByRole('textbox', { name: 'Ô', exact: true }).first().fill('5b');
  await expect.element(page.getByText('Chưa có vị trí đúng, ví dụ B5.')).toBeVisible();
  await userEvent.keyboard('{Control>}s{/Control}');
  // The address that can't be parsed is sent empty rather than as typed. The suggested binding
  // keeps the label, since A1 holds words.
  const fields = [{ cell: '' }, { cell: 'A1', source: 'report.department', keepsText: true }];
  await expect
    .poll(() => bridge.sent('reportTemplates.save'))
    .toMatchObject([{ values: { config: { fields } } }]);
});

// Each row gives the content of A1 and whether its text should be kept. "41 việc" appears twice:
// as plain text it is words, but as the text of a number cell it is replaced.
it.each<[string | { text: string; isNumber: true }, boolean]>([
  ['41', false],
  ['12,5 %', false],
  [{ text: '41 việc', isNumber: true }, false],
  ['41 việc', true],
  ['1.', true],
  ['...../50', true],
])(
  'writes in place of a figure, and behind words, unless the user says otherwise: %j',
  async (content, keepsText) => {
    const { bridge } = await openDialog(TITLES, { A1: content });
    const kept = () => bridge.sent('reportTemplates.keepDesign').at(-1);
    // The empty object matches any first binding, so only the added one is checked.
    const saying = (isKept: boolean) => ({ values: { config: { fields: [{}, { keepsText: isKept }] } } });
    await page.getByRole('combobox', { name: 'Chọn dữ liệu cho ô A1…' }).selectOptions('report.counted');
    await expect.poll(kept).toMatchObject(saying(keepsText));
    await page.getByLabelText('Giữ chữ sẵn có trong ô').click();
    // Changing the source sends no `keepsText`, so the user's own choice has to survive it.
    await page.getByRole('combobox', { name: 'Dữ liệu', exact: true }).last().selectOptions('report.done');
    await expect.poll(kept).toMatchObject(saying(!keepsText));
  },
);

it('removes a binding at the first click, though the panel of the chosen cell goes', async () => {
  const { bridge } = await openDialog();
  await expect.element(button('Dùng gợi ý: Phòng ban')).toBeVisible();
  // The press focuses the row of B4. Were the row shown at that moment, the panel for A1 would go,
  // the list would move up, and the release would miss the button.
  await button('Bỏ ô B4').click();
  await expect
    .poll(() => bridge.sent('reportTemplates.keepDesign').at(-1))
    .toMatchObject({ values: { config: { fields: [] } } });
});

it('stays on the sheet of a replaced file when a binding names one that is gone', async () => {
  const { bridge } = await openDialog({ ...TITLES, sheet: 'Cũ' });
  // Touching the row selects its cell B4, but the sheet it names doesn't exist, so the designer
  // stays on the present one. B4 there has no binding yet and is offered one.
  await page.getByRole('combobox', { name: 'Dữ liệu', exact: true }).click();
  await page.getByRole('combobox', { name: 'Chọn dữ liệu cho ô B4…' }).selectOptions('task.code');
  await expect
    .poll(() => bridge.sent('reportTemplates.keepDesign').at(-1))
    .toMatchObject({ values: { config: { fields: [{ sheet: 'Cũ' }, { sheet: 'Phiếu', cell: 'B4' }] } } });
});

it('leaves a changed design only once it is saved', async () => {
  const { bridge, onSelect } = await openDialog();
  // Choosing another layout changes the filter, which is enough to make the design unsaved.
  await page.getByText('Mỗi bước một dòng').click();
  await page.getByRole('combobox', { name: 'Tệp mẫu' }).selectOptions('Tháng');
  bridge.answer({ reportTemplates: { save: () => refuse('DISK_FULL') } });
  await button('Lưu').click();
  await expect.poll(() => bridge.sent('reportTemplates.save')).toHaveLength(1);
  // The save was tried and refused, so the dialog must not have moved on to the other template.
  expect(onSelect).not.toHaveBeenCalled();

  bridge.answer({ reportTemplates: { save: ({ id }) => ({ id }) } });
  await button('Lưu').click();
  await expect.element(page.getByLabelText('Tên mẫu')).toHaveValue('Tháng');
  // The save has to carry the template that was left, not the one that is now open.
  const saved = { id: 'Tuần', values: { config: { filter: { stepsOnly: true } } } };
  expect(bridge.sent('reportTemplates.save').at(-1)).toMatchObject(saved);
});

it('drops the text of the formula bar with Escape, and stays open', async () => {
  const { onClose } = await openDialog();
  await button('Chỉnh sửa tệp').click();
  const bar = page.getByRole('textbox', { name: 'Thanh công thức ô A1' });
  await bar.fill('x');
  await userEvent.keyboard('{Escape}');
  // Escape is spent on the formula bar, which returns to the text of the cell, and so doesn't
  // reach the dialog as a wish to close.
  await expect.element(bar).toHaveValue('Phòng ban:');
  expect(onClose).not.toHaveBeenCalled();
});

it('has one result made at a time, and then only the latest', async () => {
  const { bridge, drawDeferred } = await openDialog();
  let finish = () => {};
  // The promise runs its function at once, so `finish` is the real resolver before anything is
  // rendered. Until it is called, the first rendering stays under way.
  const underWay = new Promise<void>((resolve) => {
    finish = resolve;
  });
  bridge.answer({ reportTemplates: { render: () => underWay.then(() => NO_PAGES) } });
  await button('Xem trước').click();
  await expect.poll(() => bridge.sent('reportTemplates.render')).toHaveLength(1);
  const sources = page.getByRole('combobox', { name: 'Dữ liệu', exact: true });
  for (const source of ['task.code', 'task.notes', 'task.text']) {
    await sources.selectOptions(source);
    // Lets each choice get past the deferring, so that the preview really sees three changes
    // instead of one.
    await drawDeferred();
  }
  finish();
  // The first call is cut off, and the array must match in length too: of the three changes only
  // the last may be rendered. Its detail is the key pattern that a text source starts with.
  await expect
    .poll(() => bridge.sent('reportTemplates.render').slice(1))
    .toMatchObject([{ isDraft: true, fields: [{ source: 'task.text', detail: '{mã}|{bước}' }] }]);
});
