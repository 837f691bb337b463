/*
 * Shows one stage of a task as a list item: a toggle for done, a button with number and title that
 * opens it, its due label and status, and a note edited in place. The row holds no state itself;
 * opening goes through the UI store, and a changed note through the task actions under the stage's
 * id.
 */
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { StatusCategory } from '@qor/core/tasks';
import { memo } from 'react';
import type { SubtaskRecord } from '../../../../shared/records/tasks';
import './stage-row.css';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { Chip } from '../../../ui/chip';
import { classes } from '../../../ui/classes';
import { NoteToggle } from '../../shared/note-toggle';
import { TaskDoneToggle } from '../task-done-toggle';
import { TaskDueLabel } from '../task-due-label';
import { useTaskActions } from '../use-task-actions';

interface StageRowProps {
  stage: SubtaskRecord;
  /** Counted from 1. */
  number: number;
}

/**
 * With memo, a new render of the list skips rows whose `stage` is the same object and whose
 * `number` is unchanged; a stage changed in place would not be drawn anew.
 */
export const StageRow = memo(function StageRow({ stage, number }: StageRowProps) {
  const openTask = useUiStore((state) => state.openTask);
  const { update } = useTaskActions();
  // Goes by the category, not by the status's name, which the chip shows as it is.
  const isDone = stage.statusCategory === StatusCategory.DONE;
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
