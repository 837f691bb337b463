import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { formatRecoveryKey } from '../security/recovery-key';
import { RestoreService } from './restore-service';
import { openDataFolder } from './test-data-folder';

/** Run by crash.test.ts as a process of its own: adds a file, backs all up and unpacks it again, for ever. */
const data = await openDataFolder(process.argv[2]);
const restore = new RestoreService({ paths: data.paths });
const recoveryKey = formatRecoveryKey(data.vault.exportSecrets().recoveryKey);
const [newest] = await data.backups.list();
if (newest) data.clock.now = newest.createdAt;

for (;;) {
  // The names of backups tell the seconds apart.
  data.clock.now += 1_000;
  await data.addWorkspace('A', 'x'.repeat(200_000));
  const fileName = data.backups.suggestedFileName();
  await data.backups.create();
  writeSync(1, `${fileName}\n`);
  await restore.select(join(data.paths.manualBackups, fileName));
  await restore.verify({ recoveryKey });
}
