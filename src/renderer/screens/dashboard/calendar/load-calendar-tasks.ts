import { MAX_PAGE_SIZE } from '@qor/core/limits';
import type { TaskList } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';

const MAX_PAGES = 10;

interface CalendarRequest {
  workspaceId: string | undefined;
  activeFrom: string;
  activeTo: string;
}

export interface CalendarTaskList extends TaskList {
  /** More tasks are on their way. */
  isPart: boolean;
}

/**
 * The tasks that lie on the days of a calendar. A crowded month has more of them than one call gives: without the
 * others its last days would look free.
 */
export async function loadCalendarTasks(
  request: CalendarRequest,
  showPart: (part: CalendarTaskList) => void,
): Promise<CalendarTaskList> {
  const loadPage = (page: number) =>
    ipcClient.tasks.list({ ...request, sort: 'due', limit: MAX_PAGE_SIZE, offset: page * MAX_PAGE_SIZE });

  const { items, total } = await loadPage(0);
  const pages = Math.min(MAX_PAGES, Math.ceil(total / MAX_PAGE_SIZE));
  if (pages > 1) showPart({ items, total, isPart: true });
  const rest: Promise<TaskList>[] = [];
  for (let page = 1; page < pages; page++) rest.push(loadPage(page));
  const others = (await Promise.all(rest)).flatMap((page) => page.items);
  return { items: [...items, ...others], total, isPart: false };
}
