import { useState } from 'react';
import { useAppState } from '../../client/app-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { RestoreBackupDialog } from '../restore/restore-backup-dialog';
import { GateScreenFrame } from './gate-screen-frame';
import { RecoverForm } from './recover-form';
import { UnlockForm } from './unlock-form';

export function UnlockScreen() {
  const needsRecovery = useAppState((state) => state.vault?.state === 'recovery_required');
  return needsRecovery ? <RecoveryRequiredScreen /> : <LockedScreen />;
}

function LockedScreen() {
  const [hasForgotten, setHasForgotten] = useState(false);
  return (
    <GateScreenFrame title={uiTexts.lock.title}>
      {hasForgotten ? (
        <RecoverForm onBack={() => setHasForgotten(false)} />
      ) : (
        <UnlockForm onForgot={() => setHasForgotten(true)} />
      )}
    </GateScreenFrame>
  );
}

/** The system's key store can't open the data any more. */
function RecoveryRequiredScreen() {
  const [isRestoring, setIsRestoring] = useState(false);
  return (
    <GateScreenFrame title={uiTexts.lock.recoveryTitle}>
      <p className="muted">{uiTexts.lock.recoveryBody}</p>
      <RecoverForm />
      <div className="gate-screen__buttons">
        <Button variant="ghost" onClick={() => setIsRestoring(true)}>
          {uiTexts.welcome.restore}
        </Button>
      </div>
      {isRestoring && <RestoreBackupDialog onClose={() => setIsRestoring(false)} />}
    </GateScreenFrame>
  );
}
