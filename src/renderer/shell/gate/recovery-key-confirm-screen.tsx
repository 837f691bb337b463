/*
 * Asks the vault for the recovery key, shows it once the query has a value, and keeps the last
 * button disabled until the user ticks that the key is saved. The button then confirms the key in
 * the vault and calls the app state's refresh. Nothing here navigates, so leaving the screen is up
 * to whatever renders it.
 */
import { useState } from 'react';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { QueryView } from '../../ui/query-view';
import { GateScreenFrame } from './gate-screen-frame';
import { RecoveryKeyBox } from './recovery-key-box';

/** Nothing may be entered before the user has the key that opens the data again. */
export function RecoveryKeyConfirmScreen() {
  const refresh = useAppState((state) => state.refresh);
  const run = useAction();
  const shownKey = useQuery(() => ipcClient.vault.revealRecoveryKey({}), 'recovery-key');
  const [isSaved, setIsSaved] = useState(false);
  // Disables the button during a confirmation even though the box stays ticked, so a second press
  // can't send another one.
  const [isBusy, setIsBusy] = useState(false);

  async function finish(): Promise<void> {
    setIsBusy(true);
    await run(async () => {
      // The order matters: refresh must run after the vault has taken the confirmation, and is
      // skipped when that call rejects.
      await ipcClient.vault.confirmRecoveryKey();
      await refresh();
    });
    setIsBusy(false);
  }

  return (
    <GateScreenFrame title={uiTexts.recoveryKey.title}>
      <p>{uiTexts.recoveryKey.body}</p>
      <QueryView query={shownKey}>{({ recoveryKey }) => <RecoveryKeyBox value={recoveryKey} />}</QueryView>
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
    </GateScreenFrame>
  );
}
