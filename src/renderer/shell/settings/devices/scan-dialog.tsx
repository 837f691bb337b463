/*
 * Runs scans of the network in a dialog, one for each mounted `LanScanPanel`. While a scan runs,
 * `lan:scan` events bring reports, and the promise of `lan.scan` brings the last one into the same
 * state. The stop button only asks for the end: progress stays on screen until a report has
 * `isDone` or the call fails. Scanning again mounts a new panel under a new key, which resets
 * report, error and start time together.
 */
import { useEffect, useState } from 'react';
import '../../../ui/overlays.css';
import type { FoundDevice, ScanReport } from '../../../../shared/records/lan';
import { ipcClient, onAppEvent } from '../../../client/ipc-client';
import { useLatest } from '../../../client/use-latest';
import { ProgressBar } from '../../../screens/shared/progress-bar';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { FormError } from '../../../ui/form-error';
import { Icon } from '../../../ui/icon';
import { Modal } from '../../../ui/modal';
import { formatMinutesSeconds, useElapsedSeconds } from './countdown';
import { LanFoundDeviceList } from './device-lists';

const texts = uiTexts.devices;

interface LanScanDialogProps {
  onPair(device: FoundDevice): void;
  /** With the devices of every scan that came to its end. */
  onFound(devices: FoundDevice[]): void;
  onClose(): void;
}

/**
 * Serves as a click handler and as an effect cleanup, so it returns nothing and swallows a
 * failure. It may also run when the scan is already over.
 */
const cancelScan = () => void ipcClient.lan.cancelScan().catch(() => {});

export function LanScanDialog(props: LanScanDialogProps) {
  const [scans, setScans] = useState(0);
  // Belongs to the dialog and not to the panel: it runs when the dialog goes away, but not when a
  // new key replaces the panel, whose next scan is then just starting.
  useEffect(() => cancelScan, []);
  return (
    <Modal title={texts.scanTitle} width={560} onClose={props.onClose}>
      <LanScanPanel key={scans} {...props} onAgain={() => setScans(scans + 1)} />
    </Modal>
  );
}

/** One scan, from the moment it appears. */
function LanScanPanel({ onPair, onFound, onClose, onAgain }: LanScanDialogProps & { onAgain(): void }) {
  const [scan, setScan] = useState<ScanReport | null>(null);
  const [error, setError] = useState<Error | null>(null);
  // `Date.now` is passed and not called, so React calls it for the first render and the start
  // stays fixed after that.
  const [start] = useState(Date.now);
  // Also true before the first report. An error counts as an end, since the failed call brings no
  // final report.
  const isRunning = !error && !scan?.isDone;
  const seconds = useElapsedSeconds(start, isRunning);
  // The effect below starts a scan, so it must not depend on `onFound` itself: a new function from
  // the parent would start another one.
  const latestOnFound = useLatest(onFound);

  useEffect(() => {
    let isGone = false;
    // Listening begins before the call, so that an early report is not missed.
    const unsubscribe = onAppEvent('lan:scan', setScan);
    ipcClient.lan.scan().then((report) => {
      // After the panel is gone its devices no longer reach `onFound`, so closing the dialog
      // during a scan leaves the earlier finds in place.
      if (isGone) return;
      setScan(report);
      // A scan stopped with the button gets here as well when its call returns a report, so what
      // it found up to then is kept.
      latestOnFound.current(report.devices);
    }, setError);
    return () => {
      isGone = true;
      unsubscribe();
    };
  }, [latestOnFound]);

  // Closing takes the scan dialog away before the pairing starts, and its cleanup asks a running
  // scan to stop.
  function pair(device: FoundDevice): void {
    onClose();
    onPair(device);
  }

  return (
    <div className="dialog-form">
      {error ? <FormError error={error} /> : <ScanStatus scan={scan} seconds={seconds} />}
      {scan && scan.devices.length > 0 && <LanFoundDeviceList devices={scan.devices} onPair={pair} />}
      <div className="devices__buttons">
        <Button variant="secondary" onClick={isRunning ? cancelScan : onAgain}>
          {!isRunning && <Icon name="redo" />}
          {isRunning ? texts.scanStop : texts.scanAgain}
        </Button>
        {!isRunning && <Button onClick={onClose}>{uiTexts.common.close}</Button>}
      </div>
    </div>
  );
}

function ScanStatus({ scan, seconds }: { scan: ScanReport | null; seconds: number }) {
  if (!scan) return <p role="status">{texts.scanStarting}</p>;
  // Must stand before the progress view, which divides by `total`.
  if (scan.total === 0) return <p role="status">{texts.scanNoNetwork}</p>;
  if (!scan.isDone) return <LanScanProgress scan={scan} seconds={seconds} />;
  // From here on the scan is done. With devices the notes on a time limit or a stop follow the
  // count, as in 1 device after 64 of 253 addresses.
  if (scan.devices.length === 0) return <LanScanNothing scan={scan} />;
  return (
    <p role="status">
      {texts.scanDone(scan.devices.length)}
      {scan.isTimedOut && ` ${texts.scanTimedOut(scan.scanned, scan.total)}`}
      {scan.isCancelled && ` ${texts.scanStopped(scan.scanned, scan.total)}`}
    </p>
  );
}

function LanScanProgress({ scan, seconds }: { scan: ScanReport; seconds: number }) {
  const { networks, scanned, total, limitMs } = scan;
  // Rounds the limit up to whole seconds and stops at 0: with 45000 ms, 10 seconds gone leave 35,
  // and 50 seconds gone leave 0 and not -5.
  const secondsLeft = Math.max(0, Math.ceil(limitMs / 1_000) - seconds);
  return (
    <div className="devices__scan">
      <p role="status">{texts.scanning(networks.join(', '))}</p>
      <ProgressBar label={texts.scanProgress} percent={Math.round((100 * scanned) / total)} />
      <p className="muted small figures">
        {texts.scanCount(scanned, total)} · {texts.scanLeft(formatMinutesSeconds(secondsLeft))}
      </p>
    </div>
  );
}

/**
 * An empty result does not tell its cause, so the possible reasons are listed. Their texts are the
 * keys of the list and must differ from one another.
 */
function LanScanNothing({ scan }: { scan: ScanReport }) {
  return (
    <div role="status" className="devices__scan">
      <p className="devices__line devices__strong devices__warning">
        <Icon name="warning" />
        {texts.scanNone}
      </p>
      {scan.isTimedOut && <p>{texts.scanTimedOut(scan.scanned, scan.total)}</p>}
      <p>{texts.scanWhy}</p>
      <ul className="devices__reasons muted">
        {texts.scanReasons.map((reason) => (
          <li key={reason}>{reason}</li>
        ))}
      </ul>
    </div>
  );
}
