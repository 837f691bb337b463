/*
 * Gives a new user two ways to begin: creating a vault at once, or opening the dialog that
 * restores a backup. The screen doesn't navigate after either, so moving on is up to whatever
 * renders it.
 */
import { useState } from 'react';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { RestoreBackupDialog } from '../restore/restore-backup-dialog';
import { GateScreenFrame } from './gate-screen-frame';

/** The first start: there is no data yet. */
export function WelcomeScreen() {
  const run = useAction();
  const [isBusy, setIsBusy] = useState(false);
  const [isRestoring, setIsRestoring] = useState(false);

  async function start(): Promise<void> {
    // Disables both buttons until the creation has ended, so neither a second vault nor a restore
    // can be started beside it.
    setIsBusy(true);
    await run(() => ipcClient.vault.create());
    setIsBusy(false);
  }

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
