/*
 * Checks how the client turns a reply of the bridge into a plain value or an AppError with a text
 * for the user. Replies come from a fake bridge, except where a bare object stands in for a
 * program older than the window.
 */
import { expect, it } from 'vitest';
import { installFakeBridge, refuse } from '../testing/fake-bridge';
import { uiTexts } from '../texts/ui-texts';
import { AppError } from './app-error';
import { ipcClient } from './ipc-client';

it('gives the answer of a call, which may be nothing', async () => {
  const bridge = installFakeBridge({
    vault: { revealRecoveryKey: () => ({ recoveryKey: 'K' }), lock: () => undefined },
  });
  expect(await ipcClient.vault.revealRecoveryKey({})).toEqual({ recoveryKey: 'K' });
  expect(await ipcClient.vault.lock()).toBeUndefined();
  // The second call had no payload and arrives as undefined.
  expect(bridge.calls).toEqual([
    ['vault.revealRecoveryKey', {}],
    ['vault.lock', undefined],
  ]);
});

it('turns a refusal into the text for the user, with its code and details', async () => {
  installFakeBridge({ templates: { edit: () => refuse('SHEET_EDIT', { reason: 'formula_function' }) } });
  const failure = await ipcClient.templates.edit({} as never).catch((error) => error);
  expect(failure).toBeInstanceOf(AppError);
  expect(failure).toMatchObject({
    code: 'SHEET_EDIT',
    details: { reason: 'formula_function' },
    message: 'Công thức dùng hàm mà QOR chưa tính được.',
  });
});

it('asks for a restart when the running program is older than the window', async () => {
  // `vault` lacks the method and `lan` is absent altogether; both lookups end in undefined and so
  // in the same error.
  Object.assign(globalThis, { qor: { vault: {} } });
  await expect(ipcClient.vault.status()).rejects.toMatchObject({
    code: 'RESTART_REQUIRED',
    details: undefined,
  });
  await expect(ipcClient.lan.state()).rejects.toThrow(uiTexts.errors.RESTART_REQUIRED);
});

// A reason without a text falls back to the text of its code, and an unknown code to `INTERNAL`.
// Object literals inherit `constructor`, so a lookup that ignored ownership would find a function
// there instead of a text.
it.each([
  ['SHEET_EDIT', { reason: 'kind' }, uiTexts.errors.SHEET_EDIT],
  ['SHEET_EDIT', undefined, uiTexts.errors.SHEET_EDIT],
  ['SHEET_EDIT', { reason: 'constructor' }, uiTexts.errors.SHEET_EDIT],
  ['TEMPLATE_UNSUPPORTED', { reason: 'workbook' }, uiTexts.errors.workbookOnly],
  ['NEWER_THAN_THIS', undefined, uiTexts.errors.INTERNAL],
])('has a text for %s with %o', (code, details, text) => {
  expect(new AppError({ code: code as 'INTERNAL', details })).toMatchObject({ code, message: text });
});
