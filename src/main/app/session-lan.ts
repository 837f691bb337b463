/*
 * Puts together the service that connects this computer with others in the local network, out of
 * the parts of an open session. It loads the device's identity, builds the sync store on it and
 * hands the service its ways to import, name, report and ask for the lock state. The focus timer
 * is joined separately by shareFocus, which needs the finished service and translates the personal
 * workspace in both directions.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { BackupService } from '../backup/backup-service';
import { RestoreService } from '../backup/restore-service';
import { importWorkspace } from '../backup/workspace-import';
import { NODE_LENGTH } from '../base/hlc';
import type { AppStateStore } from '../database/app-state-store';
import { requireRecord } from '../database/records';
import type { FileStore } from '../files/file-store';
import { FileSync } from '../lan/file-sync';
import { LanStore } from '../lan/identity';
import { LanService } from '../lan/lan-service';
import type { FocusSnapshot } from '../modules/focus/focus-message';
import type { FocusService } from '../modules/focus/focus-service';
import { readTimer } from '../modules/focus/session-timer';
import { SyncStore } from '../sync/sync-store';
import { PERSONAL } from '../sync/sync-tables';
import type { ServiceParts } from './session-services';

interface LanNeeds extends ServiceParts {
  stateStore: AppStateStore;
  fileStore: FileStore;
  backup: BackupService;
}

/** Null when this computer can have no identity; the vault opens all the same. */
export async function createLan(parts: LanNeeds): Promise<LanService | null> {
  const { db, paths, now, secureStorage, hooks, isUnlocked, isScreenLocked, stateStore, fileStore, backup } =
    parts;
  const logError = (error: unknown) => hooks.logError?.('lan', error);
  // A failed load is logged and leaves store empty, which the next line turns into null instead of
  // an error.
  const store = await new LanStore({ file: paths.lan, secureStorage, now }).load().catch(logError);
  if (!store) return null;
  const sync = new SyncStore({ db, stateStore, now, node: store.id.slice(0, NODE_LENGTH) });
  // With no paired device left, nobody could still deliver the file, so it is not awaited even if
  // its row came from elsewhere.
  fileStore.isAwaited = (id) => store.devices.length > 0 && sync.isFromElsewhere(id);
  return new LanService({
    store,
    sync,
    files: new FileSync({ db, fileStore }),
    paths,
    now,
    backup,
    importBackup: (path, passphrase) => importReceived(parts, path, passphrase),
    nameOf: (id) => requireRecord<{ name: string }>(db, 'workspaces', id).name,
    emit: (event, payload) => {
      // Events are dropped while locked and not kept for later; whoever unlocks has to read the
      // present state.
      if (isUnlocked()) hooks.emit?.(event, payload);
    },
    isLocked: isScreenLocked,
    logError,
    options: parts.lanOptions,
  });
}

/** With a restore service of its own: the user may be in the middle of a restore with the session's. */
async function importReceived({ db, paths, now, fileStore }: LanNeeds, path: string, passphrase: string) {
  const restore = new RestoreService({ paths });
  try {
    const { isOfWorkspace } = await restore.select(path);
    if (!isOfWorkspace) throw new DomainError(ErrorCode.BACKUP_INVALID, 'Not one workspace');
    await restore.verify({ passphrase });
    // The await keeps the finally block from cancelling the restore while the import still reads
    // the staged data.
    return await importWorkspace({ db, fileStore, now }, restore.takeStaged('workspace'));
  } finally {
    await restore.cancel();
  }
}

/** Lets the paired computers run one focus timer. The personal workspace travels by name, as it does in rows. */
export function shareFocus(focus: FocusService, lan: LanService): void {
  const { sync } = lan;
  // Copies the timer instead of changing it, because the focus service may still hold the same
  // object.
  const outgoing = ({ timer, stamp }: FocusSnapshot): FocusSnapshot => ({
    timer: timer.workspaceId === sync.personalId() ? { ...timer, workspaceId: PERSONAL } : timer,
    stamp,
  });
  focus.share = {
    clock: sync.clock,
    publish: (snapshot) => lan.publishFocus(outgoing(snapshot)),
    yieldSession: (id) => sync.yieldRow('focus_sessions', id),
  };
  lan.attachFocus({
    snapshot: () => outgoing(focus.snapshot()),
    receive(message) {
      // The clock takes in the stamp before the message is applied, so that later local stamps
      // come after it.
      if (typeof message.stamp === 'string') sync.clock.observe(message.stamp);
      const timer = readTimer(message.timer);
      if (timer?.workspaceId === PERSONAL) timer.workspaceId = sync.personalId();
      focus.receive({ ...message, timer });
    },
  });
}
