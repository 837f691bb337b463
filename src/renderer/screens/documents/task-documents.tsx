/*
 * Lists the documents of a task and lets the user link others, unlink them or go on to make one
 * from a template. One dialog state in TaskDocuments decides which dialog is open, and the link
 * dialog can hand over to the template dialog through it. Linking, moving and unlinking share
 * useLinkDocument, which sends one update with the new task id and then offers an undo. A document
 * that already belongs to another task takes a detour through a confirmation before the same call.
 */
import { formatDay } from '@qor/core/formats';
import { useState } from 'react';
import type { DocumentList, DocumentRecord } from '../../../shared/records/documents';
import type { TaskRecord } from '../../../shared/records/tasks';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useSave } from '../../client/use-action';
import { useDebounced } from '../../client/use-debounced';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { Icon } from '../../ui/icon';
import { IconButton } from '../../ui/icon-button';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { SEARCH_DELAY_MS, SearchInput } from '../../ui/search-input';
import { Skeleton } from '../../ui/skeleton';
import { dropRepeatedClick } from '../shared/drop-repeated-click';
import { DetailSection } from '../tasks/detail/detail-section';
import { ChooseTemplateDialog } from './choose-template-dialog';
import { DocumentRow, DocumentStatusChip } from './document-row';

/**
 * The most documents that the link dialog asks for at once. There is no paging: if the total is
 * larger, a hint asks the user to narrow the search.
 */
const LINK_DOCUMENT_LIMIT = 100;

const texts = uiTexts.document;

type Task = Pick<TaskRecord, 'id' | 'workspaceId'>;

/** Gives a document to a task, or to none, and offers to give it back to the one that it had. */
function useLinkDocument() {
  const save = useSave();
  const showToast = useUiStore((state) => state.showToast);
  // The former task id is taken from the record as it was listed and is not read again later.
  // Moving a document from task A to task B and undoing it therefore sends A, and undoing the link
  // of a document that had no task sends null.
  return ({ id, taskId: before }: DocumentRecord, taskId: string | null) =>
    save(async () => {
      // Awaited before the toast, so an update that fails is not announced as done and offers no
      // undo.
      await ipcClient.documents.update({ id, taskId });
      showToast({
        text: taskId ? texts.linked : texts.unlinked,
        action: {
          label: uiTexts.common.undo,
          // Calls the update directly and not through the returned function, so an undo does not
          // bring up another undo toast.
          run: () => save(() => ipcClient.documents.update({ id, taskId: before })),
        },
      });
    });
}

/** The documents that belong to a task. */
export function TaskDocuments({ task }: { task: Task }) {
  const query = useQuery(() => ipcClient.documents.list({ taskId: task.id }), task.id);
  const link = useLinkDocument();
  // One value instead of two flags, so the two dialogs can't be open together and switching from
  // one to the other is a single change.
  const [dialog, setDialog] = useState<'link' | 'template' | null>(null);
  const close = () => setDialog(null);
  return (
    <DetailSection title={texts.title}>
      <QueryView query={query} skeleton={<Skeleton style={{ height: '1.25rem' }} />}>
        {({ items }) =>
          items.length === 0 ? (
            <p className="muted">{texts.none}</p>
          ) : (
            <ul>
              {items.map((document) => (
                <DocumentRow key={document.id} document={document} canEdit>
                  <IconButton
                    icon="unlink"
                    label={texts.unlink(document.title)}
                    onClick={() => link(document, null)}
                  />
                </DocumentRow>
              ))}
            </ul>
          )
        }
      </QueryView>
      <div className="task-documents__buttons">
        <Button variant="secondary" onClick={() => setDialog('link')}>
          <Icon name="document" />
          {texts.add}
        </Button>
        <Button variant="secondary" onClick={() => setDialog('template')}>
          <Icon name="template" />
          {texts.fromTemplate}
        </Button>
      </div>
      {dialog === 'link' && (
        <LinkDocumentDialog task={task} onMake={() => setDialog('template')} onClose={close} />
      )}
      {dialog === 'template' && <ChooseTemplateDialog task={task} onClose={close} />}
    </DetailSection>
  );
}

interface LinkDocumentDialogProps {
  task: Task;
  /** The user wants a new document instead. */
  onMake(): void;
  onClose(): void;
}

function LinkDocumentDialog({ task, onMake, onClose }: LinkDocumentDialogProps) {
  const [typed, setTyped] = useState('');
  // Trimmed before the delay, so a space at the end does not count as a new search. Empty text
  // becomes undefined, which lists without a search and also selects the text for an empty list
  // below.
  const search = useDebounced(typed.trim(), SEARCH_DELAY_MS) || undefined;
  const filter = { workspaceId: task.workspaceId, search, equalFirst: true, limit: LINK_DOCUMENT_LIMIT };
  // The filter is a new object on each render, so its JSON text serves as the key: it stays equal
  // until the workspace or the delayed search changes.
  const query = useQuery(() => ipcClient.documents.list(filter), JSON.stringify(filter));
  const link = useLinkDocument();
  // The document of another task that waits for the user's confirmation; null while nothing is
  // being asked.
  const [toMove, setToMove] = useState<DocumentRecord | null>(null);

  async function take(document: DocumentRecord): Promise<void> {
    // Closes only when the link reports success; otherwise the dialog stays, with the search still
    // in it.
    if (await link(document, task.id)) onClose();
  }

  // The question is rendered inside this modal, so the search and the list stay mounted behind it,
  // and declining leads back to them as they were.
  return (
    <Modal title={texts.pick} placement="top" width={640} onClose={onClose}>
      <div className="document-pick">
        <SearchInput autoFocus label={texts.searchPlaceholder} value={typed} onChange={setTyped} />
        <QueryView query={query}>
          {(list) => (
            <DocumentPickList
              list={list}
              taskId={task.id}
              emptyText={search ? texts.noMatch : texts.nothingToPick}
              onPick={(document) => (document.taskId ? setToMove(document) : take(document))}
            />
          )}
        </QueryView>
        <div className="document-pick__footer">
          <span className="muted">{texts.notThere}</span>
          <Button variant="secondary" onClick={onMake}>
            <Icon name="template" />
            {texts.fromTemplate}
          </Button>
        </div>
      </div>
      {toMove && (
        <ConfirmDialog
          title={texts.moveTitle}
          body={texts.moveBody(toMove.title, toMove.taskTitle ?? '')}
          confirmLabel={texts.move}
          variant="primary"
          onConfirm={() => take(toMove)}
          onClose={() => setToMove(null)}
        />
      )}
    </Modal>
  );
}

interface DocumentPickListProps {
  list: DocumentList;
  /** Its own documents are left out. */
  taskId: string;
  emptyText: string;
  onPick(document: DocumentRecord): void;
}

function DocumentPickList({ list: { items, total }, taskId, emptyText, onPick }: DocumentPickListProps) {
  // The query covers the whole workspace, so the task's own documents are taken out here, after
  // the limit was applied: of 100 received with 3 own ones, 97 are offered.
  const others = items.filter((document) => document.taskId !== taskId);
  // The hint below compares the total with the documents received, not with the rows shown. A
  // total of 150 against 100 shows it; 2 of 2 does not, even if one of them was left out as the
  // task's own.
  return (
    <>
      {others.length === 0 ? (
        <p className="muted">{emptyText}</p>
      ) : (
        <ul className="document-pick__list">
          {others.map((document) => (
            <DocumentPickRow key={document.id} document={document} onPick={() => onPick(document)} />
          ))}
        </ul>
      )}
      {total > items.length && <p className="muted small">{texts.pickNarrow}</p>}
    </>
  );
}

function DocumentPickRow({ document, onPick }: { document: DocumentRecord; onPick(): void }) {
  const { title, number, typeName, documentDate, taskTitle } = document;
  // Facts that are missing are filtered out before the join, so no stray dots remain: a document
  // without number and task shows its type and date with one dot between them.
  const facts = [number, typeName, formatDay(documentDate), taskTitle && texts.belongsTo(taskTitle)];
  // On the button below, the capture handler runs before onClick, so dropRepeatedClick sees each
  // click before it can count as a pick.
  return (
    <li className="record-row">
      <button type="button" className="record-row__open" onClickCapture={dropRepeatedClick} onClick={onPick}>
        <Icon name="document" className="document-row__icon" />
        <span className="record-row__text">
          <span className="record-row__title one-line">{title}</span>
          <span className="record-row__context">
            <span className="one-line">{facts.filter(Boolean).join(' · ')}</span>
          </span>
        </span>
        <DocumentStatusChip document={document} />
      </button>
    </li>
  );
}
