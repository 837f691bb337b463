import type { Settings } from '@qor/core/settings';
import { useEffect, useLayoutEffect } from 'react';
import { useAppState } from '../client/app-state';
import { ipcClient, onAppEvent } from '../client/ipc-client';
import { useUiStore } from '../client/ui-state';
import { isLocked } from '../client/use-kept-state';
import { reloadAll } from '../client/use-query';
import { PrintRoot } from '../ui/printing/print-job';
import { ToastLayer } from '../ui/toast-layer';
import { AppGate } from './gate/app-gate';
import './shell.css';

/** Colours the window. Without a choice of the user's it follows the system, also while it is open. */
function useTheme(theme: Settings['theme'] = 'system'): void {
  useLayoutEffect(() => {
    const darkSystem = matchMedia('(prefers-color-scheme: dark)');
    function apply(): void {
      const isDark = theme === 'system' ? darkSystem.matches : theme === 'dark';
      document.documentElement.dataset.theme = isDark ? 'dark' : 'light';
    }
    apply();
    darkSystem.addEventListener('change', apply);
    return () => darkSystem.removeEventListener('change', apply);
  }, [theme]);
}

/** A screen that the lock screen covers has to know it as it goes, and keeps its text then: so the drawers close last. */
async function followVault(): Promise<void> {
  const old = new Set(useUiStore.getState().toasts);
  const wasLocked = isLocked();
  await useAppState.getState().refresh();
  const { toasts, reset } = useUiStore.getState();
  // What opened behind the lock screen waits for whoever has the password.
  if (!wasLocked) reset();
  // Whoever restored or recovered the data is told of it meanwhile, and what a saved file lacks waits to be read.
  useUiStore.setState({ toasts: toasts.filter((toast) => toast.found || !old.has(toast)) });
}

/** What was pushed while the connection was lost never came. Text that is being typed stays, unless the vault moved on. */
async function catchUp(): Promise<void> {
  const status = await ipcClient.vault.status().catch(() => null);
  // Lost again: this runs once more when it is back.
  if (!status) return;
  const { vault, error, refreshWorkspaces, refreshFocus } = useAppState.getState();
  if (error || status.state !== vault?.state) {
    await followVault();
    return;
  }
  void refreshWorkspaces();
  void refreshFocus();
  reloadAll();
}

/** Loads what the main process holds, and follows what it pushes for as long as the window lives. */
function useAppEvents(): void {
  useEffect(() => {
    const { refresh, refreshWorkspaces, refreshFocus, setFocus } = useAppState.getState();
    const { openTask, openDocument } = useUiStore.getState();
    const subscriptions = [
      onAppEvent('vault:changed', followVault),
      onAppEvent('connection:restored', catchUp),
      onAppEvent('data:changed', refreshWorkspaces),
      onAppEvent('data:changed', refreshFocus),
      onAppEvent('focus:changed', setFocus),
      onAppEvent('navigate:task', ({ taskId }) => openTask(taskId)),
      onAppEvent('navigate:document', ({ documentId }) => openDocument(documentId)),
    ];
    void refresh();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);
}

export function AppRoot() {
  useTheme(useAppState((state) => state.settings?.theme));
  useAppEvents();
  return (
    <>
      <AppGate />
      <ToastLayer />
      <PrintRoot />
    </>
  );
}
