import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import type { TaskDetails } from '../../../../shared/records/tasks';
import './task-stages.css';
import { ipcClient } from '../../../client/ipc-client';
import { subtaskPercent } from '../../../client/task-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { TextInput } from '../../../ui/text-input';
import { ProgressBar } from '../../shared/progress-bar';
import { useAddLine } from '../../shared/use-add-line';
import { DetailSection } from './detail-section';
import { StageRow } from './stage-row';

export function TaskStages({ task }: { task: TaskDetails }) {
  const run = useAction();
  const { form, input } = useAddLine((title) =>
    run(() => ipcClient.tasks.create({ workspaceId: task.workspaceId, parentId: task.id, title })),
  );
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
