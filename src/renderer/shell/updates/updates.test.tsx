/*
 * Runs the update card, the result dialog and the status line in a real browser against a fake
 * bridge. The bridge's answers and the tests share one variable, state: a test sets it before
 * rendering, and a click reaches an answer that stores the next state and pushes it back as an
 * event. The last group passes its state as a prop and needs no bridge.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { UpdateState } from '../../../shared/records/updates';
import { type FakeBridge, installFakeBridge } from '../../testing/fake-bridge';
import { UpdateCard } from './update-card';
import { UpdateResultDialog } from './update-dialogs';
import { UpdateStatusLine } from './update-settings-section';

/**
 * The base that the other states spread over, so a case names just what differs. Downloads are
 * automatic here, which OFFERED and READY inherit.
 */
const IDLE: UpdateState = {
  isSupported: true,
  isConfigured: true,
  version: '1.4.0',
  channel: 'stable',
  automatic: true,
  phase: 'idle',
  checkedAt: null,
  error: null,
  update: null,
  progress: null,
  isSnoozed: false,
  updated: null,
  failed: null,
};
const OFFERED: UpdateState = {
  ...IDLE,
  phase: 'available',
  update: { version: '1.5.0', releasedAt: '2026-01-01', notes: [], size: 1024 },
};
const READY: UpdateState = { ...OFFERED, phase: 'ready' };

let bridge: FakeBridge;
let state: UpdateState;

/**
 * Stores the state before announcing it, so a component that asks again because of the event gets
 * the same answer as the one pushed.
 */
function push(next: UpdateState): UpdateState {
  state = next;
  bridge.push('update:changed', next);
  return next;
}

beforeEach(() => {
  state = IDLE;
  bridge = installFakeBridge({
    update: {
      // Read at the time of the call, so a test may still assign state after this setup and before
      // it renders.
      state: () => state,
      install: () => push({ ...state, phase: 'installing' }),
      // This and the answers beside it build on the current state, so when one click causes two
      // calls, the second keeps what the first changed.
      dismiss: () => push({ ...state, updated: null, failed: null }),
      check: () => push({ ...state, phase: 'checking' }),
    },
  });
});

describe('the card of a new version', () => {
  it.each([
    ['waits for a download that runs by itself', OFFERED, null],
    ['offers what has to be downloaded by hand', { ...OFFERED, automatic: false }, 'Tải về'],
    ['offers what can be installed', READY, 'Cài đặt…'],
    ['is gone for whoever chose to do it later', { ...READY, isSnoozed: true }, null],
  ])('%s', async (_, offer, button) => {
    // Starts from a state that shows the card and waits for it. Otherwise "not in the document"
    // could pass just because nothing had rendered yet.
    state = READY;
    await render(<UpdateCard />);
    const card = page.getByRole('region', { name: 'Có phiên bản QOR mới' });
    await expect.element(card).toBeVisible();
    push(offer);
    if (button) await expect.element(card.getByRole('button', { name: button })).toBeVisible();
    else await expect.element(card).not.toBeInTheDocument();
  });
});

it('keeps the installation on screen once it has begun', async () => {
  state = READY;
  await render(<UpdateCard />);
  await page.getByRole('button', { name: 'Cài đặt…' }).click();
  // The key press goes to whatever has the focus, so Enter must wait until the confirm button
  // holds it.
  await expect.element(page.getByRole('button', { name: 'Cài đặt và khởi động lại' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Đang sao lưu dữ liệu và chuẩn bị cài đặt…')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await page.getByRole('button', { name: 'Đóng' }).click();
  await expect.element(page.getByRole('dialog')).toBeVisible();
});

it('looks again for a version that was not installed, where this build can', async () => {
  state = { ...IDLE, failed: '1.5.0' };
  await render(<UpdateResultDialog />);
  await page.getByRole('button', { name: 'Thử lại' }).click();
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  // The variable changes through the answer to check, so this proves that the button reached the
  // bridge and didn't merely close the dialog.
  expect(state.phase).toBe('checking');

  push({ ...IDLE, failed: '1.5.0', isConfigured: false });
  await expect.element(page.getByRole('button', { name: 'Đã hiểu' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'Thử lại' })).not.toBeInTheDocument();
});

// 1999 of 2000 is 99.95%, which must read 99% and not 100% while a byte is missing. The last case
// forces in a code that the types don't know and expects the general error text.
it.each<[Partial<UpdateState>, string]>([
  [{ ...OFFERED, phase: 'downloading', progress: { received: 1999, total: 2000 } }, 'Đang tải về… 99%'],
  [{ checkedAt: 1 }, 'Bạn đang dùng phiên bản mới nhất.'],
  [{ checkedAt: 1, error: 'UPDATE_OFFLINE' }, 'Không kết nối được máy chủ cập nhật.'],
  [{ error: 'NEWER_THAN_THIS_WINDOW' as never }, 'Có lỗi ngoài dự kiến.'],
])('says how far an update is: %o', async (fields, text) => {
  await render(<UpdateStatusLine state={{ ...IDLE, ...fields }} />);
  await expect.element(page.getByRole('status')).toHaveTextContent(text);
});
