/*
 * Drives the document drawer and the dialog for a new document in a real browser page against a
 * fake bridge. Most cases open the drawer through one helper, act on it by its visible Vietnamese
 * labels, then compare the requests that the bridge recorded with the expected ones. The interface
 * state lives in a shared store, which the tests both set up and read back.
 */
import { addDays, dueInstant, toDateKey } from '@qor/core/dates';
import { MemoryRouter, useLocation } from 'react-router';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { DocumentDetails, DocumentReminderRecord } from '../../../shared/records/documents';
import type { DocumentStatusRecord } from '../../../shared/records/workspaces';
import { useUiStore } from '../../client/ui-state';
import { documentDetails } from '../../testing/document-details';
import { installFakeBridge, refuse } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { taskDetails, workspaceDetails } from '../../testing/task-details';
import { DocumentDrawer } from './document-drawer';
import { NewDocumentDialog } from './new-document-dialog';

/**
 * Both names belong to the same fixed status, which is what puts two submitted steps side by side
 * in the stepper.
 */
const OWN_STATUSES: DocumentStatusRecord[] = [
  { id: 'boss', name: 'Trưởng phòng xem', color: 'blue', baseStatus: 'submitted' },
  { id: 'chief', name: 'Giám đốc xem', color: 'blue', baseStatus: 'submitted' },
];

/**
 * Puts the router's address on the page as text, so that a test can wait for a navigation.
 */
function Address() {
  const { pathname, search } = useLocation();
  return <output>{pathname + search}</output>;
}

async function openDrawer(
  fields: Partial<DocumentDetails> = {},
  documentStatuses: DocumentStatusRecord[] = [],
) {
  openVault();
  const reminders: DocumentReminderRecord[] = [];
  // The document is built from the same fields on every read, and an update is recorded without
  // changing it. Several changes can therefore be made in a row, each starting from the same
  // document.
  const bridge = installFakeBridge({
    documents: { get: () => documentDetails(fields), update: () => undefined, history: () => [] },
    documentFiles: { list: () => [] },
    documentReminders: {
      list: () => reminders,
      // The moment doubles as the id. The new reminder goes into the array that the list request
      // returns, and the pushed event makes the screen ask for it again.
      add({ remindAt }) {
        reminders.push({ id: String(remindAt), remindAt, firedAt: null });
        bridge.push('data:changed');
        return { id: String(remindAt) };
      },
    },
    tasks: { list: () => ({ items: [taskDetails()], total: 1 }) },
    workspaces: { details: () => workspaceDetails({ documentStatuses }) },
  });
  // The drawer gets its id as a prop; the store is set as well so that a test can see the document
  // being closed there.
  useUiStore.getState().openDocument('paper');
  await render(
    <MemoryRouter>
      <DocumentDrawer documentId="paper" />
      <Address />
    </MemoryRouter>,
  );
  // Waits until the loading skeleton has given way to the form, so callers can act at once.
  await expect.element(page.getByLabelText('Tên giấy tờ')).toBeVisible();
  // Leaves out the id, so that expectations hold just the changed fields.
  const changes = () =>
    (bridge.sent('documents.update') as IpcPayload<'documents', 'update'>[]).map(
      ({ id: _, ...patch }) => patch,
    );
  return { bridge, changes };
}

const step = (name: string) => page.getByRole('button', { name: `Chuyển sang: ${name}` });

it('draws the way of an archived document under the names of its workspace, and moves it by a click', async () => {
  const { changes } = await openDrawer(
    {
      status: 'archived',
      statusTrail: ['draft', 'submitted', 'submitted', 'archived'],
      submittedOn: '2026-03-12',
    },
    OWN_STATUSES,
  );
  const steps = page.getByRole('list', { name: 'Tiến trình giấy tờ' }).getByRole('button').elements();
  // The parent's text joins the step's name and its date, and the title tells its state. The first
  // submitted step has no date, because the second one carries it for both.
  expect(
    steps.map((button) => `${button.parentElement!.textContent}|${button.getAttribute('title')}`),
  ).toEqual([
    'Nháp10/03/2026|Đã qua bước này',
    'Chờ gửi|Đã qua bước này',
    'Trưởng phòng xem|Đã qua bước này',
    'Giám đốc xem12/03/2026|Đã qua bước này',
    'Đang xét duyệt|Lưu trữ khi chưa qua bước này',
    'Được duyệt|Lưu trữ khi chưa qua bước này',
    'Hoàn tất|Lưu trữ khi chưa qua bước này',
    'Lưu trữ|Bước hiện tại',
  ]);
  await expect.element(page.getByText('Dấu gạch ngang')).toBeVisible();

  // The archived step is the current one, so its click sends nothing: five actions in this test
  // give four changes.
  for (const name of ['Lưu trữ', 'Giám đốc xem', 'Nháp']) await step(name).click();
  const select = page.getByRole('combobox', { name: 'Trạng thái' });
  await select.selectOptions('Trưởng phòng xem');
  await select.selectOptions('Bị từ chối');
  expect(changes()).toEqual([
    { customStatusId: 'chief' },
    { status: 'draft' },
    { customStatusId: 'boss' },
    { status: 'rejected' },
  ]);
});

it('clears any date but that of the document, and keeps a finished task among its choices', async () => {
  const { changes } = await openDrawer({ expiresOn: '2027-01-01', taskId: 'old', taskTitle: 'Việc đã xong' });
  // The two dates react differently to being emptied: the document's own date comes back as
  // 10/03/2026 and sends nothing, while the expiry date is saved as null.
  await page.getByLabelText('Ngày lập').clear();
  await page.getByLabelText('Hết hiệu lực').clear();
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByLabelText('Ngày lập')).toHaveValue('10/03/2026');
  const task = page.getByLabelText('Công việc liên quan');
  // The linked task's title comes from the document's own fields, since the drawer asks the
  // workspace for open tasks only.
  await expect.element(task).toHaveDisplayValue('Việc đã xong');
  await task.selectOptions('Không có');
  expect(changes()).toEqual([{ expiresOn: null }, { taskId: null }]);
});

it('adds reminders by the keys, and offers the one before expiry until it exists', async () => {
  const today = toDateKey(new Date());
  // Expiry in seven days puts the offered reminder on today, the last day on which it is still
  // offered.
  const { bridge } = await openDrawer({ expiresOn: addDays(today, 7) });
  const offer = page.getByRole('button', { name: 'Nhắc trước khi hết hiệu lực' });
  await offer.click();
  // The offer goes once the reloaded list holds a reminder at the same moment.
  await expect.element(offer).not.toBeInTheDocument();

  await page.getByLabelText('Giờ nhắc: giờ').selectOptions('14');
  const day = page.getByLabelText('Ngày nhắc');
  await day.click({ position: { x: 14, y: 15 } });
  const later = addDays(today, 60);
  // Types the day and the month from the key: 2027-03-05 gives "05/03". The year is left out, yet
  // the expected moment below includes the right one.
  await userEvent.keyboard(`${later.slice(8)}/${later.slice(5, 7)}{Enter}`);
  // The day empties only after the add has succeeded, so this also waits for the second request
  // before they are compared.
  await expect.element(day).toHaveValue('');
  // The first moment comes from the offer at its default time. In the second only the hour was
  // changed, so the minutes are still 00.
  expect(bridge.sent('documentReminders.add')).toEqual([
    { documentId: 'paper', remindAt: dueInstant(today, '09:00') },
    { documentId: 'paper', remindAt: dueInstant(later, '14:00') },
  ]);
});

it.each([
  ['Sửa nội dung', '/w/office/templates/form/new?edit=paper'],
  ['Tạo bản mới từ giấy tờ này', '/w/office/templates/form/new?from=paper'],
])('leaves for the template on "%s"', async (name, address) => {
  await openDrawer({ templateId: 'form', canRemake: 1 });
  await page.getByRole('button', { name }).click();
  await expect.element(page.getByText(address)).toBeInTheDocument();
  // Going to the template also closes the document in the store.
  expect(useUiStore.getState().openDocumentId).toBeNull();
});

it('keeps what is being typed, and says why it is not saved, when the document is deleted meanwhile', async () => {
  const { bridge } = await openDrawer();
  await page.getByLabelText('Ghi chú').click();
  await userEvent.keyboard('Đã ký');
  // From here on both reading and saving fail. The push makes the drawer read again and meet the
  // refusal while the typed note is still unsaved.
  bridge.answer({ documents: { get: () => refuse('NOT_FOUND'), update: () => refuse('NOT_FOUND') } });
  bridge.push('data:changed');
  await expect.element(page.getByRole('alert')).toHaveTextContent('Mục này không còn tồn tại.');
  // Typing goes on without a new click, which shows that the field kept its focus through the
  // failed reload.
  await userEvent.keyboard(' nháy');
  // The save is refused separately from the reload, and its reason arrives later as a toast, hence
  // the polling.
  await expect.poll(() => useUiStore.getState().toasts.at(-1)?.text).toBe('Mục này không còn tồn tại.');
  await expect.element(page.getByLabelText('Ghi chú')).toHaveValue('Đã ký nháy');
});

it('makes a document without the type of a workspace that is chosen no more, and opens it', async () => {
  const offices = [workspaceDetails({ id: 'home', name: 'Cá nhân' }), workspaceDetails()];
  openVault({ workspaces: offices as never });
  const bridge = installFakeBridge({
    workspaces: {
      // Each workspace gets a type id of its own, such as "office-type" or "home-type", so a type
      // chosen in one doesn't exist in the other.
      details: ({ id }) =>
        workspaceDetails({ id, documentTypes: [{ id: `${id}-type`, name: 'Đơn', color: 'blue' }] }),
    },
    documents: { create: () => ({ id: 'new' }) },
  });
  useUiStore.getState().openDialog('newDocument', { workspaceId: 'office' });
  await render(<NewDocumentDialog />);
  // A title of blanks must not create anything; the single request expected at the end proves it.
  await userEvent.keyboard('  {Enter}');
  await page.getByLabelText('Loại').selectOptions('office-type');
  // Changing the workspace after the type was chosen is what turns typeId into null in the
  // request.
  await page.getByLabelText('Không gian').selectOptions('Cá nhân');
  await page.getByLabelText('Tên giấy tờ').fill('Đơn xin nghỉ');
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => useUiStore.getState()).toMatchObject({ dialog: null, openDocumentId: 'new' });
  expect(bridge.sent('documents.create')).toEqual([
    {
      title: 'Đơn xin nghỉ',
      number: '',
      people: '',
      typeId: null,
      workspaceId: 'home',
      documentDate: toDateKey(new Date()),
    },
  ]);
});

it('dates a document that was begun on another day on the day when it is made, unless somebody chose one', async () => {
  openVault({ workspaces: [workspaceDetails()] as never });
  installFakeBridge({ workspaces: { details: () => workspaceDetails() } });
  // A locator is looked up anew at each use, so this one keeps working after the dialog is mounted
  // again.
  const date = page.getByLabelText('Ngày lập');
  // The clock is set between unmounting and rendering, so the new dialog reads the new day when it
  // first renders. The variable it replaces is declared further down, which works because the
  // function is first called after that.
  const reopenAt = async (now: Date) => {
    await first.unmount();
    vi.setSystemTime(now);
    first = await render(<NewDocumentDialog />);
  };
  let first = await render(<NewDocumentDialog />);
  await page.getByLabelText('Tên giấy tờ').fill('Đơn xin nghỉ');
  // Months count from 0, so this is 1 January 2027. The untouched date follows the clock.
  await reopenAt(new Date(2027, 0, 1));
  await expect.element(date).toHaveValue('01/01/2027');
  await date.fill('31/12/2026');
  await userEvent.tab();
  // A day later the date chosen by hand stays, although it is neither the old day nor the new one.
  await reopenAt(new Date(2027, 0, 2));
  await expect.element(date).toHaveValue('31/12/2026');
});
