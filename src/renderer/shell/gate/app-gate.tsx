/*
 * Decides what fills the window from the vault state that the app state holds: an error, a
 * placeholder, the first start, the lock screen, the key confirmation or the application. The
 * screens don't choose their successor. They ask the main process for a change, and once the app
 * state has been refreshed the gate renders again and picks the next one.
 */
import { useState } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useBusy } from '../../client/use-busy';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { ErrorBanner } from '../../ui/error-banner';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { RestoreBackupDialog } from '../restore/restore-backup-dialog';
import { AppRoutes } from '../routes';
import { GateScreenFrame } from './gate-screen-frame';
import { RecoveryKeyBox } from './recovery-key-box';
import { UnlockScreen } from './unlock-screen';
import './gate.css';

/** The first start: there is no data yet. */
function WelcomeScreen() {
  const [isBusy, whileBusy] = useBusy();
  const [isRestoring, setIsRestoring] = useState(false);
  // The answer isn't used: the next screen asks for the recovery key itself, and appears when the
  // changed vault state arrives.
  const start = () => whileBusy(() => ipcClient.vault.create());

  return (
    <GateScreenFrame title={uiTexts.welcome.title}>
      <p className="gate-screen__slogan">{uiTexts.welcome.slogan}</p>
      <p className="muted">{uiTexts.welcome.body}</p>
      <div className="gate-screen__buttons">
        <Button disabled={isBusy} onClick={start}>
          {uiTexts.welcome.start}
        </Button>
        <Button variant="secondary" disabled={isBusy} onClick={() => setIsRestoring(true)}>
          {uiTexts.welcome.restore}
        </Button>
      </div>
      {isRestoring && <RestoreBackupDialog onClose={() => setIsRestoring(false)} />}
    </GateScreenFrame>
  );
}

/** Nothing may be entered before the user has the key that opens the data again. */
function RecoveryKeyConfirmScreen() {
  const refresh = useAppState((state) => state.refresh);
  // Asked for whenever this screen appears, so someone who left before confirming is shown the key
  // again next time.
  const shownKey = useQuery(() => ipcClient.vault.revealRecoveryKey({}), 'recovery-key');
  // Held outside the query view, so the tick outlives a failed attempt to confirm.
  const [isSaved, setIsSaved] = useState(false);
  const [isBusy, whileBusy] = useBusy();

  async function finish(): Promise<void> {
    await whileBusy(async () => {
      // Must succeed before the refresh, which then finds the key confirmed and lets the gate move
      // on. When it fails, the refresh is skipped and the screen stays.
      await ipcClient.vault.confirmRecoveryKey();
      await refresh();
    });
  }

  return (
    <GateScreenFrame title={uiTexts.recoveryKey.title}>
      <p>{uiTexts.recoveryKey.body}</p>
      <QueryView query={shownKey}>
        {({ recoveryKey }) => (
          <>
            <RecoveryKeyBox value={recoveryKey} />
            <p className="muted">{uiTexts.recoveryKey.hint}</p>
            <Checkbox
              label={uiTexts.recoveryKey.confirm}
              checked={isSaved}
              onChange={({ target }) => setIsSaved(target.checked)}
            />
            <div className="gate-screen__buttons">
              <Button disabled={!isSaved || isBusy} onClick={finish}>
                {isBusy ? uiTexts.recoveryKey.saving : uiTexts.recoveryKey.done}
              </Button>
            </div>
          </>
        )}
      </QueryView>
    </GateScreenFrame>
  );
}

/** Lets the user into the application once the data is open and its recovery key is safe. */
export function AppGate() {
  const error = useAppState((state) => state.error);
  const vault = useAppState((state) => state.vault);
  const refresh = useAppState((state) => state.refresh);

  // Comes first, so that a failed load offers a retry and not an endless placeholder.
  if (error) {
    return (
      <main className="app-gate__error">
        <ErrorBanner error={error} onRetry={refresh} />
      </main>
    );
  }
  if (!vault) return <Skeleton className="app-gate__loading" />;
  if (vault.state === 'uninitialized') return <WelcomeScreen />;
  // Covers "locked" as well as "recovery_required"; the screen behind it deals with both.
  if (vault.state !== 'unlocked') return <UnlockScreen />;
  // An open vault alone isn't enough: an unconfirmed key still holds the user back.
  return vault.recoveryKeyConfirmed ? <AppRoutes /> : <RecoveryKeyConfirmScreen />;
}
