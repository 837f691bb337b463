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
  tasks: readonly TaskRecord[];
  documents: readonly DocumentRecord[];
}

const NOTHING: SearchAnswer = Object.freeze({ search: '', tasks: [], documents: [] });

/** Looks through the tasks and documents of every workspace. */
async function searchEverything(search: string): Promise<SearchAnswer> {
  if (!search) return NOTHING;
  const [tasks, documents] = await Promise.all([
    ipcClient.tasks.list({ search, sort: 'updated', limit: SEARCH_TASK_LIMIT }),
    ipcClient.documents.list({ search, limit: SEARCH_DOCUMENT_LIMIT }),
  ]);
  return { search, tasks: tasks.items, documents: documents.items };
}

const SEARCH_DELAY_MS = 150;

export function SearchDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  const [typed, setTyped] = useState('');
  const text = useDebounced(typed.trim(), SEARCH_DELAY_MS);
  const { data } = useQuery(() => searchEverything(text), text);
  const isEmpty = data?.search && data.tasks.length === 0 && data.documents.length === 0;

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
      <SearchResultSection title={uiTexts.search.tasks}>
        {data?.tasks.map((task) => (
          <TaskRow key={task.id} task={task} showWorkspace showStatus opensFirst />
        ))}
      </SearchResultSection>
      <SearchResultSection title={uiTexts.search.documents}>
        {data?.documents.map((document) => (
          <DocumentRow key={document.id} document={document} showWorkspace />
        ))}
      </SearchResultSection>
      {text && isEmpty && <p className="search-empty">{uiTexts.search.empty}</p>}
    </Modal>
  );
}

function SearchResultSection({ title, children }: { title: string; children?: readonly ReactNode[] }) {
  const titleId = useId();
  if (!children?.length) return null;
  return (
    <section className="search-results" aria-labelledby={titleId}>
      <h3 id={titleId}>{title}</h3>
      <ul>{children}</ul>
    </section>
  );
}
