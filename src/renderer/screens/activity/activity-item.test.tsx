/*
 * Checks in a real browser page that an activity row describes its change, opens its document on a
 * click, and disables its title once the document is deleted.
 */
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { ActivityEntry } from '../../../shared/records/activity';
import { useUiStore } from '../../client/ui-state';
import { ActivityItem } from './activity-item';

/**
 * The raw values draft and submitted must reach the row as the translated words expected below.
 */
const ENTRY: ActivityEntry = {
  id: 'change',
  subject: 'document',
  subjectId: 'letter',
  title: 'Tờ trình mua máy in',
  isDeleted: false,
  createdAt: 0,
  workspaceName: 'Kế toán An Bình',
  workspaceColor: 'teal',
  action: 'status',
  oldValue: 'draft',
  newValue: 'submitted',
};

it('opens what was changed, unless it was deleted', async () => {
  // The store outlives a single render, so it is cleared first: a document left open earlier could
  // otherwise satisfy the check.
  useUiStore.getState().reset();
  const { rerender } = await render(<ActivityItem item={ENTRY} />);
  await expect.element(page.getByText('Trạng thái: Nháp → Đã trình')).toBeVisible();
  const title = page.getByRole('button', { name: ENTRY.title });
  await title.click();
  expect(useUiStore.getState().openDocumentId).toBe('letter');
  await rerender(<ActivityItem item={{ ...ENTRY, isDeleted: true }} />);
  await expect.element(title).toBeDisabled();
});
