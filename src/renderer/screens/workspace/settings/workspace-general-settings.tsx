/*
 * Draws the first and last parts of a workspace's settings: a form that saves field by field, and
 * the buttons that archive or remove the workspace. There is no submit button: each control hands
 * a patch with only its own key to `update`, which adds the id and runs the call through
 * `useSave`. Removal passes through a confirm dialog first, and only then leaves the page and
 * deletes.
 */
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { CREATABLE_WORKSPACE_KINDS, PERSONAL_KIND } from '@qor/core/workspaces';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { IpcPayload } from '../../../../shared/ipc-contract';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useSave } from '../../../client/use-action';
import { useSentValue } from '../../../client/use-sent-value';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Checkbox } from '../../../ui/checkbox';
import { ColorPicker } from '../../../ui/color-picker';
import { CommitInput } from '../../../ui/commit-input';
import { ConfirmDialog } from '../../../ui/confirm-dialog';
import { Field } from '../../../ui/field';
import { SavedSelect } from '../../../ui/saved-select';
import { Section } from '../../../ui/section';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import './workspace-settings.css';

const MAX_DESCRIPTION_LENGTH = 500;

/**
 * The id is left out because `update` adds it before it spreads the patch: an id inside a patch
 * would replace the right one.
 */
type WorkspacePatch = Omit<IpcPayload<'workspaces', 'update'>, 'id'>;

/**
 * The kind can be changed only where it isn't the personal one, so a personal workspace gets no
 * select at all.
 */
export function WorkspaceGeneralSettings({ workspace }: { workspace: WorkspaceDetails }) {
  const save = useSave();
  const { id, name, description, kind, color } = workspace;
  const update = (patch: WorkspacePatch) => save(() => ipcClient.workspaces.update({ id, ...patch }));
  // The checkbox shows the value from `useSentValue` instead of the workspace's own. Its handler
  // passes on both the new value and the promise of the save.
  const [syncEnabled, keepSync] = useSentValue(workspace.syncEnabled);
  return (
    <Section title={uiTexts.workspace.general} className="form-card">
      <Field label={uiTexts.common.name}>
        <CommitInput
          required
          maxLength={MAX_NAME_LENGTH}
          value={name}
          onCommit={(text) => update({ name: text })}
        />
      </Field>
      <Field label={uiTexts.workspace.description}>
        <CommitInput
          as="textarea"
          rows={2}
          maxLength={MAX_DESCRIPTION_LENGTH}
          value={description}
          onCommit={(text) => update({ description: text })}
        />
      </Field>
      {kind !== PERSONAL_KIND && (
        <Field label={uiTexts.workspace.kind} className="form-card__choice">
          <SavedSelect value={kind} onChange={(choice) => update({ kind: choice as WorkspacePatch['kind'] })}>
            {CREATABLE_WORKSPACE_KINDS.map((choice) => (
              <option key={choice} value={choice}>
                {uiTexts.workspace.kinds[choice]}
              </option>
            ))}
          </SavedSelect>
        </Field>
      )}
      <ColorPicker value={color} onChange={(next) => update({ color: next })} />
      <Checkbox
        label={uiTexts.workspace.syncEnabled}
        hint={uiTexts.workspace.syncEnabledHint}
        checked={syncEnabled}
        onChange={({ target: { checked } }) => keepSync(checked, update({ syncEnabled: checked }))}
      />
    </Section>
  );
}

/**
 * `remove` gets another name here because the component below declares a function called `remove`,
 * which would hide the text.
 */
const {
  archive,
  unarchive,
  remindersWait,
  remove: removeLabel,
  removeConfirm,
  removeEverywhere,
} = uiTexts.workspace;

export function WorkspaceDangerZone({
  workspace: { id, name, isArchived, syncEnabled },
}: {
  workspace: WorkspaceDetails;
}) {
  const navigate = useNavigate();
  const save = useSave();
  const showToast = useUiStore((state) => state.showToast);
  const [isAsking, setIsAsking] = useState(false);

  /** Leaves first, so that no screen asks for a workspace that is gone. */
  async function remove(): Promise<void> {
    // The removal starts only once the navigation has settled. `id` comes from the closure, so the
    // call still names the right workspace after the route has changed.
    await navigate('/');
    await save(() => ipcClient.workspaces.remove({ id }));
  }

  // Runs inside `save`, so a refused update rejects before the toast is reached. An active
  // workspace sends `isArchived: true`; with 3 waiting reminders a toast tells of them, with 0
  // there is none.
  async function toggleArchived(): Promise<void> {
    const { waitingReminders } = await ipcClient.workspaces.update({ id, isArchived: !isArchived });
    if (waitingReminders > 0) showToast({ text: remindersWait(waitingReminders) });
  }

  // The capture handler on the wrapper runs before the handlers of the buttons inside it, so one
  // guard covers both archiving and removal.
  return (
    <div className="workspace-danger-zone" onClickCapture={dropRepeatedClick}>
      <Button variant="secondary" onClick={() => save(toggleArchived)}>
        {isArchived ? unarchive : archive}
      </Button>
      <Button variant="danger" onClick={() => setIsAsking(true)}>
        {removeLabel}
      </Button>
      {isAsking && (
        <ConfirmDialog
          title={`${removeLabel}: ${name}`}
          body={syncEnabled ? `${removeConfirm} ${removeEverywhere}` : removeConfirm}
          confirmLabel={removeLabel}
          onConfirm={remove}
          onClose={() => setIsAsking(false)}
        />
      )}
    </div>
  );
}
