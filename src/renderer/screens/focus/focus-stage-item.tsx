/*
 * Renders one stage of the linked task, with a control that finishes or reopens it, its due label
 * and, for the current stage, a note to work in. Whether the stage is done picks the control on
 * the left: an open stage is finished through act, which changes the focus state, while a finished
 * one gets the ordinary task toggle. Being current decides between the label and the button that
 * links this stage instead.
 */
import type { SubtaskRecord } from '../../../shared/records/tasks';
import '../tasks/task-done-toggle.css';
import './focus-stage-item.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { TaskDoneToggle } from '../tasks/task-done-toggle';
import { TaskDueLabel } from '../tasks/task-due-label';
import { FocusWorkNote } from './focus-work-note';
import { isTaskDone } from './is-task-done';
import type { FocusAct } from './use-focus-act';

interface FocusStageItemProps {
  stage: SubtaskRecord;
  isCurrent: boolean;
  currentLabel: string;
  act: FocusAct;
}

/**
 * With stages 1 and 2 open and 2 current, stage 1 offers the button to work on it, and stage 2
 * shows currentLabel and its note. A finished stage that is not current gets neither.
 */
export function FocusStageItem({ stage, isCurrent, currentLabel, act }: FocusStageItemProps) {
  const isDone = isTaskDone(stage);
  return (
    <li
      className={classes('focus-stage', isCurrent && 'focus-stage--current')}
      aria-current={isCurrent ? 'step' : undefined}
    >
      {isDone ? <TaskDoneToggle task={stage} /> : <FinishStageButton stage={stage} act={act} />}
      <div className="focus-stage__content">
        <div className="focus-stage__line">
          <span className={classes('focus-stage__title', isDone && 'focus-stage__title--done')}>
            {stage.title}
          </span>
          <TaskDueLabel task={stage} />
          {isCurrent && <span className="focus-stage__current">{currentLabel}</span>}
          {!isCurrent && !isDone && (
            <button
              type="button"
              className="focus-stage__choose"
              aria-label={uiTexts.focus.chooseStage(stage.title)}
              onClick={() => act('linkTask', { taskId: stage.id })}
            >
              {uiTexts.focus.doThis}
            </button>
          )}
        </div>
        {isCurrent && <FocusWorkNote task={stage} />}
      </div>
    </li>
  );
}

/** Unlike the toggle of a finished stage it ends the session with a break. */
function FinishStageButton({ stage, act }: { stage: SubtaskRecord; act: FocusAct }) {
  // The button holds nothing but an empty circle, so this text serves both as its accessible name
  // and as its tooltip. aria-checked can stay false because the button is rendered for unfinished
  // stages alone.
  const label = uiTexts.focus.finishStage(stage.title);
  return (
    // biome-ignore lint/a11y/useSemanticElements: looks like the toggle that takes its place
    <button
      type="button"
      role="checkbox"
      aria-checked={false}
      aria-label={label}
      title={label}
      className="task-done-toggle"
      onClick={() => act('complete', { taskId: stage.id })}
    >
      <span className="task-done-toggle__circle" />
    </button>
  );
}
