/*
 * Draws the loaded task list: a line with the totals, the column captions and then one section per
 * group from taskGroups. The groups are worked out again only when the list, the grouping, the
 * classifications or the day changes.
 */
import { parseDateKey } from '@qor/core/dates';
import { useMemo } from 'react';
import './task-list.css';
import { useToday } from '../../../client/use-now';
import { uiTexts } from '../../../texts/ui-texts';
import { ListGroup } from '../../shared/list-group';
import { useWorkspace } from '../workspace-context';
import { type TaskGroup, type TaskGrouping, taskGroups } from './task-groups';
import type { LoadedTaskList } from './task-loading';
import { WorkspaceTaskRow } from './workspace-task-row';

export function TaskListGroups({ list, grouping }: { list: LoadedTaskList; grouping: TaskGrouping }) {
  const { classifications } = useWorkspace();
  const today = useToday();
  // The time handed over is derived from the day, not from the clock, so the groups stay memoized
  // through the day and 'overdue' and today's title move on when the day changes.
  const groups = useMemo(
    () =>
      taskGroups(list, { grouping, classifications, unit: list.unit, now: parseDateKey(today).getTime() }),
    [list, grouping, classifications, today],
  );
  // Here items and total leave out the running tasks. With 50 of 80 tasks loaded, no group shows a
  // count, while the line at the top still gives the full 80.
  const { items, total, running } = list;
  return (
    <div className="task-list-groups">
      <div className="task-list-groups__head">
        <p>
          {uiTexts.task.count(total)}
          {running.total > 0 && `, ${uiTexts.task.runningCount(running.total)}`}
        </p>
        <TaskListHeader />
      </div>
      {groups.map((group) => (
        // A count would be too low while some tasks are not loaded yet.
        <TaskGroupSection key={group.key} group={group} showCount={items.length === total} />
      ))}
    </div>
  );
}

function TaskGroupSection({ group, showCount }: { group: TaskGroup; showCount: boolean }) {
  const { key, title, color, items, showSpan } = group;
  return (
    <ListGroup title={title} color={color} showCount={showCount} isAlert={key === 'overdue'}>
      {items.map((task) => (
        <WorkspaceTaskRow key={task.id} task={task} showSpan={showSpan} />
      ))}
    </ListGroup>
  );
}

/** For the eye only: each row says what its values are. */
function TaskListHeader() {
  // The keys of the column texts become the class names and their order the order of the captions,
  // so renaming or moving a key there also changes the layout here.
  return (
    <div className="task-list-header task-columns" aria-hidden="true">
      {Object.entries(uiTexts.task.columns).map(([name, caption]) => (
        <span key={name} className={`task-columns__${name}`}>
          {caption}
        </span>
      ))}
    </div>
  );
}
