/*
 * Lists backups with their time, origin and size, or says that there are none.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import type { BackupListItem } from '../../../../shared/records/backups';
import { uiTexts } from '../../../texts/ui-texts';
import './backup-list.css';

/**
 * Doesn't sort: the order is the caller's. File names are the React keys, so the same name must
 * not come twice.
 */
export function BackupList({ backups }: { backups: readonly BackupListItem[] }) {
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
