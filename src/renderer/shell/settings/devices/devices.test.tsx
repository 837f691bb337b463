/*
 * Tests the devices tab and the prompt for questions in a browser, with a fake bridge answering
 * the calls. The default handlers read `state` and `firewall` when they are called, so a test sets
 * these and, once the tab is drawn, pushes `lan:changed` to have them read again. `bridge.answer`
 * sets handlers for one test, `bridge.push` plays an event from outside, and `bridge.sent` gives
 * the arguments of the calls so far.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import type { FirewallState, FoundDevice, LanState, ScanReport } from '../../../../shared/records/lan';
import { useUiStore } from '../../../client/ui-state';
import { type FakeBridge, installFakeBridge, refuse } from '../../../testing/fake-bridge';
import { button } from '../../../testing/finders';
import { openVault } from '../../../testing/open-vault';
import { DevicesSettingsTab } from './devices-settings-tab';
import { LanRequestPrompt } from './pairing-dialogs';

/**
 * The state at rest: nothing listens, no code is shown and nothing is paired. Tests lay their
 * changes over it.
 */
const HIDDEN: LanState = {
  self: { id: 'me', name: 'Văn phòng', port: 47_420, addresses: ['192.168.1.5'] },
  isListening: false,
  isVisible: false,
  isDiscoverable: false,
  visibleUntil: null,
  code: null,
  usesPassword: false,
  lockedUntil: null,
  warning: null,
  ports: { first: 47_420, last: 47_429 },
  receive: true,
  devices: [],
  questions: [],
};
/**
 * The default `discover` returns this one, so it is listed as found unless a test pairs it.
 */
const LAPTOP: FoundDevice = {
  id: 'l',
  name: 'Laptop',
  address: '192.168.1.6',
  port: 47_421,
  pairable: true,
  isTrusted: false,
};
/**
 * Has the same `id` as `LAPTOP`, and by that the tab knows them as one device.
 */
const PAIRED = { ...LAPTOP, pairedAt: 1, seenAt: 1, isLinked: true, syncedAt: 1, problem: null };

let bridge: FakeBridge;
let state: LanState;
let firewall: FirewallState['state'];

beforeEach(() => {
  openVault();
  state = HIDDEN;
  firewall = 'unsupported';
  bridge = installFakeBridge({
    lan: {
      // A function and not a value, so that it returns what `state` holds at the time of the call.
      state: () => state,
      setVisible: () => state,
      discover: () => ({ devices: [LAPTOP] }),
      firewall: () => ({ state: firewall, program: 'QOR.exe', command: '$p' }),
      // Refused by default, so the test of the prompt also shows that a failed answer does not
      // hold up the next question.
      answer: () => refuse('NOT_FOUND'),
      cancelScan: () => undefined,
      forget: () => undefined,
    },
  });
});

const dialog = page.getByRole('dialog');
const sees = (text: string) => expect.element(page.getByText(text)).toBeVisible();
const lastToast = () => useUiStore.getState().toasts.at(-1)?.text;

/**
 * A promise that the test settles itself, to look at the screen while a call is still open. The
 * executor runs at once, so `resolve` is already the real one when it is returned.
 */
function later<Answer>() {
  let resolve = (_: Answer) => {};
  const promise = new Promise<Answer>((settle) => {
    resolve = settle;
  });
  return { promise, resolve };
}

/**
 * The state must be set before the push, because the push makes the tab ask for it.
 */
function change(changes: Partial<LanState>): void {
  state = { ...state, ...changes };
  bridge.push('lan:changed');
}

describe('the devices tab', () => {
  it('turns on with a password of 8 characters between its blanks, shows a code, and turns off when it is left', async () => {
    const screen = await render(<DevicesSettingsTab />);
    await page.getByRole('checkbox').click();
    const password = page.getByLabelText('Mật khẩu kết nối', { exact: true });
    // The field holds 9 characters, but 7 without the blanks, one too few.
    await password.fill(' 1234567 ');
    await expect.element(button('Cho phép tìm thấy và ghép')).toBeDisabled();
    await password.fill(' 12345678 ');
    await button('Cho phép tìm thấy và ghép').click();

    // `visibleUntil` is already 1 ms past, so the time left must read 0:00 and not fall below it.
    change({ isVisible: true, code: '004217', visibleUntil: Date.now() - 1, warning: 'attempts' });
    await expect.element(page.getByLabelText('Mã kết nối 0 0 4 2 1 7')).toHaveTextContent('004 217');
    for (const text of [
      'Tự tắt sau 0:00.',
      '192.168.1.5 : 47420',
      'Không mở được cổng dò tìm',
      'sai mã 3 lần',
    ])
      await sees(text);
    // Leaving the tab runs its cleanup, which sends the second `setVisible`. The first must carry
    // the password without its blanks.
    await screen.unmount();
    expect(bridge.sent('lan.setVisible')).toEqual([
      { visible: true, password: '12345678' },
      { visible: false },
    ]);
  });

  it('speaks of an undecided firewall only while it listens, and of a port that its rule does not open', async () => {
    firewall = 'unknown';
    await render(<DevicesSettingsTab />);
    // Waits for the list first, since the absence that is checked next would also hold on a page
    // that has not loaded yet.
    await sees('Sẵn sàng ghép');
    await expect.element(page.getByText('Nếu Windows hỏi')).not.toBeInTheDocument();
    // Port 50000 lies outside the range in `ports`, 47420 to 47429, which brings up the note on
    // the port.
    change({ isListening: true, self: { ...HIDDEN.self, port: 50_000 } });
    for (const text of ['Nếu Windows hỏi', 'nhận kết nối ở cổng 50000', 'Dành cho quản trị viên'])
      await sees(text);
  });

  it('lists a device once, as its typed address gave it, until it is paired; and removes it after a question', async () => {
    // The same `id` as the one from `discover`, under a new name. The probed device comes first in
    // the merged list, so its name is the one that stays.
    bridge.answer({ lan: { probe: () => ({ ...LAPTOP, name: 'Laptop mới' }) } });
    await render(<DevicesSettingsTab />);
    await page.getByLabelText('Địa chỉ IP').fill(' 192.168.1.6');
    // The field drops all but digits, so `abc` leaves it empty and the probe goes to the default
    // port 47420.
    await page.getByLabelText('Cổng').fill('abc');
    await button('Kết nối').click();
    // The locator has to match a single row, so this also proves that the two finds were merged.
    await expect.element(page.getByRole('listitem')).toHaveTextContent('Laptop mới');
    expect(bridge.sent('lan.probe')).toEqual([{ address: '192.168.1.6', port: 47_420 }]);

    // Paired, though with a problem, so the device leaves the found list and that list is empty.
    change({ devices: [{ ...PAIRED, problem: 'version' }] });
    await sees('Chưa thấy thiết bị nào');
    await sees('hai phiên bản QOR khác nhau');
    // Now the device stands in both lists: as paired with an offer to pair again, and as found.
    change({ devices: [{ ...PAIRED, isLinked: false, problem: 'removed' }] });
    await sees('Máy đó đã gỡ máy này');
    await sees('Sẵn sàng ghép');
    await button('Ghép lại').click();
    await expect.element(dialog).toHaveAccessibleName('Ghép với Laptop');
    // Closes the pairing dialog, so that `dialog` below means the question about the removal.
    await userEvent.keyboard('{Escape}');
    await button('Gỡ').click();
    await dialog.getByRole('button', { name: 'Gỡ' }).click();
    expect(bridge.sent('lan.forget')).toEqual([{ id: 'l' }]);
  });

  it('keeps a wrong code for another try, and cannot be closed while the other side decides', async () => {
    const agreed = later<{ device: FoundDevice }>();
    // The right code gets an answer that stays open until `agreed` is resolved; any other is
    // refused at once.
    bridge.answer({
      lan: { pair: ({ code }) => (code === '004217' ? agreed.promise : refuse('LAN_WRONG_CODE')) },
    });
    await render(<DevicesSettingsTab />);
    await button('Ghép').click();
    const code = dialog.getByRole('textbox');
    // Without the blanks these are 5 characters, below the minimum of 6.
    await code.fill(' 00421 ');
    await expect.element(dialog.getByRole('button', { name: 'Ghép' })).toBeDisabled();
    await code.fill('004210');
    await userEvent.keyboard('{Enter}');
    await expect.element(code).toHaveAccessibleDescription(/^Mã kết nối không đúng/);
    await expect.element(code).toHaveValue('004210');

    // Typed with the gap of the display. The handler compares with `004217`, so the gap must be
    // gone by then.
    await code.fill('004 217');
    await userEvent.keyboard('{Enter}');
    await sees('Đang kiểm tra mã…');
    bridge.push('lan:pairing', { name: 'Laptop', sas: '123 456' });
    // Escape, even pressed twice, must leave the dialog open while the other side has not
    // answered.
    await userEvent.keyboard('{Escape}{Escape}');
    await expect.element(page.getByLabelText('Mã xác nhận 123 456')).toBeVisible();
    agreed.resolve({ device: LAPTOP });
    await expect.element(dialog).not.toBeInTheDocument();
    expect(lastToast()).toBe('Đã ghép với Laptop');
  });

  it('follows a scan, stops it, and pairs with what it found', async () => {
    const ended = later<ScanReport>();
    bridge.answer({ lan: { scan: () => ended.promise } });
    const home = { ...LAPTOP, id: 'h', name: 'Nhà' };
    const flags = { isDone: false, isCancelled: false, isTimedOut: false };
    const report = {
      networks: ['192.168.1.0/24'],
      limitMs: 45_000,
      total: 253,
      scanned: 64,
      devices: [home],
      ...flags,
    };
    await render(<DevicesSettingsTab />);
    await button('Quét mạng').click();
    await sees('Đang bắt đầu quét…');
    // 64 of 253 addresses are 25.3 %, which the bar rounds to 25.
    bridge.push('lan:scan', report);
    await expect
      .element(page.getByRole('progressbar', { name: 'Tiến độ quét' }))
      .toHaveAttribute('aria-valuenow', '25');
    await button('Dừng').click();
    // The stop button alone does not end the scan on the screen; the final report does.
    ended.resolve({ ...report, isDone: true, isCancelled: true });
    await sees('Tìm thấy 1 thiết bị. Đã dừng sau khi hỏi 64/253 địa chỉ.');
    await dialog.getByRole('button', { name: 'Ghép' }).click();
    await expect.element(dialog).toHaveAccessibleName('Ghép với Nhà');
    // One call comes from the stop button, the other from the cleanup of the scan dialog when
    // pairing closes it.
    expect(bridge.sent('lan.cancelScan')).toHaveLength(2);
  });
});

it('questions of other computers come one after another, and a double click agrees to only one', async () => {
  const ask = (requestId: string) =>
    ({ requestId, kind: 'pair', name: `Máy ${requestId}`, sas: '123 456' }) as const;
  // It came while the window was locked.
  state = { ...HIDDEN, questions: [ask('1')] };
  await render(<LanRequestPrompt />);
  await expect.element(dialog).toHaveAccessibleName('Máy 1 muốn ghép với máy này');
  for (const requestId of ['2', '3']) bridge.push('lan:request', ask(requestId));
  bridge.push('lan:request', {
    requestId: '4',
    kind: 'offer',
    name: 'Máy 4',
    workspaceName: 'Dự án',
    sizeBytes: 1_536,
  });
  // The first click answers question 1. The second one falls on question 2 as part of the same
  // double click and must be ignored.
  await button('Đồng ý').dblClick();
  await expect.element(dialog).toHaveAccessibleName('Máy 2 muốn ghép với máy này');
  // Question 3 is withdrawn while it waits behind 2, so it is never shown and no answer is sent
  // for it.
  bridge.push('lan:request', { requestId: '3', done: true });
  // Escape refuses question 2, and 4 moves up, where 1536 bytes read as 1.5 KB.
  await userEvent.keyboard('{Escape}');
  await sees('Không gian “Dự án” (1.5 KB)');
  await button('Nhận').click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(bridge.sent('lan.answer')).toEqual([
    { requestId: '1', accept: true },
    { requestId: '2', accept: false },
    { requestId: '4', accept: true },
  ]);
  bridge.push('lan:received', { name: 'Máy 4', workspaceName: 'Dự án', workspaceId: 'w' });
  expect(lastToast()).toBe('Đã nhận không gian “Dự án” từ Máy 4');
  bridge.push('lan:received', { name: 'Máy 4', workspaceName: 'Dự án', workspaceId: 'w', damagedFiles: 2 });
  expect(lastToast()).toMatch(/^Đã nhận không gian “Dự án” từ Máy 4\. 2 tệp đính kèm bị hỏng hoặc thiếu/);
});
