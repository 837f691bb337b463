/*
 * Draws one task as a row of the workspace's list, with a toggle for its steps, a done toggle and
 * a wide button that opens the task. The row and its list of steps render each other: a row with
 * steps mounts the list when unfolded, and the list draws its steps as rows that cannot unfold.
 * The steps are queried only once the list is mounted, so folded rows cost no request.
 */
import { StatusCategory } from '@qor/core/tasks';
import { memo, useState } from 'react';
import type { TaskRecord } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Chip } from '../../../ui/chip';
import { classes } from '../../../ui/classes';
import { ColorDot } from '../../../ui/color-dot';
import { IconButton } from '../../../ui/icon-button';
import { TaskDoneToggle } from '../../tasks/task-done-toggle';
import { PriorityLabel, TaskDueLabel, TaskMeta, TaskOptions } from '../../tasks/task-labels';
import './task-list.css';

/**
 * A task with five tags shows the first three; nothing in the row stands for the other two.
 */
const MAX_TAGS = 3;

interface WorkspaceTaskRowProps {
  task: TaskRecord;
  showSpan?: boolean;
  /** Stands under the task that it is a step of. */
  isStep?: boolean;
}

/** A task in its workspace's list. It opens the task, marks it done and shows its steps in place. */
export const WorkspaceTaskRow = memo(function WorkspaceTaskRow({
  task,
  showSpan = false,
  isStep = false,
}: WorkspaceTaskRowProps) {
  const openTask = useUiStore((state) => state.openTask);
  // Each row keeps its own state, so several tasks can be unfolded at once. It is lost when the
  // row unmounts.
  const [showsSteps, setShowsSteps] = useState(false);
  const { id, title, priority, subtaskTotal, statusCategory } = task;
  // A step never unfolds, even if it has subtasks, which ends the recursion between row and list
  // after one level. If the last subtask goes while the row is unfolded, the list disappears too.
  // Rows without steps get an empty span in place of the toggle.
  const hasSteps = !isStep && subtaskTotal > 0;
  return (
    <li className={classes('workspace-task', isStep && 'workspace-task--step')}>
      <div className={`workspace-task__row workspace-task__row--priority-${priority}`}>
        {hasSteps ? (
          <IconButton
            icon={showsSteps ? 'down' : 'right'}
            label={showsSteps ? uiTexts.task.hideSteps(title) : uiTexts.task.showSteps(title)}
            aria-expanded={showsSteps}
            className="workspace-task__steps-toggle"
            onClick={() => setShowsSteps(!showsSteps)}
          />
        ) : (
          <span className="workspace-task__steps-toggle" />
        )}
        <TaskDoneToggle task={task} />
        <button
          type="button"
          className="workspace-task__open task-columns"
          title={title}
          onClick={() => openTask(id)}
        >
          <span
            className={classes(
              'workspace-task__title task-columns__title few-lines',
              statusCategory === StatusCategory.DONE && 'workspace-task__title--done',
            )}
          >
            {title}
          </span>
          <TaskContext task={task} isStep={isStep} />
          <span className="workspace-task__progress task-columns__progress">
            <TaskMeta task={task} />
          </span>
          <span className="workspace-task__priority task-columns__priority">
            <PriorityLabel priority={priority} />
          </span>
          <span className="workspace-task__status task-columns__status">
            <Chip color={task.statusColor}>
              <span className="one-line">{task.statusName}</span>
            </Chip>
          </span>
          <span className="workspace-task__due task-columns__due">
            <TaskDueLabel task={task} showSpan={showSpan} />
          </span>
        </button>
      </div>
      {hasSteps && showsSteps && <TaskStepsList task={task} />}
    </li>
  );
});

/** Where the task belongs: its code, the task that it is a step of, its classification and its tags. */
function TaskContext({ task, isStep }: { task: TaskRecord; isStep: boolean }) {
  // A step leaves out its parent's title, since it already stands under that task. The filter
  // drops missing parts before joining, so a code 'A1' with the parent 'Move' gives 'A1 · Move',
  // and without a parent just 'A1', with no separator left over.
  const text = [task.code, !isStep && task.parentTitle].filter(Boolean).join(' · ');
  const tags = task.tags.slice(0, MAX_TAGS);
  // Without text, options and tags there is nothing to show, so no empty span is left in the row.
  if (!text && task.options.length === 0 && tags.length === 0) return null;
  return (
    <span className="workspace-task__context task-columns__work">
      {text && <span className="one-line">{text}</span>}
      <TaskOptions task={task} />
      {tags.map(({ id, name, color }) => (
        <span key={id} className="task-option">
          <ColorDot color={color} />
          <span className="one-line">{name}</span>
        </span>
      ))}
    </span>
  );
}

const MAX_STEPS = 100;

function TaskStepsList({ task: { id, workspaceId, title } }: { task: TaskRecord }) {
  // The key holds the task's id, so each task has a query of its own. The workspace is not part of
  // the key, which relies on task ids being distinct across workspaces.
  const { data } = useQuery(
    () => ipcClient.tasks.list({ workspaceId, parentId: id, limit: MAX_STEPS }),
    `steps:${id}`,
  );
  if (!data) return <p className="task-steps-list__loading">{uiTexts.common.loading}</p>;
  return (
    <ul className="task-steps-list" aria-label={uiTexts.task.stepsOf(title)}>
      {data.items.map((step) => (
        <WorkspaceTaskRow key={step.id} task={step} isStep />
      ))}
    </ul>
  );
}
