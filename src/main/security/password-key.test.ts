/*
 * Checks that a password slot opens under the same password and purpose only, records the cost it
 * was made with, and refuses a cost outside the limits.
 */
import { describe, expect, it } from 'vitest';
import { createPasswordSlot, openPasswordSlot, SCRYPT_DEFAULTS } from './password-key';
import { QUICK_SCRYPT } from './test-vault';

const SECRET = Buffer.from('secret');

describe('a secret under a password', () => {
  it('opens however the keyboard composes the letters, and with no other password or purpose', async () => {
    // Sealed with composed letters and opened with separate marks: both normalise to the same
    // bytes, while leaving the marks out gives another key.
    const slot = await createPasswordSlot('mật khẩu'.normalize('NFC'), SECRET, 'a', QUICK_SCRYPT);
    expect(await openPasswordSlot(slot, 'mật khẩu'.normalize('NFD'), 'a')).toEqual(SECRET);
    await expect(openPasswordSlot(slot, 'mat khau', 'a')).rejects.toThrow();
    await expect(openPasswordSlot(slot, 'mật khẩu', 'b')).rejects.toThrow();
  });

  it('is derived at the full cost unless told otherwise', async () => {
    expect(await createPasswordSlot('x', SECRET, 'a')).toMatchObject(SCRYPT_DEFAULTS);
  });

  // In turn: above the maximum of 2 ** 20, not an integer, above 8, and below 1.
  it.each([{ N: 2 ** 21 }, { N: 0.5 }, { r: 9 }, { p: 0 }])('is refused with the cost %o', async (params) => {
    const slot = { ...(await createPasswordSlot('x', SECRET, 'a', QUICK_SCRYPT)), ...params };
    await expect(openPasswordSlot(slot, 'x', 'a')).rejects.toThrow('Unsupported key derivation parameters');
  });
});
