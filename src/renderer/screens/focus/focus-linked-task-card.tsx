/*
 * Shows the task that the focus timer is linked to, with its note, progress, stages and a button
 * to finish it, or a hint to pick one if there is none. FocusLinkedTaskCard works out from the
 * timer how the current stage is labelled and hands that label, together with act, down through
 * the list to the single stage. Linking, choosing and finishing go through act because they
 * concern the session, while notes are saved through the task actions.
 */
import { FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { isTaskDone } from '@qor/core/tasks';
import type { FocusState, FocusTask } from '../../../shared/records/focus';
import type { SubtaskRecord, TaskWithNotes } from '../../../shared/records/tasks';
import { subtaskPercent } from '../../client/task-state';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { classes } from '../../ui/classes';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { Section } from '../../ui/section';
import { NoteToggle } from '../shared/note-toggle';
import { ProgressBar } from '../shared/progress-bar';
import { TaskDoneToggle } from '../tasks/task-done-toggle';
import { TaskDueLabel } from '../tasks/task-labels';
import { useTaskActions } from '../tasks/use-task-actions';
import type { FocusAct } from './use-focus-act';
import '../tasks/tasks.css';
import './focus.css';

/** Made anew for each task, so that what was typed never moves on to another one. */
function FocusWorkNote({ task: { id, title, notes } }: { task: TaskWithNotes }) {
  // Serves both the linked task and its current stage, so two notes can be on screen together;
  // each one saves to the id of its own task.
  const { update } = useTaskActions();
  return (
    <NoteToggle
      key={id}
      value={notes}
      label={uiTexts.focus.workNote(title)}
      editLabel={uiTexts.focus.editWorkNote(title)}
      placeholder={uiTexts.focus.addWorkNote}
      maxLength={MAX_NOTES_LENGTH}
      onCommit={(text) => update(id, { notes: text })}
    />
  );
}

interface FocusStageItemProps {
  stage: SubtaskRecord;
  isCurrent: boolean;
  /**
   * Shown on the current stage alone; the other stages receive it but do not render it.
   */
  currentLabel: string;
  act: FocusAct;
}

function FocusStageItem({ stage, isCurrent, currentLabel, act }: FocusStageItemProps) {
  // Decides what the stage offers. An open one gets the button that finishes it, and also the one
  // to choose it unless it is current already. A finished one gets the toggle and can't be chosen;
  // if it is still the current one, it keeps its label and note.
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
  // The button contains nothing but an empty circle, so this text is its accessible name as well
  // as its tooltip. It can stay unchecked for good, because a finished stage is rendered with
  // TaskDoneToggle instead.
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

interface FocusStageListProps {
  task: FocusTask;
  /** Marks the stage that is worked on. */
  currentLabel: string;
  act: FocusAct;
}

function FocusStageList({ task, currentLabel, act }: FocusStageListProps) {
  // Returns a sentence in place of the list, so that no empty list element is rendered.
  if (task.stages.length === 0) return <p className="muted">{uiTexts.focus.noStages}</p>;
  return (
    <ol>
      {task.stages.map((stage) => (
        <FocusStageItem
          key={stage.id}
          stage={stage}
          isCurrent={stage.id === task.currentStageId}
          currentLabel={currentLabel}
          act={act}
        />
      ))}
    </ol>
  );
}

interface FocusLinkedTaskCardProps {
  focus: FocusState;
  act: FocusAct;
}

export function FocusLinkedTaskCard({ focus, act }: FocusLinkedTaskCardProps) {
  const { task, phase, status } = focus;
  // Past this return the task is known to exist, which LinkedTask requires. Linking to null, as
  // the button below does, leads back to this branch once the new state arrives.
  if (!task)
    return (
      <Section title={uiTexts.focus.linked}>
        <p className="muted">{uiTexts.focus.pickTask}</p>
      </Section>
    );
  // Both parts are needed: an idle timer labels the stage as up next even in the focus phase, and
  // so does a break. A paused focus phase still counts as work on the current stage.
  const isFocusing = phase === FocusPhase.FOCUS && status !== TimerStatus.IDLE;
  return (
    <Section
      title={uiTexts.focus.linked}
      actions={
        <Button variant="ghost" onClick={() => act('linkTask', { taskId: null })}>
          {uiTexts.focus.unlink}
        </Button>
      }
    >
      <LinkedTask
        task={task}
        currentLabel={isFocusing ? uiTexts.focus.currentStage : uiTexts.focus.upNext}
        act={act}
      />
    </Section>
  );
}

function LinkedTask({ task, currentLabel, act }: { task: FocusTask; currentLabel: string; act: FocusAct }) {
  const openTask = useUiStore((state) => state.openTask);
  // Null means that there is no progress to show, whereas 0 is a real value and still draws the
  // bar, so the check below compares with null.
  const percent = subtaskPercent(task);
  const isDone = isTaskDone(task);
  // For an empty list every gives true, so a task without stages counts as ready and gets the
  // primary button; the sentence about finished stages therefore checks the length too. With one
  // of three stages open the button is only secondary, but it can still be pressed and completes
  // the task by its own id.
  const isReady = task.stages.every(isTaskDone);
  return (
    <div className="linked-task">
      <button type="button" className="linked-task__title" onClick={() => openTask(task.id)}>
        {task.title}
      </button>
      <p className="linked-task__facts">
        <ColorDot color={task.workspaceColor} />
        <span className="one-line">{task.workspaceName}</span>
        <TaskDueLabel task={task} />
      </p>
      <FocusWorkNote task={task} />
      {percent !== null && <ProgressBar percent={percent} />}
      <FocusStageList task={task} currentLabel={currentLabel} act={act} />
      {!isDone && isReady && task.stages.length > 0 && <p>{uiTexts.focus.allStagesDone}</p>}
      {!isDone && (
        <Button
          variant={isReady ? 'primary' : 'secondary'}
          className="linked-task__finish"
          onClick={() => act('complete', { taskId: task.id })}
        >
          <Icon name="check" />
          {uiTexts.focus.finishTask}
        </Button>
      )}
    </div>
  );
}
