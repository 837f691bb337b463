/*
 * Draws two lists of other computers, the found ones and the paired ones, on top of one common
 * row. The device data comes in through props, and the wish to pair goes out through `onPair`, so
 * the parent decides which dialog opens. Removal is handled here: a question is shown first, and
 * its confirmation calls `lan.forget`. The row is not taken out by hand afterwards; it goes when
 * the `devices` prop no longer holds it.
 */
import { formatDateTime } from '@qor/core/formats';
import { type ReactNode, useState } from 'react';
import type { FoundDevice, PairedDeviceRecord } from '../../../../shared/records/lan';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Chip } from '../../../ui/chip';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { Icon } from '../../../ui/icon';
import { Section } from '../../../ui/section';
import type { PairableDevice } from './pairing-dialogs';

const texts = uiTexts.devices;

interface Place {
  address: string;
  port: number | null;
}

export const formatPlace = ({ address, port }: Place) => (port === null ? address : `${address} : ${port}`);

interface DeviceRowProps {
  device: Place & { name: string };
  /** Beside the address, under the name. */
  status?: ReactNode;
  children: ReactNode;
}

function DeviceRow({ device, status, children }: DeviceRowProps) {
  return (
    <li className="devices__row">
      <Icon name="monitor" size={20} className="muted" />
      <div className="devices__row-text">
        <p className="devices__strong one-line" title={device.name}>
          {device.name}
        </p>
        <div className="devices__details">
          <p className="muted small figures">{formatPlace(device)}</p>
          {status}
        </div>
      </div>
      {children}
    </li>
  );
}

export function LanFoundDeviceList({
  devices,
  onPair,
}: {
  devices: FoundDevice[];
  onPair(device: FoundDevice): void;
}) {
  return (
    <ul aria-label={texts.found} className="devices__found">
      {devices.map((device) => (
        <LanFoundDeviceRow key={device.id} device={device} onPair={onPair} />
      ))}
    </ul>
  );
}

/**
 * A trusted device gets a chip and no button. For another one the button stays in place but is
 * disabled unless `pairable` is set, so the row still shows that the device is there.
 */
function LanFoundDeviceRow({ device, onPair }: { device: FoundDevice; onPair(device: FoundDevice): void }) {
  const { isTrusted, pairable } = device;
  return (
    <DeviceRow device={device}>
      {isTrusted ? (
        <Chip color="green">{texts.trusted}</Chip>
      ) : (
        <>
          <Chip color={pairable ? 'blue' : null}>{pairable ? texts.pairable : texts.notPairable}</Chip>
          <Button disabled={!pairable} onClick={() => onPair(device)}>
            <Icon name="link" />
            {texts.pair}
          </Button>
        </>
      )}
    </DeviceRow>
  );
}

interface LanTrustedDevicesCardProps {
  devices: PairedDeviceRecord[];
  defaultPort: number;
  /**
   * Asks for name, address and port alone, so a stored record can start a pairing just as a found
   * device can.
   */
  onPair(device: PairableDevice): void;
}

/**
 * Pairing again is offered where `problem` is `removed`. The port of a record may be null but a
 * pairing needs a number, so `defaultPort` steps in there. Every row can be forgotten, whatever
 * its problem.
 */
export function LanTrustedDevicesCard({ devices, defaultPort, onPair }: LanTrustedDevicesCardProps) {
  const run = useAction();
  // The record itself and not a flag, since the question shows its name and the call needs its
  // `id`. Null means that no question is open.
  const [toForget, setToForget] = useState<PairedDeviceRecord | null>(null);
  return (
    <Section title={texts.trustedDevices}>
      {devices.length === 0 ? (
        <p className="muted">{texts.noTrusted}</p>
      ) : (
        <ul aria-label={texts.trustedDevices}>
          {devices.map((device) => (
            <DeviceRow key={device.id} device={device} status={<LanTrustedDeviceStatus device={device} />}>
              {device.problem === 'removed' && (
                <Button onClick={() => onPair({ ...device, port: device.port ?? defaultPort })}>
                  <Icon name="link" />
                  {texts.pairAgain}
                </Button>
              )}
              <Button variant="ghost" onClick={() => setToForget(device)}>
                {texts.forget}
              </Button>
            </DeviceRow>
          ))}
        </ul>
      )}
      {toForget && (
        <ConfirmDialog
          title={texts.forgetTitle(toForget.name)}
          body={texts.forgetBody}
          confirmLabel={texts.forget}
          onConfirm={() => run(() => ipcClient.lan.forget({ id: toForget.id }))}
          onClose={() => setToForget(null)}
        />
      )}
    </Section>
  );
}

/**
 * The order of the tests is a ranking: a problem comes before the link, so a record with `problem`
 * `version` and `isLinked` true shows the version error. The time of the last sync appears only
 * when there is neither problem nor link.
 */
function LanTrustedDeviceStatus({ device: { problem, isLinked, syncedAt } }: { device: PairedDeviceRecord }) {
  if (problem === 'removed') return <p className="devices__bad small">{texts.removed}</p>;
  if (problem === 'version') return <p className="devices__bad small">{uiTexts.errors.LAN_VERSION}</p>;
  if (isLinked) {
    return (
      <p className="devices__line devices__good small">
        <Icon name="check" size={14} />
        {texts.linked}
      </p>
    );
  }
  return (
    <p className="muted small">{syncedAt ? texts.syncedAt(formatDateTime(syncedAt)) : texts.notSyncedYet}</p>
  );
}
