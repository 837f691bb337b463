/*
 * Runs the logger on real files in a temporary folder that each test gets anew, with stderr
 * silenced. Covered are the shape of an entry, the change to a new file by size, and a log folder
 * that cannot be made.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createLogger } from './logger';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'log-'));
  vi.spyOn(process.stderr, 'write').mockReturnValue(true);
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

it('writes when, where and what happened, whatever was thrown', () => {
  const logs = join(folder, 'new', 'logs');
  const logger = createLogger(logs);
  logger.error('tasks.create', new DomainError(ErrorCode.NOT_FOUND, 'Task not found'));
  for (const thrown of ['text', null, Object.create(null)]) logger.error('lan', thrown);
  // Splits before each line that starts with a year. The lookahead keeps the time in its entry,
  // and indented stack lines stay with theirs.
  const [first, ...rest] = readFileSync(join(logs, 'main.log'), 'utf8').split(/^(?=\d{4}-)/m);
  expect(first).toMatch(/^\S+Z \[tasks\.create\] NOT_FOUND DomainError: Task not found\n {4}at /);
  // The ISO time has 24 characters and a space follows, hence 25. The two spaces after the scope
  // surround an empty code.
  expect(rest.map((entry) => entry.slice(25))).toEqual([
    '[lan]  text\n',
    '[lan]  null\n',
    '[lan]  unknown error\n',
  ]);
});

it('begins a new file once the old one is larger than a mebibyte, and keeps one older', () => {
  const logger = createLogger(folder);
  const file = join(folder, 'main.log');
  // Exactly the limit is not larger than it, so 'a' is still appended here. That takes the file
  // over the limit, and 'b' moves it away first.
  writeFileSync(file, 'x'.repeat(1024 * 1024));
  logger.error('startup', 'a');
  expect(existsSync(`${file}.1`)).toBe(false);
  logger.error('startup', 'b');
  expect(statSync(`${file}.1`).size).toBeGreaterThan(1024 * 1024);
  expect(readFileSync(file, 'utf8')).toMatch(/ b\n$/);
});

it('goes on where nothing can be written', () => {
  // A file where the folder should be makes creating the folder fail.
  writeFileSync(join(folder, 'file'), '');
  createLogger(join(folder, 'file')).error('startup', 'x');
  expect(process.stderr.write).toHaveBeenCalledOnce();
  // An 'error' event without a listener throws, so this passes only because createLogger has added
  // one.
  expect(() => process.stderr.emit('error', new Error('EPIPE'))).not.toThrow();
});
