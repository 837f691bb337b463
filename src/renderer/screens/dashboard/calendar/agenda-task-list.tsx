/*
 * Lists calendar tasks as rows keyed by task id, so a task may occur only once in items; isDueDay
 * applies to the whole list.
 */
import { AgendaTaskRow } from './agenda-task-row';
import type { CalendarTask } from './calendar-tasks';

interface AgendaTaskListProps {
  items: readonly CalendarTask[];
  isDueDay?: boolean;
  showWorkspace: boolean;
  onHide(taskId: string): void;
}

export function AgendaTaskList({ items, isDueDay = false, ...row }: AgendaTaskListProps) {
  return (
    <ul>
      {items.map((item) => (
        <AgendaTaskRow key={item.task.id} item={item} isDueDay={isDueDay} {...row} />
      ))}
    </ul>
  );
}
