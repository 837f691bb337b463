/*
 * Offers the tags of a workspace as chips and marks those that the task has. A click toggles one
 * id in the current list and sends the list whole, so quick clicks add up before the task is
 * loaded again.
 */
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { Icon } from '../../../ui/icon';
import { ToggleChip } from '../../shared/toggle-chip';
import { toggled } from '../../shared/toggled';
import './chip-row.css';
import { DetailSection } from './detail-section';
import type { UpdateTask } from './task-detail';

interface TaskTagsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

export function TaskTags({ task, workspace, update }: TaskTagsProps) {
  const chosen = task.tags.map(({ id }) => id);
  const change = useQuickChanges(chosen, (tagIds) => update({ tagIds }));
  // Must stay below the hook, which React needs on each render.
  if (workspace.tags.length === 0) return null;
  return (
    <DetailSection title={uiTexts.task.tags} isSmall>
      <div className="chip-row">
        {workspace.tags.map(({ id, name }) => {
          // Follows the loaded task, so a chip turns once the change is back.
          const isOn = chosen.includes(id);
          return (
            <ToggleChip key={id} isOn={isOn} onClick={() => change((ids) => toggled(ids, id))}>
              {isOn && <Icon name="check" size={12} />}
              <span className="one-line">{name}</span>
            </ToggleChip>
          );
        })}
      </div>
    </DetailSection>
  );
}
