/*
 * Lets the user write, export and restore backups, and set how automatic ones are made. Every
 * backup started here goes through `backUp`, which wraps the call in `follow`, so that progress,
 * disabled buttons and the reloaded list all hang on one hook. The same hook listens for backups
 * started elsewhere. A toast is shown after the call has answered, and only if it gave a result
 * that wasn't cancelled.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { MAX_SECRET_LENGTH, MIN_SECRET_LENGTH } from '@qor/core/limits';
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { BackupListItem, BackupResult } from '../../../shared/records/backups';
import type { DialogResult } from '../../../shared/records/dialogs';
import { ipcClient, onAppEvent } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { useQuery } from '../../client/use-query';
import { useSettings } from '../../client/use-settings';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Field } from '../../ui/field';
import { TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { SavedSelect } from '../../ui/saved-select';
import { Section } from '../../ui/section';
import { RestoreBackupDialog } from '../restore/restore-backup-dialog';
import { SettingCheckbox, SettingNumberField } from './setting-fields';
import '../../ui/overlays.css';
import './settings.css';

/** Should a slow disk need longer for one percent, the next one shows the backup again. */
const SILENCE_MS = 5000;

/**
 * How far the backup is that is being written, or null. `follow` shows one from its call to its answer. Others are
 * written on schedule, and nobody says when they have ended: they count as ended at 100 %, or when they fall silent.
 * `onEnd` runs after either, once the file is in its place.
 */
function useBackupProgress(onEnd: () => void) {
  const [progress, setProgress] = useState<number | null>(null);
  // A ref, so that the listener reads the current value without subscribing again.
  const isFollowing = useRef(false);
  // The one pending countdown, shared by listener, `follow` and cleanup; whoever starts or drops
  // one clears this first.
  const silence = useRef<ReturnType<typeof setTimeout>>(undefined);

  // Changes only when `onEnd` does. An `onEnd` that is new on every render would make the effect
  // below resubscribe each time and drop a running countdown.
  const end = useCallback(() => {
    setProgress(null);
    onEnd();
  }, [onEnd]);

  useEffect(() => {
    const unsubscribe = onAppEvent('backup:progress', ({ percent }) => {
      // Each event starts the wait afresh, so only a gap of `SILENCE_MS` counts as silence.
      clearTimeout(silence.current);
      // At 100 % a backup from elsewhere gives null, which frees the buttons; one from here keeps
      // showing 100 until it is answered.
      setProgress(percent < 100 || isFollowing.current ? percent : null);
      // Also set at 100 %: after 40 and then 100, the progress vanishes at once, and `end` reloads
      // the list five seconds later.
      if (!isFollowing.current) silence.current = setTimeout(end, SILENCE_MS);
    });
    // Without clearing the timer, `end` could still run after the tab has gone.
    return () => {
      unsubscribe();
      clearTimeout(silence.current);
    };
  }, [end]);

  // Failures pass through to the caller, but only after the progress has been taken down.
  async function follow<Result>(write: () => Promise<Result>): Promise<Result> {
    // A countdown left by a backup from elsewhere would otherwise hide this one's progress
    // halfway.
    clearTimeout(silence.current);
    // Set before `write` is called, so that even its first event counts as its own and starts no
    // countdown.
    isFollowing.current = true;
    setProgress(0);
    try {
      // The `await` matters: without it `finally` would run as soon as the call was made, not when
      // it is answered.
      return await write();
    } finally {
      isFollowing.current = false;
      end();
    }
  }

  return { progress, follow };
}

interface ExportBackupDialogProps {
  onClose(): void;
  /** Runs after `onClose`; without a passphrase only the recovery key opens the backup. */
  onExport(passphrase?: string): void;
}

function ExportBackupDialog({ onClose, onExport }: ExportBackupDialogProps) {
  const [passphrase, setPassphrase] = useState('');

  // Closes first, so the dialog is gone before the export starts and shows its progress in the
  // tab.
  function submit(event: FormEvent): void {
    event.preventDefault();
    onClose();
    // `minLength` lets an empty field pass, so an empty string does arrive here; it becomes
    // undefined, meaning no passphrase.
    onExport(passphrase || undefined);
  }

  return (
    <Modal title={uiTexts.backup.exportTo} onClose={onClose}>
      <form className="dialog-form" onSubmit={submit}>
        <Field label={uiTexts.backup.passphrase} hint={uiTexts.backup.passphraseHint}>
          <TextInput
            type="password"
            name="passphrase"
            autoFocus
            minLength={MIN_SECRET_LENGTH}
            maxLength={MAX_SECRET_LENGTH}
            value={passphrase}
            onChange={({ target }) => setPassphrase(target.value)}
          />
        </Field>
        <Button type="submit">{uiTexts.common.continue}</Button>
      </form>
    </Modal>
  );
}

/**
 * From six hours to a week (168 = 7 × 24).
 */
const BACKUP_INTERVAL_HOURS = Object.freeze([6, 12, 24, 72, 168]);

/**
 * Settings hold megabytes while `formatFileSize` takes bytes: 512 is passed on as 536,870,912.
 */
const MEGABYTE = 1024 * 1024;
/** 0: no limit. */
const BACKUP_SIZES_MB: readonly number[] = Object.freeze([512, 1024, 2048, 5120, 10_240, 0]);

/** A size that was set elsewhere stays on offer. */
function backupSizeOptions(current: number): readonly number[] {
  // With 3000 the list starts 3000, 512, 1024; with 2048 it is unchanged. Without the extra entry
  // the select would have no option for the saved value.
  return BACKUP_SIZES_MB.includes(current) ? BACKUP_SIZES_MB : [current, ...BACKUP_SIZES_MB];
}

/**
 * Selects deal in strings, so values go in through `String` and come back through `Number` before
 * they are saved. Only the interval is disabled along with automatic backups; number and size
 * limits stay open to change.
 */
function AutoBackupSettings() {
  const { settings, update } = useSettings();
  const { autoBackupEnabled, autoBackupIntervalHours, autoBackupMaxMb } = settings;
  return (
    <Section className="form-card">
      <div className="form-card__row auto-backup">
        <div className="auto-backup__switch">
          <SettingCheckbox name="autoBackupEnabled" label={uiTexts.backup.auto} />
        </div>
        <Field label={uiTexts.backup.interval}>
          <SavedSelect
            disabled={!autoBackupEnabled}
            value={String(autoBackupIntervalHours)}
            onChange={(hours) => update({ autoBackupIntervalHours: Number(hours) })}
          >
            {BACKUP_INTERVAL_HOURS.map((hours) => (
              <option key={hours} value={hours}>
                {uiTexts.backup.hours(hours)}
              </option>
            ))}
          </SavedSelect>
        </Field>
        <SettingNumberField name="autoBackupKeep" label={uiTexts.backup.keep} min={1} max={100} />
        <Field label={uiTexts.backup.maxSize}>
          <SavedSelect
            value={String(autoBackupMaxMb)}
            onChange={(size) => update({ autoBackupMaxMb: Number(size) })}
          >
            {backupSizeOptions(autoBackupMaxMb).map((size) => (
              <option key={size} value={size}>
                {size === 0 ? uiTexts.backup.unlimited : formatFileSize(size * MEGABYTE)}
              </option>
            ))}
          </SavedSelect>
        </Field>
      </div>
      <p className="muted small">{uiTexts.backup.limitNote}</p>
    </Section>
  );
}

/**
 * Keeps the order it is given. `fileName` is the React key and has to be unique in the list.
 */
function BackupList({ backups }: { backups: readonly BackupListItem[] }) {
  if (backups.length === 0) return <p className="muted">{uiTexts.backup.empty}</p>;
  return (
    <ul className="backup-list">
      {backups.map(({ fileName, createdAt, isAutomatic, sizeBytes }) => (
        <li key={fileName} className="backup-list__item">
          <span>{formatDateTime(createdAt)}</span>
          <span className="muted">{isAutomatic ? uiTexts.backup.automatic : uiTexts.backup.manual}</span>
          <span className="backup-list__size">{formatFileSize(sizeBytes)}</span>
        </li>
      ))}
    </ul>
  );
}

/**
 * Missing attachments don't make the backup a failure, but they turn the toast to `danger` and add
 * their number. `getState` reads the store without a hook, as this runs outside rendering.
 */
function announceBackup({ missingFiles }: BackupResult): void {
  const { created, missing } = uiTexts.backup;
  const { showToast } = useUiStore.getState();
  if (missingFiles > 0) showToast({ text: `${created}. ${missing(missingFiles)}`, tone: 'danger' });
  else showToast({ text: created });
}

export function BackupSettingsTab() {
  const run = useAction();
  const backups = useQuery(() => ipcClient.backup.list(), 'backups');
  // Reloading the list is what `onEnd` does here, so new files show up whoever started the backup.
  const { progress, follow } = useBackupProgress(backups.reload);
  const [openDialog, setOpenDialog] = useState<'export' | 'restore' | null>(null);
  // Compares with null because 0 is a running backup too.
  const isBusy = progress !== null;
  const closeDialog = () => setOpenDialog(null);

  // Takes the call as a function, so that `follow` can set up its state before anything is sent.
  async function backUp(write: () => Promise<DialogResult<BackupResult>>): Promise<void> {
    // A cancelled export passes through here as well: it shows 0 % until it is answered, then the
    // list is reloaded.
    const result = await follow(() => run(write));
    // No result or a cancelled one brings no toast from here.
    if (result && !result.canceled) announceBackup(result);
  }

  return (
    <>
      <Section className="form-card">
        <div className="form-card__buttons">
          <Button disabled={isBusy} onClick={() => backUp(() => ipcClient.backup.create())}>
            {uiTexts.backup.now}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={() => setOpenDialog('export')}>
            {uiTexts.backup.exportTo}
          </Button>
          <Button variant="secondary" disabled={isBusy} onClick={() => setOpenDialog('restore')}>
            {uiTexts.backup.restore}
          </Button>
          <Button variant="ghost" onClick={() => run(() => ipcClient.backup.openFolder())}>
            {uiTexts.backup.openFolder}
          </Button>
        </div>
        {isBusy && <p role="status">{uiTexts.backup.progress(progress)}</p>}
      </Section>
      <AutoBackupSettings />
      <Section title={uiTexts.backup.list} className="form-card">
        <p className="muted small">{uiTexts.backup.sameDisk}</p>
        <QueryView query={backups}>{(items) => <BackupList backups={items} />}</QueryView>
      </Section>
      {openDialog === 'export' && (
        <ExportBackupDialog
          onClose={closeDialog}
          onExport={(passphrase) => backUp(() => ipcClient.backup.exportTo({ passphrase }))}
        />
      )}
      {openDialog === 'restore' && <RestoreBackupDialog replacesData onClose={closeDialog} />}
    </>
  );
}
