/*
 * Loads the network state and shares it out among the cards of the tab, which load no copy of it
 * through this query themselves. A `lan:changed` event loads it again, so a change made by a card
 * comes back through the state. Found and paired devices both report into `pairingWith`, and one
 * dialog serves them both. Leaving the tab switches visibility off.
 */
import { useEffect, useState } from 'react';
import './devices.css';
import { ipcClient, onAppEvent } from '../../../client/ipc-client';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { QueryView } from '../../../ui/query-view';
import { Skeleton } from '../../../ui/skeleton';
import { LanTrustedDevicesCard } from './device-lists';
import { LanFindDevicesCard } from './find-devices-card';
import { type PairableDevice, PairDeviceDialog } from './pairing-dialogs';
import { LanThisDeviceCard } from './this-device-card';

function useLanState() {
  const query = useQuery(() => ipcClient.lan.state(), 'lan-state');
  // What `onAppEvent` returns is the cleanup of the effect, so the listener ends with the tab and
  // is replaced if `reload` changes.
  useEffect(() => onAppEvent('lan:changed', query.reload), [query.reload]);
  return query;
}

export function DevicesSettingsTab() {
  const query = useLanState();
  const [pairingWith, setPairingWith] = useState<PairableDevice | null>(null);

  // A code that nobody can see any more must not let anybody in.
  useEffect(() => () => void ipcClient.lan.setVisible({ visible: false }).catch(() => {}), []);

  // A device with the problem `removed` is kept out of `pairedIds`, so it may turn up among the
  // found ones and be paired again. With any other problem it still counts as paired.
  return (
    <QueryView query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
      {(state) => (
        <>
          <p className="muted">{uiTexts.devices.intro}</p>
          <LanThisDeviceCard state={state} />
          <LanFindDevicesCard
            pairedIds={state.devices.filter(({ problem }) => problem !== 'removed').map(({ id }) => id)}
            defaultPort={state.ports.first}
            onPair={setPairingWith}
          />
          <LanTrustedDevicesCard
            devices={state.devices}
            defaultPort={state.ports.first}
            onPair={setPairingWith}
          />
          <p className="muted small">{uiTexts.devices.securityNote}</p>
          {pairingWith && <PairDeviceDialog device={pairingWith} onClose={() => setPairingWith(null)} />}
        </>
      )}
    </QueryView>
  );
}
