/*
 * Runs takeInstance against a folder that is already locked, once by this same process and once by
 * a spawned one. The outcome hangs on the notice file: a holder that reads it sends the later copy
 * away, and one that dies leaves it lying, so the later copy gets the lock.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { takeInstance } from './instance-lock';

/**
 * The interval keeps the child alive, and its reference to the lock keeps the database from being
 * collected.
 */
const HOLD = `const lock = new (require('better-sqlite3-multiple-ciphers'))(process.argv[1]);
  lock.pragma('locking_mode = EXCLUSIVE');
  lock.exec('BEGIN EXCLUSIVE');
  console.log('held');
  setInterval(() => lock.open, 1000);`;

function makeFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'qor-instance-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }));
  return folder;
}

it('a second start tells the running copy of itself and leaves', async () => {
  const folder = makeFolder();
  const first = await takeInstance(folder, []);
  const listener = vi.fn(() => true);
  first!.onSecondStart(listener);
  expect(await takeInstance(folder, ['--hidden'])).toBeNull();
  expect(listener.mock.calls).toEqual([[['--hidden']]]);
});

it('a second start waits for a copy that is ending, and takes its place', async () => {
  const folder = makeFolder();
  const ending = spawn(process.execPath, ['-e', HOLD, join(folder, 'instance.lock')]);
  onTestFinished(() => void ending.kill('SIGKILL'));
  await once(ending.stdout, 'data');
  const second = takeInstance(folder, []);
  // The notice is written only after a failed try for the lock, so killing the child earlier could
  // skip the wait.
  await expect.poll(() => readdirSync(folder)).toContainEqual(expect.stringMatching(/^second-start-/));
  ending.kill('SIGKILL');
  expect(await second).not.toBeNull();
});
