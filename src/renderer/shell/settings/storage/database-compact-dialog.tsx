/*
 * Shows what the database's size is made up of and lets the user compact it. The figures come in
 * as a prop and are not loaded here, so after a successful run the caller is told through onDone
 * before the dialog closes.
 */
import { formatFileSize } from '@qor/core/formats';
import type { StorageSummary } from '../../../../shared/records/storage';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useBusy } from '../../../client/use-busy';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Modal } from '../../../ui/modal';
import { StorageSize, StorageText } from './storage-row';

/**
 * Each name picks a label, a hint and a figure: "wal" reads databaseParts.wal, databaseHints.wal
 * and walBytes. A new row needs all three.
 */
const DATABASE_ROWS = ['file', 'wal', 'overhead', 'free'] as const;

const texts = uiTexts.storage;

interface DatabaseCompactDialogProps {
  database: StorageSummary['database'];
  onDone(): void;
  onClose(): void;
}

export function DatabaseCompactDialog({ database, onDone, onClose }: DatabaseCompactDialogProps) {
  const showToast = useUiStore((state) => state.showToast);
  const [isCompacting, whileCompacting] = useBusy();

  async function compact(): Promise<void> {
    const freed = await whileCompacting(() => ipcClient.storage.compact());
    // Without a result there is nothing to report, so the dialog stays open and the caller is not
    // told. A run that freed 0 bytes still returns an object and goes on.
    if (!freed) return;
    // Tells what the run reports as freed, which need not equal the freeBytes promised in the
    // dialog's text.
    showToast({ text: texts.compacted(formatFileSize(freed.bytes)) });
    onDone();
    onClose();
  }

  return (
    <Modal title={texts.parts.database} width={560} onClose={onClose}>
      <div className="storage-dialog">
        <p className="muted">{texts.databaseIntro}</p>
        <ul className="storage-list">
          {DATABASE_ROWS.map((row) => (
            <li key={row} className="storage-row">
              <StorageText name={texts.databaseParts[row]} detail={texts.databaseHints[row]} />
              <StorageSize bytes={database[`${row}Bytes`]} />
            </li>
          ))}
        </ul>
        {database.canCompact ? (
          <p>{texts.compactBody(formatFileSize(database.freeBytes))}</p>
        ) : (
          <p className="muted">{texts.nothingToCompact}</p>
        )}
        <div className="storage-dialog__footer">
          <Button variant="secondary" onClick={() => onClose()}>
            {uiTexts.common.close}
          </Button>
          <Button disabled={!database.canCompact || isCompacting} onClick={compact}>
            {isCompacting ? texts.compacting : texts.compact}
          </Button>
        </div>
      </div>
    </Modal>
  );
}
