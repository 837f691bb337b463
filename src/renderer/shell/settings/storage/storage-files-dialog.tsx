/*
 * Lists stored files of one kind with search, sorting and paging, and removes the chosen ones
 * after a confirmation. The browser component holds the search text, the sort order, the wanted
 * length and the choice; rows and the choose-all box change the choice, and the footer turns it
 * into one removal call. The choice is kept as whole entries and apart from the loaded list, so
 * the footer can count, size and remove files that the current search does not show.
 */
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import type { StorageKind } from '@qor/core/storage';
import { memo, useCallback, useState } from 'react';
import type { IpcPayload } from '../../../../shared/ipc-contract';
import type { StorageFileEntry, StorageFilePage } from '../../../../shared/records/storage';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { useDebounced } from '../../../client/use-debounced';
import { useQuery } from '../../../client/use-query';
import { FileKindBadge } from '../../../screens/shared/file-kind-badge';
import { LoadMoreButton } from '../../../screens/shared/load-more';
import { entryOf } from '../../../texts/entry-of';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { Chip } from '../../../ui/chip';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { EmptyState } from '../../../ui/empty-state';
import { Icon } from '../../../ui/icon';
import { IconButton } from '../../../ui/icon-button';
import { Select } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';
import { QueryView } from '../../../ui/query-view';
import { SEARCH_DELAY_MS, SearchInput } from '../../../ui/search-input';
import { SegmentedControl } from '../../../ui/segmented-control';
import { Skeleton } from '../../../ui/skeleton';
import type { StorageFileScope } from './storage-parts';
import { OWNER_OPENERS, StorageSize, StorageText } from './storage-row';

/**
 * Also the step by which the list grows, and the measure by which a shorter page is known to be
 * the last.
 */
const STORAGE_PAGE_SIZE = 50;
/** What one call can remove. */
const STORAGE_MAX_SELECTION = 500;

const texts = uiTexts.storage.manage;

type FileSort = keyof typeof texts.sorts;
/** By id, in the order in which they were chosen. A file stays chosen when a search no longer lists it. */
type Chosen = ReadonlyMap<string, StorageFileEntry>;

/**
 * Shared as the start and as the reset value, so it must not be changed in place; withToggled
 * works on a copy.
 */
const NOTHING_CHOSEN: Chosen = new Map();

/** Looks through stored files, one kind at a time, and deletes them for good. */
export function StorageFilesDialog({
  title,
  kinds,
  unusedOnly,
  onClose,
}: StorageFileScope & { onClose(): void }) {
  // The kind is also the key of the browser below, so switching it mounts a new one: search, sort
  // order, list length and choice start afresh. The choice therefore holds files of one kind, on
  // which the single confirmation text relies.
  const [kind, setKind] = useState(kinds[0]);
  return (
    <Modal title={title} width={880} className="storage-files" onClose={onClose}>
      <div className="storage-dialog">
        {kinds.length > 1 && (
          <SegmentedControl<StorageKind>
            label={title}
            items={kinds.map((choice) => [choice, entryOf(texts.tabs, choice) ?? choice])}
            value={kind}
            onChange={setKind}
          />
        )}
        <StorageFileBrowser key={kind} kind={kind} unusedOnly={unusedOnly} />
      </div>
    </Modal>
  );
}

/** From the first file on each time: a change may have moved any of them. */
async function loadStorageFiles(
  query: IpcPayload<'storage', 'files'>,
  wanted: number,
): Promise<StorageFilePage> {
  // With 120 files and 150 wanted, the offsets are 0, 50 and 100; the third page has 20 entries
  // and ends the loop.
  const items: StorageFileEntry[] = [];
  for (;;) {
    const page = await ipcClient.storage.files({ ...query, limit: STORAGE_PAGE_SIZE, offset: items.length });
    items.push(...page.items);
    // When the files end exactly at a page's edge, a further page comes back empty and ends the
    // loop. The total and the bytes are those of the last page read, while the items are all that
    // were gathered.
    if (page.items.length < STORAGE_PAGE_SIZE || items.length >= wanted) return { ...page, items };
  }
}

function withToggled(chosen: Chosen, file: StorageFileEntry): Chosen {
  const next = new Map(chosen);
  // delete tells whether the file was chosen: if so, this has already taken it out. If not, it is
  // added, unless 500 are chosen; then the click changes nothing.
  if (!next.delete(file.id) && next.size < STORAGE_MAX_SELECTION) next.set(file.id, file);
  return next;
}

function StorageFileBrowser({ kind, unusedOnly }: { kind: StorageKind; unusedOnly: boolean }) {
  const [typed, setTyped] = useState('');
  const [sort, setSort] = useState<FileSort>('size');
  // Only grows while this kind is open: a new search or sort order keeps the length that was
  // reached.
  const [wanted, setWanted] = useState(STORAGE_PAGE_SIZE);
  const [chosen, setChosen] = useState(NOTHING_CHOSEN);
  // Must stay the same function between renders, or the memoised rows would all draw again. It
  // reads the choice from the updater's argument, so it needs no dependency on it.
  const toggle = useCallback(
    (file: StorageFileEntry) => setChosen((before) => withToggled(before, file)),
    [],
  );

  // Trimmed before the delay, so a space at either end does not count as a new search.
  const search = useDebounced(typed.trim(), SEARCH_DELAY_MS);
  // An empty search leaves the key out altogether instead of sending an empty string.
  const filter = { kind, unusedOnly, sort, ...(search && { search }) };
  // The key names everything the loader depends on. Whatever is added to the call must go into it
  // too.
  const query = useQuery(() => loadStorageFiles(filter, wanted), JSON.stringify([filter, wanted]));

  // The button for more needs two things: files beyond the loaded ones, and a list that has
  // reached the wanted length. Right after a click 100 are wanted and 50 are there, so it stays
  // away until the list has caught up.
  const fileList = ({ items, total, bytes }: StorageFilePage) => (
    <>
      <div className="storage-files__summary">
        <ChooseAll files={items} chosen={chosen} onChange={setChosen} />
        <span className="muted">
          {(kind === 'removed' ? texts.removedTotal : texts.total)(total, formatFileSize(bytes))}
        </span>
      </div>
      <div className="storage-files__list">
        <ul aria-label={texts.files} className="storage-list">
          {items.map((file) => (
            <StorageFileRow key={file.id} file={file} isChosen={chosen.has(file.id)} onToggle={toggle} />
          ))}
        </ul>
        {items.length < total && items.length >= wanted && (
          <LoadMoreButton onMore={() => setWanted(wanted + STORAGE_PAGE_SIZE)} />
        )}
      </div>
    </>
  );

  // The footer stands outside the query's view, so a choice can still be removed while the list is
  // loading or a search finds nothing.
  return (
    <>
      <p className="muted">{(unusedOnly && entryOf(texts.unusedHints, kind)) || texts.hints[kind]}</p>
      <div className="storage-files__filters">
        <SearchInput label={texts.search} value={typed} onChange={setTyped} />
        <Select
          aria-label={texts.sort}
          value={sort}
          onChange={({ target }) => setSort(target.value as FileSort)}
        >
          {Object.entries(texts.sorts).map(([value, text]) => (
            <option key={value} value={value}>
              {text}
            </option>
          ))}
        </Select>
      </div>
      <QueryView query={query} skeleton={<Skeleton style={{ flex: 1 }} />}>
        {(page) =>
          page.items.length > 0 ? fileList(page) : <EmptyState title={search ? texts.noMatch : texts.empty} />
        }
      </QueryView>
      <RemovalFooter kind={kind} files={[...chosen.values()]} onRemoved={() => setChosen(NOTHING_CHOSEN)} />
    </>
  );
}

interface ChooseAllProps {
  files: readonly StorageFileEntry[];
  chosen: Chosen;
  onChange(chosen: Chosen): void;
}

/** Spares what a template needs, and the newest backups: those are deleted only one by one. */
function ChooseAll({ files, chosen, onChange }: ChooseAllProps) {
  const free = files.filter((file) => canRemove(file) && !isNewest(file));
  // Judged by what it can choose at most, or it could never be taken back in a longer list.
  const first = free.slice(0, STORAGE_MAX_SELECTION);
  // The length check matters because every() is true of an empty list. Unticking clears the whole
  // choice, files outside the present list included, and ticking replaces it with the first 500 at
  // most.
  const hasAll = first.length > 0 && first.every(({ id }) => chosen.has(id));
  return (
    <Checkbox
      label={texts.chooseAll(free.length)}
      checked={hasAll}
      disabled={free.length === 0}
      onChange={() => onChange(hasAll ? NOTHING_CHOSEN : new Map(first.map((file) => [file.id, file])))}
    />
  );
}

/** An item without a file is only there to be brought back. */
const canRemove = ({ fileName, isCurrent }: StorageFileEntry) => fileName !== '' && !isCurrent;

/**
 * Only asked of backups. Such a file can still be ticked in its own row, which goes by canRemove
 * alone.
 */
const isNewest = (file: StorageFileEntry) => file.kind === 'backup' && file.isNewest;

/** What these are called on the disk says nothing to anybody. */
function storageFileLabel(file: StorageFileEntry): string {
  // These two kinds are named by a text for their fileKind instead of the file name.
  if (file.kind === 'earlier' || file.kind === 'orphan') return texts.names[file.fileKind];
  // An item without a file has an empty name and goes by its owner's title, if it has an owner.
  return file.fileName || ('ownerTitle' in file ? file.ownerTitle : '');
}

function ownerText(file: StorageFileEntry): string {
  if (!('ownerId' in file)) return '';
  // These lists hold files of several kinds, so each row says which one it is.
  const isMixed = file.kind === 'removed' || file.kind === 'template';
  // Without a file the row's name is already the owner's title, so this says that there is no file
  // instead of repeating it.
  const title = file.fileName ? file.ownerTitle : uiTexts.document.noFile;
  // Parts that are false or empty drop out, so no separator is left hanging: a task's file shows
  // just the title and the workspace.
  return [isMixed && uiTexts.storage.kinds[file.fileKind], title, file.workspaceName]
    .filter(Boolean)
    .join(' · ');
}

/**
 * Looked up by fileKind. A kind without an entry here gets no restore button, even when the file
 * says its owner can be restored.
 */
const OWNER_RESTORERS: Partial<Record<string, (owner: { id: string }) => Promise<unknown>>> = {
  task: ipcClient.tasks.restore,
  document: ipcClient.documents.restore,
  template: ipcClient.templates.restore,
};

interface StorageFileRowProps {
  file: StorageFileEntry;
  isChosen: boolean;
  onToggle(file: StorageFileEntry): void;
}

/**
 * Memoised so that ticking one file in a long list draws only that row again; this holds while
 * onToggle stays the same function.
 */
const StorageFileRow = memo(function StorageFileRow({ file, isChosen, onToggle }: StorageFileRowProps) {
  const run = useAction();
  const label = storageFileLabel(file);
  // Copies of the vault hand the badge no file name, unlike files that belong to an owner.
  const isVaultCopy = file.kind === 'backup' || file.kind === 'earlier';
  return (
    <li className="storage-row">
      <label className="storage-files__choice">
        <input
          type="checkbox"
          aria-label={texts.choose(label)}
          checked={isChosen}
          disabled={!canRemove(file)}
          onChange={() => onToggle(file)}
        />
        <FileKindBadge fileName={isVaultCopy ? null : file.fileName || null} isSmall />
        <StorageText name={label} detail={ownerText(file)} />
      </label>
      {file.kind === 'backup' && <Chip>{texts.backupKinds[file.fileKind]}</Chip>}
      {isNewest(file) && <Chip color="green">{texts.newest}</Chip>}
      {file.isCurrent && <Chip>{texts.inUse}</Chip>}
      <span className="muted small figures">{formatDateTime(file.createdAt)}</span>
      <StorageSize bytes={file.sizeBytes} />
      <span className="storage-files__owner">
        {file.kind === 'removed' && file.canRestoreOwner && OWNER_RESTORERS[file.fileKind] && (
          <IconButton
            icon="undo"
            label={texts.restoreOwner(file.ownerTitle)}
            onClick={() => run(async () => OWNER_RESTORERS[file.fileKind]!({ id: file.ownerId }))}
          />
        )}
        {(file.kind === 'task' || file.kind === 'document') && (
          <IconButton
            icon="link"
            label={texts.openOwner(file.ownerTitle)}
            onClick={() => OWNER_OPENERS[file.fileKind]?.(file.ownerId)}
          />
        )}
      </span>
    </li>
  );
});

interface RemovalFooterProps {
  /**
   * Picks the confirmation text only; the removal call sends each file's own kind.
   */
  kind: StorageKind;
  files: readonly StorageFileEntry[];
  onRemoved(): void;
}

function RemovalFooter({ kind, files, onRemoved }: RemovalFooterProps) {
  const showToast = useUiStore((state) => state.showToast);
  const run = useAction();
  const [step, setStep] = useState<'idle' | 'asking' | 'removing'>('idle');
  // Adds up all chosen files, also those that the list does not show at the moment.
  const size = formatFileSize(files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0));

  async function remove(): Promise<void> {
    // Leaving "asking" takes the confirmation away, and the button stays disabled until the answer
    // is in.
    setStep('removing');
    const answer = await run(() =>
      ipcClient.storage.remove({ items: files.map(({ kind, id }) => ({ kind, id })) }),
    );
    // Comes before the check of the answer, so the button works again after a failure too. The
    // choice is then kept for another try.
    setStep('idle');
    if (!answer) return;
    // The choice is cleared even when some files could not be removed; the toast then adds their
    // number in the danger tone.
    onRemoved();
    const text = texts.removed(answer.removed, formatFileSize(answer.bytes));
    showToast(
      answer.failed > 0 ? { text: `${text} ${texts.failed(answer.failed)}`, tone: 'danger' } : { text },
    );
  }

  return (
    <div className="storage-dialog__footer">
      <p role="status">{files.length > 0 ? texts.chosen(files.length, size) : texts.noneChosen}</p>
      <Button
        variant="danger"
        disabled={files.length === 0 || step === 'removing'}
        onClick={() => setStep('asking')}
      >
        <Icon name="trash" />
        {step === 'removing' ? texts.removing : texts.remove}
      </Button>
      {step === 'asking' && (
        <ConfirmDialog
          title={texts.confirmTitle(files.length, size)}
          body={texts.confirms[kind]}
          confirmLabel={texts.remove}
          onConfirm={remove}
          onClose={() => setStep('idle')}
        />
      )}
    </div>
  );
}
