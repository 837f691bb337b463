/*
 * Gathers computers to pair with in three ways: a search that runs as soon as the card appears, a
 * probe of one typed address, and a scan in a dialog. The card keeps the finds of the probe and
 * the scan, while those of the search belong to the query in `SearchResult`, which merges all
 * three into one list. A new search leaves the probed and scanned devices in place. Choosing a
 * device goes up through `onPair`.
 */
import { type FormEvent, useState } from 'react';
import type { FoundDevice } from '../../../../shared/records/lan';
import { ipcClient } from '../../../client/ipc-client';
import { useBusy } from '../../../client/use-busy';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { Icon } from '../../../ui/icon';
import { TextInput } from '../../../ui/inputs';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { Skeleton } from '../../../ui/skeleton';
import { LanFoundDeviceList } from './device-lists';
import { LanScanDialog } from './scan-dialog';

const texts = uiTexts.devices;
const IPV4_PATTERN = /^\d{1,3}(\.\d{1,3}){3}$/;

interface LanFindDevicesCardProps {
  /**
   * Devices with these ids are left out of the list, however they were found.
   */
  pairedIds: string[];
  defaultPort: number;
  onPair(device: FoundDevice): void;
}

export function LanFindDevicesCard({ pairedIds, defaultPort, onPair }: LanFindDevicesCardProps) {
  // Counts the presses of the search button. The number is part of the query key as well as the
  // key of the component, so each press asks under a new name.
  const [searches, setSearches] = useState(0);
  const [isScanning, setIsScanning] = useState(false);
  // Kept here because the scan dialog is gone once it closes. Each scan that reports its end
  // replaces the list as a whole.
  const [scanned, setScanned] = useState<FoundDevice[]>([]);
  // Holds one device at most: the next address that answers takes the place of the last.
  const [probed, setProbed] = useState<FoundDevice[]>([]);
  return (
    <>
      <Section
        title={texts.find}
        className="form-card"
        actions={
          <>
            <Button variant="secondary" onClick={() => setSearches(searches + 1)}>
              <Icon name="redo" />
              {texts.search}
            </Button>
            <Button variant="secondary" title={texts.scanHint} onClick={() => setIsScanning(true)}>
              <Icon name="search" />
              {texts.scan}
            </Button>
          </>
        }
      >
        {/* Built anew for each search, so that one which finds the same is seen to have run. */}
        <SearchResult key={searches} {...{ searches, probed, scanned, pairedIds, onPair }} />
        <AddressForm defaultPort={defaultPort} onFound={(device) => setProbed([device])} />
      </Section>
      {isScanning && (
        <LanScanDialog onPair={onPair} onFound={setScanned} onClose={() => setIsScanning(false)} />
      )}
    </>
  );
}

interface SearchResultProps extends Omit<LanFindDevicesCardProps, 'defaultPort'> {
  searches: number;
  probed: FoundDevice[];
  scanned: FoundDevice[];
}

function SearchResult({ searches, probed, scanned, pairedIds, onPair }: SearchResultProps) {
  const search = useQuery(() => ipcClient.lan.discover(), `discover:${searches}`);
  return (
    <QueryView query={search} skeleton={<Skeleton style={{ height: '3rem' }} />}>
      {({ devices }) => {
        // The first entry of an `id` wins, so the order is a ranking: probed, then searched, then
        // scanned. With `l` probed, `l` searched and `h` scanned, the list is the probed `l` and
        // then `h`. Paired devices are filtered at each render and not when they are stored, so a
        // device that is no longer in `pairedIds` comes back without a new search.
        const found = [...probed, ...devices, ...scanned]
          .filter(({ id }, index, all) => all.findIndex((device) => device.id === id) === index)
          .filter(({ id }) => !pairedIds.includes(id))
          // One that was paired when it was found has been removed since.
          .map((device) => ({ ...device, isTrusted: false }));
        if (found.length === 0) return <p className="devices__none muted">{texts.noneFound}</p>;
        return <LanFoundDeviceList devices={found} onPair={onPair} />;
      }}
    </QueryView>
  );
}

function AddressForm({ defaultPort, onFound }: { defaultPort: number; onFound(device: FoundDevice): void }) {
  const [isBusy, whileBusy] = useBusy();
  const [address, setAddress] = useState('');
  const [port, setPort] = useState('');

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // An empty port field gives `Number('')`, which is 0, so `defaultPort` is taken; a typed 0
    // ends the same way.
    const place = { address: address.trim(), port: Number(port) || defaultPort };
    const device = await whileBusy(() => ipcClient.lan.probe(place));
    // Without a device the earlier find stays in the list.
    if (device) onFound(device);
  }

  // The button tests the trimmed address because that is what `submit` sends, so blanks around it
  // do not matter. The port loses all but its digits while it is typed, so `Number(port)` cannot
  // be NaN.
  return (
    <form className="devices__address" onSubmit={submit}>
      <Field label={texts.address}>
        <TextInput
          placeholder="192.168.1.20"
          inputMode="decimal"
          maxLength={15}
          value={address}
          onChange={({ target }) => setAddress(target.value)}
        />
      </Field>
      <Field label={texts.port}>
        <TextInput
          placeholder={String(defaultPort)}
          inputMode="numeric"
          maxLength={5}
          value={port}
          onChange={({ target }) => setPort(target.value.replace(/\D/g, ''))}
        />
      </Field>
      <Button type="submit" variant="secondary" disabled={isBusy || !IPV4_PATTERN.test(address.trim())}>
        <Icon name="link" />
        {texts.connect}
      </Button>
      <p className="muted small">{texts.addressHint}</p>
    </form>
  );
}
