/*
 * Browser tests of a task's documents section, run against a fake bridge in place of the real
 * backend. Each test mounts the section through openSection, works its dialogs by their Vietnamese
 * labels, and checks what is on screen or which updates the bridge was sent.
 */
import { MemoryRouter, Route, Routes, useSearchParams } from 'react-router';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { TemplateListItem } from '../../../shared/records/templates';
import { documentDetails, documentList } from '../../testing/document-details';
import { installFakeBridge } from '../../testing/fake-bridge';
import { buttonWith } from '../../testing/finders';
import { openVault } from '../../testing/open-vault';
import { ToastLayer } from '../../ui/toast-layer';
import { TaskDocuments } from './task-documents';

const OWN = documentDetails({ id: 'own', title: 'Hợp đồng thuê kho', taskId: 'task' });
/**
 * Belongs to another task and carries that task's title, so picking it must lead to the question
 * first.
 */
const OTHERS = documentDetails({ id: 'others', title: 'Biên bản', taskId: 'other', taskTitle: 'Kiểm kê' });

/**
 * Stands in for the page that fills in a template and prints the task from the query string, so a
 * test can see that it came along.
 */
function FillPage() {
  return <p>Cho việc {useSearchParams()[0].get('task')}</p>;
}

async function openSection(templates: Partial<TemplateListItem>[] = []) {
  openVault();
  const bridge = installFakeBridge({
    documents: {
      // The section asks with a taskId and gets its own document. The link dialog asks without one
      // and gets both, with a total of 150 above the two items, which brings up the hint to narrow
      // the search.
      list: ({ taskId }) => (taskId ? documentList([OWN]) : documentList([OWN, OTHERS], { total: 150 })),
      update: () => undefined,
    },
    templates: { list: () => templates as TemplateListItem[] },
  });
  await render(
    <MemoryRouter>
      <Routes>
        <Route index element={<TaskDocuments task={{ id: 'task', workspaceId: 'office' }} />} />
        <Route path="w/office/templates/t5/new" element={<FillPage />} />
      </Routes>
      <ToastLayer />
    </MemoryRouter>,
  );
  return bridge;
}

it('asks before it takes a document from another task, and undoes a link and an unlink', async () => {
  const bridge = await openSection();
  await buttonWith('Thêm giấy tờ').click();
  const dialog = page.getByRole('dialog');
  await expect.element(dialog.getByText('Chỉ hiện 100 giấy tờ đầu')).toBeVisible();
  // The answer does contain this document; the dialog has to leave it out itself.
  await expect.element(dialog.getByText(OWN.title)).not.toBeInTheDocument();
  await buttonWith('Biên bản').click();
  await expect.element(page.getByText('“Biên bản” đang thuộc công việc “Kiểm kê”.')).toBeVisible();
  expect(bridge.sent('documents.update')).toEqual([]);
  await buttonWith('Chuyển').click();
  await expect.element(dialog).not.toBeInTheDocument();
  await buttonWith('Hoàn tác').click();
  await buttonWith('Bỏ khỏi công việc').click();
  await buttonWith('Hoàn tác').click();
  // Two actions and their two undos make four updates in this order: the other document comes here
  // and goes back to 'other', then the own one goes to no task and returns.
  expect(bridge.sent('documents.update')).toEqual([
    { id: 'others', taskId: 'task' },
    { id: 'others', taskId: 'other' },
    { id: 'own', taskId: null },
    { id: 'own', taskId: 'task' },
  ]);
});

it('shows documents to choose from in the lowest window', async () => {
  await page.viewport(683, 330);
  await openSection();
  await buttonWith('Thêm giấy tờ').click();
  // A ratio of 1 demands that the whole button is in view, not just its edge.
  await expect.element(buttonWith('Biên bản')).toBeInViewport({ ratio: 1 });
});

it('finds one of six usable templates by its type, and fills it in for the task', async () => {
  // Index 6 is not ready and index 7 not active, which leaves t0 to t5. Of these only t5 has a
  // type, so the search must end with a single button.
  const templates = Array.from({ length: 8 }, (_, index) => ({
    id: `t${index}`,
    name: `Mẫu ${index}`,
    typeName: index >= 5 ? 'Tờ trình' : null,
    isReady: index !== 6,
    isActive: index !== 7,
  }));
  await openSection(templates);
  await buttonWith('Tạo từ mẫu').click();
  await expect.element(page.getByLabelText('Tìm mẫu')).toHaveFocus();
  // Typed without accents, yet it has to find 'Tờ trình'.
  await userEvent.keyboard('to trinh');
  await page.getByRole('dialog').getByRole('listitem').getByRole('button').click();
  await expect.element(page.getByText('Cho việc task')).toBeVisible();
});
