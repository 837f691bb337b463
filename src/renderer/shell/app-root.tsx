import { useEffect } from 'react';
import { useAppState } from '../client/app-state';
import { ToastLayer } from '../ui/toast-layer';
import { AppRoutes } from './routes';

export function AppRoot() {
  const refresh = useAppState((state) => state.refresh);
  const isOpen = useAppState((state) => state.vault?.state === 'unlocked');
  useEffect(() => void refresh(), [refresh]);
  return (
    <>
      {isOpen && <AppRoutes />}
      <ToastLayer />
    </>
  );
}
