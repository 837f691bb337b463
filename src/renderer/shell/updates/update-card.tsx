/*
 * Announces an update in the sidebar and leads the user from download to installation. The phase
 * of the shared update state picks the text and the main button: download while an update is only
 * available, install once it is ready. Snoozing goes through the main process, so the card hides
 * when the state comes back changed.
 */
import { useState } from 'react';
import './updates.css';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { UpdateInstallDialog } from './update-dialogs';
import { useUpdateState } from './use-update-state';

/** In the sidebar, while a new version waits for the user. */
export function UpdateCard() {
  const state = useUpdateState();
  const run = useAction();
  const [isInstallOpen, setIsInstallOpen] = useState(false);
  // Also covers the time before the state has arrived.
  if (!state?.update) return null;

  const { version } = state.update;
  // Installing counts as ready, so the dialog stays mounted while the installation it started is
  // running.
  const isReady = state.phase === 'ready' || state.phase === 'installing';
  // What downloads by itself is announced when it can be installed.
  const isOffered = state.phase === 'available' && !state.automatic;
  // The dialog stands outside the snooze check: a snooze hides the card but does not close a
  // dialog that is already open.
  return (
    <>
      {!state.isSnoozed && (isReady || isOffered) && (
        <section className="update-card" aria-label={uiTexts.update.cardTitle}>
          <p className="update-card__title">
            <Icon name="download" />
            {uiTexts.update.cardTitle}
          </p>
          <p className="muted small">
            {isReady ? uiTexts.update.cardReady(version) : uiTexts.update.cardAvailable(version)}
          </p>
          <div className="update-card__buttons">
            {isReady ? (
              <Button className="update-card__main" onClick={() => setIsInstallOpen(true)}>
                {uiTexts.update.install}
              </Button>
            ) : (
              <Button className="update-card__main" onClick={() => run(() => ipcClient.update.download())}>
                {uiTexts.update.download}
              </Button>
            )}
            <Button variant="ghost" onClick={() => run(() => ipcClient.update.later())}>
              {uiTexts.update.later}
            </Button>
          </div>
        </section>
      )}
      {isInstallOpen && isReady && (
        <UpdateInstallDialog state={state} onClose={() => setIsInstallOpen(false)} />
      )}
    </>
  );
}
