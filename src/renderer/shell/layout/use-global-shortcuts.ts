import { useEffect } from 'react';
import { useNavigate } from 'react-router';
import { useUiStore } from '../../client/ui-state';
import { useLatest } from '../../client/use-latest';

/** Ctrl or Cmd with N, K, F or the comma, wherever the focus is, unless a dialog has the user's attention. */
export function useGlobalShortcuts(): void {
  const navigate = useLatest(useNavigate());
  useEffect(() => {
    const { openDialog } = useUiStore.getState();
    const shortcuts = new Map([
      ['n', () => openDialog('newTask')],
      ['k', () => openDialog('search')],
      ['f', () => openDialog('search')],
      [',', () => void navigate.current('/settings')],
    ]);

    function onKeyDown(event: KeyboardEvent): void {
      if (!(event.ctrlKey || event.metaKey) || document.querySelector('dialog:modal')) return;
      const run = shortcuts.get(event.key.toLowerCase());
      if (!run) return;
      event.preventDefault();
      run();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [navigate]);
}
