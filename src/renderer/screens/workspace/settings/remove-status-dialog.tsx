/*
 * Asks which status should take over the tasks before a status is removed, then sends both ids in
 * a single call. The choice is kept as an id and resolved against the current statuses at each
 * render.
 */
import { useState } from 'react';
import type { TaskStatusRecord } from '../../../../shared/records/workspaces';
import '../../../ui/overlays.css';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Field } from '../../../ui/field';
import { Select } from '../../../ui/inputs';
import { Modal } from '../../../ui/modal';

interface RemoveStatusDialogProps {
  status: TaskStatusRecord;
  /** Every status of the workspace: there are always at least two. */
  statuses: readonly TaskStatusRecord[];
  onClose(): void;
}

/** The tasks of a status that goes need another one. */
export function RemoveStatusDialog({ status: { id, name }, statuses, onClose }: RemoveStatusDialogProps) {
  const save = useSave();
  const [chosenId, setChosenId] = useState('');
  const others = statuses.filter((other) => other.id !== id);
  // An id that matches none of the others, as before the first choice, falls back to the first of
  // them. With statuses a, b and c and a going, the target is b until c is chosen. The assertion
  // relies on there being at least two statuses.
  const target = others.find((other) => other.id === chosenId) ?? others[0]!;

  function remove(): void {
    // Closes at once instead of waiting for the call; the target was already fixed by this render.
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
