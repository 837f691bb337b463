/*
 * Lets the user see and steer updates from the settings. The section reads the shared update
 * state, shows version and channel, and, where updates are configured, adds the automatic switch,
 * a status line and the buttons that fit the phase. Requests go to the main process, and the next
 * state redraws the section. The install dialog is opened by local state but also needs a phase
 * that allows it.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { useState } from 'react';
import type { UpdateState } from '../../../shared/records/updates';
import { errorText } from '../../client/app-error';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { Section } from '../../ui/section';
import { UpdateInstallDialog } from './update-dialogs';
import { useUpdateState } from './use-update-state';
import './updates.css';

/**
 * Rounded down, so 100 is not shown before everything has been received: 999 of 1000 gives 99.
 */
function downloadPercent({ received, total }: NonNullable<UpdateState['progress']>): number {
  return Math.floor((received / total) * 100);
}

/**
 * Picks at most one sentence, the first that fits. A download without progress figures yet falls
 * through to the end and gives null, as does an available phase without an update.
 */
function phaseText({ phase, progress, update, checkedAt, error }: UpdateState): string | null {
  if (phase === 'checking') return uiTexts.update.checking;
  if (phase === 'downloading' && progress) return uiTexts.update.downloading(downloadPercent(progress));
  if (update && (phase === 'ready' || phase === 'installing')) return uiTexts.update.ready(update.version);
  if (update && phase === 'available') return uiTexts.update.available(update.version);
  // The whole chain before the question mark is the condition: being up to date is claimed only
  // when idle, after at least one check, and without an error.
  return phase === 'idle' && checkedAt !== null && !error ? uiTexts.update.upToDate : null;
}

/**
 * Error and time of the last check do not depend on the phase, so both can stand below any
 * sentence, or without one. The bar and the sentence use the same rounded percentage and cannot
 * disagree.
 */
export function UpdateStatusLine({ state }: { state: UpdateState }) {
  const { phase, progress, update, error, checkedAt } = state;
  const text = phaseText(state);
  return (
    <div role="status">
      {text && <p>{text}</p>}
      {phase === 'downloading' && progress && (
        <progress
          className="update-progress"
          aria-label={uiTexts.update.title}
          max={100}
          value={downloadPercent(progress)}
        />
      )}
      {update && phase !== 'idle' && (
        <p className="muted small">{uiTexts.update.size(formatFileSize(update.size))}</p>
      )}
      {error && <p className="update-error">{errorText(error)}</p>}
      {checkedAt !== null && (
        <p className="muted small">{uiTexts.update.checkedAt(formatDateTime(checkedAt))}</p>
      )}
    </div>
  );
}

/**
 * Disables only the check button, so that no second check starts during work in progress. Typed as
 * plain strings, so includes takes any phase.
 */
const BUSY_PHASES: readonly string[] = ['checking', 'downloading', 'installing'];

export function UpdateSettingsSection() {
  const state = useUpdateState();
  const run = useAction();
  const [isInstallOpen, setIsInstallOpen] = useState(false);
  // Nothing is drawn until the state has arrived.
  if (!state) return null;

  const { phase, version, channel, automatic } = state;
  // Wider than the test for the install button, which needs 'ready': the button goes once
  // installing begins, but the open dialog has to stay to show the progress.
  const canInstall = phase === 'ready' || phase === 'installing';
  return (
    <Section title={uiTexts.update.title}>
      <div className="update-settings">
        <p>
          {uiTexts.update.current}: {version} · {uiTexts.update.channels[channel]}
        </p>
        {state.isConfigured ? (
          <>
            <Checkbox
              label={uiTexts.update.automatic}
              hint={uiTexts.update.automaticHint}
              checked={automatic}
              onChange={({ target: { checked } }) =>
                run(() => ipcClient.update.setAutomatic({ automatic: checked }))
              }
            />
            <UpdateStatusLine state={state} />
            <div className="update-settings__buttons">
              {phase === 'ready' && (
                <Button onClick={() => setIsInstallOpen(true)}>{uiTexts.update.install}</Button>
              )}
              {phase === 'available' && (
                <Button onClick={() => run(() => ipcClient.update.download())}>
                  {uiTexts.update.download}
                </Button>
              )}
              <Button
                variant="secondary"
                disabled={BUSY_PHASES.includes(phase)}
                onClick={() => run(() => ipcClient.update.check())}
              >
                {uiTexts.update.check}
              </Button>
            </div>
          </>
        ) : (
          <p className="muted">{uiTexts.update.unavailable}</p>
        )}
      </div>
      {isInstallOpen && canInstall && (
        <UpdateInstallDialog state={state} onClose={() => setIsInstallOpen(false)} />
      )}
    </Section>
  );
}
