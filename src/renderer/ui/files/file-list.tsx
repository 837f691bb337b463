import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { useEffect, useId, useState } from 'react';
import { useBusy } from '../../client/use-busy';
import './files.css';
import type { AttachmentRecord } from '../../../shared/records/files';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../button';
import { ConfirmDialog } from '../confirm-dialog';
import { Icon } from '../icon';
import { IconButton } from '../icon-button';
import { preparePdfReader } from './render-pdf';

/** With the old Office kinds, whose view says what to do about them. */
const PREVIEWABLE = /\.(docx?|xlsx?|pptx?|pdf|png|jpe?g|gif|bmp|webp)$/i;

function isPreviewable(fileName: string): boolean {
  return PREVIEWABLE.test(fileName);
}

/** The calls that the attachments of a task and the files of a document have in common. */
interface FileService<Owner, File> {
  list(owner: Owner): Promise<File[]>;
  add(owner: Owner): Promise<unknown>;
  saveAs(file: { id: string }): Promise<unknown>;
  remove(file: { id: string }): Promise<unknown>;
}

interface FileListProps<Owner, File> {
  service: FileService<Owner, File>;
  owner: Owner;
  title: string;
  addLabel: string;
  /** The question before a file is removed. */
  removeBody: string;
  hint?: string;
  onView?(file: File): void;
  canEdit?(file: File): boolean;
  onEdit?(file: File): void;
}

/** The stored files of one task or document, as a section of its drawer. */
export function FileList<Owner, File extends AttachmentRecord>(props: FileListProps<Owner, File>) {
  const { service, owner, title, addLabel, removeBody, hint, onView, canEdit, onEdit } = props;
  const titleId = useId();
  const files = useQuery(() => service.list(owner), JSON.stringify(owner)).data ?? [];
  const [isBusy, whileBusy] = useBusy();
  const [saving, setSaving] = useState<File | null>(null);
  const [removing, setRemoving] = useState<File | null>(null);

  const hasPdf = files.some(({ fileName }) => /\.pdf$/i.test(fileName));
  useEffect(() => {
    if (hasPdf) requestIdleCallback(preparePdfReader);
  }, [hasPdf]);

  const row = (file: File) => (
    <li key={file.id} className="file-row">
      <Icon name="clip" className="muted" />
      <span className="file-row__name few-lines" title={file.fileName}>
        {file.fileName}
      </span>
      <span className="file-row__size muted small figures" title={formatDateTime(file.createdAt)}>
        {formatFileSize(file.sizeBytes)}
      </span>
      <span className="file-row__actions">
        {canEdit?.(file) && (
          <Button variant="ghost" onClick={() => onEdit?.(file)}>
            <Icon name="edit" size={14} />
            {uiTexts.common.edit}
          </Button>
        )}
        {onView && isPreviewable(file.fileName) && (
          <Button variant="ghost" onClick={() => onView(file)}>
            <Icon name="print" size={14} />
            {uiTexts.pages.view}
          </Button>
        )}
        <Button variant="ghost" disabled={isBusy} onClick={() => setSaving(file)}>
          {uiTexts.task.saveAs}
        </Button>
        <IconButton
          icon="trash"
          label={`${uiTexts.common.remove}: ${file.fileName}`}
          disabled={isBusy}
          onClick={() => setRemoving(file)}
        />
      </span>
    </li>
  );

  return (
    <section aria-labelledby={titleId} className="file-list">
      <h3 id={titleId}>{title}</h3>
      {hint && <p className="muted small">{hint}</p>}
      {files.length > 0 && <ul>{files.map(row)}</ul>}
      <div className="file-list__add">
        <Button variant="secondary" disabled={isBusy} onClick={() => whileBusy(() => service.add(owner))}>
          <Icon name="clip" />
          {addLabel}
        </Button>
        <p className="muted small">{isBusy ? uiTexts.common.loading : uiTexts.task.attachmentNote}</p>
      </div>
      {saving && (
        <ConfirmDialog
          title={uiTexts.task.saveAs}
          body={uiTexts.task.saveAsWarning}
          confirmLabel={uiTexts.task.saveAs}
          variant="primary"
          onConfirm={() => whileBusy(() => service.saveAs({ id: saving.id }))}
          onClose={() => setSaving(null)}
        />
      )}
      {removing && (
        <ConfirmDialog
          title={removing.fileName}
          body={removeBody}
          confirmLabel={uiTexts.common.remove}
          onConfirm={() => whileBusy(() => service.remove({ id: removing.id }))}
          onClose={() => setRemoving(null)}
        />
      )}
    </section>
  );
}
