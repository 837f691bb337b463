import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { formatRecoveryKey } from './recovery-key';
import { testStorage, testVault } from './test-vault';

let folder: string;
let keystorePath: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-vault-'));
  keystorePath = join(folder, 'keystore.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * Reads the file anew on each call, so a result taken earlier stays a snapshot to compare with.
 */
const keystore = () => JSON.parse(readFileSync(keystorePath, 'utf8'));
const failsWith = (code: string, message: string) => expect.objectContaining({ code, message });
const WRONG_SECRET = failsWith('WRONG_SECRET', 'The password or recovery key is incorrect');

describe('a new vault', () => {
  it('is locked until it is unlocked, and is never made over another one', async () => {
    const vault = testVault(keystorePath);
    expect(vault.isInitialized).toBe(false);
    await vault.create();
    expect([vault.isInitialized, vault.isUnlocked]).toEqual([true, false]);
    expect(() => vault.databaseKey()).toThrow(failsWith('LOCKED', 'The vault is locked'));

    // Without a password the device slot holds the secrets directly, so the given text is never
    // looked at.
    await vault.unlock('any text');
    const key = vault.databaseKey();
    const before = keystore();
    await expect(testVault(keystorePath).create()).rejects.toEqual(
      failsWith('INVALID_STATE', 'The vault already exists'),
    );
    expect(keystore()).toEqual(before);

    const reopened = testVault(keystorePath);
    await reopened.unlock();
    expect(reopened.databaseKey()).toEqual(key);
    // Both keys come from the same vault key and differ only by the info text of the derivation.
    expect(reopened.fileKey()).not.toEqual(key);
  });

  it('is not made where the operating system cannot protect it', async () => {
    const secureStorage = { ...testStorage(), isAvailable: () => false };
    const vault = testVault(keystorePath, { secureStorage });
    await expect(vault.create()).rejects.toEqual(
      failsWith('INVALID_STATE', 'OS secure storage is not available'),
    );
    expect(existsSync(keystorePath)).toBe(false);
  });

  it('changes nothing but the flag when the recovery key is confirmed', async () => {
    const vault = testVault(keystorePath);
    await vault.create();
    const before = keystore();
    await vault.confirmRecoveryKey();
    expect(keystore()).toEqual({ ...before, recoveryKeyConfirmed: true });
    // The comparison above ignores the order of properties; this one also holds the file to the
    // same order.
    expect(Object.keys(keystore())).toEqual(Object.keys(before));
  });
});

describe('a vault with a password', () => {
  it('keeps its keys, its id and its recovery key when the password comes and goes', async () => {
    const vault = testVault(keystorePath);
    await vault.create();
    await vault.unlock();
    const secrets = vault.exportSecrets();
    const shown = await vault.revealRecoveryKey();
    const vaultId = await vault.vaultId();

    await vault.setPassword(undefined, 'mật khẩu');
    expect(await vault.hasPassword()).toBe(true);
    // The storage opens the slot here, but the missing password counts as an empty one and fails.
    await expect(testVault(keystorePath).unlock()).rejects.toEqual(WRONG_SECRET);
    await expect(vault.removePassword('sai')).rejects.toEqual(WRONG_SECRET);
    expect(await vault.revealRecoveryKey('mật khẩu')).toBe(shown);

    await vault.removePassword('mật khẩu');
    const reopened = testVault(keystorePath);
    await reopened.unlock();
    expect(reopened.exportSecrets()).toEqual(secrets);
    expect([await vault.vaultId(), await vault.isRecoveryKeyConfirmed()]).toEqual([vaultId, false]);
  });

  it('makes guessing slower and slower, also for attempts that are made together', async () => {
    // A clock moved by hand lets the test pass through the delays without waiting.
    let now = 1_000_000;
    const vault = testVault(keystorePath, { now: () => now });
    await vault.create();
    await vault.setPassword(undefined, 'đúng');
    const tooMany = (retryAfterMs: number) =>
      expect.objectContaining({ code: 'TOO_MANY_ATTEMPTS', details: { retryAfterMs } });

    // All seven start before one is answered, but the vault takes them in turn. Five are checked
    // and counted; the last two meet the limit before their password is tried.
    const guesses = Array.from({ length: 7 }, () => vault.verifyPassword('sai').catch((error) => error));
    const answers = await Promise.all(guesses);
    expect(answers).toEqual([...Array(5).fill(WRONG_SECRET), tooMany(1_000), tooMany(1_000)]);
    await expect(vault.unlock('đúng')).rejects.toEqual(tooMany(1_000));

    // One millisecond early even the right password is refused, and that refusal must not lengthen
    // the wait. On time a wrong guess is checked again and sets the next delay: after 1,000 comes
    // 2,000, and from 60,000 on it stays the same.
    for (const delay of [1_000, 2_000, 4_000, 8_000, 16_000, 32_000, 60_000, 60_000]) {
      now += delay - 1;
      await expect(vault.unlock('đúng')).rejects.toEqual(tooMany(1));
      now += 1;
      await expect(vault.unlock('sai')).rejects.toEqual(WRONG_SECRET);
    }
    now += 60_000;
    await vault.unlock('đúng');
    // The success before this cleared the count, so a single failure must not delay the next
    // attempt.
    await expect(vault.unlock('sai')).rejects.toEqual(WRONG_SECRET);
    await vault.unlock('đúng');

    for (let attempt = 0; attempt < 5; attempt++) await expect(vault.unlock('sai')).rejects.toThrow();
    // The five failures started a new delay. A clock set back by a day must not stretch it and
    // keep the right password out.
    now -= 24 * 3_600_000;
    await vault.unlock('đúng');
  });
});

describe('a vault on another computer', () => {
  it('opens with the recovery key only, and is then protected there', async () => {
    const vault = testVault(keystorePath);
    await vault.create();
    await vault.unlock();
    const { recoveryKey } = vault.exportSecrets();

    const secureStorage = testStorage('somebody else');
    const moved = testVault(keystorePath, { secureStorage });
    await expect(moved.unlock()).rejects.toEqual(
      failsWith('INVALID_STATE', 'The recovery key is required on this device'),
    );
    // A well-formed key with a matching checksum, so it passes the parser and fails only at the
    // recovery slot.
    const otherKey = formatRecoveryKey(Buffer.alloc(32, 1));
    await expect(moved.recover(otherKey)).rejects.toEqual(WRONG_SECRET);

    await moved.recover(formatRecoveryKey(recoveryKey), 'mới');
    // Recovery seals the same vault key again, so existing data still opens with the derived keys.
    expect(moved.databaseKey()).toEqual(vault.databaseKey());
    expect(await moved.isRecoveryKeyConfirmed()).toBe(true);
    await testVault(keystorePath, { secureStorage }).unlock('mới');
  });
});

it('refuses a keystore of a later version', async () => {
  const vault = testVault(keystorePath);
  await vault.create();
  // The vault reads the file on every unlock, so the same object notices the changed version.
  writeFileSync(keystorePath, JSON.stringify({ ...keystore(), version: 2 }));
  await expect(vault.unlock()).rejects.toEqual(
    failsWith('INVALID_STATE', 'This vault needs a newer version of QOR'),
  );
});
