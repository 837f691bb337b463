/*
 * Shows the form for a new workspace and, once it is created, goes to its list. What is entered
 * lives in a draft under the key newWorkspace rather than in the component, so every way out has
 * to decide what becomes of it. Submitting creates the workspace over IPC, reads the workspaces
 * again, drops the draft, closes the dialog and navigates, in that order. Cancelling drops the
 * draft too, while any other closing leaves it.
 */
import type { Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { CREATABLE_WORKSPACE_KINDS } from '@qor/core/workspaces';
import type { FormEvent } from 'react';
import { useNavigate } from 'react-router';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { useDraft } from '../../client/use-draft';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ColorPicker } from '../../ui/color-picker';
import { Field } from '../../ui/field';
import { Select, TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import '../../ui/overlays.css';

/**
 * Derived from the list that also fills the select, so the type and the choices can't drift apart.
 */
type CreatableKind = (typeof CREATABLE_WORKSPACE_KINDS)[number];

interface NewWorkspace {
  name: string;
  kind: CreatableKind;
  color: Color;
}

export function NewWorkspaceDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  const navigate = useNavigate();
  const [isBusy, whileBusy] = useBusy();
  const { fields, change, drop } = useDraft<NewWorkspace>('newWorkspace', ['name'], () => ({
    name: '',
    kind: CREATABLE_WORKSPACE_KINDS[0],
    color: 'teal',
  }));

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    await whileBusy(async () => {
      // When this call rejects, the steps after it are skipped: the draft and the dialog stay, and
      // the user can try again.
      const { id } = await ipcClient.workspaces.create(fields);
      // Comes before the navigation, so that the app state has been read again when the new
      // workspace's page opens.
      await useAppState.getState().refreshWorkspaces();
      drop();
      closeDialog();
      await navigate(`/w/${id}/list`);
    });
  }

  return (
    <Modal
      title={uiTexts.nav.newWorkspace}
      onClose={(isCancelled) => {
        // Without this, a cancelled name would come back the next time the dialog opens.
        if (isCancelled) drop();
        closeDialog();
      }}
    >
      <form className="dialog-form" onSubmit={submit}>
        <Field label={uiTexts.common.name}>
          <TextInput
            autoFocus
            required
            maxLength={MAX_NAME_LENGTH}
            placeholder={uiTexts.workspace.namePlaceholder}
            value={fields.name}
            onChange={({ target }) => change({ name: target.value })}
          />
        </Field>
        <Field label={uiTexts.workspace.kind}>
          <Select
            value={fields.kind}
            onChange={({ target }) => change({ kind: target.value as CreatableKind })}
          >
            {CREATABLE_WORKSPACE_KINDS.map((choice) => (
              <option key={choice} value={choice}>
                {uiTexts.workspace.kinds[choice]}
              </option>
            ))}
          </Select>
        </Field>
        <ColorPicker value={fields.color} onChange={(color) => change({ color })} />
        <Button type="submit" disabled={isBusy}>
          {uiTexts.workspace.create}
        </Button>
      </form>
    </Modal>
  );
}
