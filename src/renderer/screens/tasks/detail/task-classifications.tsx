/*
 * Lets options be chosen for the classifications that a workspace defines, with a link to the
 * settings where they are managed. The choices come in with the task, and a change leaves through
 * update as a patch. A workspace without classifications gets a muted line in place of the fields.
 */
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { Link } from '../../../ui/link';
import './task-classifications.css';
import { useUiStore } from '../../../client/ui-state';
import { uiTexts } from '../../../texts/ui-texts';
import { ClassificationFields } from '../../classifications/classification-fields';
import { DetailSection } from './detail-section';
import type { UpdateTask } from './task-detail';

interface TaskClassificationsProps {
  task: TaskRecord;
  workspace: WorkspaceDetails;
  update: UpdateTask;
}

/**
 * The task's options become a map from classification id to option id, where one without a choice
 * has no key. A change sends a single pair, so the patch says nothing about the others.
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
