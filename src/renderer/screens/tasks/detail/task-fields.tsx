import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import './task-fields.css';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { Select } from '../../../ui/select';
import type { UpdateTask } from './task-detail';

const MAX_CODE_LENGTH = 100;

interface TaskFieldsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

export function TaskFields({ task, workspace, update }: TaskFieldsProps) {
  return (
    <div className="task-fields">
      <Field label={uiTexts.task.status}>
        <Select value={task.statusId} onChange={({ target }) => update({ statusId: target.value })}>
          {workspace.statuses.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </Select>
      </Field>
      <Field label={uiTexts.task.priority}>
        <Select value={task.priority} onChange={({ target }) => update({ priority: Number(target.value) })}>
          {uiTexts.task.priorities.map((name, priority) => (
            <option key={name} value={priority}>
              {name}
            </option>
          ))}
        </Select>
      </Field>
      {!task.parentId && (
        <Field label={uiTexts.task.code} className="task-fields__code">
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
