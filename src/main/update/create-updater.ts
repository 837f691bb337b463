/*
 * Wires the update service to the running program: the store is loaded first, then the service
 * gets the real clock, network, platform and disk. An unpackaged build is supported only when
 * QOR_UPDATE_URL is set. Building the service starts no timer and no request; that is left to the
 * caller.
 */
import { statfs } from 'node:fs/promises';
import type { AppPaths } from '../base/paths';
import { type UpdateHooks, UpdateService } from './update-service';
import { updateSource } from './update-source';
import { UpdateStore } from './update-store';

export interface UpdaterOptions extends UpdateHooks {
  paths: Pick<AppPaths, 'updates' | 'updateState'>;
  version: string;
  isPackaged: boolean;
  /** With a data folder of its own a copy leaves the installed program alone. */
  hasOwnDataFolder: boolean;
}

export async function createUpdater({
  paths,
  version,
  isPackaged,
  hasOwnDataFolder,
  ...hooks
}: UpdaterOptions): Promise<UpdateService> {
  const store = new UpdateStore({ file: paths.updateState });
  await store.load();
  return new UpdateService({
    store,
    folder: paths.updates,
    currentVersion: version,
    platform: process.platform,
    arch: process.arch,
    isSupported: isPackaged ? !hasOwnDataFolder : Boolean(process.env.QOR_UPDATE_URL),
    source: updateSource({ isPackaged, environment: process.env, logError: hooks.logError }),
    fetch,
    now: Date.now,
    // Only blocks open to ordinary users count: 1,000 of them at 4,096 bytes give 4,096,000.
    async freeBytes(folder) {
      const { bavail, bsize } = await statfs(folder);
      return bavail * bsize;
    },
    hooks,
  });
}
