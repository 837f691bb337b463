import './app-gate.css';
import { useAppState } from '../../client/app-state';
import { ErrorBanner } from '../../ui/error-banner';
import { Skeleton } from '../../ui/skeleton';
import { AppRoutes } from '../routes';
import { RecoveryKeyConfirmScreen } from './recovery-key-confirm-screen';
import { UnlockScreen } from './unlock-screen';
import { WelcomeScreen } from './welcome-screen';

/** Lets the user into the application once the data is open and its recovery key is safe. */
export function AppGate() {
  const error = useAppState((state) => state.error);
  const vault = useAppState((state) => state.vault);
  const refresh = useAppState((state) => state.refresh);

  if (error) {
    return (
      <main className="app-gate__error">
        <ErrorBanner error={error} onRetry={refresh} />
      </main>
    );
  }
  if (!vault) return <Skeleton className="app-gate__loading" />;
  if (vault.state === 'uninitialized') return <WelcomeScreen />;
  if (vault.state !== 'unlocked') return <UnlockScreen />;
  return vault.recoveryKeyConfirmed ? <AppRoutes /> : <RecoveryKeyConfirmScreen />;
}
