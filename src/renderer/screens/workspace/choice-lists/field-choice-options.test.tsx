/*
 * Drives FieldChoiceOptions in a browser against a fake bridge, inside a small host component that
 * keeps the draft in state. One test goes through a refused creation, a creation that succeeds, a
 * switch to an empty list and the return to the field's own options.
 */
import { useState } from 'react';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { installFakeBridge, refuse } from '../../../testing/fake-bridge';
import { openVault } from '../../../testing/open-vault';
import { openWorkspace } from '../../../testing/open-workspace';
import { workspaceDetails } from '../../../testing/task-details';
import { type ChoiceFieldDraft, FieldChoiceOptions } from './field-choice-options';

/**
 * The label differs only in case from the list "phòng ban" below, so the new list has to become
 * "Phòng ban 2". The blank line and the spaces around "Kho" must be gone from the list but kept in
 * the draft.
 */
const FIELD = { label: 'Phòng ban', listId: null, allowsOther: false, optionText: 'Kế toán\n\n Kho ' };

function Designer() {
  const { data: lists = [] } = useQuery(() => ipcClient.choiceLists.list({ workspaceId: 'office' }), 'lists');
  const [field, setField] = useState<ChoiceFieldDraft>(FIELD);
  // Merges into the latest draft, so a patch of listId alone leaves optionText as it was.
  const change = (patch: Partial<ChoiceFieldDraft>) => setField((before) => ({ ...before, ...patch }));
  return <FieldChoiceOptions field={field} lists={lists} onChange={change} />;
}

it("makes a shared list of a field's own options, which come back when the link goes", async () => {
  openVault();
  const lists: ChoiceListRecord[] = [{ id: 'old', name: 'phòng ban', items: [] }];
  const bridge = installFakeBridge({
    workspaces: { details: () => workspaceDetails() },
    choiceLists: { list: () => lists, create: () => refuse('CONFLICT') },
  });
  await openWorkspace(<Designer />);
  const source = page.getByRole('combobox', { name: 'Lấy lựa chọn từ' });
  const own = page.getByRole('textbox', { name: 'Các lựa chọn (mỗi dòng một giá trị)' });

  await source.selectOptions('+ Tạo danh sách dùng chung…');
  await expect.element(page.getByText(/tên đã được dùng/)).toBeVisible();
  // After the refusal no list is linked, so the select is back at the field's own options.
  await expect.element(source).toHaveValue('');

  bridge.answer({
    choiceLists: {
      create: ({ name, items = [] }) => {
        // Stored before the event goes out, so that a reload which the event sets off can find the
        // new list.
        lists.push({ id: 'new', name, items });
        bridge.push('data:changed');
        return { id: 'new' };
      },
    },
  });
  await source.selectOptions('+ Tạo danh sách dùng chung…');
  await expect.element(page.getByRole('dialog', { name: 'Danh sách: Phòng ban 2' })).toBeVisible();
  expect(lists[1]?.items).toEqual(['Kế toán', 'Kho']);
  await expect.element(page.getByRole('textbox', { name: 'Thêm giá trị cho Phòng ban 2' })).toHaveFocus();
  await page.getByRole('button', { name: 'Xong' }).click();
  await expect.element(source).toHaveValue('new');

  await source.selectOptions('phòng ban (0)');
  await expect.element(page.getByText('Danh sách chưa có giá trị nào.')).toBeVisible();
  await source.selectOptions('Gõ riêng cho ô này');
  // The text comes back exactly as typed, with its blank line and spaces, not rebuilt from the
  // trimmed items.
  await expect.element(own).toHaveValue(FIELD.optionText);
});
