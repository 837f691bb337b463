import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';
import type { UpdateTask } from './task-detail';

const MAX_CODE_LENGTH = 100;

interface TaskFieldsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

export function TaskFields({ task, workspace, update }: TaskFieldsProps) {
  return (
    <div className="drawer-fields">
      <Field label={uiTexts.task.status}>
        <SavedSelect value={task.statusId} onChange={(statusId) => update({ statusId })}>
          {workspace.statuses.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </SavedSelect>
      </Field>
      <Field label={uiTexts.task.priority}>
        <SavedSelect
          value={String(task.priority)}
          onChange={(priority) => update({ priority: Number(priority) })}
        >
          {uiTexts.task.priorities.map((name, priority) => (
            <option key={name} value={priority}>
              {name}
            </option>
          ))}
        </SavedSelect>
      </Field>
      {!task.parentId && (
        <Field label={uiTexts.task.code} className="drawer-fields__wide">
          <CommitInput
            placeholder={uiTexts.task.codePlaceholder}
            maxLength={MAX_CODE_LENGTH}
            value={task.code}
            onCommit={(code) => update({ code })}
          />
        </Field>
      )}
    </div>
  );
}
