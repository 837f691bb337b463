/*
 * Checks the sealed file format from both sides: a stored sample must open, and damaged,
 * misordered or outdated variants must be refused with a DomainError. Small helpers write a backup
 * with a fixed recovery key and read it back through the header, the key and the body, in that
 * order. The tests share a temporary folder that is made anew before each of them and removed
 * afterwards.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DomainError } from '@qor/core/errors';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { allBytes } from '../base/byte-source';
import type { BackupEntry } from './backup-entries';
import { decodeBackup, encodeBackup } from './backup-file';
import { createBackupHeader, openBackupKey, readBackupHeader } from './backup-header';

const RECOVERY_KEY = Buffer.alloc(32, 2);
const KNOWN_BACKUP = join(import.meta.dirname, 'known-formats', 'vault.qorbackup');
const INVALID = {
  code: 'BACKUP_INVALID',
  message: 'The backup file is damaged or is not an QOR backup',
};

let folder: string;
let filePath: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-format-'));
  filePath = join(folder, 'a.qorbackup');
});
afterEach(() => rmSync(folder, { recursive: true }));

async function open(path = filePath): Promise<string[]> {
  const { header, headerBytes } = await readBackupHeader(path);
  const backupKey = await openBackupKey(header, { recoveryKey: RECOVERY_KEY });
  const names: string[] = [];
  await decodeBackup({
    filePath: path,
    headerBytes,
    backupKey,
    onManifest: () => {},
    onEntry: async ({ name, content }) => {
      // The content has to be drained here: the next description comes from the same reader, and
      // bytes left unread would be taken for it.
      await allBytes(content);
      names.push(name);
    },
  });
  return names;
}

async function write(entries: BackupEntry[]): Promise<void> {
  const metadata = { createdAt: 1, appVersion: '1', schemaVersion: 21 };
  const header = await createBackupHeader({ metadata, recoveryKey: RECOVERY_KEY });
  writeFileSync(filePath, await allBytes(encodeBackup({ ...header, entries })));
}

/**
 * The size can be given apart from the content, to make an entry that declares a wrong one. The
 * default counts characters, which equals the bytes for ASCII text.
 */
const entry = (name: string, content: string, size = content.length): BackupEntry => ({
  name,
  size,
  content: () => [Buffer.from(content)],
});

describe('a backup file', () => {
  it('is refused with any byte changed, cut off or added', async () => {
    const bytes = readFileSync(KNOWN_BACKUP);
    writeFileSync(filePath, bytes);
    // The unchanged copy must open first, or the refusals below would prove nothing.
    expect(await open()).toHaveLength(2);

    const damaged = [Buffer.concat([bytes, Buffer.of(0)])];
    // A file of n bytes gives 2n + 1 variants: one with a byte added, n cut short (the first of
    // them empty) and n with one bit flipped.
    for (let index = 0; index < bytes.length; index++) {
      damaged.push(bytes.subarray(0, index));
      // A copy, since subarray shares its memory with the sample and a flip in place would reach
      // the cut variants too.
      const changed = Buffer.from(bytes);
      changed[index]! ^= 1;
      damaged.push(changed);
    }
    // Side by side, for most of the time goes into waiting for the disk.
    const lanes = Array.from({ length: 50 }, async (_, lane) => {
      // Each lane writes to a file of its own, as the lanes overlap in time. Lane 3 takes the
      // variants 3, 53, 103 and so on.
      const path = join(folder, String(lane));
      for (let index = lane; index < damaged.length; index += 50) {
        writeFileSync(path, damaged[index]!);
        await expect(open(path)).rejects.toBeInstanceOf(DomainError);
      }
    });
    await Promise.all(lanes);
  });

  it.each([
    { name: 'of a later format', header: { formatVersion: 3 }, code: 'BACKUP_TOO_NEW' },
    { name: 'of one workspace in the first format', header: { kind: 'workspace' }, code: 'BACKUP_INVALID' },
    { name: 'without a slot for the recovery key', header: { slots: {} }, code: 'BACKUP_INVALID' },
  ])('is refused $name', async ({ header, code }) => {
    const bytes = readFileSync(KNOWN_BACKUP);
    // The length stands after 8 fixed bytes, and the header begins at byte 12.
    const length = bytes.readUInt32BE(8);
    const known = JSON.parse(bytes.subarray(12, 12 + length).toString());
    const changed = Buffer.from(JSON.stringify({ ...known, ...header }));
    const prefix = Buffer.from(bytes.subarray(0, 12));
    prefix.writeUInt32BE(changed.length, 8);
    // No body follows, because the header is read and judged without it.
    writeFileSync(filePath, Buffer.concat([prefix, changed]));
    await expect(readBackupHeader(filePath)).rejects.toMatchObject({ code });
  });

  it.each([
    { name: 'does not begin with the manifest', entries: [entry('database', 'x')] },
    { name: 'has no sound manifest', entries: [entry('manifest', '{}')] },
    { name: 'is empty', entries: [] },
  ])('is refused when it $name', async ({ entries }) => {
    // Sealed with the right key, so the refusal comes from the order or content of the entries and
    // not from decryption.
    await write(entries);
    await expect(open()).rejects.toMatchObject(INVALID);
  });

  it('is not written when a file changes meanwhile', async () => {
    await expect(write([entry('database', 'xyz', 2)])).rejects.toThrow(
      'Backup entry database changed while it was being read',
    );
  });
});
