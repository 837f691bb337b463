/*
 * Checks which of two folders resolveDataRoot picks and when it moves one to the other. Neither
 * folder exists when a test begins, and each step builds on the disk state left by the one before,
 * so the order of the lines matters.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { resolveDataRoot } from './user-data';

let folder: string;
let folders: { local: string; roaming: string };
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'root-'));
  folders = { local: join(folder, 'local'), roaming: join(folder, 'roaming') };
});
afterEach(() => rmSync(folder, { recursive: true }));

function makeVault(root: string): void {
  mkdirSync(join(root, 'data', 'vault'), { recursive: true });
  // The content does not matter: a folder counts as holding a vault once this file exists.
  writeFileSync(join(root, 'data', 'vault', 'keystore.json'), '{}');
}

it('moves the data of an earlier version once, as a whole', () => {
  makeVault(folders.roaming);
  writeFileSync(join(folders.roaming, 'key'), '');
  expect(resolveDataRoot(folders)).toBe(folders.local);
  expect([existsSync(join(folders.local, 'key')), existsSync(folders.roaming)]).toEqual([true, false]);
  expect(resolveDataRoot(folders)).toBe(folders.local);
});

it('never merges two folders and stays where the data cannot be moved', () => {
  expect(resolveDataRoot(folders)).toBe(folders.local);
  makeVault(folders.roaming);
  const refuse = () => {
    throw new Error('EPERM');
  };
  expect(resolveDataRoot(folders, refuse)).toBe(folders.roaming);
  // Even an empty local folder rules out the move, although the real rename is used here.
  mkdirSync(folders.local);
  expect(resolveDataRoot(folders)).toBe(folders.roaming);
  // With a vault in both folders the local one wins.
  makeVault(folders.local);
  expect(resolveDataRoot(folders)).toBe(folders.local);
});
