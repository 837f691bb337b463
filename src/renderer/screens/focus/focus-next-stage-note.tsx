/*
 * Renders one status line naming the work that follows a break, or nothing when the break does not
 * continue by itself or no task is linked.
 */
import type { FocusState } from '../../../shared/records/focus';
import './focus-next-stage-note.css';
import { uiTexts } from '../../texts/ui-texts';

/** Says what a break leads back into by itself. */
export function FocusNextStageNote({ focus: { autoContinue, task } }: { focus: FocusState }) {
  if (!autoContinue || !task) return null;
  // Without a stage of that id, as when currentStageId is null, the task's own title is shown.
  const next = task.stages.find(({ id }) => id === task.currentStageId) ?? task;
  return (
    <p role="status" className="focus-next-stage">
      {uiTexts.focus.nextStage} <b>{next.title}</b>
    </p>
  );
}
