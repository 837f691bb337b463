/*
 * Connects pushed events to the two stores. A changed vault clears the interface state before
 * loading again, so nothing opened in the old vault stays on screen.
 */
import { useEffect } from 'react';
import { useAppState } from '../client/app-state';
import { onAppEvent } from '../client/events';
import { useUiStore } from '../client/ui-state';

/** Loads what the main process holds, and follows what it pushes for as long as the window lives. */
export function useAppEvents(): void {
  useEffect(() => {
    // Read once through getState, so the component calling this hook doesn't render again when the
    // stores change.
    const { refresh, refreshWorkspaces, refreshFocus, setFocus } = useAppState.getState();
    const { reset, openTask, openDocument } = useUiStore.getState();
    const subscriptions = [
      onAppEvent('vault:changed', () => {
        reset();
        void refresh();
      }),
      onAppEvent('data:changed', refreshWorkspaces),
      onAppEvent('data:changed', refreshFocus),
      onAppEvent('focus:changed', setFocus),
      onAppEvent('navigate:task', ({ taskId }) => openTask(taskId)),
      onAppEvent('navigate:document', ({ documentId }) => openDocument(documentId)),
    ];
    // The first load starts after subscribing, so a change pushed while it runs isn't missed.
    void refresh();
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);
}
