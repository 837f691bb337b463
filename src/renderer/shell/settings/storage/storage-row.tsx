/*
 * Shared parts of a storage row: its name with an optional detail, its formatted size, and the
 * lookup from a file's kind to the action that opens its owner.
 */
import { formatFileSize } from '@qor/core/formats';
import type { StoredFileKind } from '../../../../shared/records/storage';
import { useUiStore } from '../../../client/ui-state';

/**
 * Taken once when the module loads, without a hook, so store changes re-render nothing here.
 */
const { openTask, openDocument } = useUiStore.getState();

/** Templates have no drawer. */
export const OWNER_OPENERS: Partial<Record<StoredFileKind, (ownerId: string) => void>> = Object.freeze({
  task: openTask,
  document: openDocument,
});

/** Takes the room that the figures of its row leave. */
export function StorageText({ name, detail }: { name: string; detail?: string }) {
  return (
    <span className="storage-row__text">
      <span className="one-line" title={name}>
        {name}
      </span>
      {detail && <span className="storage-row__detail muted small">{detail}</span>}
    </span>
  );
}

export function StorageSize({ bytes }: { bytes: number }) {
  return <span className="storage-row__size figures">{formatFileSize(bytes)}</span>;
}
