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
 * others its last days would look free. As many as there were the last time are asked for at once.
 */
export async function loadCalendarTasks(
  request: CalendarRequest,
  lastTotal: number,
  showPart: (part: CalendarTaskList) => void,
): Promise<CalendarTaskList> {
  const pages: Promise<TaskList>[] = [];
  function askFor(total: number): void {
    const count = Math.min(MAX_PAGES, Math.ceil(total / MAX_PAGE_SIZE));
    for (let page = pages.length; page < count; page++) {
      const offset = page * MAX_PAGE_SIZE;
      pages.push(ipcClient.tasks.list({ ...request, sort: 'due', limit: MAX_PAGE_SIZE, offset }));
    }
  }

  askFor(lastTotal || 1);
  const { items, total } = await pages[0]!;
  askFor(total);
  if (pages.length > 1) showPart({ items, total, isPart: true });
  const lists = await Promise.all(pages);
  return { items: lists.flatMap((list) => list.items), total, isPart: false };
}
