/*
 * Runs AppSession through its life on real files in a temporary folder: setup, locking, recovery,
 * restoring, damage and closing. Calling start() again on the same folder plays the next launch of
 * the program, and swapping `storage` plays a different computer. Most cases prepare a vault with
 * setUp, disturb it, and then read the task titles to learn which data is open. The folder, the
 * storage and the list of events are renewed before each test; sessions are collected in `open`
 * and closed before the folder is deleted.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { DEFAULT_SETTINGS } from '@qor/core/settings';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createPaths } from '../base/paths';
import { openDatabase, schemaVersion } from '../database/connection';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import { migrateTo } from '../database/test-database';
import type { HandlerParts } from '../ipc/handler-parts';
import { vaultHandlers } from '../ipc/handlers/vault';
import { ReminderScheduler } from '../modules/reminders/reminder-scheduler';
import { QUICK_SCRYPT, testStorage } from '../security/test-vault';
import { AppSession, type SessionHooks } from './session';

const PASSWORD = 'mật khẩu';
/**
 * The message is matched too, because the vault refuses a key it cannot unseal with the same code,
 * and that case leads to the recovery key instead.
 */
const TOO_NEW = { code: 'INVALID_STATE', message: 'This data needs a newer version of QOR' };

let root: string;
/**
 * start() reads this variable when it is called, so a test that assigns another storage changes
 * the next session and not the ones already running.
 */
let storage: ReturnType<typeof testStorage>;
/**
 * Tests assign a new array to forget earlier events. The hook in start() looks the variable up at
 * each event, so it writes to the new one.
 */
let emitted: string[];
const open: AppSession[] = [];
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'qor-session-'));
  storage = testStorage();
  emitted = [];
});
afterEach(async () => {
  // splice(0) empties the list while handing over its sessions, so the next test begins with none.
  // Closing a session twice does no harm: without services, close() returns at once.
  for (const session of open.splice(0)) await session.close();
  rmSync(root, { recursive: true });
});

/** The program starts on the data folder, as often as a test wants. */
async function start(hooks: SessionHooks = {}): Promise<AppSession> {
  const session = new AppSession({
    paths: createPaths(root),
    secureStorage: storage,
    appVersion: '0.1.0',
    scryptParams: QUICK_SCRYPT,
    hooks: {
      // Stands before the spread, so a test that passes its own `emit` replaces this one, while
      // other hooks are added beside it.
      emit(event) {
        // The first backup runs beside every test and reports whenever it likes.
        if (event !== 'backup:progress') emitted.push(event);
      },
      ...hooks,
    },
  });
  // Registered before it starts, so a session whose start is refused is still closed after the
  // test.
  open.push(session);
  await session.start();
  return session;
}

/**
 * Leaves an open vault with one task and a confirmed recovery key. The confirmation matters: when
 * the key cannot be unsealed, a confirmed vault asks for recovery, while an unconfirmed one is set
 * aside.
 */
async function setUp({ password }: { password?: string } = {}) {
  const session = await start();
  const { recoveryKey } = await session.create();
  await session.confirmRecoveryKey();
  if (password) await session.vault.setPassword(undefined, password);
  addTask(session, 'Nộp thuế');
  return { session, recoveryKey };
}

function addTask({ services }: AppSession, title: string): void {
  const [workspace] = services!.workspaces.list();
  services!.tasks.create({ workspaceId: workspace!.id, title });
}

/**
 * Throws when the session has no services. A test that reads titles right after start() therefore
 * also proves that the vault opened without a password.
 */
function titles({ services }: AppSession): string[] {
  const { items } = services!.tasks.list({ presence: 'counted', sort: 'created', limit: 10, offset: 0 });
  return items.map(({ title }) => title);
}
const stateOf = async (session: AppSession) => (await session.status()).state;
/**
 * The dot decides what is found: `vault` matches the live folder as well, `vault.` matches just
 * the folders put beside it.
 */
const aside = (prefix: string) => readdirSync(root).filter((name) => name.startsWith(prefix));

/** Changes the closed database as another version of the program would have left it. */
async function changeDatabase(session: AppSession, change: (db: ReturnType<typeof openDatabase>) => void) {
  // Closing comes first, since it also locks the keys that the next line unlocks again. The
  // database is then opened directly and not through a session, so no version check or migration
  // of the session gets in between.
  await session.close();
  await session.vault.unlock(PASSWORD);
  const db = openDatabase(session.paths.database, session.vault.databaseKey());
  change(db);
  db.close();
  session.vault.lockKeys();
}

describe('opening', () => {
  it('makes a vault once, and finds the work of yesterday in it', async () => {
    const first = await start();
    expect(await first.status()).toEqual({ state: 'uninitialized' });
    await first.create();
    expect(await first.status()).toEqual({
      state: 'unlocked',
      hasPassword: false,
      recoveryKeyConfirmed: false,
    });
    // Refused because the database file exists, before the vault is touched; the task added next
    // still goes into the first one.
    await expect(first.create()).rejects.toMatchObject({ code: 'INVALID_STATE' });
    addTask(first, 'Nộp thuế');
    await first.close();
    // Locked here means initialized but without services. It says nothing of a password: this
    // vault has none, and the next start opens it by itself.
    expect(await stateOf(first)).toBe('locked');
    expect(titles(await start())).toEqual(['Nộp thuế']);
  });

  it('waits for the password', async () => {
    await (await setUp({ password: PASSWORD })).session.close();
    const session = await start();
    expect(await stateOf(session)).toBe('locked');
    // A wrong password leaves the state at locked. An INVALID_STATE from the vault would have
    // switched the session to asking for the recovery key.
    await expect(session.unlock({ password: 'sai' })).rejects.toMatchObject({ code: 'WRONG_SECRET' });
    await session.unlock({ password: PASSWORD });
    expect(titles(session)).toEqual(['Nộp thuế']);
  });

  it('leaves no way past the password when it was killed while taking that off', async () => {
    const { session } = await setUp();
    const { keystore } = session.paths;
    // The keystore as it was without a password, kept to play the half-written file that taking
    // the password off would leave behind.
    const withoutPassword = readFileSync(keystore);
    await session.vault.setPassword(undefined, PASSWORD);
    await session.close();
    const whole = readFileSync(keystore);
    const unfinished = `${keystore}.tmp`;
    writeFileSync(unfinished, withoutPassword);

    // Beside a damaged keystore it is the only one that opens.
    writeFileSync(keystore, whole.subarray(0, 100));
    await expect(start()).rejects.toThrow();
    // With the keystore gone the start succeeds, but the unfinished file has to survive it: it may
    // be the last copy of the keys.
    rmSync(keystore);
    await start();
    expect(existsSync(unfinished)).toBe(true);

    // Once the whole keystore is back, the unfinished file is removed and the password still
    // counts.
    writeFileSync(keystore, whole);
    expect(await stateOf(await start())).toBe('locked');
    expect(existsSync(unfinished)).toBe(false);
  });

  it('copies an older database once before it changes it', async () => {
    const { session } = await setUp();
    await session.close();
    // Removed so that the migrations run on a new file and stop two versions short of the current
    // one.
    rmSync(session.paths.database);
    await changeDatabase(session, (db) => migrateTo(db, CURRENT_SCHEMA_VERSION - 2));
    await start();
    // The database is two versions behind, yet there is a single snapshot, named after the version
    // it started from. With a current version of 9 that would be `pre-migration-v7-` and a number.
    expect(readdirSync(session.paths.updateSnapshots)).toEqual([
      expect.stringMatching(new RegExp(`^pre-migration-v${CURRENT_SCHEMA_VERSION - 2}-\\d+\\.db$`)),
    ]);
  });

  it.each([undefined, PASSWORD])(
    'leaves the data of a newer version as it is (password: %s)',
    async (password) => {
      const { session } = await setUp({ password });
      const newer = CURRENT_SCHEMA_VERSION + 1;
      // Raises just the version number that SQLite keeps in the database file; the tables stay as
      // they are.
      await changeDatabase(session, (db) => db.pragma(`user_version = ${newer}`));
      if (password) {
        // With a password the start ends at locked before the database is looked at, so the
        // refusal comes from unlock(). Without one, start() itself rejects.
        const next = await start();
        await expect(next.unlock({ password })).rejects.toMatchObject(TOO_NEW);
        expect(await stateOf(next)).toBe('locked');
      } else {
        await expect(start()).rejects.toMatchObject(TOO_NEW);
      }
      // No second folder beside the vault: the refusal must not be taken for an unfinished setup,
      // which would move the vault away.
      expect(aside('vault')).toEqual(['vault']);
      await changeDatabase(session, (db) => expect(schemaVersion(db)).toBe(newer));
    },
  );

  it('opens all the same when the entry for the start with the system cannot be written', async () => {
    await (await setUp()).session.close();
    const logged: string[] = [];
    const session = await start({
      onSettings() {
        throw new Error('refused');
      },
      logError: (scope) => logged.push(scope),
    });
    // The error at the opening is caught and logged. The listener for later changes is not
    // wrapped, so the same error reaches whoever updates the settings.
    expect(logged).toEqual(['startup-entry']);
    expect(session.isUnlocked).toBe(true);
    expect(() => session.services!.settings.update({ theme: 'dark' })).toThrow('refused');
  });

  it('opens all the same when a due reminder does not fit on the disk and the drive of the backups is gone', async () => {
    const { session } = await setUp();
    await session.close();
    rmSync(session.paths.backups, { recursive: true });
    // The link leads to a folder that does not exist, as the path to an unplugged drive would.
    symlinkSync(join(root, 'drive', 'backups'), session.paths.backups, 'junction');
    // Fails the first check alone; later ones run the real method again.
    vi.spyOn(ReminderScheduler.prototype, 'check').mockImplementationOnce(() => {
      throw Object.assign(new Error('database or disk is full'), { code: 'SQLITE_FULL' });
    });
    const logged: string[] = [];
    const next = await start({ logError: (scope) => logged.push(scope) });
    expect(titles(next)).toEqual(['Nộp thuế']);
    // The error of the backup may arrive after start() has resolved, so the log is complete only
    // once this promise has settled.
    await next.scheduledBackup;
    expect(new Set(logged)).toEqual(new Set(['reminders', 'scheduled-backup']));
  });

  it('lets the setup begin anew when it could not be finished', async () => {
    const session = await start();
    // A folder stands where the database is to be.
    mkdirSync(`${session.paths.database}-wal`, { recursive: true });
    // The keystore is already written when the database fails to open. create() then moves the
    // whole folder aside, the obstacle included, which is why the second attempt succeeds.
    await expect(session.create()).rejects.toThrow();
    expect(await stateOf(session)).toBe('uninitialized');
    await session.create();
    expect(session.isUnlocked).toBe(true);
  });
});

describe('a vault whose database was lost', () => {
  // Each entry damages the files of a session that is already closed, and may answer a promise,
  // which the test awaits.
  const damages: Record<string, (session: AppSession) => unknown> = {
    missing: ({ paths }) => {
      rmSync(paths.database);
      // A new database would throw it away.
      writeFileSync(`${paths.database}-wal`, 'x');
    },
    empty: ({ paths }) => truncateSync(paths.database),
    unreadable: ({ paths }) => writeFileSync(paths.database, Buffer.alloc(8_192)),
    'without a schema': (session) => {
      rmSync(session.paths.database);
      // The change does nothing on purpose: opening the file with the right key is enough to leave
      // a database that can be read but has no tables.
      return changeDatabase(session, () => {});
    },
  };
  const DAMAGED = { code: 'FILE_CORRUPTED' };

  // Four kinds of damage, each without and with a password, make eight cases.
  it.each(
    Object.keys(damages).flatMap((damage) => [undefined, PASSWORD].map((password) => ({ damage, password }))),
  )('stays as it is and gives way to a backup ($damage, password: $password)', async (given) => {
    const { session, recoveryKey } = await setUp();
    // The order is fixed: select names the file, verify checks it with the recovery key and stages
    // it, and applyRestore takes what was staged. The backup lies outside the vault folder, so it
    // is still found after that folder is renamed.
    const restore = async (into: AppSession) => {
      const [backup] = readdirSync(session.paths.manualBackups);
      await into.restore.select(join(session.paths.manualBackups, backup!));
      await into.restore.verify({ recoveryKey });
      await into.applyRestore();
    };
    await session.services!.backup.create();
    // The vault is restored once before it is damaged, so these cases run on a vault that itself
    // came from a backup.
    await restore(session);
    // Set after the restore and not in setUp, because a restored vault has no password.
    if (given.password) await session.vault.setPassword(undefined, given.password);
    await session.close();
    await damages[given.damage]!(session);
    // Lists the names and full contents of the files directly in both folders. A subfolder counts
    // as `false`, so what lies inside it is not compared.
    const content = () =>
      [session.paths.vault, session.paths.automaticBackups].map((folder) =>
        readdirSync(folder, { withFileTypes: true }).map(
          (entry) =>
            entry.isFile() && [entry.name, readFileSync(join(folder, entry.name)).toString('base64')],
        ),
      );
    const before = content();

    if (given.password) {
      await expect((await start()).unlock({ password: given.password })).rejects.toMatchObject(DAMAGED);
    } else await expect(start()).rejects.toMatchObject(DAMAGED);
    // The refused opening may not have written anything, neither a new database nor an automatic
    // backup of the damaged state.
    expect(content()).toEqual(before);

    // Until the damaged folder is moved away, the start keeps being refused. After that the
    // session is uninitialized and takes the backup without a create() first.
    renameSync(session.paths.vault, join(root, 'hỏng'));
    const next = await start();
    expect(await next.status()).toEqual({ state: 'uninitialized' });
    await restore(next);
    expect(titles(next)).toEqual(['Nộp thuế']);
  });
});

describe('the lock of the screen', () => {
  it('keeps the vault open and its events to itself', async () => {
    const { session } = await setUp({ password: PASSWORD });
    await session.lock();
    expect([await stateOf(session), session.isScreenLocked]).toEqual(['locked', true]);
    // Cleared after the lock, which emits `vault:changed` itself.
    emitted = [];
    session.services!.focus.start();
    expect(emitted).toEqual([]);
    // With the services still open, unlock() just verifies the password. A wrong one throws before
    // the lock is lifted.
    await expect(session.unlock({ password: 'sai' })).rejects.toMatchObject({ code: 'WRONG_SECRET' });
    expect(session.isUnlocked).toBe(false);
    await session.unlock({ password: PASSWORD });
    session.services!.focus.pause();
    expect(emitted).toEqual(['vault:changed', 'focus:changed']);
  });

  it('is not yet the lock of a window that was closed, and comes on top of it', async () => {
    const { session } = await setUp({ password: PASSWORD });
    await session.lockWindow();
    expect([await stateOf(session), session.isScreenLocked]).toEqual(['locked', false]);
    await session.lock();
    // Closing the window on top of a locked screen must not weaken the lock, so it stays a screen
    // lock.
    await session.lockWindow();
    expect([await stateOf(session), session.isScreenLocked]).toEqual(['locked', true]);
    // One password lifts the lock, whichever of the two kinds it was.
    await session.unlock({ password: PASSWORD });
    expect([session.isUnlocked, session.isScreenLocked]).toEqual([true, false]);
  });

  it('does nothing without a password', async () => {
    const { session } = await setUp();
    emitted = [];
    // Without a password nothing could lift the lock again, so the call returns before it changes
    // or emits anything.
    await session.lock();
    expect([session.isUnlocked, emitted]).toEqual([true, []]);
  });
});

describe('a computer that has lost its key', () => {
  it.each([undefined, PASSWORD])('asks for the recovery key (password: %s)', async (password) => {
    const { session, recoveryKey } = await setUp({ password });
    await session.close();
    storage = testStorage('another computer');
    const next = await start();
    // With a password the loss shows at the unlock, and that failed attempt is what moves the
    // state to recovery_required. Without one, start() has already found out.
    if (password) await expect(next.unlock({ password })).rejects.toMatchObject({ code: 'INVALID_STATE' });
    expect(await stateOf(next)).toBe('recovery_required');
    await next.recover({ recoveryKey });
    expect(titles(next)).toEqual(['Nộp thuế']);
    await next.close();
    // Recovery sealed the keys for this computer, so the next start opens by itself. That holds
    // for both cases: recover() was given no new password and the old one is gone.
    expect((await start()).isUnlocked).toBe(true);
  });

  it('begins anew with a vault whose recovery key nobody has', async () => {
    const session = await start();
    // Unlike setUp, the recovery key is not confirmed here, and that alone makes the next start
    // move the vault aside instead of asking for the key.
    await session.create();
    await session.close();
    storage = testStorage('another computer');
    expect(await stateOf(await start())).toBe('uninitialized');
    expect(aside('vault')).toEqual([expect.stringMatching(/^vault\.unfinished-\d+$/)]);
  });

  it('goes no further before the new key is on the disk', async () => {
    const { session, recoveryKey } = await setUp();
    // The running session holds this same object, so the change takes effect without a new start.
    storage.whenDurable = async () => false;
    await expect(session.confirmRecoveryKey()).rejects.toMatchObject({ code: 'KEY_NOT_SAVED' });
    await expect(session.recover({ recoveryKey })).rejects.toMatchObject({ code: 'KEY_NOT_SAVED' });
  });
});

describe('restoring a backup', () => {
  // The backup is written between two tasks: it holds one title and the vault holds two. The
  // number of titles thus tells which of them is open after a restore.
  async function prepare(password?: string) {
    const { session, recoveryKey } = await setUp({ password });
    const file = join(root, 'a.qorbackup');
    await session.services!.backup.writeTo(file);
    addTask(session, 'Sau bản sao lưu');
    await session.restore.select(file);
    await session.restore.verify({ recoveryKey });
    emitted = [];
    return session;
  }

  it('puts it in the place of the vault, which is kept', async () => {
    const session = await prepare(PASSWORD);
    expect(await session.applyRestore()).toEqual({ previousDataKept: true });
    expect(titles(session)).toEqual(['Nộp thuế']);
    // The password belonged to the replaced keystore. The restored keys are sealed for this
    // computer without one.
    expect(await session.status()).toMatchObject({ state: 'unlocked', hasPassword: false });
    expect(aside('vault.')).toEqual([expect.stringMatching(/^vault\.previous-\d+$/)]);
    expect(emitted).toEqual(['vault:changed']);
  });

  it.each([
    [undefined, 'unlocked'],
    [PASSWORD, 'locked'],
  ])('goes back to the vault when the restored one does not open (password: %s)', async (password, state) => {
    const session = await prepare(password);
    // The restored keys are sealed with the key of another storage, so sealing succeeds and the
    // unlock after the swap fails. This reaches the way back at the point where the folders have
    // already changed places.
    storage.protect = testStorage('nobody').protect;
    await expect(session.applyRestore()).rejects.toMatchObject({ code: 'INVALID_STATE' });
    // The way back opens a vault without a password at once, while one with a password ends up
    // locked.
    expect(await stateOf(session)).toBe(state);
    if (password) await session.unlock({ password });
    expect(titles(session)).toHaveLength(2);
    expect(aside('vault.')).toEqual([expect.stringMatching(/^vault\.failed-\d+$/)]);
    // Just the first event is compared, because the unlock above adds another in the case with a
    // password.
    expect(emitted[0]).toBe('vault:changed');
  });

  it('waits for a change of the password, whose keystore would else land in the restored folder', async () => {
    const session = await prepare();
    const { setPassword } = vaultHandlers({ session } as unknown as HandlerParts);
    const change = session.vault.setPassword.bind(session.vault);
    // The delay keeps the change of the password unfinished while the restore is asked for.
    // Without the shared queue, the restore could swap the folders before the old keystore is
    // written.
    session.vault.setPassword = (...passwords) => wait(300).then(() => change(...passwords));
    await Promise.all([setPassword({ newPassword: PASSWORD }), session.applyRestore()]);
    await session.close();
    // Opening without a password and showing one title proves that the restored keystore was not
    // overwritten.
    expect(titles(await start())).toEqual(['Nộp thuế']);
  });

  it('is rolled back to the end on a full disk', async () => {
    const session = await prepare();
    const fail = () => {
      throw Object.assign(new Error('No space left'), { code: 'ENOSPC' });
    };
    storage.protect = fail;
    session.services!.db.pragma = fail;
    await expect(session.applyRestore()).rejects.toMatchObject({ code: 'ENOSPC' });
    expect(titles(session)).toHaveLength(2);
    expect(readdirSync(session.paths.temp).filter((name) => name.startsWith('restore-'))).toEqual([]);
  });

  it('is undone by the next start when the computer went off between the two folders', async () => {
    const { session } = await setUp();
    await session.close();
    // Plays two interrupted swaps: an older leftover, 100, and the real vault, renamed to 200. The
    // higher number goes back into place, and the other is kept as `vault.previous-100`.
    mkdirSync(join(root, 'vault.replaced-100'));
    renameSync(session.paths.vault, join(root, 'vault.replaced-200'));
    expect(titles(await start())).toEqual(['Nộp thuế']);
    expect(aside('vault')).toEqual(['vault', 'vault.previous-100']);
  });
});

describe('closing', () => {
  it('ends what is running first, and leaves one whole database', async () => {
    const { session } = await setUp();
    // Not awaited, so that close() meets a backup in progress and has to wait for it.
    const running = session.services!.backup.create();
    await session.close();
    await expect(running).resolves.toMatchObject({ fileCount: 0 });
    // The list is exact, so it also proves that no `-wal` or `-shm` file of SQLite is left beside
    // the database.
    expect(readdirSync(session.paths.vault).sort()).toEqual(['files', 'keystore.json', 'qor.db']);
  });

  it('waits for nobody when the user logs off', async () => {
    const { session } = await setUp();
    // The backup may fail when the database is closed under it; either outcome is accepted here.
    const running = session.services!.backup.create().catch(() => {});
    // Runs without a promise, so the services are gone by the next line.
    session.closeNow();
    expect(session.services).toBeNull();
    // A backup that had begun still reads the database, and takes its log away at the end.
    await running;
    expect(existsSync(`${session.paths.database}-wal`)).toBe(false);
    expect(titles(await start())).toEqual(['Nộp thuế']);
  });
});

it('tells how the program is to start with the system, at the opening and after every change', async () => {
  const { session } = await setUp();
  await session.close();
  const heard: unknown[] = [];
  const next = await start({
    onSettings: ({ startMinimized }, { isUserChange }) => heard.push([startMinimized, isUserChange]),
  });
  next.services!.settings.update({ startMinimized: true });
  // The opening reports the stored value with isUserChange false, and the update reports the new
  // one with true. The second entry is missing if the listener is not registered after the first
  // report.
  expect(heard).toEqual([
    [DEFAULT_SETTINGS.startMinimized, false],
    [true, true],
  ]);
});
