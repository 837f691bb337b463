/*
 * Shows the stages of a task as a numbered list with its progress, and a line for adding more. A
 * row works on its own stage: it can be ticked off, opened or given a note, and those changes go
 * to the stage's id, not to the task's. A new stage is created through the client and appears when
 * the task comes in again with it.
 */
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { isTaskDone } from '@qor/core/tasks';
import { memo } from 'react';
import type { SubtaskRecord, TaskDetails } from '../../../../shared/records/tasks';
import { ipcClient } from '../../../client/ipc-client';
import { subtaskPercent } from '../../../client/task-state';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { useSettling } from '../../../client/use-settling';
import { uiTexts } from '../../../texts/ui-texts';
import { Chip } from '../../../ui/chip';
import { classes } from '../../../ui/classes';
import { TextInput } from '../../../ui/inputs';
import { NoteToggle } from '../../shared/note-toggle';
import { ProgressBar } from '../../shared/progress-bar';
import { useAddLine } from '../../shared/use-add-line';
import { TaskDoneToggle } from '../task-done-toggle';
import { TaskDueLabel } from '../task-labels';
import { useTaskActions } from '../use-task-actions';
import { DetailSection } from './detail-section';
import '../tasks.css';

interface StageRowProps {
  stage: SubtaskRecord;
  /** Counted from 1. */
  number: number;
}

/**
 * Skips the render while stage and number are the same, which spares the rows when the section
 * renders for another reason.
 */
const StageRow = memo(function StageRow({ stage, number }: StageRowProps) {
  const openTask = useUiStore((state) => state.openTask);
  // This update takes an id, unlike the one bound to the opened task, so the note has to be sent
  // with the stage's own id.
  const { update } = useTaskActions();
  const isDone = isTaskDone(stage);
  return (
    <li className="stage-row">
      <TaskDoneToggle task={stage} />
      <div className="stage-row__content">
        <div className="stage-row__line">
          <button type="button" className="stage-row__open" onClick={() => openTask(stage.id)}>
            <span className="muted">{number}.</span>{' '}
            <span className={classes(isDone && 'stage-row__title--done')}>{stage.title}</span>
          </button>
          <TaskDueLabel task={stage} />
          <Chip color={stage.statusColor}>
            <span className="one-line">{stage.statusName}</span>
          </Chip>
        </div>
        <NoteToggle
          value={stage.notes}
          label={uiTexts.task.stageNote(stage.title)}
          editLabel={uiTexts.task.editStageNote(stage.title)}
          placeholder={uiTexts.task.addStageNote}
          maxLength={MAX_NOTES_LENGTH}
          onCommit={(notes) => update(stage.id, { notes })}
        />
      </div>
    </li>
  );
});

export function TaskStages({ task }: { task: TaskDetails }) {
  const run = useAction();
  // A stage is a task that is created with this one as its parent and in the same workspace.
  // Besides the props of the form and the input, the hook gives send, which hands in the typed
  // line without Enter.
  const { form, input, send } = useAddLine(
    (title) => run(() => ipcClient.tasks.create({ workspaceId: task.workspaceId, parentId: task.id, title })),
    task.id,
  );
  // The lock screen closes the drawer for good, and nobody would find the text again.
  useSettling(send);
  // Null hides the count, the bar and the list, while the form for a first stage stays. The checks
  // compare with null because 0 percent must still show the stages.
  const percent = subtaskPercent(task);
  return (
    <DetailSection
      title={uiTexts.task.stages}
      aside={
        percent !== null && (
          <span className="muted small">{uiTexts.task.stagesDone(task.subtaskDone, task.subtaskTotal)}</span>
        )
      }
    >
      {percent !== null && (
        <>
          <ProgressBar percent={percent} />
          <ol className="task-stages">
            {task.subtasks.map((stage, index) => (
              <StageRow key={stage.id} stage={stage} number={index + 1} />
            ))}
          </ol>
        </>
      )}
      <form {...form}>
        <TextInput
          maxLength={MAX_TITLE_LENGTH}
          placeholder={uiTexts.task.addSubtask}
          aria-label={uiTexts.task.addSubtask}
          {...input}
        />
      </form>
    </DetailSection>
  );
}
