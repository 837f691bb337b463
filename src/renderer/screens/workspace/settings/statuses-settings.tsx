/*
 * Draws the settings section for a workspace's task statuses: rows that rename, recolour, reorder
 * and remove, and a form that adds a status of a chosen category. Records come from props, and
 * changes, creation included, go out through save. Removal differs from the other lists, because
 * the tasks need a new status: the trash button just notes the status in removing, which mounts a
 * dialog that asks for the target and sends the call itself.
 */
import { moved } from '@qor/core/item-lists';
import { StatusCategory } from '@qor/core/tasks';
import { useState } from 'react';
import type { TaskStatusRecord, WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { useQuickChanges } from '../../../client/use-quick-changes';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { IconButton } from '../../../ui/icon-button';
import { Select } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';
import { Section } from '../../../ui/section';
import { AddNamedItemForm, NamedItemList, NamedItemRow } from './named-items';
import '../../../ui/overlays.css';

interface RemoveStatusDialogProps {
  status: TaskStatusRecord;
  /** Every status of the workspace: there are always at least two. */
  statuses: readonly TaskStatusRecord[];
  onClose(): void;
}

/** The tasks of a status that goes need another one. */
function RemoveStatusDialog({ status: { id, name }, statuses, onClose }: RemoveStatusDialogProps) {
  const save = useSave();
  // Holds an id and not a record, so the target is looked up in the statuses of the current
  // render.
  const [chosenId, setChosenId] = useState('');
  const others = statuses.filter((other) => other.id !== id);
  // Falls back to the first other status when no other one has the chosen id, which also covers a
  // status that has left the list meanwhile. The select shows target.id, so what is displayed is
  // what will be sent.
  const target = others.find((other) => other.id === chosenId) ?? others[0]!;

  function remove(): void {
    // The dialog goes away first and the call runs on without it; void marks the promise as
    // deliberately not awaited.
    onClose();
    void save(() => ipcClient.statuses.remove({ id, moveToStatusId: target.id }));
  }

  return (
    <Modal title={`${uiTexts.workspace.removeStatus}: ${name}`} width={420} onClose={onClose}>
      <Field label={uiTexts.workspace.moveTasksTo}>
        <Select value={target.id} onChange={(event) => setChosenId(event.target.value)}>
          {others.map((other) => (
            <option key={other.id} value={other.id}>
              {other.name}
            </option>
          ))}
        </Select>
      </Field>
      <div className="confirm-dialog__buttons">
        <Button variant="secondary" onClick={onClose}>
          {uiTexts.common.cancel}
        </Button>
        <Button variant="danger" onClick={remove}>
          {uiTexts.workspace.removeStatus}
        </Button>
      </div>
    </Modal>
  );
}

const { moveUp, moveDown, removeStatus, statusCategories } = uiTexts.workspace;

export function StatusesSettings({ workspace }: { workspace: WorkspaceDetails }) {
  const save = useSave();
  const { id: workspaceId, statuses } = workspace;
  // Goes into the creation beside the name and colour from the form. A row shows the category but
  // can't change it, since its patch has no such field.
  const [category, setCategory] = useState<StatusCategory>(StatusCategory.IN_PROGRESS);
  // The status whose removal is being asked about; null means that no dialog is open. One dialog
  // serves all rows, as it also needs the whole list to offer the others.
  const [removing, setRemoving] = useState<TaskStatusRecord | null>(null);
  // Works on the ids alone, in their present order. A click passes a function from one order to
  // the next, not a finished list, and the callback sends the complete order to the backend, not
  // just the id that moved.
  const reorder = useQuickChanges(
    statuses.map(({ id }) => id),
    (orderedIds) => save(() => ipcClient.statuses.reorder({ workspaceId, orderedIds })),
  );
  // Up passes -1 to moved and down passes 1. The ends are closed off by index: with three
  // statuses, index 0 can't go up and index 2, which is 3 - 1, can't go down. A single status
  // would have both buttons disabled.
  return (
    <Section title={uiTexts.workspace.statuses} className="form-card">
      <NamedItemList
        rows={statuses.map((status, index) => (
          <NamedItemRow
            key={status.id}
            item={status}
            onUpdate={(patch) => save(() => ipcClient.statuses.update({ id: status.id, ...patch }))}
            actions={
              <>
                <span className="named-item__note">{statusCategories[status.category]}</span>
                <IconButton
                  icon="up"
                  label={`${moveUp}: ${status.name}`}
                  disabled={index === 0}
                  onClick={() => reorder((ids) => moved(ids, status.id, -1))}
                />
                <IconButton
                  icon="down"
                  label={`${moveDown}: ${status.name}`}
                  disabled={index === statuses.length - 1}
                  onClick={() => reorder((ids) => moved(ids, status.id, 1))}
                />
                <IconButton
                  icon="trash"
                  label={`${removeStatus}: ${status.name}`}
                  onClick={() => setRemoving(status)}
                />
              </>
            }
          />
        ))}
      >
        <AddNamedItemForm
          label={uiTexts.workspace.addStatus}
          onAdd={(status) => save(() => ipcClient.statuses.create({ workspaceId, category, ...status }))}
        >
          <Select
            aria-label={uiTexts.workspace.kind}
            value={category}
            onChange={({ target }) => setCategory(target.value as StatusCategory)}
          >
            {Object.values(StatusCategory).map((choice) => (
              <option key={choice} value={choice}>
                {statusCategories[choice]}
              </option>
            ))}
          </Select>
        </AddNamedItemForm>
      </NamedItemList>
      {removing && (
        <RemoveStatusDialog status={removing} statuses={statuses} onClose={() => setRemoving(null)} />
      )}
    </Section>
  );
}
