/*
 * Takes documents out of the archive and into it. The export menu works on a filter and not on the
 * visible rows: it first reads every match in batches, then either writes them as table sheets or
 * collects the ids whose files are to be copied out. The files go only after a confirmation, the
 * list goes straight to the save call. The import button starts a take-over and is disabled while
 * one is running.
 */
import { MAX_PAGE_SIZE, MAX_TABLE_ROWS } from '@qor/core/limits';
import type { ColumnKind, TableSheet, TableValue } from '@qor/core/tables';
import { useState } from 'react';
import type { DocumentRecord } from '../../../../shared/records/documents';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { Icon } from '../../../ui/icon';
import { MoreMenu } from '../../shared/more-menu';
import { documentStatusLabel } from '../document-status';
import type { ArchiveFilter } from './archive-query';
import { takeOver, useTakeOver } from './take-over';

/** The documents that one call reads. */
const DOCUMENT_EXPORT_BATCH = MAX_PAGE_SIZE;

const texts = uiTexts.document;
/**
 * Read from the store once, outside React, because the export functions below are no components
 * and can't call hooks.
 */
const { showToast } = useUiStore.getState();

type ListColumn = keyof typeof texts.listColumns;
type CellOf = (document: DocumentRecord) => TableValue;

/**
 * Header and cell of a column stand together, and the order here is the order in the sheet. A new
 * column also needs a text in listColumns, and a kind below unless it is text.
 */
const DOCUMENT_LIST_COLUMNS: readonly (readonly [ListColumn, CellOf])[] = [
  ['title', ({ title }) => title],
  ['number', ({ number }) => number],
  ['type', ({ typeName }) => typeName ?? ''],
  ['status', documentStatusLabel],
  ['documentDate', ({ documentDate }) => documentDate],
  ['submittedOn', ({ submittedOn }) => submittedOn],
  ['completedOn', ({ completedOn }) => completedOn],
  ['expiresOn', ({ expiresOn }) => expiresOn],
  ['people', ({ people }) => people],
  ['location', ({ location }) => location],
  ['workspace', ({ workspaceName }) => workspaceName],
  ['files', ({ fileCount }) => fileCount],
];

const COLUMN_KINDS: Partial<Record<ListColumn, ColumnKind>> = {
  documentDate: 'date',
  submittedOn: 'date',
  completedOn: 'date',
  expiresOn: 'date',
  files: 'number',
};

/** As many sheets as it takes: a table that is sent has its limit. */
function documentListSheets(documents: readonly DocumentRecord[]): TableSheet[] {
  const columns = DOCUMENT_LIST_COLUMNS.map(([name]) => ({
    header: texts.listColumns[name],
    kind: COLUMN_KINDS[name] ?? 'text',
  }));
  // Rows and headers are mapped from the same list, which keeps each value under its header.
  const rows = documents.map((document) => DOCUMENT_LIST_COLUMNS.map(([, cellOf]) => cellOf(document)));
  // Rounding up gives the last, partly filled sheet. If the limit were 1000, 2500 rows would make
  // three sheets of 1000, 1000 and 500. No rows make no sheets.
  return Array.from({ length: Math.ceil(rows.length / MAX_TABLE_ROWS) }, (_, index) => {
    const own = rows.slice(index * MAX_TABLE_ROWS, (index + 1) * MAX_TABLE_ROWS);
    return { name: texts.title, title: texts.archive, isLandscape: true, blocks: [{ columns, rows: own }] };
  });
}

/** Every match, newest first: an export doesn't depend on what is on screen. */
async function fetchAllDocuments(filter: ArchiveFilter): Promise<DocumentRecord[]> {
  const documents: DocumentRecord[] = [];
  for (;;) {
    // Counts what has really arrived, so a page shorter than the batch leaves no gap before the
    // next one.
    const offset = documents.length;
    const page = await ipcClient.documents.list({ ...filter, limit: DOCUMENT_EXPORT_BATCH, offset });
    documents.push(...page.items);
    // The empty page is a second way out: if documents vanish during the reading, the total may
    // never be reached, and the loop would go on forever. With a total of 250 and pages of 100,
    // the offsets are 0, 100 and 200.
    if (documents.length >= page.total || page.items.length === 0) return documents;
  }
}

/**
 * The file count is checked here, after reading, so all matches are fetched even if few of them
 * have files.
 */
async function idsWithFiles(filter: ArchiveFilter): Promise<string[]> {
  const documents = await fetchAllDocuments(filter);
  return documents.filter(({ fileCount }) => fileCount > 0).map(({ id }) => id);
}

async function exportFiles(ids: string[]): Promise<void> {
  if (ids.length === 0) return;
  const answer = await ipcClient.documents.exportFiles({ ids });
  if (answer.canceled) return;
  const text = texts.exported(answer.count);
  const failures = answer.failed.length;
  // Failures don't hide the success: one toast names both numbers, and the danger tone is used as
  // soon as one file has failed.
  showToast(failures > 0 ? { text: `${text}. ${texts.exportFailed(failures)}`, tone: 'danger' } : { text });
}

/** Asks before the files of these documents leave the vault. */
export function ExportFilesDialog({ ids, onClose }: { ids: string[]; onClose(): void }) {
  const run = useAction();
  return (
    <ConfirmDialog
      title={texts.exportFiles}
      body={texts.exportWarning(ids.length)}
      confirmLabel={texts.chooseFolder}
      variant="primary"
      onConfirm={() => run(() => exportFiles(ids))}
      onClose={onClose}
    />
  );
}

async function exportList(filter: ArchiveFilter): Promise<void> {
  // All documents are read before the save call, so a canceled save comes after that work and ends
  // without a toast.
  const sheets = documentListSheets(await fetchAllDocuments(filter));
  const { canceled } = await ipcClient.tables.save({ title: texts.archive, sheets });
  if (!canceled) showToast({ text: texts.listExported });
}

export function DocumentExportMenu({ filter, total }: { filter: ArchiveFilter; total: number }) {
  const run = useAction();
  // Null means that no dialog is open. The ids are kept here so that the question can name their
  // number and the export then takes exactly the documents asked about.
  const [askedIds, setAskedIds] = useState<string[] | null>(null);
  // Stands after the hooks, which must run in the same order on each render, even when the menu is
  // hidden.
  if (total === 0) return null;
  return (
    <>
      <MoreMenu
        label={texts.exportMenu}
        text={texts.exportMenu}
        items={[
          {
            label: texts.exportFiles,
            icon: 'download',
            // The ids are read before the dialog appears. If the reading fails, the state stays
            // null and nothing is asked.
            onSelect: () => run(async () => setAskedIds(await idsWithFiles(filter))),
          },
          { label: texts.exportList, icon: 'grid', onSelect: () => run(() => exportList(filter)) },
        ]}
      />
      {askedIds && <ExportFilesDialog ids={askedIds} onClose={() => setAskedIds(null)} />}
    </>
  );
}

/** Makes a document of each chosen file; `typeId` is "" for documents without a type. */
export function DocumentImportButton({ workspaceId, typeId }: { workspaceId: string; typeId: string }) {
  const run = useAction();
  // The flag comes from the take-over's own state and not from this button, and it drives both the
  // disabled state and the label.
  const isBusy = useTakeOver((state) => state.isRunning);
  const start = () => run(() => takeOver(workspaceId, typeId));

  return (
    <Button variant="secondary" title={texts.importHint} disabled={isBusy} onClick={start}>
      <Icon name="archive" />
      {isBusy ? uiTexts.common.loading : texts.import}
    </Button>
  );
}
