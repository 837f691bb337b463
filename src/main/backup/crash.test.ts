/*
 * Kills a working backup process three times with SIGKILL and then checks what it left on disk.
 * The rounds share one data folder, so each later process starts from the state its predecessor
 * was killed in. The names printed by the process are gathered as promises: those backups must
 * exist at the end, and the database, the stored files and the backups found must all be whole.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { buildProgram } from '../../../tests/node-program';
import { checkIntegrity } from '../database/connection';
import { listStoredFiles } from '../files/stored-files';
import { formatRecoveryKey } from '../security/recovery-key';
import { RestoreService } from './restore-service';
import { openDataFolder } from './test-data-folder';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-backup-crash-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('loses no backup and no file when the process is killed in the middle of its work', async () => {
  mkdirSync(join(folder, 'program'));
  const program = await buildProgram(join(import.meta.dirname, 'crash-program.ts'), join(folder, 'program'));
  const root = join(folder, 'data');
  const answered: string[] = [];
  for (const delay of [0, 15, 60]) {
    const worker = spawn(process.execPath, [program, root], { stdio: ['ignore', 'pipe', 'inherit'] });
    const lines = createInterface({ input: worker.stdout });
    lines.on('line', (fileName) => answered.push(fileName));
    // The first name is printed once a backup is finished, so the delay counts from there and not
    // from the start of the process. The kill then lands in the checking of that backup or in a
    // later round.
    await once(lines, 'line');
    await wait(delay);
    worker.kill('SIGKILL');
    // Waits for both, so that names still in the pipe are counted and the old process is gone
    // before the next one opens the same folder.
    await Promise.all([once(lines, 'close'), once(worker, 'close')]);
  }

  const data = await openDataFolder(root);
  expect(checkIntegrity(data.db)).toBe(true);
  for (const { id } of listStoredFiles(data.db)) expect((await data.fileStore.read(id)).length).toBe(200_000);

  // With automatic backups off, the schedule only tidies up after the kills and adds no backup of
  // its own.
  data.settings.autoBackupEnabled = false;
  await data.backups.startSchedule();
  const backups = readdirSync(data.paths.manualBackups);
  // There may be more backups than names, as a kill can fall between finishing a backup and
  // printing its name.
  expect(backups).toEqual(expect.arrayContaining(answered));
  const restore = new RestoreService({ paths: data.paths });
  const recoveryKey = formatRecoveryKey(data.vault.exportSecrets().recoveryKey);
  for (const fileName of backups) {
    await restore.select(join(data.paths.manualBackups, fileName));
    expect(await restore.verify({ recoveryKey })).toMatchObject({ damagedAttachments: 0 });
  }
  data.close();
});
