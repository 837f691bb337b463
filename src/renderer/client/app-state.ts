/*
 * Holds the vault status, settings, workspaces and focus in one store and fills them by calls to
 * the main process. A refresh loads them as a unit and stores all or none; the other actions
 * change one field, and only while the vault is open. Answers may come out of order, so run
 * counters decide whether a late refresh or workspace list still counts.
 */
import type { Settings, SettingsPatch } from '@qor/core/settings';
import { create } from 'zustand';
import type { FocusState } from '../../shared/records/focus';
import type { SessionStatus } from '../../shared/records/session';
import type { WorkspaceRecord } from '../../shared/records/workspaces';
import { ipcClient } from './ipc-client';
import { newestRun } from './newest-run';

/** What the main process holds and many screens read. While the vault is open, everything here is loaded. */
export interface AppState {
  /** null: the main process has not answered yet. */
  vault: SessionStatus | null;
  /** Why the last refresh failed. */
  error: Error | null;
  settings: Settings | null;
  workspaces: readonly WorkspaceRecord[];
  focus: FocusState | null;
  refresh(): Promise<void>;
  refreshWorkspaces(): Promise<void>;
  refreshFocus(): Promise<void>;
  updateSettings(patch: SettingsPatch): Promise<Settings>;
  setFocus(focus: FocusState): void;
}

type Loaded = Pick<AppState, 'vault' | 'error' | 'settings' | 'workspaces' | 'focus'>;

const NOTHING_LOADED: Loaded = { vault: null, error: null, settings: null, workspaces: [], focus: null };

async function load(): Promise<Loaded> {
  const vault = await ipcClient.vault.status();
  // The other fields go back to empty here, so storing this result also clears what the open vault
  // had left in memory.
  if (vault.state !== 'unlocked') return { ...NOTHING_LOADED, vault };
  const settings = await ipcClient.settings.get();
  const [workspaces, focus] = await Promise.all([ipcClient.workspaces.list(), ipcClient.focus.state()]);
  return { vault, error: null, settings, workspaces, focus };
}

export const useAppState = create<AppState>((set, get) => {
  const refreshes = newestRun();
  const workspaceLoads = newestRun();
  const isOpen = () => get().vault?.state === 'unlocked';

  return {
    ...NOTHING_LOADED,

    async refresh() {
      const isNewest = refreshes.start();
      try {
        const loaded = await load();
        if (!isNewest()) return;
        // A workspace list still under way was requested before this state was stored and could be
        // older, so it loses its right to write.
        workspaceLoads.drop();
        set(loaded);
      } catch (error) {
        // A refresh that the lock overtook fails too; its error must not cover the lock screen.
        if (isNewest()) set({ error: error as Error });
      }
    },

    async refreshWorkspaces() {
      if (!isOpen()) return;
      const isNewest = workspaceLoads.start();
      // A failure becomes null and leaves the present list in place.
      const workspaces = await ipcClient.workspaces.list().catch(() => null);
      // Openness is asked again because the vault may have locked during the wait.
      if (workspaces && isNewest() && isOpen()) set({ workspaces });
    },

    async refreshFocus() {
      if (!isOpen()) return;
      const focus = await ipcClient.focus.state().catch(() => null);
      if (focus) get().setFocus(focus);
    },

    async updateSettings(patch) {
      // Unlike the reloads, a failure here reaches the caller, and the answer is returned even if
      // the vault has closed meanwhile.
      const settings = await ipcClient.settings.update(patch);
      if (isOpen()) set({ settings });
      return settings;
    },

    setFocus(focus) {
      if (isOpen()) set({ focus });
    },
  };
});
