/*
 * Measures the work on files: storing and saving a large one, backing up a vault of many papers,
 * checking that backup, and deriving a password key. A plain copy with hashing comes first as the
 * yardstick for both time and memory. The order matters: the memory mark is taken right after the
 * plain copy, and the large files are discarded before the papers and the backup.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { RestoreService } from '../src/main/backup/restore-service';
import { openDataFolder } from '../src/main/backup/test-data-folder';
import { writeAtomically } from '../src/main/base/atomic-write';
import { type ByteSource, fileBytes } from '../src/main/base/byte-source';
import { insertRecord } from '../src/main/database/records';
import { MAX_FILE_BYTES } from '../src/main/files/file-store';
import { passwordKey, SCRYPT_DEFAULTS } from '../src/main/security/password-key';
import { formatRecoveryKey } from '../src/main/security/recovery-key';
import { median, timeOf } from './office/typical';

const RUNS = 5;
const PAPERS = 1_000;
const PAPER_BYTES = 50_000;

/**
 * Passes each piece on unchanged after hashing it. The digest itself is thrown away, because only
 * the cost of working it out counts. It is finished only if the consumer reads to the end.
 */
async function* hashed(source: ByteSource) {
  const digest = createHash('sha256');
  for await (const piece of source) {
    digest.update(piece);
    yield piece;
  }
  digest.digest();
}

/** The most that the process ever had. */
const memoryUsed = () => process.resourceUsage().maxRSS / 1024;

/** The middle one of several measurements, in milliseconds. */
async function medianTimeOf(work: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  // One run ends before the next begins, so they don't compete for the disk.
  for (let run = 0; run < RUNS; run++) times.push(await timeOf(work));
  return median(times);
}

export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'qor-bench-'));
  const data = await openDataFolder(join(folder, 'data'));
  const { fileStore, db, backups } = data;
  try {
    const source = join(folder, 'source');
    const copy = join(folder, 'copy');
    await writeFile(source, randomBytes(MAX_FILE_BYTES));
    const plainCopy = () => writeAtomically(copy, hashed(fileBytes(source)));
    report('100 MiB copied and hashed, to compare with', await medianTimeOf(plainCopy), 'ms');
    const stored: string[] = [];
    const store = () => fileStore.add(source, ({ id }) => stored.push(id));
    // The peak never falls, so this must be read after the plain copy and before the first
    // encrypted store. If the peak was 180 here and is 210 later, 30 is reported; if the later
    // work stays below the old peak, the result is 0.
    const memory = memoryUsed();
    report('100 MiB stored encrypted', await medianTimeOf(store), 'ms');
    report(
      '100 MiB saved from the vault',
      await medianTimeOf(() => fileStore.saveAs(stored[0]!, copy)),
      'ms',
    );
    report('Memory that both took beyond the plain copy', memoryUsed() - memory, 'MiB');
    // Each timed store added an id, five with RUNS at 5, and all of them go, not just the one that
    // was saved.
    await fileStore.discard(stored);

    await data.addWorkspace('W', 'a');
    // The attachments below need a task to belong to; the workspace just added has to supply it.
    const taskId = db.prepare<string>('SELECT id FROM tasks').pluck().get()!;
    for (let paper = 0; paper < PAPERS; paper++) {
      // Random content makes every paper different and leaves nothing to compress. Together they
      // come to 50,000,000 bytes, and the callback records each stored file as an attachment of
      // the task.
      await fileStore.addContent('a.pdf', randomBytes(PAPER_BYTES), (file) =>
        insertRecord(db, 'attachments', { ...file, taskId }, 0),
      );
    }
    const backup = join(folder, 'a.qorbackup');
    report('A vault with 1,000 papers backed up', await medianTimeOf(() => backups.writeTo(backup)), 'ms');
    const restore = new RestoreService({ paths: data.paths });
    const recoveryKey = formatRecoveryKey(data.vault.exportSecrets().recoveryKey);
    // Selecting stays outside the clock; the timed runs all verify this one selection.
    await restore.select(backup);
    report(
      'That backup unpacked and checked',
      await medianTimeOf(() => restore.verify({ recoveryKey })),
      'ms',
    );

    const derive = () => passwordKey('mật khẩu', randomBytes(32), SCRYPT_DEFAULTS);
    report('A password checked', await medianTimeOf(derive), 'ms');
  } finally {
    // The database lies inside the folder, so it is closed before the folder is removed, also
    // after a failure.
    data.close();
    await rm(folder, { recursive: true, force: true });
  }
}
