import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { open, rename } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { renameWithRetry, writeAtomically } from './atomic-write';

vi.mock('node:fs/promises', async (original) => {
  const actual = await original<typeof import('node:fs/promises')>();
  return { ...actual, open: vi.fn(actual.open), rename: vi.fn(actual.rename) };
});
vi.mock('node:timers/promises', () => ({ setTimeout: vi.fn(async () => {}) }));

let folder: string;
let destination: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-write-'));
  destination = join(folder, 'a.txt');
  writeFileSync(destination, 'the old content');
});
afterEach(() => rmSync(folder, { recursive: true }));

const failure = (code: string) => Object.assign(new Error(code), { code, syscall: 'rename' });

describe('writing a file', () => {
  it('replaces it whole and answers its size', async () => {
    expect(await writeAtomically(destination, [Buffer.from('new'), Buffer.alloc(0), Buffer.from('!')])).toBe(
      4,
    );
    expect(readFileSync(destination, 'utf8')).toBe('new!');
    expect(readdirSync(folder)).toEqual(['a.txt']);
  });

  it('leaves the old one when the content cannot be made', async () => {
    async function* broken() {
      yield Buffer.alloc(3_000_000);
      throw new Error('half-way');
    }
    await expect(writeAtomically(destination, broken())).rejects.toThrow('half-way');
    expect(readFileSync(destination, 'utf8')).toBe('the old content');
    expect(readdirSync(folder)).toEqual(['a.txt']);
  });

  it.skipIf(process.platform !== 'linux')('leaves the old one when the disk is full', async () => {
    // Linux has a device that is always full.
    symlinkSync('/dev/full', `${destination}.tmp`);
    await expect(writeAtomically(destination, [Buffer.from('new')])).rejects.toMatchObject({
      code: 'ENOSPC',
    });
    expect(readFileSync(destination, 'utf8')).toBe('the old content');
    expect(readdirSync(folder)).toEqual(['a.txt']);
  });
});

describe('renaming a file that is in use for a moment', () => {
  beforeEach(() => {
    vi.mocked(wait).mockClear();
    vi.mocked(rename).mockClear();
  });

  it.each([
    { name: 'waits a little longer each time', code: 'EBUSY', failures: 5, attempts: 6, waited: 750 },
    { name: 'gives up in the end', code: 'EPERM', failures: 9, attempts: 8, waited: 1_400 },
    { name: 'does not wait for what will not change', code: 'ENOENT', failures: 1, attempts: 1, waited: 0 },
  ])('$name', async ({ code, failures, attempts, waited }) => {
    for (let count = 0; count < failures; count++) vi.mocked(rename).mockRejectedValueOnce(failure(code));
    const result = renameWithRetry(destination, join(folder, 'b.txt'));
    if (attempts > failures) await result;
    else await expect(result).rejects.toMatchObject({ code });
    expect(rename).toHaveBeenCalledTimes(attempts);
    expect(vi.mocked(wait).mock.calls.reduce((sum, [delay]) => sum + (delay ?? 0), 0)).toBe(waited);
    vi.mocked(rename).mockReset();
  });
});

it('flushes the file before it gets its name, and the folder after', async () => {
  const actual = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises');
  const flushed: [path: unknown, content: string][] = [];
  const watched: typeof open = async (path, ...others) =>
    Object.assign(await actual.open(path, ...others), {
      sync: async () => void flushed.push([path, readFileSync(destination, 'utf8')]),
    });
  vi.mocked(open).mockImplementationOnce(watched).mockImplementationOnce(watched);
  vi.mocked(rename).mockReset();
  await writeAtomically(destination, [Buffer.from('new')]);
  expect(flushed).toEqual([
    [`${destination}.tmp`, 'the old content'],
    [folder, 'new'],
  ]);
});
