import { join } from 'node:path';
import { APP_ID } from '../../src/main/app/build';
import { osSecureStorage } from '../../src/main/app/secure-storage';
import { AppSession } from '../../src/main/app/session';
import { openVaultDatabase } from '../../src/main/app/session-database';
import { createPaths } from '../../src/main/base/paths';
import { createDesktop } from '../../src/main/platform/desktop/create-desktop';
import { addYearOfPapers } from '../year-of-papers';
import { makeYearOfWork, type YearOptions } from '../year-of-work';

/** Makes a vault without a password in a user data folder. Whoever asks closes its session and its desktop. */
export async function openNewVault(userData: string) {
  const paths = createPaths(join(userData, 'data'));
  const desktop = await createDesktop({
    name: 'QOR',
    appId: APP_ID,
    windowProcess: () => null,
    tempFolder: paths.temp,
  });
  const session = new AppSession({
    paths,
    secureStorage: osSecureStorage(desktop.secrets),
    appVersion: 'bench',
  });
  await session.start();
  await session.create();
  await session.confirmRecoveryKey();
  return { paths, desktop, session };
}

/** Makes a vault and puts a year of work and papers into it. */
export async function fillVault(userData: string, options?: YearOptions): Promise<void> {
  const { paths, desktop, session } = await openNewVault(userData);
  await session.close();
  // The services of an open session would write their own state over that of the year.
  await session.vault.unlock();
  const db = await openVaultDatabase(paths, session.vault, Date.now);
  addYearOfPapers(db, makeYearOfWork(db, options));
  db.close();
  session.vault.lockKeys();
  desktop.system.close();
}
