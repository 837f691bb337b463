/*
 * Lists the stages of a task in the order in which they are stored, or says that there are none.
 */
import type { FocusTask } from '../../../shared/records/focus';
import { uiTexts } from '../../texts/ui-texts';
import { FocusStageItem } from './focus-stage-item';
import type { FocusAct } from './use-focus-act';

interface FocusStageListProps {
  task: FocusTask;
  /** Marks the stage that is worked on. */
  currentLabel: string;
  act: FocusAct;
}

/**
 * The stage whose id equals currentStageId is the current one. When that is null no stage is
 * marked, and each unfinished one can be chosen.
 */
export function FocusStageList({ task, currentLabel, act }: FocusStageListProps) {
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
