/*
 * Checks `createSecretProtection` over key files in a fresh temporary folder and over stores in
 * memory. Calling it again with the same path stands for a later start of the program, since only
 * the file carries the key over. The list of stores is asked for anew at each use, so one test
 * changes it in between.
 */
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { osSecureStorage } from '../../app/secure-storage';
import { fileKeyStore, type KeyStore } from './key-stores';
import { createSecretProtection } from './secret-protection';

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'secrets-'));
  path = join(folder, 'config', 'device-key');
});
afterEach(() => rmSync(folder, { recursive: true }));

function memoryStore(): KeyStore {
  let kept: string | null = null;
  return {
    read: () => kept,
    write: (key) => {
      kept = key;
    },
  };
}

it('keeps its key in a file that nobody else reads, and opens what it sealed at an earlier start', async () => {
  const storage = osSecureStorage(createSecretProtection(() => [fileKeyStore(path)]));
  const secret = Uint8Array.from([0, 255, 10, 128]);
  expect(storage.isAvailable()).toBe(true);
  expect(await storage.whenDurable()).toBe(true);
  const box = storage.protect(secret);
  if (process.platform !== 'win32') {
    expect(statSync(path).mode & 0o777).toBe(0o600);
    expect(statSync(join(folder, 'config')).mode & 0o777).toBe(0o700);
  }

  const later = osSecureStorage(createSecretProtection(() => [fileKeyStore(path)]));
  expect(Buffer.from(later.unprotect(box))).toEqual(Buffer.from(secret));
  const damaged = Uint8Array.from(box);
  // One flipped bit must fail the whole box instead of giving altered bytes.
  damaged[20]! ^= 1;
  expect(() => later.unprotect(damaged)).toThrow();
});

it('opens secrets of the file after a key store appeared, and seals new ones with that', () => {
  const stores = [fileKeyStore(path)];
  const secrets = createSecretProtection(() => stores);
  const old = secrets.protect('cũ');
  // The first store seals, so the one in memory takes over with a key of its own, while the file
  // stays second for `old`.
  stores.unshift(memoryStore());
  const young = secrets.protect('mới');
  expect([secrets.unprotect(old), secrets.unprotect(young)]).toEqual(['cũ', 'mới']);
  stores.pop();
  expect(() => secrets.unprotect(old)).toThrow('No key of this computer');
});

it('never replaces a key that cannot be read just now, but one that is damaged', () => {
  const locked: KeyStore = {
    read: () => {
      throw new Error('The key store is locked');
    },
    write: () => {
      throw new Error('written');
    },
  };
  // `protect` must fail in `read`: the error `written` would mean that a new key was about to
  // replace the locked one. The file behind it must not step in either.
  const secrets = createSecretProtection(() => [locked, fileKeyStore(path)]);
  expect([secrets.isAvailable(), secrets.isKeySaved()]).toEqual([false, false]);
  expect(() => secrets.protect('x')).toThrow('locked');
  expect(createSecretProtection(() => []).isAvailable()).toBe(false);

  const own = createSecretProtection(() => [fileKeyStore(path)]);
  own.protect('x');
  // Ten bytes are too few for a key of 32, so `protect` makes a new one.
  writeFileSync(path, readFileSync(path).subarray(0, 10));
  expect(own.unprotect(own.protect('y'))).toBe('y');
});
