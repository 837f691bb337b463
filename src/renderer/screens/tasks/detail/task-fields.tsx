/*
 * Holds the parts of a task that are picked or typed in short: status, priority, code,
 * classification options and tags. They share the same three props: the values come from the
 * loaded task, the choices from the workspace, and a change goes out as a patch through update.
 * Tags can be clicked faster than the task comes back, so their changes build on one another
 * instead of on what is shown.
 */
import { toggled } from '@qor/core/item-lists';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { useUiStore } from '../../../client/ui-state';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import { Field } from '../../../ui/field';
import { Icon } from '../../../ui/icon';
import { Link } from '../../../ui/link';
import { SavedSelect } from '../../../ui/saved-select';
import { ClassificationFields } from '../../classifications/classification-fields';
import { ToggleChip } from '../../shared/toggle-chip';
import { DetailSection } from './detail-section';
import type { UpdateTask } from './task-detail';
import '../tasks.css';

const MAX_CODE_LENGTH = 100;

interface TaskFieldsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

/**
 * A priority is its index in the list of names. The select works with text, so 2 goes in as "2"
 * and Number turns it back before it is sent. The code field is left out for a stage, which has a
 * parent.
 */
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

interface TaskClassificationsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

/**
 * The task's options are turned into a map from classification id to option id; one without a
 * choice has no key. A change sends a single pair, so the patch says nothing about the others.
 */
export function TaskClassifications({ task, workspace, update }: TaskClassificationsProps) {
  const closeTask = useUiStore((state) => state.closeTask);
  return (
    <DetailSection
      title={uiTexts.classification.title}
      aside={
        <Link to={`/w/${workspace.id}/settings`} className="task-classifications__link" onClick={closeTask}>
          {uiTexts.classification.manage}
        </Link>
      }
    >
      {workspace.classifications.length > 0 ? (
        <ClassificationFields
          classifications={workspace.classifications}
          values={Object.fromEntries(task.options.map(({ classificationId, id }) => [classificationId, id]))}
          onChange={(classificationId, optionId) => update({ classify: [{ classificationId, optionId }] })}
        />
      ) : (
        <p className="muted">{uiTexts.classification.none}</p>
      )}
    </DetailSection>
  );
}

interface TaskTagsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

export function TaskTags({ task, workspace, update }: TaskTagsProps) {
  const chosen = task.tags.map(({ id }) => id);
  // The callback given to change gets the current ids and returns the next ones. With t1 stored,
  // clicks on t2 and then t1 send [t1, t2] and then [t2], though the task still holds t1.
  const change = useQuickChanges(chosen, (tagIds) => update({ tagIds }));
  // Stands after the hook, because React needs the same hooks to be called on each render.
  if (workspace.tags.length === 0) return null;
  return (
    <DetailSection title={uiTexts.task.tags} isSmall>
      <div className="chip-row">
        {workspace.tags.map(({ id, name }) => {
          // Read from the loaded task and not from what was sent, so a chip turns once the task is
          // back with the change.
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
