import { useState } from 'react';
import './update-settings-section.css';
import { ipcClient } from '../../client/ipc-client';
import { useAction } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Checkbox } from '../../ui/checkbox';
import { Section } from '../../ui/section';
import { UpdateInstallDialog } from './update-install-dialog';
import { UpdateStatusLine } from './update-status-line';
import { useUpdateState } from './use-update-state';

const BUSY_PHASES: readonly string[] = ['checking', 'downloading', 'installing'];

export function UpdateSettingsSection() {
  const state = useUpdateState();
  const run = useAction();
  const [isInstallOpen, setIsInstallOpen] = useState(false);
  if (!state) return null;

  const { phase, version, channel, automatic } = state;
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
