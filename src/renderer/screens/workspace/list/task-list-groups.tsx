import { parseDateKey } from '@qor/core/dates';
import { useMemo } from 'react';
import './task-list-groups.css';
import { useToday } from '../../../client/use-now';
import { uiTexts } from '../../../texts/ui-texts';
import { useWorkspace } from '../workspace-context';
import { TaskGroupSection } from './task-group-section';
import { type TaskGrouping, taskGroups } from './task-groups';
import { TaskListHeader } from './task-list-header';
import type { LoadedTaskList } from './use-task-list';

export function TaskListGroups({ list, grouping }: { list: LoadedTaskList; grouping: TaskGrouping }) {
  const { classifications } = useWorkspace();
  const today = useToday();
  const groups = useMemo(
    () =>
      taskGroups(list, { grouping, classifications, unit: list.unit, now: parseDateKey(today).getTime() }),
    [list, grouping, classifications, today],
  );
  const { items, total, running } = list;
  return (
    <div className="task-list-groups">
      <div className="task-list-groups__head">
        <p className="task-list-groups__count">
          {uiTexts.task.count(total)}
          {running.total > 0 && `, ${uiTexts.task.runningCount(running.total)}`}
        </p>
        <TaskListHeader />
      </div>
      {groups.map((group) => (
        <TaskGroupSection key={group.key} group={group} showCount={items.length === total} />
      ))}
    </div>
  );
}
