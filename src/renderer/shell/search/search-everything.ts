/*
 * Asks for matching tasks and documents at once and returns the first of each, up to 30 and 20,
 * with the word they belong to.
 */
import type { DocumentRecord } from '../../../shared/records/documents';
import type { TaskRecord } from '../../../shared/records/tasks';
import { ipcClient } from '../../client/ipc-client';

const SEARCH_TASK_LIMIT = 30;
const SEARCH_DOCUMENT_LIMIT = 20;

export interface SearchAnswer {
  /** What was looked for. */
  search: string;
  tasks: readonly TaskRecord[];
  documents: readonly DocumentRecord[];
}

const NOTHING: SearchAnswer = Object.freeze({ search: '', tasks: [], documents: [] });

/** Looks through the tasks and documents of every workspace. */
export async function searchEverything(search: string): Promise<SearchAnswer> {
  // An empty word sends no request; every such call gets the same frozen object.
  if (!search) return NOTHING;
  // One failed request rejects the whole search.
  const [tasks, documents] = await Promise.all([
    ipcClient.tasks.list({ search, sort: 'updated', limit: SEARCH_TASK_LIMIT }),
    ipcClient.documents.list({ search, limit: SEARCH_DOCUMENT_LIMIT }),
  ]);
  return { search, tasks: tasks.items, documents: documents.items };
}
