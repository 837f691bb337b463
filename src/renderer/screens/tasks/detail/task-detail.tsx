import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { useCallback } from 'react';
import type { HistoryEntry } from '../../../../shared/records/history';
import type { TaskDetails } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import './task-detail.css';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { TaskDocuments } from '../../documents/task-documents';
import { TaskAssessment } from '../../reports/task-assessment';
import { DrawerHistory, DrawerTitle } from '../../shared/drawer';
import { describeTaskChange } from '../../shared/history-texts';
import { type TaskPatch, useTaskActions } from '../use-task-actions';
import { TaskAttachments } from './task-attachments';
import { TaskClassifications } from './task-classifications';
import { TaskFields } from './task-fields';
import { TaskFooter } from './task-footer';
import { TaskSchedule } from './task-schedule';
import { TaskStages } from './task-stages';
import { TaskTags } from './task-tags';

export interface TaskDetailProps {
  task: TaskDetails;
  workspace: WorkspaceDetails;
  /** Newest first. */
  history: readonly HistoryEntry[];
}

/** Saves a change at once; gives nothing when it was refused. */
export type UpdateTask = (patch: TaskPatch) => Promise<true | undefined>;

/** Everything about one task or stage, each part editable where it stands. */
export function TaskDetail({ task, workspace, history }: TaskDetailProps) {
  const openTask = useUiStore((state) => state.openTask);
  const actions = useTaskActions();
  const update = useCallback<UpdateTask>((patch) => actions.update(task.id, patch), [actions, task.id]);
  const { parentId } = task;
  return (
    <div className="drawer-detail">
      <div>
        {parentId && (
          <button type="button" className="task-detail__parent" onClick={() => openTask(parentId)}>
            {`${uiTexts.task.parent}: ${task.parentTitle}`}
          </button>
        )}
        <DrawerTitle label={uiTexts.task.title} value={task.title} onCommit={(title) => update({ title })} />
      </div>
      <TaskFields task={task} workspace={workspace} update={update} />
      <TaskClassifications task={task} workspace={workspace} update={update} />
      <TaskTags task={task} workspace={workspace} update={update} />
      <TaskSchedule task={task} update={update} />
      <Field label={uiTexts.task.notes}>
        <CommitInput
          as="textarea"
          rows={5}
          maxLength={MAX_NOTES_LENGTH}
          value={task.notes}
          onCommit={(notes) => update({ notes })}
        />
      </Field>
      {!parentId && <TaskStages task={task} />}
      <TaskAttachments taskId={task.id} />
      <TaskDocuments task={task} />
      <TaskAssessment task={task} />
      <DrawerHistory title={uiTexts.task.history} items={history} describe={describeTaskChange} />
      <TaskFooter taskId={task.id} />
    </div>
  );
}
