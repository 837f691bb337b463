/*
 * Builds the view of one task or stage from its parts. The loaded task, workspace and history flow
 * down, and the parts that edit the task itself send patches back up through one shared update
 * function. A stage, which is a task with a parent, gets a button that opens the parent and has no
 * stages of its own. The footer can link the task to the focus or delete it, and both ways close
 * the drawer.
 */
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { useCallback, useState } from 'react';
import { useNavigate } from 'react-router';
import type { HistoryEntry } from '../../../../shared/records/history';
import type { TaskDetails } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { useAppState } from '../../../client/app-state';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { FileList } from '../../../ui/files/file-list';
import { FileViewerDialog } from '../../../ui/files/file-viewer-dialog';
import { Icon } from '../../../ui/icon';
import { TaskDocuments } from '../../documents/task-documents';
import { TaskAssessment } from '../../reports/task-assessment';
import { DrawerHistory, DrawerTitle } from '../../shared/drawer';
import { describeTaskChange } from '../../shared/history-texts';
import { type TaskPatch, useTaskActions } from '../use-task-actions';
import { TaskClassifications, TaskFields, TaskTags } from './task-fields';
import { TaskSchedule } from './task-schedule';
import { TaskStages } from './task-stages';
import '../tasks.css';

function TaskAttachments({ taskId }: { taskId: string }) {
  // The id of the file in the viewer, or null for none. Going back to null unmounts the viewer, so
  // the next file starts with a new one.
  const [viewedId, setViewedId] = useState<string | null>(null);
  // List and viewer share one service, so an id that the list hands out is looked up where it came
  // from.
  const { attachments } = ipcClient;
  return (
    <>
      <FileList
        service={attachments}
        owner={{ taskId }}
        title={uiTexts.task.attachments}
        addLabel={uiTexts.task.addAttachment}
        removeBody={uiTexts.task.removeAttachment}
        onView={({ id }) => setViewedId(id)}
      />
      {viewedId && (
        <FileViewerDialog
          service={attachments}
          fileId={viewedId}
          onExport={() => attachments.saveAs({ id: viewedId })}
          onClose={() => setViewedId(null)}
        />
      )}
    </>
  );
}

/**
 * The two actions leave the drawer in a different order: linking to the focus waits for its answer
 * and then closes, while deleting closes first and removes later.
 */
function TaskFooter({ taskId }: { taskId: string }) {
  const closeTask = useUiStore((state) => state.closeTask);
  const setFocus = useAppState((state) => state.setFocus);
  const { remove } = useTaskActions();
  const run = useAction();
  const navigate = useNavigate();

  const startFocus = () =>
    run(async () => {
      // A rejected link skips the lines below: the focus state stays as it was and the drawer
      // stays open on the task.
      setFocus(await ipcClient.focus.linkTask({ taskId }));
      closeTask();
      void navigate('/focus');
    });

  return (
    <footer className="drawer-footer">
      <Button variant="secondary" onClick={startFocus}>
        <Icon name="clock" />
        {uiTexts.task.startFocus}
      </Button>
      <Button
        variant="danger"
        onClick={() => {
          // Closing happens in this turn of the event loop and the removal in a later one. Called
          // directly, the removal could overtake a title or note that is saved as the drawer goes.
          closeTask();
          // What the drawer still saves as it goes needs the task.
          setTimeout(() => remove(taskId));
        }}
      >
        <Icon name="trash" />
        {uiTexts.task.delete}
      </Button>
    </footer>
  );
}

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
  // Binds the task's id, so a part sends no more than its patch, for example { title }. The
  // function stays the same one until the actions or the id change.
  const update = useCallback<UpdateTask>((patch) => actions.update(task.id, patch), [actions, task.id]);
  // As a constant it stays narrowed to a string inside the click handler too, where task.parentId
  // could be null again for the type checker.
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
