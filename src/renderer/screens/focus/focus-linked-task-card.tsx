import { FocusPhase, TimerStatus } from '@qor/core/focus-timer';
import type { FocusState, FocusTask } from '../../../shared/records/focus';
import './focus-linked-task-card.css';
import { subtaskPercent } from '../../client/task-state';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ColorDot } from '../../ui/color-dot';
import { Icon } from '../../ui/icon';
import { Section } from '../../ui/section';
import { ProgressBar } from '../shared/progress-bar';
import { TaskDueLabel } from '../tasks/task-due-label';
import { FocusStageList } from './focus-stage-list';
import { FocusWorkNote } from './focus-work-note';
import { isTaskDone } from './is-task-done';
import type { FocusAct } from './use-focus-act';

interface FocusLinkedTaskCardProps {
  focus: FocusState;
  act: FocusAct;
}

export function FocusLinkedTaskCard({ focus, act }: FocusLinkedTaskCardProps) {
  const { task, phase, status } = focus;
  if (!task)
    return (
      <Section title={uiTexts.focus.linked}>
        <p className="muted">{uiTexts.focus.pickTask}</p>
      </Section>
    );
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
  const percent = subtaskPercent(task);
  const isDone = isTaskDone(task);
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
