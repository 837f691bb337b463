import { useAppState } from '../client/app-state';
import { PrintRoot } from '../ui/printing/print-job';
import { ToastLayer } from '../ui/toast-layer';
import { AppGate } from './gate/app-gate';
import { useAppEvents } from './use-app-events';
import { useTheme } from './use-theme';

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
