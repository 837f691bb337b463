/*
 * Shows how much room the data takes, split by part, by workspace and by largest file, and offers
 * ways to free some. One query loads the summary that the cards draw from; they keep no copy of
 * it. A click on a part or a cleanup row is turned into a detail, held in the tab, and that detail
 * decides which dialog is shown. Compacting the database reloads the query when it is done, so the
 * figures are counted anew. The bars get their widths from plain byte counts, with guards for
 * empty and disagreeing figures.
 */
import { colorVar } from '@qor/core/colors';
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { useState } from 'react';
import type { LargestFile, StorageSummary, StoredFileKind } from '../../../../shared/records/storage';
import './storage.css';
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { classes } from '../../../ui/classes';
import { ColorDot } from '../../../ui/color-dot';
import { EmptyState } from '../../../ui/empty-state';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';
import { QueryView } from '../../../ui/query-view';
import { Section } from '../../../ui/section';
import { Skeleton } from '../../../ui/skeleton';
import { DatabaseCompactDialog } from './database-compact-dialog';
import { StorageFilesDialog } from './storage-files-dialog';
import {
  type CleanupKey,
  cleanupDetail,
  cleanupRows,
  formatShare,
  partDetail,
  type StorageDetail,
  type StoragePart,
  type StoragePartKey,
  storageParts,
  sumOf,
} from './storage-parts';
import { OWNER_OPENERS, StorageSize, StorageText } from './storage-row';

/**
 * The comparison is strict: exactly this many free bytes is not low yet, one byte fewer is.
 */
const LOW_DISK_BYTES = 2 * 1024 ** 3;

/**
 * Every kind must have an icon, or this does not compile, unlike the openers, which may lack a
 * kind.
 */
const OWNER_KIND_ICONS: Readonly<Record<StoredFileKind, IconName>> = Object.freeze({
  task: 'clip',
  document: 'document',
  template: 'template',
  report: 'chart',
});

const texts = uiTexts.storage;

/**
 * A CSS width as a share of the whole: 50 of 200 gives 25%. The floor of 1 keeps a whole of zero
 * from dividing 0 by 0, which would put NaN into the style.
 */
const widthOf = (bytes: number, whole: number) => `${(bytes / Math.max(1, whole)) * 100}%`;

/** How much room the data takes on this computer, and how to give some back. */
export function StorageSettingsTab() {
  const query = useQuery(() => ipcClient.storage.get(), 'storage');
  // Null means that no dialog is open, 'database' asks for the compact dialog, and anything else
  // is an object spread as props into the files dialog. Both cards write to this one state, so two
  // dialogs are never open together.
  const [detail, setDetail] = useState<StorageDetail | null>(null);
  const close = () => setDetail(null);
  return (
    <QueryView query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
      {(summary) => (
        <>
          <TotalCard
            summary={summary}
            onRefresh={query.reload}
            onOpen={(key) => setDetail(partDetail(key))}
          />
          <CleanupCard unused={summary.unused} onOpen={(key) => setDetail(cleanupDetail(key))} />
          <Section title={texts.byWorkspace}>
            <StorageByWorkspace workspaces={summary.workspaces} />
          </Section>
          <Section title={texts.largest}>
            <LargestFilesList files={summary.largest} />
          </Section>
          <p className="muted small">{texts.note}</p>
          {detail === 'database' ? (
            <DatabaseCompactDialog database={summary.database} onDone={query.reload} onClose={close} />
          ) : (
            detail && <StorageFilesDialog {...detail} onClose={close} />
          )}
        </>
      )}
    </QueryView>
  );
}

interface TotalCardProps {
  summary: StorageSummary;
  onRefresh(): void;
  onOpen(key: StoragePartKey): void;
}

/**
 * The hint counts the files of all kinds, removed ones included. The bar gets the same total as
 * the headline, but the parts may add up to more than it.
 */
function TotalCard({ summary, onRefresh, onOpen }: TotalCardProps) {
  const run = useAction();
  const { totalBytes, kinds, disk } = summary;
  return (
    <Section className="form-card">
      <div className="storage-total">
        <div className="storage-total__text">
          <p className="muted">{texts.total}</p>
          <p className="storage-total__size">{formatFileSize(totalBytes)}</p>
          <p className="muted small">{texts.totalHint(sumOf(Object.values(kinds), 'count'))}</p>
        </div>
        <Button variant="secondary" onClick={() => run(() => ipcClient.backup.openFolder())}>
          <Icon name="archive" />
          {texts.openBackups}
        </Button>
        <Button variant="secondary" onClick={() => onRefresh()}>
          <Icon name="redo" />
          {texts.refresh}
        </Button>
      </div>
      <StorageUsageBar parts={storageParts(summary)} total={totalBytes} onOpen={onOpen} />
      <p className="muted small">{texts.partsHint}</p>
      <DiskUsage disk={disk} total={totalBytes} />
    </Section>
  );
}

interface StorageUsageBarProps {
  parts: readonly StoragePart[];
  total: number;
  onOpen(key: StoragePartKey): void;
}

/**
 * Draws the same parts twice, as a bar and as a legend of buttons. Shares are taken of the total
 * or of the sum of the parts, whichever is larger, so together they do not pass the whole: with a
 * total of 1000 and parts adding up to 1200, a part of 600 is shown as 50%, not 60%.
 */
function StorageUsageBar({ parts, total, onOpen }: StorageUsageBarProps) {
  // Shared by the bar and the legend, so that pointing at a legend row fades the other segments
  // too.
  const [hovered, setHovered] = useState<StoragePartKey | null>(null);
  const hover = (key: StoragePartKey) => ({
    onPointerEnter: () => setHovered(key),
    onPointerLeave: () => setHovered(null),
  });
  // A file is counted with its record, also while it has yet to come from another computer.
  const whole = Math.max(
    total,
    parts.reduce((sum, { bytes }) => sum + bytes, 0),
  );
  // Serves as the tooltip of a segment and, joined over all parts, as the label of the bar for
  // screen readers. That label also names parts of zero bytes, which get no segment, as a flex
  // item without growth would have nothing to show.
  const describe = ({ key, bytes }: StoragePart) => `${texts.parts[key]}: ${formatFileSize(bytes)}`;
  return (
    <>
      <div role="img" aria-label={parts.map(describe).join(', ')} className="storage-bar storage-bar--parts">
        {parts
          .filter(({ bytes }) => bytes > 0)
          .map((part) => (
            <span
              key={part.key}
              title={describe(part)}
              className={classes(hovered && hovered !== part.key && 'storage-bar__faded')}
              style={{ flexGrow: part.bytes, background: colorVar(part.color) }}
              {...hover(part.key)}
            />
          ))}
      </div>
      <ul className="storage-legend">
        {parts.map(({ key, color, bytes, detail }) => (
          <li key={key}>
            <button type="button" className="storage-row" onClick={() => onOpen(key)} {...hover(key)}>
              <ColorDot color={color} />
              <StorageText name={texts.parts[key]} detail={detail} />
              <span className="storage-legend__figures">
                <StorageSize bytes={bytes} />
                <span className="muted small">{formatShare(bytes, whole)}</span>
              </span>
              <Icon name="right" className="muted" />
            </button>
          </li>
        ))}
      </ul>
    </>
  );
}

/**
 * Shows nothing when the summary has no disk figures. Otherwise the bar holds our own data and
 * then everything else, and what stays unfilled is the free space.
 */
function DiskUsage({ disk, total }: { disk: StorageSummary['disk']; total: number }) {
  if (!disk) return null;
  const { totalBytes, freeBytes } = disk;
  const isLow = freeBytes < LOW_DISK_BYTES;
  // With 100 in all, 30 free and 10 of our own, 60 belongs to others. The figures need not agree:
  // with 95 free the result would be -5, an invalid width, so it stops at zero.
  const otherBytes = Math.max(0, totalBytes - freeBytes - total);
  return (
    <div className="storage-disk">
      <p className="storage-disk__head">
        <span>{texts.disk}</span>
        <span className={isLow ? 'storage-disk__low' : 'muted'}>
          {texts.diskFree(formatFileSize(freeBytes), formatFileSize(totalBytes))}
        </span>
      </p>
      <div className="storage-bar">
        <span className="storage-disk__own" style={{ width: widthOf(total, totalBytes) }} />
        <span className="storage-disk__other" style={{ width: widthOf(otherBytes, totalBytes) }} />
      </div>
      <p className="muted small">{isLow ? texts.diskLow : texts.diskHint}</p>
    </div>
  );
}

/**
 * Lists what can be freed, or says that there is nothing when no rows come back. The heading adds
 * up exactly the rows shown below it.
 */
function CleanupCard({
  unused,
  onOpen,
}: {
  unused: StorageSummary['unused'];
  onOpen(key: CleanupKey): void;
}) {
  // Opening the database row leads to compacting, the others to a list of files to look through,
  // which is why the button text differs by key.
  const rows = cleanupRows(unused);
  if (rows.length === 0) {
    return (
      <Section title={texts.cleanupTitle}>
        <p className="storage-clean">
          <Icon name="check" />
          {texts.clean}
        </p>
      </Section>
    );
  }
  return (
    <Section title={texts.cleanup(formatFileSize(sumOf(rows, 'bytes')))}>
      <ul className="storage-list">
        {rows.map(({ key, count, bytes }) => (
          <li key={key} className="storage-row">
            <StorageText name={texts.unused[key](count)} detail={texts.unusedHints[key]} />
            <StorageSize bytes={bytes} />
            <Button variant="secondary" onClick={() => onOpen(key)}>
              {key === 'database' ? texts.compact : texts.look}
            </Button>
          </li>
        ))}
      </ul>
    </Section>
  );
}

function StorageByWorkspace({ workspaces }: Pick<StorageSummary, 'workspaces'>) {
  // Bars are measured against the largest workspace, not the total: 200 and 50 fill 100% and 25%.
  // Without workspaces this is -Infinity, which goes unused because no row is drawn.
  const most = Math.max(...workspaces.map(({ bytes }) => bytes));
  return (
    <ul className="storage-workspaces">
      {workspaces.map(({ id, name, color, count, bytes }) => (
        <li key={id}>
          <div className="storage-row">
            <ColorDot color={color} />
            <StorageText name={name} />
            <span className="muted small">{texts.files(count)}</span>
            <StorageSize bytes={bytes} />
          </div>
          <div className="storage-bar">
            <span style={{ width: widthOf(bytes, most), background: colorVar(color) }} />
          </div>
        </li>
      ))}
    </ul>
  );
}

/**
 * The key joins kind and id, so equal ids in two kinds do not clash.
 */
function LargestFilesList({ files }: { files: readonly LargestFile[] }) {
  if (files.length === 0) return <EmptyState title={texts.noFiles} hint={texts.noFilesHint} />;
  return (
    <ul className="storage-list">
      {files.map((file) => (
        <li key={`${file.kind}:${file.id}`}>
          <LargestFileRow file={file} />
        </li>
      ))}
    </ul>
  );
}

/**
 * The detail line drops a missing owner title or workspace before joining, so no stray separator
 * is left behind.
 */
function LargestFileRow({ file }: { file: LargestFile }) {
  const { kind, fileName, ownerId, ownerTitle, workspaceName, createdAt, sizeBytes } = file;
  const open = OWNER_OPENERS[kind];
  const content = (
    <>
      <Icon name={OWNER_KIND_ICONS[kind]} className="muted" />
      <StorageText
        name={fileName}
        detail={[texts.kinds[kind], ownerTitle, workspaceName].filter(Boolean).join(' · ')}
      />
      <span className="muted small figures">{formatDateTime(createdAt)}</span>
      <StorageSize bytes={sizeBytes} />
    </>
  );
  // Templates and reports have no opener, so their row is a plain block. A button there could take
  // the focus but would do nothing.
  if (!open) return <div className="storage-row">{content}</div>;
  // Opens the record that the file belongs to, hence the owner's id and not the file's.
  return (
    <button type="button" className="storage-row" onClick={() => open(ownerId)}>
      {content}
    </button>
  );
}
