/*
 * Searches tasks and documents while the user types and shows the first matches in two lists. The
 * typed text is trimmed and delayed, the settled text goes to the query, and searchEverything asks
 * for both kinds at once. Its answer carries the word it belongs to, which lets the dialog tell an
 * empty result from a search that hasn't been made.
 */
import { MAX_SEARCH_LENGTH } from '@qor/core/limits';
import { type ReactNode, useId, useState } from 'react';
import type { DocumentRecord } from '../../../shared/records/documents';
import type { TaskRecord } from '../../../shared/records/tasks';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useDebounced } from '../../client/use-debounced';
import { useQuery } from '../../client/use-query';
import { DocumentRow } from '../../screens/documents/document-row';
import { TaskRow } from '../../screens/tasks/task-row';
import { uiTexts } from '../../texts/ui-texts';
import { TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import './search-dialog.css';

const SEARCH_TASK_LIMIT = 30;
const SEARCH_DOCUMENT_LIMIT = 20;

interface SearchAnswer {
  /** What was looked for. */
  search: string;
  tasks: Found<TaskRecord>;
  documents: Found<DocumentRecord>;
}

/** The first of all that was found. */
interface Found<Item> {
  items: readonly Item[];
  /**
   * Counts all matches, not the length of items: 34 found with 30 sent leaves 4 to announce.
   */
  total: number;
}

const NONE = Object.freeze({ items: [], total: 0 });
const NOTHING: SearchAnswer = Object.freeze({ search: '', tasks: NONE, documents: NONE });

/** Looks through the tasks and documents of every workspace. */
async function searchEverything(search: string): Promise<SearchAnswer> {
  // An empty field sends no request. The answer then has an empty search, which keeps the message
  // for no results away.
  if (!search) return NOTHING;
  // Both requests run side by side; if either fails, the whole search fails.
  const [tasks, documents] = await Promise.all([
    ipcClient.tasks.list({ search, equalFirst: true, sort: 'updated', limit: SEARCH_TASK_LIMIT }),
    ipcClient.documents.list({ search, equalFirst: true, limit: SEARCH_DOCUMENT_LIMIT }),
  ]);
  return { search, tasks, documents };
}

const SEARCH_DELAY_MS = 150;

export function SearchDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  const [typed, setTyped] = useState('');
  // Trimmed before the delay, so a space typed after a word doesn't lead to another search.
  const text = useDebounced(typed.trim(), SEARCH_DELAY_MS);
  const { data } = useQuery(() => searchEverything(text), text);
  // Undefined before the first answer and '' for NOTHING, so an empty result counts only for a
  // word that was searched. The message below checks text as well, which hides it once the field
  // is cleared.
  const isEmpty = data?.search && data.tasks.total === 0 && data.documents.total === 0;

  return (
    <Modal title={uiTexts.nav.search} placement="top" width={640} onClose={closeDialog}>
      <div className="search-field">
        <TextInput
          autoFocus
          maxLength={MAX_SEARCH_LENGTH}
          placeholder={uiTexts.search.placeholder}
          aria-label={uiTexts.search.placeholder}
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
        />
      </div>
      <SearchResultSection title={uiTexts.search.tasks} found={data?.tasks}>
        {(task) => <TaskRow key={task.id} task={task} showWorkspace showStatus opensFirst />}
      </SearchResultSection>
      <SearchResultSection title={uiTexts.search.documents} found={data?.documents}>
        {(document) => <DocumentRow key={document.id} document={document} showWorkspace />}
      </SearchResultSection>
      {text && isEmpty && <p className="search-empty">{uiTexts.search.empty}</p>}
    </Modal>
  );
}

interface SearchResultSectionProps<Item> {
  title: string;
  found: Found<Item> | undefined;
  children(item: Item): ReactNode;
}

/**
 * The default covers the time before data arrives. A section without items leaves out its heading
 * too.
 */
function SearchResultSection<Item>({ title, found = NONE, children }: SearchResultSectionProps<Item>) {
  const titleId = useId();
  const { items, total } = found;
  if (items.length === 0) return null;
  return (
    <section className="search-results" aria-labelledby={titleId}>
      <h3 id={titleId}>{title}</h3>
      <ul>{items.map(children)}</ul>
      {total > items.length && <p className="muted small">{uiTexts.search.more(total - items.length)}</p>}
    </section>
  );
}
